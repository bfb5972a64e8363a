#pragma once

#include <ktvarnex/client/fxpBlockProperties.h>
#include <ktvarnex/export.h>
#include <ktvarnex/type_basic/fxpArrayProp.h>
#include <ktvarnex/type_basic/fxpScalarOversized.h>
#include <ktvarnex/type_basic/modes.h>

#include <functional>

/// Conversions of whole arrays, from any data type into any other.
///
///     fxpArrayProp_tag in, out;
///     fxpArrayProp_Set_Scalar(&in, false, &kDoubleType, &kDoubleType);
///     fxpArrayProp_Set_Scalar(&out, false, &type, &type);
///     in.numElements = out.numElements = count;
///     const fxpOperationChoices choices = {FXP_ROUND_NEAR, FXP_OVERFLOW_SATURATE, 2}; // the 2 has no effect
///     const std::unique_ptr<tssvDiagnosticImpl> error(fxpConvert(&block, stored, &out, values, &in, &choices));
///
/// `examples/describe.h` makes an array's descriptor in one line.
///
/// These rules hold for all array operations. Arguments that don't match, such as a complex input for a real output,
/// are reported to the block's client as errors. Wraps, saturations and divisions by zero are counted in the client's
/// log for each element, in order. Only the first of each kind becomes a message, until `resetDiagnostics` is called:
/// to learn whether a later call saturated, compare the counts. With a null block nothing is reported or logged, and
/// between different slopes or biases a value can differ, because no target is known.
///
/// Only a client can stop an operation. With a null block, or a client that doesn't override `handleDiagnostic`, a
/// wrong argument returns null like a success, and the operation computes on. `examples/StrictClient.h` keeps such
/// errors.
///
/// The client can stop the operation by returning a diagnostic, which the function returns and the caller then owns, or
/// by setting its hold-error flag, in which case the function returns null. The elements before the current one are
/// written by then. An output can't be a table of pointers, but its elements may lie apart, as its `elementSize` says.
///
/// Elements are read and written one by one, from front to back. So an output may start where an input starts, or
/// before it, if its elements lie no farther apart than the input's. Any other overlap can give wrong results, and so
/// can one with a table or with breakpoints. Functions that allow less say so.

/// Converts each element. An input of one element is converted into every output element, and a real input gives a
/// complex output the imaginary part 0. Between different slopes the results can be inexact; scalarConversions.h tells
/// why.
KTVARNEX_API tssvDiagnosticImpl* fxpConvert(fxpBlockProperties* aBlock, void* aOut, fxpArrayProp_tag const* aOutArray,
                                            void const* aIn, fxpArrayProp_tag const* aInArray,
                                            fxpOperationChoices const* aChoices);

/// Writes 1 where the input's real-world value is not zero, else 0; an empty input gives 1 everywhere. The output may
/// have any type. Both arrays must be real.
KTVARNEX_API tssvDiagnosticImpl* fxpConvert_Thin2Bool(fxpBlockProperties* aBlock, void* aOut,
                                                      fxpArrayProp_tag const* aOutArray, void const* aIn,
                                                      fxpArrayProp_tag const* aInArray);

namespace ktvarnex {

/// Converts its first argument into its second; returns null or the diagnostic that stopped it.
using FxpConvertKernel = std::function<tssvDiagnosticImpl*(fxpScalarOversized const&, fxpScalarOversized*)>;

} // namespace ktvarnex

/// Prepares the conversion of single values between two types, for repeated use. Note that the input type comes first.
/// The kernel copies the types but keeps a pointer to the block. If the preparation fails, `aKernel` is unchanged.
KTVARNEX_API tssvDiagnosticImpl* fxpSelectConvertKernel(ktvarnex::FxpConvertKernel& aKernel, fxpBlockProperties* aBlock,
                                                        fxpDataTypeProp const* aInType, fxpDataTypeProp const* aOutType,
                                                        int aRounding, int aOverflow);
