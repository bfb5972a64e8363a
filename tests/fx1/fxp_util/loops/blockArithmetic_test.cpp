/*
 * Checks sums, products and matrix products of fixed-point arrays over combinations of 8, 16 and
 * 32-bit types. The sum and product tests run an operation through resultOf, which gives it a new
 * block and output, and compare the Result for contiguous input with that for input that went
 * through scatter. The matrix test instead computes the expected numbers itself in 32-bit unsigned
 * arithmetic. Values come from randomValues with fixed seeds, so each run sees the same ones.
 */
#include "client/testClient.h"
#include "fx1/fxp_util/valueArray.h"
#include "mpr/exact/arithmetic.h"
#include "ownNames.h"

#include <ktvarnex/fx1/fxp_util/arrays/productArrays.h>
#include <ktvarnex/fx1/fxp_util/arrays/sumArrays.h>
#include <ktvarnex/type_basic/dataType.h>

#include <gtest/gtest.h>

#include <array>
#include <cmath>
#include <random>

// Arrays in one piece are added and multiplied in blocks, and arrays behind a table of pointers element by element.
// Both ways must give the same results and counts.

namespace {

constexpr std::uint64_t kCount = 3000;

std::vector<fxpDataTypeProp> machineTypes()
{
    std::vector<fxpDataTypeProp> types;
    for (const int wordLength : {8, 16, 32})
        for (const bool isSigned : {true, false}) types.push_back(makeFixedPoint(isSigned, wordLength));
    return types;
}

/// Mostly small values, and some from one end of the type to the other.
std::vector<double> randomValues(fxpDataTypeProp const& aType, std::uint64_t aCount, unsigned aSeed)
{
    // The first half holds small values throughout, which gives long stretches with little or no
    // overflow; in the second half about one in eight spans the whole type. For signed 8 bits
    // small means -128 / 64 to 127 / 64, truncated to -2 to 1. An array of one element has no
    // first half, so its value may be large.
    std::mt19937 random(aSeed);
    std::vector<double> values(aCount);
    const double least = double(mpr::minStored<std::int64_t>(aType)),
                 most = double(mpr::maxStored<std::int64_t>(aType));
    for (std::uint64_t index = 0; index < aCount; ++index) {
        const double share = double(random()) / double(std::mt19937::max());
        const bool isSmall = index < aCount / 2 || random() % 8 != 0;
        values[index] = std::trunc((least + (most - least) * share) / (isSmall ? 64 : 1));
    }
    return values;
}

struct Result {
    std::vector<double> values;
    std::uint32_t wraps, saturations;
    bool operator==(Result const&) const = default;
};

template <class Operation>
Result resultOf(fxpDataTypeProp const& aOutType, std::vector<double> const& aOut, Operation const& aOperation)
{
    // The output is built anew from aOut for each run, as accumulating operations read it before
    // they write it.
    TestBlock block;
    block.log().logMode = 2; // count events only: logging values turns the block loops off
    ValueArray out(aOutType, aOut);
    EXPECT_EQ(aOperation(&block, out), nullptr);
    return {out.values(), block.log().overflows, block.log().saturations};
}

using Sum = tssvDiagnosticImpl* (*)(fxpBlockProperties*, void*, fxpArrayProp_tag const*, void const*,
                                    fxpArrayProp_tag const*, fxpOperationChoices const*);

TEST(BlockArithmetic, SumsAreThoseOfSingleElements)
{
    for (fxpDataTypeProp const& outType : machineTypes())
        for (fxpDataTypeProp const& inType : machineTypes())
            for (const fxpModeOverflow overflow : {FXP_OVERFLOW_WRAP, FXP_OVERFLOW_SATURATE}) {
                const fxpOperationChoices choices = {FXP_ROUND_FLOOR, overflow, 2};
                // The second array takes the values read back from the first, so the two differ in
                // their layout alone.
                ValueArray plain(inType, randomValues(inType, kCount, 1)), scattered(inType, plain.values());
                scattered.scatter();
                const std::vector<double> start = randomValues(outType, kCount, 2);
                for (const Sum sum : {fxpAccumPos, fxpAccumNeg}) {
                    const auto with = [&](ValueArray& aIn) {
                        return resultOf(outType, start, [&](fxpBlockProperties* aBlock, ValueArray& aOut) {
                            return sum(aBlock, aOut.data(), &aOut.fTag, aIn.data(), &aIn.fTag, &choices);
                        });
                    };
                    EXPECT_EQ(with(plain), with(scattered));
                }
                const auto collapsed = [&](ValueArray& aIn) {
                    // The whole input goes into one output that starts at 0, so 3000 terms meet in
                    // a single sum and any difference in when it wraps or saturates reaches the
                    // counts.
                    return resultOf(outType, {0}, [&](fxpBlockProperties* aBlock, ValueArray& aOut) {
                        return fxpSumPosCollapse(aBlock, aOut.data(), &aOut.fTag, aIn.data(), &aIn.fTag, -1, &choices);
                    });
                };
                EXPECT_EQ(collapsed(plain), collapsed(scattered));
            }
}

TEST(BlockArithmetic, ProductsAreThoseOfSingleElements)
{
    const fxpDataTypeProp outTypes[] = {makeFixedPoint(true, 32), makeFixedPoint(false, 16, 3),
                                        makeFixedPoint(true, 64, -2), makeFixedPoint(true, 7, 12)};
    for (fxpDataTypeProp const& firstType : machineTypes())
        for (fxpDataTypeProp const& secondType : machineTypes())
            for (fxpDataTypeProp const& outType : outTypes)
                for (const std::uint64_t secondCount : {std::uint64_t{1}, kCount}) {
                    // A second factor of one element serves for the whole first array, which a
                    // product may handle in another way than two arrays of equal length.
                    const fxpOperationChoices choices = {FXP_ROUND_NEAR, FXP_OVERFLOW_SATURATE, 2};
                    ValueArray first(firstType, randomValues(firstType, kCount, 1)),
                        second(secondType, randomValues(secondType, secondCount, 2)),
                        scattered(secondType, second.values());
                    // One scattered input is enough to leave the blocks, so the first factor stays
                    // contiguous in both runs.
                    scattered.scatter();
                    const auto with = [&](ValueArray& aSecond) {
                        const std::vector<double> start(kCount);
                        return resultOf(outType, start, [&](fxpBlockProperties* aBlock, ValueArray& aOut) {
                            return fxpMultiply(aBlock, aOut.data(), &aOut.fTag, first.data(), &first.fTag,
                                               aSecond.data(), &aSecond.fTag, &choices);
                        });
                    };
                    EXPECT_EQ(with(second), with(scattered));
                }
}

/// Under wrap, results are the true ones modulo the range, whatever happens between.
TEST(BlockArithmetic, MatricesAreMultipliedModuloTheRange)
{
    constexpr fxpOperationChoices kChoices = {FXP_ROUND_FLOOR, FXP_OVERFLOW_WRAP, 2};
    const fxpDataTypeProp outType = makeFixedPoint(true, 32);
    for (fxpDataTypeProp const& type : machineTypes())
        for (const auto [rows, common, columns] :
             {std::array{5u, 7u, 3u}, std::array{1u, 5000u, 1u}, std::array{1u, 9u, 2u}})
            for (const double divisor : {1.0, 1024.0}) {
                // Divided by 1024, even 32-bit values shrink to at most 2^32 / 64 / 1024 = 2^16 in
                // magnitude, so sums with little wrapping are tested beside those that wrap often.
                std::vector<double> left = randomValues(type, rows * common, 1),
                                    right = randomValues(type, common * columns, 2);
                for (double& value : left) value = std::trunc(value / divisor);
                for (double& value : right) value = std::trunc(value / divisor);
                // The output starts at 7 so that a product added to the old content, instead of
                // replacing it, would show.
                ValueArray first(type, left), second(type, right),
                    out(outType, std::vector<double>(rows * columns, 7.0));
                // The arrays are created flat, and their rows and columns are set here before the
                // call.
                const auto shape = [](ValueArray& aArray, std::uint64_t aRows, std::uint64_t aColumns) {
                    aArray.fTag.numRows = aRows;
                    aArray.fTag.numColumns = aColumns;
                };
                shape(first, rows, common);
                shape(second, common, columns);
                shape(out, rows, columns);
                EXPECT_EQ(fxpMultiplyMatrix(nullptr, out.data(), &out.fTag, first.data(), &first.fTag, second.data(),
                                            &second.fTag, &kChoices, false),
                          nullptr);
                std::vector<double> expected;
                for (std::size_t column = 0; column < columns; ++column)
                    for (std::size_t row = 0; row < rows; ++row) {
                        // Unsigned arithmetic wraps modulo 2^32 by definition, where signed
                        // overflow would be undefined. The step through int64 is needed because a
                        // negative double has no defined conversion to an unsigned type. -2 times
                        // 3 becomes 0xFFFFFFFE * 3 = 0xFFFFFFFA, which reads as -6 in the end.
                        // Elements are stored column by column, hence row + k * rows.
                        std::uint32_t total = 0;
                        for (std::size_t k = 0; k < common; ++k)
                            total += std::uint32_t(std::int64_t(left[row + k * rows])) *
                                     std::uint32_t(std::int64_t(right[k + column * common]));
                        expected.push_back(double(std::int32_t(total)));
                    }
                EXPECT_EQ(out.values(), expected) << type.wordLength << ' ' << rows << ' ' << divisor;
            }
}

} // namespace
