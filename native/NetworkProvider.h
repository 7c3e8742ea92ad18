// The phone's network, as the engine asks for it. Java tells whether there is a connection; who provides it is nobody's
// business.
#pragma once

#include "Engine/Api/Network.h"
#include "native/Jni/TString.h"

class JNIEngine;

class NetworkProvider final : public z48Api::INetworkProvider {
public:
    explicit NetworkProvider(JNIEngine&) {}

    // Java has lost the connection, or has one again, which the engine then uses at once if it wants one.
    void NotifyConnectivityChange(bool isAvailable) const;

private:
    using EApiResult = z48Api::EApiResult;
    using IString = z48Api::IString;

    void SetListener(z48Api::INetworkListener* listener) override;
    EApiResult Connect() override;
    EApiResult Disconnect() override;
    bool AccessPointsAvailable() override;
    int32_t GetSimMobileCountryCode() const override { return z48Api::KNotSupported; }
    int32_t GetMobileCountryCode() const override { return z48Api::KNotSupported; }
    const IString& GetSimOperator() const override { return m_unknown; }
    const IString& GetNetworkOperator() const override { return m_unknown; }
    const IString& GetNetworkIMSI() const override { return m_unknown; }

    z48Api::INetworkListener* m_pNetworkListener = nullptr;
    z48Api::TString m_unknown;
};
