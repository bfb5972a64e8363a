/*
 * Checks array conversion between numeric types against plain models and tables worked out by
 * hand. Small types are tried exhaustively with a model in doubles, while large, floating and
 * scaled types must carry the same numbers through a chain of conversions. A shared driver runs
 * the shape tables twice per layout if a check is meant to fail, once with a client that ignores
 * it and once with one that stops. The remaining tests cover early stops, logging, plain copies,
 * conversion within one buffer and the choice of a kernel for single elements.
 */
#include <ktvarnex/fx1/fxp_util/arrays/fxpConvert.h>

#include "fx1/fxp_util/blockClients.h"
#include "fx1/fxp_util/byteArrays.h"
#include "fx1/fxp_util/plainArithmetic.h"
#include "fx1/fxp_util/valueArray.h"
#include "mpr/exact/plainValue.h"
#include "ownNames.h"

#include <ktvarnex/client/instrumentation.h>

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <cstring>
#include <memory>
#include <numeric>
#include <vector>

namespace {

// The type is handed over by address, and the callers here pass one that lives as long as the
// array. The element count is the number of complex pairs if the array is complex, not the number
// of parts.
fxpArrayProp_tag describe(fxpDataTypeProp const& aType, std::size_t aCount, bool aIsComplex = false)
{
    fxpArrayProp_tag array;
    fxpArrayProp_Set_Scalar(&array, aIsComplex, &aType, &aType);
    array.numElements = aCount;
    return array;
}

// Every small type into every other one, compared with doubles, in which all these values are exact.

struct SmallType {
    fxpDataTypeProp type;
    int min, max;
    double unit;
};

// Gives 31 types: the Boolean, and five lengths with three exponents, each unsigned and signed.
std::vector<SmallType> smallTypes()
{
    std::vector<SmallType> types = {{kBooleanType, 0, 1, 1.0}};
    for (int length = 1; length <= 5; ++length)
        for (const int exponent : {-2, 0, 1}) {
            // For five bits this is 32, so the unsigned type holds 0 to 31 and the signed one -16
            // to 15. One signed bit holds -1 and 0. All of them fit into the single bytes that the
            // tests store.
            const int end = 1 << length;
            types.push_back({makeFixedPoint(false, length, exponent), 0, end - 1, std::exp2(exponent)});
            types.push_back({makeFixedPoint(true, length, exponent), -end / 2, end / 2 - 1, std::exp2(exponent)});
        }
    return types;
}

// What a conversion should store, and how many inputs lay outside the output's range after
// rounding.
struct PlainResult {
    Bytes stored;
    std::uint32_t misfits = 0;
};

// Models the conversion one element at a time: rescale and round, count what doesn't fit, then
// saturate or wrap.
PlainResult convertPlainly(SmallType const& aOut, Bytes const& aIn, double aInUnit, fxpOperationChoices const& aChoices)
{
    PlainResult result;
    for (const int stored : aIn) {
        // Stored 7 in quarters is 1.75, which in units of 2 is 0.875 and becomes 1 when rounded to
        // nearest.
        int value = int(rounded(stored * aInUnit / aOut.unit, int(aChoices.rounding)));
        // A Boolean output asks only whether the input is zero. A stored 1 in quarters must give
        // 1, although 0.25 would round to 0.
        if (aOut.type.mode == FXP_MODE_BOOLEAN) value = stored != 0;
        // Counted before the value is fitted, since afterwards each value is in range.
        result.misfits += value < aOut.min || value > aOut.max;
        const int count = aOut.max - aOut.min + 1;
        // A saturated value skips both loops below. When wrapping, a stored 10 in units of 2 is 20
        // in a signed five-bit type of unit 1, and one step of 32 brings it to -12.
        if (aChoices.overflow == FXP_OVERFLOW_SATURATE) value = std::clamp(value, aOut.min, aOut.max);
        while (value < aOut.min) value += count;
        while (value > aOut.max) value -= count;
        result.stored.push_back(std::int8_t(value));
    }
    return result;
}

TEST(FxpConvert, ConvertsEverySmallTypeIntoEveryOther)
{
    const std::vector<SmallType> types = smallTypes();
    TestBlock block;
    for (SmallType const& in : types) {
        Bytes values(in.max - in.min + 1);
        // Fills in every integer that the input type can store, from its minimum up, so no input
        // value is left out.
        std::iota(values.begin(), values.end(), std::int8_t(in.min));
        const fxpArrayProp_tag inArray = describe(in.type, values.size());
        for (SmallType const& out : types)
            for (std::uint32_t mode = 0; mode < 14; ++mode) {
                // The 14 modes are seven roundings, each with both ways to treat overflow.
                const fxpOperationChoices choices = {fxpModeRounding(mode / 2), fxpModeOverflow(mode % 2), 2};
                const PlainResult expected = convertPlainly(out, values, in.unit, choices);
                const fxpArrayProp_tag outArray = describe(out.type, values.size());
                Bytes stored(values.size());
                // The counters compared below must belong to this conversion alone, as the block
                // is shared by all of them.
                block.log().restart();

                ASSERT_EQ(fxpConvert(&block, stored.data(), &outArray, values.data(), &inArray, &choices), nullptr);
                const bool wraps = choices.overflow == FXP_OVERFLOW_WRAP;
                // Misfits must show up in the counter that belongs to the overflow mode, and the
                // other counter must stay at 0. Asserting ends the test at the first wrong
                // combination instead of printing thousands.
                ASSERT_TRUE(stored == expected.stored && block.log().overflows == (wraps ? expected.misfits : 0) &&
                            block.log().saturations == (wraps ? 0 : expected.misfits))
                    << textOf(in.type) << " into " << textOf(out.type) << ", rounding " << mode / 2 << ", overflow "
                    << mode % 2 << ": " << testing::PrintToString(stored) << " instead of "
                    << testing::PrintToString(expected.stored) << ", " << block.log().overflows << " wraps, "
                    << block.log().saturations << " saturations instead of " << expected.misfits;
            }
    }
}

TEST(FxpConvert, EveryKindOfTypeHoldsTheSameNumbers)
{
    // Each number is exact in all the types below, so no rounding can blur the comparison. With
    // slope 1.5 and exponent -1 the unit is 0.75, and 96.75 is stored as 129. With bias -3 and
    // quarters it is stored as 399.
    const std::vector<double> numbers = {0.0, 1.5, 3.0, 24.0, 96.75};
    const fxpDataTypeProp types[] = {
        kDoubleType,
        kSingleType,
        kHalfType,
        makeType(FXP_MODE_SCALED_DOUBLE, true, 16, -2, 1.0, 5.0),
        makeFixedPoint(false, 9, -2),
        makeFixedPoint(true, 64, -50),
        makeFixedPoint(true, 128, -100),
        makeFixedPoint(true, 32, -1, 1.5),
        makeFixedPoint(true, 32, -2, 1.0, -3.0),
    };
    const fxpArrayProp_tag doubles = describe(kDoubleType, numbers.size());
    // A block without a client must work as well as no block at all. The conversion between the
    // two types under test uses the former, the ones from and to doubles the latter.
    fxpBlockProperties withoutClient;
    for (fxpDataTypeProp const& first : types)
        for (fxpDataTypeProp const& second : types) {
            const fxpArrayProp_tag firstArray = describe(first, numbers.size());
            const fxpArrayProp_tag secondArray = describe(second, numbers.size());
            Bytes firsts(numbers.size() * firstArray.elementSize), seconds(numbers.size() * secondArray.elementSize);
            std::vector<double> result(numbers.size());

            // The numbers travel from double to the first type, on to the second and back to
            // double, so an error in any of the three steps shows in the result.
            fxpConvert(nullptr, firsts.data(), &firstArray, numbers.data(), &doubles, &kNearest);
            fxpConvert(&withoutClient, seconds.data(), &secondArray, firsts.data(), &firstArray, &kNearest);
            fxpConvert(nullptr, result.data(), &doubles, seconds.data(), &secondArray, &kNearest);
            EXPECT_EQ(result, numbers) << textOf(first) << " into " << textOf(second);
        }
}

// Array shapes. The inputs hold 3, 0, 5, 7, 8 and 9 in a type with bias 4; the output type has bias 10.

constexpr fxpDataTypeProp kShapeIn = makeFixedPoint(true, 16, 0, 1.0, 4.0);
// The two biases differ, so that a stored 0, a real-world 0 and a copied integer can be told
// apart: a real-world 0 is stored as -4 in the input and as -10 here.
constexpr fxpDataTypeProp kShapeOut = makeFixedPoint(true, 8, 0, 1.0, 10.0);
// Stands for a real-world 87 in the output type, which no case expects, so a part that was never
// written can't pass for a result.
constexpr std::int8_t kUnwritten = 77;

struct Shape {
    bool isComplex;
    std::size_t count;
    // A complex element takes two neighbouring parts, the real one first.
    std::size_t parts() const { return count * (isComplex ? 2 : 1); }
};
std::ostream& operator<<(std::ostream& aStream, Shape const& aShape)
{
    return aStream << (aShape.isComplex ? "complex " : "real ") << aShape.count;
}

/// Returns what an operation leaves in an output that was filled with `kUnwritten`.
template <class Operation> Bytes writtenParts(Shape const& aShape, Operation const& aOperation)
{
    ByteOutput output(kShapeOut, Bytes(aShape.parts(), kUnwritten), aShape.isComplex);
    aOperation(output.data(), &output.array);
    return output.parts();
}

std::vector<std::string> idsOf(DiagnosticRecorder const& aRecorder)
{
    std::vector<std::string> ids;
    for (resource_core::BaseMsgID const& message : aRecorder.messages()) ids.push_back(message.fId);
    return ids;
}

// For a complex output the expected values alternate between real and imaginary parts. The failed
// checks are listed in the order in which they are reported, and stay empty for shapes that are
// allowed.
struct ShapeCase {
    Shape in, out;
    std::vector<int> expected; ///< real-world values
    std::vector<std::string> failedChecks = {};
};

/// Runs the operation with a client that ignores failed checks, and with one that stops at them.
template <class Operation> void checkShapes(std::vector<ShapeCase> const& aCases, Operation const& aOperation)
{
    for (auto const& [in, out, expected, failedChecks] : aCases)
        for (const bool isScattered : {false, true}) {
            SCOPED_TRACE(testing::Message() << in << " into " << out << (isScattered ? ", scattered" : ""));
            constexpr double kValues[] = {3, 0, 5, 7, 8, 9};
            // Takes as many leading values as the shape has parts, so three complex elements use
            // all six.
            ValueArray input(kShapeIn, {kValues, kValues + in.parts()}, in.isComplex);
            if (isScattered) input.scatter();
            LenientBlock lenient;
            TestBlock strict;
            Bytes stored;
            // Takes off the output's bias: a real-world 3 is stored as -7.
            for (const int value : expected) stored.push_back(std::int8_t(value - 10));

            const DiagnosticRecorder recorder;
            EXPECT_EQ(writtenParts(out,
                                   [&](void* aOut, fxpArrayProp_tag const* aOutArray) {
                                       EXPECT_EQ(aOperation(&lenient, aOut, aOutArray, input), nullptr);
                                   }),
                      stored);
            // Compared before the strict run, while the recorder holds only what the lenient one
            // reported.
            EXPECT_EQ(idsOf(recorder), failedChecks);

            // Without a failing check the strict client has nothing to stop at.
            if (failedChecks.empty()) continue;
            Diagnostic diagnostic;
            EXPECT_EQ(writtenParts(out,
                                   [&](void* aOut, fxpArrayProp_tag const* aOutArray) {
                                       diagnostic.reset(aOperation(&strict, aOut, aOutArray, input));
                                   }),
                      Bytes(out.parts(), kUnwritten));
            // The diagnostic is read on the next line, so a missing one has to end the test here.
            // The strict client gets only the first of the listed checks.
            ASSERT_NE(diagnostic, nullptr);
            EXPECT_EQ(diagnostic->fMessage.fId, failedChecks.front());
        }
}

TEST(FxpConvert, FillsTheOutputFromInputsOfAnyShape)
{
    const std::string complexity = "fxpConvert_outputbecomplexifinputcomplex";
    const std::string size = "fxpConvert_nonscalarinputbethesamesizeasoutput";
    const Shape real0 = {false, 0}, real1 = {false, 1}, real2 = {false, 2}, real3 = {false, 3}, real4 = {false, 4};
    const Shape complex0 = {true, 0}, complex1 = {true, 1}, complex2 = {true, 2}, complex3 = {true, 3};
    // Inputs of no or one element go with any output size, while longer ones must match it. An
    // empty input counts as a stored 0, whose real-world value is the bias 4, and this holds for
    // imaginary parts too. The imaginary part of a real input is a real-world 0 instead. A real
    // output takes the real parts of a complex input, here 3 and 5 out of 3, 0, 5 and 7.
    checkShapes(
        {
            {real3, real3, {3, 0, 5}},
            {real1, real3, {3, 3, 3}},
            {real0, real2, {4, 4}}, // a stored 0
            {real1, real0, {}},
            {complex2, complex2, {3, 0, 5, 7}},
            {complex1, complex2, {3, 0, 3, 0}},
            {complex0, complex2, {4, 4, 4, 4}},
            {real3, complex3, {3, 0, 0, 0, 5, 0}},
            {real1, complex2, {3, 0, 3, 0}},
            {complex2, real2, {3, 5}, {complexity}},
            {complex1, real3, {3, 3, 3}, {complexity}},
            {real3, real2, {3, 0}, {size}},
            {real2, real4, {3, 0, 0, 0}, {size}},
            {complex3, real1, {3}, {complexity, size}},
            {real2, real0, {}, {size}},
        },
        [](fxpBlockProperties* aBlock, void* aOut, fxpArrayProp_tag const* aOutArray, ValueArray& aInput) {
            return fxpConvert(aBlock, aOut, aOutArray, aInput.data(), &aInput.fTag, &kNearest);
        });
}

TEST(FxpConvertThin2Bool, WritesWhetherTheRealWorldValueIsZero)
{
    const std::string complexity = "fxpConvert_thin2bool_inputandoutputbenoncomplexifinputconvertedBooleanoutput";
    const std::string size = "fxpConvert_thin2bool_nonscalarinputbethesamesizeasoutput";
    const Shape real0 = {false, 0}, real1 = {false, 1}, real2 = {false, 2}, real3 = {false, 3};
    // The bias decides what counts as zero: an empty input is a stored 0, thus 4, and gives 1.
    // Complex inputs give 1 and 1 from their real parts 3 and 5; reading the parts in sequence
    // would give 1 and 0.
    checkShapes(
        {
            {real3, real3, {1, 0, 1}},
            {real1, real2, {1, 1}},
            {real0, real2, {1, 1}},
            {real2, real3, {1, 0, 0}, {size}},
            {{true, 2}, real2, {1, 1}, {complexity}},
            {{true, 3}, real2, {1, 1}, {complexity, size}},
        },
        [](fxpBlockProperties* aBlock, void* aOut, fxpArrayProp_tag const* aOutArray, ValueArray& aInput) {
            return fxpConvert_Thin2Bool(aBlock, aOut, aOutArray, aInput.data(), &aInput.fTag);
        });
}

TEST(FxpConvert, StopsBeforeTheElementThatTheClientMinds)
{
    const std::vector<std::int16_t> values = {1, 300, 2, 400, 3, 4};
    const fxpDataTypeProp in = makeFixedPoint(true, 16), out = makeFixedPoint(true, 8);
    for (const bool holds : {false, true})
        for (const bool isComplex : {false, true}) {
            SCOPED_TRACE(testing::Message() << "holds " << holds << ", complex " << isComplex);
            fxpBlockProperties block;
            // With a limit of 2 the client lets the saturated 300 pass as 127 and stops at 400.
            block.setFxpClientProp(new StoppingClient(holds, 2));
            fxpLogStruct_Init(&block, 0, false);
            // Both shapes cover the same six parts. In the complex one the stop falls within the
            // second element, whose real part 2 is already written.
            const std::size_t count = isComplex ? 3 : 6;
            const fxpArrayProp_tag inArray = describe(in, count, isComplex), outArray = describe(out, count, isComplex);
            Bytes stored(6, kUnwritten);

            const Diagnostic diagnostic(
                fxpConvert(&block, stored.data(), &outArray, values.data(), &inArray, &kNearest));
            EXPECT_EQ(diagnostic == nullptr, holds);
            EXPECT_EQ(stored, Bytes({1, 127, 2, kUnwritten, kUnwritten, kUnwritten}));
            fxpLogStruct_tag const& log = *block.getFxpClientProp()->getFxpLogs();
            EXPECT_EQ(log.histogram.size(), 3u); // only the written values 1, 127 and 2
        }
}

TEST(FxpConvert, LogsWhatItWritesUnderTheLoggingType)
{
    const std::int16_t values[] = {8, -12, 0};
    const fxpDataTypeProp in = makeFixedPoint(true, 16), out = makeFixedPoint(true, 8, 2),
                          logged = makeFixedPoint(true, 8);
    const fxpArrayProp_tag inArray = describe(in, 3);
    fxpArrayProp_tag outArray = describe(out, 3, true);
    // The output's unit is 4 but the log reads the stored integers in units of 1. The stored 2 and
    // -3 are therefore logged as they are, not as 8 and -12.
    outArray.loggingDataType = &logged;
    Bytes stored(6);
    TestBlock block;
    fxpLogStruct_Init(&block, 0, false);

    fxpConvert(&block, stored.data(), &outArray, values, &inArray, &kNearest);
    EXPECT_EQ(stored, Bytes({2, 0, -3, 0, 0, 0}));
    EXPECT_EQ(block.log().maximum, 2.0);
    EXPECT_EQ(block.log().minimum, -3.0);
    EXPECT_EQ(block.log().zeros, 2u); // the imaginary part counts once

    outArray.isComplex = 0;
    fxpLogStruct_Init(&block, 0, false);
    fxpConvert_Thin2Bool(&block, stored.data(), &outArray, values, &inArray);
    // The count goes on from the 2 above, as the new initialization leaves it alone. The results
    // 1, 1 and 0 are all stored as 0 in units of 4, which adds three.
    EXPECT_EQ(block.log().zeros, 5u); // 1 is too small for this type
}

TEST(FxpConvert, FitsTheImaginaryZeroAsTheCallerSays)
{
    const std::uint8_t value = 20;
    const fxpDataTypeProp in = makeFixedPoint(false, 8), out = makeFixedPoint(false, 8, 0, 1.0, 10.0);
    const fxpArrayProp_tag inArray = describe(in, 1), outArray = describe(out, 2, true);
    // With a bias of 10, an imaginary 0 would have to be stored as -10, which an unsigned type
    // can't hold. Saturating gives 0, and wrapping gives 246, the same byte as -10. The real part
    // 20 is stored as 10.
    for (const auto& [overflow, expected] : {std::pair(FXP_OVERFLOW_SATURATE, 0), std::pair(FXP_OVERFLOW_WRAP, -10)}) {
        const fxpOperationChoices choices = {FXP_ROUND_NEAR, overflow, 2};
        Bytes stored(4);
        TestBlock block;
        fxpConvert(&block, stored.data(), &outArray, &value, &inArray, &choices);
        EXPECT_EQ(stored, Bytes({10, std::int8_t(expected), 10, std::int8_t(expected)}));
        // The misfit of the imaginary zero is counted once for the whole call, though two elements
        // receive it.
        EXPECT_EQ(block.log().overflows + block.log().saturations, 1u);
    }
}

TEST(FxpConvert, CopiesIdenticalTypesAsTheyLie)
{
    // The upper three bits are not a sign extension of the lower five: 0xE3 ends in 00011 and 0x7C
    // in 11100.
    const Bytes stray = {std::int8_t(0xE3), 0x7C}; // 3 and -4 in five bits
    const fxpDataTypeProp five = makeFixedPoint(true, 5), eight = makeFixedPoint(true, 8);
    const fxpArrayProp_tag fives = describe(five, 2), eights = describe(eight, 2);
    Bytes stored(2);
    fxpConvert(nullptr, stored.data(), &fives, stray.data(), &fives, &kNearest);
    // Equal types keep the stray upper bits. The next conversion, into eight bits, has to drop
    // them and extend the sign from the fifth bit.
    EXPECT_EQ(stored, stray);
    fxpConvert(nullptr, stored.data(), &eights, stray.data(), &fives, &kNearest);
    EXPECT_EQ(stored, Bytes({3, -4}));

    // The quiet bit of this NaN is clear. Passing it through floating-point arithmetic could set
    // that bit, while a copy of the bytes keeps it.
    const std::uint32_t signallingNan = 0x7FA00001;
    const fxpArrayProp_tag single = describe(kSingleType, 1);
    std::uint32_t copy = 0;
    fxpConvert(nullptr, &copy, &single, &signallingNan, &single, &kNearest);
    EXPECT_EQ(copy, signallingNan);
}

TEST(FxpConvert, WorksWithinOneBuffer)
{
    const fxpDataTypeProp wide = makeFixedPoint(true, 16), doubled = makeFixedPoint(true, 16, -1),
                          narrow = makeFixedPoint(true, 8);
    const std::int16_t values[] = {1, 2, -3, 4};
    struct Case {
        char const* name;
        // A reference, so the types above must outlive the table.
        fxpDataTypeProp const& out;
        fxpArrayProp_tag inArray;
        std::size_t count;
        std::vector<int> expected;
    };
    // Where one element serves the whole output, the first write lands on that element. Reading it
    // again afterwards would give 4 instead of 2 for the next one, so it has to be read before
    // anything is written.
    const Case cases[] = {
        {"same size", doubled, describe(wide, 4), 4, {2, 4, -6, 8}},
        {"complex", doubled, describe(wide, 2, true), 2, {2, 4, -6, 8}},
        {"shorter", narrow, describe(wide, 4), 4, {1, 2, -3, 4}},
        {"one for all", doubled, describe(wide, 1), 4, {2, 2, 2, 2}},
        {"the same type", wide, describe(wide, 1), 4, {1, 1, 1, 1}},
    };
    for (auto const& [name, out, inArray, count, expected] : cases) {
        std::int16_t buffer[4];
        std::memcpy(buffer, values, sizeof buffer);
        const fxpArrayProp_tag outArray = describe(out, count, inArray.isComplex != 0);
        fxpConvert(nullptr, buffer, &outArray, buffer, &inArray, &kNearest);
        // Each case fills four parts, either as four real elements or as two complex ones. The
        // narrow output is read byte by byte from the front of the same buffer.
        for (std::size_t index = 0; index < 4; ++index)
            EXPECT_EQ(outArray.elementSize == 1 ? reinterpret_cast<std::int8_t*>(buffer)[index] : buffer[index],
                      expected[index])
                << name << ", element " << index;
    }
}

TEST(SelectConvertKernel, ConvertsOneElementOrStaysEmpty)
{
    TestBlock block;
    const fxpDataTypeProp in = makeFixedPoint(true, 16, -1), out = makeFixedPoint(true, 8);
    FxpConvertKernel kernel;
    block.fTestClient->setHoldErrorFlag();
    EXPECT_EQ(fxpSelectConvertKernel(kernel, &block, &in, &out, FXP_ROUND_CEIL, FXP_OVERFLOW_SATURATE), nullptr);
    // The selection returns null here too, so a caller has to test the kernel itself before
    // calling it.
    EXPECT_FALSE(kernel);

    block.fTestClient->resetHoldErrorFlag();
    EXPECT_EQ(fxpSelectConvertKernel(kernel, &block, &in, &out, FXP_ROUND_CEIL, FXP_OVERFLOW_SATURATE), nullptr);
    ASSERT_TRUE(kernel);
    // Stored 7 in halves is 3.5, which the ceiling rounding chosen above turns into 4.
    const fxpScalarOversized value = {.FixPt = {7, 0, 0, 0}};
    fxpScalarOversized result;
    EXPECT_EQ(kernel(value, &result), nullptr);
    EXPECT_EQ(result.FixPt[0], 4u);
}

} // namespace
