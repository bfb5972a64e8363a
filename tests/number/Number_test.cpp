/*
 * Checks how a number handles its storage, type, shape and current element. Indexing with brackets
 * moves the number's own index, and later calls without brackets keep working on that element, so
 * the order of statements matters in many tests. The fixture makes numbers that all report to one
 * listener; the tests then compare values, stored integers, dimensions and the recorded events.
 * Several tests also let a call fail and check that the number is as it was before.
 */
#include "number/numbers.h"

#include <ktvarnex/number/NumberBodyFactory.h>
#include <ktvarnex/tools/featureSwitches.h>

#include <memory>
#include <stdexcept>

namespace numberTests {
namespace {

using Dims = std::vector<unsigned long>;
using NumberHandle = NumberTest;

TEST_F(NumberHandle, UsesTheCallersStorageInItsDocumentedLayout)
{
    std::int16_t shorts[] = {1, 2, -3, 4};
    // Real and imaginary parts alternate in the caller's array, and one unit is 0.5, so the stored
    // 1, 2 reads as 0.5 + 1i.
    Number pairs = external(shorts, 2, s(12, -1), true);
    EXPECT_EQ(valuesOf(pairs), Values({0.5, 1, -1.5, 2}));
    const double parts[] = {-8, 3};
    pairs[1] = parts;
    EXPECT_EQ(std::vector(shorts, shorts + 4), std::vector<std::int16_t>({1, 2, -16, 6}));
    NumberBody const& body = *pairs.getBody();
    // The body works on element 1, whose stored real part is -16; the unsigned getter returns it
    // sign-extended to 64 bits.
    EXPECT_EQ(body.getSIArrayValueUnsigned(), std::uint64_t(-16));
    EXPECT_EQ(body.getImagSIArrayValueSigned(0), 2);
    EXPECT_EQ(body.currentChunkOffset(), 1u);

    std::uint64_t chunks[12] = {};
    Number wide = external(chunks, 2, s(130), true);
    // A part of 130 bits takes three 64-bit chunks, lowest first, so element 1 has its real part
    // in chunks 6 to 8 and its imaginary part in 9 to 11. In two's complement -2^64 is one zero
    // chunk followed by two chunks of ones.
    wide[1].imagEquals(scalar(-0x1p64, kDoubleType));
    EXPECT_EQ(std::vector(chunks + 6, chunks + 12), std::vector<std::uint64_t>({0, 0, 0, 0, ~0ul, ~0ul}));
    EXPECT_EQ(wide.getNumChunks(), 3);
    EXPECT_EQ(wide.getBody()->currentChunkOffset(), 6u);

    const double real[] = {1, 2}, imag[] = {3, 4};
    EXPECT_EQ(valuesOf(Number(real, imag, s(8), client, 2, rounding, overflow)), Values({1, 3, 2, 4}));
    // Given a null buffer, the getter allocates one that the caller has to delete. It reads all
    // elements and leaves the index at 1.
    const std::unique_ptr<float[]> singles(pairs.getAllRWSingleValues(nullptr));
    EXPECT_EQ(std::vector(singles.get(), singles.get() + 4), std::vector<float>({0.5, 1, -8, 3}));
    EXPECT_EQ(pairs.getIndex(), 1u);
}

TEST_F(NumberHandle, RefusesTypesWithoutABody)
{
    const std::pair<fxpDataTypeProp, bool> rows[] = {{kDoubleType, true},
                                                     {scaledDouble(s(8)), true},
                                                     {kBooleanType, false},
                                                     {makeType(FXP_MODE_HALF, true, 24), false},
                                                     {makeType(fxpModeDataType(7), true, 8), false}};
    const double values[] = {1, 2};
    for (auto const& [type, isComplex] : rows) {
        // The factory answers an unsupported type with null, while the constructors, casts and
        // retyping below turn it into an exception. Double and scaled double are refused only as
        // complex types.
        EXPECT_EQ(NumberBodyFactory::createNumberBody(values, type, client, 1, rounding, overflow, isComplex), nullptr);
        EXPECT_THROW(zeros({1, 1}, type, isComplex), std::invalid_argument);
        Number number = row({1, 2}, s(8), isComplex);
        EXPECT_THROW(VARNEX::Cast(type, client, rounding, overflow)(number), std::invalid_argument);
        EXPECT_THROW(number.setDataTypeComplexityReAllocateAndCopyData(type, isComplex), std::invalid_argument);
        // A refused retyping must leave type and values alone. The check suits both cases, since
        // {1, 2} is either one complex element or two real ones.
        EXPECT_EQ(valuesOf(number), Values({1, 2}));
    }
}

TEST_F(NumberHandle, RefusesElementsThatItDoesNotHave)
{
    Number number = row({1, 2}, s(8)), other = scalar(3, s(8));
    const std::int8_t three[] = {7, 8, 9};
    EXPECT_THROW(number[2].getRWDoubleValue(), std::out_of_range);
    // The index still points past the end from the line above, so the plain assignment, the
    // complement and the use as an operand below must all throw.
    EXPECT_THROW(number = 5.0, std::out_of_range);
    EXPECT_THROW(number.bitCmp(), std::out_of_range);
    EXPECT_THROW(other += number, std::out_of_range);
    EXPECT_THROW(number[~0ul] = other, std::out_of_range);
    EXPECT_THROW(number.copyDataIntoSIArray(three, 3), std::out_of_range);
    EXPECT_THROW(number.getBody()->arrayAssign(other.getBody(), 3), std::out_of_range);
    EXPECT_THROW(external(nullptr, 2, s(8)).getRWDoubleValue(), std::out_of_range);
    // The byte count would overflow. The exception must come before the old storage is given up,
    // because the values are read again below.
    EXPECT_THROW(number.setNumberOfElements(~0ul), std::bad_array_new_length);
    EXPECT_EQ(valuesOf(number), Values({1, 2}));
    EXPECT_EQ(valuesOf(other), Values({3}));
    // The copy starts at the first element wherever the index points, and a count below the length
    // leaves the rest unchanged.
    number.copyDataIntoSIArray(three, 1);
    EXPECT_EQ(valuesOf(number), Values({7, 2}));
}

TEST_F(NumberHandle, AViewSharesStorageAndShapeButACopyDoesNot)
{
    auto source = std::make_unique<Number>(row({1, 2, 3, 4}, s(70)));
    source->setDataTypeForBinaryOpOutput(s(8));
    // The view takes over the storage, the shape and the user's output type, but starts at index 0
    // instead of 3. The ordinary copy below gets its own storage and drops the output type.
    Number view((*source)[3], kView);
    const Number copy(view);
    EXPECT_EQ(view.getIndex(), 0u);
    EXPECT_TRUE(view.isDataTypeForBinaryOpOutputUserSpecified());
    EXPECT_EQ(copy.getDataTypeForBinaryOpOutput(), nullptr);

    *source = 9.0;
    // Changing the number of dimensions resets every extent to 1 until setDims supplies new ones;
    // the view sees both steps.
    source->setNDims(3);
    EXPECT_EQ(dimsOf(view), Dims({1, 1, 1}));
    source->setDims(Dims{2, 1, 2}.data());
    // The view keeps the shared storage and dimensions alive after the number it came from is
    // destroyed.
    source.reset();
    EXPECT_EQ(valuesOf(view), Values({1, 2, 3, 9}));
    EXPECT_EQ(dimsOf(view), Dims({2, 1, 2}));
    EXPECT_EQ(valuesOf(copy), Values({1, 2, 3, 4}));
    EXPECT_TRUE(copy.isRow() && copy.isVector() && !copy.isColumn() && !view.isVector() && !copy.isSameSize(view));
}

TEST_F(NumberHandle, OnlyANumberWithoutABodyBecomesTheOther)
{
    Number source = row({1, 2, 3}, s(8));
    source[2].setDataTypeForBinaryOpOutput(s(20));
    Number copy, taken;
    // The target has no body, so it receives all elements, but not the index 2 or the output type.
    // The next assignment therefore changes element 0.
    copy = source;
    copy = 9.0;
    EXPECT_EQ(valuesOf(copy), Values({9, 2, 3}));
    EXPECT_EQ(copy.getDataTypeForBinaryOpOutput(), nullptr);

    // Moving into a number without a body hands over everything, including index and output type,
    // and leaves the source without a body.
    taken = std::move(source);
    EXPECT_EQ(source.getBody(), nullptr);
    EXPECT_EQ(valuesOf(taken), Values({1, 2, 3}));
    EXPECT_EQ(taken.getIndex(), 2u);
    EXPECT_TRUE(taken.isDataTypeForBinaryOpOutputUserSpecified());

    // Here the target has a body, so even a move only converts the current element: the 9 at index
    // 0 of the source goes to index 2 of the target, and the source keeps its body.
    taken = std::move(copy);
    EXPECT_EQ(valuesOf(taken), Values({1, 2, 9}));
    EXPECT_EQ(valuesOf(copy), Values({9, 2, 3}));

    Number none;
    none = source;
    EXPECT_EQ(none.getBody(), nullptr);
    EXPECT_THROW(taken = none, std::out_of_range);
    EXPECT_THROW(taken = Number(), std::out_of_range);
    EXPECT_THROW(none = 1.0, std::out_of_range);
    EXPECT_THROW(none = Values({1, 2}).data(), std::out_of_range);
    EXPECT_EQ(valuesOf(taken), Values({1, 2, 9}));
    // A number that has been moved from can take on a whole number again.
    source = taken;
    EXPECT_EQ(source.getDataTypeForBinaryOpOutput(), nullptr);
}

TEST_F(NumberHandle, SwapsSortsAndInsertsWholeNumbers)
{
    // Type and length follow from the value, so that a number which got only an element of another one shows.
    const auto make = [&](int aValue) {
        const fxpDataTypeProp types[] = {s(8), s(100, -2), kDoubleType, u(16, -1, 1.25)};
        // A value of 7 gives two elements of the last type, whose step of 0.625 rounds them to
        // 6.875. Results are therefore compared with a freshly made number, not with the integer.
        return row(Values(1 + aValue % 3, aValue), types[aValue % 4]);
    };
    const auto expectOrder = [&](std::vector<Number> const& aNumbers, std::vector<int> const& aValues) {
        ASSERT_EQ(aNumbers.size(), aValues.size());
        for (std::size_t at = 0; at < aValues.size(); ++at) {
            const Number expected = make(aValues[at]);
            EXPECT_EQ(textOf(aNumbers[at].getDataType()), textOf(expected.getDataType())) << at;
            EXPECT_EQ(valuesOf(aNumbers[at]), valuesOf(expected)) << at;
        }
    };

    std::vector<Number> numbers;
    std::vector<int> values;
    for (int step = 0; step < 100; ++step) {
        // 37 and 100 have no common factor, so the steps yield each value from 0 to 99 once and
        // the sorted order has no ties.
        values.push_back(step * 37 % 100);
        numbers.push_back(make(values.back()));
    }
    std::sort(numbers.begin(), numbers.end());
    std::sort(values.begin(), values.end());
    expectOrder(numbers, values);

    // When the vector does not reallocate, elements are moved up into slots that were just moved
    // from. Those have no body, so they take the whole number rather than one element.
    numbers.insert(numbers.begin() + 1, make(7));
    values.insert(values.begin() + 1, 7);
    std::swap(numbers[3], numbers.back());
    std::swap(values[3], values.back());
    std::swap(numbers[4], numbers[4]);
    expectOrder(numbers, values);

    Number view(numbers[0], kView);
    // The swap must exchange the handles, not the values: afterwards numbers[1] is the view of
    // numbers[0], so writing 5 through it shows in both.
    std::swap(view, numbers[1]);
    numbers[1] = 5.0;
    EXPECT_EQ(valuesOf(numbers[0]), Values({5}));
    EXPECT_EQ(valuesOf(view), valuesOf(make(7)));
}

TEST_F(NumberHandle, ResizedStorageIsItsOwnAndViewsKeepTheOldOne)
{
    std::int8_t data[] = {1, 2, 3};
    Number number = external(data, 3, s(8));
    // Resizing copies the caller's data into storage of the number's own and keeps the index 2, so
    // the 7 below goes there and data[2] remains 3. The dimensions stay 1 by 3 although there are
    // now five elements.
    number[2].setNumberOfElements(5);
    EXPECT_FALSE(number.dataIsExternal());
    number = 7.0;
    EXPECT_EQ(data[2], 3);
    EXPECT_EQ(dimsOf(number), Dims({1, 3}));

    const Number view(number, kView);
    number.setNumberOfElements(2);
    // The index is back at 0, so the 8 replaces the first element.
    number = 8.0; // element 2 is gone
    EXPECT_EQ(valuesOf(number), Values({8, 2}));
    const Number second(number, kView);
    // The number switches to the caller's array but keeps its length of 2; both views still hold
    // the storage they were made from.
    number.setSIArray(data);
    EXPECT_TRUE(number.dataIsExternal());
    EXPECT_EQ(valuesOf(number), Values({1, 2}));
    EXPECT_EQ(valuesOf(view), Values({1, 2, 7, 0, 0}));
    EXPECT_EQ(valuesOf(second), Values({8, 2}));

    Number none = external(nullptr, 2, kHalfType);
    none.setNumberOfElements(3);
    // A number may be handed its own storage, whose contents must survive this.
    none.setSIArray(none.getSIArray());
    EXPECT_EQ(valuesOf(none), Values({0, 0, 0}));
}

TEST_F(NumberHandle, StartsAsRealWorldZerosWithoutAnEvent)
{
    // With a bias of 20, a real-world zero is stored as -20. The unsigned type below cannot hold
    // that and saturates to 0, while the scaled double keeps (0 - 21) / 2 = -10.5 without
    // rounding.
    EXPECT_EQ(storedOf(zeros({3, 1}, s(8, 0, 1, 20), true)), Values(6, -20));
    EXPECT_EQ(storedOf(zeros({5}, u(8, 0, 1, 20))), Values(5, 0));
    EXPECT_EQ(storedOf(zeros({3}, scaledDouble(u(8, 1, 1, 21)))), Values(3, -10.5));
    overflow = kWrap;
    Number number = scalar(1, s(8));
    number.set(2, 1, Dims{2}.data(), u(8, 0, 1, 20), client, rounding, overflow, false);
    // Under wrapping, -20 becomes 256 - 20 = 236, again without an event.
    EXPECT_EQ(storedOf(number), Values({236, 236}));
    EXPECT_EQ(client.heard(), "");
}

TEST_F(NumberHandle, WhatIsSilentStaysSilentWhenEventsBecomeDiagnostics)
{
    const TsScopedValue shared(*TSFEAT_FxpSharedDiagnosticReport, 1);
    const DiagnosticRecorder recorder;
    EXPECT_EQ(storedOf(zeros({1}, u(8, 0, 1, 20))), Values({0}));
    // Rescaling keeps the low four bits of -1, which read as 15 in the unsigned type.
    EXPECT_EQ(storedOf(scalar(-1, s(8)).rescale(u(4))), Values({15}));
    EXPECT_TRUE(recorder.messages().empty());
    EXPECT_EQ(client.heard(), "");
}

TEST_F(NumberHandle, ACastKeepsShapeAndClientOfItsOperand)
{
    Number source = zeros({3, 1}, s(16, -4));
    source.setValue(Values{25.75, 30, 1000}.data());
    Listener own;
    // The setters below turn the target type into 8 unsigned bits with step 1 and bias 20, a range
    // from 20 to 275. So 25.75 is floored to 25 and 1000 saturates to 275.
    VARNEX::Cast cast(s(16, -3, 1, 20), own, FXP_ROUND_FLOOR, kSaturate);
    cast.setIsSigned(false);
    cast.setWordLength(8);
    cast.setFractionLength(0);
    // The cast converts all elements although the operand's index is 1, and it reports to the
    // operand's client, not to its own.
    const Number result = cast(source[1]);
    EXPECT_EQ(valuesOf(result), Values({25, 30, 275}));
    EXPECT_EQ(dimsOf(result), Dims({3, 1}));
    EXPECT_EQ(source.getIndex(), 1u);
    EXPECT_EQ(client.heard(), "+");
    EXPECT_EQ(own.heard(), "");
}

TEST_F(NumberHandle, TypeSettersReinterpretTheStorage)
{
    Number number = row({-1, 100}, s(8));
    number.setIsSigned(false);
    EXPECT_EQ(valuesOf(number), Values({255, 100}));
    // Only the low six bits count now: 255 reads as 63 and 100 as 36. The storage keeps the upper
    // bits, which return when the length goes back to 8 below.
    number.setWordLength(6);
    EXPECT_EQ(valuesOf(number), Values({63, 36}));
    EXPECT_EQ(number.getSIArrayInHex(), "3f   24");
    number.setWordLength(8);
    // A slope of 0.75 is split into 1.5 times 2^-1. With the bias of 1, the stored 255 then reads
    // as 255 * 0.75 + 1 = 192.25.
    number.setSlope(0.75);
    number.setBias(1);
    EXPECT_EQ(textOf(number.getDataType()), "u8 e-1 *1.5 +1");
    EXPECT_EQ(valuesOf(number), Values({192.25, 76}));

    // Nine bits no longer fit the byte per element, so the storage is replaced by zeros, and the
    // slope factor and bias are dropped.
    number.setWordLength(9);
    EXPECT_EQ(textOf(number.getDataType()), "u9 e-1");
    EXPECT_EQ(valuesOf(number), Values({0, 0}));

    // Fixed-point lengths share a bucket if they need the same storage, as 9 and 16 or 70 and 128
    // do. A length of -1 counts as no change, and a double ignores the length.
    const std::tuple<fxpDataTypeProp, int, bool> buckets[] = {
        {s(8), -1, true},    {s(9), 16, true},        {s(16), 17, false},
        {s(32), 33, false},  {s(64), 65, false},      {s(70), 128, true},
        {s(70), 129, false}, {kDoubleType, 40, true}, {scaledDouble(s(70)), 71, false}};
    for (auto const& [type, length, isSame] : buckets)
        EXPECT_EQ(scalar(0, type).newWordLengthIsInSameBucket(length), isSame) << textOf(type) << " to " << length;
}

TEST_F(NumberHandle, RetypesOnlyItsOwnStorage)
{
    Number number = row({1.5, 300}, s(16, -1));
    // All elements are converted, not just the current one: 1.5 rounds to 2, 300 saturates to 127,
    // and the new imaginary parts are 0.
    number[1].setDataTypeComplexityReAllocateAndCopyData(s(8), true);
    EXPECT_EQ(valuesOf(number), Values({2, 0, 127, 0}));
    EXPECT_EQ(number.getIndex(), 1u);
    EXPECT_EQ(client.heard(), "+");

    client.stopsAt = 1;
    // 127 does not fit four bits, so the client throws during the conversion. The old storage must
    // not be replaced before the conversion has succeeded.
    EXPECT_THROW(number.setDataTypeComplexityReAllocateAndCopyData(s(4), false), Stop);
    EXPECT_EQ(valuesOf(number), Values({2, 0, 127, 0}));

    std::int8_t data = 5;
    Number borrowed = external(&data, 1, s(8));
    // The caller's single byte cannot hold the longer types, so both requests are ignored without
    // an exception.
    borrowed.setWordLength(20);
    borrowed.setDataTypeComplexityReAllocateAndCopyData(s(32), false);
    EXPECT_EQ(borrowed.getWordLength(), 8);
}

TEST_F(NumberHandle, TakesPartsAndTransposes)
{
    Number matrix = zeros({2, 3}, u(6), true);
    matrix.setValue(Values{0, 1, 1, 0, 2, 0, 3, 0, 4, 0, 5, 7}.data());
    // Without an index, real and imag take only the current element, here element 5; realArray and
    // imagArray take all of them.
    EXPECT_EQ(valuesOf(matrix[5].real()), Values({5}));
    EXPECT_EQ(valuesOf(matrix.imag()), Values({7}));
    EXPECT_EQ(valuesOf(scalar(3, s(200)).imag()), Values({0}));
    EXPECT_EQ(valuesOf(*std::unique_ptr<Number>(matrix[2].imagArray())), Values({1, 0, 0, 0, 0, 7}));
    EXPECT_EQ(matrix.getIndex(), 2u);
    EXPECT_EQ(valuesOf(matrix.realArray()), Values({0, 1, 2, 3, 4, 5}));
    EXPECT_EQ(matrix.getIndex(), 5u);

    // Elements lie column by column, so the transposed order is 0, 2, 4, 1, 3, 5. Conjugation
    // negates the imaginary parts modulo 64, turning 1 into 63 and 7 into 57, silently and in
    // spite of the saturating mode.
    const Number transposed = matrix.ctranspose();
    EXPECT_EQ(dimsOf(transposed), Dims({3, 2}));
    EXPECT_EQ(valuesOf(transposed), Values({0, 63, 2, 0, 4, 0, 1, 0, 3, 0, 5, 57}));
    // The stored byte must be 63 and not 255: the bits above the word length are cleared.
    EXPECT_EQ(static_cast<std::uint8_t*>(transposed.getSIArray())[1], 63);
    EXPECT_EQ(transposed.getIndex(), 5u);
    EXPECT_EQ(dimsOf(zeros({4}, s(8)).transpose()), Dims({1, 4}));
    EXPECT_EQ(thrownBy([&] { zeros({2, 2, 2}, s(8)).transpose(); }), kDimsDisagree);
    EXPECT_EQ(client.heard(), "");
}

TEST_F(NumberHandle, CarriesStoredIntegersIntoOtherTypes)
{
    Number number = row({2.75, 4.25, -29}, s(8, -2, 1, 3)); // stored -1, 5, -128
    EXPECT_EQ(valuesOf(number.stripScaling()), Values({-1, 5, -128}));
    // Rescaling keeps the stored integers and changes only their meaning: -1, 5 and -128 with a
    // step of 2 read as -2, 10 and -256.
    EXPECT_EQ(valuesOf(number.rescale(s(32, 1))), Values({-2, 10, -256}));
    EXPECT_EQ(valuesOf(number.rescale(u(8))), Values({255, 5, 128}));
    EXPECT_EQ(valuesOf(number.rescale(kDoubleType)), Values({-1, 5, -128}));
    // Only the low three bits remain, so 5, binary 101, reads as -3, and -128 as 0.
    EXPECT_EQ(valuesOf(number.reinterpretCast(s(3))), Values({-1, -3, 0}));
    EXPECT_EQ(valuesOf(scalar(1000.75, scaledDouble(s(8, 1))).stripScaling()), Values({500.375}));
    EXPECT_EQ(client.heard(), "!"); // from making the scaled double
    EXPECT_EQ(number.rescale(s(8)).getRoundMode(), FXP_ROUND_NEAR);
    EXPECT_EQ(number.stripScaling().getRoundMode(), FXP_ROUND_FLOOR);
    EXPECT_EQ(&number.stripScaling().getFxpClient(), &client);
    EXPECT_EQ(valuesOf(number.getMaxSIValue()), Values({127}));
    EXPECT_EQ(valuesOf(number.getMinSIValue()), Values({-128}));

    // The stored -1 and -128 become 255 and 128, which are doubled by the new step. Each of the
    // two reports a wrap, unlike in rescale.
    EXPECT_EQ(valuesOf(number.reinterpretCast(u(8, 1))), Values({510, 10, 256}));
    EXPECT_EQ(client.heard(), "ww");
    client.stopsAt = 1;
    EXPECT_THROW(number.reinterpretCast(u(8)), Stop);
    EXPECT_EQ(valuesOf(number), Values({2.75, 4.25, -29}));
}

TEST_F(NumberHandle, DisplaysValuesAndType)
{
    // The printed fraction length is the negated exponent.
    EXPECT_EQ(printedBy([&] { scalar(1.5, s(16, -8)).disp(); }),
              "\n1.5\n      DataType: Fixed\n        Signed: True\n    WordLength: 16\nFractionLength: 8\n\n");
    EXPECT_EQ(printedBy([&] { row({0.1, 2}, kDoubleType).disp(); }), "\n0.1 2 \n      DataType: Double\n");
    EXPECT_TRUE(printedBy([&] { complex(1, 2, u(8)).disp(); }).starts_with("\n[ 1 + 2i ] \n"));
}

} // namespace
} // namespace numberTests
