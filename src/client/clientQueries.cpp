/*
 * Answers questions about a client or its log, with a fallback where a step on the way yields
 * null.
 */
#include "client/clientQueries.h"

#include <ktplatform/dataManager.h>
#include <ktplatform/typeTable.h>
#include <ktvarnex/tools/featureSwitches.h>

using IRInstrumentation::DataManager;

bool belongsToDataManager(fxpLogStruct_tag const& aLog)
{
    // The switch comes first, so that while it is 0 the data manager isn't asked at all.
    return TSFEAT_DataManagerInstrumentation->value() != 0 && aLog.dataManagerId != fxpLogStruct_tag::kNotRegistered &&
           DataManager::getInstance().hasClientProperties();
}

TSTypeSys::DataTypeTable* dataTypeTableOf(fxpClientProp const* aClient)
{
    _tsDataTypeAccess_tag const* const access = aClient == nullptr ? nullptr : aClient->getDataTypeAccess();
    return access == nullptr ? nullptr : access->fTable;
}

unsigned int getHalfHardwareWordLength(VarnexClientInterface const& aClient)
{
    fxpProdHardware const* const hardware = aClient.getProductionHardware();
    // A 32-bit int gives 16, the same as the fallback; an odd width rounds down.
    return hardware == nullptr ? 16 : hardware->getHWIntegerWordlengths()->getBitsPerNominalInteger() / 2;
}
