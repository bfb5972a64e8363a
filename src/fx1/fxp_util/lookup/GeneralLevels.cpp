#include "fx1/fxp_util/lookup/GeneralLevels.h"

#include "fx1/fxp_util/scalar/fixedCast.h"
#include "fx1/fxp_util/scalar/realWorldSteps.h"

#include <ktvarnex/client/instrumentation.h>
#include <ktvarnex/type_basic/thinValue.h>

namespace lookup {

/// Calls a function for the real part, and then for the imaginary one, until it returns false.
template <class Function>
static bool forEachPart(bool aIsComplex, fxpScalarOversizedComplex_tag& aValue, Function const& aFunction)
{
    return aFunction(aValue.fReal) && (!aIsComplex || aFunction(aValue.fImag));
}

static bool scalesAfterwards(StepSettings const& aFirstLevel)
{
    return !aFirstLevel.isWeighted && hasSlopeOrBias(aFirstLevel.valueType) &&
           isDoubleOrSingle(aFirstLevel.operandType) && isDoubleOrSingle(aFirstLevel.resultType) &&
           isDoubleOrSingle(aFirstLevel.fractionType);
}

GeneralLevels::GeneralLevels(LevelsRequest const& aRequest, Progress& aGoesOn)
    : fRequest(aRequest), fGoesOn(aGoesOn), fScalesAfterwards(scalesAfterwards(aRequest.stepSettings(false))),
      fTableType(fScalesAfterwards ? toBinaryPoint(*aRequest.table.loggingDataType) : *aRequest.table.loggingDataType),
      fFromTable(blockOf(0), aRequest.intermediate.loggingDataType, &fTableType, aRequest.choices),
      fToOutput(aRequest.block, aRequest.out.loggingDataType, aRequest.intermediate.loggingDataType, aRequest.choices),
      fIntermediateZero(
          quantizeToFat(*aRequest.intermediate.loggingDataType, 0.0, FXP_ROUND_NEAR, FXP_OVERFLOW_SATURATE).value)
{
}

fxpBlockProperties* GeneralLevels::blockOf(unsigned int aLevel) const
{
    return aLevel == fRequest.top ? fRequest.block : fRequest.intermediateBlock;
}

bool GeneralLevels::isComplex(unsigned int aLevel) const
{
    // A complex output needs imaginary parts from every level, whatever the intermediate descriptor says.
    return fRequest.out.isComplex != 0 || (aLevel != fRequest.top && fRequest.intermediate.isComplex != 0);
}

TwoPointStep* GeneralLevels::stepOf(unsigned int aLevel)
{
    std::unique_ptr<TwoPointStep>& step = fSteps[aLevel == 0 ? 0 : aLevel == fRequest.top ? 1 : 2];
    if (step == nullptr) {
        StepSettings settings = fRequest.stepSettings(aLevel > 0, aLevel == 0 ? &fTableType : nullptr);
        settings.block = blockOf(aLevel);
        settings.logsFloatingSteps = aLevel > 0 || !fScalesAfterwards;
        step = TwoPointStep::make(settings, fGoesOn);
    }
    return step.get();
}

GeneralLevels::Value GeneralLevels::read(char const* aElement) const
{
    fxpArrayProp_tag const& table = fRequest.table;
    Value value = {};
    fhpReformatThin2Fat(&value.fReal, table.loggingDataType, aElement);
    if (table.isComplex != 0) fhpReformatThin2Fat(&value.fImag, table.loggingDataType, aElement + table.elementSize);
    return value;
}

bool GeneralLevels::step(unsigned int aLevel, Value& aLower, Value const& aUpper, fxpScalarOversized const& aFraction)
{
    TwoPointStep* const step = stepOf(aLevel);
    if (step == nullptr || !step->apply(aLower.fReal, aFraction, aLower.fReal, aUpper.fReal)) return false;
    if (!isComplex(aLevel)) return true;
    if (fRequest.table.isComplex != 0) return step->apply(aLower.fImag, aFraction, aLower.fImag, aUpper.fImag);
    aLower.fImag = fIntermediateZero;
    return true;
}

bool GeneralLevels::convertTableValue(Value& aValue)
{
    return forEachPart(isComplex(0), aValue, [&](fxpScalarOversized& aPart) {
        if (&aPart == &aValue.fImag && fRequest.table.isComplex == 0)
            aPart = fIntermediateZero;
        else if (!fGoesOn(fFromTable.apply(aPart)))
            return false;
        fxpLogUpdateMinMax(blockOf(0), &aPart, fRequest.intermediate.loggingDataType);
        return true;
    });
}

void GeneralLevels::log(unsigned int aLevel, Value& aValue) const
{
    fxpLogUpdateMinMax(fRequest.intermediateBlock, &aValue.fReal, fRequest.intermediate.loggingDataType);
    if (isComplex(aLevel))
        fxpLogUpdateMinMax(fRequest.intermediateBlock, &aValue.fImag, fRequest.intermediate.loggingDataType);
}

bool GeneralLevels::makeElement(char* aOut, Level const* aLevels, char const* aCorner)
{
    const bool hasTwoParts = isComplex(fRequest.top), convertsTwo = hasTwoParts && fRequest.table.isComplex != 0;
    Value result;
    if (!interpolateLevel(*this, aLevels, fRequest.top, aCorner, result)) return false;
    if (fScalesAfterwards) {
        if (!fRescaling && !fRescaling.emplace(fRequest.stepSettings(false), fGoesOn).prepare()) return false;
        if (!forEachPart(convertsTwo, result, [&](fxpScalarOversized& aPart) { return fRescaling->apply(aPart); }))
            return false;
    }
    if (!forEachPart(convertsTwo, result, [&](fxpScalarOversized& aPart) { return fGoesOn(fToOutput.apply(aPart)); }))
        return false;
    if (hasTwoParts && !convertsTwo) {
        if (!fOutputZero &&
            !fGoesOn(storeRealWorldValue(fRequest.block, fOutputZero.emplace(), *fRequest.out.loggingDataType, 0.0,
                                         int(fRequest.choices.rounding), int(fRequest.choices.overflow))))
            return false;
        result.fImag = *fOutputZero;
    }
    return forEachPart(hasTwoParts, result, [&](fxpScalarOversized& aPart) {
        fxpLogUpdateMinMax(fRequest.block, &aPart, fRequest.out.loggingDataType);
        fhpReformatFat2Thin(aOut, &aPart, fRequest.out.loggingDataType);
        aOut += fRequest.out.elementSize;
        return true;
    });
}

} // namespace lookup
