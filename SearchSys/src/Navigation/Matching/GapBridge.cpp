#include "SearchSys/src/Navigation/Matching/GapBridge.h"

#include <utility>

#include "Platform/Core/Log.h"
#include "SearchSys/src/Navigation/Matching/FixMotion.h"

bool CGapBridge::Update(const TSituation& now) {
    if (now.isGood) {
        if (IsOn()) EndAfter(now);
        return true;
    }
    m_recoveryStart.reset();
    return UpdateWithoutFix(now);
}

void CGapBridge::EndAfter(const TSituation& now) {
    constexpr int32_t kEnoughSatellites = 4;
    constexpr int64_t kRecoveryMs = 5000;
    if (now.satellites >= kEnoughSatellites) {
        Reset();
        Z48_LOG(Info, "Exit EGPS mode 1!");
    } else if (!m_recoveryStart) {
        m_recoveryStart = z48PClock::Steady();
    } else if (GetMsSince(*m_recoveryStart) > kRecoveryMs) {
        Reset();
        Z48_LOG(Info, "Exit EGPS mode 2!");
    }
}

bool CGapBridge::UpdateWithoutFix(const TSituation& now) {
    constexpr int64_t kLongestMs = 5000, kLongestOnRouteMs = 30000;
    if (m_state == EState::Off) {
        if (GetMsSince(now.lastFixTime) <= now.patienceMs) return true;
        if (!now.canStart) return false;
        m_state = EState::Running;
        m_gapStart = z48PClock::Steady();
        Z48_LOG(Info, "Entered EGPS mode!");
        return true;
    }
    if (m_state == EState::Expired) return false;
    if (now.isInTunnel) {
        m_isGapHeld = m_isBehindTunnel = true;
        return true;
    }
    if (std::exchange(m_isGapHeld, false)) m_gapStart = z48PClock::Steady();
    const bool isOver = GetMsSince(m_gapStart) > (now.isOnRoute ? kLongestOnRouteMs : kLongestMs);
    if (isOver || (m_isBehindTunnel && now.isAtTurn)) m_state = EState::Expired;
    return m_state == EState::Running;
}
