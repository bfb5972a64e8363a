#pragma once

#include <ktplatform/boost.h>
#include <ktvarnex/Range/FixptRange.h>
#include <ktvarnex/export.h>
#include <ktvarnex/type_basic/fxpDataTypeProp.h>
#include <ktvarnex/type_basic/modes.h>

#include <boost/logic/tribool.hpp>
#include <boost/optional.hpp>

#include <cstdint>
#include <vector>

/// One input of a data-type rule. Types propagate through a model step by step, so every fact about an input may still
/// be unknown: an empty optional, or an indeterminate tribool.

namespace ktvarnex {

/// One length for each dimension of a signal; an empty entry is a length that is not known yet.
using SignalDimensions = std::vector<ktboost::optional<unsigned long>>;

} // namespace ktvarnex

namespace DatatypeRules {

/// The type of an input, or the result of a rule. It is empty while the type is unknown or the rule cannot decide yet.
using SignalType = ktboost::optional<fxpDataTypeProp>;
using SignalRange = ktboost::optional<FixptRange>;

/// How an input enters its operation: multiplied, divided by, added, subtracted, or not known yet.
class PortOperator {
public:
    PortOperator() = default;
    PortOperator(MulDivOperator const& aOperator) : fCode(aOperator == MulDivOperator::MULTIPLY ? Multiply : Divide) {}
    PortOperator(fxpSign const& aSign) : fCode(aSign == FXP_SIGN_PLUS ? Plus : Minus) {}
    PortOperator(ktboost::optional<MulDivOperator> const& aOperator)
        : PortOperator(aOperator ? PortOperator(*aOperator) : PortOperator())
    {
    }
    PortOperator(ktboost::optional<fxpSign> const& aSign) : PortOperator(aSign ? PortOperator(*aSign) : PortOperator())
    {
    }

    bool isKnown() const { return fCode != Unknown; }
    /// Returns an empty optional for plus, minus and an unknown operator.
    ktboost::optional<MulDivOperator> toOptionalMulDivOperator() const
    {
        return {fCode == Multiply || fCode == Divide,
                fCode == Divide ? MulDivOperator::DIVIDE : MulDivOperator::MULTIPLY};
    }
    /// Returns an empty optional for multiply, divide and an unknown operator.
    ktboost::optional<fxpSign> toOptionalFxpSign() const
    {
        return {fCode == Plus || fCode == Minus, fCode == Minus ? FXP_SIGN_MINUS : FXP_SIGN_PLUS};
    }

    /// An unknown operator equals other unknown operators only.
    bool operator==(PortOperator const& aOther) const { return fCode == aOther.fCode; }
    bool operator==(MulDivOperator const& aOperator) const { return toOptionalMulDivOperator() == aOperator; }
    bool operator==(fxpSign const& aSign) const { return toOptionalFxpSign() == aSign; }

private:
    enum Code : std::uint32_t { Multiply, Divide, Plus, Minus, Unknown };
    Code fCode = Unknown;
};

/// What is known about one input port. `Range` caches its result: threads that share a signal need a lock.
class KTVARNEX_API Signal {
public:
    /// Makes a signal of which nothing is known. It has one dimension, of unknown length.
    Signal() = default;
    /// A range of another type is cast into the signal's type at once: its minimum is rounded down, its maximum up, and
    /// an overflow gives the type's full range.
    Signal(SignalType const& aType, PortOperator const& aOperator, ktvarnex::SignalDimensions const& aDimensions,
           ktboost::logic::tribool const& aIsComplex, ktboost::logic::tribool const& aIsVariableSize,
           SignalRange const& aRange);

    SignalType const& DataType() const { return fType; }
    bool isTypeKnown() const { return fType.has_value(); }
    PortOperator const& Operator() const { return fOperator; }
    ktvarnex::SignalDimensions const& Dimensions() const { return fDimensions; }
    ktboost::logic::tribool const& IsComplex() const { return fIsComplex; }
    ktboost::logic::tribool const& IsVariableSize() const { return fIsVariableSize; }

    /// Once the type is known, the result is never empty and has that type (for a scaled double, the fixed-point type
    /// of the same scaling): it is the given range cast into the type, or else the type's full range. Until then it is
    /// the given range. The reference is valid until the type or the range is set.
    SignalRange const& Range() const;

    void setType(SignalType const& aType);
    void setOperator(PortOperator const& aOperator) { fOperator = aOperator; }
    void setDimensions(ktvarnex::SignalDimensions const& aDimensions) { fDimensions = aDimensions; }
    void setIsComplex(ktboost::logic::tribool const& aIsComplex) { fIsComplex = aIsComplex; }
    void setIsVariableSize(ktboost::logic::tribool const& aIsVariableSize) { fIsVariableSize = aIsVariableSize; }
    void setRange(SignalRange const& aRange);
    /// Rounds both ends to the nearest values of the signal's type; they stay doubles while the type is unknown.
    void setRange(double aMinimum, double aMaximum);

    /// Compares the ranges that were given, not those that `Range` derives from them.
    bool operator==(Signal const& aOther) const;

private:
    SignalType fType;
    PortOperator fOperator;
    ktvarnex::SignalDimensions fDimensions = ktvarnex::SignalDimensions(1);
    ktboost::logic::tribool fIsComplex = ktboost::logic::indeterminate;
    ktboost::logic::tribool fIsVariableSize = ktboost::logic::indeterminate;
    SignalRange fGivenRange;
    mutable SignalRange fRangeInType; ///< the cache of `Range`
};

// In these comparisons two unknown values are equal, and an unknown value differs from every known one.

/// The override field is not compared.
KTVARNEX_API bool isEqual(SignalType const& aFirst, SignalType const& aSecond);
KTVARNEX_API bool isEqual(ktvarnex::SignalDimensions const& aFirst, ktvarnex::SignalDimensions const& aSecond);
/// Two ranges are equal if they have the same type and the same ends.
KTVARNEX_API bool isEqual(SignalRange const& aFirst, SignalRange const& aSecond);

} // namespace DatatypeRules
