/*
 * Prepares a recorded addition or subtraction for the equivalence checks and can print the result.
 * The constructor rejects unsupported types, rewrites the cast chains, settles the input ranges
 * and then adjusts the accumulator and output casts, in that order, since each stage relies on the
 * one before. The ideal type, derived from the ranges, is computed on first request and cached. A
 * failure in the first two stages ends the preparation and is kept as a fail code.
 */
#include "fx1/fxp_algo_classifiers/AlgoClassifierImpl.h"

#include <ktplatform/text.h>
#include <ktplatform/typeTable.h>
#include <ktvarnex/tools/featureSwitches.h>

#include <algorithm>

namespace FXP {

AlgoClassifier::~AlgoClassifier() = default;

// The search for unsupported types runs inside the initializer list and reads the operation, ports
// and output casts, so these members must stay declared before the creation code.
AlgoClassifierImpl::AlgoClassifierImpl(AlgoOperation const& aOperation, AlgoClassifierBuilderImpl const& aRecord)
    : fOperation(aOperation), fPorts(aRecord.ports), fOutCasts(aRecord.outCasts), fCreationCode(findUnsupportedType()),
      fOperatingType(aOperation.type), fOutType(aOperation.type)
{
    if (fCreationCode == PASS) {
        fCreationCode = normalizeChains();
        if (fCreationCode == PASS) {
            for (Port& port : fPorts)
                if (!port.range || !contains(port.type, *port.range)) port.range = port.type;
            // Saved now because the next two steps can change the type of the operation.
            fOperatingType = effectiveAccumulator();
            // This must precede the implied cast. Otherwise an appended cast to fixed point could
            // be taken for an output cast of the caller and trigger the narrowing.
            narrowFloatingAccumulator();
            addImpliedFinalCast();
        }
        resetOutput();
    }
    if (fCreationCode != PASS) setFailCode(fCreationCode);
}

/// Scaled doubles are refused here, so in the rest of the classifier `isFloating` means double, single or half.
static bool isSupported(fxpDataTypeProp const& aType)
{
    return (isFixedPoint(aType) || isTrueFloat(aType)) && hasAnalyzableSize(aType);
}

AlgoClassifier::DiagnosticsT AlgoClassifierImpl::findUnsupportedType() const
{
    const auto isSupportedChain = [](CastChain const& aChain) {
        return std::ranges::all_of(aChain, isSupported, &AlgoOperation::type);
    };
    // The first fault found decides the code: accumulator, then port 0, port 1 and the output
    // chain.
    if (!isSupported(accumulator())) return FAIL_ACCUMULATOR;
    for (std::size_t index = 0; index < fPorts.size(); ++index)
        if (!isSupported(fPorts[index].type) || !isSupportedChain(fPorts[index].casts))
            return inputCCFailCodeEnum(index);
    return isSupportedChain(fOutCasts) ? PASS : FAIL_OUTPUT;
}

AlgoClassifier::DiagnosticsT AlgoClassifierImpl::normalizeChains()
{
    for (std::size_t index = 0; index < fPorts.size(); ++index) {
        Port& port = fPorts[index];
        // Kept for the comparison below, since normalizing the chain can overwrite the port type.
        const fxpDataTypeProp given = port.type;
        if (!normalizeInputChain(port.casts, port.type)) return inputCCFailCodeEnum(index);
        // The range describes the values before they were reinterpreted.
        if (!sameType(port.type, given)) port.range.reset();
    }
    return normalizeOutputChain(fOutCasts, accumulator()) ? PASS : FAIL_OUTPUT;
}

/// Replaces a floating-point accumulator by the ideal type if it holds every result exactly and the first output cast
/// is to fixed point.
void AlgoClassifierImpl::narrowFloatingAccumulator()
{
    if (!isFloating(accumulator())) return;
    auto const& ideal = idealType();
    if (!ideal || fOutCasts.empty() || !isFixedPoint(fOutCasts.front().type) || !contains(accumulator(), *ideal))
        return;
    // The rounding must be resolved while the accumulator is still floating point. For int8 + int8
    // in double, the ideal type is signed with 9 bits; once that is the accumulator, both sides
    // are fixed point and the simplest mode would stay unresolved instead of becoming rounding
    // toward zero.
    fOutCasts.front().rounding = resolveSimplest(fOutCasts.front(), accumulator());
    fOperation.type = *ideal;
}

/// If there is no output cast and each port has at most one cast, the operation takes place in the effective
/// accumulator. This appends the cast of its result into the accumulator that the caller gave.
void AlgoClassifierImpl::addImpliedFinalCast()
{
    if (!hasCasts() || !fOutCasts.empty() || fPorts[0].casts.size() > 1 || fPorts[1].casts.size() > 1) return;
    // Appended before the operation's type changes, because it needs the given accumulator. With
    // an int16 accumulator and a port cast to single, the operation moves to single and this cast
    // brings the result back to int16.
    fOutCasts.emplace_back(AlgoOperationKind::cast, accumulator(), fOperation.rounding, fOperation.overflow);
    if (const fxpDataTypeProp effective = effectiveAccumulator(); !sameType(effective, accumulator()))
        fOperation.type = effective;
}

void AlgoClassifierImpl::resetOutput()
{
    // The last step decides the output type and modes, so this has to run after any implied cast
    // was appended.
    AlgoOperation const& last = fOutCasts.empty() ? fOperation : fOutCasts.back();
    fOutType = last.type;
    fOutModes.overflow = last.overflow;
    fOutModes.roundings = {last.rounding};
}

fxpDataTypeProp AlgoClassifierImpl::effectiveAccumulator() const
{
    const auto hasOperand = [&](fxpModeDataType aMode) {
        return std::ranges::any_of(fPorts, [&](Port const& aPort) {
            // An operand arrives in the type of its last cast, or in the port type if there is
            // none. Double takes precedence over single, and a half operand does not change the
            // accumulator.
            return (aPort.casts.empty() ? aPort.type : aPort.casts.back().type).mode == aMode;
        });
    };
    if (isDoubleMode(accumulator())) return accumulator();
    if (hasOperand(FXP_MODE_DOUBLE)) return kDoubleType;
    return hasOperand(FXP_MODE_SINGLE) ? kSingleType : accumulator();
}

std::optional<fxpDataTypeProp> const& AlgoClassifierImpl::idealType()
{
    fxpDataTypeProp const &first = fPorts[0].values(), &second = fPorts[1].values();
    // Only a type that was found is cached; a pair without an ideal type is examined again on each
    // call.
    if (fIdealType || !isFixedPoint(first) || !isFixedPoint(second) ||
        first.slopeAdjustmentFactor != second.slopeAdjustmentFactor)
        return fIdealType;

    const BitSpan left = BitSpan::of(first), right = BitSpan::of(second);
    // One bit above the higher operand takes the carry, and the finer lsb keeps all fraction bits.
    // A difference is signed even for unsigned operands. For int8 plus uint8 with exponent -2, the
    // msbs 6 and 5 give 7 and the lsb is -2, so the result is signed with 11 bits.
    const BitSpan result = {fOperation.kind == AlgoOperationKind::minus || first.isSigned != 0 || second.isSigned != 0,
                            std::max(left.msb, right.msb) + 1, std::min(left.lsb, right.lsb)};
    // Biases combine like the values: 3 and 5 give 8 for a sum and -2 for a difference.
    fIdealType = makeFixedPoint(result.isSigned, int(result.wordLength()), int(result.lsb), first.slopeAdjustmentFactor,
                                operate(first.bias, second.bias));
    return fIdealType;
}

bool AlgoClassifierImpl::containsInputs(fxpDataTypeProp const& aType) const
{
    return contains(aType, fPorts[0].values()) && contains(aType, fPorts[1].values());
}

bool AlgoClassifierImpl::hasCasts() const
{
    return !fPorts[0].casts.empty() || !fPorts[1].casts.empty() || !fOutCasts.empty();
}

std::string AlgoClassifierImpl::print(std::string const& aName) const
{
    if (TSTH_AlgoClassifierVerbose->value() < 1) return {};

    const auto name = [](fxpDataTypeProp const& aType) { return fxpDataTypeToIdentifierString(&aType); };
    const auto steps = [](CastChain const& aChain) {
        std::string text;
        for (AlgoOperation const& step : aChain) text += " -> " + step.text();
        return text;
    };
    const auto range = [&](Port const& aPort) { return aPort.range ? name(*aPort.range) : "unknown"; };
    const auto holdsInputs = [&](fxpDataTypeProp const& aType) {
        // A range can still be absent when creation failed, so the text says so instead of testing
        // against the port type.
        return fPorts[0].range && fPorts[1].range ? std::to_string(containsInputs(aType))
                                                  : "<<cannot compute; fInShrunkenTypes is uninitialized>>";
    };

    std::string text = "\n\nC>> (" + aName + ") {\n";
    const auto line = [&](std::string const& aLine) { text += "\t" + aLine + "\n"; };
    line(name(fPorts[0].type) + steps(fPorts[0].casts));
    line(fOperation.text());
    line(name(fPorts[1].type) + steps(fPorts[1].casts));
    line("=");
    line(steps(fOutCasts) + " -> (*fOutType) " + name(fOutType));
    // Reads the cached value and does not compute it, so "isvalid = 0" can also mean that the
    // ideal type has not been asked for yet.
    if (fIdealType) {
        line("Tia (isvalid = 1) = " + name(*fIdealType));
        line("isAccSupersetOfIdeal = " + std::to_string(contains(accumulator(), *fIdealType)));
        line("isOutputSupersetOfIdeal = " + std::to_string(contains(fOutType, *fIdealType)));
    } else {
        line("Tia (isvalid = 0) = NULL");
    }
    line("inRangeT1 = " + range(fPorts[0]));
    line("inRangeT2 = " + range(fPorts[1]));
    line("isAccSupersetOfInputs = " + holdsInputs(accumulator()));
    line("isOutputSupersetOfInputs = " + holdsInputs(fOutType));
    line("(PASS = 8; UNKNOWN = 7) ");
    line("    fCAOFailureCode = " + std::to_string(fCAOFailureCode) + "; ");
    line("    fCBOFailureCode = " + std::to_string(fCBOFailureCode));
    text += "C>>}\n\n";
    // Passed as an argument and not as the format, so a percent sign in the name is printed
    // literally.
    utPrintf("%s", text.c_str());
    return text;
}

} // namespace FXP
