/*
 * Picks output and accumulator types for sums in two ways. The Sum block rule asks selection
 * functions, which work through the client taken from the common attributes; the fi rules compute
 * a word from one or two operand types and then may fit it to an archetype. In the block rule the
 * output and accumulator methods call each other, and the checks for known types end that
 * recursion. The fi rules share one pair of store functions, told apart by a mode.
 */
#include <ktvarnex/UnifiedDatatypeRules/SumRules/legacySumRules.h>

#include "UnifiedDatatypeRules/fiMath.h"
#include "UnifiedDatatypeRules/ruleSteps.h"
#include "dataTypeUtil/selectionSteps.h"
#include "ownNames.h"

#include <ktvarnex/dataTypeUtil/ruleUtilities.h>
#include <ktvarnex/fx1/fxp_util/selection/sumTypes.h>
#include <ktvarnex/type_basic/FxpVector.h>
#include <ktvarnex/type_basic/dataType.h>

#include <algorithm>
#include <string>
#include <utility>
#include <vector>

namespace DatatypeRules {
namespace {

/// Returns the Sum block's output type, before the accumulator's may replace it. The selector ignores biases, so they
/// are summed here.
fxpDataTypeProp selectBlockOutput(SumRuleInterface const& aSum, VarnexClientInterface& aClient)
{
    // The types of all inputs must be known, as value() throws on an empty optional; the block
    // rule returns earlier in that case.
    PortProperties const& inputs = aSum.getInputProperties();
    std::vector<fxpDataTypeProp> types = inputs.getKnownSignalTypes_BoolToUint8().value();
    for (fxpDataTypeProp& type : types) type.bias = 0.0;
    const double netBias = biasOfSum(inputs, aSum.getNumberOfAddends());

    fxpDataTypeProp output = makeFixedPoint(true, 16);
    expectNoErrorButHandleIfSet(fxpSelectSumBlockOutDataType(aClient, output, std::move(types)),
                                "Expected fxpSelectSumBlockOutDataType to never set the error message flag.");
    // Only a fixed-point or scaled double output can carry the bias; any other type is left as
    // selected.
    if (isFixedPointOrScaledDouble(output)) output.bias = netBias;
    return output;
}

bool isOutputTheAccumulator(SumRuleInterface const& aSum, bool aIsAsic)
{
    if (aSum.isInFixedPointMode()) return aIsAsic || bool(aSum.getIsOutDtViaSameAsAccum());
    PortProperties const& inputs = aSum.getInputProperties();
    // The first input can be read because the caller has returned already if the input types are
    // not known, which includes a sum without inputs.
    return aIsAsic && bool(inputs.allTypesAreSame()) && FXP::DataType(*inputs[0].DataType()).isTrivialFixpt();
}

// Checks in advance what selecting an accumulator dereferences later: the operation choices and
// one sign for each input. Calling it before anything is stored keeps a refused sum unchanged.
void refuseUnlessAccumulable(SumRuleInterface const& aSum)
{
    if (!aSum.getOperationChoices()) refuse("The accumulator of a Sum block needs the operation choices.");
    for (auto const& sign : aSum.getSigns())
        if (!sign) refuse("The accumulator of a Sum block needs a plus or a minus for every input.");
}

/// Expands one value for each input to one for each addend: a single input is repeated for every summed element.
template <class Value>
VARNEX::FxpVector<Value> perAddend(SumRuleInterface const& aSum, std::vector<boost::optional<Value>> const& aPerInput)
{
    // One input with 4 addends gives four copies of its value; three inputs give their three
    // values in order. An empty entry throws, so types and signs must have been checked before.
    if (aPerInput.size() == 1) return VARNEX::FxpVector<Value>(aSum.getNumberOfAddends(), aPerInput.front().value());
    std::vector<Value> values;
    for (auto const& value : aPerInput) values.push_back(value.value());
    return values;
}

} // namespace

std::shared_ptr<SumRuleLegacySumBlock> SumRuleLegacySumBlock::getInstance()
{
    return sharedInstance<SumRuleLegacySumBlock>();
}

void SumRuleLegacySumBlock::computeOutputType(SumRuleInterface* aSum)
{
    // A known output is never selected again, which also stops the recursion from
    // computeAccumulatorType().
    if (aSum->isOutputTypeKnown() || !aSum->inputTypesAreKnown()) return;
    const auto client = requiredClient(*aSum->getCommonAttributes());
    const bool isTied = isOutputTheAccumulator(*aSum, hardwareOf(*client).isHWDeviceTypeASIC());
    // An output that takes the accumulator's type is provisional until then. It must not be stored if the accumulator
    // is going to throw, or the next call would take it for the result.
    if (isTied && !aSum->isAccumulatorTypeKnown()) refuseUnlessAccumulable(*aSum);
    aSum->setOutputType(selectBlockOutput(*aSum, *client));
    if (!isTied) return;

    // The provisional output must be stored by now: computeAccumulatorType() calls back into
    // computeOutputType(), which then returns at once, and selects the accumulator against that
    // output. If the accumulator was known already, the call does nothing and the output simply
    // takes its type.
    computeAccumulatorType(aSum);
    aSum->setOutputType(aSum->getAccumulatorType());
}

void SumRuleLegacySumBlock::computeAccumulatorType(SumRuleInterface* aSum)
{
    if (aSum->isAccumulatorTypeKnown() || !aSum->inputTypesAreKnown()) return;
    const auto client = requiredClient(*aSum->getCommonAttributes());
    // Comes before the output is computed, because computeOutputType() makes this check only for
    // an output tied to the accumulator.
    refuseUnlessAccumulable(*aSum);
    computeOutputType(aSum);
    // If the output takes the accumulator's type, that call has computed both. Selecting the accumulator again, against
    // the new output, could give another type.
    if (aSum->isAccumulatorTypeKnown()) return;

    fxpDataTypeProp accumulator = makeFixedPoint(true, 16);
    bool areBitsDiscarded = false;
    // Types and signs are expanded by the same rule, so both lists have one entry for each addend
    // and stay aligned.
    expectNoErrorButHandleIfSet(fxpSelectSumBlockIntermediateDataType(*client, accumulator, *aSum->getOutputType(),
                                                                      perAddend(*aSum, aSum->getInputTypes()),
                                                                      perAddend(*aSum, aSum->getSigns()),
                                                                      *aSum->getOperationChoices(), areBitsDiscarded),
                                "Expected fxpSelectSumBlockIntermediateDataType to never set the error message flag.");
    aSum->setAccumulatorAnalysis(areBitsDiscarded ? SumAccumulatorAnalysis::BitsDiscarded
                                                  : SumAccumulatorAnalysis::FullPrecision);
    aSum->setAccumulatorType(accumulator);
}

namespace {

// Every mode but FullPrecision needs an archetype. KeepLSB and KeepMSB start from the
// full-precision type, while SpecifyPrecision builds its type from the archetype and the operands.
enum class FiMode { FullPrecision, KeepLSB, KeepMSB, SpecifyPrecision };

/// Unlike `!inputTypesAreKnown()`, this is false for a sum without inputs, which is an error.
bool waitsForAType(SumRuleInterface const& aSum)
{
    return !std::ranges::all_of(aSum.getInputProperties(), &Signal::isTypeKnown);
}

/// Checks the inputs and returns their types, aligned to one kind of number. A single input is both operands.
std::pair<fxpDataTypeProp, fxpDataTypeProp> fiOperands(SumRuleInterface const& aSum, bool aAllowsSlopeAndBias)
{
    // The caller must have made sure that each input has a type, since the loop dereferences them
    // all.
    PortProperties const& inputs = aSum.getInputProperties();
    for (Signal const& input : inputs) {
        rejectBooleanAndHalf({*input.DataType()});
        if (!aAllowsSlopeAndBias && isFixedPointOrScaledDouble(*input.DataType()))
            rejectSlopeAndBias(*input.DataType(), "Sum");
    }
    // A sum without inputs gets this far because waitsForAType() is false for it, and is reported
    // here.
    if (inputs.empty() || inputs.size() > 2)
        throwDiagnostic({"fixed:fi", "legacyArithmeticRule1or2inputs", std::string("sum")});

    std::pair operands(*inputs[0].DataType(), *inputs[inputs.size() - 1].DataType());
    // Adjusts the two copies, not the inputs. Afterwards both are of one kind, so callers need to
    // test only the first for fixed-point.
    alignFiMathInputModes(aSum.getFixedOpFloatingYields(), operands.first, operands.second);
    return operands;
}

fxpDataTypeProp computeSpecifyPrecisionSumType(SumRuleInterface const& aSum, fxpDataTypeProp const& aArchetype)
{
    const auto [first, second] = fiOperands(aSum, true);
    // Over a dimension that a single input doesn't have, such as dimension 3 of a matrix, nothing
    // is added, so the input keeps its type instead of taking the specified one. A missing
    // dimension counts as 0 and never qualifies.
    const bool sumsNothing =
        aSum.getNumberOfInputs() == 1 && aSum.getSumOver() == SumOver::SpecifiedDimension &&
        aSum.getDimensionToSumOverOneBasedIndex().value_or(0) > aSum.getInputProperties()[0].Dimensions().size();
    return sumsNothing ? first : specifiedFiType(aArchetype, first, second);
}

/// The checked type of the output or of the accumulator, whichever the archetype belongs to.
fxpDataTypeProp fiSumType(FiMode aMode, SumRuleInterface const& aSum, SignalType const& aArchetype)
{
    if (aMode != FiMode::FullPrecision && !aArchetype) refuse("The sum rule needs an archetype.");
    if (aMode == FiMode::SpecifyPrecision) {
        const fxpDataTypeProp type = computeSpecifyPrecisionSumType(aSum, *aArchetype);
        // This mode checks only the maximum word length; the others below also check the minimum.
        checkMaxSumWordLength(type, aSum.getMaxSumWordLength());
        return type;
    }
    fxpDataTypeProp type = SumRuleLegacyFullPrecisionFi::ComputeType(&aSum);
    // The full type has to be computed first, since the archetype's word length is applied to it
    // and the mode decides which end of the word survives.
    if (aMode == FiMode::KeepLSB) type = fiTypeInWordLengthOf(*aArchetype, type, KeptEnd::LeastSignificant);
    if (aMode == FiMode::KeepMSB) type = fiTypeInWordLengthOf(*aArchetype, type, KeptEnd::MostSignificant);
    aSum.sumWordLengthOutOfBoundsThrows(type);
    return type;
}

void storeFiOutput(FiMode aMode, SumRuleInterface& aSum)
{
    if (waitsForAType(aSum)) return;
    // Overwrites an output that is already known, unlike the Sum block rule.
    aSum.setOutputType(fiSumType(aMode, aSum, aSum.getOutputArchetype()));
    // At full precision both types are the same, so one computation fills both.
    if (aMode == FiMode::FullPrecision) aSum.setAccumulatorType(aSum.getOutputType());
}

void storeFiAccumulator(FiMode aMode, SumRuleInterface& aSum)
{
    // Differs from the output only in the archetype used, so the two can get different types from
    // the same inputs.
    if (!waitsForAType(aSum)) aSum.setAccumulatorType(fiSumType(aMode, aSum, aSum.getAccumulatorArchetype()));
}

} // namespace

fxpDataTypeProp SumRuleLegacyFullPrecisionFi::ComputeType(SumRuleInterface const* aSum)
{
    // The store functions return quietly in this case, but a direct caller needs a type back, so
    // here it is an error.
    if (waitsForAType(*aSum)) refuse("The type of an input of the sum is not known yet.");
    const auto [first, second] = fiOperands(*aSum, false);
    // Whatever is not set below comes from the first operand. That fits both operands, because
    // slope and bias types have been rejected.
    fxpDataTypeProp sum = first;
    // A floating-point sum needs no carry bits and keeps the operand type.
    if (!isFixedPointOrScaledDouble(sum)) return sum;

    // The word spans both operands, has a sign bit for an unsigned one beside a signed one, and takes the carries.
    const std::int64_t top = std::max(std::int64_t{first.fixedExponent} + first.wordLength,
                                      std::int64_t{second.fixedExponent} + second.wordLength);
    sum.isSigned = isSigned(first) || isSigned(second);
    sum.fixedExponent = std::min(first.fixedExponent, second.fixedExponent);
    // Signed 16 bits at exponent -8 plus unsigned 12 bits at exponent -4: both tops are 8, so the
    // span is 8 + 8 = 16 bits. One sign bit and one carry bit for two addends make 18. Five
    // addends would need 3 carry bits. The sum is formed in 64 bits and checked when it is
    // narrowed to int.
    sum.wordLength = checkedInt(top - sum.fixedExponent + (isSigned(first) != isSigned(second)) +
                                ceilLog2(aSum->getNumberOfAddends()));
    return sum;
}

void SumRuleLegacyFullPrecisionFi::computeOutputType(SumRuleInterface* aSum)
{
    storeFiOutput(FiMode::FullPrecision, *aSum);
}

void SumRuleLegacyKeepLSBFi::computeOutputType(SumRuleInterface* aSum) { storeFiOutput(FiMode::KeepLSB, *aSum); }

void SumRuleLegacyKeepLSBFi::computeAccumulatorType(SumRuleInterface* aSum)
{
    storeFiAccumulator(FiMode::KeepLSB, *aSum);
}

void SumRuleLegacyKeepMSBFi::computeOutputType(SumRuleInterface* aSum) { storeFiOutput(FiMode::KeepMSB, *aSum); }

void SumRuleLegacyKeepMSBFi::computeAccumulatorType(SumRuleInterface* aSum)
{
    storeFiAccumulator(FiMode::KeepMSB, *aSum);
}

void SumRuleLegacySpecifyPrecisionFi::computeOutputType(SumRuleInterface* aSum)
{
    storeFiOutput(FiMode::SpecifyPrecision, *aSum);
}

void SumRuleLegacySpecifyPrecisionFi::computeAccumulatorType(SumRuleInterface* aSum)
{
    storeFiAccumulator(FiMode::SpecifyPrecision, *aSum);
}

} // namespace DatatypeRules
