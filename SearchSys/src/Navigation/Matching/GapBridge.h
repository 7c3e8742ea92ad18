// Decides when fixes are estimated because the receiver gives none, and for how long.
//
// Estimating begins when the next good fix is overdue, and only for a vehicle that was on its way along a road. In a
// tunnel it may go on for as long as that lasts, and behind it up to the next turn: whoever has no signal by then may
// still be inside, in a jam. Times are those of the steady clock.
#pragma once

#include <cstdint>
#include <optional>

class CGapBridge {
public:
    enum class EState {
        Off,
        Running,
        Expired,  // the gap is too long; the vehicle stays where it was last
    };
    struct TSituation {
        bool isGood = false;  // the fix is valid and has a speed
        int32_t satellites = 0;
        int64_t lastFixTime = 0;
        int64_t patienceMs = 0;  // for so long after it another one may still come
        bool canStart = false;   // there is a motion to go on with
        bool isInTunnel = false;
        bool isOnRoute = false;
        bool isAtTurn = false;  // or at a waypoint
    };

    // For each fix. False when the vehicle has to stay where it was last.
    bool Update(const TSituation& now);
    void Reset() { *this = {}; }

    EState GetState() const { return m_state; }
    bool IsOn() const { return m_state != EState::Off; }

private:
    bool UpdateWithoutFix(const TSituation& now);
    void EndAfter(const TSituation& now);

    EState m_state = EState::Off;
    int64_t m_gapStart = 0;
    std::optional<int64_t> m_recoveryStart;  // since when the fixes have been good again
    bool m_isGapHeld = false;                // in a tunnel
    bool m_isBehindTunnel = false;
};
