#pragma once

#include "fx1/fxp_util/scalar/CastPlan.h"

#include <optional>

/// A product or quotient of two types into a third, prepared once and applied to any number of values.
///
/// With binary-point types the result is exact up to one rounding. Other slopes add a cast of the result, and biases
/// add casts of the operands as well; each cast rounds.
class ProductPlan {
public:
    enum class Operation { multiply, divide };
    explicit ProductPlan(Operation aOperation) : fOperation(aOperation) {}

    /// Must be called once, before `apply`. If it returns a diagnostic, the plan must not be used.
    tssvDiagnosticImpl* prepare(fxpBlockProperties* aBlock, fxpDataTypeProp const& aOutType,
                                fxpDataTypeProp const& aFirstType, fxpDataTypeProp const& aSecondType, int aRounding,
                                int aOverflow);
    /// The result may be one of the operands.
    tssvDiagnosticImpl* apply(fxpScalarOversized& aOut, fxpScalarOversized const& aFirst,
                              fxpScalarOversized const& aSecond) const;
    /// A product with the roundings of `apply`, as a stored integer that isn't limited to the output type's range. That
    /// type may not be floating.
    tssvDiagnosticImpl* applyUnlimited(Integer& aOut, fxpScalarOversized const& aFirst,
                                       fxpScalarOversized const& aSecond) const;

private:
    enum class Road { truth, floating, product, quotient };
    tssvDiagnosticImpl* removeBiases();
    tssvDiagnosticImpl* removeSlopes();
    /// `aStore` quantizes the result, which comes in the precision of the calculation.
    template <class Store>
    auto applyFloating(fxpScalarOversized const& aFirst, fxpScalarOversized const& aSecond, Store const& aStore) const;
    tssvDiagnosticImpl* castOperands(fxpScalarOversized& aFirst, fxpScalarOversized& aSecond) const;
    tssvDiagnosticImpl* divideByZero(fxpScalarOversized& aOut, double aDividend, double aZero) const;
    tssvDiagnosticImpl* applyExact(fxpScalarOversized& aOut, fxpScalarOversized const& aFirst,
                                   fxpScalarOversized const& aSecond) const;

    Operation fOperation;
    fxpBlockProperties* fBlock = nullptr;
    Road fRoad = Road::product;
    fxpDataTypeProp fOutType = {};
    fxpDataTypeProp fFirstType = {}, fSecondType = {}, fResultType = {}; ///< of the exact step
    fxpDataTypeProp fProductType = {};                                   ///< holds every product
    std::optional<CastPlan> fFirstCast, fSecondCast, fResultCast;
    fxpDataTypeProp fCalcType = {};
    int fRounding = 0, fOverflow = 0;
    bool fHardwareFloors = false;
};

/// Replaces `aType` by a binary-point type that covers it, and prepares the cast into that type or, for a result, out
/// of it.
tssvDiagnosticImpl* prepareRadixCast(fxpBlockProperties* aBlock, fxpDataTypeProp& aType, std::optional<CastPlan>& aCast,
                                     bool aIsResult, int aRounding, int aOverflow);
/// Casts a divisor into such a type. The rounded constants of the cast can miss zero, but a divisor of zero stays zero.
tssvDiagnosticImpl* castDivisor(CastPlan const& aCast, fxpScalarOversized& aDivisor);
/// Returns the double of a divisor. That of a zero under a decimal slope or bias can miss 0, but here it is 0.
double realDivisor(fxpScalarOversized const& aDivisor, fxpDataTypeProp const& aType);
