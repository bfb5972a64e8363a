#include <ktvarnex/fx1/fxp_util/typeTable/typeCallbacks.h>

#include "fx1/fxp_util/loops/forEachIndex.h"
#include "fx1/fxp_util/scalar/fatQueries.h"
#include "type_basic/container.h"

#include <ktplatform/typeTable.h>
#include <ktvarnex/client/typeLookup.h>
#include <ktvarnex/fx1/fxp_util/scalar/fatTests.h>
#include <ktvarnex/fx1/fxp_util/scalar/realWorldValues.h>
#include <ktvarnex/type_basic/builtinTypes.h>
#include <ktvarnex/type_basic/thinValue.h>

#include <algorithm>
#include <cmath>
#include <cstring>

using TSTypeSys::DataType;

namespace {

struct Modes {
    int rounding = FXP_ROUND_NEAR, overflow = FXP_OVERFLOW_SATURATE;
};

Modes readModes(void const* aOptions)
{
    constexpr std::size_t kModesOffset = 32;
    Modes modes;
    if (aOptions != nullptr && std::memcmp(aOptions, "fixptv0", 8) == 0)
        std::memcpy(&modes, static_cast<char const*>(aOptions) + kModesOffset, sizeof modes);
    return modes;
}

/// An array of one type. The record is null for a foreign type, which only its own callback can convert.
template <class Byte> struct Elements {
    Byte* data;
    DataType const* type;
    fxpDataTypeProp const* record;

    Byte* at(int aIndex) const { return data + std::ptrdiff_t{aIndex} * type->fElementSize; }
    fxpScalarOversized read(int aIndex) const { return readFat(at(aIndex), *record); }
};

template <class Byte> Elements<Byte> elementsOf(_tsDataTypeAccess_tag const& aAccess, int aId, Byte* aData)
{
    return {aData, aAccess.fTable->getDataTypeAliasedThruTo(aId), fxpGetDataTypeProperties(aAccess.fTable, aId)};
}

} // namespace

int FixPt_DtConvertBetween(_tsDataTypeAccess_tag* aAccess, char const*, int aDestinationId, int aSourceId, int aCount,
                           void const* aSource, void const* aOptions, void* aDestination)
try {
    constexpr int kDoubleId = 0;
    const auto out = elementsOf(*aAccess, aDestinationId, static_cast<char*>(aDestination));
    const auto in = elementsOf(*aAccess, aSourceId, static_cast<char const*>(aSource));
    if (out.type == nullptr || in.type == nullptr || (out.record == nullptr && in.record == nullptr)) return 0;
    const auto [rounding, overflow] = readModes(aOptions);

    if (out.record != nullptr && in.record != nullptr) {
        // Without a block no diagnostic can arise, so the results of `prepare` and `apply` are ignored.
        CastPlan plan;
        plan.prepare(nullptr, *out.record, *in.record, rounding, overflow);
        const auto convert = [&](std::size_t aIndex) {
            fxpScalarOversized value = in.read(int(aIndex));
            plan.apply(value, value);
            fhpReformatFat2Thin(out.at(int(aIndex)), &value, out.record);
        };
        forEachIndex(std::size_t(std::max(aCount, 0)), false, false, convert, PlainRuns(plan), in.data, out.data);
        return 1;
    }
    // One side is a foreign type: its callback converts each element to or from a double.
    for (int index = 0; index < aCount; ++index) {
        double value;
        if (in.record == nullptr) {
            if (!aAccess->fTable->convertToUsingSrcId(aAccess, kDoubleId, aSourceId, in.at(index), &value)) return 0;
            fxpScalarOversized fat;
            fhpConvertRwvDbl2Fat(nullptr, &fat, out.record, value, rounding, overflow);
            fhpReformatFat2Thin(out.at(index), &fat, out.record);
        } else {
            value = fxpScGetRealWorldValue(nullptr, in.at(index), in.record);
            if (!aAccess->fTable->convertToUsingDstId(aAccess, aDestinationId, kDoubleId, &value, out.at(index)))
                return 0;
        }
    }
    return 1;
} catch (...) {
    return 0; // no exception may reach the table
}

int fxpDtGreaterThan(_tsDataTypeAccess_tag* aAccess, char const*, int aId, int aCount, void const* aFirst,
                     void const* aSecond, void const*, std::uint8_t* aResults)
{
    const auto first = elementsOf(*aAccess, aId, static_cast<char const*>(aFirst));
    const auto second = elementsOf(*aAccess, aId, static_cast<char const*>(aSecond));
    if (!dtaDataTypeIdIsFixPt(aAccess, aId)) return 0;
    for (int index = 0; index < aCount; ++index) {
        const fxpScalarOversized left = first.read(index), right = second.read(index);
        aResults[index] = fxp_FAT_ValueCompareSameDT(&left, &right, first.record) == 1;
    }
    return 1;
}

int fxpDtGreaterThanZero(_tsDataTypeAccess_tag* aAccess, char const*, int aId, int aCount, void const* aValues,
                         std::uint8_t* aResults)
{
    const auto values = elementsOf(*aAccess, aId, static_cast<char const*>(aValues));
    if (!dtaDataTypeIdIsFixPt(aAccess, aId)) return 0;
    for (int index = 0; index < aCount; ++index) {
        const fxpScalarOversized value = values.read(index);
        aResults[index] = !fxp_FAT_IsNegative(&value, values.record) && !fxp_FAT_IsZero(&value, values.record) &&
                          !std::isnan(fhpConvertFat2RwvDbl(&value, values.record));
    }
    return 1;
}
