#pragma once

#include <ktvarnex/client/VarnexClientInterface.h>
#include <ktvarnex/export.h>
#include <ktvarnex/type_basic/ScalingBase.h>
#include <ktvarnex/type_basic/fxpDataTypeProp.h>
#include <ktvarnex/type_basic/modes.h>

#include <cstdint>
#include <optional>
#include <string>

namespace ktvarnex {

/// A constant for a net slope adjustment, and the type that holds it.
struct QuantizedSlope {
    fxpDataTypeProp type;
    double value;
};

} // namespace ktvarnex

namespace VARNEX {

/// The constant by which a cast between types of different slopes multiplies its input: the shortest one whose products
/// round like the exact ones, as far as the target allows. A stored integer u gives
///     u * Value() * 2^(input's fixed exponent - output's)
/// Biases are no part of it. The answer is found when it is first asked for, by one thread; the client must live on.
class KTVARNEX_API NetSlopeAdjustQuantizer {
public:
    NetSlopeAdjustQuantizer(VarnexClientInterface const& aClient, fxpDataTypeProp const& aInputType,
                            fxpDataTypeProp const& aOutputType, fxpModeRounding aRounding);
    virtual ~NetSlopeAdjustQuantizer();

    fxpDataTypeProp const& Type() const { return answer().type; }
    double Value() const { return answer().value; }

    /// Whether both give the same answer: the output's word length doesn't matter for it.
    bool operator==(NetSlopeAdjustQuantizer const& aOther) const;

    /// By how much products with the constant miss the exactly rounded ones, summed over many inputs.
    std::uint64_t absErrorFromIdeal() const;

    /// A test case, ready to compile, that asks for the same answer.
    std::string toString() const;

private:
    ktvarnex::QuantizedSlope const& answer() const;
    ktvarnex::QuantizedSlope compute() const;
    ktvarnex::QuantizedSlope search(NormalizedScaling const& aNetSlope) const;

    fxpDataTypeProp fInputType;
    fxpDataTypeProp fOutputType;
    fxpDataTypeProp fOutputContainerType; ///< as wide as products get
    fxpModeRounding fRounding;
    VarnexClientInterface const& fClient;
    int fPow2Exponent; ///< of the ratio of the slope adjustments
    bool fBiasesDiffer;
    mutable std::optional<ktvarnex::QuantizedSlope> fAnswer;
};

} // namespace VARNEX
