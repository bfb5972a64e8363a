#pragma once

#include <ktvarnex/Range/FixptRangeMath.h>
#include <ktvarnex/UnifiedDatatypeRules/PortProperties.h>

namespace DatatypeRules::FullPrecisionUtilities {

/// An input of unknown complexity counts as real.
inline bool isComplex(Signal const& aInput) { return bool(aInput.IsComplex()); }

inline bool isRangeZero(FixptRange const& aRange)
{
    return bool(aRange.isSingleValueRange()) && bool(aRange.checkZeroInRange());
}

/// Returns a range with the same stored integers and another bias.
FixptRange withBias(FixptRange const& aRange, double aBias);

/// Evaluates one operation on the ranges of its inputs, whose types and operators are known. The biases of the inputs
/// are left out: the caller adds them back.
///
/// Every step rounds outwards into the operation type, which has no bias. The derived types depend on where these
/// roundings happen and on which step overflows, so the steps must not be merged or reordered.
class RangeEvaluation {
public:
    explicit RangeEvaluation(FXP::DataType const& aOperationType) : fType(aOperationType) {}

    /// Each input enters with its operator, in the order of the ports.
    FixptRange ofInputs(PortProperties const& aInputs);
    /// The sum of `aCount` elements of one input.
    FixptRange ofElementSum(Signal const& aInput, unsigned long aCount);
    /// The product of `aCount` elements of one input, or of their reciprocals.
    FixptRange ofElementProduct(Signal const& aInput, unsigned long aCount);
    /// The dimensions are known. Operators and complexity are ignored.
    FixptRange ofMatrixProduct(PortProperties const& aInputs);

    /// Whether a step overflowed or divided by zero. The evaluation stopped there, so its result is not a valid bound.
    bool hasFailed() const { return fLogger.fullRangeEventOccurred(); }
    /// Whether a sum equalled one of its two operands although neither was zero: the other may have been rounded away.
    bool hasUnderflowed() const { return fHasUnderflowed; }

private:
    FixptRange start(Signal const& aInput);
    FixptRange step(FixptRange const& aSoFar, bool aIsComplexSoFar, Signal const& aInput);
    FixptRange addOrSubtractRanges(FixptRange const& aFirst, FixptRange const& aSecond, bool aSubtracts);
    FixptRange multiplyRangeByCount(FixptRange const& aRange, unsigned long aCount);

    FXP::DataType fType;
    FixptRangeMath::FixptRangeMathLogger fLogger;
    bool fHasUnderflowed = false;
};

} // namespace DatatypeRules::FullPrecisionUtilities
