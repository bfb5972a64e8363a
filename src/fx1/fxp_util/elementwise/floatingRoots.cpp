/*
 * Computes square roots, signed roots and reciprocal roots in float or double arithmetic. The
 * element road, floatingRootOf, takes a fat value to a double, reports what a reciprocal can't
 * take, and quantizes and logs the root. The plain loop in writeFloatingRoots does the same for up
 * to kLanes elements, and ends before a value that needs a report. Both call takeRoots, so that
 * they get the same bits, and walkElements chooses between them.
 */
#include "fx1/fxp_util/elementwise/plainLoops.h"
#include "fx1/fxp_util/elementwise/rootCall.h"
#include "fx1/fxp_util/loops/lanes.h"
#include "util/diagnosticResults.h"

#include <ktvarnex/fx1/fxp_util/scalar/realWorldValues.h>
#include <ktvarnex/type_basic/dataTypeFunctions.h>

#include <algorithm>
#include <bit>
#include <cmath>
#include <limits>

namespace {

template <class Calc> constexpr Calc kNaN = std::numeric_limits<Calc>::quiet_NaN();

/// The root of -0 is +0.
template <class Calc> Calc squareRoot(Calc aValue)
{
    // IEEE arithmetic gives -0 for the root of -0, and the reciprocal would then be minus
    // infinity. The absolute value prevents both. A NaN passes through, as it isn't below 0.
    const Calc root = std::sqrt(std::fabs(aValue));
    return aValue < 0 ? kNaN<Calc> : root;
}

// The root of the magnitude gets the sign of the value: -4 gives -2, and -0 stays -0.
template <class Calc> Calc signedRoot(Calc aValue) { return std::copysign(std::sqrt(std::fabs(aValue)), aValue); }

/// Generated code evaluates these expressions in the same order, and must get the same bits.
template <class Calc> Calc iteratedReciprocalRoot(Calc aValue, unsigned int aIterations)
{
    // Zero, negative values, infinity and NaN can't go through the split into mantissa and
    // exponent. The direct formula gives infinity for 0, NaN for a negative value and 0 for
    // infinity.
    if (!(aValue > 0) || std::isinf(aValue)) return 1 / squareRoot(aValue);
    int exponent = 0;
    Calc mantissa = std::frexp(aValue, &exponent);
    // The exponent must be even, so that halving it is exact. For 4, frexp gives 0.5 * 2^3, which
    // becomes 0.25 * 2^4. The root for 0.25 approaches 2, and scaling it by 2^-2 gives 0.5.
    if (exponent % 2 != 0) {
        mantissa /= 2;
        ++exponent;
    }
    Calc root = (mantissa * Calc(kGuessQuadratic) - Calc(kGuessLinear)) * mantissa + Calc(kGuessConstant);
    // A Newton step for the reciprocal root: at the exact root the factor is 1. For mantissa 0.25
    // a guess of 1.9 becomes 1.992625, close to 2. Without iterations the quadratic guess is the
    // result.
    for (unsigned int step = 0; step < aIterations; ++step) root *= (3 - (mantissa * root) * root) * Calc(0.5);
    return std::ldexp(root, -exponent / 2);
}

using Double = Unaligned<double>;

template <class Calc> void takeRootsIn(Double* aRoots, Double const* aValues, std::size_t aCount, FloatingRoot aRoot)
{
    // The kind is chosen outside the loop, so each loop has one fixed formula. An element is read
    // before its own place is written, which lets roots and values share memory.
    const auto apply = [=](auto const& aFunction) {
        for (std::size_t index = 0; index < aCount; ++index)
            aRoots[index].value = aFunction(Calc(aValues[index].value));
    };
    switch (aRoot.kind) {
    case FloatingRoot::plain: return apply([](Calc aValue) { return squareRoot(aValue); });
    case FloatingRoot::withSign: return apply([](Calc aValue) { return signedRoot(aValue); });
    case FloatingRoot::reciprocal: return apply([](Calc aValue) { return 1 / squareRoot(aValue); });
    case FloatingRoot::iteratedReciprocal: break;
    }
    apply([=](Calc aValue) { return iteratedReciprocalRoot(aValue, aRoot.iterations); });
}

/// The roots may replace the values.
KTVARNEX_FOR_EACH_CPU void takeRoots(Double* aRoots, Double const* aValues, std::size_t aCount, FloatingRoot aRoot,
                                     bool aIsSingle)
{
    aIsSingle ? takeRootsIn<float>(aRoots, aValues, aCount, aRoot)
              : takeRootsIn<double>(aRoots, aValues, aCount, aRoot);
}

/// Whether multiplying by the slope, or dividing a root by it, is exact in doubles.
bool hasModerateScaling(fxpDataTypeProp const& aType)
{
    // The root or reciprocal root of a finite nonzero double lies between 2^-537 and 2^537.
    // Dividing it by a slope within 2^-400 and 2^400 stays within 2^-937 and 2^937, where doubles
    // are normal and a power of two only moves the exponent.
    constexpr int kLargestExponent = 400;
    return isBinaryPoint(aType) && aType.fixedExponent >= -kLargestExponent && aType.fixedExponent <= kLargestExponent;
}

/// A run of the intermediate type as doubles: where it lies, or converted into the lanes.
Double const* realWorldValues(Lane* aLanes, char const* aRun, std::size_t aCount, fxpDataTypeProp const& aType)
{
    if (isDoubleMode(aType)) return reinterpret_cast<Double const*>(aRun);
    loadLanes(aLanes, {aRun, &aType, fxpDataTypeProp_GetSize(&aType)}, 0, aCount);
    if (isFixedPoint(aType))
        computeAll(aCount, [=, slope = totalSlope(aType)](std::size_t aLane) {
            // The lane holds a stored integer before and the bits of a double after: 12 with a
            // slope of 2^-2 becomes 3.0.
            aLanes[aLane] = std::bit_cast<Lane>(double(aLanes[aLane]) * slope);
        });
    return reinterpret_cast<Double const*>(aLanes);
}

} // namespace

fxpScalarOversized RootCall::quantized(double aValue, fxpDataTypeProp const& aType,
                                       fxpOperationChoices const& aChoices) const
{
    fxpScalarOversized value = {};
    discard(fhpConvertRwvDbl2Fat(block, &value, &aType, aValue, int(aChoices.rounding), int(aChoices.overflow)));
    return value;
}

fxpScalarOversized floatingRootOf(RootCall const& aCall, FloatingRoot aRoot, fxpScalarOversized const& aValue)
{
    const double value = fhpConvertFat2RwvDbl(&aValue, &aCall.intermediateType);
    // This condition must match isReported in rootRun, or reports would depend on the road. A NaN
    // fails the comparison and isn't reported, and -0 counts as a division by zero. The root is
    // computed after a report too.
    if (aRoot.isReciprocal() && value <= 0.0)
        discard(value == 0.0 ? FixPt_ReportDivisionByZero(aCall.block)
                             : FixPt_ReportDiagnosticWarning(aCall.block, {kUtilComponent, "fxpSqrt_negativeinput"}));
    Double exact = {value};
    takeRoots(&exact, &exact, 1, aRoot, isSingleMode(aCall.intermediateType));
    fxpScalarOversized root = aCall.quantized(exact.value, aCall.outType);
    fxpLogUpdateMinMax(aCall.block, &root, &aCall.outType);
    return root;
}

tssvDiagnosticImpl* writeFloatingRoots(RootCall const& aCall, FloatingRoot aRoot)
{
    fxpDataTypeProp const &type = aCall.intermediateType, &outType = aCall.outType;
    const bool isComplex = aCall.outArray.isComplex != 0;
    Operand in(aCall.block, aCall.in, aCall.inArray, type, aCall.choices);
    LoggedSteps step(aCall.block, outType);

    const auto rootElement = [&](std::uint64_t aIndex) {
        // A repeated input is read with the first element, and later elements use the value that
        // in.real still holds.
        if (in.has(aIndex) && !step(in.readReal(aIndex))) return false;
        fxpScalarOversizedComplex_tag root = {floatingRootOf(aCall, aRoot, in.real), {}};
        // The zero is quantized like any other value, because in a type with a bias the real value
        // 0 isn't stored as 0.
        if (isComplex) root.fImag = aCall.quantized(0.0, outType);
        writeElement(aCall.outAt(aIndex), aCall.outArray, root);
        return true;
    };

    PlainRuns quantizer; // false for a floating output
    const auto rootRun = [&](std::uint64_t aStart, std::size_t aCount) {
        alignas(64) Lanes lanes;
        aCount = std::min(aCount, kLanes);
        Double const* const values = realWorldValues(lanes, in.run(), aCount, type);
        // With the values 4, 9, 0, 1 the run ends after two elements, and the 0 goes to the
        // element road. If the first value is reported the count is 0, which makes walkElements
        // take the element road at once.
        if (aRoot.isReciprocal()) {
            const auto isReported = [](Double const& aValue) { return aValue.value <= 0.0; };
            aCount = std::size_t(std::find_if(values, values + aCount, isReported) - values);
        }
        char* const out = aCall.outAt(aStart);
        // Roots that still have to be converted go to the lanes, where they may overwrite the
        // values. If the values lie in the caller's input, that input isn't touched.
        char* const roots = isDoubleMode(outType) ? out : reinterpret_cast<char*>(lanes);
        takeRoots(reinterpret_cast<Double*>(roots), values, aCount, aRoot, isSingleMode(type));
        // The conversion may end early, so the log has to use the reduced count.
        if (quantizer) aCount = quantizer.convertLeading(roots, out, aCount);
        if (isSingleMode(outType)) storeLanes({out, &outType, sizeof(float)}, 0, aCount, lanes);
        return logRun(aCall.block, out, aCall.outArray, aCount);
    };
    const auto prepareQuantizer = [&] {
        if (isPlainInteger(outType) && hasModerateScaling(outType))
            quantizer = CastRoads(aCall.block, outType, kDoubleType, aCall.choices).runs();
        return bool(quantizer);
    };
    // The order matters: runs are prepared for types that fit, and the quantizer is made last and
    // not for a floating output. There it stays empty, and rootRun skips the conversion.
    const bool suitsPlainLoop =
        !isComplex && (fitsFloatingLanes(type) || (fitsLanes(type) && hasModerateScaling(type))) &&
        in.prepareRuns({aCall.out, aCall.outArray}) && (fitsFloatingLanes(outType) || prepareQuantizer());
    walkElements(aCall.block, aCall.outArray.numElements, {&in}, suitsPlainLoop, rootRun, rootElement);
    return step.diagnostic();
}
