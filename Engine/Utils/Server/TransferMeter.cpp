/*
 * Adds up the traffic with the map server and turns the speed of arriving answers into the number
 * of tiles to await at a time. OnBytes and SetAwaited take in what happens, while TellActivity and
 * Update draw on it once a frame. A speed sample needs both waiting time and arrival time, and
 * starts both anew.
 */
#include "Engine/Utils/Server/TransferMeter.h"

#include <numeric>

#include "Engine/Api/Network.h"
#include "Platform/Core/Log.h"
#include "Platform/Core/Numbers.h"
#include "Platform/Time/Time.h"

CTransferMeter::~CTransferMeter() {
    Z48_LOG(Info, "Total session downloaded bytes: %i KB", static_cast<int32_t>(m_received / 1024));
    Z48_LOG(Info, "Total session uploaded bytes: %i KB", static_cast<int32_t>(m_sent / 1024));
}

void CTransferMeter::OnBytes(uint32_t sent, uint32_t received, z48Api::IOffboardListener* listener) {
    m_sent += sent;
    m_received += received;
    if (listener && (sent || received)) {
        listener->OnDataTransferred(static_cast<int32_t>(m_sent / 1024), static_cast<int32_t>(m_received / 1024));
    }
}

void CTransferMeter::SetAwaited(size_t count) {
    const size_t before = std::exchange(m_awaited, count);
    m_wasAwaiting |= count > 0;
    if ((before == 0) == (count == 0)) return;
    // Taken while m_waitingSince still holds the old start, since GetWaited adds the stretch that
    // ends here.
    m_waited = GetWaited();
    m_waitingSince = count ? std::optional(z48PClock::Steady()) : std::nullopt;
}

void CTransferMeter::TellActivity(z48Api::IOffboardListener* listener) {
    // What was asked for and answered since is told, too: its end with the next frame.
    const bool wasAwaiting = std::exchange(m_wasAwaiting, false);
    const bool isActive = m_awaited > 0 || (wasAwaiting && !m_isActive);
    // The new state is kept even without a listener, so one that comes later does not hear of a
    // change it missed.
    if (std::exchange(m_isActive, isActive) == isActive || !listener) return;
    if (isActive) {
        listener->OnDataRequested();
    } else {
        listener->OnDataReceived();
    }
}

int64_t CTransferMeter::GetWaited() const {
    return m_waited + (m_waitingSince ? z48PClock::Steady() - *m_waitingSince : 0);
}

// What has come since the last update has begun to come after it.
void CTransferMeter::MeasureArrival(bool isArriving) {
    const int64_t now = z48PClock::Steady();
    // The whole stretch since the last update counts if an answer was arriving at its start or
    // bytes came during it.
    if (m_isArriving || m_received != m_bytesAtUpdate) m_arrivalTime += now - m_lastUpdate;
    m_lastUpdate = now;
    m_bytesAtUpdate = m_received;
    m_isArriving = isArriving;
}

void CTransferMeter::Update(bool isArriving, z48Api::IOffboardListener* listener) {
    constexpr int64_t kSampleAfter = 500'000;  // microseconds
    constexpr int64_t kLeastOfPart = 100'000;  // the first bytes of an answer come at once on any connection
    MeasureArrival(isArriving);
    if (m_awaited == 0 || GetWaited() < kSampleAfter) return;
    // The arrival time is divided by below, so it must not be 0. An answer that has ended is
    // measured even when it took less than the least part.
    if (m_arrivalTime == 0 || (isArriving && m_arrivalTime < kLeastOfPart)) return;

    if (m_speeds.size() == kSamples) m_speeds.erase(m_speeds.begin());
    const uint64_t received = m_received - m_sampleBytes;
    m_speeds.push_back(
        z48Saturate<uint32_t>(received * uint64_t{z48PTime::kPerSecond} / static_cast<uint64_t>(m_arrivalTime)));
    m_waitingSince = z48PClock::Steady();
    m_waited = 0;
    m_sampleBytes = m_received;
    m_arrivalTime = 0;

    const uint64_t sum = std::accumulate(m_speeds.begin(), m_speeds.end(), uint64_t{0});
    const auto average = static_cast<uint32_t>(sum / m_speeds.size());
    // 60000 bytes in 400000 microseconds are 150000 a second; as the average, this lies between
    // 0x20000 (131072) and 0x40000 (262144) and gives 4 tiles.
    m_window = average < 0x10000 ? 1 : average < 0x20000 ? 2 : average < 0x40000 ? 4 : 6;
    if (listener) listener->OnDownloadSpeedUpdate(z48Saturate<int32_t>(average));
}
