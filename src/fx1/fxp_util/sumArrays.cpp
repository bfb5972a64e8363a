#include "fx1/fxp_util/sumArrays.h"

#include "fx1/fxp_util/SumPlan.h"
#include "fx1/fxp_util/arrayFrame.h"
#include "fx1/fxp_util/collapse.h"
#include "fx1/fxp_util/fxpConvert.h"

#include <optional>

namespace {

using Complex = fxpScalarOversizedComplex_tag;

/// Input elements on their way into a sum.
class Accumulation {
public:
    Accumulation(fxpBlockProperties* aBlock, fxpArrayProp_tag const& aOut, fxpArrayProp_tag const& aIn,
                 fxpOperationChoices const& aChoices, bool aIsSubtracted)
        : fStep(aBlock, *aOut.loggingDataType), fOut(aOut), fIn(aIn), fIsSubtracted(aIsSubtracted)
    {
        const int rounding = int(aChoices.rounding), overflow = int(aChoices.overflow);
        fIsReady = fStep(fCast.prepare(aBlock, *aOut.dataType, *aIn.dataType, rounding, overflow)) &&
                   fStep(fSum.prepare(aBlock, *aOut.dataType, *aOut.dataType, rounding, overflow));
    }
    bool isReady() const { return fIsReady; }
    LoggedSteps& step() { return fStep; }

    bool cast(Complex& aValue, char const* aElement)
    {
        const auto castPart = [&](fxpScalarOversized& aPart, char const* aThin) {
            fhpReformatThin2Fat(&aPart, fIn.dataType, aThin);
            return fStep(fCast.apply(aPart, aPart), aPart);
        };
        return castPart(aValue.fReal, aElement) &&
               (fIn.isComplex == 0 || castPart(aValue.fImag, aElement + fIn.elementSize));
    }
    /// A real input leaves the imaginary part alone.
    bool add(Complex& aTotal, Complex const& aValue)
    {
        return fStep(fSum.apply(aTotal.fReal, aValue.fReal, fIsSubtracted), aTotal.fReal) &&
               (fIn.isComplex == 0 || fStep(fSum.apply(aTotal.fImag, aValue.fImag, fIsSubtracted), aTotal.fImag));
    }
    Complex read(char const* aElement) const
    {
        Complex value = {};
        fhpReformatThin2Fat(&value.fReal, fOut.dataType, aElement);
        if (fOut.isComplex != 0) fhpReformatThin2Fat(&value.fImag, fOut.dataType, aElement + fOut.elementSize);
        return value;
    }
    void write(char* aElement, Complex const& aValue) const
    {
        fhpReformatFat2Thin(aElement, &aValue.fReal, fOut.dataType);
        if (fOut.isComplex != 0) fhpReformatFat2Thin(aElement + fOut.elementSize, &aValue.fImag, fOut.dataType);
    }

private:
    LoggedSteps fStep;
    fxpArrayProp_tag const &fOut, &fIn;
    const bool fIsSubtracted;
    CastPlan fCast;
    SumPlan fSum;
    bool fIsReady;
};

/// The first checks of all sums; their messages begin with the operation's name.
tssvDiagnosticImpl* checkSum(fxpBlockProperties* aBlock, char const* aName, fxpArrayProp_tag const& aOut,
                             fxpArrayProp_tag const& aIn, bool aChecksInput)
{
    return reportFailedChecks(aBlock, aName,
                              {{aOut.dataType->bias != 0.0, "_notyetconfiguredhandleoutputsnonzerobias"},
                               {aChecksInput && aIn.dataType->bias != 0.0, "_notyetconfiguredhandleinputsnonzerobias"},
                               {aOut.isComplex == 0 && aIn.isComplex != 0, "_outputbecomplexifinputcomplex"}});
}

tssvDiagnosticImpl* accumulate(char const* aName, bool aIsSubtracted, bool aIsScalar, fxpBlockProperties* aBlock,
                               void* aOut, fxpArrayProp_tag const& aOutArray, void const* aIn,
                               fxpArrayProp_tag const& aInArray, fxpOperationChoices const& aChoices)
{
    tssvDiagnosticImpl* diagnostic = checkSum(aBlock, aName, aOutArray, aInArray, false);
    if (diagnostic != nullptr || holdsError(aBlock)) return diagnostic;
    diagnostic = reportFailedChecks(
        aBlock, aName,
        {{!aIsScalar && differsInSize(aInArray, aOutArray.numElements), "_nonscalarinputbethesamesizeasoutput"}});
    if (diagnostic != nullptr || holdsError(aBlock)) return diagnostic;

    Accumulation accumulation(aBlock, aOutArray, aInArray, aChoices, aIsSubtracted);
    if (!accumulation.isReady()) return accumulation.step().diagnostic();
    const std::uint64_t count = aIsScalar ? 1 : aOutArray.numElements;
    const std::uint64_t inCount = aIsScalar ? 1 : aInArray.numElements;
    Complex value = {};
    for (std::uint64_t index = 0; index < count; ++index) {
        char* const out = outputAddress(aOut, aOutArray, index);
        if (index < inCount &&
            !accumulation.cast(value, aIsScalar ? static_cast<char const*>(aIn) : elementAddress(aIn, aInArray, index)))
            return accumulation.step().diagnostic();
        Complex total = accumulation.read(out);
        if (!accumulation.add(total, value)) return accumulation.step().diagnostic();
        accumulation.write(out, total);
    }
    return nullptr;
}

tssvDiagnosticImpl* accumulateCollapse(char const* aName, bool aIsSubtracted, bool aStartsAnew,
                                       fxpBlockProperties* aBlock, void* aOut, fxpArrayProp_tag const& aOutArray,
                                       void const* aIn, fxpArrayProp_tag const& aInArray, int aDimension,
                                       fxpOperationChoices const& aChoices)
{
    std::optional<Accumulation> accumulation;
    return collapse(aBlock, aOut, aOutArray, aInArray, aDimension, [&](char* aElement, CollapseRun const& aRun) {
        tssvDiagnosticImpl* const diagnostic = checkSum(aBlock, aName, aOutArray, aInArray, true);
        if (diagnostic != nullptr || holdsError(aBlock)) return diagnostic;
        if (!accumulation) accumulation.emplace(aBlock, aOutArray, aInArray, aChoices, aIsSubtracted);
        LoggedSteps& step = accumulation->step();
        if (!accumulation->isReady()) return step.diagnostic();

        Complex total = {};
        if (!aStartsAnew)
            total = accumulation->read(aElement);
        else if (aOutArray.isComplex != 0 && aInArray.isComplex == 0 &&
                 !step.quantizeZero(total.fImag, *aOutArray.dataType, aChoices))
            return step.diagnostic();
        for (std::uint64_t index = 0; index < aRun.size(); ++index) {
            Complex value = total;
            if (!accumulation->cast(value, elementAddress(aIn, aInArray, aRun[index]))) return step.diagnostic();
            if (aStartsAnew && index == 0)
                total = value;
            else if (!accumulation->add(total, value))
                return step.diagnostic();
        }
        accumulation->write(aElement, total);
        return diagnostic;
    });
}

} // namespace

tssvDiagnosticImpl* fxpAccumPos(fxpBlockProperties* aBlock, void* aOut, fxpArrayProp_tag const* aOutArray,
                                void const* aIn, fxpArrayProp_tag const* aInArray, fxpOperationChoices const* aChoices)
{
    return accumulate("fxpAccumPos", false, false, aBlock, aOut, *aOutArray, aIn, *aInArray, *aChoices);
}
tssvDiagnosticImpl* fxpAccumNeg(fxpBlockProperties* aBlock, void* aOut, fxpArrayProp_tag const* aOutArray,
                                void const* aIn, fxpArrayProp_tag const* aInArray, fxpOperationChoices const* aChoices)
{
    return accumulate("fxpAccumNeg", true, false, aBlock, aOut, *aOutArray, aIn, *aInArray, *aChoices);
}
tssvDiagnosticImpl* fxpScAccumPos(fxpBlockProperties* aBlock, void* aOut, fxpArrayProp_tag const* aOutArray,
                                  void const* aIn, fxpArrayProp_tag const* aInArray,
                                  fxpOperationChoices const* aChoices)
{
    return accumulate("fxpAccumPos", false, true, aBlock, aOut, *aOutArray, aIn, *aInArray, *aChoices);
}
tssvDiagnosticImpl* fxpScAccumNeg(fxpBlockProperties* aBlock, void* aOut, fxpArrayProp_tag const* aOutArray,
                                  void const* aIn, fxpArrayProp_tag const* aInArray,
                                  fxpOperationChoices const* aChoices)
{
    return accumulate("fxpAccumNeg", true, true, aBlock, aOut, *aOutArray, aIn, *aInArray, *aChoices);
}

tssvDiagnosticImpl* fxpSumPosCollapse(fxpBlockProperties* aBlock, void* aOut, fxpArrayProp_tag const* aOutArray,
                                      void const* aIn, fxpArrayProp_tag const* aInArray, int aDimension,
                                      fxpOperationChoices const* aChoices)
{
    if (aInArray->width == 1) return fxpConvert(aBlock, aOut, aOutArray, aIn, aInArray, aChoices);
    return accumulateCollapse("fxpSumPosCollapse", false, true, aBlock, aOut, *aOutArray, aIn, *aInArray, aDimension,
                              *aChoices);
}
tssvDiagnosticImpl* fxpAccumPosCollapse(fxpBlockProperties* aBlock, void* aOut, fxpArrayProp_tag const* aOutArray,
                                        void const* aIn, fxpArrayProp_tag const* aInArray, int aDimension,
                                        fxpOperationChoices const* aChoices)
{
    return accumulateCollapse("fxpAccumPosCollapse", false, false, aBlock, aOut, *aOutArray, aIn, *aInArray, aDimension,
                              *aChoices);
}
tssvDiagnosticImpl* fxpAccumNegCollapse(fxpBlockProperties* aBlock, void* aOut, fxpArrayProp_tag const* aOutArray,
                                        void const* aIn, fxpArrayProp_tag const* aInArray, int aDimension,
                                        fxpOperationChoices const* aChoices)
{
    return accumulateCollapse("fxpAccumNegCollapse", true, false, aBlock, aOut, *aOutArray, aIn, *aInArray, aDimension,
                              *aChoices);
}
