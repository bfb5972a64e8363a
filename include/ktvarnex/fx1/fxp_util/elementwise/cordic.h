#pragma once

#include <ktplatform/message.h>
#include <ktvarnex/client/fxpBlockProperties.h>
#include <ktvarnex/export.h>
#include <ktvarnex/type_basic/fxpArrayProp.h>
#include <ktvarnex/type_basic/modes.h>

#include <string>

/// Sine, cosine, arctangent and polar to Cartesian as fixed-point hardware computes them: with shifts, additions and a
/// table of angles (CORDIC). A block prepares the table and the gain once, in a type of its choice:
///
///     fxp_cordic_getLutData(block, 14, table, &tableType);
///     fxp_cordic_getKFactor(block, 14, gain, &tableType);
///     fxpCordicSinCos(block, block, sines, cosines, &out, angles, &in, &tableType, gain, table, &choices, 2, 14);
///
/// If the table and the output are both fixed point, this example needs one scaling for both: see `fxpCordicSinCos`.
///
/// Angles are accumulated in the table's type, and the table has one entry for each iteration. Inputs are real, and no
/// array has a slope or a bias. An input of one element serves all output elements. Every result is logged, in the
/// output's stored type.
///
/// The operations throw a diagnostic that the client returns, as an `IException`; the elements before it stay written.
/// An error that the client only holds (its hold-error flag) doesn't stop them, but all later results are meaningless.

/// Returns the gain by which a vector must be scaled so that `aIterations` rotations keep its length. The gain is 1 for
/// fewer than one iteration.
KTVARNEX_API double fxp_cordic_getDblKFactor(int aIterations);
/// Writes that gain as one element of `aType`, rounded to the nearest and saturated.
KTVARNEX_API tssvDiagnosticImpl* fxp_cordic_getKFactor(fxpBlockProperties* aBlock, int aIterations, char* aOut,
                                                       fxpDataTypeProp const* aType);

/// Writes atan(2^-i) for each i below `aCount`, and returns null.
KTVARNEX_API tssvDiagnosticImpl* fxp_cordic_getDblLutData(int aCount, double* aOut);
/// Writes the same angles as elements of `aType`, rounded to the nearest and saturated.
KTVARNEX_API tssvDiagnosticImpl* fxp_cordic_getLutData(fxpBlockProperties* aBlock, int aCount, char* aOut,
                                                       fxpDataTypeProp const* aType);

/// Computes sines and cosines. Angles are in radians and must lie in [-2 pi, 2 pi). `aOutArray` describes both outputs.
///
/// | mode | writes                                                                                               |
/// | 0    | sines into the first output                                                                          |
/// | 1    | cosines into the second output                                                                       |
/// | 2    | both; the cosines are logged to `aCosineBlock`                                                       |
/// | 3    | cosine + i sine into the first output: two parts an element, whatever the output's complex flag says |
///
/// Any other mode only checks the arrays.
///
/// The gain is one value of the table's type. It is cast if only one of that type and the output's type is floating, or
/// only one is a scaled double. Otherwise its bits are taken for a value of the output's type, so a fixed-point gain
/// must be quantised with the output's scaling.
KTVARNEX_API void fxpCordicSinCos(fxpBlockProperties* aBlock, fxpBlockProperties* aCosineBlock, void* aFirstOut,
                                  void* aSecondOut, fxpArrayProp_tag const* aOutArray, void const* aAngles,
                                  fxpArrayProp_tag const* aAngleArray, fxpDataTypeProp const* aTableType,
                                  void const* aGain, void const* aTable, fxpOperationChoices const* aChoices, int aMode,
                                  unsigned int aIterations);

/// Writes the angle of each point (x, y), from -pi to pi; the origin gives 0. Both coordinates are cast into the type
/// of y, which in fixed point is made signed and gets two more integer bits. So x must fit that type, and the type
/// needs fraction bits: for (1, 2) in plain int16 the angle is 36 degrees off, and with six fraction bits 0.3. A double
/// or single that isn't finite is reported.
KTVARNEX_API void fxpCordicATan2(fxpBlockProperties* aBlock, void* aOut, fxpArrayProp_tag const* aOutArray,
                                 void const* aY, void const* aX, fxpArrayProp_tag const* aYArray,
                                 fxpArrayProp_tag const* aXArray, void const* aTable, fxpDataTypeProp const* aTableType,
                                 fxpOperationChoices const* aChoices, unsigned int aIterations);

/// Converts magnitudes and angles into x + i y. It writes two parts for each element, whatever the output's complex
/// flag says. Angles must lie in [-2 pi, 2 pi).
///
/// A magnitude is cast into the output's type, to the nearest and saturated. It grows by 1 / gain while it is rotated,
/// so that type needs room for 1.65 times the magnitude. `aCorrectsGain` multiplies the results by the gain, which is
/// not read otherwise. The second block isn't used.
KTVARNEX_API void fxpCordicPol2Cart(fxpBlockProperties* aBlock, fxpBlockProperties* aSecondBlock, void* aOut,
                                    fxpArrayProp_tag const* aOutArray, void const* aMagnitudes,
                                    fxpArrayProp_tag const* aMagnitudeArray, void const* aAngles,
                                    fxpArrayProp_tag const* aAngleArray, void const* aGain,
                                    fxpDataTypeProp const* aGainType, void const* aTable,
                                    fxpDataTypeProp const* aTableType, fxpOperationChoices const* aChoices,
                                    unsigned int aIterations, bool aCorrectsGain);

namespace Tessaril::blocks {

/// The message for an angle outside [-2 pi, 2 pi). Its argument is the block's identifier.
struct CordicAngleOutOfRange : resource_core::BaseMsgID {
    explicit CordicAngleOutOfRange(std::u16string const& aIdentifier)
        : BaseMsgID("Tessaril:blocks", "CordicAngleOutOfRange", aIdentifier)
    {
    }
};

} // namespace Tessaril::blocks
