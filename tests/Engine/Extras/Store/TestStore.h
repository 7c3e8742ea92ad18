// A store session over a server that sells the sample card's content, with nothing of the engine around it.
#pragma once

#include <gtest/gtest.h>

#include <chrono>
#include <thread>

#include "tests/support/TestHost.h"
#include "tests/support/TestPlatform.h"
#include "tests/support/TestProgress.h"
#include "tests/support/store/StoreServer.h"
#include "tests/support/store/TestStoreOwner.h"

class TestStore {
public:
    explicit TestStore(HttpPeer::EKind kind = HttpPeer::EKind::Plain) : server(kind) {
        owner.url = server.GetPeer().Url("/zv48_services/rsrv.php");
        Restart();
    }

    // The engine has been ended and started.
    void Restart() {
        store.reset();
        store = std::make_unique<CContentStoreSession>(owner);
        store->Init();
        owner.Take();
    }

    // What an operation has told its listener at the end, given what it has answered.
    int32_t Wait(z48Api::EApiResult answer) {
        if (answer) return answer;
        const auto deadline = std::chrono::steady_clock::now() + std::chrono::minutes(1);
        for (std::string calls; std::chrono::steady_clock::now() < deadline; calls += progress.Take()) {
            const size_t end = calls.find("complete ");
            if (end != calls.npos) return std::stoi(calls.substr(end + 9));
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
            host.Tick(200);
        }
        ADD_FAILURE() << "the listener has not been told the end";
        return INT32_MIN;
    }
    int32_t Open() { return Wait(store->AsyncOpenContentStore(&progress)); }
    int32_t OpenType(z48Api::EExtrasType type) {
        return Wait(store->GetCatalog().AsyncOpenCatalogType(type, &progress, nullptr));
    }
    int32_t OpenFolder(int32_t index) { return Wait(store->GetCatalog().AsyncOpenCatalog(index, &progress)); }
    // Whatever level is shown.
    CContentStoreItem& GetItem(int32_t id) {
        z48Api::IContentStoreItem* item = nullptr;
        EXPECT_EQ(Wait(store->AsyncGetContentStoreItem(item, int64_t{id} << 32, &progress)), 0);
        return static_cast<CContentStoreItem&>(*item);
    }
    int32_t Download(int32_t id) { return Wait(GetItem(id).Download(&progress)); }
    std::string GetLevel() const {
        std::string names;
        for (int32_t i = 0; i < store->GetCatalog().GetCount(); ++i) {
            names += std::string(z48PAString(store->GetCatalog().GetItem(i)->GetName().Text()).c_str()) + "; ";
        }
        return names;
    }

    TestHost host;
    TestProgress progress;
    TestStoreOwner owner;
    StoreServer server;
    std::unique_ptr<CContentStoreSession> store;
};
