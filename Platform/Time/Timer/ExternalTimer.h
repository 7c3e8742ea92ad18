// The timer of last resort: it fires when somebody calls Tick. Where the host has no timer for the engine, the loop
// that calls Tick becomes the engine's loop. Engine thread only.
#pragma once

#include <optional>

#include "Platform/Time/Timers.h"

class z48PExternalTimer : public z48PTimerBase {
public:
    ~z48PExternalTimer() override;

    // Timers fire in the order of their first start; runLast changes nothing. A new timer fires on the next tick.
    bool Start(uint32_t periodMs, bool runLast, bool oneShot) override;
    // The same on the engine thread; any other thread is refused.
    bool Reset(uint32_t periodMs, bool runLast, bool oneShot) override;
    void Stop() override { m_running = false; }
    bool IsRunning() const override { return m_running; }

    // Fires every timer that is due and makes the calling thread the engine thread.
    static void Tick();

private:
    static z48PWalkList<z48PExternalTimer>& Registry();

    bool m_running = false;
    bool m_oneShot = false;
    uint32_t m_period = 0;
    std::optional<int64_t> m_last;  // the last firing
};
