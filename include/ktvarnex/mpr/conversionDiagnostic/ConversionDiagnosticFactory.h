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
/// The value and the reference may have any two types. The error of two doubles is computed in double arithmetic, that
/// of every other pair exactly.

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

/// Diagnoses single elements. Each call reads the two buffers anew and changes no state, so threads may share the
/// object.
///
/// `aRealPart` chooses between the real and the imaginary part. The imaginary part of real data always has error 0 and
/// is within tolerance, whatever the index. Otherwise an element outside the dimensions throws `std::out_of_range`.
class KTVARNEX_API ConversionDiagnosticInterface {
public:
    virtual ~ConversionDiagnosticInterface() = default;

    /// The index counts elements from 0, in column-major order.
    virtual ConversionDiagnosticResult diagnoseElementAtIndex(unsigned long aIndex, bool aRealPart) const = 0;
    /// Takes one subscript for each dimension, counted from 0, and ignores further ones.
    virtual ConversionDiagnosticResult diagnoseElementAtSubscripts(std::vector<unsigned long> const& aSubscripts,
                                                                   bool aRealPart) const = 0;
};

/// Holds the tolerances and makes diagnostic objects, which may outlive the factory.
class KTVARNEX_API ConversionDiagnosticFactory {
public:
    /// An error must meet every tolerance that is given. The relative tolerance is multiplied by the magnitude of the
    /// reference. The bit tolerance is multiplied by the weight of the least significant bit of the value, which for a
    /// floating-point value is the spacing of its type at that value. A decimal slope or bias is a rounded double, and
    /// no tolerance is missed by that rounding error alone.
    ConversionDiagnosticFactory(ktboost::optional<double> aAbsoluteTolerance,
                                ktboost::optional<double> aRelativeTolerance,
                                ktboost::optional<double> aErrorInBitTolerance);

    ktboost::optional<double> getAbsoluteTolerance() const { return fAbsoluteTolerance; }
    ktboost::optional<double> getRelativeTolerance() const { return fRelativeTolerance; }
    ktboost::optional<double> getErrorInBitTolerance() const { return fErrorInBitTolerance; }

    /// The result borrows the two buffers and copies everything else. The buffers need not be aligned; complex ones
    /// interleave real and imaginary parts, and a null one counts as NaN throughout. No dimensions mean one element.
    ///
    /// Throws `std::invalid_argument` for a fixed-point or scaled-double type whose word length is below 1, whose slope
    /// adjustment is not positive and finite, or whose bias is not finite.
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
