// One question to the system's resolver, which can't be interrupted and takes a minute when the network is gone. So it
// has a thread of its own that uses nothing of the engine: whoever does not want the answer any more leaves it behind.
#pragma once

#include <netinet/in.h>

#include <condition_variable>
#include <functional>
#include <memory>
#include <mutex>
#include <string>
#include <vector>

class CLookUp {
public:
    static std::shared_ptr<CLookUp> Start(const char* host);

    // False when nobody wants the answer any more before it has come.
    bool Wait(const std::function<bool()>& isWanted);
    // After the wait: a code of getaddrinfo, and the addresses in the resolver's order.
    int GetError() const { return m_error; }
    const std::vector<sockaddr_in>& GetAddresses() const { return m_addresses; }

private:
    int Ask();
    void End(int error);

    std::string m_host;
    std::mutex m_lock;
    std::condition_variable m_ended;
    bool m_hasEnded = false;
    int m_error = 0;
    std::vector<sockaddr_in> m_addresses;
};
