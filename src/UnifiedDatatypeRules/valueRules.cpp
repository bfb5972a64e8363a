/*
 * Chooses the data type of a block's parameter from its values, its optional minimum and maximum,
 * and the type of the first input. Both rules return an empty type until that input type is known.
 * The integer-preferring rule first looks for a host integer that holds all values and hands over
 * to the legacy gain rule if there is none. For the range, values and bounds are flattened into
 * one list of doubles. The model's override is applied last, to the chosen type.
 */
#include <ktvarnex/UnifiedDatatypeRules/valueRules.h>

#include "UnifiedDatatypeRules/ruleSteps.h"
#include "fx1/fxp_data/arithmeticContext.h"
#include "ownNames.h"

#include <ktplatform/exception.h>
#include <ktvarnex/Range/FixptRangeUtilities.h>
#include <ktvarnex/client/HWIntegerWordLengths.h>
#include <ktvarnex/fx1/fxp_data/DataTypeRule.h>
#include <ktvarnex/fx1/fxp_data/DataValue.h>
#include <ktvarnex/type_basic/dataType.h>

#include <algorithm>
#include <cmath>
#include <limits>

namespace DatatypeRules {
namespace {

constexpr char kNotDouble[] = "Parameters must be data type double";

bool hasElements(cxArrayPtr const& aBound) { return aBound != nullptr && !aBound->doubles.empty(); }

cxArrayPtr checkedBound(cxArrayPtr aBound)
{
    // The check comes before the test for elements, so even an empty array of the wrong class is
    // an error. An empty array of doubles counts as no bound and becomes null.
    realDoubleTypeCheck(aBound.get());
    return hasElements(aBound) ? std::move(aBound) : nullptr;
}

fxpDataTypeProp inputTypeOf(ValueRuleAttributes const& aAttributes)
{
    // The first port and its type are dereferenced below, so both must exist.
    if (!ValueRuleBase::canMakeTypeDecision(aAttributes)) refuse("The type of the gain's input is not known yet.");
    return *aAttributes.getCommonAttributes()->getPortProperties()[0].DataType();
}

VarnexClientInterface const& blockClientOf(ValueRuleAttributes const& aAttributes)
{
    VarnexClientInterface const* const client = aAttributes.getBlockProperties().getVarnexClientInterface();
    if (client == nullptr) refuse("The rule needs block properties with a client to know the target's hardware.");
    return *client;
}

/// Returns true within four units in the last place of the nearest integer, and false for infinities and NaN.
bool isNearlyInteger(double aValue)
{
    // The tolerance grows with the value. Near 3 the spacing of doubles is 2^-51, so a distance of
    // up to 2^-49 is accepted. For infinity the spacing is NaN, which makes the final comparison
    // false.
    const double nearest = std::abs(std::round(aValue));
    const double lastPlace = std::nextafter(nearest, std::numeric_limits<double>::infinity()) - nearest;
    return std::abs(std::abs(aValue) - nearest) <= 4 * lastPlace;
}

bool isBooleanOrPlainInteger(fxpDataTypeProp const& aType)
{
    const int length = aType.wordLength;
    return isBoolean(aType) ||
           (FXP::DataType(aType).isNominallyScaled() && (length == 8 || length == 16 || length == 32 || length == 64));
}

/// Returns the host's shortest integer type of the given signedness that holds both bounds. It is empty if 64 bits are
/// not enough.
SignalType hostIntegerHolding(double aMinimum, double aMaximum, bool aIsSigned)
{
    const FixptRange range(aMinimum, aMaximum, FXP::DataType::intT(aIsSigned, 64));
    // Both ends are tested against the 64-bit type before shrinking. For example, 2^63 is one too
    // large for the signed type and gives an empty result.
    for (const double end : {aMinimum, aMaximum})
        if (!FXP::DataValue::fromDouble(kDoubleType, end, FXP::kNearest)
                 .fitsIn(range.getType(), FXP::DataValue::getDefaultBlockProperties()))
            return {};

    fxpDataTypeProp type = FixptRangeUtilities::getShrunkenTypeFromRange(range);
    // The shrunken type can have an odd length, so it is widened to a host integer: 9 bits become
    // 16 on a host with 8-bit and 16-bit integers.
    type.wordLength = int(HWIntegerWordLengthsFactory::getCalvaneHostHardware()->getContainerWordLength(
        unsigned(type.wordLength), HW_CONTAINER_ANY));
    return type;
}

/// Empty unless there are values and all are integers.
SignalType integerTypeHolding(std::vector<double> const& aValues, bool aPrefersSigned)
{
    // The test for emptiness is needed because all_of accepts an empty list, while minmax needs at
    // least one value.
    if (aValues.empty() || !std::ranges::all_of(aValues, isNearlyInteger)) return {};
    const auto [lowest, highest] = std::ranges::minmax(aValues);
    // Rounding removes the small error that isNearlyInteger tolerates, so 2.9999999999999996
    // counts as 3 in the range.
    const double minimum = std::round(lowest), maximum = std::round(highest);

    SignalType shortest = hostIntegerHolding(minimum, maximum, minimum < 0);
    if (!shortest || !aPrefersSigned) return shortest;
    // The signed type wins only if it costs no length. With 8-bit and 16-bit integers, 0 to 100
    // takes 8 bits either way and becomes signed, but 0 to 200 would need 16 signed bits and stays
    // unsigned with 8.
    const SignalType withSign = hostIntegerHolding(minimum, maximum, true);
    return withSign && withSign->wordLength <= shortest->wordLength ? withSign : shortest;
}

} // namespace

ValueRuleAttributes::~ValueRuleAttributes() = default;
ValueRuleBase::~ValueRuleBase() = default;
ValueRuleInterface::~ValueRuleInterface() = default;

void realDoubleTypeCheck(cxArray_tag const* aBound)
{
    // Null stands for an absent bound and is accepted.
    if (aBound == nullptr) return;
    if (aBound->isComplex) fl_diag_terminate("Ranges must be real scalar", __FILE__, __LINE__, __func__);
    if (aBound->classId != cxDOUBLE_CLASS) fl_diag_terminate(kNotDouble, __FILE__, __LINE__, __func__);
}

bool ValueRuleBase::canMakeTypeDecision(ValueRuleAttributes const& aAttributes)
{
    const auto common = aAttributes.getCommonAttributes();
    // The count is tested first, because the port list may be empty. Only the first input decides.
    return common->getNumberOfInputs() > 0 && common->getPortProperties()[0].isTypeKnown();
}

DblValMinMaxCxArray ValueRuleBase::getDblValMinMaxCxArray(ValueRuleAttributes const& aAttributes)
{
    cxArrayPtr values = aAttributes.getParameterValue();
    // Unlike a bound, the value itself is required.
    if (values == nullptr) fl_diag_terminate("Parameter must be non-null", __FILE__, __LINE__, __func__);
    if (values->classId != cxDOUBLE_CLASS) fl_diag_terminate(kNotDouble, __FILE__, __LINE__, __func__);
    return {std::move(values), checkedBound(aAttributes.getParameterValueMin()),
            checkedBound(aAttributes.getParameterValueMax())};
}

std::vector<double> ValueRuleBase::paramValsToDblVect(DblValMinMaxCxArray const& aParameter)
{
    std::vector<double> const& interleaved = aParameter.values->doubles;
    const std::size_t parts = aParameter.values->isComplex ? 2 : 1;
    std::vector<double> values;
    values.reserve(interleaved.size() + 2);
    // Complex elements are stored as pairs of real and imaginary parts. The outer loop lists all
    // real parts first: 1, 2, 3, 4 becomes 1, 3, 2, 4. Real arrays are copied in order.
    for (std::size_t part = 0; part < parts; ++part)
        for (std::size_t index = part; index < interleaved.size(); index += parts) values.push_back(interleaved[index]);
    // The bounds join the values so that a range taken from the list covers them too. Only the
    // first element of each is used.
    for (cxArrayPtr const* const bound : {&aParameter.minimum, &aParameter.maximum})
        if (hasElements(*bound)) values.push_back((*bound)->doubles.front());
    return values;
}

std::vector<double> ValueRuleBase::paramValsToDblVect(ValueRuleAttributes const& aAttributes)
{
    return paramValsToDblVect(getDblValMinMaxCxArray(aAttributes));
}

std::shared_ptr<ValueRuleLegacyGainBlock> ValueRuleLegacyGainBlock::getInstance()
{
    return sharedInstance<ValueRuleLegacyGainBlock>();
}

SignalType ValueRuleLegacyGainBlock::getOutputType(ValueRuleAttributes const& aAttributes) const
{
    if (!canMakeTypeDecision(aAttributes)) return {};
    // For a boolean input the type follows from the parameter's values alone. Otherwise the
    // input's type takes part in the calculation.
    const fxpDataTypeProp type =
        isBoolean(inputTypeOf(aAttributes)) ? fullPrecisionType(aAttributes) : binaryPointAdjustedType(aAttributes);
    return applyOverride(type, *aAttributes.getCommonAttributes());
}

fxpDataTypeProp ValueRuleLegacyGainBlock::fullPrecisionType(ValueRuleAttributes const& aAttributes)
{
    const std::vector<double> values = paramValsToDblVect(aAttributes);
    blockClientOf(aAttributes); // without this check, the host's hardware would silently stand in for the target
    FXP::DataType type = FXP::DataType::doubleT();
    FXP::DataTypeRule(aAttributes.getBlockProperties())
        .fullFxpPrecision(values.data(), values.size(), false, true, type);
    return type.getFxpDataTypeProp();
}

fxpDataTypeProp ValueRuleLegacyGainBlock::binaryPointAdjustedType(ValueRuleAttributes const& aAttributes)
{
    const DblValMinMaxCxArray parameter = getDblValMinMaxCxArray(aAttributes);
    return VARNEX::getParameterQuantizationDataType(blockClientOf(aAttributes), inputTypeOf(aAttributes), parameter);
}

std::shared_ptr<ValueRulePreferInteger> ValueRulePreferInteger::getInstance()
{
    return sharedInstance<ValueRulePreferInteger>();
}

SignalType ValueRulePreferInteger::getOutputType(ValueRuleAttributes const& aAttributes) const
{
    if (!canMakeTypeDecision(aAttributes)) return {};
    // The values are read before the input's mode is examined, so a missing parameter or one of
    // another class is an error even for a floating-point input.
    const std::vector<double> values = paramValsToDblVect(aAttributes);
    const fxpDataTypeProp input = inputTypeOf(aAttributes);
    if (isDoubleOrSingle(input)) return input;

    // A value such as 0.5, or one beyond 64 bits, gives no integer type, and control falls through
    // to the legacy rule.
    if (isBooleanOrPlainInteger(input))
        if (const SignalType integer = integerTypeHolding(values, isSigned(input)))
            return applyOverride(*integer, *aAttributes.getCommonAttributes());
    // The legacy rule applies the override itself, so it must not be applied again here.
    return ValueRuleLegacyGainBlock().getOutputType(aAttributes);
}

} // namespace DatatypeRules
