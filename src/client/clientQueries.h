#pragma once

#include <ktvarnex/client/fxpBlockProperties.h>

/// Small queries about a block context or a client. Every pointer argument may be null.

inline fxpClientProp* clientOf(fxpBlockProperties const* aBlock)
{
    return aBlock ? aBlock->getFxpClientProp() : nullptr;
}

/// Whether the client's hold-error flag is set, so that an operation must stop.
inline bool holdsError(fxpBlockProperties const* aBlock)
{
    fxpClientProp const* const client = clientOf(aBlock);
    return client != nullptr && client->getHoldErrorFlag();
}

/// Whether the block's log records values, and not just event counts.
inline bool logsValues(fxpBlockProperties const* aBlock)
{
    fxpClientProp* const client = clientOf(aBlock);
    return client != nullptr && client->getFxpLogs()->logMode == 1;
}

/// Whether the data manager receives the logged values instead of this log.
bool belongsToDataManager(fxpLogStruct_tag const& aLog);

/// Returns the environment's type table, or null if the client has no access to one.
TSTypeSys::DataTypeTable* dataTypeTableOf(fxpClientProp const* aClient);

/// Returns half the width of the target's int; 16 for a client without hardware.
unsigned int getHalfHardwareWordLength(VarnexClientInterface const& aClient);
