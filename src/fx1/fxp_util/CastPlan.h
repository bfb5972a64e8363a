#pragma once

#include "client/reporting.h"
#include "export.h"
#include "fx1/fxp_util/CastMixFloatFixptRealization.h"
#include "mpr/divide.h"
#include "type_basic/fxpScalarOversized.h"
#include "type_basic/modes.h"

#include <optional>

/// One step of a cast between fixed-point types: the stored integer times the net slope, plus the net bias, fitted into
/// the output type. All that depends on the types alone is found once.
class NetScalingStep {
public:
    NetScalingStep(fxpBlockProperties* aBlock, fxpDataTypeProp const& aOutType, fxpDataTypeProp const& aInType,
                   int aRounding, int aOverflow);
    tssvDiagnosticImpl* apply(fxpBlockProperties* aBlock, fxpScalarOversized& aOut,
                              fxpScalarOversized const& aIn) const;

private:
    /// A slope or bias as the target holds it. The client hears for each element if it isn't the ideal one.
    struct Constant {
        Integer stored;
        fxpDataTypeProp type;
        double quantized;
        double ideal;
        FxpConversionLoss loss;
        FxpDiagnosticType what;

        tssvDiagnosticImpl* report(fxpBlockProperties* aBlock) const
        {
            return loss == FXP_LOSS_NONE ? nullptr : reportNetScaling(aBlock, loss, quantized, ideal, what);
        }
    };
    static Constant makeConstant(fxpBlockProperties* aBlock, double aIdeal, double aValue, fxpDataTypeProp const& aType,
                                 FxpDiagnosticType aWhat);
    mpr::Quotient divided(Integer const& aStored, fxpDataTypeProp const& aOutType) const;

    fxpDataTypeProp fInType; ///< both without slope adjustment and bias
    fxpDataTypeProp fOutType;
    fxpModeRounding fRounding;
    fxpModeOverflow fOverflow;
    std::optional<Constant> fSlope;
    fxpDataTypeProp fProductType = {}; ///< of input and slope
    bool fIsShortProduct = false;
    std::optional<Integer> fNumerator; ///< with the denominator: the whole net slope as a fraction
    Integer fDenominator;
    FxpConversionLoss fFractionLoss = FXP_LOSS_NONE;
    double fFraction = 0.0, fIdealSlope = 0.0;
    bool fDivisionFloors = false;
    std::optional<Constant> fBias;
    bool fBiasIsSubtracted = false;
};

/// How values of one type become values of another, decided once for as many as there are. The types and the block's
/// client must not change meanwhile.
class CastPlan {
public:
    /// Not null when the choice of types met an error; the plan can't be used then.
    tssvDiagnosticImpl* prepare(fxpBlockProperties* aBlock, fxpDataTypeProp const& aOutType,
                                fxpDataTypeProp const& aInType, int aRounding, int aOverflow);

    /// Whether both types are the same.
    bool isCopy() const { return fRoad == Road::copy; }

    /// Not null when the client wants the operation to stop. Both may be the same value.
    tssvDiagnosticImpl* apply(fxpScalarOversized& aOut, fxpScalarOversized const& aIn) const;

private:
    enum class Road { copy, toBoolean, floating, fixedPoint };
    template <class Calc>
    tssvDiagnosticImpl* applyFloating(fxpScalarOversized& aOut, fxpScalarOversized const& aIn) const;

    fxpBlockProperties* fBlock = nullptr;
    fxpDataTypeProp fOutType = {};
    fxpDataTypeProp fInType = {};
    int fRounding = 0;
    int fOverflow = 0;
    Road fRoad = Road::copy;
    std::optional<CastMixFloatFixptRealization> fFloating;
    std::optional<NetScalingStep> fFirst; ///< only when there are two
    std::optional<NetScalingStep> fLast;
};

/// The cast of a single value. Casts between fixed-point types of different biases may take two steps.
KTVARNEX_API tssvDiagnosticImpl* fhpFsoConvertFat2Fat(fxpBlockProperties* aBlock, fxpScalarOversized* aOut,
                                                      fxpDataTypeProp const* aOutType, fxpScalarOversized const& aIn,
                                                      fxpDataTypeProp const* aInType, int aRounding, int aOverflow);
/// One step between fixed-point types.
KTVARNEX_API tssvDiagnosticImpl* fhpFsoConvertFat2FatNetScaling(fxpBlockProperties* aBlock, fxpScalarOversized* aOut,
                                                                fxpDataTypeProp const* aOutType,
                                                                fxpScalarOversized const& aIn,
                                                                fxpDataTypeProp const* aInType, int aRounding,
                                                                int aOverflow);
/// From a buffer, with the result logged.
KTVARNEX_API tssvDiagnosticImpl* fhpConvertThinAndLog(fxpBlockProperties* aBlock, fxpScalarOversized* aOut,
                                                      fxpDataTypeProp const* aOutType, void const* aIn,
                                                      fxpDataTypeProp const* aInType,
                                                      fxpOperationChoices const* aChoices);
