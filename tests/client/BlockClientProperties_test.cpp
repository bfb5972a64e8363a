/*
 * Fills a block's client properties and checks the host struct that packageData() makes from them:
 * five text fields, then a nested struct with three counts. The fields are compared by index, so
 * both their names and their order are fixed. A second test lets the host run out of memory at
 * several depths of the same packing and expects an exception each time, then a complete result.
 */
#include <ktvarnex/client/BlockClientProperties.h>

#include "ownNames.h"

#include <ktplatform/exception.h>

#include <gtest/gtest.h>

namespace {

TEST(BlockClientProperties, PacksItsMembersInOrder)
{
    IRInstrumentation::BlockClientProperties properties;
    EXPECT_FALSE(properties.isValid());
    properties.blockIdentifier = u"id";
    properties.path = u"m/\u00e4";
    properties.modelReferencePath = u"top";
    properties.dataTypeName = "int8";
    properties.elementName = u"\u00e9l";
    properties.overflows = 1;
    properties.saturations = 2;
    properties.divisionsByZero = 2147483647;
    EXPECT_TRUE(properties.isValid());

    const cxArrayPtr packed = properties.packageData();
    // The texts are listed in packed order, not in the order of the assignments above: ElementName
    // comes before DataTypeName. The narrow "int8" is expected as UTF-16, like the others.
    const std::pair<char const*, std::u16string> texts[] = {{"BlockIdentifier", u"id"},
                                                            {"Path", u"m/\u00e4"},
                                                            {"ModelReferencePath", u"top"},
                                                            {"ElementName", u"\u00e9l"},
                                                            {"DataTypeName", u"int8"}};
    // ASSERT ends the test here on a wrong count, so the loop below can't index past the last
    // field.
    ASSERT_EQ(packed->fields.size(), 6U);
    for (std::size_t field = 0; field < 5; ++field) {
        EXPECT_EQ(packed->fields[field].first, texts[field].first);
        EXPECT_EQ(packed->fields[field].second->text, texts[field].second);
    }
    EXPECT_EQ(packed->fields[5].first, "OverflowLogs");
    auto const& counts = packed->fields[5].second->fields;
    // The counts are set as integers but packed as doubles. 2147483647 fits a double exactly, so
    // plain equality is enough.
    const std::pair<char const*, double> numbers[] = {
        {"OverflowOccurred", 1.0}, {"SaturationOccurred", 2.0}, {"DivisionByZeroOccurred", 2147483647.0}};
    ASSERT_EQ(counts.size(), 3U);
    for (std::size_t field = 0; field < 3; ++field) {
        EXPECT_EQ(counts[field].first, numbers[field].first);
        EXPECT_EQ(counts[field].second->doubles, std::vector{numbers[field].second});
    }
}

TEST(BlockClientProperties, ThrowsWhenTheHostHasNoMemory)
{
    const IRInstrumentation::BlockClientProperties properties;
    for (const int creations : {0, 3, 8}) { // fails at the nested struct, at a count, at a text
        cxFailAfter(creations);
        EXPECT_THROW(properties.packageData(), foundation::core::except::bad_alloc) << creations;
    }
    // The same object packs completely after three failures, without another call of cxFailAfter.
    EXPECT_EQ(properties.packageData()->fields.size(), 6U);
}

} // namespace
