#pragma once

#include <ktvarnex/client/fxpBlockProperties.h>

/// Short questions to a block context or a client, either of which may be null unless it is a reference.

/// The client of a context that may be null.
inline fxpClientProp* clientOf(fxpBlockProperties const* aBlock)
{
    return aBlock ? aBlock->getFxpClientProp() : nullptr;
}

/// Whether an operation has to stop now.
inline bool holdsError(fxpBlockProperties const* aBlock)
{
    fxpClientProp const* const client = clientOf(aBlock);
    return client != nullptr && client->getHoldErrorFlag();
}

/// Whether the log wants values.
inline bool logsValues(fxpBlockProperties const* aBlock)
{
    fxpClientProp* const client = clientOf(aBlock);
    return client != nullptr && client->getFxpLogs()->logMode == 1;
}

/// The environment's type table as a client reaches it; null for a null client and one without access.
TSTypeSys::DataTypeTable* dataTypeTableOf(fxpClientProp const* aClient);

/// Half the width of the target's int; that of 32 bits for a client without hardware.
unsigned int getHalfHardwareWordLength(VarnexClientInterface const& aClient);
