#include "fx1/fxp_algo_classifiers/AlgoClassifierImpl.h"

#include "mpr/exact/element.h"
#include "type_basic/floatingFormat.h"

#include <ktvarnex/tools/featureSwitches.h>

#include <algorithm>

namespace FXP {

using DiagnosticsT = AlgoClassifier::DiagnosticsT;

static bool classifiesMixedTypes() { return TSFEAT_OneLayerCastMixTypesClassification->value() >= 1; }

/// Two doubles or two singles are the same type whatever their other fields hold. Halves are compared field by field.
static bool sameFloat(fxpDataTypeProp const& aFirst, fxpDataTypeProp const& aSecond)
{
    return isHalf(aFirst) ? sameType(aFirst, aSecond) : aFirst.mode == aSecond.mode;
}

static bool widerFloat(fxpDataTypeProp const& aFirst, fxpDataTypeProp const& aSecond)
{
    return (isDoubleMode(aFirst) && isSingleOrHalf(aSecond)) || (isSingleMode(aFirst) && isHalf(aSecond));
}

bool AlgoClassifierImpl::holdsFloatingInputs() const
{
    return std::ranges::all_of(fPorts, [&](Port const& aPort) {
        return widerFloat(accumulator(), aPort.type) || sameFloat(accumulator(), aPort.type);
    });
}

/// Each wider format has more than twice the precision, so rounding a sum twice gives the same as rounding it once.
bool AlgoClassifierImpl::onlyWidensInternally() const
{
    return widerFloat(accumulator(), fOutType) && sameFloat(fOutType, fPorts[0].type) &&
           sameFloat(fOutType, fPorts[1].type);
}

bool AlgoClassifierImpl::accumulatorContainsIdeal()
{
    auto const& ideal = idealType();
    return ideal && contains(accumulator(), *ideal);
}

bool AlgoClassifierImpl::operatesExactly()
{
    if (!isFloating(fOperatingType)) return true;

    // Where the output saturates, rounding does no harm to a result beyond its range, nor to an input that leads there
    // whatever the other input is.
    const auto holdsUpTo = [&](std::int64_t aHighestBit, fxpDataTypeProp aType) {
        const std::int64_t excess = BitSpan::of(aType).msb - aHighestBit;
        if (fOutModes.overflow == FXP_OVERFLOW_SATURATE && excess > 0)
            aType.wordLength = int(std::max<std::int64_t>(aType.wordLength - excess, 1));
        return contains(fOperatingType, aType);
    };
    fxpDataTypeProp const &first = fPorts[0].values(), &second = fPorts[1].values();
    const std::int64_t output = BitSpan::of(fOutType).msb;
    fxpDataTypeProp result = *idealType();
    // The difference of unsigned values needs no carry, but the ideal type has a bit for it.
    if (fOperation.kind == AlgoOperationKind::minus && !isSigned(first) && !isSigned(second)) --result.wordLength;
    return holdsUpTo(std::max(BitSpan::of(second).msb, output) + 1, first) &&
           holdsUpTo(std::max(BitSpan::of(first).msb, output) + 1, second) && holdsUpTo(output, result);
}

bool AlgoClassifierImpl::isSimpleForm() const
{
    const auto repeatsOperation = [&](AlgoOperation const& aCast) {
        return sameType(aCast.type, accumulator()) && aCast.rounding == fOperation.rounding &&
               aCast.overflow == fOperation.overflow;
    };
    return fOutCasts.size() == 1 && sameType(effectiveAccumulator(), accumulator()) &&
           std::ranges::all_of(fPorts, [&](Port const& aPort) {
               return aPort.casts.empty() || (aPort.casts.size() == 1 && repeatsOperation(aPort.casts.front()));
           });
}

bool AlgoClassifierImpl::hasType(bool (*aPredicate)(fxpDataTypeProp const&)) const
{
    return std::ranges::any_of(std::array{&fPorts[0].type, &fPorts[1].type, &accumulator(), &fOutType},
                               [&](fxpDataTypeProp const* aType) { return aPredicate(*aType); });
}

bool AlgoClassifierImpl::check(DiagnosticsT& aCode, DiagnosticsT (AlgoClassifierImpl::*aTest)())
{
    if (aCode != UNKNOWN) return aCode == PASS;
    if (fCreationCode != PASS) { // the caller has reset the code to UNKNOWN
        aCode = fCreationCode;
        return false;
    }
    resetOutput();
    aCode = (this->*aTest)();
    return aCode == PASS;
}

DiagnosticsT AlgoClassifierImpl::passWithAccumulator()
{
    fOutModes = modesOfCast(idealType(), accumulator(), fOperation.rounding, fOperation.overflow);
    return PASS;
}

DiagnosticsT AlgoClassifierImpl::passWithOutputCast()
{
    AlgoOperation const& cast = fOutCasts.back();
    fOutModes = modesOfCast(idealType(), cast.type, resolveSimplest(cast, accumulator()), cast.overflow);
    return PASS;
}

// Cast after operation

bool AlgoClassifierImpl::checkCAO() { return check(fCAOFailureCode, &AlgoClassifierImpl::testCAO); }

DiagnosticsT AlgoClassifierImpl::testCAO()
{
    if (!hasType(isFloating)) return testCAOGeneral();
    if (!hasCasts()) return testCAOFloatingWithoutCasts();
    if (isSimpleForm() && (hasType(isFixedPoint) ? classifiesMixedTypes() && passesCAOMixed() : passesCAOAllFloating()))
        return PASS;
    return testCAOGeneral();
}

bool AlgoClassifierImpl::passesCAOAllFloating()
{
    if (!(sameFloat(fOutType, accumulator()) ? holdsFloatingInputs() : onlyWidensInternally())) return false;
    fOutModes = {fOperation.overflow, {fOperation.rounding}};
    return true;
}

bool AlgoClassifierImpl::passesCAOMixed()
{
    if (hasType(isHalf)) {
        setCBOFailCode(FAIL_ACCUMULATOR);
        return false;
    }
    if (hasFloatingInput() && (isFixedPoint(accumulator()) || isFixedPoint(fOutType))) return false;
    if (sameType(fOutType, accumulator()) && containsInputs(accumulator())) return passWithAccumulator() == PASS;

    // The biases of the inputs may cancel, so an accumulator that holds their sum need not hold each of them. A
    // floating-point operation casts its inputs even if the algorithm doesn't.
    const auto survivesCast = [&](Port const& aPort) {
        return (aPort.casts.empty() && isFixedPoint(accumulator())) || contains(accumulator(), aPort.values());
    };
    return accumulatorContainsIdeal() && std::ranges::all_of(fPorts, survivesCast) && passWithOutputCast() == PASS;
}

DiagnosticsT AlgoClassifierImpl::testCAOFloatingWithoutCasts()
{
    const bool isExact = isFloating(accumulator()) && (holdsFloatingInputs() || containsInputs(accumulator()));
    return isExact ? passWithAccumulator() : FAIL_OUTPUT;
}

static bool keepsSlopeAndBias(CastChain const& aChain, fxpDataTypeProp const& aSource)
{
    return std::ranges::all_of(aChain,
                               [&](AlgoOperation const& aCast) { return sameSlopeAndBias(aCast.type, aSource); });
}

/// Whether a cast into `aType` changes no value of `aRange`. Bit positions alone don't settle it when the range has a
/// slope or bias of its own, or when the type is floating point, whose precision is less than its word length.
static bool keepsValues(fxpDataTypeProp const& aType, fxpDataTypeProp const& aRange)
{
    const BitSpan values = BitSpan::of(aRange);
    if (!BitSpan::of(aType).holds(values)) return false;
    // `contains` is always false for a half and a fixed-point type, so the bits are counted here.
    if (isHalf(aType)) return isBinaryPoint(aRange) && values.msb - values.lsb < floatingFormat(aType).mantissaBits;
    return contains(aType, aRange);
}

/// The inputs must reach the operation unchanged, and what follows must act as one cast.
DiagnosticsT AlgoClassifierImpl::testCAOGeneral()
{
    for (std::size_t index = 0; index < fPorts.size(); ++index) {
        Port const& port = fPorts[index];
        if (!keepsSlopeAndBias(port.casts, port.type)) return inputCCFailCodeEnum(index);
        if (!contains(withoutBias(accumulator()), withoutBias(port.values()))) return FAIL_ACCUMULATOR;
    }
    auto const& ideal = idealType();
    if (!ideal) return FAIL_NO_IDEAL;
    if (!sameSlopeAndBias(accumulator(), *ideal) || !keepsSlopeAndBias(fOutCasts, *ideal)) return FAIL_OUTPUT;

    for (std::size_t index = 0; index < fPorts.size(); ++index)
        for (AlgoOperation const& cast : fPorts[index].casts)
            if (!keepsValues(cast.type, fPorts[index].values())) return inputCCFailCodeEnum(index);

    auto [isOneCast, modes] = analyzeOutputChain(*ideal, fOperation, fOutCasts);
    fOutModes = std::move(modes);
    if (!isOneCast) return FAIL_OUTPUT;
    return operatesExactly() ? PASS : FAIL_ACCUMULATOR;
}

// Cast before operation

bool AlgoClassifierImpl::checkCBO() { return check(fCBOFailureCode, &AlgoClassifierImpl::testCBO); }

/// Returning UNKNOWN fails the check without caching that answer.
DiagnosticsT AlgoClassifierImpl::testCBO()
{
    if (!isSimpleForm()) {
        for (std::size_t index = 0; index < fPorts.size(); ++index)
            if (!fPorts[index].casts.empty()) return inputCCFailCodeEnum(index);
        if (!fOutCasts.empty()) return FAIL_OUTPUT;
    }
    if (!hasType(isFloating)) {
        const DiagnosticsT code = testCBOFixedPoint();
        if (code == PASS) fOutModes.addEquivalentRoundings();
        return code;
    }
    if (!hasCasts()) return testCBOFloatingWithoutCasts();
    if (!hasType(isFixedPoint)) return testCBOAllFloating();
    return classifiesMixedTypes() ? testCBOMixed() : UNKNOWN;
}

DiagnosticsT AlgoClassifierImpl::testCBOFixedPoint()
{
    if (accumulator().bias != operate(fPorts[0].type.bias, fPorts[1].type.bias)) return FAIL_BIAS;
    if (fOutCasts.empty() || sameType(fOutType, accumulator())) return passWithAccumulator();
    if (fOutType.bias != accumulator().bias) return FAIL_OUTPUT;
    if (!idealType()) return FAIL_NO_IDEAL;
    return containsInputs(fOutType) && accumulatorContainsIdeal() ? passWithOutputCast() : FAIL_ACCUMULATOR;
}

DiagnosticsT AlgoClassifierImpl::testCBOFloatingWithoutCasts()
{
    fxpDataTypeProp const &first = fPorts[0].type, &second = fPorts[1].type;
    if (isFixedPoint(accumulator())) return FAIL_OUTPUT;
    if (isSingleMode(accumulator()) && (isDoubleMode(first) || isDoubleMode(second))) return FAIL_OUTPUT;
    if (isHalf(accumulator()) && !(isHalf(first) && isHalf(second))) return FAIL_ACCUMULATOR;
    return passWithAccumulator();
}

DiagnosticsT AlgoClassifierImpl::testCBOAllFloating()
{
    if (sameFloat(fOutType, accumulator()) || onlyWidensInternally()) return PASS;
    setCAOFailCode(FAIL_OUTPUT);
    return UNKNOWN;
}

DiagnosticsT AlgoClassifierImpl::testCBOMixed()
{
    if (hasType(isHalf)) return FAIL_ACCUMULATOR;
    if (sameType(fOutType, accumulator())) return passWithAccumulator();
    if (hasFloatingInput()) return isFloating(accumulator()) && isFixedPoint(fOutType) ? FAIL_OUTPUT : FAIL_ACCUMULATOR;
    return accumulatorContainsIdeal() && containsInputs(fOutType) ? passWithOutputCast() : FAIL_ACCUMULATOR;
}

} // namespace FXP
