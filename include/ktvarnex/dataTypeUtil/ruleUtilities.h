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
    FXP_EXCESS_BITS_ERROR = 0,     ///< the client hears of it, and the type stays too long
    FXP_EXCESS_BITS_KEEP_LOW = 1,  ///< the range shrinks
    FXP_EXCESS_BITS_KEEP_HIGH = 2, ///< the precision shrinks
};

/// The steps that rules for output types share. A client may be null; a diagnostic that comes back stops the rule.
namespace DatatypeRules {

/// Replaces a type as the model's override wants it. Booleans and exempt types stay, and all types without a client.
KTVARNEX_API void fxpDataTypeAdjustForDTOverIfNecessary(VarnexClientInterface const* aClient, fxpDataTypeProp& aType,
                                                        FixPtDataTypeOverride aOverride,
                                                        FixPtDataTypeOverrideAppliesTo aScope);

/// Throws a diagnostic that shouldn't be there.
KTVARNEX_API void expectNoErrorButHandleIfSet(tssvDiagnosticImpl* aDiagnostic, char const* aText);

/// Widens a type to the target's next integer, unless it takes several words anyway.
KTVARNEX_API tssvDiagnosticImpl* fxpDataTypeRuleApplyDeployHW(VarnexClientInterface* aClient, fxpDataTypeProp& aType,
                                                              fxpProdHardware const* aHardware,
                                                              fxpDtRuleExcessBitsMode aExcess);

/// Writes the floating type of an operation on two inputs, if it is one; either input may be null.
KTVARNEX_API void fxpDataTypeRuleFloatPriority(VarnexClientInterface const* aClient, fxpDataTypeProp& aOutType,
                                               fxpDataTypeProp const* aFirst, fxpDataTypeProp const* aSecond,
                                               fxpDtRuleFloatPtStatus* aStatus);

KTVARNEX_API tssvDiagnosticImpl* fxpDataTypeRuleRecip(VarnexClientInterface* aClient, fxpDataTypeProp& aOutType,
                                                      fxpDataTypeProp const& aInType);
KTVARNEX_API tssvDiagnosticImpl* fxpDataTypeRuleDiv(VarnexClientInterface* aClient, fxpDataTypeProp& aOutType,
                                                    fxpDataTypeProp const& aDividend, fxpDataTypeProp const& aDivisor,
                                                    fxpProdHardware const* aHardware, fxpDtRuleExcessBitsMode aExcess);
/// With the bias flag, the biases are multiplied as well; else the product has none.
KTVARNEX_API tssvDiagnosticImpl*
fxpDataTypeRuleMul_SpecifyActionOnExcessBits(VarnexClientInterface* aClient, fxpDataTypeProp& aOutType,
                                             fxpDataTypeProp const& aFirst, fxpDataTypeProp const& aSecond,
                                             fxpProdHardware const& aHardware, fxpDtRuleExcessBitsMode const& aExcess,
                                             bool const& aWithBias);
KTVARNEX_API tssvDiagnosticImpl*
fxpDataTypeRuleMul_ErrorOnExcessBits(VarnexClientInterface* aClient, fxpDataTypeProp& aOutType,
                                     fxpDataTypeProp const& aFirst, fxpDataTypeProp const& aSecond,
                                     fxpProdHardware const& aHardware, bool const& aWithBias);

/// A boolean, or any type with the one unscaled bit of one.
KTVARNEX_API bool isBooleanLikeType(fxpDataTypeProp const& aType);

/// `VARNEX::slopeNormalize` for rules: what it throws is reported.
KTVARNEX_API tssvDiagnosticImpl* slopeNormalizeReportingErrors(VarnexClientInterface* aClient, fxpDataTypeProp* aType);

} // namespace DatatypeRules
