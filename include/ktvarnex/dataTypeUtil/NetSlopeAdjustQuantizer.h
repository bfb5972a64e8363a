#pragma once

#include <ktvarnex/client/VarnexClientInterface.h>
#include <ktvarnex/export.h>
#include <ktvarnex/type_basic/ScalingBase.h>
#include <ktvarnex/type_basic/fxpDataTypeProp.h>
#include <ktvarnex/type_basic/modes.h>

#include <cstdint>
#include <optional>
#include <string>

/// Chooses the integer constant by which a cast between types of different slope adjustments multiplies its input.

namespace ktvarnex {

/// A constant for a net slope adjustment, and the type that holds it.
struct QuantizedSlope {
    fxpDataTypeProp type;
    double value;
};

} // namespace ktvarnex

namespace VARNEX {

/// Quantizes the ratio of the input's slope adjustment to the output's. The cast turns a stored integer u into
///     u * Value() * 2^(input's fixed exponent - output's)
/// and handles the biases separately.
///
/// For an input of up to 31 bits on a microprocessor, the quantizer searches for the shortest constant whose products
/// round like the exact ones, and settles for an inexact one if the target's integers are too short. For other
/// fixed-point casts it rounds the ratio to the input's word length (two bits for a signed one-bit input). With a
/// floating side the constant is floating.
///
/// The first query computes the result without a lock, so threads must not share an object. The client must outlive
/// the object; nothing is reported to it.
class KTVARNEX_API NetSlopeAdjustQuantizer {
public:
    NetSlopeAdjustQuantizer(VarnexClientInterface const& aClient, fxpDataTypeProp const& aInputType,
                            fxpDataTypeProp const& aOutputType, fxpModeRounding aRounding);
    virtual ~NetSlopeAdjustQuantizer();

    /// The type that holds `Value()` exactly. It has no slope adjustment and no bias.
    fxpDataTypeProp const& Type() const { return answer().type; }
    double Value() const { return answer().value; }

    /// Compares types, rounding mode and target. Biases and the word length of a fixed-point output are ignored, and
    /// the simplest rounding counts as floor.
    bool operator==(NetSlopeAdjustQuantizer const& aOther) const;

    /// The absolute error of the rounded products, in stored integers of the output, summed over about 8192 inputs.
    /// Also returns 0 where it can't measure: for a floating constant, one of more than 64 bits, or a net slope that
    /// has no rational approximation or an extreme exponent.
    std::uint64_t absErrorFromIdeal() const;

    /// Returns the source text of a test case that expects this result.
    std::string toString() const;

private:
    ktvarnex::QuantizedSlope const& answer() const;
    ktvarnex::QuantizedSlope compute() const;
    ktvarnex::QuantizedSlope search(NormalizedScaling const& aNetSlope) const;

    fxpDataTypeProp fInputType;
    fxpDataTypeProp fOutputType;
    fxpDataTypeProp fOutputContainerType; ///< the output type, with 64 bits if it is fixed point
    fxpModeRounding fRounding;
    VarnexClientInterface const& fClient;
    int fPow2Exponent; ///< the binary exponent of the ratio of the slope adjustments
    bool fBiasesDiffer;
    mutable std::optional<ktvarnex::QuantizedSlope> fAnswer;
};

} // namespace VARNEX
