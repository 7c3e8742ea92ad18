// When is it time to ask for traffic messages again? Never, until the traffic service has had an answer or wants one.
#pragma once

#include <cstdint>
#include <optional>

class CTrafficRefresh {
public:
    // What the traffic service tells.
    enum class EEvent : int32_t { Wanted = 2, Failed = 3, Received = 4, Interrupted = 5, Unchanged = 6 };

    void OnEvent(EEvent event);
    // The first map is on the screen. It has the connection to itself for a while.
    void OnStartUpEnded();

    // Never for an interval that is not positive.
    bool IsDue(int32_t intervalSeconds) const;
    void OnRequested();

private:
    enum class EWait : uint8_t { ForEver, NotAtAll, Briefly, Interval };
    void Wait(EWait wait);

    EWait m_wait = EWait::ForEver;
    int64_t m_since = 0;  // of the steady clock
    std::optional<int64_t> m_startUpEnd;
    int32_t m_failures = 0;
};
