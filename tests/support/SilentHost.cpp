/*
 * Defines getaddrinfo for the whole process and holds back the look-ups of one name while a
 * SilentHost exists. The object raises a flag on which those look-ups wait, and a counter tells
 * how many are inside. The destructor lowers the flag and waits for the counter to reach zero.
 */
#include "tests/support/SilentHost.h"

#include <dlfcn.h>
#include <netdb.h>

#include <atomic>
#include <chrono>
#include <string_view>
#include <thread>

namespace {

std::atomic<bool> g_isSilent = false;
std::atomic<int> g_lookUps = 0;

void WaitAMoment() {
    std::this_thread::sleep_for(std::chrono::milliseconds(1));
}

}  // namespace

// In place of the system's, for this program and the libraries that it uses.
extern "C" __attribute__((visibility("default"))) int getaddrinfo(const char* host, const char* service,
                                                                  const addrinfo* wanted, addrinfo** found) {
    if (host && std::string_view(host) == SilentHost::kName) {
        ++g_lookUps;
        for (int i = 0; i < 5000 && g_isSilent; ++i) WaitAMoment();
        --g_lookUps;
        // Reports a temporary failure, at once when no SilentHost exists.
        return EAI_AGAIN;
    }
    // RTLD_NEXT finds the definition that comes after this one. A plain call would end up here
    // again.
    static const auto system = reinterpret_cast<decltype(&getaddrinfo)>(dlsym(RTLD_NEXT, "getaddrinfo"));
    return system(host, service, wanted, found);
}

SilentHost::SilentHost() {
    g_isSilent = true;
}

SilentHost::~SilentHost() {
    g_isSilent = false;
    while (IsLookUpUnderWay()) WaitAMoment();
}

void SilentHost::WaitForLookUp() const {
    while (!IsLookUpUnderWay()) WaitAMoment();
}

bool SilentHost::IsLookUpUnderWay() const {
    return g_lookUps > 0;
}
