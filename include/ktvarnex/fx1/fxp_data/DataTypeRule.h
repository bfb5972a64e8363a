#pragma once

#include <ktvarnex/client/fxpBlockProperties.h>
#include <ktvarnex/export.h>
#include <ktvarnex/fx1/fxp_data/DataType.h>
#include <ktvarnex/fx1/fxp_data/MathControl.h>

#include <cstdint>
#include <memory>

/// Rules that choose auxiliary types and constants for generated code: containers, negation types, types for constants,
/// and correction factors for slopes.

namespace FXP {

/// The factor by which generated code must multiply a raw integer result because the slope adjustments don't cancel.
struct FractionCorrection {
    enum Kind : std::int32_t { None = 0, One = 1, PowerOfTwo = 2, Multiplier = 3 };
    std::int32_t kind = None;
    /// For `PowerOfTwo`: the factor is 2^shift in a dot product, and 2^-shift in a reciprocal or a square.
    std::int32_t shift = 0;
    alignas(8) char value[16] = {}; ///< the factor as a thin value of `type`
    fxpDataTypeProp type = {};
};

/// Answers which types an operation uses on the target of a block. The rule works on a copy of the block.
class KTVARNEX_API DataTypeRule {
public:
    explicit DataTypeRule(fxpBlockProperties const& aBlock) : fBlock(std::make_shared<fxpBlockProperties>())
    {
        fBlock->copyFrom(aBlock);
    }
    virtual ~DataTypeRule();

    /// Returns the target's `int`.
    DataType currentTargetIntT() const;
    /// Widens a type to its container on the target. With `aKeepsRange` the new bits become fraction bits, otherwise
    /// integer bits.
    DataType promoteToContainer(DataType aType, bool aKeepsRange) const;

    /// Chooses the types of a negation from `aInType` into `aOutType`. Read the operand's stored value as `aInput`,
    /// cast it into `aBetween`, negate it there and cast it into `aOutput`. That gives the stored value of `aOutType`:
    /// in a fixed-point negation the input's bias has moved into `aOutput`.
    void uminus(DataType const& aInType, DataType const& aOutType, DataType& aInput, DataType& aBetween,
                DataType& aOutput) const;

    /// Writes the shortest binary-point type that holds all values exactly; with `aToContainer` it is widened to its
    /// container. Returns false when a value is not finite, or when least significant bits had to be dropped to fit 128
    /// bits or, without `aAllowsLonger`, the target's largest integer.
    bool fullFxpPrecision(double const* aValues, unsigned long aCount, bool aAllowsLonger, bool aToContainer,
                          DataType& aType) const;
    bool fullFxpPrecision(double aValue, bool aAllowsLonger, bool aToContainer, DataType& aType) const
    {
        return fullFxpPrecision(&aValue, 1, aAllowsLonger, aToContainer, aType);
    }
    /// Sets the fixed exponent of a binary-point type to the best precision for the values. For fixed point it then
    /// drops the fraction bits that are zero in all of them. Double, single and half stay unchanged. Throws for a type
    /// with a slope adjustment or bias, and for no values.
    static void bestPrecision(double const* aValues, unsigned long aCount, DataType& aType);
    static void bestPrecision(double aValue, DataType& aType) { bestPrecision(&aValue, 1, aType); }

    // These compute the correction of an operation. Its kind is `None` with `aSkips`, when a type has a bias, and for a
    // double or single output. They return null, or the diagnostic that stopped the quantization of the factor. The dot
    // product writes the factor's type to `aCorrectionType` instead of into the correction.

    tssvDiagnosticImpl* dotProductFractionCorrection(bool aSkips, fxpDataTypeProp const* aOutType,
                                                     fxpDataTypeProp const* aFirstType,
                                                     fxpDataTypeProp const* aSecondType,
                                                     FractionCorrection* aCorrection, fxpDataTypeProp* aCorrectionType);
    tssvDiagnosticImpl* getFractionCorrectionForReciprocal(bool aSkips, fxpDataTypeProp const& aInType,
                                                           fxpDataTypeProp const& aOutType,
                                                           FractionCorrection& aCorrection);
    tssvDiagnosticImpl* getFractionCorrectionForSquare(bool aSkips, fxpDataTypeProp const& aInType,
                                                       fxpDataTypeProp const& aOutType, MathMode const& aMode,
                                                       FractionCorrection& aCorrection);

    /// These choose the types of the gain factor and of the lookup table for a conversion from magnitude and angle to a
    /// complex number. Fixed point keeps its word length and gets the range [-1, 1) and [-2, 2) respectively.
    void GetMagAng2CmpxKFactorDTypeProp(fxpDataTypeProp const* aInType, fxpDataTypeProp& aOutType) const;
    void GetMagAng2CmpxLutDTypeProp(fxpDataTypeProp const* aInType, fxpDataTypeProp& aOutType) const;

private:
    fxpProdHardware const& hardware() const;

    std::shared_ptr<fxpBlockProperties> fBlock;
};

} // namespace FXP
