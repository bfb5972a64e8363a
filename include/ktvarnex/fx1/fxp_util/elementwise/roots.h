#pragma once

#include <ktvarnex/client/fxpBlockProperties.h>
#include <ktvarnex/client/utilMessages.h>
#include <ktvarnex/export.h>
#include <ktvarnex/type_basic/fxpArrayProp.h>
#include <ktvarnex/type_basic/fxpScalarOversized.h>
#include <ktvarnex/type_basic/modes.h>

#include <cstdint>
#include <string>

/// Square roots, signed square roots and reciprocal square roots of real arrays without slope and bias.
///
/// The caller names an intermediate type. A root in floating point is taken of the input cast into that type: in single
/// precision if it is single, otherwise in double. Diagnostics from taking such a root, and from quantising it into the
/// output, are discarded. Otherwise checks, reports and returned diagnostics work as fxpConvert.h describes.
///
/// Results are logged in the output's stored type. An input of one element serves all output elements, and its root is
/// computed and logged for each. Where the client lets a complex array pass, it counts as a real array of its element
/// size.

/// Computes square roots. With a fixed-point intermediate type, every negative input is reported before anything is
/// written. A fixed-point output is then found bit by bit, by comparing squares with the input in the intermediate
/// type:
/// - Squares that the intermediate type doesn't hold are rounded, wrapped or saturated, and the root may be wrong.
/// - "Nearest" is nearest in squares, with ties downward: the integer root of 2.3125 is 1.
/// - A root that lies above the output's range, or is rounded above it, gives the output's maximum under wrap too, and
///   is reported as a saturation.
/// - A zero input is not logged.
///
/// In floating point a negative input gives NaN, without a report.
KTVARNEX_API tssvDiagnosticImpl* fxpSqrt(fxpBlockProperties* aBlock, void* aOut, fxpArrayProp_tag const* aOutArray,
                                         void const* aIn, fxpArrayProp_tag const* aInArray,
                                         fxpDataTypeProp const* aIntermediateType, fxpOperationChoices const* aChoices);

/// Computes the square root of one fat value, without any check of the arguments. Here a floating input or output
/// selects floating point, whatever the intermediate type is; `aIn` is then overwritten with its cast into that type.
KTVARNEX_API tssvDiagnosticImpl* fxpSqrtScalar(fxpBlockProperties* aBlock, fxpScalarOversized* aOut,
                                               fxpArrayProp_tag const* aOutArray, fxpScalarOversized* aIn,
                                               fxpArrayProp_tag const* aInArray,
                                               fxpDataTypeProp const* aIntermediateType,
                                               fxpOperationChoices const* aChoices);

/// Reports a complex input, or else a complex output, and then does what `fxpSqrtSlopeBiasError` does.
KTVARNEX_API tssvDiagnosticImpl* fxpSqrtCheckParams(fxpBlockProperties* aBlock, fxpArrayProp_tag const* aOutArray,
                                                    fxpArrayProp_tag const* aInArray);
/// Reports a slope adjustment or a bias in either type.
KTVARNEX_API tssvDiagnosticImpl* fxpSqrtSlopeBiasError(fxpBlockProperties* aBlock, fxpArrayProp_tag const* aOutArray,
                                                       fxpArrayProp_tag const* aInArray);

/// Computes sign(x) * sqrt(|x|), always in floating point. A complex output is allowed and gets the imaginary part 0.
KTVARNEX_API tssvDiagnosticImpl* fxpSignedSqrt(fxpBlockProperties* aBlock, void* aOut,
                                               fxpArrayProp_tag const* aOutArray, void const* aIn,
                                               fxpArrayProp_tag const* aInArray,
                                               fxpDataTypeProp const* aIntermediateType,
                                               fxpOperationChoices const* aChoices);

/// Computes 1 / sqrt(x). With a floating intermediate type, method 0 divides and any other takes Newton-Raphson
/// iterations from a first guess that is within 3.7 %. A negative input then gives a warning and NaN.
///
/// A fixed-point intermediate type always iterates; it should be signed and have five integer bits. A floating input is
/// cast into it first. A negative input is an error, and gives 0 if the client lets it pass.
///
/// Zero is reported as a division by zero and gives infinity, which a fixed-point output saturates, or wraps to 0.
KTVARNEX_API tssvDiagnosticImpl* fxpRcpSqrt(fxpBlockProperties* aBlock, void* aOut, fxpArrayProp_tag const* aOutArray,
                                            void const* aIn, fxpArrayProp_tag const* aInArray,
                                            fxpDataTypeProp const* aIntermediateType,
                                            fxpOperationChoices const* aChoices, int aMethod, unsigned int aIterations);

namespace FXP_FLAGS {

/// How the reciprocal root turns its input into an unsigned fraction.
enum NormBranch : std::int32_t {
    NORM_REFUSED = -1,    ///< 128 unsigned bits, of which an odd number of 127 or more are integer bits
    NORM_SAME_WORD = 0,   ///< the stored integer is unchanged
    NORM_DOUBLED = 1,     ///< the stored integer is shifted left by one bit, into the sign bit
    NORM_HALVED = 2,      ///< the stored integer is halved and rounded to the nearest
    NORM_LONGER_WORD = 3, ///< the stored integer is unchanged, and the word is one bit longer
    NORM_CAST = 4,        ///< the input is a fraction already and keeps its value
};

} // namespace FXP_FLAGS

/// Chooses how `fxpRcpSqrt` splits a fixed-point input into fraction * 4^aShift. Of `aNormalizedType`, the type of the
/// fraction, only the word length and the fixed exponent are set. `NORM_REFUSED` is reported as an error and leaves
/// that type unchanged.
KTVARNEX_API tssvDiagnosticImpl* fxpNormalizationAssignment(fxpBlockProperties* aBlock, fxpDataTypeProp const* aInType,
                                                            fxpDataTypeProp& aNormalizedType, int& aShift,
                                                            FXP_FLAGS::NormBranch& aBranch);

namespace TessarilFixedPoint::util {

// The messages for a negative and for a complex input. The argument of each is the block's identifier.

struct fxpSqrt_negativeinputnotsupported : resource_core::BaseMsgID {
    explicit fxpSqrt_negativeinputnotsupported(char16_t const* aIdentifier)
        : BaseMsgID(ktvarnex::kUtilComponent, "fxpSqrt_negativeinputnotsupported", std::u16string(aIdentifier))
    {
    }
};

struct fxpSqrt_complexinputnotsupported : resource_core::BaseMsgID {
    explicit fxpSqrt_complexinputnotsupported(char16_t const* aIdentifier)
        : BaseMsgID(ktvarnex::kUtilComponent, "fxpSqrt_complexinputnotsupported", std::u16string(aIdentifier))
    {
    }
};

} // namespace TessarilFixedPoint::util
