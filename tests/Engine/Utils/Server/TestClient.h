// A client of the map server, with a host whose frames a test lets run.
//
//     TestClient client;
//     client.Connect(server.GetAddress());
#pragma once

#include <gtest/gtest.h>

#include <thread>

#include "tests/support/Engine/TestServerOwner.h"
#include "tests/support/TestHost.h"

class TestClient {
public:
    TestClient() { owner.client = &comm; }

    // Lets frames run until the condition holds, or for ten seconds.
    template <class TCondition>
    bool RunUntil(TCondition condition) {
        for (int32_t i = 0; i < 5000; ++i) {
            host.Tick(i % 50 == 0 ? 1000 : 0);  // sockets look at a tick how far they are
            comm.Update();
            comm.UpdateDownloadSpeed();
            if (condition()) return true;
            std::this_thread::sleep_for(std::chrono::milliseconds(2));
        }
        return false;
    }
    void Connect(const std::string& address) {
        owner.endpoint = {z48PWString(z48PATextRef(address)), true, nullptr};
        ASSERT_TRUE(RunUntil([&] { return comm.IsConnected(); }));
    }

    TestHost host;
    TestServerOwner owner;
    COffboardComm comm{owner};
    COffboardCommObserver transfers;
};
