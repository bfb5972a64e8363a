#pragma once

#include <ktvarnex/client/fxpBlockProperties.h>
#include <ktvarnex/dataTypeUtil/OvercoatOptions.h>
#include <ktvarnex/dataTypeUtil/floatPromotion.h>
#include <ktvarnex/export.h>
#include <ktvarnex/type_basic/FxpVector.h>
#include <ktvarnex/type_basic/fxpArrayProp.h>

#include <vector>

/// The common ("overcoat") type of several inputs, in which they are compared or summed. If an input is double, single
/// or half, it is floating too. Otherwise it takes slope adjustment and bias from the input with the largest maximum,
/// and has the precision and range that all inputs need, as far as the options and the target allow.
///
/// An invalid slope is reported to the client. The functions return null, or the diagnostic that stopped them.

namespace ktvarnex {

/// The flags that tell what a common type had to give up: least significant bits, or the sign (two bits, always set
/// together).
enum OvercoatFlags : int { OVERCOAT_PRECISION_LOST = 1, OVERCOAT_SIGN_LOST = 2 | 4 };

} // namespace ktvarnex

/// Computes the common type of any number of inputs.
class KTVARNEX_API fxpDataTypeOvercoatProps {
public:
    /// The client must not be null and must outlive this object.
    fxpDataTypeOvercoatProps(VarnexClientInterface* aClient, VARNEX::FxpVector<fxpDataTypeProp> const& aInputs,
                             OvercoatOptions aOptions)
        : fClient(*aClient), fInputs(aInputs), fOptions(aOptions)
    {
    }
    fxpDataTypeOvercoatProps(VarnexClientInterface* aClient, std::vector<fxpDataTypeProp> const& aInputs,
                             OvercoatOptions aOptions)
        : fxpDataTypeOvercoatProps(aClient, VARNEX::FxpVector<fxpDataTypeProp>(aInputs), aOptions)
    {
    }

    /// Writes the type and, unless `aFlags` is null, the `OvercoatFlags`. After an error, or while the client holds
    /// one, the type is a signed 16-bit integer.
    tssvDiagnosticImpl* getOvercoatDataType(fxpDataTypeProp* aType, int* aFlags) const;

private:
    VarnexClientInterface& fClient;
    VARNEX::FxpVector<fxpDataTypeProp> fInputs;
    OvercoatOptions fOptions;
};

/// The common type of two types. Two equal types give that type, and `aFlags` is then not written; but two halves give
/// it only if the client computes in half.
KTVARNEX_API tssvDiagnosticImpl* fxpGetOvercoatForBinPtPair(fxpBlockProperties* aBlock, fxpDataTypeProp* aOutType,
                                                            fxpDataTypeProp const* aFirst,
                                                            fxpDataTypeProp const* aSecond,
                                                            OvercoatOptions const* aOptions, int* aFlags);

/// The type in which a relational operator compares: as above, but `aFlags` is always written unless it is null.
KTVARNEX_API tssvDiagnosticImpl* fxpSelectRelopDataType(fxpBlockProperties* aBlock, fxpDataTypeProp* aOutType,
                                                        fxpDataTypeProp const* aFirst, fxpDataTypeProp const* aSecond,
                                                        OvercoatOptions const* aOptions, int* aFlags);
/// The type in which a value is compared with a saturation limit; it never drops the sign. Two equal types give that
/// type, and `aFlags` is then not written. The client must not be null.
KTVARNEX_API tssvDiagnosticImpl* fxpSelectSaturateCompareType(VarnexClientInterface* aClient, fxpDataTypeProp* aOutType,
                                                              fxpDataTypeProp const* aFirst,
                                                              fxpDataTypeProp const* aSecond, int* aFlags);
/// The type in which a minimum or maximum of two or more inputs is found. With `aIsStandard` it is shrunk to the
/// target's integers; otherwise it may take several words. It gets the output's exponent if that saves shifts and no
/// input can overflow under `aRounding`.
KTVARNEX_API tssvDiagnosticImpl* fxpSelectMinMaxCompareDataType(fxpBlockProperties* aBlock, fxpDataTypeProp* aCompare,
                                                                fxpDataTypeProp const* aOutType,
                                                                fxpArrayProp_tag const* aInputs, bool aIsStandard,
                                                                int aInputCount, int aRounding);
