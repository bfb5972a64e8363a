/*
 * Checks how an array description is filled from a single element or a host array, and how linear
 * indexes and subscripts convert into each other. Both setters return the element size in bytes
 * and overwrite shape and complexity, but must leave `width` and `isRowMajor` as the caller set
 * them.
 */
#include <ktvarnex/type_basic/fxpArrayProp.h>

#include "ownNames.h"
#include "type_basic/subscripts.h"

#include <ktplatform/hostArray.h>
#include <ktvarnex/type_basic/dataType.h>

#include <gtest/gtest.h>

namespace {

using Numbers = std::vector<std::uint64_t>;

TEST(ArrayProp, DescribesOneElement)
{
    const fxpDataTypeProp logged = makeFixedPoint(true, 40), stored = makeFixedPoint(false, 64);
    // The fields start with stale values, so the test can tell which ones the setter resets and
    // which it keeps.
    fxpArrayProp_tag array{.isDiscontiguous = 1, .width = 7, .state = 5, .isRowMajor = 1};

    EXPECT_FALSE(fxpArrayPropIsClean(&array));
    EXPECT_EQ(fxpArrayProp_Set_Scalar(&array, 1, &logged, &stored), 8u);
    EXPECT_TRUE(fxpArrayPropIsClean(&array));
    EXPECT_EQ(fxpArrayProp_GetDtSize(&array), 8u);
    EXPECT_EQ(array.isDiscontiguous, 0u);
    EXPECT_EQ(array.isComplex, 1u);
    EXPECT_EQ(array.numElements, 1u);
    EXPECT_EQ(array.numDimensions, 1);
    EXPECT_EQ(array.numRows * array.numColumns, 1u);
    EXPECT_EQ(array.loggingDataType, &logged);
    EXPECT_EQ(array.dataType, &stored);
    EXPECT_EQ(array.width, 7u);
    EXPECT_EQ(array.isRowMajor, 1);
}

TEST(ArrayProp, DescribesAHostArray)
{
    // Complex data needs 2 * 3 * 4 * 2 = 48 doubles, yet `numElements` counts 24. The trailing
    // dimensions fold into the columns: 3 * 4 = 12.
    const cxArray_tag hostArray{{2, 3, 4}, true, std::vector<double>(48)};
    fxpArrayProp_tag array{.isDiscontiguous = 1, .width = 7, .isRowMajor = 1};

    EXPECT_EQ(fxpArrayProp_Set_CxArray(&array, nullptr, &hostArray, &kSingleType, &kSingleType, 3), 4u);
    EXPECT_EQ(array.isDiscontiguous, 0u);
    EXPECT_EQ(array.isComplex, 1u);
    EXPECT_EQ(array.numElements, 24u);
    EXPECT_EQ(array.numDimensions, 3);
    EXPECT_EQ(array.numRows, 2u);
    EXPECT_EQ(array.numColumns, 12u);
    EXPECT_EQ(array.state, 3);
    EXPECT_EQ(array.width, 7u);
    EXPECT_EQ(array.isRowMajor, 1);
}

TEST(ArrayIndexes, WalkColumnByColumn)
{
    const Numbers dims{3, 4, 5};
    EXPECT_EQ(getStridesFromDims(dims), (Numbers{1, 3, 12}));

    std::uint64_t index = 0;
    for (std::uint64_t page = 0; page < 5; ++page)
        for (std::uint64_t column = 0; column < 4; ++column)
            for (std::uint64_t row = 0; row < 3; ++row, ++index) {
                // Subscripts come out one-based but go in zero-based. Index 17 is 2 + 1 * 3 + 1 *
                // 12, so it gives {3, 3 - 1, 2} and is rebuilt from {2, 1, 1}.
                EXPECT_EQ(getSubscriptsFromLinearIndex(dims, index), (Numbers{row + 1, column + 1, page + 1}));
                EXPECT_EQ(getLinearIndexFromSubscripts(dims, {row, column, page}), index);
            }
    EXPECT_EQ(getSubscriptsFromLinearIndex({7}, 6), Numbers{7});
}

TEST(ArrayIndexes, OfAnEmptyArrayAreOnes)
{
    // A zero dimension must not be used as a divisor here.
    EXPECT_EQ(getSubscriptsFromLinearIndex({0, 3, 2}, 0), (Numbers{1, 1, 1}));
    EXPECT_EQ(getSubscriptsFromLinearIndex({}, 0), Numbers{});
}

} // namespace
