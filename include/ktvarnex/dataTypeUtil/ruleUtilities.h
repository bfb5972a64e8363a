#pragma once

#include <ktplatform/options.h>
#include <ktvarnex/client/VarnexClientInterface.h>
#include <ktvarnex/dataTypeUtil/floatPromotion.h>
#include <ktvarnex/export.h>
#include <ktvarnex/type_basic/fxpDataTypeProp.h>

#include <cstdint>

class fxpProdHardware;

/// What happens to a derived type of more than 128 bits.
enum fxpDtRuleExcessBitsMode : std::int32_t {
    FXP_EXCESS_BITS_ERROR = 0,     ///< an error is reported to the client, and the type stays too long
    FXP_EXCESS_BITS_KEEP_LOW = 1,  ///< most significant bits are dropped
    FXP_EXCESS_BITS_KEEP_HIGH = 2, ///< least significant bits are dropped
};

/// The steps that the rules for output types share. The client may be null, the hardware must not. A function that
/// returns a diagnostic returns null on success; otherwise the caller stops its rule.
namespace DatatypeRules {

/// Applies the model's data-type override to a type. Booleans and exempt types are left alone, and so is every type if
/// the client is null.
KTVARNEX_API void fxpDataTypeAdjustForDTOverIfNecessary(VarnexClientInterface const* aClient, fxpDataTypeProp& aType,
                                                        FixPtDataTypeOverride aOverride,
                                                        FixPtDataTypeOverrideAppliesTo aScope);

/// Throws the diagnostic as an exception unless it is null. The text is not used.
KTVARNEX_API void expectNoErrorButHandleIfSet(tssvDiagnosticImpl* aDiagnostic, char const* aText);

/// Widens a type to the hardware's next integer unless it takes several words, then applies `aExcess` beyond 128 bits.
KTVARNEX_API tssvDiagnosticImpl* fxpDataTypeRuleApplyDeployHW(VarnexClientInterface* aClient, fxpDataTypeProp& aType,
                                                              fxpProdHardware const* aHardware,
                                                              fxpDtRuleExcessBitsMode aExcess);

/// Decides whether an operation on two inputs has a floating output, and writes `aOutType` only if it has. With one
/// input null, the status is undecided unless the other is a double.
KTVARNEX_API void fxpDataTypeRuleFloatPriority(VarnexClientInterface const* aClient, fxpDataTypeProp& aOutType,
                                               fxpDataTypeProp const* aFirst, fxpDataTypeProp const* aSecond,
                                               fxpDtRuleFloatPtStatus* aStatus);

// The output types of a reciprocal, a quotient and a product, as `operationTypes.h` describes them. The reciprocal is
// not yet widened to the hardware.
KTVARNEX_API tssvDiagnosticImpl* fxpDataTypeRuleRecip(VarnexClientInterface* aClient, fxpDataTypeProp& aOutType,
                                                      fxpDataTypeProp const& aInType);
KTVARNEX_API tssvDiagnosticImpl* fxpDataTypeRuleDiv(VarnexClientInterface* aClient, fxpDataTypeProp& aOutType,
                                                    fxpDataTypeProp const& aDividend, fxpDataTypeProp const& aDivisor,
                                                    fxpProdHardware const* aHardware, fxpDtRuleExcessBitsMode aExcess);
/// If exactly one factor is boolean-like and neither is a half, the product has the other factor's type.
KTVARNEX_API tssvDiagnosticImpl*
fxpDataTypeRuleMul_SpecifyActionOnExcessBits(VarnexClientInterface* aClient, fxpDataTypeProp& aOutType,
                                             fxpDataTypeProp const& aFirst, fxpDataTypeProp const& aSecond,
                                             fxpProdHardware const& aHardware, fxpDtRuleExcessBitsMode const& aExcess,
                                             bool const& aWithBias);
KTVARNEX_API tssvDiagnosticImpl*
fxpDataTypeRuleMul_ErrorOnExcessBits(VarnexClientInterface* aClient, fxpDataTypeProp& aOutType,
                                     fxpDataTypeProp const& aFirst, fxpDataTypeProp const& aSecond,
                                     fxpProdHardware const& aHardware, bool const& aWithBias);

/// True for a boolean, and for any unsigned one-bit type without scaling.
KTVARNEX_API bool isBooleanLikeType(fxpDataTypeProp const& aType);

/// Like `VARNEX::slopeNormalize`, but returns the error that the client leaves. An exception from the client's handler
/// is reported to it as an error too. For a null client the result is always null.
KTVARNEX_API tssvDiagnosticImpl* slopeNormalizeReportingErrors(VarnexClientInterface* aClient, fxpDataTypeProp* aType);

} // namespace DatatypeRules
