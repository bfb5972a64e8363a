/*
 * Keeps a list of signals, one for each port, and answers questions about their types. The list is
 * built from parallel vectors of properties or from a single set of values, and the setters change
 * one property at a time. They all reach their signal through edit, which makes the list longer
 * when the index lies past its end, so ports can be described in any order. The type queries treat
 * an empty list as one whose types are not known.
 */
#include <ktvarnex/UnifiedDatatypeRules/PortProperties.h>

#include "dataTypeUtil/selectionSteps.h"
#include "ownNames.h"

#include <ktvarnex/type_basic/dataType.h>

#include <algorithm>
#include <stdexcept>
#include <utility>

namespace DatatypeRules {

// The value is a copy: the caller's may lie in one of the signals, which move when the list grows.
template <class Value> void PortProperties::edit(unsigned long aIndex, void (Signal::*aSet)(Value const&), Value aValue)
{
    (getEditableSignalAndAppendNewSignalIfNeeded(aIndex).*aSet)(aValue);
}

// The vectors may differ in length. The longest sets the number of signals, and a signal past the
// end of a shorter vector keeps the default of that property. With three types and one operator
// there are three signals, and the last two have the default operator.
PortProperties::PortProperties(std::vector<SignalType> const& aTypes, std::vector<PortOperator> const& aOperators,
                               std::vector<SignalRange> const& aRanges,
                               std::vector<SignalDimensions> const& aDimensions,
                               std::vector<boost::tribool> const& aComplexities,
                               std::vector<boost::tribool> const& aVariableSizes)
{
    // Given a braced list, std::minmax returns a pair of values, not references, so both bindings
    // stay valid after the list is gone.
    const auto [shortest, longest] = std::minmax({aTypes.size(), aOperators.size(), aRanges.size(), aDimensions.size(),
                                                  aComplexities.size(), aVariableSizes.size()});
    fSignals.reserve(longest);
    if (shortest == longest) {
        // This constructor casts a range into its signal's type at once. The setters below keep the range as it is
        // given, and each type that the signal gets later casts it anew.
        for (std::size_t index = 0; index < longest; ++index)
            fSignals.emplace_back(aTypes[index], aOperators[index], aDimensions[index], aComplexities[index],
                                  aVariableSizes[index], aRanges[index]);
        return;
    }
    const auto setEach = [this]<class Value>(std::vector<Value> const& aValues, void (Signal::*aSet)(Value const&)) {
        for (std::size_t index = 0; index < aValues.size(); ++index) edit(index, aSet, aValues[index]);
    };
    // Types go in before ranges. In the opposite order, setting the type would cast a range that
    // is meant to stay as given.
    setEach(aTypes, &Signal::setType);
    setEach(aOperators, &Signal::setOperator);
    setEach(aRanges, &Signal::setRange);
    setEach(aDimensions, &Signal::setDimensions);
    setEach(aComplexities, &Signal::setIsComplex);
    setEach(aVariableSizes, &Signal::setIsVariableSize);
}

// Turns each operator into a PortOperator and leaves the rest to the constructor above, so the
// same treatment of unequal lengths applies.
PortProperties::PortProperties(std::vector<SignalType> const& aTypes, std::vector<MulDivOperator> const& aOperators,
                               std::vector<SignalRange> const& aRanges,
                               std::vector<SignalDimensions> const& aDimensions,
                               std::vector<boost::tribool> const& aComplexities,
                               std::vector<boost::tribool> const& aVariableSizes)
    : PortProperties(aTypes, std::vector<PortOperator>(aOperators.begin(), aOperators.end()), aRanges, aDimensions,
                     aComplexities, aVariableSizes)
{
}

PortProperties::PortProperties(SignalType const& aType, PortOperator const& aOperator, SignalRange const& aRange,
                               SignalDimensions const& aDimensions, boost::tribool const& aIsComplex,
                               boost::tribool const& aIsVariableSize)
{
    fSignals.emplace_back(aType, aOperator, aDimensions, aIsComplex, aIsVariableSize, aRange);
}

// The test for an empty list is needed because all_of is true when there is nothing to check.
bool PortProperties::allTypesAreKnown() const
{
    return !empty() && std::ranges::all_of(fSignals, &Signal::isTypeKnown);
}

boost::tribool PortProperties::allTypesAreSame() const
{
    // A single signal agrees with itself even while its type is unknown, so this test must come
    // before the one for known types. An empty list falls through to the next line and gives
    // indeterminate.
    if (size() == 1) return true;
    if (!allTypesAreKnown()) return boost::indeterminate;
    return std::ranges::all_of(
        fSignals, [&](Signal const& aSignal) { return isEqual(aSignal.DataType(), fSignals.front().DataType()); });
}

// Gives no list at all if a single type is unknown, so a caller never gets a list with gaps. The
// result has one entry for each signal, in port order.
boost::optional<std::vector<fxpDataTypeProp>> PortProperties::getKnownSignalTypes_BoolToUint8() const
{
    if (!allTypesAreKnown()) return {};
    std::vector<fxpDataTypeProp> types;
    for (Signal const& signal : fSignals)
        types.push_back(isBoolean(*signal.DataType()) ? kUint8Type : *signal.DataType());
    return types;
}

Signal& PortProperties::getEditableSignalAndAppendNewSignalIfNeeded(unsigned long aIndex)
{
    // This must come before the addition below. For the largest unsigned long, aIndex + 1 would
    // wrap to 0, and the resize would empty the list.
    if (aIndex >= fSignals.max_size()) throw std::length_error("No list of signals is that long.");
    // Index 4 on a list of two signals gives five, with default signals at 2 and 3. Growing may
    // move the signals, so references taken earlier must not be used afterwards.
    if (aIndex >= size()) fSignals.resize(aIndex + 1);
    return fSignals[aIndex];
}

// aCount is a lower limit, not the final size: the list is never cut, and an index past it still
// makes the list grow. On an empty list, count 3 with index 5 gives six signals.
void PortProperties::setSignal(unsigned long aCount, unsigned long aIndex, Signal const& aSignal)
{
    Signal copy = aSignal; // it may be one of the signals, which move when the list grows
    if (size() < aCount) fSignals.resize(aCount);
    getEditableSignalAndAppendNewSignalIfNeeded(aIndex) = std::move(copy);
}

void PortProperties::setDataType(unsigned long aIndex, SignalType const& aType)
{
    edit(aIndex, &Signal::setType, aType);
}

void PortProperties::setOperator(unsigned long aIndex, PortOperator const& aOperator)
{
    edit(aIndex, &Signal::setOperator, aOperator);
}

void PortProperties::setDimensions(unsigned long aIndex, SignalDimensions const& aDimensions)
{
    edit(aIndex, &Signal::setDimensions, aDimensions);
}

void PortProperties::setIsComplex(unsigned long aIndex, boost::tribool const& aIsComplex)
{
    edit(aIndex, &Signal::setIsComplex, aIsComplex);
}

void PortProperties::setIsVariableSize(unsigned long aIndex, boost::tribool const& aIsVariableSize)
{
    edit(aIndex, &Signal::setIsVariableSize, aIsVariableSize);
}

// Whole signals change places, so each operator stays with its own type, range and dimensions.
void PortProperties::reverse() { std::ranges::reverse(fSignals); }

} // namespace DatatypeRules
