// The beat of the selected symbols: they shrink, stay small for a while and grow back.
#pragma once

#include <cstdint>

#include "Platform/Time/Chronometer.h"

class CSelectionPulse {
public:
    void Start(uint32_t durationMs);
    void Stop() { m_watch.Reset(); }
    bool IsRunning() const { return m_watch.IsRunning(); }
    // In percent of the usual size. Ends the pulse when its time is over.
    int32_t GetScale();

private:
    z48PChronometer m_watch;
    uint32_t m_durationMs = 0;
};
