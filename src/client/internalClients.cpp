/*
 * Equips a block with one of four client objects that the library makes itself. Each public
 * function allocates a client and passes it to install, which attaches it to the block and then
 * sets up its log. The clients are thin: their base supplies cloning, the class name and the error
 * query, and each one overrides only the few queries that set it apart.
 */
#include <ktvarnex/client/internalClients.h>

#include <ktplatform/unicode.h>
#include <ktvarnex/client/instrumentation.h>

#include <string>

namespace {

/// The base of the four internal clients. `Client` is the derived class, which provides `kName`.
template <class Client> class InternalClient : public fxpClientProp {
public:
    // The cast is valid only while Client derives from InternalClient of itself. The derived copy
    // constructor then carries the const fields over, and the caller gets a new object to own.
    fxpClientProp* clone() const override { return new Client(static_cast<Client const&>(*this)); }
    char const* getClassName() const override { return Client::kName; }
    // With this null, fxpInstrumentLogSaveNamed never stops at its pending error check for these
    // clients.
    tssvDiagnosticImpl* getPendingErrorDiagnostic() const override { return nullptr; }
};

class fxpClientPropDtaPath final : public InternalClient<fxpClientPropDtaPath> {
public:
    static constexpr char kName[] = "fxpClientPropDtaPath";
    explicit fxpClientPropDtaPath(_tsDataTypeAccess_tag* aAccess) : fAccess(aAccess) {}
    _tsDataTypeAccess_tag* getDataTypeAccess() const override { return fAccess; }

private:
    // Not owned: a clone copies just the pointer, so the object behind it must outlive the client
    // and its clones.
    _tsDataTypeAccess_tag* const fAccess;
};

class fxpClientPropInternalCalc final : public InternalClient<fxpClientPropInternalCalc> {
public:
    static constexpr char kName[] = "fxpClientPropInternalCalc";
    int getSystemSettingForDoMinMaxLog() const override { return 2; }
};

/// Owns a copy of the name, because clones of the client can outlive the caller's string.
template <class Client> class NamedClient : public InternalClient<Client> {
public:
    explicit NamedClient(char const* aName)
        : fName(aName == nullptr ? std::u16string() : scl::string::cvt_string_ustring(aName, false))
    {
    }
    std::u16string getUStrIdentifier() const override { return fName; }

private:
    const std::u16string fName;
};

class fxpClientPropCex final : public NamedClient<fxpClientPropCex> {
public:
    static constexpr char kName[] = "fxpClientPropCex";
    using NamedClient::NamedClient;
};

class fxpClientPropSlopeDivCheck final : public NamedClient<fxpClientPropSlopeDivCheck> {
public:
    static constexpr char kName[] = "fxpClientPropSlopeDivCheck";
    fxpClientPropSlopeDivCheck(char const* aName, FxpUseDivisionForNetSlopeComputation aMethod)
        : NamedClient(aName), fMethod(aMethod)
    {
    }
    FxpUseDivisionForNetSlopeComputation getNetSlopeCorrectionMethod() const override { return fMethod; }

private:
    const FxpUseDivisionForNetSlopeComputation fMethod;
};

// aClient is used again after the handover, so setFxpClientProp must leave the pointer valid. Only
// fxpBlockProp_SetCex passes true for aRegister.
void install(fxpBlockProperties* aBlock, fxpClientProp* aClient, bool aRegister = false)
{
    aBlock->setFxpClientProp(aClient);
    fxpLogStruct_Init(aClient, 1, aRegister);
}

} // namespace

void fxpBlockProp_SetDtaPath(fxpBlockProperties* aBlock, _tsDataTypeAccess_tag* aAccess)
{
    install(aBlock, new fxpClientPropDtaPath(aAccess));
}

void fxpBlockProp_SetInternalCalc(fxpBlockProperties* aBlock)
{
    auto* const client = new fxpClientPropInternalCalc;
    // Set before install, so that the block never holds this client without its hardware.
    client->setProductionHardware(fxpProdHardware::getASICTypeHardware());
    install(aBlock, client);
}

void fxpBlockProp_SetCex(fxpBlockProperties* aBlock, char const* aName)
{
    install(aBlock, new fxpClientPropCex(aName), true);
}

void fxpBlockProp_SetSlopeDivCheck(fxpBlockProperties* aBlock, char const* aName,
                                   FxpUseDivisionForNetSlopeComputation aMethod)
{
    install(aBlock, new fxpClientPropSlopeDivCheck(aName, aMethod));
}
