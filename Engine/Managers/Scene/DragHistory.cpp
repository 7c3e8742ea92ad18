#include "Engine/Managers/Scene/DragHistory.h"

#include <algorithm>
#include <numeric>
#include <utility>

#include "Platform/Core/Numbers.h"
#include "Platform/Geometry/OctagonalLength.h"
#include "Platform/Time/Clock.h"
#include "Platform/Time/Time.h"

namespace {

constexpr int64_t kMemory = z48PTime::kPerSecond / 2;
constexpr int64_t kRest = z48PTime::kPerSecond / 10;  // a finger that leaves this late had stopped

}  // namespace

int32_t CDragHistory::GetLength(const vec2i& from, const vec2i& to) {
    return z48Saturate<int32_t>(GetOctagonalLength(int64_t{to.x} - from.x, int64_t{to.y} - from.y));
}

void CDragHistory::Record(int32_t distance) {
    m_movements.erase(m_movements.begin(), FindRecent());
    m_movements.push_back({z48PClock::Steady(), distance});
}

int32_t CDragHistory::GetSpeed() const {
    const int64_t distance = std::accumulate(FindRecent(), m_movements.end(), int64_t{0},
                                             [](int64_t sum, const TMovement& one) { return sum + one.distance; });
    return z48Saturate<int32_t>(distance * z48PTime::kPerSecond / kMemory);
}

auto CDragHistory::FindRecent() const -> z48std::vector<TMovement>::const_iterator {
    return std::ranges::lower_bound(m_movements, z48PClock::Steady() - kMemory, {}, &TMovement::time);
}

void CDragHistory::SetLastStep(const vec2i& offset) {
    m_lastStep = offset;
    m_lastStepTime = z48PClock::Steady();
}

std::optional<vec2i> CDragHistory::TakeLastStep() {
    const vec2i step = std::exchange(m_lastStep, {});
    if (step == vec2i() || z48PClock::Steady() - m_lastStepTime >= kRest) return std::nullopt;
    return step;
}
