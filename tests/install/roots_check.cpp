/*
 * Checks square roots and CORDIC functions on 32-bit values with 24 fraction bits. The roots of 4
 * and -4 must be exact, while the reciprocal root and the CORDIC results only have to be near. The
 * CORDIC check is a chain: table and gain feed the sine and cosine, and these feed the arctangent,
 * which must give the first angle back.
 */
#include "checks.h"

#include <ktvarnex/ktvarnex.h>

#include <cmath>
#include <cstdint>

static constexpr fxpOperationChoices kChoices = {FXP_ROUND_NEAR, FXP_OVERFLOW_SATURATE, 2};
static constexpr fxpDataTypeProp kType = ktvarnex::makeFixedPoint(true, 32, -24);
static constexpr std::int32_t kOne = 1 << 24, kFour = 4 * kOne;

static fxpArrayProp_tag scalar(bool aIsComplex = false)
{
    fxpArrayProp_tag array;
    fxpArrayProp_Set_Scalar(&array, aIsComplex, &kType, &kType);
    return array;
}

// Dividing by kOne turns the stored integer into its real value. The tolerance of 1e-5 is about
// 168 steps of the type.
static bool isNear(std::int32_t aStored, double aValue) { return std::fabs(double(aStored) / kOne - aValue) < 1e-5; }

static const Check roots("roots", [] {
    const fxpArrayProp_tag array = scalar();
    // The square of a value with 24 fraction bits has 48, so this type holds the square of the
    // root 2 exactly.
    const fxpDataTypeProp squares = ktvarnex::makeFixedPoint(true, 64, -48);
    const std::int32_t minusFour = -kFour;
    std::int32_t root = 0, signedRoot = 0, reciprocal = 0;
    fxpScalarOversized in = {{kFour}}, out = {};
    fxpDataTypeProp fraction = ktvarnex::makeFixedPoint(false, 32, -32);
    int shift = 0;
    FXP_FLAGS::NormBranch branch = FXP_FLAGS::NORM_REFUSED;
    // The operands of && run from left to right, so each output is compared only after the call
    // that writes it has returned null.
    return fxpSqrtCheckParams(nullptr, &array, &array) == nullptr &&
           fxpSqrtSlopeBiasError(nullptr, &array, &array) == nullptr &&
           fxpSqrt(nullptr, &root, &array, &kFour, &array, &squares, &kChoices) == nullptr && root == 2 * kOne &&
           fxpSqrtScalar(nullptr, &out, &array, &in, &array, &squares, &kChoices) == nullptr &&
           out.FixPt[0] == 2 * kOne &&
           fxpSignedSqrt(nullptr, &signedRoot, &array, &minusFour, &array, &kType, &kChoices) == nullptr &&
           signedRoot == -2 * kOne &&
           fxpRcpSqrt(nullptr, &reciprocal, &array, &kFour, &array, &kType, &kChoices, 1, 3) == nullptr &&
           isNear(reciprocal, 0.5) && fxpNormalizationAssignment(nullptr, &kType, fraction, shift, branch) == nullptr &&
           shift == 4 &&
           TessarilFixedPoint::util::fxpSqrt_negativeinputnotsupported(u"a").fId !=
               TessarilFixedPoint::util::fxpSqrt_complexinputnotsupported(u"a").fId;
});

static const Check cordic("CORDIC", [] {
    // The table has one angle for each iteration, so its size, the gain and the calls must all use
    // this count. After 22 iterations the angle left over is below 1e-6, well within the tolerance
    // of isNear.
    constexpr int kIterations = 22;
    const fxpArrayProp_tag array = scalar(), complex = scalar(true);
    std::int32_t table[kIterations], gain = 0, sine = 0, cosine = 0, angle = 0, point[2] = {};
    double firstAngle = 0;
    fxp_cordic_getDblLutData(1, &firstAngle);
    // The table and the gain must be filled first, as the three operations below read them.
    fxp_cordic_getLutData(nullptr, kIterations, reinterpret_cast<char*>(table), &kType);
    fxp_cordic_getKFactor(nullptr, kIterations, reinterpret_cast<char*>(&gain), &kType);
    fxpCordicSinCos(nullptr, nullptr, &sine, &cosine, &array, &kOne, &array, &kType, &gain, table, &kChoices, 2,
                    kIterations);
    // Feeding back the sine and cosine of 1 has to return the angle 1, which tests both directions
    // against each other.
    fxpCordicATan2(nullptr, &angle, &array, &sine, &cosine, &array, &array, table, &kType, &kChoices, kIterations);
    // Magnitude 4 at angle 1 becomes a complex point, real part first; 4 * cos(1) is about 2.16.
    fxpCordicPol2Cart(nullptr, nullptr, point, &complex, &kFour, &array, &kOne, &array, &gain, &kType, table, &kType,
                      &kChoices, kIterations, true);
    return isNear(table[0], firstAngle) && isNear(gain, fxp_cordic_getDblKFactor(kIterations)) &&
           isNear(sine, std::sin(1.0)) && isNear(angle, 1.0) && isNear(point[0], 4 * std::cos(1.0)) &&
           Tessaril::blocks::CordicAngleOutOfRange(u"a").fComponent == "Tessaril:blocks";
});
