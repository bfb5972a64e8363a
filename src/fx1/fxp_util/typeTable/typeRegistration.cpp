/*
 * Registers fixed-point data types in the data type table of a block and hands back their ids. The
 * register functions all end in fxpDataTypeRegister, which asks the client first, turns library
 * exceptions into diagnostics and leaves the work to registerChecked. There a type is normalized,
 * checked, named and looked up, and only a name that the table lacks gets a new entry. Errors
 * travel in two ways, as a returned diagnostic or as the client's hold-error flag, so both are
 * tested after each step that reports. Other functions derive a variant of a type and return its
 * record, or read the zero of a registered type.
 */
#include <ktvarnex/fx1/fxp_util/typeTable/typeRegistration.h>

#include "client/clientQueries.h"
#include "client/raiseEvent.h"
#include "fx1/fxp_util/typeTable/builtinContainer.h"
#include "ownNames.h"
#include "type_basic/storedBits.h"

#include <ktplatform/typeTable.h>
#include <ktplatform/unicode.h>
#include <ktvarnex/client/events.h>
#include <ktvarnex/client/reporting.h>
#include <ktvarnex/client/typeLookup.h>
#include <ktvarnex/client/utilMessages.h>
#include <ktvarnex/dataTypeUtil/ruleUtilities.h>
#include <ktvarnex/dataTypeUtil/typeOperations.h>
#include <ktvarnex/fx1/fxp_util/scalar/realWorldValues.h>
#include <ktvarnex/fx1/fxp_util/typeTable/typeCallbacks.h>
#include <ktvarnex/mpr/exact/valueFits.h>
#include <ktvarnex/tools/featureGetters.h>
#include <ktvarnex/type_basic/dataTypeFunctions.h>
#include <ktvarnex/type_basic/thinValue.h>

#include <cmath>

using TSTypeSys::DataType;
using TSTypeSys::DataTypeTable;

// The fault is the tail of the message identifier: "slope_NaN" gives
// "IllegalFixedPointDataType_slope_NaN". Rewording a fault in checkType therefore changes the
// identifier that the client receives.
static tssvDiagnosticImpl* reportIllegal(fxpBlockProperties* aBlock, char const* aFault, std::u16string const& aText)
{
    return FixPt_ReportDiagnosticError(aBlock,
                                       {kUtilComponent, std::string("IllegalFixedPointDataType_") + aFault, aText});
}

/// Reports each fault of the type as the caller gave it. Returns the first diagnostic that the client hands back.
static tssvDiagnosticImpl* checkType(fxpBlockProperties* aBlock, fxpDataTypeProp const& aType)
{
    const double slope = aType.slopeAdjustmentFactor, bias = aType.bias;
    const int bits = aType.wordLength;
    // Relies on FXP_MODE_HALF being the highest mode of the enumeration. That mode alone is not
    // enough: isHalf must accept the type as well.
    const bool isUnknown = aType.mode > FXP_MODE_HALF || (aType.mode == FXP_MODE_HALF && !isHalf(aType));
    const bool isScaled = isFixedPointOrScaledDouble(aType);
    // The order of the rows is the order of the reports, and several rows can apply to one type.
    // An infinite slope matches "slope_Inf" and also "slope_not_normalized", because it is not
    // below 2.0. A NaN slope fails both comparisons and matches only "slope_NaN".
    const struct {
        bool applies;
        char const* fault;
    } checks[] = {
        {isUnknown, "unknown_data_type_mode"},
        {isScaled && std::isinf(slope), "slope_Inf"},
        {isScaled && std::isnan(slope), "slope_NaN"},
        {isScaled && std::isinf(bias), "bias_Inf"},
        {isScaled && std::isnan(bias), "bias_NaN"},
        {isScaled && (slope < 1.0 || slope >= 2.0), "slope_not_normalized"},
        {isScaled && isSigned(aType) && bits <= 1, "signed_one_bit"},
        {isScaled && !isSigned(aType) && bits < 1, "unsigned_zero_bits"},
        {isScaled && bits > FXP_MAX_BITS, "too_many_bits"},
    };
    for (auto const& [applies, fault] : checks) {
        if (!applies) continue;
        if (tssvDiagnosticImpl* const diagnostic = reportIllegal(aBlock, fault, originTextOf(*clientOf(aBlock))))
            return diagnostic;
    }
    // Null does not prove that the type is valid. The client may have taken the reports without
    // returning a diagnostic, which is why the caller also tests the hold-error flag.
    return nullptr;
}

/// Whether no fat value can hold the type's stored integer. Such a type is never registered, even when the client lets
/// the checks pass.
static bool hasNoStorage(fxpDataTypeProp const& aType)
{
    // A word length of 0 rules out a fixed-point type but not a boolean one, and the length of a
    // floating type is not looked at.
    return !isFloating(aType) && (aType.wordLength > FXP_MAX_BITS || (aType.wordLength < 1 && !isBoolean(aType)));
}

// Expects the normalized type, the same one that the name was made from, so that name and
// properties agree.
static std::unique_ptr<DataType> makeTableEntry(fxpClientProp const& aClient, std::string const& aName,
                                                fxpDataTypeProp const& aType)
{
    auto entry = std::make_unique<DataType>(aName, DataTypeKind::FixedPoint,
                                            scl::string::cvt_ustring_string(aClient.getUStrIdentifier()));
    entry->fElementSize = int(fxpDataTypeProp_GetSize(&aType));
    entry->fProperties = aType;
    // The zero is built as a fat value and then repacked into the thin ground value, both times
    // with the type of this entry.
    fxpScalarOversized zero;
    fhpDtpZeroRwv2Oversized(&aType, &zero);
    fhpReformatFat2Thin(entry->fGroundValue, &zero, &aType);
    entry->fConvertBetween = FixPt_DtConvertBetween;
    entry->fGreaterThanZero = fxpDtGreaterThanZero;
    entry->fGreaterThan = fxpDtGreaterThan;
    entry->fHasNonZeroBias = aType.bias != 0.0;
    entry->fContainerId = fxpDataTypeToBuiltinId(&aType);
    entry->setCanContainNegativeNumbers(VARNEX::isFiniteNegativeFitInType(&aType));
    entry->setIsValidFixptType(true);
    return entry;
}

// Writes the id only after the checks. On an earlier return the caller's variable keeps its old
// value, so callers that read it regardless must preset it.
static tssvDiagnosticImpl* registerChecked(fxpBlockProperties* aBlock, int& aId, fxpDataTypeProp const& aType)
{
    fxpClientProp const& client = *clientOf(aBlock);
    if (isHalf(aType) && !isHalfPrecisionFeaturedOn()) {
        using TessarilFixedPoint::util::IllegalFixedPointDataType_unknown_data_type_mode;
        const IllegalFixedPointDataType_unknown_data_type_mode message(client.getUStrIdentifier());
        if (tssvDiagnosticImpl* const diagnostic = FixPt_ReportDiagnosticError(aBlock, message)) return diagnostic;
    }
    // Also stops when the flag was already set before this call.
    if (client.getHoldErrorFlag()) return nullptr;

    // Normalization works on a copy, because checkType still needs the caller's own slope and
    // bias.
    fxpDataTypeProp type = aType;
    tssvDiagnosticImpl* diagnostic = fxpSlopeNormalize(aBlock, &type);
    if (diagnostic != nullptr || client.getHoldErrorFlag()) return diagnostic;
    type.bias += 0.0; // turns -0.0 into +0.0
    // Reduces the sign flag and the override mode to one form each. Types that differ only there
    // get the same name and so share one table entry.
    type.isSigned = isSigned(type);
    type.dtoMode = FXP_DTO_ALLOWED;

    // Checks aType, not the normalized copy: a slope of 4.0 is reported as "slope_not_normalized".
    // If the client lets that pass, the normalized copy is what gets registered.
    diagnostic = checkType(aBlock, aType);
    if (diagnostic != nullptr || client.getHoldErrorFlag()) return diagnostic;

    aId = kNoDataType;
    DataTypeTable* const table = fxpBlockPropertiesGetDataTypeTable(aBlock);
    if (table == nullptr || hasNoStorage(type)) return nullptr;
    const std::string name = fxpDataTypeToIdentifierString(&type);
    // The name is the key of the table. Looking it up first gives a repeated registration the id
    // of the first one instead of a second entry.
    aId = table->getDataTypeId(name);
    if (aId == kNoDataType) aId = table->registerDataType(makeTableEntry(client, name, type));
    return nullptr;
}

tssvDiagnosticImpl* fxpDataTypeRegister(fxpBlockProperties* aBlock, int* aId, fxpDataTypeProp const* aType)
{
    fxpClientProp const* const client = clientOf(aBlock);
    // Without a client there is no id to give. In simulation mode 1 the id is 0, and the type is
    // neither checked nor registered.
    if (client == nullptr || client->getSimMode() == 1) {
        *aId = client == nullptr ? kNoDataType : 0;
        return nullptr;
    }
    // Only exceptions derived from IException become diagnostics; others, such as std::bad_alloc,
    // pass through to the caller.
    try {
        return registerChecked(aBlock, *aId, *aType);
    } catch (foundation::core::except::IException const& exception) {
        return tssvCreateDiagnosticFromIException(exception, true);
    }
}

// Adds no check of its own, since fxpDataTypeRegister already makes them all.
tssvDiagnosticImpl* fxpDataTypeRegisterWithCheck(fxpBlockProperties* aBlock, int* aId, fxpDataTypeProp const* aType)
{
    return fxpDataTypeRegister(aBlock, aId, aType);
}

// Presets the id because fxpDataTypeRegister can return without writing it. The override is
// applied before registration, so the id belongs to the overridden type.
tssvDiagnosticImpl* fxpDataTypeRegisterFullWithCheck(fxpBlockProperties* aBlock, fxpModeDataType aMode,
                                                     unsigned int aWordLength, unsigned int aIsSigned,
                                                     int aFixedExponent, double aSlopeAdjustment, double aBias,
                                                     int aOverride, int* aId)
{
    *aId = kNoDataType;
    fxpDataTypeProp type = makeType(aMode, false, int(aWordLength), aFixedExponent, aSlopeAdjustment, aBias);
    type.isSigned = aIsSigned; // as given: only 1 means signed
    fxpDataTypeAdjustForDblOver(aBlock, &type, aOverride);
    return fxpDataTypeRegister(aBlock, aId, &type);
}

// With slope 1, exponent 0 and bias 0, the real-world value equals the stored integer.
tssvDiagnosticImpl* fxpDataTypeRegisterNominalScalingWithCheck(fxpBlockProperties* aBlock, fxpModeDataType aMode,
                                                               unsigned int aWordLength, unsigned int aIsSigned,
                                                               int aOverride, int* aId)
{
    return fxpDataTypeRegisterFullWithCheck(aBlock, aMode, aWordLength, aIsSigned, 0, 1.0, 0.0, aOverride, aId);
}

// Any nonzero aIsSigned counts as signed here, unlike in fxpDataTypeRegisterFullWithCheck. The
// diagnostic is dropped, so a rejected type shows only as kNoDataType.
int fxpDataTypeRegisterFull(fxpBlockProperties* aBlock, unsigned int aMode, unsigned int aWordLength,
                            unsigned int aIsSigned, int aFixedExponent, double aSlopeAdjustment, double aBias,
                            int aOverride)
{
    int id;
    tssvDiagnosticImpl* diagnostic =
        fxpDataTypeRegisterFullWithCheck(aBlock, fxpModeDataType(aMode), aWordLength, aIsSigned != 0, aFixedExponent,
                                         aSlopeAdjustment, aBias, aOverride, &id);
    tssvDiscardDiagnostic(diagnostic);
    return id;
}

static fxpDataTypeProp const* registeredRecord(fxpBlockProperties* aBlock, fxpDataTypeProp const& aType)
{
    int id = kNoDataType;
    tssvDiagnosticImpl* diagnostic = fxpDataTypeRegister(aBlock, &id, &aType);
    tssvDiscardDiagnostic(diagnostic);
    return fxpGetDataTypeProperties(aBlock, id);
}

fxpDataTypeProp const* fxpGetDataTypePropNoBias(fxpBlockProperties* aBlock, fxpDataTypeProp const* aType)
{
    return registeredRecord(aBlock, withoutBias(*aType));
}

// Keeps the exponent and the bias: a slope of 1.5 times 2^-3 becomes 2^-3.
fxpDataTypeProp const* fxpGetDataTypePropNoFrac(fxpBlockProperties* aBlock, fxpDataTypeProp const* aType)
{
    fxpDataTypeProp type = *aType;
    type.slopeAdjustmentFactor = 1.0;
    return registeredRecord(aBlock, type);
}

fxpDataTypeProp const* fxpGetDataTypePropNoScaling(fxpBlockProperties* aBlock, fxpDataTypeProp const* aType)
{
    return registeredRecord(aBlock, withoutScaling(*aType));
}

void fxpDataTypeAdjustForDblOver(fxpBlockProperties* aBlock, fxpDataTypeProp* aType, int aOverride)
{
    DatatypeRules::fxpDataTypeAdjustForDTOverIfNecessary(clientOf(aBlock), *aType, FixPtDataTypeOverride(aOverride),
                                                         FixPtDataTypeOverrideAppliesTo::NumericTypes);
}

// An id without a stored zero or properties also gives 0.0. The result can differ from 0.0 for a
// known type: with slope 1 and bias 0.5, no stored integer stands for exactly zero.
double fxpDataTypeZero2Dbl(fxpBlockProperties* aBlock, int aId)
{
    void const* const zero = fxpGetDataTypeStoredZero(aBlock, aId);
    fxpDataTypeProp const* const type = zero == nullptr ? nullptr : fxpGetDataTypeProperties(aBlock, aId);
    return type == nullptr ? 0.0 : fxpScGetRealWorldValue(nullptr, zero, type);
}
