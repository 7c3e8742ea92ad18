// Where the map server and the web services are.
#pragma once

#include <cstdint>

#include "Engine/Api/Forward.h"
#include "Platform/Api/ApiResult.h"

namespace z48Api {

// A host that finds the map server by its own means.
class IConnectionBroker {
public:
    virtual ~IConnectionBroker() = default;
    // The answer of the server that tells the map servers' addresses; KNoError when there is one.
    virtual EApiResult GetResolverReply(IString& reply) = 0;
    // Called before the engine connects to the relay on this device.
    virtual void PrepareRelay() = 0;
};

class IServicesEndpoint {
public:
    static constexpr int32_t kExtensionId = 20100423;

    virtual ~IServicesEndpoint() = default;
    virtual void SetConnectionBroker(IConnectionBroker* broker) = 0;

    // "host:port", or a host alone. Null restores the address that the engine came with. An explicit address is used
    // as it is, the other one only to ask for the nearest server.
    virtual void SetServerAddress(const IString* address, bool isExplicit) = 0;
    virtual const IString& GetServerAddress() const = 0;
    virtual bool IsExplicitServerAddress() const = 0;

    virtual void SetServicesHost(const IString* host) = 0;
    virtual const IString& GetServicesHost() const = 0;
};

}  // namespace z48Api
