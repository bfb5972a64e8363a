#include "fx1/fxp_util/reciprocal.h"

#include "dataTypeUtil/radixType.h"
#include "dataTypeUtil/typeOperations.h"
#include "fx1/fxp_util/netScalingDiagnostics.h"
#include "fx1/fxp_util/realWorldValues.h"
#include "type_basic/dataTypeFunctions.h"

#include <algorithm>
#include <cmath>

/// As the target's integers hold it: a power of two exactly, where one of them is long enough, anything else with the
/// precision of the longest.
fxpDataTypeProp ReciprocalPlan::constantType(fxpDataTypeProp const& aOutType, fxpDataTypeProp const& aInType) const
{
    std::vector<int> widths;
    collectHardwareIntegerWordLengths(fBlock, nullptr, widths);
    const int longest = widths.back(), sign = isSigned(aInType);
    int exponent;
    if (std::frexp(fIdeal, &exponent) == 0.5) {
        const int power = exponent - 1;
        if (power < 1) return makeFixedPoint(sign != 0, widths.front(), power);
        const auto width =
            std::find_if(widths.begin(), widths.end(), [&](int aWidth) { return power < aWidth - sign; });
        return width != widths.end() ? makeFixedPoint(sign != 0, *width)
                                     : makeFixedPoint(sign != 0, longest, power - longest + sign + 1);
    }
    const int needed = std::max(aOutType.wordLength, aInType.wordLength);
    fxpDataTypeProp type = makeFixedPoint(sign != 0, longest);
    for (const int width : widths)
        if (width >= needed) type.wordLength = width;
    type.fixedExponent = fxpBestPrecisionExponent(fIdeal, &type);
    return type;
}

tssvDiagnosticImpl* ReciprocalPlan::prepare(fxpBlockProperties* aBlock, fxpDataTypeProp const& aOutType,
                                            fxpDataTypeProp const& aInType, int aRounding, int aOverflow)
{
    fBlock = aBlock;
    if (isFloating(aOutType) || isFloating(aInType)) {
        fConstantType = makeFixedPoint(false, 2);
        storeBits(fConstant, fConstantType, 1);
        return fDivision.prepare(aBlock, aOutType, fConstantType, aInType, aRounding, aOverflow);
    }
    fxpDataTypeProp out = aOutType, in = aInType;
    for (fxpDataTypeProp* const type : {&in, &out}) {
        if (type->bias == 0.0) continue;
        const fxpDataTypeProp biased = *type;
        tssvDiagnosticImpl* diagnostic = fxpSelectRadixDataType(&clientOrNull(aBlock), type, &biased, nullptr);
        if (diagnostic != nullptr || holdsError(aBlock)) return diagnostic;
        diagnostic = type == &in ? fInCast.emplace().prepare(aBlock, in, biased, aRounding, aOverflow)
                                 : fOutCast.emplace().prepare(aBlock, biased, out, aRounding, aOverflow);
        if (diagnostic != nullptr || holdsError(aBlock)) return diagnostic;
    }
    fIdeal =
        std::ldexp(1.0 / (out.slopeAdjustmentFactor * in.slopeAdjustmentFactor), -out.fixedExponent - in.fixedExponent);
    fConstantType = constantType(out, in);
    fhpConvertRwvDbl2Fat(nullptr, &fConstant, &fConstantType, fIdeal, FXP_ROUND_NEAR, FXP_OVERFLOW_SATURATE);
    for (fxpDataTypeProp* const type : {&in, &out}) {
        type->fixedExponent = 0;
        type->slopeAdjustmentFactor = 1.0;
    }
    return fDivision.prepare(aBlock, out, fConstantType, in, aRounding, aOverflow);
}

tssvDiagnosticImpl* ReciprocalPlan::apply(fxpScalarOversized& aOut, fxpScalarOversized const& aIn) const
{
    fxpScalarOversized in = aIn, out = {};
    tssvDiagnosticImpl* diagnostic = fInCast ? fInCast->apply(in, in) : nullptr;
    if (diagnostic != nullptr || holdsError(fBlock)) return diagnostic;
    if (fIdeal != 1.0)
        diagnostic = fhpFsoDiagnoseAndReportNetScaling(fBlock, &fConstant, &fConstantType, FXP_NET_SLOPE, fIdeal);
    if (diagnostic != nullptr || holdsError(fBlock)) return diagnostic;
    if (!fOutCast) return fDivision.apply(aOut, fConstant, in);
    diagnostic = fDivision.apply(out, fConstant, in);
    return diagnostic != nullptr || holdsError(fBlock) ? diagnostic : fOutCast->apply(aOut, out);
}

tssvDiagnosticImpl* fhpFsoReciprocal(fxpBlockProperties* aBlock, fxpScalarOversized* aOut,
                                     fxpDataTypeProp const* aOutType, fxpScalarOversized aIn,
                                     fxpDataTypeProp const* aInType, int aRounding, int aOverflow)
{
    ReciprocalPlan plan;
    tssvDiagnosticImpl* const diagnostic = plan.prepare(aBlock, *aOutType, *aInType, aRounding, aOverflow);
    return diagnostic != nullptr || holdsError(aBlock) ? diagnostic : plan.apply(*aOut, aIn);
}
