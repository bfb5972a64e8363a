#pragma once

#include <ktplatform/boost.h>
#include <ktvarnex/client/fxpClientProp.h>

#include <boost/shared_ptr.hpp>

#include <string>

class KTVARNEX_API fxpInterfaceHolder {
public:
    fxpInterfaceHolder() = default;
    fxpInterfaceHolder(fxpInterfaceHolder const&) = delete;
    fxpInterfaceHolder& operator=(fxpInterfaceHolder const&) = delete;
    virtual VarnexClientInterface* getVarnexClientInterface() const = 0;
    virtual ~fxpInterfaceHolder();
};

class KTVARNEX_API fxpClientHolder : public fxpInterfaceHolder {
public:
    virtual fxpClientPropBase* getFxpClientPropBase() const = 0;
};

/// What an array operation knows of the block it works for: its client, shared with others, and its path. A null
/// context, or one without a client, reports and logs nothing.
class KTVARNEX_API fxpBlockProperties : public fxpClientHolder {
public:
    VarnexClientInterface* getVarnexClientInterface() const override { return fClient.get(); }
    fxpClientPropBase* getFxpClientPropBase() const override { return fClient.get(); }
    fxpClientProp* getFxpClientProp() const { return fClient.get(); }

    void setFxpClientProp(ktboost::shared_ptr<fxpClientProp> const& aClient);
    /// Takes the client over.
    void setFxpClientProp(fxpClientProp* aClient);

    /// Null changes nothing. The client hears of every new path.
    void setPathItem(char const* aPath);
    std::u16string getPathItem() const { return fPathItem; }
    void setClientPropIdentifier();

    /// Takes a copy of the other context's client, if it has one, and keeps its own path.
    void copyFrom(fxpBlockProperties const& aOther);

private:
    ktboost::shared_ptr<fxpClientProp> fClient;
    std::u16string fPathItem;
};

/// The environment's type table; null when the context, its client or the client's access is missing.
KTVARNEX_API TSTypeSys::DataTypeTable* fxpBlockPropertiesGetDataTypeTable(fxpBlockProperties const* aBlock);
