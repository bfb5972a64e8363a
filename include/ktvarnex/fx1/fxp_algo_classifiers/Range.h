#pragma once

#include <ktvarnex/export.h>
#include <ktvarnex/number/Number.h>

#include <optional>

namespace VARNEX {

/// The values that the source of a cast can take, for `CastOracle`: a closed interval in one type. A boolean type is
/// replaced by one unsigned bit.
///
/// The client must outlive the range; null stands for the null client. A type that no `Number` can have throws as
/// `Number` does.
class KTVARNEX_API Range {
public:
    /// The ends are rounded to nearest and saturated, while the client's reports of that are switched off.
    /// `aIsIntegral` promises that only whole real-world values occur.
    Range(VarnexClientInterface* aClient, double aMin, double aMax, fxpDataTypeProp aType, bool aIsIntegral);
    /// From `getLowestValue` to `getMaxValue`, and not integral.
    Range(VarnexClientInterface* aClient, fxpDataTypeProp aType);
    Range(Range const&) = default;
    Range(Range&&) noexcept = default;
    /// Takes over the other's type and client, too.
    Range& operator=(Range aOther) noexcept;

    fxpDataTypeProp getDataType() const { return fType; }
    Number const& getMin() const { return fEnds->min; }
    Number const& getMax() const { return fEnds->max; }
    double getMinAsDouble() const { return getMin().getRWDoubleValue(); }
    double getMaxAsDouble() const { return getMax().getRWDoubleValue(); }
    bool is_integral() const { return fIsIntegral; }
    /// Whether the ends are the limits of the type.
    bool isFullDtpRange() const;

    static fxpDataTypeProp constructNonBoolType(fxpDataTypeProp const& aType);
    /// The finite limits of a type. Those of a half come as doubles; a scaled double reaches as far as the double that
    /// it stores, whatever its word length. Making them raises no event.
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
