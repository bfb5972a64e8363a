/*
 * Ties a block to its client and gives the client the block's path as its identifier. Both setters
 * push the path again, so client and path can be set in either order.
 */
#include <ktvarnex/client/fxpBlockProperties.h>

#include "client/clientQueries.h"

#include <ktplatform/unicode.h>

fxpInterfaceHolder::~fxpInterfaceHolder() = default;

void fxpBlockProperties::setFxpClientProp(ktboost::shared_ptr<fxpClientProp> const& aClient)
{
    fClient = aClient;
    setClientPropIdentifier();
}

void fxpBlockProperties::setFxpClientProp(fxpClientProp* aClient)
{
    // The new shared_ptr takes ownership, so the raw pointer must not already belong to another
    // owner.
    setFxpClientProp(ktboost::shared_ptr<fxpClientProp>(aClient));
}

void fxpBlockProperties::setPathItem(char const* aPath)
{
    // A null path keeps the earlier one.
    if (aPath == nullptr) return;
    fPathItem = scl::string::cvt_string_ustring(aPath, false);
    setClientPropIdentifier();
}

void fxpBlockProperties::setClientPropIdentifier()
{
    if (fClient) fClient->setInstrumentationIdentifier(fPathItem);
}

void fxpBlockProperties::copyFrom(fxpBlockProperties const& aOther)
{
    // The block gets a clone instead of sharing the client. The path isn't copied, so the clone is
    // given this block's own.
    setFxpClientProp(aOther.fClient ? aOther.fClient->clone() : nullptr);
}

TSTypeSys::DataTypeTable* fxpBlockPropertiesGetDataTypeTable(fxpBlockProperties const* aBlock)
{
    return dataTypeTableOf(clientOf(aBlock));
}
