/*
 * Supplies the constants of CORDIC, the gain that makes up for the growth of the vector and the
 * angle of each step, as doubles or in a given type. The typed functions take the same doubles and
 * pass them through `writeConstant`, so both forms agree up to one rounding.
 */
#include <ktvarnex/fx1/fxp_util/elementwise/cordic.h>

#include "client/clientQueries.h"

#include <ktvarnex/fx1/fxp_util/arrays/blockInputs.h>
#include <ktvarnex/type_basic/dataTypeFunctions.h>

#include <algorithm>
#include <cmath>
#include <iterator>

// Generated code holds the same constants, so they are literals and not computed.

/// Entry n is the product of 1 / sqrt(1 + 4^-i) for i below n, some of them off by one unit in the last place. Longer
/// products don't differ from the last.
static constexpr double kGains[] = {1.0,
                                    0.7071067811865475,
                                    0.6324555320336759,
                                    0.6135719910778963,
                                    0.6088339125177524,
                                    0.6076482562561681,
                                    0.6073517701412959,
                                    0.607277644093526,
                                    0.6072591122988928,
                                    0.6072544793325624,
                                    0.6072533210898752,
                                    0.6072530315291343,
                                    0.6072529591389448,
                                    0.6072529410413973,
                                    0.6072529365170103,
                                    0.6072529353859135,
                                    0.6072529351031394,
                                    0.6072529350324457,
                                    0.6072529350147724,
                                    0.607252935010354,
                                    0.6072529350092495,
                                    0.6072529350089733,
                                    0.6072529350089043,
                                    0.607252935008887,
                                    0.6072529350088827,
                                    0.6072529350088816,
                                    0.6072529350088813};

/// Entry i is the double nearest to atan(2^-i). For larger i that double is 2^-i itself.
static constexpr double kAngles[] = {
    0.7853981633974483,     0.4636476090008061,     0.24497866312686414,    0.12435499454676144,
    0.06241880999595735,    0.031239833430268277,   0.015623728620476831,   0.007812341060101111,
    0.0039062301319669718,  0.0019531225164788188,  0.0009765621895593195,  0.0004882812111948983,
    0.00024414062014936177, 0.00012207031189367021, 6.103515617420877e-05,  3.0517578115526096e-05,
    1.5258789061315762e-05, 7.62939453110197e-06,   3.814697265606496e-06,  1.907348632810187e-06,
    9.536743164059608e-07,  4.7683715820308884e-07, 2.3841857910155797e-07, 1.1920928955078068e-07,
    5.960464477539055e-08,  2.9802322387695303e-08, 1.4901161193847655e-08};

// `aStep` must not be negative. The table ends where atan(2^-i) stops differing from 2^-i in a
// double: at step 26 it is still one unit below, at step 27 the gap is too small to show. From
// step 1075 on the power underflows to 0.
static double angleOfStep(int aStep)
{
    if (aStep < std::ssize(kAngles)) return kAngles[aStep];
    // These two differ from 2^-i in their last bits.
    if (aStep == 126) return 1.175494350822288e-38;
    if (aStep == 127) return 5.87747175411144e-39;
    return std::ldexp(1.0, -aStep);
}

static tssvDiagnosticImpl* writeConstant(fxpBlockProperties* aBlock, double aValue, char* aOut,
                                         fxpDataTypeProp const* aType)
{
    // Rounding and overflow are fixed here and don't follow any choices of a call. A gain of 1.0
    // in a signed 16-bit type with 15 fraction bits would be 32768 and is stored as 32767.
    return Convert_DblToFxpDtpDoSat(aBlock, aValue, aOut, aType, FXP_ROUND_NEAR, FXP_OVERFLOW_SATURATE);
}

double fxp_cordic_getDblKFactor(int aIterations)
{
    // A negative count is treated as 0 and gives 1.0; a count of 100 gives entry 26, the last one.
    return kGains[std::clamp(aIterations, 0, int(std::size(kGains)) - 1)];
}

tssvDiagnosticImpl* fxp_cordic_getKFactor(fxpBlockProperties* aBlock, int aIterations, char* aOut,
                                          fxpDataTypeProp const* aType)
{
    return writeConstant(aBlock, fxp_cordic_getDblKFactor(aIterations), aOut, aType);
}

tssvDiagnosticImpl* fxp_cordic_getDblLutData(int aCount, double* aOut)
{
    // `aOut` needs room for `aCount` doubles; a count of 0 or less writes nothing.
    for (int step = 0; step < aCount; ++step) aOut[step] = angleOfStep(step);
    return nullptr;
}

tssvDiagnosticImpl* fxp_cordic_getLutData(fxpBlockProperties* aBlock, int aCount, char* aOut,
                                          fxpDataTypeProp const* aType)
{
    // Entries lie one type size apart, without padding, which is the spacing
    // `CordicLaneSteps::prepare` reads a table with.
    for (int step = 0; step < aCount; ++step, aOut += fxpDataTypeProp_GetSize(aType)) {
        tssvDiagnosticImpl* const diagnostic = writeConstant(aBlock, angleOfStep(step), aOut, aType);
        // An error can be held by the block while the returned diagnostic is null, so both are
        // tested. The entries before the failing one stay written, and a null result alone doesn't
        // prove that the table is complete.
        if (diagnostic != nullptr || holdsError(aBlock)) return diagnostic;
    }
    return nullptr;
}
