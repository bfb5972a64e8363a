/*
 * Holds the settings of one sum and answers what rules need to know about it: the number of
 * additions, the signs and whether it counts as fixed-point. The compute methods hand the sum
 * itself to its rule, which writes the types back into it. The number of sums counts additions,
 * one fewer than the addends, and comes from the shape of a single input or else from the number
 * of inputs.
 */
#include <ktvarnex/UnifiedDatatypeRules/SumRules/SumRuleInterface.h>

#include "UnifiedDatatypeRules/fiMath.h"
#include "UnifiedDatatypeRules/ruleSteps.h"
#include "dataTypeUtil/selectionSteps.h"
#include "ownNames.h"

#include <ktvarnex/type_basic/Int128.h>
#include <ktvarnex/type_basic/dataType.h>

#include <algorithm>

namespace DatatypeRules {

// Serves both as the cap at which countElements() saturates and as the count from which a sum is
// refused.
constexpr unsigned long kTooManyAddends = 1UL << 63;

// The returned pointer shares ownership, so the rule stays alive until the call made through it
// has ended.
static std::shared_ptr<SumRuleBase> requiredRule(SumRuleInterface const& aSum)
{
    std::shared_ptr<SumRuleBase> rule = aSum.getRule();
    if (rule == nullptr) refuse("The sum has no rule.");
    return rule;
}

/// The product of the known lengths, at most `kTooManyAddends`; 0 when no length is known.
static unsigned long countElements(SignalDimensions const& aDimensions)
{
    if (std::ranges::none_of(aDimensions, [](auto const& aLength) { return aLength.has_value(); })) return 0;
    Uint128 count = 1;
    // An unknown length counts as 1, so 3, unknown, 4 gives 12. The count is at most 2^63 before
    // each step and a length is below 2^64, so the 128-bit product can't overflow.
    for (auto const& length : aDimensions) count = std::min<Uint128>(count * length.value_or(1), kTooManyAddends);
    return static_cast<unsigned long>(count);
}

static bool isKnownFloatingPoint(Signal const& aInput)
{
    return aInput.isTypeKnown() && hasFloatingPointMode(*aInput.DataType());
}

SumRuleBase::~SumRuleBase() = default;
SumRuleInterface::~SumRuleInterface() = default;

void SumRuleInterface::reset()
{
    DatatypeRuleBaseInterface::reset();
    fSumOver.reset();
    fDimension.reset();
    fOutputArchetype.reset();
    fAccumulatorArchetype.reset();
    fIsFixedPointMode = boost::indeterminate;
    fChoices.reset();
}

void SumRuleInterface::computeOutputType() { requiredRule(*this)->computeOutputType(this); }

void SumRuleInterface::computeAccumulatorType() { requiredRule(*this)->computeAccumulatorType(this); }

void SumRuleInterface::sumWordLengthOutOfBoundsThrows(fxpDataTypeProp const& aType) const
{
    checkMaxSumWordLength(aType, fMaxWordLength);
    // The shortest word is 2 bits for a signed type and 1 bit for an unsigned one.
    if (isFixedPointOrScaledDouble(aType) && aType.wordLength < 1 + isSigned(aType))
        throwDiagnostic(
            {"fixed:numerictype", isSigned(aType) ? "invalidMinWordLengthCodegen" : "invalidMinWordLength"});
}

bool SumRuleInterface::isInFixedPointMode() const
{
    // A mode that was set explicitly wins; otherwise it is worked out from the inputs on each
    // call.
    return indeterminate(fIsFixedPointMode) ? computeIsInFixedPointMode() : bool(fIsFixedPointMode);
}

bool SumRuleInterface::computeIsInFixedPointMode() const
{
    const bool areAllFixedPoint = areAllInputsFixedPoint();
    // The setting matters only for mixed inputs: a fixed-point and a double input make a
    // fixed-point sum under FixedPoint, and not otherwise.
    return getFixedOpFloatingYields() == FixedOpFloatingYields::FixedPoint
               ? !areAllInputsFloatingPoint(areAllFixedPoint)
               : areAllFixedPoint;
}

bool SumRuleInterface::areAllInputsFixedPoint() const
{
    // An input of unknown type counts as fixed-point here, so a sum with no known type at all is
    // in fixed-point mode.
    return std::ranges::none_of(getInputProperties(), isKnownFloatingPoint);
}

bool SumRuleInterface::areAllInputsFloatingPoint(bool aAreAllFixedPoint) const
{
    // If not all inputs are fixed-point, at least one is known to be floating-point, so the
    // unknown ones may be passed over.
    return !aAreAllFixedPoint && std::ranges::all_of(getInputProperties(), [](Signal const& aInput) {
        return !aInput.isTypeKnown() || isKnownFloatingPoint(aInput);
    });
}

void SumRuleInterface::setDimensionToSumOverOneBasedIndex(int aIndex)
{
    // A negative index selects all dimensions and leaves no index behind. Any other index leaves
    // the choice of what to sum over as it was; 0 is stored too, but refused when the length is
    // looked up.
    if (aIndex < 0) fSumOver = SumOver::AllDimensions;
    fDimension = boost::make_optional(aIndex >= 0, static_cast<unsigned long>(aIndex));
}

void SumRuleInterface::setDimensionToSumOverZeroBasedIndex(int aIndex)
{
    setDimensionToSumOverOneBasedIndex(aIndex);
    // A zero-based 2 is stored as 3. A negative index has left the optional empty, so there is
    // nothing to shift.
    if (fDimension) ++*fDimension;
}

void SumRuleInterface::setDimensionToSumOverZeroBasedIndex(boost::optional<unsigned long> const& aIndex)
{
    fDimension = aIndex;
    if (fDimension) ++*fDimension;
}

boost::optional<unsigned long> SumRuleInterface::getDimensionToSumOverZeroBasedIndex() const
{
    return {fDimension.has_value(), fDimension.value_or(1) - 1};
}

// Reads the first input without a check; getNumberOfSums() makes sure that there is one. For
// lengths 1, 5, 3 it returns 14 over all dimensions, 4 over the leading one and 2 over dimension
// 3.
unsigned long SumRuleInterface::getNumberOfSumsForOneInput() const
{
    SignalDimensions const& dimensions = getInputProperties()[0].Dimensions();
    unsigned long addends = countElements(dimensions);
    if (addends == 0) return 0;

    if (fSumOver == SumOver::LeadingDimension) addends = find_leading_dimension(dimensions);
    if (fSumOver == SumOver::SpecifiedDimension) addends = get_specified_dimension(dimensions, fDimension.value_or(0));
    if (addends >= kTooManyAddends) refuse("The sum has 2^63 addends or more.");
    // Can't wrap below 0: a known length of 0 makes the element count 0, which has returned above.
    return addends - 1;
}

unsigned long SumRuleInterface::getNumberOfSums() const
{
    const unsigned long inputs = getNumberOfInputs();
    if (inputs == 0) return 0;
    return inputs == 1 ? getNumberOfSumsForOneInput() : inputs - 1;
}

std::vector<boost::optional<fxpSign>> SumRuleInterface::getSigns() const
{
    std::vector<boost::optional<fxpSign>> signs;
    for (Signal const& input : getInputProperties()) signs.push_back(input.Operator().toOptionalFxpSign());
    return signs;
}

// Skips lengths of 1 as well as unknown ones: 1, unknown, 4 gives 4.
unsigned long SumRuleInterface::find_leading_dimension(SignalDimensions const& aDimensions)
{
    for (auto const& length : aDimensions)
        if (length && *length > 1) return *length;
    return 1;
}

unsigned long SumRuleInterface::get_specified_dimension(SignalDimensions const& aDimensions, unsigned long aIndex)
{
    if (aIndex == 0) refuse("The dimension to sum over is missing or 0; dimensions count from 1.");
    // A dimension past the last one has length 1, so summing over it adds nothing.
    return aIndex > aDimensions.size() ? 1 : aDimensions[aIndex - 1].value_or(1);
}

} // namespace DatatypeRules
