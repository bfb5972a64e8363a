#pragma once

#include <ktplatform/boost.h>
#include <ktvarnex/export.h>
#include <ktvarnex/type_basic/fxpDataTypeProp.h>

#include <boost/optional/optional.hpp>

#include <cstdint>
#include <memory>
#include <vector>

/// Tells for each element of a buffer how far it lies from its reference, and what went wrong if that is too far:
///
///     const ConversionDiagnosticFactory halfBit({}, {}, 0.5);
///     const auto diagnostic = halfBit.getConversionDiagnosticObj(converted, type, ideal, kDoubleType, count, false);
///     const auto [error, status] = diagnostic->diagnoseElementAtIndex(3, true);
///
/// Any two types go together. Two doubles are measured in double arithmetic, every other pair exactly.

enum class ConversionDiagnosticStatus : std::uint32_t {
    /// Every tolerance is met, or value and reference are both NaN.
    WithinTolerance = 0,
    /// A tolerance is missed, and neither of the next two holds.
    PrecisionLoss = 1,
    /// A tolerance is missed, and the value is
    /// - fixed point, with an error of +1 least significant bit or more, or of less than -1;
    /// - a double or scaled double that is infinite or NaN;
    /// - an infinite single whose reference is finite.
    Overflow = 2,
    /// A tolerance is missed without an overflow, and the value is zero.
    Underflow = 3,
};

struct ConversionDiagnosticResult {
    double error; ///< value minus reference
    ConversionDiagnosticStatus status;
};

/// Reads the two buffers when it is asked and keeps no state, so threads may share it.
///
/// `aRealPart` chooses between the real and the imaginary part. The imaginary part of real data has no error, whatever
/// element is named; otherwise an element outside the shape throws `std::out_of_range`.
class KTVARNEX_API ConversionDiagnosticInterface {
public:
    virtual ~ConversionDiagnosticInterface() = default;

    /// The index counts elements from 0, in column-major order.
    virtual ConversionDiagnosticResult diagnoseElementAtIndex(unsigned long aIndex, bool aRealPart) const = 0;
    /// Takes one subscript for each dimension, counted from 0, and ignores further ones.
    virtual ConversionDiagnosticResult diagnoseElementAtSubscripts(std::vector<unsigned long> const& aSubscripts,
                                                                   bool aRealPart) const = 0;
};

class KTVARNEX_API ConversionDiagnosticFactory {
public:
    /// An error must meet every tolerance that is given. The relative one counts in magnitudes of the reference, the
    /// last one in least significant bits of the value, or for a floating value in the spacing of its type there.
    ConversionDiagnosticFactory(ktboost::optional<double> aAbsoluteTolerance,
                                ktboost::optional<double> aRelativeTolerance,
                                ktboost::optional<double> aErrorInBitTolerance);

    ktboost::optional<double> getAbsoluteTolerance() const { return fAbsoluteTolerance; }
    ktboost::optional<double> getRelativeTolerance() const { return fRelativeTolerance; }
    ktboost::optional<double> getErrorInBitTolerance() const { return fErrorInBitTolerance; }

    /// The result borrows the two buffers and copies everything else. The buffers need not be aligned; complex ones
    /// interleave real and imaginary parts, and a null one counts as NaN throughout. No dimensions mean one element.
    ///
    /// Throws `std::invalid_argument` for a fixed-point or scaled-double type without bits, with a slope adjustment
    /// that is not positive and finite, or with a bias that is not finite.
    std::unique_ptr<ConversionDiagnosticInterface>
    getConversionDiagnosticObj(void const* aValues, fxpDataTypeProp const& aValueType, void const* aReferences,
                               fxpDataTypeProp const& aReferenceType, std::vector<unsigned long> const& aDims,
                               bool aIsComplex) const;
    /// The same with one dimension of `aCount` elements.
    std::unique_ptr<ConversionDiagnosticInterface>
    getConversionDiagnosticObj(void const* aValues, fxpDataTypeProp const& aValueType, void const* aReferences,
                               fxpDataTypeProp const& aReferenceType, unsigned long aCount, bool aIsComplex) const;

private:
    ktboost::optional<double> fAbsoluteTolerance, fRelativeTolerance, fErrorInBitTolerance;
};
