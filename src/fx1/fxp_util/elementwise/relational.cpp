#include <ktvarnex/fx1/fxp_util/elementwise/relational.h>

#include "fx1/fxp_util/elementwise/TruthWriter.h"
#include "fx1/fxp_util/elementwise/elementLoop.h"
#include "fx1/fxp_util/elementwise/plainLoops.h"
#include "type_basic/container.h"

#include <ktvarnex/fx1/fxp_util/scalar/comparison.h>
#include <ktvarnex/fx1/fxp_util/scalar/realWorldValues.h>
#include <ktvarnex/fx1/fxp_util/scalar/scalarConversions.h>

#include <algorithm>
#include <array>
#include <cmath>

namespace {

constexpr int kUnordered = 2;
constexpr fxpOperationChoices kDefaultChoices = {FXP_ROUND_NEAR, FXP_OVERFLOW_SATURATE, 2};

constexpr bool isKnown(fxpComparisonType aOperator) { return aOperator <= FXP_COMPARE_SIGN; }

/// `FXP_COMPARE_SIGN` and unknown operators return the three-way code unchanged.
constexpr int answerOf(fxpComparisonType aOperator, int aOrder)
{
    switch (aOperator) {
    case FXP_COMPARE_EQ: return aOrder == 0;
    case FXP_COMPARE_NE: return aOrder != 0;
    case FXP_COMPARE_LT: return aOrder < 0;
    case FXP_COMPARE_LE: return aOrder <= 0;
    case FXP_COMPARE_GE: return aOrder >= 0 && aOrder != kUnordered;
    case FXP_COMPARE_GT: return aOrder > 0 && aOrder != kUnordered;
    case FXP_COMPARE_SIGN: break;
    }
    return aOrder;
}

/// The answer as an array receives it: 1, 0 or -1.
constexpr std::int8_t writtenAnswerOf(fxpComparisonType aOperator, int aOrder)
{
    return std::int8_t(std::min(answerOf(isKnown(aOperator) ? aOperator : FXP_COMPARE_NE, aOrder), 1));
}

/// What each known operator writes for the orders less, equal, greater and unordered.
constexpr auto kWrittenAnswers = [] {
    std::array<std::array<std::int8_t, 4>, FXP_COMPARE_SIGN + 1> answers = {};
    for (std::uint32_t row = 0; row < answers.size(); ++row)
        for (int order = -1; order <= kUnordered; ++order)
            answers[row][order + 1] = writtenAnswerOf(fxpComparisonType(row), order);
    return answers;
}();

tssvDiagnosticImpl* checkOperator(fxpBlockProperties* aBlock, fxpComparisonType aOperator)
{
    if (isKnown(aOperator)) return nullptr;
    return reportFailedChecks(aBlock, "fxpCompare", {{true, "_Unsupportedrelationaloperator"}});
}

std::size_t comparePlain(std::int8_t* aAnswers, fxpComparisonType aOperator, void const* aFirst, void const* aSecond,
                         std::size_t aCount, fxpDataTypeProp const& aType)
{
    auto const& answers = kWrittenAnswers[aOperator];
    const std::int8_t less = answers[0], equal = answers[1], greater = answers[2], unordered = answers[3];
    return withPlainType(aType, [=]<class Value>(Plain<Value> aPlain) {
        return computeAll(aCount, [=](std::size_t aIndex) {
            const Value first = aPlain.read(aFirst, aIndex), second = aPlain.read(aSecond, aIndex);
            const auto only = [](bool aHolds, std::int8_t aAnswer) {
                return std::int8_t(-std::int8_t(aHolds) & aAnswer);
            };
            std::int8_t answer =
                only(first < second, less) | only(first == second, equal) | only(first > second, greater);
            if constexpr (Plain<Value>::kIsFloating) answer |= only(std::isunordered(first, second), unordered);
            aAnswers[aIndex] = answer;
        });
    });
}

} // namespace

tssvDiagnosticImpl* fxpCompare(fxpBlockProperties* aBlock, fxpComparisonType aOperator, void* aOut,
                               fxpArrayProp_tag const* aOutArray, fxpDataTypeProp const* aCompareType,
                               void const* aFirst, fxpArrayProp_tag const* aFirstArray, void const* aSecond,
                               fxpArrayProp_tag const* aSecondArray, fxpOperationChoices const* aChoices)
{
    const std::uint64_t count = aOutArray->numElements;
    const bool isComplex = aFirstArray->isComplex != 0 || aSecondArray->isComplex != 0;
    const bool isEquality = aOperator == FXP_COMPARE_EQ || aOperator == FXP_COMPARE_NE;
    if (const auto stop =
            stopAtChecks(aBlock, "fxpCompare",
                         {{differsInSize(*aFirstArray, count) || differsInSize(*aSecondArray, count),
                           "_nonscalarinputsbethesamesizeastheoutput"},
                          {!isEquality && (isComplex || aOutArray->isComplex != 0), "_complextypesarenotsupported"}}))
        return *stop;

    const bool hasPlainLoop =
        !isComplex && isKnown(aOperator) && isPlain(*aCompareType) && isPlain(*aOutArray->dataType);
    // A boolean output takes the answers 1 and 0 without conversion.
    const bool isDirect = isBoolean(*aOutArray->dataType) && aOperator != FXP_COMPARE_SIGN;
    if (hasPlainLoop && isDirect && isSingleStep(aBlock, *aOutArray, *aCompareType, *aFirstArray, *aSecondArray)) {
        comparePlain(static_cast<std::int8_t*>(aOut), aOperator, aFirst, aSecond, 1, *aCompareType);
        return nullptr;
    }

    const fxpArrayProp_tag outArray = asReal(*aOutArray);
    Operand first(aBlock, aFirst, *aFirstArray, *aCompareType, *aChoices);
    Operand second(aBlock, aSecond, *aSecondArray, *aCompareType, *aChoices);
    TruthWriter writer(*outArray.dataType);
    LoggedSteps step(aBlock, *aCompareType);

    const auto read = [&](Operand& aIn, fxpDataTypeProp const* aOwnType, std::uint64_t aIndex) {
        if (!aIn.has(aIndex)) return true;
        if (!step(aIn.readReal(aIndex))) return false;
        if (aIn.isComplex()) return step(aIn.readImaginary(aIndex));
        return !isComplex || (step(fhpConvertRwvDbl2Fat(aBlock, &aIn.imaginary, aOwnType, 0.0, int(aChoices->rounding),
                                                        int(aChoices->overflow))) &&
                              step(aIn.cast(aIn.imaginary)));
    };
    std::int8_t answer = 0;
    const auto compareElement = [&](std::uint64_t aIndex) {
        // Past the ends of both inputs the last answer is repeated. It is 0 if both are empty.
        if (first.has(aIndex) || second.has(aIndex)) {
            if (!read(first, aFirstArray->dataType, aIndex) || !read(second, aSecondArray->dataType, aIndex) ||
                !step(checkOperator(aBlock, aOperator)))
                return false;
            int order = fxp_FAT_ValueCompareSameDT(&first.real, &second.real, aCompareType);
            if (order == 0 && isComplex && isEquality)
                order = fxp_FAT_ValueCompareSameDT(&first.imaginary, &second.imaginary, aCompareType);
            answer = writtenAnswerOf(aOperator, order);
        }
        writer.write(outputAddress(aOut, outArray, aIndex), answer);
        return true;
    };
    const auto compareRun = [&](std::uint64_t aStart, std::size_t aCount) {
        char* const out = outputAddress(aOut, outArray, aStart);
        if (isDirect)
            return comparePlain(reinterpret_cast<std::int8_t*>(out), aOperator, first.run(), second.run(), aCount,
                                *aCompareType);
        std::int8_t answers[kRunLength];
        aCount =
            comparePlain(answers, aOperator, first.run(), second.run(), std::min(aCount, kRunLength), *aCompareType);
        return writer.write(out, answers, aCount);
    };
    const bool suitsPlainLoop =
        hasPlainLoop && first.prepareRuns({aOut, outArray}) && second.prepareRuns({aOut, outArray});
    walkElements(aBlock, count, {&first, &second}, suitsPlainLoop, compareRun, compareElement);
    return step.diagnostic();
}

tssvDiagnosticImpl* fxpGetCompResult(fxpComparisonType aOperator, fxpBlockProperties* aBlock, int* aResult)
{
    *aResult = answerOf(aOperator, *aResult);
    return checkOperator(aBlock, aOperator);
}

tssvDiagnosticImpl* fxpScCompare(fxpBlockProperties* aBlock, fxpComparisonType aOperator, void const* aFirst,
                                 fxpDataTypeProp const* aFirstType, void const* aSecond,
                                 fxpDataTypeProp const* aSecondType, fxpOperationChoices const* aChoices, int* aResult)
{
    *aResult = 0;
    fxpScalarOversized first = readFat(aFirst, *aFirstType), second;
    tssvDiagnosticImpl* const diagnostic =
        fhpFsoConvertFat2Fat(aBlock, &second, aFirstType, readFat(aSecond, *aSecondType), aSecondType,
                             int(aChoices->rounding), int(aChoices->overflow));
    if (diagnostic != nullptr || holdsError(aBlock)) return diagnostic;
    *aResult = fxp_FAT_ValueCompareSameDT(&first, &second, aFirstType);
    return fxpGetCompResult(aOperator, aBlock, aResult);
}

tssvDiagnosticImpl* fxpScCompare2(fxpBlockProperties* aBlock, fxpComparisonType aOperator, void const* aFirst,
                                  fxpDataTypeProp const* aFirstType, void const* aSecond,
                                  fxpDataTypeProp const* aSecondType, int* aResult, fxpOperationChoices const* aChoices)
{
    fxpOperationChoices const& choices = aChoices != nullptr ? *aChoices : kDefaultChoices;
    const fxpScalarOversized first = readFat(aFirst, *aFirstType), second = readFat(aSecond, *aSecondType);
    tssvDiagnosticImpl* const diagnostic = fxp_FAT_ValueCompareDiffDT(
        aBlock, &first, aFirstType, &second, aSecondType, aResult, int(choices.rounding), int(choices.overflow), true);
    return diagnostic != nullptr || holdsError(aBlock) ? diagnostic : fxpGetCompResult(aOperator, aBlock, aResult);
}

tssvDiagnosticImpl* fxpScCompareBySpecifiedCompareType(fxpBlockProperties* aBlock, fxpComparisonType aOperator,
                                                       void const* aFirst, fxpDataTypeProp const* aFirstType,
                                                       void const* aSecond, fxpDataTypeProp const* aSecondType,
                                                       fxpDataTypeProp const* aCompareType, int* aResult,
                                                       fxpOperationChoices const* aChoices)
{
    fxpOperationChoices const& choices = aChoices != nullptr ? *aChoices : kDefaultChoices;
    const fxpScalarOversized first = readFat(aFirst, *aFirstType), second = readFat(aSecond, *aSecondType);
    tssvDiagnosticImpl* const diagnostic =
        fxp_FAT_ValueCompareSpecifiedCompareType(aBlock, &first, aFirstType, &second, aSecondType, aCompareType,
                                                 aResult, int(choices.rounding), int(choices.overflow));
    return diagnostic != nullptr || holdsError(aBlock) ? diagnostic : fxpGetCompResult(aOperator, aBlock, aResult);
}
