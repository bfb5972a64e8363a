#pragma once

#include "fx1/fxp_util/plainArithmetic.h"
#include "ownNames.h"

#include <ktplatform/exception.h>
#include <ktvarnex/fx1/fxp_data/DataValue.h>

#include <cstring>
#include <string>

/// Fixtures shared by the tests of `DataType` and `DataValue`.
namespace ValueTest {

inline FXP::DataValue valueOf(FXP::DataType const& aType, Int128 aStored)
{
    FXP::DataValue value(aType, {});
    value.setFatVal(fat(aType.getFxpDataTypeProp(), aStored));
    return value;
}

/// Returns the ID of the message that a call throws, with its text if it has one, or "nothing".
template <class Call> std::string thrownBy(Call const& aCall)
{
    try {
        aCall();
    } catch (foundation::core::except::IMsgIDException const& thrown) {
        return std::string(thrown.what()).substr(std::strlen("TessarilFixedPoint:data:"));
    }
    return "nothing";
}

} // namespace ValueTest
