/*
 * Combines, inverts and slices the bits of stored integers. The and, or and xor functions give a
 * Bitwise step to combineInto, or to collapseBits if a whole array is reduced to one scalar. In a
 * collapse and in the complement the input is cast into the output's type first, so the operation
 * works on the output's bits. The slice instead takes the input's bits as an unsigned integer,
 * masks and shifts them, and casts the result. Complement and slice each have a loop for plain
 * runs beside their element function.
 */
#include <ktvarnex/fx1/fxp_util/elementwise/bitwiseArrays.h>

#include "fx1/fxp_util/elementwise/combining.h"
#include "fx1/fxp_util/elementwise/lengthInContainer.h"
#include "type_basic/storedBits.h"

#include <ktplatform/exception.h>
#include <ktvarnex/fx1/fxp_util/scalar/bitwise.h>

#include <functional>

namespace {

// Has the same parameters as the library's functions for and and xor, so that it can be a template
// argument like them.
void bitwiseOrEqual(fxpScalarOversized* aValue, fxpScalarOversized const* aOther, fxpDataTypeProp const* aType)
{
    storeBits(*aValue, *aType, loadBits(*aValue) | loadBits(*aOther));
}

/// Inverts the bits of the word. A fat single or half is held as a double, of which only the lower 32 bits change.
fxpScalarOversized complementOf(fxpScalarOversized aValue, fxpDataTypeProp const& aType)
{
    fxp_FATPT_BitwiseNot(&aValue, &aValue, &aType);
    // Counting from the highest bit keeps lengths that are multiples of 32 within the last used
    // word: 32 gives bit 31 of word 0, not bit 0 of word 1.
    const int top = fatLength(aType) - 1;
    // Clears what the complement set above the type. In 12 bits the complement of 0 becomes 0xFFF.
    aValue.FixPt[top / 32] &= std::uint32_t(lowBits(top % 32 + 1));
    return aValue;
}

// One operator in two forms: kFatOperator changes a fat value in place, and Operator combines two
// plain containers. Both must compute the same, since either may serve an element.
template <class Operator, auto kFatOperator> struct Bitwise {
    static constexpr bool kIsBitwise = true;

    static void combine(fxpScalarOversized& aValue, fxpScalarOversized const& aOther, fxpDataTypeProp const& aType)
    {
        kFatOperator(&aValue, &aOther, &aType);
    }
    template <class Value> static Value combine(Value aValue, Value aOther)
    {
        // Small integers are promoted to int by the operator, so the result is converted back.
        return Value(Operator()(aValue, aOther));
    }
};
struct BitwiseAnd : Bitwise<std::bit_and<>, fxp_FATPT_BitwiseAndEqual> {};
struct BitwiseOr : Bitwise<std::bit_or<>, bitwiseOrEqual> {};
struct BitwiseXor : Bitwise<std::bit_xor<>, fxp_FATPT_BitwiseXorEqual> {};

template <class Step>
tssvDiagnosticImpl* collapseBits(char const* aOperation, fxpBlockProperties* aBlock, void* aOut,
                                 fxpArrayProp_tag const& aOutArray, void const* aIn, fxpArrayProp_tag const& aInArray,
                                 fxpOperationChoices const& aChoices)
{
    if (const auto stop =
            stopAtChecks(aBlock, aOperation, {checkBothReal(aOutArray, aInArray), checkScalar(aOutArray)}))
        return *stop;

    const fxpArrayProp_tag inArray = asReal(aInArray);
    Operand in(aBlock, aIn, inArray, *aOutArray.dataType, aChoices);
    LoggedSteps step(aBlock, *aOutArray.loggingDataType);
    fxpScalarOversized total = {};
    // The output is written only if the whole input could be combined, and not at all if it has no
    // element.
    if (combineAll<Step>(aBlock, total, in, step) && aOutArray.numElements != 0)
        fhpReformatFat2Thin(aOut, &total, aOutArray.dataType);
    return step.diagnostic();
}

constexpr unsigned int kHighestBit = FXP_MAX_BITS - 1;
constexpr fxpDataTypeProp kSliceType = makeFixedPoint(false, FXP_MAX_BITS);

/// The array as the bit slice sees it: contiguous, and of the given type.
fxpArrayProp_tag retyped(fxpArrayProp_tag aArray, fxpDataTypeProp const& aType)
{
    aArray.isDiscontiguous = 0;
    // The result points to aType, which must therefore outlive it. A temporary would leave the
    // pointer dangling.
    aArray.dataType = &aType;
    return aArray;
}

} // namespace

tssvDiagnosticImpl* fxpBitwiseAndEqual(fxpBlockProperties* aBlock, void* aOut, fxpArrayProp_tag const* aOutArray,
                                       void const* aIn, fxpArrayProp_tag const* aInArray,
                                       fxpOperationChoices const* aChoices)
{
    return combineInto<BitwiseAnd>("fxpBitwiseAndEqual", aBlock, aOut, *aOutArray, aIn, *aInArray, *aChoices);
}

tssvDiagnosticImpl* fxpBitwiseOrEqual(fxpBlockProperties* aBlock, void* aOut, fxpArrayProp_tag const* aOutArray,
                                      void const* aIn, fxpArrayProp_tag const* aInArray,
                                      fxpOperationChoices const* aChoices)
{
    return combineInto<BitwiseOr>("fxpBitwiseOrEqual", aBlock, aOut, *aOutArray, aIn, *aInArray, *aChoices);
}

tssvDiagnosticImpl* fxpBitwiseXorEqual(fxpBlockProperties* aBlock, void* aOut, fxpArrayProp_tag const* aOutArray,
                                       void const* aIn, fxpArrayProp_tag const* aInArray,
                                       fxpOperationChoices const* aChoices)
{
    return combineInto<BitwiseXor>("fxpBitwiseXorEqual", aBlock, aOut, *aOutArray, aIn, *aInArray, *aChoices);
}

tssvDiagnosticImpl* fxpBitwiseAndCollapse(fxpBlockProperties* aBlock, void* aOut, fxpArrayProp_tag const* aOutArray,
                                          void const* aIn, fxpArrayProp_tag const* aInArray,
                                          fxpOperationChoices const* aChoices)
{
    return collapseBits<BitwiseAnd>("fxpBitwiseAndCollapse", aBlock, aOut, *aOutArray, aIn, *aInArray, *aChoices);
}

tssvDiagnosticImpl* fxpBitwiseOrCollapse(fxpBlockProperties* aBlock, void* aOut, fxpArrayProp_tag const* aOutArray,
                                         void const* aIn, fxpArrayProp_tag const* aInArray,
                                         fxpOperationChoices const* aChoices)
{
    return collapseBits<BitwiseOr>("fxpBitwiseOrCollapse", aBlock, aOut, *aOutArray, aIn, *aInArray, *aChoices);
}

tssvDiagnosticImpl* fxpBitwiseXorCollapse(fxpBlockProperties* aBlock, void* aOut, fxpArrayProp_tag const* aOutArray,
                                          void const* aIn, fxpArrayProp_tag const* aInArray,
                                          fxpOperationChoices const* aChoices)
{
    return collapseBits<BitwiseXor>("fxpBitwiseXorCollapse", aBlock, aOut, *aOutArray, aIn, *aInArray, *aChoices);
}

tssvDiagnosticImpl* fxpBitwiseComplement(fxpBlockProperties* aBlock, void* aOut, fxpArrayProp_tag const* aOutArray,
                                         void const* aIn, fxpArrayProp_tag const* aInArray,
                                         fxpOperationChoices const* aChoices)
{
    if (const auto stop = stopAtChecks(aBlock, "fxpBitwiseComplement",
                                       {checkBothReal(*aOutArray, *aInArray), checkSameSize(*aOutArray, *aInArray)}))
        return *stop;

    const fxpArrayProp_tag outArray = asReal(*aOutArray), inArray = asReal(*aInArray);
    fxpDataTypeProp const& type = *outArray.dataType;
    Operand in(aBlock, aIn, inArray, type, *aChoices);
    LoggedSteps step(aBlock, *outArray.loggingDataType);
    // Kept between calls, so a single input element is inverted once and then written to all
    // outputs.
    fxpScalarOversized inverted = {};
    const auto invertElement = [&](std::uint64_t aIndex) {
        if (in.has(aIndex)) {
            if (!step(in.readReal(aIndex))) return false;
            // `in.real` itself must stay as read. Runs of a repeated element are filled from it
            // and inverted in invertRun, so inverting it here would undo the operation there.
            inverted = complementOf(in.real, type);
        }
        fhpReformatFat2Thin(outputAddress(aOut, outArray, aIndex), &inverted, &type);
        return true;
    };
    const auto invertRun = [&](std::uint64_t aStart, std::size_t aCount) {
        return withPlainInteger(type, [=, out = outputAddress(aOut, outArray, aStart), run = in.run()](auto aPlain) {
            // The operator also flips bits above the word, and wrap brings the result back into
            // the type's range. An unsigned 8-bit 0 becomes 255.
            return computeAll(
                aCount, [=](std::size_t aIndex) { aPlain.write(out, aIndex, aPlain.wrap(~aPlain.read(run, aIndex))); });
        });
    };
    // Only integers take the loop. Floating types are left to complementOf, which knows the length
    // of their fat form.
    const bool suitsPlainLoop = isPlainInteger(type) && in.prepareRuns({aOut, outArray});
    walkElements(aBlock, outArray.numElements, {&in}, suitsPlainLoop, invertRun, invertElement);
    return step.diagnostic();
}

// Sets the bits from aLow to aHigh, both included, and overwrites whatever aMask held, so it may
// come uninitialised.
void fxpCreateBitMask(fxpScalarOversized* aMask, fxpDataTypeProp const* aType, unsigned int aHigh, unsigned int aLow)
{
    fxp_FATPT_SetMax(aMask, aType);
    const Uint128 largest = loadBits(*aMask);
    const bool isValid = aHigh <= kHighestBit && aLow <= kHighestBit;
    // The right shift keeps the bits up to aHigh, the left shift those from aLow. In 128 bits, 7
    // and 4 give 0xFF and a number ending in F0, together 0xF0. An index beyond the highest bit
    // gives an empty mask, as the shift would not be defined.
    storeBits(*aMask, *aType, isValid ? (largest >> (kHighestBit - aHigh)) & (largest << aLow) : 0);
}

tssvDiagnosticImpl* fxpBitSlice(fxpBlockProperties* aBlock, void* aOut, fxpArrayProp_tag const* aOutArray,
                                void const* aIn, fxpArrayProp_tag const* aInArray, unsigned int aHigh,
                                unsigned int aLow, fxpOperationChoices const* aChoices)
{
    // These are demands on the caller, so a failure goes to fl_diag_terminate and is not reported
    // through the block. Equal indices are allowed and slice a single bit.
    const ArrayCheck preconditions[] = {
        {aInArray->numElements == 0, "fxpBitSlice: input must have at least one element."},
        {aInArray->numElements != aOutArray->numElements,
         "fxpBitSlice: nonscalar input must be the same size as output."},
        {aOutArray->isComplex != 0 || aInArray->isComplex != 0,
         "fxpBitSlice: input and output are not allowed to be complex."},
        {aLow > aHigh || aHigh > kHighestBit, "fxpBitSlice: invalid slice index."}};
    for (auto const& [hasFailed, message] : preconditions)
        if (hasFailed) fl_diag_terminate(message, "fx1/fxp_util/fix_bitop", __LINE__, __PRETTY_FUNCTION__);

    fxpDataTypeProp const& outType = *aOutArray->loggingDataType;
    // Slicing ignores sign, slope and bias: a signed 8-bit -1 is read as 255.
    const fxpDataTypeProp pattern = makeFixedPoint(false, lengthInContainer(*aInArray->loggingDataType));
    const fxpArrayProp_tag inArray = retyped(*aInArray, pattern), outArray = retyped(*aOutArray, outType);
    fxpScalarOversized mask;
    fxpCreateBitMask(&mask, &kSliceType, aHigh, aLow);

    Operand in(aIn, inArray);
    std::optional<CastPlan> cast;
    tssvDiagnosticImpl* diagnostic = nullptr;
    const auto sliceElement = [&](std::uint64_t aIndex) {
        // Planned at the first element that comes this way, so a call served by runs alone needs
        // no plan. If planning fails, the diagnostic stays set and nothing is cast or written.
        if (!cast)
            diagnostic =
                cast.emplace().prepare(aBlock, outType, kSliceType, int(aChoices->rounding), int(aChoices->overflow));
        // No has() test is needed, since the counts were checked to be equal. The operand has no
        // cast, so there is no diagnostic to look at either.
        in.readReal(aIndex);
        fxpScalarOversized slice, value = {}; // a cast writes nothing while the block holds an error
        // Moves the slice down to bit 0. For the bits 10110100 and the indices 5 and 2, the mask
        // leaves 110100 and the shift gives 1101, which is 13.
        storeBits(slice, kSliceType, (loadBits(in.real) & loadBits(mask)) >> aLow);
        if (diagnostic == nullptr) diagnostic = cast->apply(value, slice);
        if (diagnostic == nullptr) fhpReformatFat2Thin(outputAddress(aOut, outArray, aIndex), &value, &outType);
        return diagnostic == nullptr;
    };

    RunCast runCast;
    const auto sliceRun = [&](std::uint64_t aStart, std::size_t aCount) {
        RunBuffer slices;
        aCount = std::min(aCount, kRunLength);
        withPlainInteger(pattern, [&]<class Bits>(Plain<Bits> aPlain) {
            // The mask is cut to the container's width. With an 8-bit input, the indices 10 and 2
            // give 0x7FC, of which 0xFC remains, and the absent upper bits count as zeros just as
            // in sliceElement.
            computeAll(aCount, [=, out = +slices, run = in.run(), bits = Bits(loadBits(mask))](std::size_t aIndex) {
                aPlain.write(out, aIndex, Bits((aPlain.read(run, aIndex) & bits) >> aLow));
            });
        });
        // Returns fewer elements if a slice may not fit the output. A 13 for a 3-bit unsigned
        // output is left to sliceElement, which applies the overflow choice.
        return runCast.castLeading(outputAddress(aOut, outArray, aStart), slices, aCount);
    };
    // Without a slope or a bias to quantise, the cast gives the same from the input's word length as from 128 bits.
    CastRoads roads(aBlock, outType, pattern, *aChoices);
    // The run shifts within the input's container, where a shift by the full width or more may be
    // undefined. For a 32-bit input and an aLow of 40, the element function shifts in 128 bits
    // instead and gets 0.
    const bool suitsPlainLoop = int(aLow) < pattern.wordLength && isPlainInteger(outType) && isBinaryPoint(outType) &&
                                in.prepareRuns({aOut, outArray}) &&
                                runCast.prepare(roads, outType, pattern, outArray.numElements);
    walkElements(aBlock, outArray.numElements, {&in}, suitsPlainLoop, sliceRun, sliceElement);
    return diagnostic;
}
