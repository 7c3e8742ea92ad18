#include "SearchSys/src/Routing/RouteProgress.h"

#include <algorithm>

#include "Platform/Core/Numbers.h"

namespace {

constexpr int32_t kWhole = 100;
constexpr int32_t kShareOfLegs = 50;
constexpr int32_t kShareOfSegments = 50;

}  // namespace

void TRouteProgress::Start(IProgress* sink) {
    *this = {};
    m_sink = sink;
    if (m_sink) m_sink->NotifyStart();
}

void TRouteProgress::Reset(uint32_t legCount) {
    m_legCount = legCount;
    if (!m_sink) return;
    m_sink->SetRange(kWhole, 0);
    m_sink->NotifyProgress(0);
}

void TRouteProgress::MakeRoomForSecondPass() {
    m_searchShare = 80;
    m_walkShare = 10;
}

void TRouteProgress::ReportSearch(uint32_t leg, EPhase phase, int32_t percent) const {
    if (!m_sink || m_legCount == 0) return;
    const auto share = z48Round<int32_t>(float{kShareOfLegs} / static_cast<float>(m_legCount));
    const int32_t before = phase == EPhase::Search ? 0 : m_searchShare + (phase == EPhase::ToEnd ? m_walkShare : 0);
    const int32_t own = phase == EPhase::Search ? m_searchShare : m_walkShare;
    const int32_t offset =
        z48Round<int32_t>(share * before / 100.0) + z48Round<int32_t>(share * own / 100.0 * percent / 100.0);
    // Shares that were rounded up would run into that of the manoeuvres.
    m_sink->NotifyProgress(std::min(static_cast<int32_t>(leg) * share + std::min(offset, share), kShareOfLegs));
}

void TRouteProgress::ReportSegments(int32_t percent) const {
    if (!m_sink) return;
    m_sink->NotifyProgress(std::min(z48Round<int32_t>(percent / 100.0 * kShareOfSegments) + kShareOfLegs, kWhole));
}

void TRouteProgress::Complete() const {
    if (!m_sink) return;
    m_sink->NotifyProgress(kWhole);
    m_sink->NotifyComplete();
}
