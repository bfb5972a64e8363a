#pragma once

#include "client/fxpBlockProperties.h"
#include "dataTypeUtil/OvercoatOptions.h"
#include "dataTypeUtil/floatPromotion.h"
#include "export.h"
#include "type_basic/FxpVector.h"
#include "type_basic/fxpArrayProp.h"

#include <vector>

/// One type for the values of several: in which they are compared, or which a sum of them gets. It takes slope and bias
/// from the input that reaches furthest, and is as fine and as long as the others need and the options allow.

/// What had to be given up. A lost sign sets both of its flags.
enum OvercoatFlags : int { OVERCOAT_PRECISION_LOST = 1, OVERCOAT_SIGN_LOST = 2 | 4 };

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

/// What the inputs have in common before their lengths are looked at.
struct CommonScaling {
    DatatypeRules::FloatPromotion promotion;
    fxpDataTypeProp reference = {}; ///< its slope and bias are those of the result
    bool isAllBoolean = true;
    fxpModeDataType mode = FXP_MODE_FIXPT; ///< a scaled double makes the result one
};
CommonScaling findCommonScaling(VarnexClientInterface const& aClient,
                                VARNEX::FxpVector<fxpDataTypeProp> const& aInputs);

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
