// A started phone whose web services are this test's: they answer over TLS, with a certificate that the phone trusts.
//
//     TestWebServices web;
//     web.server.Answer("/weather/get.php", {.body = "type=1 ids=0"});
//     service->Update(&web.phone.progress);
//     web.Wait([&] { return ... });
#pragma once

#include <functional>

#include "Engine/Api/ServicesEndpoint.h"
#include "Platform/Internet/HttpEngine.h"
#include "tests/support/Engine/TestPhone.h"
#include "tests/support/HttpPeer.h"
#include "tests/support/TestText.h"

class TestWebServices {
public:
    // The card can be changed before the phone starts.
    explicit TestWebServices(const std::function<void(TestPhone&)>& prepare = {}) {
        if (prepare) prepare(phone);
        EXPECT_EQ(phone.Start(), z48Api::KNoError);
        phone.progress.Take();
        WriteFile(phone / "peer.pem", server.CertificatePem());
        Trust(true);
        const std::string host = "127.0.0.1:" + std::to_string(server.Port());
        const z48ApiImpl::CStringImpl name(Wide(host));
        phone.GetEngine().GetExtension<z48Api::IServicesEndpoint>()->SetServicesHost(&name);
    }

    void Trust(bool trusts) { HttpEngine::SetCertificateBundle(trusts ? phone / "peer.pem" : std::string()); }

    // Lets time pass until the condition holds.
    bool Wait(const std::function<bool()>& condition) { return phone.TickUntil(condition); }
    // What the phone's listener was told, up to the end.
    std::string WaitForEnd() {
        std::string calls;
        EXPECT_TRUE(Wait([&] { return (calls += phone.progress.Take()).find("complete") != calls.npos; }));
        return calls;
    }

    HttpPeer server{HttpPeer::EKind::Tls};
    TestPhone phone;
};
