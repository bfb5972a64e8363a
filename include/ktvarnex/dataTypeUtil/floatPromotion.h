#pragma once

#include <ktvarnex/client/VarnexClientInterface.h>
#include <ktvarnex/export.h>
#include <ktvarnex/type_basic/fxpDataTypeProp.h>

#include <cstdint>

/// Whether an operation on mixed types is computed in floating point, and in which format.

/// Whether the result is floating: yes, no (then it is fixed point), or not decided.
enum fxpDtRuleFloatPtStatus : std::int32_t {
    FXP_DTRULE_FLOATPT_YES = 0,
    FXP_DTRULE_FLOATPT_NO = 1,
    FXP_DTRULE_FLOATPT_UNDECIDED = 2,
};

namespace ktvarnex {

/// The floating formats in ascending order. Where two meet, the larger one is used.
enum class FloatPriority : std::int32_t { Half = 0, Single = 1, Double = 2 };

} // namespace ktvarnex

namespace DatatypeRules {

/// Whether one type, or several together, need floating point, and in which format. A fixed-point type has a priority
/// too: the least format that it needs when it is combined with a floating type.
struct KTVARNEX_API FloatingPointPromotionResult {
    using DataTypePriority = ktvarnex::FloatPriority;

    bool needPromoteToFloat() const { return status == FXP_DTRULE_FLOATPT_YES; }
    bool isOutputType(DataTypePriority aPriority) const { return needPromoteToFloat() && priority == aPriority; }
    /// Writes the floating type. A result that isn't floating leaves the record as it is.
    void toOutputFxpDataType(fxpDataTypeProp& aType) const;
    void toOutputFxpDataType(fxpDataTypeProp& aType, fxpDtRuleFloatPtStatus& aStatus) const
    {
        toOutputFxpDataType(aType);
        aStatus = status;
    }
    bool operator==(FloatingPointPromotionResult const&) const = default;

    DataTypePriority priority = DataTypePriority::Half;
    fxpDtRuleFloatPtStatus status = FXP_DTRULE_FLOATPT_NO;
};

/// A promotion rule gives a result for each operand type and combines the results in pairs. The client may be null.
class KTVARNEX_API FloatingPointPromotionRule {
public:
    virtual ~FloatingPointPromotionRule();
    virtual FloatingPointPromotionResult resultForType(VarnexClientInterface const* aClient,
                                                       fxpDataTypeProp const& aType) const = 0;
    virtual FloatingPointPromotionResult combineResults(VarnexClientInterface const* aClient,
                                                        FloatingPointPromotionResult const& aFirst,
                                                        FloatingPointPromotionResult const& aSecond) const = 0;
};

/// The priority of a half or a fixed-point type under the client's custom float output rule. Rule 0 gives single, rule
/// 2 half, and rule 1 single only if `typeExceedsHalf`. A null client gives half.
KTVARNEX_API ktvarnex::FloatPriority floatPriorityFromCustomRule(VarnexClientInterface const* aClient,
                                                                 fxpDataTypeProp const& aType);

/// Raises half to single unless the client computes in half. Without a client the process-wide switch decides.
KTVARNEX_API void adjustHalfPriorityForStrictHalf(VarnexClientInterface const* aClient,
                                                  ktvarnex::FloatPriority& aPriority);

/// Whether single precision could change the result of a cast that has this net scaling and this type on one side.
KTVARNEX_API bool typeExceedsSingle(fxpDataTypeProp const& aType, double aNetSlope, double aNetSlopeAdjustment,
                                    double aNetBias);

/// Whether a type's stored integers or real-world values are too large for half precision. Rounding is not considered.
KTVARNEX_API bool typeExceedsHalf(fxpDataTypeProp const& aType);

/// The floating type in which a product or quotient is computed that involves these three types, in any order.
KTVARNEX_API fxpDataTypeProp getMixedFloatMulDivOperationType(VarnexClientInterface const* aClient,
                                                              fxpDataTypeProp const& aFirst,
                                                              fxpDataTypeProp const& aSecond,
                                                              fxpDataTypeProp const& aThird);

} // namespace DatatypeRules
