#pragma once

#include <ktvarnex/client/fxpBlockProperties.h>
#include <ktvarnex/dataTypeUtil/OvercoatOptions.h>
#include <ktvarnex/dataTypeUtil/floatPromotion.h>
#include <ktvarnex/export.h>
#include <ktvarnex/type_basic/FxpVector.h>
#include <ktvarnex/type_basic/fxpArrayProp.h>

#include <vector>

/// One type for the values of several: in which they are compared, or which a sum of them gets. It takes slope and bias
/// from the input that reaches furthest, and is as fine and as long as the others need and the options allow.

namespace ktvarnex {

/// What had to be given up. A lost sign sets both of its flags.
enum OvercoatFlags : int { OVERCOAT_PRECISION_LOST = 1, OVERCOAT_SIGN_LOST = 2 | 4 };

} // namespace ktvarnex

class KTVARNEX_API fxpDataTypeOvercoatProps {
public:
    /// The client must outlive it.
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

    /// The flags may be null. After an error, or while the client holds one, the type is a signed word of 16 bits.
    tssvDiagnosticImpl* getOvercoatDataType(fxpDataTypeProp* aType, int* aFlags) const;

private:
    VarnexClientInterface& fClient;
    VARNEX::FxpVector<fxpDataTypeProp> fInputs;
    OvercoatOptions fOptions;
};

/// The common type of two types. Equal ones have it already, and leave the flags alone.
KTVARNEX_API tssvDiagnosticImpl* fxpGetOvercoatForBinPtPair(fxpBlockProperties* aBlock, fxpDataTypeProp* aOutType,
                                                            fxpDataTypeProp const* aFirst,
                                                            fxpDataTypeProp const* aSecond,
                                                            OvercoatOptions const* aOptions, int* aFlags);

// The types in which blocks compare.

/// The flags may be null.
KTVARNEX_API tssvDiagnosticImpl* fxpSelectRelopDataType(fxpBlockProperties* aBlock, fxpDataTypeProp* aOutType,
                                                        fxpDataTypeProp const* aFirst, fxpDataTypeProp const* aSecond,
                                                        OvercoatOptions const* aOptions, int* aFlags);
KTVARNEX_API tssvDiagnosticImpl* fxpSelectSaturateCompareType(VarnexClientInterface* aClient, fxpDataTypeProp* aOutType,
                                                              fxpDataTypeProp const* aFirst,
                                                              fxpDataTypeProp const* aSecond, int* aFlags);
/// For two inputs or more. It takes the output's exponent when that saves shifts and loses nothing.
KTVARNEX_API tssvDiagnosticImpl* fxpSelectMinMaxCompareDataType(fxpBlockProperties* aBlock, fxpDataTypeProp* aCompare,
                                                                fxpDataTypeProp const* aOutType,
                                                                fxpArrayProp_tag const* aInputs, bool aIsStandard,
                                                                int aInputCount, int aRounding);
