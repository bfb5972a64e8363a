/*
 * Finds minima and maxima, either of a whole input array or, through combineInto, for an output
 * array. Both uses share one step, Extreme, which has a form on fat values for the element road
 * and a form on machine types for plain loops, and the two have to choose alike. The collapse
 * searches in the input's own type, then casts and logs just the winner.
 */
#include <ktvarnex/fx1/fxp_util/elementwise/extremes.h>

#include "fx1/fxp_util/elementwise/combining.h"

#include <ktvarnex/dataTypeUtil/typeRelations.h>
#include <ktvarnex/fx1/fxp_util/arrays/fxpConvert.h>

#include <cmath>

namespace {

template <bool kIsMaximum> struct Extreme {
    static constexpr bool kIsBitwise = false;

    static void combine(fxpScalarOversized& aValue, fxpScalarOversized const& aOther, fxpDataTypeProp const& aType)
    {
        aValue = (kIsMaximum ? fxp_FAT_ValueMaxSameDT : fxp_FAT_ValueMinSameDT)(aValue, aOther, &aType);
    }
    template <class Value> static Value combine(Value aValue, Value aOther)
    {
        const Value extreme = kIsMaximum ? std::max(aValue, aOther) : std::min(aValue, aOther);
        // With a NaN on either side the comparison in std::max and std::min is false, and they
        // return their first argument. So a NaN in aOther already loses, and a NaN in aValue needs
        // this line: NaN combined with 3 gives 3, while two NaNs stay NaN.
        if constexpr (Plain<Value>::kIsFloating)
            if (std::isnan(aValue) && !std::isnan(aOther)) return aOther;
        return extreme;
    }
};
using Minimum = Extreme<false>;
using Maximum = Extreme<true>;

template <class Step>
tssvDiagnosticImpl* collapseToExtreme(char const* aOperation, fxpBlockProperties* aBlock, void* aOut,
                                      fxpArrayProp_tag const& aOutArray, void const* aIn,
                                      fxpArrayProp_tag const& aInArray, fxpOperationChoices const& aChoices)
{
    // One element is its own extreme, so a conversion does the work. This comes before the checks
    // below, which are not made for such an input.
    if (aInArray.numElements == 1) return fxpConvert(aBlock, aOut, &aOutArray, aIn, &aInArray, &aChoices);
    if (const auto stop =
            stopAtChecks(aBlock, aOperation, {checkBothReal(aOutArray, aInArray), checkScalar(aOutArray)}))
        return *stop;

    const fxpArrayProp_tag inArray = asReal(aInArray);
    Operand in(aIn, inArray);
    fxpScalarOversized extreme = {};
    combineAll<Step>(aBlock, extreme, in, [](tssvDiagnosticImpl*) { return true; });

    CastRoads cast(aBlock, *aOutArray.dataType, *inArray.dataType, aChoices);
    LoggedSteps step(aBlock, *aOutArray.loggingDataType);
    // An output without elements fails checkScalar, but the operation still gets here if the
    // client returned no diagnostic and the block holds no error. Then there is no element to
    // write to.
    if (step(castValue(cast, extreme, extreme), extreme) && aOutArray.numElements != 0)
        fhpReformatFat2Thin(aOut, &extreme, aOutArray.dataType);
    return step.diagnostic();
}

} // namespace

tssvDiagnosticImpl* fxpMinCollapse(fxpBlockProperties* aBlock, void* aOut, fxpArrayProp_tag const* aOutArray,
                                   void const* aIn, fxpArrayProp_tag const* aInArray,
                                   fxpOperationChoices const* aChoices)
{
    return collapseToExtreme<Minimum>("fxpMinCollapse", aBlock, aOut, *aOutArray, aIn, *aInArray, *aChoices);
}

tssvDiagnosticImpl* fxpMaxCollapse(fxpBlockProperties* aBlock, void* aOut, fxpArrayProp_tag const* aOutArray,
                                   void const* aIn, fxpArrayProp_tag const* aInArray,
                                   fxpOperationChoices const* aChoices)
{
    return collapseToExtreme<Maximum>("fxpMaxCollapse", aBlock, aOut, *aOutArray, aIn, *aInArray, *aChoices);
}

tssvDiagnosticImpl* fxpMinRefine(fxpBlockProperties* aBlock, void* aOut, fxpArrayProp_tag const* aOutArray,
                                 void const* aIn, fxpArrayProp_tag const* aInArray, fxpOperationChoices const* aChoices)
{
    return combineInto<Minimum>("fxpMinRefine", aBlock, aOut, *aOutArray, aIn, *aInArray, *aChoices);
}

tssvDiagnosticImpl* fxpMaxRefine(fxpBlockProperties* aBlock, void* aOut, fxpArrayProp_tag const* aOutArray,
                                 void const* aIn, fxpArrayProp_tag const* aInArray, fxpOperationChoices const* aChoices)
{
    return combineInto<Maximum>("fxpMaxRefine", aBlock, aOut, *aOutArray, aIn, *aInArray, *aChoices);
}
