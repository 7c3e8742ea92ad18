/*
 * Resolves a host name on a detached thread, so that the caller can give up waiting. Start
 * launches Ask, End publishes its outcome, and Wait sleeps until then or until the caller loses
 * interest.
 */
#include "Platform/Sockets/LookUp.h"

#include <netdb.h>

#include <algorithm>
#include <chrono>
#include <new>
#include <system_error>
#include <thread>

std::shared_ptr<CLookUp> CLookUp::Start(const char* host) {
    auto lookUp = std::make_shared<CLookUp>();
    lookUp->m_host = host;
    try {
        // The thread's own shared pointer keeps the object alive if the caller lets go first.
        std::thread([lookUp] { lookUp->End(lookUp->Ask()); }).detach();
    } catch (const std::system_error&) {
        // Without a thread the look-up ends at once, so Wait does not hang.
        lookUp->End(EAI_AGAIN);
    }
    return lookUp;
}

bool CLookUp::Wait(const std::function<bool()>& isWanted) {
    constexpr std::chrono::milliseconds kPeriod(20);
    std::unique_lock lock(m_lock);
    // Wakes at least every 20 ms to ask isWanted, which runs under the lock. An ended look-up
    // answers true without asking.
    while (!m_ended.wait_for(lock, kPeriod, [this] { return m_hasEnded; })) {
        if (isWanted && !isWanted()) return false;
    }
    return true;
}

int CLookUp::Ask() {
    addrinfo wanted{};
    wanted.ai_family = AF_INET;
    wanted.ai_socktype = SOCK_STREAM;  // otherwise each address comes once for each type
    addrinfo* answer = nullptr;
    if (const int error = getaddrinfo(m_host.c_str(), nullptr, &wanted, &answer)) return error;
    const std::unique_ptr<addrinfo, void (*)(addrinfo*)> found(answer, freeaddrinfo);
    try {
        for (const addrinfo* entry = found.get(); entry; entry = entry->ai_next) {
            if (entry->ai_family != AF_INET) continue;
            const sockaddr_in& address = *reinterpret_cast<const sockaddr_in*>(entry->ai_addr);
            // That of localhost comes twice where the hosts file has one for IPv6, too.
            const auto isSame = [&](const sockaddr_in& other) {
                return other.sin_addr.s_addr == address.sin_addr.s_addr;
            };
            if (std::ranges::none_of(m_addresses, isSame)) m_addresses.push_back(address);
        }
    } catch (const std::bad_alloc&) {
        // An exception leaving the thread would end the process.
        return EAI_MEMORY;
    }
    return 0;
}

void CLookUp::End(int error) {
    const std::lock_guard lock(m_lock);
    m_error = error;
    m_hasEnded = true;
    m_ended.notify_all();
}
