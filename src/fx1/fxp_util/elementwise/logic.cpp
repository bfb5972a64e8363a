/*
 * Logical operations on arrays of any numeric type, where a value is true if it isn't zero.
 * collapseTruths counts the true elements and lets a small function answer from the counts, while
 * combineTruths writes one truth for each output element. Both make their checks first and then
 * let walkElements choose between an element function and a run function that compares containers
 * with 0. Values are tested in their own types without a cast, so the operation choices go unused,
 * and both return null once the checks have let them go on.
 */
#include <ktvarnex/fx1/fxp_util/elementwise/logic.h>

#include "fx1/fxp_util/elementwise/TruthWriter.h"
#include "fx1/fxp_util/elementwise/elementLoop.h"
#include "fx1/fxp_util/elementwise/plainLoops.h"
#include "fx1/fxp_util/scalar/fatQueries.h"

#include <ktvarnex/fx1/fxp_util/scalar/fatTests.h>

#include <functional>

namespace {

/// Whether the truth of a value can be found by comparing its container with 0.
bool hasPlainTruth(fxpDataTypeProp const& aType) { return isPlain(aType) && aType.bias == 0.0; }

/// Gives 1 or 0 for each of at most `kRunLength` elements.
void readTruths(std::int8_t* aTruths, char const* aIn, std::size_t aCount, fxpDataTypeProp const& aType)
{
    // Reading through the plain type drops the bits above the word: a container of 0xF0 with a
    // 4-bit word reads as 0 and is false. A NaN differs from 0 and is true, and -0 is false.
    const auto read = [=](auto aPlain) {
        computeAll(aCount, [=](std::size_t aIndex) { aTruths[aIndex] = aPlain.read(aIn, aIndex) != 0; });
    };
    isPlainInteger(aType) ? withPlainInteger(aType, read) : withPlainFloating(aType, read);
}

// The element is left in aIn.real, which the test then reads in the input's own type.
bool readTruth(Operand& aIn, std::uint64_t aIndex)
{
    aIn.readReal(aIndex); // nothing is cast, so nothing is reported
    return !fxp_FAT_IsZero(&aIn.real, &aIn.type());
}

/// Writes `aAnswer(true elements, all elements)` into the first output element.
tssvDiagnosticImpl* collapseTruths(char const* aOperation, fxpBlockProperties* aBlock, void* aOut,
                                   fxpArrayProp_tag const& aOutArray, void const* aIn, fxpArrayProp_tag const& aInArray,
                                   bool (*aAnswer)(std::uint64_t, std::uint64_t))
{
    // The value returned may be null: a held error stops the operation even if the client returned
    // no diagnostic.
    if (const auto stop =
            stopAtChecks(aBlock, aOperation, {checkBothReal(aOutArray, aInArray), checkScalar(aOutArray)}))
        return *stop;

    const fxpArrayProp_tag inArray = asReal(aInArray);
    fxpDataTypeProp const& type = *inArray.dataType;
    Operand in(aIn, inArray);
    std::uint64_t trues = 0;
    const auto countElement = [&](std::uint64_t aIndex) {
        trues += readTruth(in, aIndex);
        return true;
    };
    const auto countRun = [&](std::uint64_t, std::size_t aCount) {
        std::int8_t truths[kRunLength];
        aCount = std::min(aCount, kRunLength);
        readTruths(truths, in.run(), aCount, type);
        // Each truth adds at most 1, so 16 bits are enough as long as kRunLength is below 65536.
        // The run's sum then goes into the 64-bit total.
        trues += computeTotal(aCount, std::uint16_t{0},
                              [&](std::uint16_t aSum, std::size_t aIndex) { return aSum + truths[aIndex]; });
        return aCount;
    };
    // With a bias a stored 0 doesn't mean zero: with a bias of 5 it means 5, which is true. Such
    // types take the element road for all elements.
    walkElements(aBlock, inArray.numElements, {&in}, hasPlainTruth(type) && in.prepareRuns(), countRun, countElement);
    // For an empty input the answer is formed from two zero counts. The output may also be empty,
    // if its failed check didn't stop the operation.
    if (aOutArray.numElements != 0) fxpThinSetBoolean(aOut, aOutArray.dataType, aAnswer(trues, inArray.numElements));
    return nullptr;
}

/// Whether an operation combines its result with the output's old value, or replaces that value.
enum class Output { combined, replaced };

/// Writes `aStep(truth of the output element, truth of the input element)`, each of them 1 or 0.
template <class Step>
tssvDiagnosticImpl* combineTruths(char const* aOperation, fxpBlockProperties* aBlock, void* aOut,
                                  fxpArrayProp_tag const& aOutArray, void const* aIn, fxpArrayProp_tag const& aInArray,
                                  Output aOutput, Step aStep)
{
    if (const auto stop =
            stopAtChecks(aBlock, aOperation, {checkBothReal(aOutArray, aInArray), checkSameSize(aOutArray, aInArray)}))
        return *stop;

    const fxpArrayProp_tag outArray = asReal(aOutArray), inArray = asReal(aInArray);
    fxpDataTypeProp const &outType = *outArray.dataType, &inType = *inArray.dataType;
    const bool readsOutput = aOutput == Output::combined;
    Operand in(aIn, inArray);
    TruthWriter writer(outType);
    // This lives outside the element function, because a repeated input is read once and its truth
    // serves the later elements too.
    bool truth = false;
    const auto combineElement = [&](std::uint64_t aIndex) {
        if (in.has(aIndex)) truth = readTruth(in, aIndex);
        char* const element = outputAddress(aOut, outArray, aIndex);
        // For Output::replaced the old value isn't read, and the step gets 0 in its place. For
        // Output::combined it is read before the write replaces it.
        writer.write(element, aStep(readsOutput && fxpThinIsNonZero(element, &outType), truth));
        return true;
    };
    const auto combineRun = [&](std::uint64_t aStart, std::size_t aCount) {
        // The second buffer is filled just for Output::combined, and otherwise nothing may read
        // it.
        std::int8_t truths[kRunLength], held[kRunLength];
        char* const out = outputAddress(aOut, outArray, aStart);
        aCount = std::min(aCount, kRunLength);
        readTruths(truths, in.run(), aCount, inType);
        if (readsOutput) readTruths(held, out, aCount, outType);
        // The captures are pointers, so the results land in the truths buffer itself, each index
        // being read before it is written. Without old values both arguments come from the input,
        // so a step for Output::replaced must ignore its first one.
        computeAll(aCount, [aStep, first = readsOutput ? held : truths, second = +truths](std::size_t aIndex) {
            second[aIndex] = std::int8_t(aStep(first[aIndex], second[aIndex]));
        });
        // All inputs of the run are in local buffers by now, so writing the output can't change a
        // truth that this run still needs.
        return writer.write(out, truths, aCount);
    };
    // The output's type must qualify as well, since its old values are read with the same
    // comparison with 0.
    const bool suitsPlainLoop = hasPlainTruth(outType) && hasPlainTruth(inType) && in.prepareRuns({aOut, outArray});
    walkElements(aBlock, outArray.numElements, {&in}, suitsPlainLoop, combineRun, combineElement);
    return nullptr;
}

} // namespace

tssvDiagnosticImpl* fxpOrCollapse(fxpBlockProperties* aBlock, void* aOut, fxpArrayProp_tag const* aOutArray,
                                  void const* aIn, fxpArrayProp_tag const* aInArray, fxpOperationChoices const*)
{
    return collapseTruths("fxpOrCollapse", aBlock, aOut, *aOutArray, aIn, *aInArray,
                          [](std::uint64_t aTrues, std::uint64_t) { return aTrues != 0; });
}

tssvDiagnosticImpl* fxpAndCollapse(fxpBlockProperties* aBlock, void* aOut, fxpArrayProp_tag const* aOutArray,
                                   void const* aIn, fxpArrayProp_tag const* aInArray, fxpOperationChoices const*)
{
    // All elements must be true: 3 of 3 gives true, 2 of 3 gives false. The first condition makes
    // the answer for an empty input false, where equal counts alone would make it true.
    return collapseTruths("fxpAndCollapse", aBlock, aOut, *aOutArray, aIn, *aInArray,
                          [](std::uint64_t aTrues, std::uint64_t aAll) { return aTrues != 0 && aTrues == aAll; });
}

tssvDiagnosticImpl* fxpXorCollapse(fxpBlockProperties* aBlock, void* aOut, fxpArrayProp_tag const* aOutArray,
                                   void const* aIn, fxpArrayProp_tag const* aInArray, fxpOperationChoices const*)
{
    // A chain of exclusive ors is true for an odd number of true elements: three give true, two or
    // none give false.
    return collapseTruths("fxpXorCollapse", aBlock, aOut, *aOutArray, aIn, *aInArray,
                          [](std::uint64_t aTrues, std::uint64_t) { return aTrues % 2 != 0; });
}

tssvDiagnosticImpl* fxpOrEqual(fxpBlockProperties* aBlock, void* aOut, fxpArrayProp_tag const* aOutArray,
                               void const* aIn, fxpArrayProp_tag const* aInArray, fxpOperationChoices const*)
{
    // Both operands are 1 or 0, so the bitwise operators here and in the next two functions give
    // logical results.
    return combineTruths("fxpOrEqual", aBlock, aOut, *aOutArray, aIn, *aInArray, Output::combined, std::bit_or<int>());
}

tssvDiagnosticImpl* fxpAndEqual(fxpBlockProperties* aBlock, void* aOut, fxpArrayProp_tag const* aOutArray,
                                void const* aIn, fxpArrayProp_tag const* aInArray, fxpOperationChoices const*)
{
    return combineTruths("fxpAndEqual", aBlock, aOut, *aOutArray, aIn, *aInArray, Output::combined,
                         std::bit_and<int>());
}

tssvDiagnosticImpl* fxpXorEqual(fxpBlockProperties* aBlock, void* aOut, fxpArrayProp_tag const* aOutArray,
                                void const* aIn, fxpArrayProp_tag const* aInArray, fxpOperationChoices const*)
{
    return combineTruths("fxpXorEqual", aBlock, aOut, *aOutArray, aIn, *aInArray, Output::combined,
                         std::bit_xor<int>());
}

// Reduces each input element to its truth, whatever the output held before: a stored 6 without
// bias becomes true.
tssvDiagnosticImpl* fxpCleanBoolean(fxpBlockProperties* aBlock, void* aOut, fxpArrayProp_tag const* aOutArray,
                                    void const* aIn, fxpArrayProp_tag const* aInArray, fxpOperationChoices const*)
{
    return combineTruths("fxpCleanBoolean", aBlock, aOut, *aOutArray, aIn, *aInArray, Output::replaced,
                         [](int, int aTruth) { return aTruth; });
}

tssvDiagnosticImpl* fxpComplement(fxpBlockProperties* aBlock, void* aOut, fxpArrayProp_tag const* aOutArray,
                                  void const* aIn, fxpArrayProp_tag const* aInArray, fxpOperationChoices const*)
{
    // This is a logical negation and not one of the stored bits: an input of 6 has the truth 1,
    // which gives 0, and an input of 0 gives 1.
    return combineTruths("fxpComplement", aBlock, aOut, *aOutArray, aIn, *aInArray, Output::replaced,
                         [](int, int aTruth) { return aTruth ^ 1; });
}
