// The two clocks of the engine. Everything that asks for the time asks here, so that a test can set it.
#pragma once

#include <cstdint>

class z48PClock {
public:
    virtual ~z48PClock() = default;
    // Microseconds since 1970-01-01 UTC. The user or the network may set it back.
    virtual int64_t GetWall() = 0;
    // Microseconds since some moment in the past. Never goes back, and goes on while the phone sleeps.
    virtual int64_t GetSteady() = 0;

    static int64_t Wall();
    static int64_t Steady();

    // Replaces the system's clocks; null brings them back. The clock must outlive its use.
    static void Replace(z48PClock* clock);
};
