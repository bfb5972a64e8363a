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
/// the output type. The constructor computes everything that depends on the types alone. `FixedPointCastStep` computes
/// the same step for words of any length; a mend here is needed there, too.
class NetScalingStep {
public:
    NetScalingStep(fxpBlockProperties* aBlock, fxpDataTypeProp const& aOutType, fxpDataTypeProp const& aInType,
                   int aRounding, int aOverflow);
    tssvDiagnosticImpl* apply(fxpBlockProperties* aBlock, fxpScalarOversized& aOut,
                              fxpScalarOversized const& aIn) const;
    /// The same step on a stored integer of any size, without fitting the result.
    tssvDiagnosticImpl* applyUnlimited(fxpBlockProperties* aBlock, Integer& aValue) const;

    /// Describes a step that computes round(x * factor * 2^up) + bias.
    struct Plain {
        Integer factor;
        std::int64_t up;
        Integer bias;
        fxpModeRounding rounding;
    };
    /// Returns nothing if the step divides, has a factor that is not positive, or reports an inexact constant.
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

    fxpDataTypeProp fInType; ///< this and the output type have no slope adjustment and no bias
    fxpDataTypeProp fOutType;
    fxpModeRounding fRounding;
    fxpModeOverflow fOverflow;
    Integer fFactor = 1;                 ///< the net slope up to a power of two
    std::optional<Integer> fDenominator; ///< if set, factor / denominator is the whole net slope
    std::optional<Integer> fBias;        ///< in units of the output
    fxpDataTypeProp fProductType;        ///< of the input times the factor
    bool fIsSimple;                      ///< the product fits 128 bits; no division, bias or inexact slope
    NetScalingConstant fSlopeConstant, fBiasConstant;
};

/// A cast between two types, prepared once and applied to any number of values. The block's client and its settings
/// must not change in between.
class CastPlan {
public:
    /// Must be called once, before anything else. If it returns a diagnostic, the plan must not be used.
    tssvDiagnosticImpl* prepare(fxpBlockProperties* aBlock, fxpDataTypeProp const& aOutType,
                                fxpDataTypeProp const& aInType, int aRounding, int aOverflow);

    /// Returns whether the two types are the same.
    bool isCopy() const { return fRoad == Road::copy; }
    fxpDataTypeProp const& inType() const { return fInType; }

    /// Returns the diagnostic with which the client stopped the cast, or null. `aOut` and `aIn` may be the same object.
    tssvDiagnosticImpl* apply(fxpScalarOversized& aOut, fxpScalarOversized const& aIn) const;
    /// Casts a stored integer in place with the roundings of `apply`, but doesn't limit it to any range, so nothing
    /// wraps or saturates. Neither type may be floating.
    tssvDiagnosticImpl* applyUnlimited(Integer& aValue) const;
    /// The same from a fat value, whose type may be floating.
    tssvDiagnosticImpl* applyUnlimited(Integer& aOut, fxpScalarOversized const& aIn) const;

private:
    // The fast loops build their own form of the cast from these members.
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
    std::string fLostSlope;               ///< the text to report for a net slope that underflowed to 0, else empty
    std::optional<NetScalingStep> fFirst; ///< into the intermediate type, if the cast needs one
    std::optional<NetScalingStep> fLast;
};
