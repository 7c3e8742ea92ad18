// Where is the camera at this moment of the animation?
#include "Engine/Camera/Animation.h"

void CCameraAnimation::Prepare(const TAnimationSettings& settings, double longitudeScale) {
    Reset();
    m_settings = settings;
    m_longitudeScale = longitudeScale;
    // Reset leaves this flag alone, so a fly-over before this one would otherwise still show.
    m_flyOver = false;
}

void CCameraAnimation::Start() {
    m_stopwatch.Start();
    m_lastTime = 0;
    m_framesShown = 0;
}

void CCameraAnimation::Reset() {
    m_stopwatch.Reset();
    m_keyCount = 0;
    m_duration = 0;
    m_groundTrack.Free();
    m_headingCurve.Free();
}

int32_t CCameraAnimation::GetElapsed() const {
    return z48Saturate<int32_t>(m_stopwatch.GetElapsed(z48PChronometer::Milliseconds));
}

// While frames are owed, each may take no more than its share of the time that is left.
int32_t CCameraAnimation::GetLatestTime() const {
    if (m_framesShown >= m_settings.minFrames) return m_duration;
    // With a duration of 1000 and 5 frames owed, the first may reach 200 and the next 200 + 800 /
    // 4 = 400. The last one owed divides by 1 and may reach the end.
    return m_lastTime + (m_duration - m_lastTime) / (m_settings.minFrames - m_framesShown);
}

void CCameraAnimation::CountFrame() {
    // Must come before the counting, since GetLatestTime reads both the old time and the old
    // count.
    m_lastTime = std::min(GetElapsed(), GetLatestTime());
    if (m_framesShown < m_settings.minFrames) ++m_framesShown;
}

float CCameraAnimation::GetProgress() const {
    if (!IsRunning()) return 0;
    const auto getShare = [](int32_t part, int32_t whole) {
        // A duration of 0 gives 1 here, without a division.
        return part < whole ? static_cast<float>(part) / static_cast<float>(whole) : 1;
    };
    const bool heldBack = m_framesShown < m_settings.minFrames && GetLatestTime() < GetElapsed();
    // While slow frames hold the animation back, frames count instead of time: 2 of 5 give 0.4.
    return heldBack ? getShare(m_framesShown, m_settings.minFrames) : getShare(GetElapsed(), m_duration);
}

std::optional<CCameraAnimation::TStep> CCameraAnimation::Step(double longitudeScale, bool finishNow) {
    if (!IsRunning() || m_keyCount == 0) return {};
    CountFrame();
    // At the end the last key is taken directly, because GetKeyAt also reads the key after the one
    // it finds.
    const bool finished = finishNow || m_lastTime >= m_duration;
    const TAnimationKey key = finished ? m_keys[m_keyCount - 1] : GetKeyAt(m_lastTime);
    TCameraPose pose = {key.position, TCameraAngles::FromOrientation(key.orientation)};
    if (m_flyOver) pose = GetPoseOverRoute(key.position, pose.angles.pitch, longitudeScale);
    // Comes after the pose, as it frees the curves of a fly-over.
    if (finished) Reset();
    return TStep{pose, finished};
}

double CCameraAnimation::GetGeometricShare(double fromAltitude, double toAltitude, double share) {
    if (fromAltitude <= 0 || toAltitude <= 0 || std::abs(toAltitude - fromAltitude) < 1e-6) return share;
    // From 100 to 400, half the share should reach 200, double the start: 100 * (2 - 1) / 300 is a
    // third of the way.
    return fromAltitude * (std::pow(toAltitude / fromAltitude, share) - 1) / (toAltitude - fromAltitude);
}

// For a time before the end.
CCameraAnimation::TAnimationKey CCameraAnimation::GetKeyAt(int32_t time) const {
    // With 5 keys and a duration of 1000, time 600 gives 2.4: from key 2, 0.4 of the way to key 3.
    const double at = static_cast<double>(time) / m_duration * static_cast<double>(m_keyCount - 1);
    const auto index = static_cast<size_t>(at);
    const TAnimationKey &before = m_keys[index], &after = m_keys[index + 1];
    const double share = at - static_cast<double>(index);
    const double way = m_flyOver ? share : GetGeometricShare(before.position.y, after.position.y, share);
    return {before.position + (after.position - before.position) * way,
            z48PQuaternion<float>::Lerp(share, before.orientation, after.orientation, true)};
}
