#include <ktvarnex/Range/FixptRangeMath.h>

#include "fx1/fxp_data/arithmeticContext.h"
#include "mpr/exact/element.h"
#include "ownNames.h"
#include "type_basic/floatingFormat.h"

#include <ktplatform/exception.h>
#include <ktvarnex/Range/FixptRangeUtilities.h>
#include <ktvarnex/dataTypeUtil/deploymentSize.h>

#include <algorithm>
#include <cmath>
#include <limits>
#include <optional>
#include <vector>

using FixptRangeUtilities::getFullRangeFromType;
using FXP::DataType;
using FXP::DataValue;
using FXP::MathControl;
using FXP::MathLogger;
using FXP::MathMode;

namespace FixptRangeMath {

FixptRangeMathLogger::~FixptRangeMathLogger() = default;

namespace {

struct ComplexVal {
    DataValue re, im;
    bool isFinite() const { return re.isFinite() && im.isFinite(); }
};

using Values = std::vector<DataValue>;
using ComplexValues = std::vector<ComplexVal>;

void checkRange(FixptRange const& aInputRange)
{
    if (aInputRange.getMin().isNaN()) fl_diag_terminate("!aInputRange.getMin().isNaN()", __FILE__, __LINE__, __func__);
    if (aInputRange.getMax().isNaN()) fl_diag_terminate("!aInputRange.getMax().isNaN()", __FILE__, __LINE__, __func__);
}

Values endsOf(FixptRange const& aRange)
{
    checkRange(aRange);
    return {aRange.getMin(), aRange.getMax()};
}

/// Accumulates the smallest interval that contains the given values. It ignores NaNs.
class Hull {
public:
    void include(DataValue const& aValue)
    {
        if (aValue.isNaN()) return;
        if (!fMin || aValue.isLessThan(*fMin, nullptr)) fMin = aValue;
        if (!fMax || aValue.isGreaterThanOrEqual(*fMax, nullptr)) fMax = aValue;
    }
    void include(ComplexVal const& aValue)
    {
        include(aValue.re);
        include(aValue.im);
    }
    void include(FixptRange const& aRange)
    {
        include(aRange.getMin());
        include(aRange.getMax());
    }
    FixptRange range() const
    {
        constexpr double kInfinity = std::numeric_limits<double>::infinity();
        return fMin && fMax ? FixptRange(*fMin, *fMax) : FixptRange(-kInfinity, kInfinity, DataType::doubleT());
    }

private:
    std::optional<DataValue> fMin, fMax;
};

/// An operation on values, together with the operands at which it takes its extremes. It is applied to every pair of a
/// value from the first list and one from the second; operands and result may be real or complex. `once` and `outwards`
/// implement the two calling forms of all arithmetic on ranges.
template <class First, class Second = First, class Result = Second> struct Evaluation {
    Result (*operation)(DataType const&, First const&, Second const&, MathControl&);
    std::vector<First> firsts;
    std::vector<Second> seconds;

    /// Evaluates once, as the client's target would, or in full precision if the client is null.
    FixptRange once(DataType const& aType, fxpClientProp const* aClient, MathMode const& aMode,
                    MathLogger& aLogger = MathControl::defaultMathLogger) const
    {
        FixptRangeMathLogger events;
        MathControl control(aClient, aMode, &events);
        Hull results;
        for (First const& first : firsts)
            for (Second const& second : seconds) results.include(operation(aType, first, second, control));

        if (events.overflowOccurred()) aLogger.logOverflow();
        if (events.saturationOccurred()) aLogger.logSaturation();
        if (events.divideByZeroOccurred()) aLogger.logDivideByZero();
        if (events.fullRangeEventOccurred()) return getFullRangeFromType(aType);

        // Only zero becomes false, and it can lie between two results that become true.
        if (isBoolean(aType.getFxpDataTypeProp()) && bool(once(DataType::doubleT(), aClient, aMode).checkZeroInRange()))
            results.include(DataValue::fromDouble(aType, 0.0, FXP::kNearest));

        // A floating result overflows into an infinity without any event.
        const FixptRange range = results.range();
        if (!range.minMaxIsFinite() && std::ranges::all_of(firsts, &First::isFinite) &&
            std::ranges::all_of(seconds, &Second::isFinite))
            aLogger.logSaturation();
        return range;
    }

    /// Evaluates once rounding down and once rounding up, and returns a range that contains both results.
    FixptRange outwards(DataType const& aType, MathLogger& aLogger) const
    {
        Hull passes;
        for (const int rounding : {FXP_ROUND_FLOOR, FXP_ROUND_CEIL})
            passes.include(once(aType, nullptr, {rounding, FXP_OVERFLOW_SATURATE}, aLogger));
        return passes.range();
    }
};

using RealEvaluation = Evaluation<DataValue>;
using BinaryMember = DataValue (DataValue::*)(DataType const&, DataValue const&, MathControl&) const;
using UnaryFunction = DataValue (*)(DataType const&, DataValue const&, MathControl&);

template <BinaryMember Operation> RealEvaluation binary(FixptRange const& aFirst, Values aSeconds)
{
    return {[](DataType const& aType, DataValue const& aLeft, DataValue const& aRight, MathControl& aControl) {
                return (aLeft.*Operation)(aType, aRight, aControl);
            },
            endsOf(aFirst), std::move(aSeconds)};
}

/// A unary operation is a binary one that ignores its one second operand.
template <UnaryFunction Operation> RealEvaluation unary(FixptRange const& aRange)
{
    return {[](DataType const& aType, DataValue const& aValue, DataValue const&, MathControl& aControl) {
                return Operation(aType, aValue, aControl);
            },
            endsOf(aRange), Values(1)};
}

DataValue converted(DataType const& aType, DataValue const& aValue, MathControl& aControl)
{
    return aValue.convert(aType, aControl);
}

DataValue negatedOnTarget(DataType const& aType, DataValue const& aValue, MathControl& aControl)
{
    return aValue.uminus(aType, aControl);
}

/// A saturating negation in an unsigned type gives 0 without an event, which would be a false bound. The lowest value
/// of a signed type saturates, even if the output type holds the result. Both are converted to a longer signed type
/// first.
DataValue negated(DataType const& aType, DataValue const& aValue, MathControl& aControl)
{
    fxpDataTypeProp type = aValue.getDataType().getFxpDataTypeProp();
    if (!isFixedPoint(type) || (isSigned(type) && !aValue.isEqual(DataValue::finiteMin(type), nullptr)))
        return aValue.uminus(aType, aControl);
    type.isSigned = 1;
    type.wordLength = std::min(type.wordLength + 1, FXP_MAX_BITS);
    return aValue.convert(type, aControl).uminus(aType, aControl);
}

fxpClientProp const* required(fxpClientProp const* aClientProp)
{
    if (aClientProp == nullptr) fl_diag_terminate("aClientProp != nullptr", __FILE__, __LINE__, __func__);
    return aClientProp;
}

bool isOnlyZero(FixptRange const& aRange) { return aRange.getMin().isZero(nullptr) && aRange.getMax().isZero(nullptr); }

DataValue smallestPositiveValue(DataType const& aType)
{
    if (!aType.isTrueFloat()) return DataValue::getEpsFromType(aType);
    const double smallest = std::ldexp(1.0, floatingFormat(aType.getFxpDataTypeProp()).smallestExponent);
    return DataValue::fromDouble(aType, smallest, FXP::kNearest);
}

/// The denominators that bound a quotient: the ends and the neighbours of zero. The range is not [0, 0].
Values getNonZeroDenominatorRangeValues(FixptRange const& aDenRange)
{
    Values values = endsOf(aDenRange);
    DataType const& type = aDenRange.getType();
    if (type.bias() != 0.0) fl_diag_terminate("aDenRange.getType().bias() == 0", __FILE__, __LINE__, __func__);

    const DataValue eps = smallestPositiveValue(type);
    if (aDenRange.isValueWithinRange(eps)) values.push_back(eps);
    if (eps.isSigned()) {
        auto control = MathControl::createFullPrecisionNearSatMathControl();
        const DataValue minusEps = eps.uminus(type, control);
        if (aDenRange.isValueWithinRange(minusEps)) values.push_back(minusEps);
    }
    // An end may be zero, and so is the eps of a signed type of one bit.
    std::erase_if(values, [](DataValue const& aValue) { return aValue.isZero(nullptr); });
    return values;
}

RealEvaluation quotients(FixptRange const& aNumerator, FixptRange const& aDenominator)
{
    return binary<&DataValue::divideBy>(aNumerator, getNonZeroDenominatorRangeValues(aDenominator));
}

/// All complex values whose parts are zero or one of the given values.
ComplexValues getComplexCandidates(Values aParts)
{
    if (std::ranges::none_of(aParts, [](DataValue const& aPart) { return aPart.isZero(nullptr); }))
        aParts.push_back(DataValue::fromDouble(aParts.front().getDataType(), 0.0, FXP::kNearest));
    ComplexValues candidates;
    for (DataValue const& re : aParts)
        for (DataValue const& im : aParts) candidates.push_back({re, im});
    return candidates;
}

/// Returns the smallest range that contains the given one and zero.
FixptRange withZero(FixptRange const& aRange)
{
    checkRange(aRange);
    Hull values;
    values.include(aRange);
    values.include(DataValue::fromDouble(aRange.getType(), 0.0, FXP::kNearest));
    return values.range();
}

/// Arithmetic in which every result is rounded and saturated into one type.
struct Steps {
    DataType const& type;
    MathControl& control;

    DataValue plus(DataValue const& a, DataValue const& b) const { return a.add(type, b, control); }
    DataValue minus(DataValue const& a, DataValue const& b) const { return a.minus(type, b, control); }
    DataValue times(DataValue const& a, DataValue const& b) const { return a.multiplyBy(type, b, control); }
    DataValue over(DataValue const& a, DataValue const& b) const { return a.divideBy(type, b, control); }

    /// Returns the squared magnitude. For zero it returns 1, so that a zero divisor contributes only the quotient 0.
    DataValue divisor(ComplexVal const& b) const
    {
        if (b.re.isZero(nullptr) && b.im.isZero(nullptr)) return DataValue::fromDouble(type, 1.0, FXP::kNearest);
        return plus(times(b.re, b.re), times(b.im, b.im));
    }
};

ComplexVal complexDivideValues(DataType const& aType, ComplexVal const& a, ComplexVal const& b, MathControl& aControl)
{
    const Steps in{aType, aControl};
    const DataValue divisor = in.divisor(b);
    return {in.over(in.plus(in.times(a.re, b.re), in.times(a.im, b.im)), divisor),
            in.over(in.minus(in.times(a.im, b.re), in.times(a.re, b.im)), divisor)};
}

ComplexVal realDivideComplexValues(DataType const& aType, DataValue const& a, ComplexVal const& b,
                                   MathControl& aControl)
{
    const Steps in{aType, aControl};
    const DataValue divisor = in.divisor(b);
    return {in.over(in.times(a, b.re), divisor), in.over(negated(aType, in.times(a, b.im), aControl), divisor)};
}

FixptRange booleanRange(bool aIsAlwaysTrue, bool aCanBeTrue)
{
    const DataType type = DataType::booleanT();
    return {DataValue::fromCompact(type, &aIsAlwaysTrue), DataValue::fromCompact(type, &aCanBeTrue)};
}

/// What a comparison answers for each order of its operands.
struct Comparison {
    bool whenLess, whenEqual, whenGreater;
};

FixptRange compare(Comparison aComparison, FixptRange const& aFirst, FixptRange const& aSecond,
                   fxpClientProp const* aClientProp, MathMode const& aMode)
{
    if (aClientProp == nullptr) fl_diag_terminate("aClientProp", __FILE__, __LINE__, __func__);
    checkRange(aFirst);
    checkRange(aSecond);
    MathControl control(aClientProp, aMode, nullptr);
    const auto decided = [](bool aAnswer) { return booleanRange(aAnswer, aAnswer); };
    if (aFirst.getMax().isLessThan(aSecond.getMin(), control)) return decided(aComparison.whenLess);
    if (aSecond.getMax().isLessThan(aFirst.getMin(), control)) return decided(aComparison.whenGreater);
    if (aFirst.isSingleValueRange() && aSecond.isSingleValueRange()) return decided(aComparison.whenEqual);
    return booleanRange(false, true);
}

/// Casts a range to boolean, which neither rounds nor overflows.
FixptRange inBoolean(FixptRange aRange)
{
    checkRange(aRange);
    aRange.convert(DataType::booleanT());
    return aRange;
}

/// Tells whether a range, as the operand of a logical operation, is always true and whether it can be true.
struct Truth {
    explicit Truth(FixptRange const& aRange)
    {
        const FixptRange truth = inBoolean(aRange);
        always = !truth.getMin().isZero(nullptr);
        possibly = !truth.getMax().isZero(nullptr);
    }
    bool always, possibly;
};

DataValue RescaleDataValueWithWordLengthChange(DataValue const& aValue, DataType const& aType)
{
    const DataValue integer = aValue.rescale(withoutScaling(aValue.getDataType().getFxpDataTypeProp()));
    const DataType integerType = withoutScaling(aType.getFxpDataTypeProp());
    if (!integer.fitsIn(integerType, nullptr))
        fl_diag_terminate("trivialDataVal.fitsIn(tDesTrivial)", __FILE__, __LINE__, __func__);
    return integer.convert(integerType, FXP::kNearest).rescale(aType);
}

} // namespace

FixptRange rescale(FixptRange const& aRange, DataType const& aType)
{
    checkRange(aRange);
    if (aRange.getType().equals(aType)) return aRange;
    if (aRange.getType().wordLength() != aType.wordLength())
        return {RescaleDataValueWithWordLengthChange(aRange.getMin(), aType),
                RescaleDataValueWithWordLengthChange(aRange.getMax(), aType)};
    FixptRange range = aRange;
    range.rescale(aType);
    return range;
}

FixptRange isLessThan(FixptRange const& aFirst, FixptRange const& aSecond, fxpClientProp* aClientProp,
                      MathMode const& aMode)
{
    return compare({true, false, false}, aFirst, aSecond, aClientProp, aMode);
}
FixptRange isLessThanOrEqual(FixptRange const& aFirst, FixptRange const& aSecond, fxpClientProp* aClientProp,
                             MathMode const& aMode)
{
    return compare({true, true, false}, aFirst, aSecond, aClientProp, aMode);
}
FixptRange isGreaterThan(FixptRange const& aFirst, FixptRange const& aSecond, fxpClientProp* aClientProp,
                         MathMode const& aMode)
{
    return compare({false, false, true}, aFirst, aSecond, aClientProp, aMode);
}
FixptRange isGreaterThanOrEqual(FixptRange const& aFirst, FixptRange const& aSecond, fxpClientProp* aClientProp,
                                MathMode const& aMode)
{
    return compare({false, true, true}, aFirst, aSecond, aClientProp, aMode);
}
FixptRange isEqual(FixptRange const& aFirst, FixptRange const& aSecond, fxpClientProp* aClientProp,
                   MathMode const& aMode)
{
    return compare({false, true, false}, aFirst, aSecond, aClientProp, aMode);
}
FixptRange isNotEqual(FixptRange const& aFirst, FixptRange const& aSecond, fxpClientProp* aClientProp,
                      MathMode const& aMode)
{
    return compare({true, false, true}, aFirst, aSecond, aClientProp, aMode);
}

FixptRange logicalAnd(FixptRange const& aFirst, FixptRange const& aSecond)
{
    const Truth first(aFirst), second(aSecond);
    return booleanRange(first.always && second.always, first.possibly && second.possibly);
}

FixptRange logicalOr(FixptRange const& aFirst, FixptRange const& aSecond)
{
    const Truth first(aFirst), second(aSecond);
    return booleanRange(first.always || second.always, first.possibly || second.possibly);
}

FixptRange logicalNot(FixptRange const& aRange, fxpClientProp* aClientProp, MathMode const& aMode)
{
    if (aClientProp == nullptr) fl_diag_terminate("aClientProp", __FILE__, __LINE__, __func__);
    const Truth truth(aRange);
    if (!aRange.isSingleValueRange()) return booleanRange(false, !truth.always);
    MathControl control(aClientProp, aMode, nullptr);
    const DataValue answer = aRange.getMin().fixptLogicalNot(control);
    return {answer, answer};
}

FixptRange cast(FixptRange const& aRange, DataType const& aType, fxpClientProp* aClientProp, MathMode const& aMode)
{
    if (isBoolean(aType.getFxpDataTypeProp())) return inBoolean(aRange);
    return unary<converted>(aRange).once(aType, aClientProp, aMode);
}
FixptRange cast(FixptRange const& aRange, DataType const& aType, MathMode const& aMode)
{
    return cast(aRange, aType, nullptr, aMode);
}
FixptRange cast(FixptRange const& aRange, DataType const& aType, MathLogger& aLogger)
{
    if (isBoolean(aType.getFxpDataTypeProp())) return inBoolean(aRange);
    return unary<converted>(aRange).outwards(aType, aLogger);
}

FixptRange uminus(FixptRange const& aRange, DataType const& aType, fxpClientProp* aClientProp, MathMode const& aMode)
{
    return unary<negatedOnTarget>(aRange).once(aType, aClientProp, aMode);
}
FixptRange uminus(FixptRange const& aRange, DataType const& aType, MathLogger& aLogger)
{
    return unary<negated>(aRange).outwards(aType, aLogger);
}

FixptRange add(FixptRange const& aFirst, FixptRange const& aSecond, DataType const& aType, fxpClientProp* aClientProp,
               MathMode const& aMode)
{
    return binary<&DataValue::add>(aFirst, endsOf(aSecond)).once(aType, required(aClientProp), aMode);
}
FixptRange add(FixptRange const& aFirst, FixptRange const& aSecond, DataType const& aType, MathLogger& aLogger)
{
    return binary<&DataValue::add>(aFirst, endsOf(aSecond)).outwards(aType, aLogger);
}

FixptRange minus(FixptRange const& aFirst, FixptRange const& aSecond, DataType const& aType, fxpClientProp* aClientProp,
                 MathMode const& aMode)
{
    return binary<&DataValue::minus>(aFirst, endsOf(aSecond)).once(aType, required(aClientProp), aMode);
}
FixptRange minus(FixptRange const& aFirst, FixptRange const& aSecond, DataType const& aType, MathLogger& aLogger)
{
    // A fixed-point difference rounds both operands to the slope of its type, and in the same direction. Its bounds
    // need opposite directions, so the second operand is rounded outwards first.
    fxpDataTypeProp const &first = aFirst.getType().getFxpDataTypeProp(),
                          &second = aSecond.getType().getFxpDataTypeProp();
    fxpDataTypeProp rounded = aType.getFxpDataTypeProp();
    fhp_DtChangeBooleanToUint8(&rounded);
    const bool hasBias = first.bias != 0.0 || second.bias != 0.0 || rounded.bias != 0.0;
    rounded.bias = second.bias;
    if (hasBias && isFixedPoint(rounded) && isFixedPoint(second)) {
        // With a bias, only the difference is limited to its type, so the second operand needs room for all its values.
        constexpr int kSpareBits = 3; // for a sign, a carry and another slope adjustment
        const std::int64_t length = magnitudeTop(second) - rounded.fixedExponent + kSpareBits;
        rounded.isSigned = 1;
        rounded.wordLength = int(std::clamp<std::int64_t>(length, 2, FXP_MAX_BITS));
    }
    const bool isKept =
        aSecond.getType().equals(rounded) || isFloating(rounded) || isFloating(first) || isFloating(second);
    const FixptRange subtrahend = isKept ? aSecond : cast(aSecond, rounded, aLogger);
    return binary<&DataValue::minus>(aFirst, endsOf(subtrahend)).outwards(aType, aLogger);
}

FixptRange multiply(FixptRange const& aFirst, FixptRange const& aSecond, DataType const& aType,
                    fxpClientProp* aClientProp, MathMode const& aMode)
{
    return binary<&DataValue::multiplyBy>(aFirst, endsOf(aSecond)).once(aType, required(aClientProp), aMode);
}
FixptRange multiply(FixptRange const& aFirst, FixptRange const& aSecond, DataType const& aType, MathLogger& aLogger)
{
    return binary<&DataValue::multiplyBy>(aFirst, endsOf(aSecond)).outwards(aType, aLogger);
}

FixptRange divide(FixptRange const& aNumerator, FixptRange const& aDenominator, DataType const& aType,
                  fxpClientProp* aClientProp, MathMode const& aMode)
{
    if (aDenominator.checkZeroInRange()) return getFullRangeFromType(aType);
    return quotients(aNumerator, aDenominator).once(aType, required(aClientProp), aMode);
}

FixptRange divide(FixptRange const& aNumerator, FixptRange const& aDenominator, DataType const& aType,
                  MathLogger& aLogger)
{
    if (aDenominator.checkZeroInRange()) {
        aLogger.logDivideByZero();
        return getFullRangeFromType(aType);
    }
    return quotients(aNumerator, aDenominator).outwards(aType, aLogger);
}

FixptRange divide_IgnoreDivByZero(FixptRange const& aNumerator, FixptRange const& aDenominator, DataType const& aType,
                                  MathLogger& aLogger)
{
    if (isOnlyZero(aDenominator)) return divide(aNumerator, aDenominator, aType, aLogger);
    return quotients(aNumerator, aDenominator).outwards(aType, aLogger);
}

FixptRange complexMultiply(FixptRange const& aFirst, FixptRange const& aSecond, DataType const& aType,
                           MathLogger& aLogger)
{
    // Each part of the result is the sum or the difference of two independent real products.
    const FixptRange products = multiply(withZero(aFirst), withZero(aSecond), aType, aLogger);
    FixptRange difference = minus(products, products, aType, aLogger);
    // If all products are the same infinity, no difference is a number, and `minus` returns a range of doubles.
    difference.convert(aType);
    Hull parts;
    parts.include(difference);
    parts.include(add(products, products, aType, aLogger));
    return parts.range();
}

FixptRange complexDivide_IgnoreDivByZero(FixptRange const& aNumerator, FixptRange const& aDenominator,
                                         DataType const& aType, MathLogger& aLogger)
{
    if (isOnlyZero(aDenominator)) return divide(aNumerator, aDenominator, aType, aLogger);
    const Evaluation<ComplexVal> evaluation{complexDivideValues, getComplexCandidates(endsOf(aNumerator)),
                                            getComplexCandidates(getNonZeroDenominatorRangeValues(aDenominator))};
    return evaluation.outwards(aType, aLogger);
}

FixptRange realDivideComplex_IgnoreDivByZero(FixptRange const& aNumerator, FixptRange const& aDenominator,
                                             DataType const& aType, MathLogger& aLogger)
{
    if (isOnlyZero(aDenominator)) return divide(aNumerator, aDenominator, aType, aLogger);
    const Evaluation<DataValue, ComplexVal> evaluation{
        realDivideComplexValues, endsOf(aNumerator),
        getComplexCandidates(getNonZeroDenominatorRangeValues(aDenominator))};
    return evaluation.outwards(aType, aLogger);
}

} // namespace FixptRangeMath
