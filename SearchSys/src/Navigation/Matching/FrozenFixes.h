// Some receivers go on telling the last position when they have lost the satellites.
#pragma once

#include "SearchSys/src/Navigation/Matching/FixMotion.h"

class CFrozenFixes {
public:
    void Reset() {
        m_lastTime = z48PClock::Steady();
        m_frozenMs = 0;
    }
    // Whether a vehicle that moves has been at the same place for longer than a receiver takes to its next fix.
    bool IsFrozen(const TGpsPositionEx& fix, int64_t patienceMs) {
        const int64_t now = z48PClock::Steady();
        m_frozenMs = Repeats(fix) ? m_frozenMs + GetMsSince(m_lastTime, now) : 0;
        m_last = fix;
        m_lastTime = now;
        return m_frozenMs > patienceMs;
    }

private:
    bool Repeats(const TGpsPositionEx& fix) const {
        return std::abs(fix.latitude) <= 90 && std::abs(fix.longitude) <= 180 && fix.hasSpeed && m_last.hasSpeed &&
               !IsStandstill(fix) && fix.speed == m_last.speed && fix.satelliteTime == m_last.satelliteTime &&
               fix.latitude == m_last.latitude && fix.longitude == m_last.longitude;
    }

    TGpsPositionEx m_last;
    int64_t m_lastTime = 0;
    int64_t m_frozenMs = 0;
};
