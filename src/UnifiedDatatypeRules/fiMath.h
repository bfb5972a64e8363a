#pragma once

#include "UnifiedDatatypeRules/ruleSteps.h"

#include <ktplatform/message.h>
#include <ktvarnex/UnifiedDatatypeRules/commonAttributes.h>

#include <initializer_list>

/// What the sums and the products of the host language's fixed-point objects ("fi") share. Their errors are the host's.
namespace DatatypeRules {

void throwDiagnostic(resource_core::BaseMsgID const& aMessage);

/// Throws if one of the types is a boolean, and after that if one is a half.
void rejectBooleanAndHalf(std::initializer_list<fxpDataTypeProp> aTypes);
/// Throws unless the type has a binary-point scaling. The message names the operation.
void rejectSlopeAndBias(fxpDataTypeProp const& aType, char const* aOperation);
/// Throws if a fixed-point or scaled-double type is longer than the maximum.
void checkMaxSumWordLength(fxpDataTypeProp const& aType, boost::optional<int> aMaximum);

/// Throws for two factors that fixed-point objects cannot multiply in full precision.
void validateFiMathInputs(fxpDataTypeProp const& aFirst, fxpDataTypeProp const& aSecond);

/// Converts two operands to one mode. Fixed point beside a scaled double becomes a scaled double, and a double beside a
/// single becomes a single. `aPolicy` decides a mix of those two groups. Booleans and halves are not changed.
void alignFiMathInputModes(FixedOpFloatingYields aPolicy, fxpDataTypeProp& aFirst, fxpDataTypeProp& aSecond);

/// The result of two aligned operands when the precision is specified: the archetype, signed if an operand is, and a
/// scaled double if they are. Floating-point operands keep their type.
fxpDataTypeProp specifiedFiType(fxpDataTypeProp aArchetype, fxpDataTypeProp const& aFirst,
                                fxpDataTypeProp const& aSecond);

/// A full-precision result in the archetype's word length. A floating-point result keeps its type.
fxpDataTypeProp fiTypeInWordLengthOf(fxpDataTypeProp const& aArchetype, fxpDataTypeProp const& aFullPrecision,
                                     KeptEnd aKept);

} // namespace DatatypeRules
