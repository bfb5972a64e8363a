/*
 * Tests a vector of breakpoints for strictly rising order, for even spacing and for a spacing that
 * is a power of two. The tests walk the vector through `Neighbours`, which first casts into the
 * compare type, so a verdict holds for the cast values and not for the stored ones. Verdicts go
 * out through parameters, and the returned diagnostic tells of a failed cast or type lookup. An
 * error held by the block also ends a walk, but may leave the diagnostic null.
 */
#include <ktvarnex/fx1/fxp_util/lookup/breakpointChecks.h>

#include "client/clientQueries.h"
#include "fx1/fxp_util/scalar/CastPlan.h"
#include "ownNames.h"
#include "type_basic/storedBits.h"
#include "util/exactMath.h"

#include <ktvarnex/client/typeLookup.h>
#include <ktvarnex/fx1/fxp_util/scalar/scalarSums.h>
#include <ktvarnex/type_basic/dataTypeFunctions.h>
#include <ktvarnex/type_basic/thinValue.h>

#include <cmath>
#include <cstdint>
#include <numbers>

namespace {

/// Casts one breakpoint after the other into the compare type, and keeps the last two.
class Neighbours {
public:
    // Loads only the first breakpoint, so `compare` and `distance` have a pair only after a
    // further `advance` returns true. Both types are held by reference and must outlive the
    // object. If preparing the cast fails, `advance` returns at once and keeps that diagnostic.
    Neighbours(fxpBlockProperties* aBlock, fxpDataTypeProp const& aCompareType, void const* aData, std::uint64_t aCount,
               fxpDataTypeProp const& aType)
        : fBlock(aBlock), fCompareType(aCompareType), fType(aType), fNext(static_cast<char const*>(aData)),
          fLeft(aCount)
    {
        diagnostic = fCast.prepare(aBlock, aCompareType, aType, FXP_ROUND_NEAR, FXP_OVERFLOW_SATURATE);
        advance();
    }

    /// Moves on to the next pair. False at the end of the vector, and when the client has stopped a cast.
    bool advance()
    {
        if (fLeft == 0 || isStopped()) return false;
        fLower = fUpper;
        fhpReformatThin2Fat(&fUpper, &fType, fNext);
        fNext += fxpDataTypeProp_GetSize(&fType);
        --fLeft;
        // Cast in place, so the value already has the compare type when it becomes the lower
        // neighbour.
        diagnostic = fCast.apply(fUpper, fUpper);
        return !isStopped();
    }
    bool isStopped() const { return diagnostic != nullptr || holdsError(fBlock); }

    /// 1, 0 or -1 for the lower neighbour against the upper one, and 2 with a NaN.
    int compare() const { return fxp_FAT_ValueCompareSameDT(&fLower, &fUpper, &fCompareType); }
    fxpScalarOversized distance(fxpDataTypeProp& aDistanceType) const
    {
        fxpScalarOversized value;
        fhpFsoSubtract(nullptr, &value, &aDistanceType, fUpper, &fCompareType, fLower);
        return value;
    }

    tssvDiagnosticImpl* diagnostic = nullptr;

private:
    fxpBlockProperties* const fBlock;
    fxpDataTypeProp const &fCompareType, &fType;
    char const* fNext;
    std::uint64_t fLeft;
    CastPlan fCast;
    fxpScalarOversized fLower = {}, fUpper = {};
};

// Measures each distance against the first one, without a tolerance: 0, 2, 4, 7 gives 2, 2, 3 and
// is uneven. Fewer than two breakpoints count as even. `aIsEven` isn't written if a cast stops
// before the first pair is complete.
tssvDiagnosticImpl* checkEvenSpacing(Neighbours aPair, bool& aIsEven)
{
    const bool hasSpacing = aPair.advance();
    if (aPair.isStopped()) return aPair.diagnostic;
    aIsEven = true;
    if (!hasSpacing) return nullptr;

    fxpDataTypeProp type;
    const fxpScalarOversized spacing = aPair.distance(type);
    while (aIsEven && aPair.advance()) {
        const fxpScalarOversized distance = aPair.distance(type);
        aIsEven = fxp_FAT_ValueCompareSameDT(&spacing, &distance, &type) == 0;
    }
    return aPair.diagnostic;
}

/// Exact for powers of two, and the same bits on every machine.
double binaryLogarithm(double aValue)
{
    int exponent;
    // A power of two has the mantissa 0.5: 8 is 0.5 * 2^4, which gives 4 - 1 = 3.
    return fxpFrexp(aValue, &exponent) == 0.5 ? exponent - 1 : fxpLog(aValue) / std::numbers::ln2;
}

} // namespace

tssvDiagnosticImpl* fxpBreakPointsCheckMono(fxpBlockProperties* aBlock, fxpDataTypeProp const* aCompareType,
                                            void const* aData, unsigned int aCount, fxpDataTypeProp const* aType,
                                            int& aFirstOffending)
{
    Neighbours pair(aBlock, *aCompareType, aData, aCount, *aType);
    // The constructor took breakpoint 1, so the first pair ends at 2. For 1, 3, 3 the result is 3.
    for (unsigned int position = 2; pair.advance(); ++position) {
        // Neighbours that become equal only through the cast offend too. A pair with a NaN is
        // passed over.
        if (const int order = pair.compare(); order != 0 && order != 1) continue;
        aFirstOffending = int(position);
        break;
    }
    return pair.diagnostic;
}

tssvDiagnosticImpl* UnifiedBreakPointsCheckStrictMonoHelper(TSTypeSys::DataTypeTable const* aTable, int const& aTypeId,
                                                            void const* aData, unsigned long aCount,
                                                            int const& aCompareTypeId, int& aFirstOffending)
{
    // The check writes a position only when it finds one, so -1 remains for a rising vector.
    aFirstOffending = -1;
    fxpDataTypeProp const *compareType = nullptr, *type = nullptr;
    tssvDiagnosticImpl* diagnostic =
        fxpGetDataTypeProperties_Builtin_NumericOrEnum(aTable, aCompareTypeId, &compareType);
    if (diagnostic == nullptr) diagnostic = fxpGetDataTypeProperties_Builtin_NumericOrEnum(aTable, aTypeId, &type);
    if (diagnostic != nullptr) return diagnostic;
    return fxpBreakPointsCheckMono(nullptr, compareType, aData, unsigned(aCount), type, aFirstOffending);
}

tssvDiagnosticImpl* fxpBreakPointsCheckEvenSpace(fxpBlockProperties* aBlock, fxpDataTypeProp const* aCompareType,
                                                 void const* aData, unsigned int aCount, bool* aIsEven,
                                                 fxpDataTypeProp const* aType)
{
    return checkEvenSpacing({aBlock, *aCompareType, aData, aCount, *aType}, *aIsEven);
}

tssvDiagnosticImpl* fxpCheckPower2Evenspacing(fxpBlockProperties* aBlock, fxpDataTypeProp const* aType,
                                              fxpDataTypeProp const* aCompareType, void const* aData,
                                              unsigned long aCount, bool* aIsEven, bool* aIsPowerOfTwo,
                                              unsigned int* aExponent)
{
    tssvDiagnosticImpl* const diagnostic = checkEvenSpacing({aBlock, *aCompareType, aData, aCount, *aType}, *aIsEven);
    // With an error held only by the block, the diagnostic is null and `*aIsEven` may be
    // unwritten.
    if (diagnostic != nullptr || holdsError(aBlock)) return diagnostic;
    if (!*aIsEven || aCount < 2 || isBoolean(*aCompareType)) {
        *aIsPowerOfTwo = false;
        *aExponent = 0;
        return nullptr;
    }

    // Since the spacing is even, the first pair of a fresh walk stands for all.
    Neighbours pair(aBlock, *aCompareType, aData, aCount, *aType);
    if (!pair.advance()) return pair.diagnostic;
    fxpDataTypeProp type;
    const fxpScalarOversized spacing = pair.distance(type);
    if (isFixedPoint(type)) {
        // The bits come without their type, so the exponent counts in stored units: 0.5 with 4
        // fraction bits is stored as 8 and gives 3.
        const int exponent = chunkLog2IfPowerOfTwo(&spacing);
        *aIsPowerOfTwo = exponent >= 0;
        if (*aIsPowerOfTwo) *aExponent = unsigned(exponent);
    } else if (isDoubleOrScaledDouble(type) || isSingleMode(type)) {
        // The exponent may be negative: 0.25 gives -2. It passes through int because converting a
        // negative double straight to unsigned is undefined.
        const double logarithm = binaryLogarithm(spacing.FltPt);
        *aIsPowerOfTwo = std::isfinite(logarithm) && fxpFloor(logarithm) == logarithm;
        *aExponent = std::isfinite(logarithm) ? unsigned(int(logarithm)) : 0;
    }
    return nullptr;
}
