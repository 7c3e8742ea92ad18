// Which ticks of the engine's timer may draw? The timer is faster than any screen, so that commands and the map server
// are served at once; drawing that often would only drain the battery.
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>

class CFramePacer {
public:
    enum class EPace : uint8_t {
        Idle,  // nothing is on the screen
        Normal,
        Following,  // the view stays with the vehicle, for hours: it leaves the processor some rest after each frame
    };

    CFramePacer();

    // Decides about this tick. The decision stands until the next call.
    void Begin(EPace pace);
    bool IsSkipping() const { return m_isSkipping; }
    // All views have had their turn.
    void End();

private:
    int64_t GetRest() const;

    // Microseconds of the steady clock.
    int64_t m_start;
    int64_t m_end;
    std::array<int64_t, 5> m_durations{};  // of the last frames
    size_t m_frames = 0;
    bool m_isSkipping = false;
};
