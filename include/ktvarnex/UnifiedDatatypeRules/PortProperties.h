#pragma once

#include <ktvarnex/UnifiedDatatypeRules/Signal.h>
#include <ktvarnex/export.h>

#include <cstddef>
#include <iterator>
#include <vector>

/// The inputs of a data-type rule, in the order of their ports.
namespace DatatypeRules {

class PortProperties;

/// Iterates over a `PortProperties`, which must outlive it. It holds an index, so it stays valid while the list grows.
class KTVARNEX_API PortPropertiesIterator {
public:
    using iterator_category = std::forward_iterator_tag;
    using value_type = Signal;
    using difference_type = std::ptrdiff_t;
    using pointer = Signal const*;
    using reference = Signal const&;

    PortPropertiesIterator() = default;
    PortPropertiesIterator(PortProperties const* aPorts, unsigned long aIndex) : fPorts(aPorts), fIndex(aIndex) {}

    /// Throws `std::out_of_range` at the end of the list.
    Signal const& operator*() const;
    Signal const* operator->() const { return &**this; }
    PortPropertiesIterator& operator++()
    {
        ++fIndex;
        return *this;
    }
    PortPropertiesIterator operator++(int) { return {fPorts, fIndex++}; }
    bool operator==(PortPropertiesIterator const& aOther) const { return fIndex == aOther.fIndex; }

private:
    PortProperties const* fPorts = nullptr;
    unsigned long fIndex = 0;
};

class KTVARNEX_API PortProperties {
public:
    PortProperties() = default;
    /// Makes as many signals as the longest vector has entries. Where a shorter vector has no entry, that property of
    /// the signal is unknown.
    PortProperties(std::vector<SignalType> const& aTypes, std::vector<PortOperator> const& aOperators,
                   std::vector<SignalRange> const& aRanges, std::vector<ktvarnex::SignalDimensions> const& aDimensions,
                   std::vector<ktboost::logic::tribool> const& aComplexities,
                   std::vector<ktboost::logic::tribool> const& aVariableSizes);
    PortProperties(std::vector<SignalType> const& aTypes, std::vector<MulDivOperator> const& aOperators,
                   std::vector<SignalRange> const& aRanges, std::vector<ktvarnex::SignalDimensions> const& aDimensions,
                   std::vector<ktboost::logic::tribool> const& aComplexities,
                   std::vector<ktboost::logic::tribool> const& aVariableSizes);
    /// Makes a list of one signal. The range comes third here, but last in the constructor of `Signal`.
    PortProperties(SignalType const& aType, PortOperator const& aOperator, SignalRange const& aRange,
                   ktvarnex::SignalDimensions const& aDimensions, ktboost::logic::tribool const& aIsComplex,
                   ktboost::logic::tribool const& aIsVariableSize);

    unsigned long size() const { return fSignals.size(); }
    bool empty() const { return fSignals.empty(); }
    /// Throws `std::out_of_range` past the end.
    Signal const& operator[](unsigned long aIndex) const { return fSignals.at(aIndex); }
    PortPropertiesIterator begin() const { return {this, 0}; }
    PortPropertiesIterator end() const { return {this, size()}; }
    bool operator==(PortProperties const& aOther) const { return fSignals == aOther.fSignals; }

    /// Returns false for an empty list.
    bool allTypesAreKnown() const;
    /// Returns true for a single signal, even one without a type. For any other list the result is indeterminate unless
    /// `allTypesAreKnown` is true.
    ktboost::logic::tribool allTypesAreSame() const;
    /// Returns the types, with each boolean replaced by an unsigned 8-bit integer. The result is empty unless
    /// `allTypesAreKnown` is true.
    ktboost::optional<std::vector<fxpDataTypeProp>> getKnownSignalTypes_BoolToUint8() const;

    // In the functions below, an index past the end grows the list with default-constructed signals.

    Signal& getEditableSignalAndAppendNewSignalIfNeeded(unsigned long aIndex);
    void setSignal(unsigned long aIndex, Signal const& aSignal) { setSignal(0, aIndex, aSignal); }
    /// Also grows the list to `aCount` signals. It never shrinks.
    void setSignal(unsigned long aCount, unsigned long aIndex, Signal const& aSignal);
    void setDataType(unsigned long aIndex, SignalType const& aType);
    void setOperator(unsigned long aIndex, PortOperator const& aOperator);
    void setDimensions(unsigned long aIndex, ktvarnex::SignalDimensions const& aDimensions);
    void setIsComplex(unsigned long aIndex, ktboost::logic::tribool const& aIsComplex);
    void setIsVariableSize(unsigned long aIndex, ktboost::logic::tribool const& aIsVariableSize);

    void appendSignal(Signal const& aSignal) { fSignals.push_back(aSignal); }
    void reverse();

private:
    /// Calls a setter of the signal at an index.
    template <class Value> void edit(unsigned long aIndex, void (Signal::*aSet)(Value const&), Value aValue);

    std::vector<Signal> fSignals;
};

inline Signal const& PortPropertiesIterator::operator*() const { return (*fPorts)[fIndex]; }

} // namespace DatatypeRules
