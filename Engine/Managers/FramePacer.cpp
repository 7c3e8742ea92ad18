#include "Engine/Managers/FramePacer.h"

#include <algorithm>
#include <numeric>

#include "Platform/Time/Clock.h"

namespace {

constexpr int64_t kMillisecond = 1000;
// From the start of one frame to that of the next, by the pace.
constexpr int64_t kIntervals[] = {100 * kMillisecond, 25 * kMillisecond, 40 * kMillisecond};
constexpr int64_t kLongestRest = 30 * kMillisecond;

}  // namespace

CFramePacer::CFramePacer() : m_start(z48PClock::Steady()), m_end(m_start) {}

void CFramePacer::Begin(EPace pace) {
    const int64_t now = z48PClock::Steady();
    m_isSkipping =
        now - m_start < kIntervals[static_cast<size_t>(pace)] || (pace == EPace::Following && now - m_end < GetRest());
    if (!m_isSkipping) m_start = now;
}

void CFramePacer::End() {
    if (m_isSkipping) return;
    m_end = z48PClock::Steady();
    m_durations[m_frames++ % m_durations.size()] = m_end - m_start;
}

// A tenth of what a frame takes.
int64_t CFramePacer::GetRest() const {
    if (m_frames == 0) return 0;
    const auto count = static_cast<int64_t>(std::min(m_frames, m_durations.size()));
    return std::min(std::accumulate(m_durations.begin(), m_durations.end(), int64_t{0}) / count / 10, kLongestRest);
}
