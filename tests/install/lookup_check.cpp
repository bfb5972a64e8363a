/*
 * Looks up one input, 2, between the breakpoints 0 and 8, with every step small enough to follow
 * by hand. The first check compares the one- and two-dimensional rules on a shared table, the
 * second finds index and fraction separately, and the third examines the breakpoints themselves.
 */
#include "checks.h"

#include <ktvarnex/ktvarnex.h>

#include <cstdint>

using namespace ktvarnex;

static constexpr fxpDataTypeProp kWord = makeFixedPoint(true, 16);
static constexpr fxpOperationChoices kChoices = {FXP_ROUND_FLOOR, FXP_OVERFLOW_SATURATE, 2};
static constexpr std::int16_t kPoints[] = {0, 8}, kInput = 2;

// The total is set together with rows and columns, so that the three always agree.
static fxpArrayProp_tag matrixOf(fxpDataTypeProp const& aType, std::uint64_t aRows, std::uint64_t aColumns = 1)
{
    fxpArrayProp_tag array;
    fxpArrayProp_Set_Scalar(&array, false, &aType, &aType);
    array.numRows = aRows;
    array.numColumns = aColumns;
    array.numElements = aRows * aColumns;
    return array;
}

static const Check tables("table lookups", [] {
    // The input is a quarter of the way from 0 to 8. Below and nearest take the entry at 0, above
    // the one at 8. Interpolation gives 0.25 * 40 = 10, and in two dimensions 0.25 * 40 + 0.25 *
    // 400 = 110. Extrapolation changes nothing, as the input is inside the range.
    const struct {
        Lookup1D* inOne;
        Lookup2D* inTwo;
        int fromOne, fromTwo;
    } rules[] = {{fxpLook1DBelow, fxpLook2DBelow, 0, 0},
                 {fxpLook1DAbove, fxpLook2DAbove, 40, 440},
                 {fxpLook1DNearest, fxpLook2DNearest, 0, 0},
                 {fxpLook1DInterp, fxpLook2DInterp, 10, 110},
                 {fxpLook1DInterpExtrap, fxpLook2DInterpExtrap, 10, 110}};
    // The square is stored by columns: the first input moves by 40 and the second by 400. The
    // one-dimensional lookups see only the first two entries.
    const std::int16_t table[] = {0, 40, 400, 440};
    const fxpArrayProp_tag one = matrixOf(kWord, 1), two = matrixOf(kWord, 2), square = matrixOf(kWord, 2, 2);
    for (auto const& rule : rules) {
        // No rule expects -1, so an output that is left unwritten fails.
        std::int16_t first = -1, second = -1;
        rule.inOne(nullptr, &first, &one, &kInput, &one, kPoints, &two, table, &two, &kChoices);
        rule.inTwo(nullptr, &second, &one, &kInput, &one, &kInput, &one, kPoints, &two, kPoints, &two, table, &square,
                   &kChoices);
        if (first != rule.fromOne || second != rule.fromTwo) return false;
    }
    return true;
});

static const Check prelookup("prelookup", [] {
    fxpDataTypeProp subtractionType, fractionType;
    // Both types have to be worked out before the lookup: the fraction type describes the output
    // array, and the subtraction type is an argument.
    fxpCalculatePrelookupSubtractionType(nullptr, &kWord, &kWord, &subtractionType, &kChoices);
    fxpDetermineCommonFractionDataType(0, nullptr, nullptr, &kWord, &kWord, &fractionType);
    const fxpArrayProp_tag one = matrixOf(kWord, 1), two = matrixOf(kWord, 2),
                           fractionArray = matrixOf(fractionType, 1);
    std::int16_t index = -1;
    std::uint16_t fraction = 0;
    bool isOutOfRange = false;
    fxpPreLookup(nullptr, nullptr, &index, &one, nullptr, nullptr, &fraction, &fractionArray, &isOutOfRange, &kInput,
                 &one, kPoints, &two, &kChoices, kSearchBinary, kInterpLinear, kExtrapClip,
                 fxpDetermineLookupndIndexOnly(kInterpLinear, kExtrapClip), false, 0, false, 1, false, false,
                 &subtractionType, nullptr, nullptr, 0);
    // The fraction is 2 / 8 = 0.25, which is 0x2000 with 15 fraction bits.
    return index == 0 && fraction == 0x2000 && !isOutOfRange;
});

static const Check breakpoints("breakpoint checks", [] {
    constexpr int kInt16 = 4;
    const TSTypeSys::DataTypeTable table;
    // Both start at 0, but good points leave the first at 0 and set the second to -1. A caller
    // must not test the two results in the same way.
    int position = 0, positionById = 0;
    bool isEven = false, isEvenToo = false, isPowerOfTwo = false;
    unsigned int exponent = 0;
    fxpBreakPointsCheckMono(nullptr, &kWord, kPoints, 2, &kWord, position);
    UnifiedBreakPointsCheckStrictMonoHelper(&table, kInt16, kPoints, 2, kInt16, positionById);
    fxpBreakPointsCheckEvenSpace(nullptr, &kWord, kPoints, 2, &isEven, &kWord);
    fxpCheckPower2Evenspacing(nullptr, &kWord, &kWord, kPoints, 2, &isEvenToo, &isPowerOfTwo, &exponent);
    // The spacing is 8 - 0, which is 2 to the power 3, hence the exponent.
    return position == 0 && positionById == -1 && isEven && isEvenToo && isPowerOfTwo && exponent == 3;
});
