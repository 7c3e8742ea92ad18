// Adds up what the engine sends and receives over HTTP and tells one listener, for the user who pays by volume.
//
// The HTTP workers add; the engine's frame asks for the report, so the listener hears it on the engine thread: at most
// twice a second, and only when more than a kilobyte has passed in one direction.
#pragma once

#include <atomic>
#include <cstdint>

#include "Platform/Core/ThreadSync.h"
#include "Platform/Time/Clock.h"

class ITrafficCounterListener {
public:
    virtual ~ITrafficCounterListener() = default;
    // Kilobytes since the engine started. Runs under the counter's lock.
    virtual void OnTraffic(int32_t sentKb, int32_t receivedKb) = 0;
};

class z48PTrafficCounter : public z48PHeapObject {
public:
    // The counter of the running platform; null while it does not run.
    static z48PTrafficCounter* Instance();

    void AddSent(int64_t bytes);
    void AddReceived(int64_t bytes);
    // Null removes it.
    void SetListener(ITrafficCounterListener* listener);
    void Report();

private:
    void UpdatePending() Z48_REQUIRES(m_lock);

    z48PMutex m_lock;
    ITrafficCounterListener* m_listener Z48_GUARDED_BY(m_lock) = nullptr;
    int64_t m_sent Z48_GUARDED_BY(m_lock) = 0;
    int64_t m_received Z48_GUARDED_BY(m_lock) = 0;
    int64_t m_reportedSent Z48_GUARDED_BY(m_lock) = 0;
    int64_t m_reportedReceived Z48_GUARDED_BY(m_lock) = 0;
    int64_t m_lastReport = z48PClock::Steady();  // engine thread only
    std::atomic<bool> m_pending = false;         // spares the frame the lock
};
