/*
 * Gives out one shared instance of each of two client types, built at the first call.
 */
#include <ktvarnex/client/clients.h>

FxpClientNull& FxpClientNull::getInstance()
{
    static FxpClientNull client;
    return client;
}

VarnexClientInterface& getNullClient() { return FxpClientNull::getInstance(); }

FxpClientCalvaneHost& FxpClientCalvaneHost::getInstance()
{
    static FxpClientCalvaneHost client;
    return client;
}
