#pragma once

#include "client/clientQueries.h"

#include <string>

/// The text by which a message names the block; empty without a client.
inline std::u16string getBlockUStrIdentifier(fxpBlockProperties const* aBlock)
{
    fxpClientProp const* const client = clientOf(aBlock);
    return client != nullptr ? client->getUStrIdentifier() : std::u16string();
}
