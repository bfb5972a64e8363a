/*
 * Tests the search for extremes in a buffer by comparing it with plainExtreme, a loop over single
 * scalars. findDataMinMax returns the smallest and the largest scalar, findBeyond only those
 * outside two limits. Both answer with pointers into the data, so the tests check which of several
 * equal scalars is found, not just its value.
 */
#include "mpr/designRange/ExtremesScan.h"

#include "mpr/numericError/scalars.h"

#include <gtest/gtest.h>

#include <cstring>

namespace errorTests {
namespace {

/// The first smallest (aSide -1) or largest (aSide 1) scalar; with a limit, only one beyond it.
std::byte const* plainExtreme(Scalars const& aData, int aSide, std::byte const* aLimit = nullptr)
{
    std::byte const* best = aLimit;
    // With no limit, the first scalar whose sign isn't -101 starts the search. After that only a
    // strictly better scalar replaces the best, so the first of equals stays.
    for (std::size_t index = 0; index < aData.count(); ++index)
        if (best == nullptr ? mpr::sign(aData[index]) != -101 : mpr::compare(aData[index], {best, aData.type}) == aSide)
            best = aData.at(index);
    // Still being at the limit means that nothing lies beyond it, so the limit itself is never
    // returned.
    return best == aLimit ? nullptr : best;
}

void expectPlainExtremes(Scalars const& aData, Scalars const& aLimits)
{
    SCOPED_TRACE(std::to_string(aData.count()) + " of " + textOf(aData.type));
    const ExtremesScan scan(aData.type);
    const auto all = scan.findDataMinMax(aData.data(), aData.count());
    EXPECT_EQ(all.min, plainExtreme(aData, -1));
    EXPECT_EQ(all.max, plainExtreme(aData, 1));
    const auto beyond = scan.findBeyond({aLimits.at(0), aLimits.at(1)}, aData.data(), aData.count());
    EXPECT_EQ(beyond.min, plainExtreme(aData, -1, aLimits.at(0)));
    EXPECT_EQ(beyond.max, plainExtreme(aData, 1, aLimits.at(1)));
}

TEST(ExtremesScan, AgreesWithAPlainSearch)
{
    // The constant seed makes each run see the same data.
    std::mt19937 random(1);
    for (fxpDataTypeProp const& type : everyKindOfType()) {
        if (isScaledDouble(type)) continue; // ordered by rounded values
        const std::size_t size = fxpDataTypeProp_GetSize(&type);
        for (const std::size_t count : {0, 1, 2, 127, 128, 129, 256, 700}) {
            Scalars data = Scalars::ofNoise(type, count, random);
            expectPlainExtremes(data, Scalars::ofNoise(type, 2, random));

            // Scalars that differ in one byte at most: many are equal, and the lower chunks decide too.
            const Scalars limits = Scalars::ofNoise(type, 2, random);
            for (std::size_t index = 0; index < count; ++index) {
                std::memcpy(data.at(index), limits.data(), size);
                // The remainder keeps the changed byte inside the scalar: with a count of 700 and
                // a size of 16, it is one of bytes 0 to 12.
                data.at(index)[random() % (1 + count % size)] ^= std::byte(random() & 0x83);
            }
            expectPlainExtremes(data, limits);
        }
    }
}

TEST(ExtremesScan, FindsALoneExtremeAtEveryPlace)
{
    for (fxpDataTypeProp const& type : {s(8), u(12), s(32), u(64), kSingleType, kDoubleType})
        for (std::size_t place = 0; place < 300; ++place) {
            std::vector<double> values(300, 5.0);
            // The places of 4 and 6 never coincide, because 299 is odd.
            values[place] = 4;
            values[299 - place] = 6;
            const Scalars data(type, values);
            const auto [min, max] = ExtremesScan(type).findDataMinMax(data.data(), 300);
            ASSERT_EQ(min, data.at(place)) << textOf(type);
            ASSERT_EQ(max, data.at(299 - place)) << textOf(type);
        }
}

TEST(ExtremesScan, PassesOverNaNsAndTakesBothZerosAsEqual)
{
    const std::vector<double> patterns[] = {
        {kNaN, 3, kNaN, -2}, {kNaN, kNaN}, {kNaN, -0.0, 0.0}, {0.0, -0.0}, {1, kInf, -kNaN, -kInf}};
    for (fxpDataTypeProp const& type : {kHalfType, kSingleType, kDoubleType, scaledDouble(s(16, -4, 1.5))})
        for (std::vector<double> const& pattern : patterns) {
            expectPlainExtremes({type, pattern}, {type, {0.0, -0.0}});
            std::vector<double> stretched;
            // Runs of 150 equal scalars are longer than 128, and still the first of a run has to
            // be found.
            for (const double value : pattern) stretched.insert(stretched.end(), 150, value);
            expectPlainExtremes({type, stretched}, {type, {kNaN, 2}});
        }
}

} // namespace
} // namespace errorTests
