/*
 * Plays a track by a clock of its own. Start puts that clock at the time of the first valid
 * position, and while the replay runs Update moves it on by the steady time passed, multiplied by
 * the speed, and lets the track search forward from the present index. Index and clock outlast a
 * pause; Start sets them anew only after a stop.
 */
#include "Engine/ApiImpl/Position/TimeIntervalImpl.h"

#include "Platform/Time/Clock.h"

using namespace z48Api;

namespace z48ApiImpl {

EApiResult CTimeIntervalImpl::Start(ITimeIntervalListener* listener) {
    if (m_state == EState::Running) return KAlreadyExists;
    if (m_state == EState::Stopped) {
        const int32_t first = m_track.FindFirstValidPosition();
        if (first < 0) return KCouldNotStart;
        m_index = first;
        m_clock = static_cast<const CPositionImpl*>(m_track.GetPosition(first))->satelliteTime.GetTime();
    }
    m_listener = listener;
    // Also set after a pause, so that the time spent paused isn't replayed.
    m_lastUpdate = z48PClock::Steady();
    m_state = EState::Running;
    return KNoError;
}

EApiResult CTimeIntervalImpl::Leave(EState to) {
    if (m_state != EState::Running) return KAlreadyExists;
    m_state = to;
    return KNoError;
}

EApiResult CTimeIntervalImpl::SetSpeed(int32_t factor) {
    if (factor < 1 || factor > GetMaxSpeed()) return KBadArgument;
    m_speed = factor;
    return KNoError;
}

const IPosition* CTimeIntervalImpl::Update() {
    if (m_state != EState::Running) return m_track.GetPosition(m_index);
    const int64_t passedMs = (z48PClock::Steady() - m_lastUpdate) / 1000;
    // With 2700 microseconds passed, 2 ms count and 700 microseconds stay for the next call.
    m_lastUpdate += passedMs * 1000;  // the rest counts the next time
    m_clock = z48PTime(m_clock.GetMicroseconds() + m_speed * passedMs * z48PTime::kPerMillisecond);
    bool hasPassedEnd = false;
    m_index = m_track.FindPositionBefore(m_index, m_clock, hasPassedEnd);
    // Fetched before the listener is called, as no member may be touched after that.
    const IPosition* position = m_track.GetPosition(m_index);
    if (hasPassedEnd && m_listener) m_listener->OnEndOfStream();  // which may end the replay, and delete this
    return position;
}

}  // namespace z48ApiImpl
