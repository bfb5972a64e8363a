#include "fx1/fxp_util/typeCallbacks.h"

#include "client/typeLookup.h"
#include "fx1/fxp_util/CastPlan.h"
#include "fx1/fxp_util/fatTests.h"
#include "fx1/fxp_util/realWorldValues.h"
#include "platform/typeTable.h"
#include "type_basic/thinValue.h"

#include <tbb/blocked_range.h>
#include <tbb/parallel_for.h>

#include <cmath>
#include <cstring>

using TSTypeSys::DataType;

namespace {

/// Where the modes stand in the options record.
struct ConvertOptions {
    char tag[8] = {};
    char unused[24];
    int rounding, overflow;
};
static_assert(offsetof(ConvertOptions, rounding) == 32 && offsetof(ConvertOptions, overflow) == 36);

ConvertOptions readOptions(void const* aOptions)
{
    ConvertOptions options;
    if (aOptions != nullptr && std::memcmp(aOptions, "fixptv0", 8) == 0)
        std::memcpy(&options, aOptions, sizeof options);
    else
        options.rounding = FXP_ROUND_NEAR, options.overflow = FXP_OVERFLOW_SATURATE;
    return options;
}

/// The elements of one type; the record is null for a type that only the table can convert.
template <class Byte> struct Elements {
    Byte* data;
    DataType const* type;
    fxpDataTypeProp const* record;

    Byte* at(int aIndex) const { return data + std::ptrdiff_t{aIndex} * type->fElementSize; }
    fxpScalarOversized read(int aIndex) const
    {
        fxpScalarOversized value;
        fhpReformatThin2Fat(&value, record, at(aIndex));
        return value;
    }
};

template <class Byte> Elements<Byte> elementsOf(_tsDataTypeAccess_tag const& aAccess, int aId, Byte* aData)
{
    return {aData, aAccess.fTable->getDataTypeAliasedThruTo(aId), fxpGetDataTypeProperties(aAccess.fTable, aId)};
}

/// From 128 elements on it pays to share the work.
template <class Convert> void forEach(int aCount, Convert const& aConvert)
{
    const auto run = [&](tbb::blocked_range<int> const& aRange) {
        for (int index = aRange.begin(); index != aRange.end(); ++index) aConvert(index);
    };
    constexpr int kParallelFrom = 128;
    if (aCount >= kParallelFrom) {
        tbb::task_group_context context;
        tbb::parallel_for(tbb::blocked_range<int>(0, aCount), run, tbb::auto_partitioner(), context);
    } else if (aCount > 0) {
        run({0, aCount});
    }
}

} // namespace

int FixPt_DtConvertBetween(_tsDataTypeAccess_tag* aAccess, char const*, int aDestinationId, int aSourceId, int aCount,
                           void const* aSource, void const* aOptions, void* aDestination)
{
    constexpr int kDoubleId = 0;
    const auto out = elementsOf(*aAccess, aDestinationId, static_cast<char*>(aDestination));
    const auto in = elementsOf(*aAccess, aSourceId, static_cast<char const*>(aSource));
    if (out.type == nullptr || in.type == nullptr || (out.record == nullptr && in.record == nullptr)) return 0;
    const ConvertOptions options = readOptions(aOptions);

    if (out.record != nullptr && in.record != nullptr) {
        CastPlan plan;
        plan.prepare(nullptr, *out.record, *in.record, options.rounding, options.overflow);
        forEach(aCount, [&](int aIndex) {
            fxpScalarOversized value;
            plan.apply(value, in.read(aIndex));
            fhpReformatFat2Thin(out.at(aIndex), &value, out.record);
        });
        return 1;
    }
    // The table converts one side, by way of a double.
    for (int index = 0; index < aCount; ++index) {
        double value;
        if (in.record == nullptr) {
            if (!aAccess->fTable->convertToUsingSrcId(aAccess, kDoubleId, aSourceId, in.at(index), &value)) return 0;
            fxpScalarOversized fat;
            fhpConvertRwvDbl2Fat(nullptr, &fat, out.record, value, options.rounding, options.overflow);
            fhpReformatFat2Thin(out.at(index), &fat, out.record);
        } else {
            value = fxpScGetRealWorldValue(nullptr, in.at(index), in.record);
            if (!aAccess->fTable->convertToUsingDstId(aAccess, aDestinationId, kDoubleId, &value, out.at(index)))
                return 0;
        }
    }
    return 1;
}

int fxpDtGreaterThan(_tsDataTypeAccess_tag* aAccess, char const*, int aId, int aCount, void const* aFirst,
                     void const* aSecond, void const*, std::uint8_t* aResults)
{
    const auto first = elementsOf(*aAccess, aId, static_cast<char const*>(aFirst));
    const auto second = elementsOf(*aAccess, aId, static_cast<char const*>(aSecond));
    if (first.type == nullptr || !first.type->getIsValidFixptType()) return 0;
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
    if (values.type == nullptr || !values.type->getIsValidFixptType()) return 0;
    for (int index = 0; index < aCount; ++index) {
        const fxpScalarOversized value = values.read(index);
        aResults[index] = !fxp_FAT_IsNegative(&value, values.record) && !fxp_FAT_IsZero(&value, values.record) &&
                          !std::isnan(fhpConvertFat2RwvDbl(&value, values.record));
    }
    return 1;
}
