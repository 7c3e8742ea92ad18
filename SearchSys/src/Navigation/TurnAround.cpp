#include "SearchSys/src/Navigation/TurnAround.h"

#include "SearchSys/src/Navigation/PromptSounds.h"

void CTurnAround::Restart(ERestart extent) {
    if (Includes(extent, ERestart::Route)) OnRouteChanged();
}

void CTurnAround::OnRouteChanged() {
    Stop();
    m_seconds = 0;
    m_left.reset();
    m_isNextDue = false;
}

void CTurnAround::OnRouteLeft() {
    if (!m_left) {
        m_left = z48PClock::Steady();
        m_isNextDue = true;
    }
    m_leadsBack = !m_isNextDue;
}

bool CTurnAround::IsRouteLate() const {
    constexpr int64_t kLate = 5'000'000, kLateOnFoot = 20'000'000;
    return m_left && !m_start && z48PClock::Steady() - *m_left > (m_partners.IsWalking() ? kLateOnFoot : kLate);
}

bool CTurnAround::AskWhenDue() {
    constexpr int32_t kInterval = 30, kUrgentInterval = 10;
    if (m_isNextDue && !IsRouteLate()) return false;
    const int32_t interval = m_isUrgent ? kUrgentInterval : kInterval;
    const int32_t untilDue = (interval - m_seconds % interval) % interval;
    CountFix();
    if (untilDue >= m_vehicle.GetMotion().fixSeconds) return false;
    Ask();
    m_isAwaited = m_leadsBack;
    return true;
}

void CTurnAround::Ask() {
    m_isHeard = !m_partners.IsPromptBusy();
    if (m_isHeard) m_partners.prompt->AddSound(Sound::kTurnAround);
    m_start = z48PClock::Steady();
    m_heading = m_vehicle.GetFix().heading;
    m_isRepeated = m_isUrgent && m_isHeard;  // or two would come in one breath
}

void CTurnAround::Wait() {
    m_start = z48PClock::Steady();
    m_isRepeated = true;  // there is nothing to repeat
}

bool CTurnAround::HasTurned() const {
    return std::abs(FoldHeading(m_vehicle.GetFix().heading - m_heading)) > 90;
}

bool CTurnAround::Continue() {
    constexpr int64_t kRepeat = 8, kLastRepeat = 9, kEnd = 16;  // seconds
    m_leadsBack = false;
    if (!m_start) return false;
    m_isAwaited = true;
    const int64_t seconds = (z48PClock::Steady() - *m_start) / 1'000'000;
    const bool isDue = seconds >= kRepeat || !m_isHeard;
    const bool isRepeatDue = isDue && seconds <= kLastRepeat && !m_isRepeated && !HasTurned();
    if (isRepeatDue && !m_partners.IsPromptBusy()) {
        PlaySounds(m_partners.prompt, Sound::kTurnAround);
        m_isRepeated = true;
    }
    if (seconds < kEnd) return false;
    Stop();
    return true;
}

void CTurnAround::Stop() {
    m_isAwaited = false;
    if (!m_start) return;
    m_start.reset();
    if (!m_partners.routing->IsComputing()) m_partners.routing->AllowAnotherTry();
}
