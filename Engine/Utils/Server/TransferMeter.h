// How much goes to the map server and comes from it, and how fast? The host is told, and a slow connection is asked for
// fewer tiles at a time.
//
// The speed is that of answers that arrive. The time until one begins is that of the way there and back and of the
// server's work, and says nothing about how many tiles the connection can bring.
#pragma once

#include <cstdint>
#include <optional>

#include "Platform/Core/Z48Std.h"
#include "Platform/Time/Clock.h"

namespace z48Api {
class IOffboardListener;
}

class CTransferMeter {
public:
    ~CTransferMeter();

    // For a session that begins: tiles come one at a time until its speed is known.
    void Reset() { m_window = 1; }
    void OnBytes(uint32_t sent, uint32_t received, z48Api::IOffboardListener* listener);
    // How many answers are awaited now.
    void SetAwaited(size_t count);
    // The host hears that answers are awaited, or none any more. It may let go of views, so it is not told when one of
    // them asks for something, but once a frame.
    void TellActivity(z48Api::IOffboardListener* listener);
    // Once a frame, with whether there is more to come of an answer that has begun.
    void Update(bool isArriving, z48Api::IOffboardListener* listener);

    // How many tiles the map view may await.
    uint32_t GetTileWindow() const { return m_window; }

private:
    static constexpr size_t kSamples = 5;

    uint64_t m_sent = 0;
    uint64_t m_received = 0;
    size_t m_awaited = 0;
    bool m_wasAwaiting = false;  // at any moment since the host was told last
    bool m_isActive = false;     // as the host has heard
    uint32_t m_window = 1;

    void MeasureArrival(bool isArriving);
    int64_t m_lastUpdate = z48PClock::Steady();
    uint64_t m_bytesAtUpdate = 0;
    bool m_isArriving = false;  // since the last update
    int64_t m_arrivalTime = 0;  // since the last sample

    // A sample is due after some time in which an answer was awaited.
    int64_t GetWaited() const;
    std::optional<int64_t> m_waitingSince;
    int64_t m_waited = 0;  // before, since the last sample
    uint64_t m_sampleBytes = 0;
    z48std::vector<uint32_t> m_speeds;  // bytes a second, the oldest first
};
