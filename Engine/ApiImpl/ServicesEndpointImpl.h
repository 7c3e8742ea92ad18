// Where the map server and the web services are, and the addresses that follow from that.
#pragma once

#include "Engine/Api/ServicesEndpoint.h"
#include "Platform/Text/StringImpl.h"

namespace z48ApiImpl {

class CServicesEndpointImpl final : public z48PHeapObject, public z48Api::IServicesEndpoint {
public:
    CServicesEndpointImpl();

    void SetConnectionBroker(z48Api::IConnectionBroker* broker) override { m_broker = broker; }
    z48Api::IConnectionBroker* GetConnectionBroker() const { return m_broker; }

    void SetServerAddress(const z48Api::IString* address, bool isExplicit) override;
    const z48Api::IString& GetServerAddress() const override { return m_serverAddress; }
    bool IsExplicitServerAddress() const override { return m_isExplicit; }

    void SetServicesHost(const z48Api::IString* host) override;
    const z48Api::IString& GetServicesHost() const override { return m_servicesHost; }
    // Of the script that answers requests.
    const z48PAString& GetServicesUrl() const { return m_servicesUrl; }
    const z48PAString& GetHttpsServicesUrl() const { return m_httpsServicesUrl; }

private:
    z48Api::IConnectionBroker* m_broker = nullptr;
    CStringImpl m_serverAddress;
    bool m_isExplicit = false;
    CStringImpl m_servicesHost;
    z48PAString m_servicesUrl;
    z48PAString m_httpsServicesUrl;
};

}  // namespace z48ApiImpl
