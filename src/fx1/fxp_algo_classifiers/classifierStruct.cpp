/*
 * Converts fixed-point types from and to the structs of the scripting host. Reading checks each
 * field before use and reports the first bad one by throwing, then accepts either a fraction
 * length or a slope with a bias, chosen by the number of fields. Writing uses the slope form,
 * which the reader accepts again.
 */
#include "fx1/fxp_algo_classifiers/classifierStruct.h"

#include "client/hostRecord.h"

#include <ktplatform/diagnostic.h>
#include <ktvarnex/fx1/fxp_algo_classifiers/hostPackage.h>
#include <ktvarnex/type_basic/dataType.h>

#include <algorithm>
#include <climits>
#include <cmath>

namespace FXP {

using namespace TessarilFixedPoint::util;
using resource_core::BaseMsgID;

static void require(bool aCondition, BaseMsgID const& aMessage)
{
    if (!aCondition) tssvThrowIExceptionFromDiagnostic(tssvCreateDiagnosticFromMessageID(aMessage), nullptr);
}

static bool isFlag(cxArray_tag const& aArray) { return aArray.classId == cxLOGICAL_CLASS && cxIsScalar(aArray); }
static bool isDoubleArray(cxArray_tag const& aArray) { return aArray.classId == cxDOUBLE_CLASS; }

static double readField(cxArray_tag const& aStruct, char const* aName, bool (*aIsValid)(cxArray_tag const&),
                        BaseMsgID const& aMessage)
{
    cxArray_tag const* const field = aStruct.field(aName);
    // The null test must come first, because the later ones dereference the field.
    require(field != nullptr && !cxIsEmpty(*field) && aIsValid(*field), aMessage);
    return cxGetScalar(*field);
}

/// Truncates towards zero and saturates, symmetrically, so that the result can be negated. A NaN gives 0.
static int toInt(double aValue) { return std::isnan(aValue) ? 0 : int(std::clamp<double>(aValue, -INT_MAX, INT_MAX)); }

fxpDataTypeProp classifierStructToDataType(cxArray_tag const* aStruct)
{
    constexpr int kClassFlag = 16; // this bit of the class identifier is a flag, and is ignored
    require(aStruct != nullptr && !cxIsEmpty(*aStruct) && (aStruct->classId & ~kClassFlag) == cxSTRUCT_CLASS,
            {kUtilComponent, "fxpClassifierEmptyDataType"});
    const bool hasSign = readField(*aStruct, "IsSigned", isFlag, {kUtilComponent, "fxpClassifierSignedness"}) != 0.0;
    const int wordLength =
        toInt(readField(*aStruct, "WordLength", cxIsNumeric, {kUtilComponent, "fxpClassifierWordLength"}));

    // The field count alone selects the form. A fraction length of 4 means exponent -4, hence the
    // negation.
    if (aStruct->fields.size() == 3) {
        const double fractionLength = readField(*aStruct, "FractionLength", cxIsNumeric, fxpClassifierFractionLength());
        return makeFixedPoint(hasSign, wordLength, -toInt(fractionLength));
    }
    require(aStruct->fields.size() == 4, {kUtilComponent, "fxpClassifierWrongNumFields"});
    const double slope = readField(*aStruct, "Slope", isDoubleArray, fxpClassifierSlope());
    const double bias = readField(*aStruct, "Bias", isDoubleArray, fxpClassifierBias());
    int exponent = 0;
    // `frexp` returns a mantissa from 0.5 up to but not including 1, while the slope adjustment
    // should start at 1. So the mantissa is doubled and the exponent lowered by one: slope 6 is
    // 0.75 * 2^3, which becomes 1.5 * 2^2.
    const double mantissa = std::frexp(slope, &exponent);
    return makeFixedPoint(hasSign, wordLength, exponent - 1, 2.0 * mantissa, bias);
}

cxArrayPtr dataTypeToClassifierStruct(fxpDataTypeProp const& aType)
{
    HostRecord record;
    // Must be a logical scalar, since `isFlag` rejects a numeric one when the struct is read back.
    record.add("IsSigned", ownCreated(cxCreateLogicalScalar(isSigned(aType))));
    record.add("WordLength", ownCreated(cxCreateNumericScalar(aType.wordLength)));
    // A type read with fraction length 4 is written as slope 0.0625 and bias 0. Reading that gives
    // mantissa 0.5 and exponent -3, hence again exponent -4 with adjustment 1.
    record.add("Slope", totalSlope(aType));
    record.add("Bias", aType.bias);
    return record.buildOrThrow();
}

} // namespace FXP
