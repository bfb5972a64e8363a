#pragma once

#include <ktvarnex/client/fxpBlockProperties.h>
#include <ktvarnex/export.h>
#include <ktvarnex/fx1/fxp_data/DataType.h>
#include <ktvarnex/fx1/fxp_data/MathControl.h>

#include <cstdint>
#include <memory>

namespace FXP {

/// What a raw integer result has to be multiplied by, because slope adjustments don't cancel. Generated code reads it.
struct FractionCorrection {
    enum Kind : std::int32_t { None = 0, One = 1, PowerOfTwo = 2, Multiplier = 3 };
    std::int32_t kind = None;
    std::int32_t shift = 0;         ///< of a power of two: to the left in dot products, otherwise to the right
    alignas(8) char value[16] = {}; ///< in the container of the type
    fxpDataTypeProp type = {};
};

/// Small questions about the types that an operation needs on the target of a block.
class KTVARNEX_API DataTypeRule {
public:
    explicit DataTypeRule(fxpBlockProperties const& aBlock) : fBlock(std::make_shared<fxpBlockProperties>())
    {
        fBlock->copyFrom(aBlock);
    }
    virtual ~DataTypeRule();

    DataType currentTargetIntT() const; ///< int
    /// The new bits go below the point, or with `aKeepsRange` false above it.
    DataType promoteToContainer(DataType aType, bool aKeepsRange) const;

    /// A negation casts into `aBetween`, negates there and casts into `aOutput`. Those two and `aInput` have the biases
    /// that make the result that of the types given.
    void uminus(DataType const& aInType, DataType const& aOutType, DataType& aInput, DataType& aBetween,
                DataType& aOutput) const;

    /// The shortest fixed-point type that holds all values. False for a value that isn't finite, and when the type
    /// had to be cut: to 128 bits or, unless longer ones are allowed, to the target's largest integer.
    bool fullFxpPrecision(double const* aValues, unsigned long aCount, bool aAllowsLonger, bool aToContainer,
                          DataType& aType) const;
    bool fullFxpPrecision(double aValue, bool aAllowsLonger, bool aToContainer, DataType& aType) const
    {
        return fullFxpPrecision(&aValue, 1, aAllowsLonger, aToContainer, aType);
    }
    /// Moves the binary point to where the values lose least, but not above integers.
    static void bestPrecision(double const* aValues, unsigned long aCount, DataType& aType);
    static void bestPrecision(double aValue, DataType& aType) { bestPrecision(&aValue, 1, aType); }

    // With `aSkips` there is never a correction. A diagnostic that comes back stopped the query.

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

    /// Of the gain and of the table when magnitude and angle become a complex number.
    void GetMagAng2CmpxKFactorDTypeProp(fxpDataTypeProp const* aInType, fxpDataTypeProp& aOutType) const;
    void GetMagAng2CmpxLutDTypeProp(fxpDataTypeProp const* aInType, fxpDataTypeProp& aOutType) const;

private:
    fxpProdHardware const& hardware() const;

    std::shared_ptr<fxpBlockProperties> fBlock;
};

} // namespace FXP
