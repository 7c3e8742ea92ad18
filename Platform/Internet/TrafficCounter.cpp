/*
 * Adds up bytes under a lock and compares the totals with those last reported. The adding side
 * sets an atomic flag, which lets Report leave without the lock while there is nothing to tell.
 */
#include "Platform/Internet/TrafficCounter.h"

#include "Platform/Core/PlatformContext.h"

namespace {

constexpr int64_t kKilobyte = 1024;
constexpr int64_t kReportInterval = 500'000;  // microseconds

}  // namespace

z48PTrafficCounter* z48PTrafficCounter::Instance() {
    z48PlatformContext* context = z48Platform::GetContext();
    return context ? context->trafficCounter.get() : nullptr;
}

void z48PTrafficCounter::AddSent(int64_t bytes) {
    z48PMutexLock lock(m_lock);
    m_sent += bytes;
    UpdatePending();
}

void z48PTrafficCounter::AddReceived(int64_t bytes) {
    z48PMutexLock lock(m_lock);
    m_received += bytes;
    UpdatePending();
}

void z48PTrafficCounter::SetListener(ITrafficCounterListener* listener) {
    z48PMutexLock lock(m_lock);
    m_listener = listener;
    UpdatePending();
}

void z48PTrafficCounter::UpdatePending() {
    // Exactly 1024 new bytes are not enough, 1025 are. Without a listener the flag stays false,
    // and SetListener works it out again.
    m_pending = m_listener && (m_sent - m_reportedSent > kKilobyte || m_received - m_reportedReceived > kKilobyte);
}

void z48PTrafficCounter::Report() {
    if (!m_pending) return;
    const int64_t now = z48PClock::Steady();
    if (now - m_lastReport < kReportInterval) return;

    z48PMutexLock lock(m_lock);
    // The listener may have been removed since the flag was read.
    if (!m_listener) return;
    m_lastReport = now;
    m_reportedSent = m_sent;
    m_reportedReceived = m_received;
    m_pending = false;
    // Totals, rounded down: 2047 bytes are told as 1.
    m_listener->OnTraffic(static_cast<int32_t>(m_sent / kKilobyte), static_cast<int32_t>(m_received / kKilobyte));
}
