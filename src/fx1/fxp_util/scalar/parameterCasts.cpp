/*
 * Casts block parameters and bit masks from host values to their run-time types and reports what
 * was lost. Each entry point makes a temporary `ParameterCast` that lives for one call. It
 * silences the client's ordinary wrap and saturation reports, casts one element or a whole array,
 * and sends its own messages, which name the parameter. Work stops at the first diagnostic or
 * block error.
 */
#include <ktvarnex/fx1/fxp_util/scalar/parameterCasts.h>

#include "client/clientQueries.h"
#include "fx1/fxp_util/scalar/CastPlan.h"
#include "ownNames.h"
#include "type_basic/container.h"

#include <ktplatform/typeTable.h>
#include <ktvarnex/client/reporting.h>
#include <ktvarnex/client/utilMessages.h>
#include <ktvarnex/fx1/fxp_util/scalar/netScalingDiagnostics.h>
#include <ktvarnex/fx1/fxp_util/scalar/scalarConversions.h>
#include <ktvarnex/type_basic/dataTypeFunctions.h>
#include <ktvarnex/type_basic/thinValue.h>

#include <cmath>

using TSTypeSys::DataTypeTable;

namespace {

/// One kind of message about a parameter; a call reports it at most once.
struct ParameterReport {
    char const* messageId;
    // Points to the getter of the data type table that tells how severe this message is, so that
    // one `report` function serves all three kinds.
    int (DataTypeTable::*level)() const;
    bool isDone = false;
};

/// The state of one call. While it lives, the client reports no wraps and saturations.
class ParameterCast {
public:
    ParameterCast(fxpBlockProperties* aBlock, fxpDataTypeProp const& aOutType, fxpDataTypeProp const& aInType,
                  char const* aName)
        : fBlock(aBlock), fOutType(aOutType), fInType(aInType), fName(aName), fSilence(clientOf(aBlock))
    {
    }
    tssvDiagnosticImpl* castParameter(char* aOut, void const* aIn);
    tssvDiagnosticImpl* castBitMask(char* aOut, void const* aIn);
    /// Applies `aCast` to all elements; in a complex array, to the real and the imaginary part of each.
    tssvDiagnosticImpl* castAll(char* aOut, cxArray_tag const& aIn,
                                tssvDiagnosticImpl* (ParameterCast::*aCast)(char*, void const*));

private:
    tssvDiagnosticImpl* reportChange(FxpConversionLoss aLoss);
    tssvDiagnosticImpl* report(ParameterReport& aReport);

    fxpBlockProperties* const fBlock;
    // References, so both types must outlive the object. The entry points satisfy this by using it
    // within a single expression.
    fxpDataTypeProp const &fOutType, &fInType;
    char const* const fName;
    // Silences the client from construction to destruction. Without it, a saturating parameter
    // would be reported as an ordinary saturation as well as by `fOverflow`.
    const TemporarySilenceReportSatOverflow fSilence;
    ParameterReport fOverflow = {"fxpParameterOverflow", &DataTypeTable::getParameterOverflowDiagnostic};
    ParameterReport fPrecisionLoss = {"fxpParameterPrecisionLoss", &DataTypeTable::getParameterPrecisionLossDiagnostic};
    ParameterReport fUnderflow = {"fxpParameterUnderflow", &DataTypeTable::getParameterUnderflowDiagnostic};
};

tssvDiagnosticImpl* ParameterCast::report(ParameterReport& aReport)
{
    if (aReport.isDone) return nullptr;
    // Set before reporting, so an array with a thousand overflowing elements gives one overflow
    // message.
    aReport.isDone = true;
    fxpClientProp& client = *clientOf(fBlock);
    // The table is dereferenced without a test, so callers must have ruled out a null one, as
    // `reportChange` does.
    const int level = (fxpBlockPropertiesGetDataTypeTable(fBlock)->*aReport.level)();
    return VARNEX::ReportDiagnostics(
        &client, {kUtilComponent, aReport.messageId, std::string(fName), client.getUStrIdentifier()},
        BDErrorValue(level));
}

/// An underflow is a loss of precision as well.
tssvDiagnosticImpl* ParameterCast::reportChange(FxpConversionLoss aLoss)
{
    if (aLoss == FXP_LOSS_NONE || fxpBlockPropertiesGetDataTypeTable(fBlock) == nullptr) return nullptr;
    if (aLoss == FXP_LOSS_OVERFLOW) return report(fOverflow);
    tssvDiagnosticImpl* const diagnostic = report(fPrecisionLoss);
    // An underflow goes on to its second message only if the first one neither returned a
    // diagnostic nor left an error in the block.
    if (diagnostic != nullptr || holdsError(fBlock) || aLoss != FXP_LOSS_UNDERFLOW) return diagnostic;
    return report(fUnderflow);
}

// Casts one element, rounding to nearest and saturating, and then compares the result with the
// input to find the loss.
tssvDiagnosticImpl* ParameterCast::castParameter(char* aOut, void const* aIn)
{
    fxpScalarOversized in, out;
    fhpReformatThin2Fat(&in, &fInType, aIn);
    tssvDiagnosticImpl* diagnostic =
        fhpFsoConvertFat2Fat(fBlock, &out, &fOutType, in, &fInType, FXP_ROUND_NEAR, FXP_OVERFLOW_SATURATE);
    if (diagnostic != nullptr || holdsError(fBlock)) return diagnostic;
    // Storing comes before the checks below, so the element is written even when its NaN or its
    // loss is reported as an error.
    fhpReformatFat2Thin(aOut, &out, &fOutType);
    // A NaN has no fixed-point counterpart and gets an error of its own. If that error doesn't
    // stop the call, the loss is still reported afterwards.
    if (isFloating(fInType) && isFixedPointOrBoolean(fOutType) && std::isnan(in.FltPt)) {
        diagnostic = FixPt_ReportDiagnosticError(
            fBlock, TessarilFixedPoint::util::AttemptconvertNaN2Fix(fName, fxpDataTypeToIdentifierString(&fOutType)));
        if (diagnostic != nullptr || holdsError(fBlock)) return diagnostic;
    }
    return reportChange(fhpFsoDiagnoseConvertedDataWithOriginal(&out, &fOutType, &in, &fInType));
}

// Casts one element of a mask by rounding down and wrapping, which keeps the low bits of an
// integer where saturation would replace them. The input type must be floating point, because the
// number is read from `FltPt`.
tssvDiagnosticImpl* ParameterCast::castBitMask(char* aOut, void const* aIn)
{
    fxpScalarOversized value = readFat(aIn, fInType);
    // Saved now because the casts below overwrite `value`, while the test for a finite mask comes
    // last.
    const double number = value.FltPt;
    const auto castTo = [&](fxpDataTypeProp const& aType, fxpDataTypeProp const& aFromType) {
        return fhpFsoConvertFat2Fat(fBlock, &value, &aType, value, &aFromType, FXP_ROUND_FLOOR, FXP_OVERFLOW_WRAP);
    };
    // A boolean takes the lowest bit.
    constexpr fxpDataTypeProp kBit = makeFixedPoint(false, 1);
    // For a boolean output, this wraps the mask to one unsigned bit, so 5 gives 1 and 6 gives 0.
    // The second cast turns that bit into the boolean.
    tssvDiagnosticImpl* diagnostic = castTo(isBoolean(fOutType) ? kBit : fOutType, fInType);
    if (diagnostic != nullptr || holdsError(fBlock)) return diagnostic;
    if (isBoolean(fOutType)) diagnostic = castTo(fOutType, kBit);
    if (diagnostic != nullptr || holdsError(fBlock)) return diagnostic;
    fhpReformatFat2Thin(aOut, &value, &fOutType);
    if (std::isfinite(number)) return nullptr;
    return FixPt_ReportDiagnosticError(fBlock, {kUtilComponent, "AttemptToUseNonFiniteBitMask"});
}

tssvDiagnosticImpl* ParameterCast::castAll(char* aOut, cxArray_tag const& aIn,
                                           tssvDiagnosticImpl* (ParameterCast::*aCast)(char*, void const*))
{
    // A stored integer of more than 64 bits occupies several rows of the host array.
    const int words = isFixedPoint(fInType) ? (fInType.wordLength - 1) / fxpGetChunkSizeOfHost() + 1 : 1;
    // A 6 by 4 array of 128-bit integers in 64-bit chunks holds 3 * 4 = 12 elements, or 24 parts
    // if it is complex.
    const std::uint64_t count = cxGetN(aIn) * (aIn.dimensions[0] / std::uint64_t(words)) * (aIn.isComplex ? 2 : 1);
    char const* in = cxGetData(aIn);
    for (std::uint64_t index = 0; index < count; ++index) {
        tssvDiagnosticImpl* const diagnostic = (this->*aCast)(aOut, in);
        // Elements after the failing one are not written.
        if (diagnostic != nullptr || holdsError(fBlock)) return diagnostic;
        // Both pointers advance by one element of their own type. The parts of a complex number
        // are therefore read and written next to each other, the real one first.
        aOut += fxpDataTypeProp_GetSize(&fOutType);
        in += fxpDataTypeProp_GetSize(&fInType);
    }
    return nullptr;
}

} // namespace

tssvDiagnosticImpl* fxpScNamedParameterCast(fxpBlockProperties* aBlock, char* aOut, fxpDataTypeProp const* aOutType,
                                            double aValue, char const* aName)
{
    // The temporary lives until the end of this statement, so the silence covers the whole cast
    // and the once-only flags start afresh with each call.
    return ParameterCast(aBlock, *aOutType, kDoubleType, aName).castParameter(aOut, &aValue);
}

tssvDiagnosticImpl* fxpScParameterCast(fxpBlockProperties* aBlock, char* aOut, fxpDataTypeProp const* aOutType,
                                       double aValue)
{
    return fxpScNamedParameterCast(aBlock, aOut, aOutType, aValue, "");
}

tssvDiagnosticImpl* fxpNamedParameterCastCxArray(fxpBlockProperties* aBlock, char* aOut,
                                                 fxpDataTypeProp const* aOutType, fxpDataTypeProp const* aInType,
                                                 cxArray_tag const* aIn, char const* aName)
{
    // A null input type means that the array holds doubles.
    fxpDataTypeProp const& inType = aInType == nullptr ? kDoubleType : *aInType;
    return ParameterCast(aBlock, *aOutType, inType, aName).castAll(aOut, *aIn, &ParameterCast::castParameter);
}

tssvDiagnosticImpl* fxpNamedBitMaskCastCxArray(fxpBlockProperties* aBlock, char* aOut, fxpArrayProp_tag* aOutArray,
                                               cxArray_tag const* aIn, char const* aName)
{
    // The array's data is read as doubles whatever its class, so the caller must pass a double
    // array.
    return ParameterCast(aBlock, *aOutArray->loggingDataType, kDoubleType, aName)
        .castAll(aOut, *aIn, &ParameterCast::castBitMask);
}
