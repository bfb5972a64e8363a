#include "fx1/fxp_util/blockClients.h"
#include "fx1/fxp_util/valueArray.h"
#include "ownNames.h"

#include <ktvarnex/fx1/fxp_util/arrays/fxpConvert.h>
#include <ktvarnex/fx1/fxp_util/arrays/realWorldArrays.h>
#include <ktvarnex/fx1/fxp_util/elementwise/bitwiseArrays.h>
#include <ktvarnex/fx1/fxp_util/elementwise/deadZone.h>
#include <ktvarnex/fx1/fxp_util/elementwise/extremes.h>
#include <ktvarnex/fx1/fxp_util/elementwise/logic.h>
#include <ktvarnex/fx1/fxp_util/elementwise/thinRegions.h>
#include <ktvarnex/fx1/fxp_util/lookup/tableLookup.h>

#include <gtest/gtest.h>

// The array operations serve words of 1 to 128 bits, but refuse no others. Such a word must not crash them or lead them
// out of a buffer. Some of these faults show only under the sanitizers.

namespace {

/// The outputs of several operations in one type, one after the other.
std::vector<double> resultsIn(fxpDataTypeProp const& aType)
{
    LenientBlock block;
    ValueArray in(aType, {-3, 0, 5}), points(aType, {-4, 1, 6}), out(aType, {1, 1, 1});
    std::vector<double> results(3);
    fxpScGetRealWorldValueArray(in.data(), &aType, 3, results.data());
    results.push_back(fxpGetU32BitRegion(in.data(), &aType, 5));

    const auto run = [&](auto aOperation, auto... aMore) {
        EXPECT_EQ(aOperation(&block, out.data(), &out.fTag, in.data(), &in.fTag, aMore..., &kNearest), nullptr);
        for (const double value : out.values()) results.push_back(value);
    };
    for (const auto operation : {fxpBitwiseXorEqual, fxpBitwiseComplement, fxpMaxRefine, fxpComplement}) run(operation);
    run(fxpLook1DInterp, points.data(), &points.fTag, in.data(), &in.fTag);
    run(fxpDeadZone, in.data(), &in.fTag, in.data(), &in.fTag);
    return results;
}

TEST(IllegalWordLengths, GiveSmallValuesAsTheNearestLegalLengthDoes)
{
    for (const auto& [illegal, legal] : {std::pair(0, 1), std::pair(129, 128), std::pair(200, 128)})
        for (const bool isSigned : {false, true})
            EXPECT_EQ(resultsIn(makeFixedPoint(isSigned, illegal)), resultsIn(makeFixedPoint(isSigned, legal)))
                << (isSigned ? 's' : 'u') << illegal;
}

// For a microprocessor a cast searches for its slope constant, and the search divides by the largest input.
TEST(IllegalWordLengths, AWordWithoutBitsIsCastToAnotherSlope)
{
    LenientBlock block;
    block.getFxpClientProp()->setProductionHardware({HW_MICROPROCESSOR, 8, 16, 32, 64, HW_ROUND_ZERO});
    for (const bool isSigned : {false, true}) {
        ValueArray in(makeFixedPoint(isSigned, 0, 0, 1.75), {0}), out(makeFixedPoint(true, 16, 0, 1.25), {5});
        EXPECT_EQ(fxpConvert(&block, out.data(), &out.fTag, in.data(), &in.fTag, &kNearest), nullptr);
        EXPECT_EQ(out.values(), std::vector{0.0});
    }
}

} // namespace
