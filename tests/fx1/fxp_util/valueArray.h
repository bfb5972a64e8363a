#pragma once

#include <ktvarnex/fx1/fxp_util/scalar/realWorldValues.h>
#include <ktvarnex/type_basic/dataTypeFunctions.h>
#include <ktvarnex/type_basic/fxpArrayProp.h>
#include <ktvarnex/type_basic/thinValue.h>

#include <functional>
#include <numeric>
#include <vector>

/// An array of any type with its descriptor. The buffer has exactly the size of the elements, so that the address
/// sanitizer detects any access beside them. In a complex array, real and imaginary parts alternate.
class ValueArray {
public:
    ValueArray(fxpDataTypeProp const& aType, std::vector<double> const& aValues, bool aIsComplex = false)
        : fType(aType), fBytes(aValues.size() * fxpDataTypeProp_GetSize(&aType))
    {
        fxpArrayProp_Set_Scalar(&fTag, aIsComplex, &fType, &fType);
        setShape({aValues.size() / (aIsComplex ? 2 : 1)});
        for (std::size_t part = 0; part < aValues.size(); ++part) {
            fxpScalarOversized fat;
            fhpConvertRwvDbl2Fat(nullptr, &fat, &fType, aValues[part], FXP_ROUND_NEAR, FXP_OVERFLOW_SATURATE);
            fhpReformatFat2Thin(address(part), &fat, &fType);
        }
    }
    ValueArray(ValueArray const&) = delete;
    ValueArray& operator=(ValueArray const&) = delete;

    void setShape(std::vector<std::uint64_t> aDimensions)
    {
        fDimensions = std::move(aDimensions);
        fTag.numDimensions = int(fDimensions.size());
        fTag.dimensions = fDimensions.data();
        fTag.numElements = fTag.width =
            std::reduce(fDimensions.begin(), fDimensions.end(), std::uint64_t{1}, std::multiplies{});
    }
    /// Makes the array discontiguous: `data()` then returns a table of pointers.
    void scatter()
    {
        fTag.isDiscontiguous = 1;
        for (std::uint64_t index = 0; index < fTag.numElements; ++index)
            fTable.push_back(address(index * (fTag.isComplex + 1)));
    }
    void* data() { return fTable.empty() ? static_cast<void*>(fBytes.data()) : fTable.data(); }

    fxpScalarOversized fat(std::size_t aPart) const
    {
        fxpScalarOversized value;
        fhpReformatThin2Fat(&value, &fType, fBytes.data() + aPart * fTag.elementSize);
        return value;
    }
    std::vector<double> values() const
    {
        std::vector<double> values(fBytes.size() / fTag.elementSize);
        for (std::size_t part = 0; part < values.size(); ++part)
            values[part] = fxpScGetRealWorldValue(nullptr, fBytes.data() + part * fTag.elementSize, &fType);
        return values;
    }

    fxpArrayProp_tag fTag;

private:
    char* address(std::size_t aPart) { return fBytes.data() + aPart * fxpDataTypeProp_GetSize(&fType); }

    const fxpDataTypeProp fType;
    std::vector<char> fBytes;
    std::vector<char*> fTable;
    std::vector<std::uint64_t> fDimensions;
};
