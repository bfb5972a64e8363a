#pragma once

#include "fx1/fxp_util/scalar/NetScalingConstant.h"
#include "mpr/exact/divide.h"
#include "ownNames.h"

#include <ktvarnex/client/reporting.h>
#include <ktvarnex/fx1/fxp_util/scalar/CastMixFloatFixptRealization.h>
#include <ktvarnex/fx1/fxp_util/scalar/netScalingDiagnostics.h>
#include <ktvarnex/type_basic/fxpScalarOversized.h>
#include <ktvarnex/type_basic/modes.h>

#include <optional>
#include <string>

/// One step of a cast between fixed-point types: the stored integer times the net slope, plus the net bias, fitted into
/// the output type. All that depends on the types alone is found once.
class NetScalingStep {
public:
    NetScalingStep(fxpBlockProperties* aBlock, fxpDataTypeProp const& aOutType, fxpDataTypeProp const& aInType,
                   int aRounding, int aOverflow);
    tssvDiagnosticImpl* apply(fxpBlockProperties* aBlock, fxpScalarOversized& aOut,
                              fxpScalarOversized const& aIn) const;
    /// The same step on a stored integer of any size, without fitting the result.
    tssvDiagnosticImpl* applyUnlimited(fxpBlockProperties* aBlock, Integer& aValue) const;

    /// A step that is stored = round(x * factor * 2^up) + bias.
    struct Plain {
        Integer factor;
        std::int64_t up;
        Integer bias;
        fxpModeRounding rounding;
    };
    /// Nothing for a step that does more, or reports more than wraps and saturations.
    std::optional<Plain> plainForm() const;
    fxpDataTypeProp const& outType() const { return fOutType; }

private:
    static NetScalingConstant examine(fxpBlockProperties* aBlock, double aValue, fxpDataTypeProp const& aType,
                                      double aIdeal);

    void setSlope(fxpBlockProperties* aBlock, fxpDataTypeProp const& aOutType, fxpDataTypeProp const& aInType);
    void setBias(fxpBlockProperties* aBlock, double aBias);
    mpr::Quotient divide(Integer const& aProduct, fxpDataTypeProp const& aType) const;
    Integer scaleAndAddBias(Integer const& aProduct) const;
    tssvDiagnosticImpl* reportConstants(fxpBlockProperties* aBlock) const;
    tssvDiagnosticImpl* applyLong(fxpBlockProperties* aBlock, fxpScalarOversized& aOut, Int128 aStored) const;

    fxpDataTypeProp fInType; ///< both without slope adjustment and bias
    fxpDataTypeProp fOutType;
    fxpModeRounding fRounding;
    fxpModeOverflow fOverflow;
    Integer fFactor = 1;                 ///< the net slope up to a power of two
    std::optional<Integer> fDenominator; ///< makes the factor a fraction: the whole net slope
    std::optional<Integer> fBias;        ///< in units of the output
    fxpDataTypeProp fProductType;        ///< of input and factor
    bool fIsSimple;                      ///< one product that a machine integer holds, and nothing to tell
    NetScalingConstant fSlopeConstant, fBiasConstant;
};

/// How values of one type become values of another, decided once for as many as there are. The types and the block's
/// client must not change meanwhile.
class CastPlan {
public:
    /// Comes first, and once. Not null when the choice of types met an error; the plan can't be used then.
    tssvDiagnosticImpl* prepare(fxpBlockProperties* aBlock, fxpDataTypeProp const& aOutType,
                                fxpDataTypeProp const& aInType, int aRounding, int aOverflow);

    /// Whether both types are the same.
    bool isCopy() const { return fRoad == Road::copy; }

    /// Not null when the client wants the operation to stop. Both may be the same value.
    tssvDiagnosticImpl* apply(fxpScalarOversized& aOut, fxpScalarOversized const& aIn) const;
    /// Casts a stored integer in place with the roundings of `apply`, but doesn't limit it to any range, so nothing
    /// wraps or saturates. Neither type may be floating.
    tssvDiagnosticImpl* applyUnlimited(Integer& aValue) const;
    /// The same from a fat value, whose type may be floating.
    tssvDiagnosticImpl* applyUnlimited(Integer& aOut, fxpScalarOversized const& aIn) const;

private:
    // These do the same for many values at once.
    friend class PlainRuns;
    friend class CastMap;

    enum class Road { copy, toBoolean, floating, fixedPoint };
    /// `aStore(type, value)` quantizes the scaled value, which comes in the precision of the calculation.
    template <class Store> tssvDiagnosticImpl* applyFloating(fxpScalarOversized const& aIn, Store const& aStore) const;

    fxpBlockProperties* fBlock = nullptr;
    fxpDataTypeProp fOutType = {};
    fxpDataTypeProp fInType = {};
    int fRounding = 0;
    int fOverflow = 0;
    Road fRoad = Road::copy;
    std::optional<CastMixFloatFixptRealization> fFloating;
    std::string fLostSlope; ///< the text of a net slope that is 0 as a double, if the client is to hear of it
    std::optional<NetScalingStep> fFirst; ///< only when there are two
    std::optional<NetScalingStep> fLast;
};
