/*
 * Checks that numeric arrays get storage of the right type and size, and that a failed creation
 * surfaces as an exception.
 */
#include "ownNames.h"

#include <ktplatform/hostArray.h>

#include <gtest/gtest.h>

using matrix::detail::create_numeric;

TEST(HostArray, NumericMatrixHasRoomForEveryPart)
{
    const cxArrayPtr complex(create_numeric(2, 3, cxDOUBLE_CLASS, cxCOMPLEX, 0, nullptr));
    EXPECT_TRUE(complex->isComplex);
    EXPECT_EQ(complex->dimensions, (std::vector<std::uint64_t>{2, 3}));
    // Six elements with a real and an imaginary part each make 12 doubles, all zero.
    EXPECT_EQ(complex->doubles, std::vector<double>(12));

    const cxArrayPtr integers(create_numeric(2, 3, cxINT32_CLASS, cxREAL, 0, nullptr));
    EXPECT_EQ(integers->integers, std::vector<std::int32_t>(6));
    EXPECT_EQ(static_cast<void const*>(cxGetData(*integers)), integers->integers.data());

    const cxArrayPtr empty(create_numeric(1, 0, cxDOUBLE_CLASS, cxREAL, 0, nullptr));
    EXPECT_TRUE(cxIsEmpty(*empty));
    EXPECT_FALSE(cxIsScalar(*empty));
    // An empty array has no first element to read, so the scalar is 0.
    EXPECT_EQ(cxGetScalar(*empty), 0);
}

TEST(HostArray, FailedCreationBecomesBadAlloc)
{
    // One more creation succeeds and the next one fails, which ownCreated turns into bad_alloc.
    cxFailAfter(1);
    EXPECT_EQ(cxGetScalar(*ownCreated(cxCreateNumericScalar(-7))), -7);
    EXPECT_THROW(ownCreated(create_numeric(1, 1, cxDOUBLE_CLASS, cxREAL, 0, nullptr)), std::bad_alloc);
}
