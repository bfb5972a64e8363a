/*
 * Tests a list of port signals that is built from parallel vectors, edited by index and asked
 * about its types. Most results are compared with a list put together signal by signal, so a value
 * on the wrong port shows up. What isn't given stays unknown, which differs from false.
 */
#include <ktvarnex/UnifiedDatatypeRules/PortProperties.h>

#include "UnifiedDatatypeRules/ruleInputs.h"

#include <gtest/gtest.h>

#include <stdexcept>

namespace RuleTest {
namespace {

using boost::indeterminate;

TEST(PortProperties, ParallelVectorsOfOneLengthGiveWholeSignals)
{
    const FixptRange range(0.5, 1.5, kDoubleType);
    const PortProperties ports({s(8), u(4)}, std::vector{MulDivOperator::DIVIDE, MulDivOperator::MULTIPLY},
                               {range, boost::none}, {{3}, {1}}, {true, false}, {indeterminate, false});
    // An s8 has steps of 1, so the ends move outwards: 0.5 to 1.5 becomes 0 to 2.
    const Signal first(s(8), kOver, {3}, true, indeterminate, FixptRange(0.0, 2.0, s(8)));
    EXPECT_TRUE(ports == portsOf({first, in(u(4), kTimes)}));
    EXPECT_TRUE(PortProperties(s(8), kOver, range, {3}, true, indeterminate) == portsOf({first}));
}

TEST(PortProperties, ShorterVectorsLeaveTheRestUnknown)
{
    const FixptRange range(0.5, 1.5, kDoubleType);
    // The longest vector, here the three operators, sets the number of ports.
    const PortProperties ports({s(8), u(4)}, {kPlus, kMinus, kPlus}, {range}, {{3}}, {true}, {false});
    Signal first(s(8), kPlus, {3}, true, false, {});
    first.setRange(range);
    EXPECT_TRUE(ports == portsOf({first,
                                  {u(4), kMinus, {boost::none}, indeterminate, indeterminate, {}},
                                  {kUnknown, kPlus, {boost::none}, indeterminate, indeterminate, {}}}));
}

TEST(PortProperties, EditingGrowsTheListAndReadingDoesNot)
{
    const Signal signal = in(s(8), kPlus, {2, 3});
    PortProperties ports;
    ports.setSignal(3, 1, signal);
    EXPECT_TRUE(ports == portsOf({{}, signal, {}}));
    // The count of 2 lies below the index 4: the list grows to five entries and isn't cut.
    ports.setSignal(2, 4, ports[1]);
    EXPECT_TRUE(ports == portsOf({{}, signal, {}, {}, signal}));
    ports.reverse();
    EXPECT_TRUE(ports == portsOf({signal, {}, {}, signal, {}}));
    EXPECT_THROW(ports[5], std::out_of_range);
    EXPECT_THROW(*ports.end(), std::out_of_range);

    // The arguments lie in the list, which moves when it grows.
    ports.setDataType(40, ports[0].DataType());
    ports.setDimensions(400, ports[0].Dimensions());
    ports.setDataType(400, ports[40].DataType());
    ports.setOperator(400, kPlus);
    ports.setIsComplex(400, false);
    ports.setIsVariableSize(400, false);
    EXPECT_TRUE(ports[400] == signal);

    // The size would be one above the largest unsigned long, which wraps to 0. The throw must
    // leave the 401 entries in place.
    EXPECT_THROW(ports.setSignal(~0UL, signal), std::length_error);
    EXPECT_EQ(ports.size(), 401U);
}

TEST(PortProperties, AnswersQuestionsAboutAllTypes)
{
    // An unknown type leaves areSame open even beside s8 and u8, which already differ. Alone, it
    // equals itself.
    const struct {
        std::vector<SignalType> types;
        bool areKnown;
        boost::tribool areSame;
    } cases[] = {
        {{}, false, indeterminate},
        {{kUnknown}, false, true},
        {{s(8), u(8), kUnknown}, false, indeterminate},
        {{s(8), s(8), s(8)}, true, true},
        {{s(8), s(8), s(8, 1)}, true, false},
    };
    for (auto const& row : cases) {
        const PortProperties ports(row.types, std::vector<PortOperator>(), {}, {}, {}, {});
        SCOPED_TRACE(&row - cases);
        EXPECT_EQ(ports.allTypesAreKnown(), row.areKnown);
        // The raw values are compared, because == on two indeterminate tribools is itself
        // indeterminate and would count as false.
        EXPECT_EQ(ports.allTypesAreSame().value, row.areSame.value);
        EXPECT_EQ(ports.getKnownSignalTypes_BoolToUint8().has_value(), row.areKnown);
    }
    // Only the Boolean is widened to u8; the s16 stays.
    const auto types = portsOf({in(kBooleanType, kPlus), in(s(16), kPlus)}).getKnownSignalTypes_BoolToUint8().value();
    EXPECT_EQ(textOf(types.at(0)) + ", " + textOf(types.at(1)), "u8 e0, s16 e0");
}

} // namespace
} // namespace RuleTest
