#pragma once

#include <ktplatform/boost.h>
#include <ktvarnex/client/fxpClientProp.h>

#include <boost/shared_ptr.hpp>

#include <string>

/// The block context, the first argument of the array operations and of the scalar operations on fat values. Give it a
/// client of your own with `setFxpClientProp`, or one of the library's (see `internalClients.h`).

/// Anything that holds a client. The getters of these classes return null if there is none, and keep ownership.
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

/// Holds the client and the path of the block that an operation works for. Several contexts may share one client. With
/// a null context, or one without a client, an operation reports and logs nothing.
class KTVARNEX_API fxpBlockProperties : public fxpClientHolder {
public:
    VarnexClientInterface* getVarnexClientInterface() const override { return fClient.get(); }
    fxpClientPropBase* getFxpClientPropBase() const override { return fClient.get(); }
    fxpClientProp* getFxpClientProp() const { return fClient.get(); }

    /// Shares the client, releases the previous one, and calls `setClientPropIdentifier`.
    void setFxpClientProp(ktboost::shared_ptr<fxpClientProp> const& aClient);
    /// The same, but takes ownership of a client allocated with `new`.
    void setFxpClientProp(fxpClientProp* aClient);

    /// Stores the UTF-8 path and calls `setClientPropIdentifier`. A null path is ignored.
    void setPathItem(char const* aPath);
    std::u16string getPathItem() const { return fPathItem; }
    /// Passes the path to the client's `setInstrumentationIdentifier`, if there is a client.
    void setClientPropIdentifier();

    /// Replaces the client by a clone of the other context's client, or by none if that has none. The path is not
    /// copied.
    void copyFrom(fxpBlockProperties const& aOther);

private:
    ktboost::shared_ptr<fxpClientProp> fClient;
    std::u16string fPathItem;
};

/// Returns the environment's type table, or null if the context, its client or the client's data-type access is null.
KTVARNEX_API TSTypeSys::DataTypeTable* fxpBlockPropertiesGetDataTypeTable(fxpBlockProperties const* aBlock);
