#pragma once

#include "client/clientQueries.h"

#include <ktvarnex/client/instrumentation.h>
#include <ktvarnex/type_basic/fxpArrayProp.h>

#include <algorithm>
#include <cstdint>

/// Logs the output of a fast road after it is written. Counts are in parts, of which a complex element has two.
class BlockLog {
public:
    /// Whether the log comes out as it does element by element: the logging type must find the same bits in the output.
    static bool suits(fxpBlockProperties const* aBlock, fxpArrayProp_tag const& aOutArray)
    {
        fxpDataTypeProp const *const type = aOutArray.dataType, *const loggingType = aOutArray.loggingDataType;
        return type == loggingType || !logsValues(aBlock) ||
               (type->mode == loggingType->mode && type->wordLength == loggingType->wordLength);
    }

    BlockLog(fxpBlockProperties* aBlock, void const* aOut, fxpArrayProp_tag const& aOutArray)
        : fBlock(logsValues(aBlock) ? aBlock : nullptr), fOut(static_cast<char const*>(aOut)), fArray(aOutArray)
    {
    }

    /// Logs the parts before `aEnd` that aren't logged yet. Call it before the client hears of a part, and at the end.
    void upTo(std::uint64_t aEnd)
    {
        while (fBlock != nullptr && fLogged < aEnd) {
            const int count = int(std::min<std::uint64_t>(aEnd - fLogged, 1 << 16));
            fxpLogUpdateMinMaxVec(fBlock, fOut + fLogged * fArray.elementSize, fArray.loggingDataType, count);
            fLogged += std::uint64_t(count);
        }
    }

private:
    fxpBlockProperties* const fBlock; ///< null when nothing is logged
    char const* const fOut;
    fxpArrayProp_tag const& fArray;
    std::uint64_t fLogged = 0;
};
