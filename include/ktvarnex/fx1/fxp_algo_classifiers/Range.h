#pragma once

#include <ktvarnex/export.h>
#include <ktvarnex/number/Number.h>

#include <optional>

namespace VARNEX {

/// The values that the source of a cast can take, for `CastOracle`: a closed interval in one type. A boolean type is
/// replaced by one unsigned bit.
///
/// The client must outlive the range; a null pointer stands for the null client. An invalid type throws
/// `std::invalid_argument`, as it does for a `Number`.
class KTVARNEX_API Range {
public:
    /// Casts `aMin` and `aMax` into the type, rounding to nearest and saturating. The casts run under a
    /// `TemporarySilenceReportSatOverflow`, which suppresses overflow diagnostics; the client's event handlers may
    /// still be called. With `aIsIntegral` the caller promises that all real-world values are integers.
    Range(VarnexClientInterface* aClient, double aMin, double aMax, fxpDataTypeProp aType, bool aIsIntegral);
    /// The full range of the type, from `getLowestValue` to `getMaxValue`. `is_integral` is false.
    Range(VarnexClientInterface* aClient, fxpDataTypeProp aType);
    Range(Range const&) = default;
    Range(Range&&) noexcept = default;
    /// Copies the other range's type and client as well as its ends.
    Range& operator=(Range aOther) noexcept;

    fxpDataTypeProp getDataType() const { return fType; }
    Number const& getMin() const { return fEnds->min; }
    Number const& getMax() const { return fEnds->max; }
    double getMinAsDouble() const { return getMin().getRWDoubleValue(); }
    double getMaxAsDouble() const { return getMax().getRWDoubleValue(); }
    bool is_integral() const { return fIsIntegral; }
    /// Whether the ends are the limits of the type.
    bool isFullDtpRange() const;

    /// Returns an unsigned one-bit integer for a boolean type, and any other type unchanged.
    static fxpDataTypeProp constructNonBoolType(fxpDataTypeProp const& aType);
    /// The lowest and the largest finite value of a type. For a half they are returned as doubles. A scaled double can
    /// store any finite double, whatever its word length. The client receives no overflow event.
    static Number getLowestValue(fxpDataTypeProp const& aType, VarnexClientInterface* aClient);
    static Number getMaxValue(fxpDataTypeProp const& aType, VarnexClientInterface* aClient);

private:
    struct Ends {
        Number min, max;
    };

    fxpDataTypeProp fType;
    /// Never empty. Assigning a `Number` would keep its old type, so an assignment constructs the ends anew.
    std::optional<Ends> fEnds;
    bool fIsIntegral;
};

} // namespace VARNEX
