#pragma once

#include "fx1/fxp_algo_classifiers/BitSpan.h"
#include "ownNames.h"

#include <ktvarnex/dataTypeUtil/typeRelations.h>
#include <ktvarnex/type_basic/dataType.h>
#include <ktvarnex/type_basic/modes.h>

#include <string>
#include <vector>

/// The steps of which an addition or subtraction is built, and the rewriting of their chains into a canonical form.
namespace FXP {

enum class AlgoOperationKind : std::int32_t { cast, reinterpret, add, minus };

struct AlgoOperation {
    /// Normalizes the slope of the type. The default modes are those of a reinterpretation.
    AlgoOperation(AlgoOperationKind aKind, fxpDataTypeProp const& aType, fxpModeRounding aRounding = FXP_ROUND_FLOOR,
                  fxpModeOverflow aOverflow = FXP_OVERFLOW_WRAP);

    bool isReinterpret() const { return kind == AlgoOperationKind::reinterpret; }

    /// Kind, overflow mode, rounding mode and type: "[C]_s_n_int8".
    std::string text() const;

    AlgoOperationKind kind;
    fxpDataTypeProp type; ///< the destination, or the accumulator of a sum or difference
    fxpModeRounding rounding;
    fxpModeOverflow overflow;
};

/// Casts and reinterpretations, in the order in which a value passes them.
using CastChain = std::vector<AlgoOperation>;

/// The same type with its slope adjustment in [1, 2), if that is positive and finite.
fxpDataTypeProp withNormalizedSlope(fxpDataTypeProp aType);

/// Whether every value of the second type is a value of the first. False for a type too large to analyse.
inline bool contains(fxpDataTypeProp const& aFirst, fxpDataTypeProp const& aSecond)
{
    return hasAnalyzableSize(aFirst) && hasAnalyzableSize(aSecond) && fxpDataTypeSupersetsDataType(&aFirst, &aSecond);
}

/// Rewrites a port's chain so that it consists of casts that can change a value. Its reinterpretations are moved to the
/// front and become `aPortType`. Returns false, with the work half done, when one of them cannot be moved.
bool normalizeInputChain(CastChain& aChain, fxpDataTypeProp& aPortType);

/// The same for the chain after the accumulator. Its reinterpretations are moved to the end and dropped there.
bool normalizeOutputChain(CastChain& aChain, fxpDataTypeProp const& aAccumulator);

/// Returns the rounding mode of a cast from `aSource`. If exactly one side is a double or a single, the simplest mode
/// is replaced by the concrete mode that it stands for.
fxpModeRounding resolveSimplest(AlgoOperation const& aCast, fxpDataTypeProp const& aSource);

} // namespace FXP
