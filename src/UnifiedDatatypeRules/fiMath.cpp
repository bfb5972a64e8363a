/*
 * Checks the operand types of fixed-point object math and derives the result types. Each check
 * reports through throwDiagnostic, so a rejected type leaves as a host exception. Operands have to
 * pass through alignFiMathInputModes before specifiedFiType, which looks only at the first one's
 * mode.
 */
#include "UnifiedDatatypeRules/fiMath.h"

#include "ownNames.h"

#include <ktplatform/diagnostic.h>
#include <ktvarnex/UnifiedDatatypeRules/SumRules/SumRuleInterface.h>
#include <ktvarnex/type_basic/dataType.h>

#include <algorithm>
#include <string>

namespace DatatypeRules {

void throwDiagnostic(resource_core::BaseMsgID const& aMessage)
{
    tssvThrowIExceptionFromDiagnostic(tssvCreateDiagnostic(aMessage, ""), nullptr);
}

void rejectBooleanAndHalf(std::initializer_list<fxpDataTypeProp> aTypes)
{
    if (std::ranges::any_of(aTypes, isBoolean)) throwDiagnostic({"fixed:fi", "unsupportedBooleanMath"});
    if (std::ranges::any_of(aTypes, isHalf)) throwDiagnostic({"fixed:fi", "unsupportedFloat16Math"});
}

void rejectSlopeAndBias(fxpDataTypeProp const& aType, char const* aOperation)
{
    if (!isBinaryPoint(aType)) throwDiagnostic({"fixed:fi", "mathModeSlopeBiasNotDefined", std::string(aOperation)});
}

void checkMaxSumWordLength(fxpDataTypeProp const& aType, boost::optional<int> aMaximum)
{
    // No maximum means no limit, and a length equal to the maximum passes: with a maximum of 128,
    // 129 bits throw.
    if (isFixedPointOrScaledDouble(aType) && aMaximum && aType.wordLength > *aMaximum)
        throwDiagnostic(fixed::fi::maxSumWordLengthExceeded(*aMaximum, aType.wordLength));
}

void validateFiMathInputs(fxpDataTypeProp const& aFirst, fxpDataTypeProp const& aSecond)
{
    // This runs before the comparison of modes, so a boolean beside a fixed-point type gives the
    // boolean message and not the one for mixed math.
    rejectBooleanAndHalf({aFirst, aSecond});
    if (aFirst.mode != aSecond.mode) throwDiagnostic({"fixed:fi", "unsupportedFiMixedMath"});
    rejectSlopeAndBias(aFirst, "Product");
    rejectSlopeAndBias(aSecond, "Product");
}

void alignFiMathInputModes(FixedOpFloatingYields aPolicy, fxpDataTypeProp& aFirst, fxpDataTypeProp& aSecond)
{
    // The modes ascend as fixed point, scaled double, double, single, and then boolean and half.
    fxpDataTypeProp& lower = aFirst.mode < aSecond.mode ? aFirst : aSecond;
    // For equal modes both conditions are false, yet the two references still name different
    // operands.
    fxpDataTypeProp& higher = aFirst.mode < aSecond.mode ? aSecond : aFirst;
    // Booleans and halves come last in the order, so testing the higher mode covers both operands.
    if (lower.mode == higher.mode || higher.mode > FXP_MODE_SINGLE) return;

    // The lower one can only be fixed point here. Changing just its mode keeps its word length and
    // scaling.
    if (isScaledDouble(higher))
        lower.mode = FXP_MODE_SCALED_DOUBLE;
    else if (isDoubleMode(lower) || aPolicy == FixedOpFloatingYields::FloatingPoint)
        lower = higher;
    else
        higher = lower;
}

fxpDataTypeProp specifiedFiType(fxpDataTypeProp aArchetype, fxpDataTypeProp const& aFirst,
                                fxpDataTypeProp const& aSecond)
{
    if (!isFixedPointOrScaledDouble(aFirst)) return aFirst;
    aArchetype.isSigned = isSigned(aFirst) || isSigned(aSecond);
    // Only a fixed-point archetype takes over the operands' mode.
    if (isFixedPoint(aArchetype)) aArchetype.mode = aFirst.mode;
    return aArchetype;
}

fxpDataTypeProp fiTypeInWordLengthOf(fxpDataTypeProp const& aArchetype, fxpDataTypeProp const& aFullPrecision,
                                     KeptEnd aKept)
{
    // Shortening 32 bits with exponent -20 to 16 gives exponent -20 + 32 - 16 = -4 if the most
    // significant end is kept, and -20 otherwise.
    return isFixedPointOrScaledDouble(aFullPrecision) ? changeWordLength(aFullPrecision, aArchetype.wordLength, aKept)
                                                      : aFullPrecision;
}

} // namespace DatatypeRules
