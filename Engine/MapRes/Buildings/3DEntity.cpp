#include "Engine/MapRes/Buildings/3DEntity.h"

#include <cstdlib>

#include "Engine/Camera/MapController.h"

int32_t C3DEntity::ScaleHeight(int32_t stored) {
    const float height = static_cast<float>(stored) * 1.636364f;
    return static_cast<int32_t>(height + (stored < 0 ? -0.5f : 0.5f));
}

bool C3DEntity::IsOnEarth(int64_t x, int64_t y) {
    return std::abs(x) <= 19000000 && std::abs(y) <= 9000000;
}

bool C3DEntity::LimitsDistance(const TBuildingSight& sight) {
    constexpr float kSteepPitch = 60;
    return !sight.controller.IsTopDown() && sight.controller.GetPitch() < kSteepPitch;
}

int32_t C3DEntity::DistanceToCentre(const TBuildingSight& sight) const {
    return sight.controller.GetCamera().ApproxGroundDistance(m_envelope.GetCenter());
}

int32_t C3DEntity::DistanceToNearestCorner(const TBuildingSight& sight) const {
    int32_t nearest = INT32_MAX;
    for (int32_t corner = 0; corner < 4; ++corner) {
        nearest = std::min(nearest, sight.controller.GetCamera().ApproxGroundDistance(m_envelope.GetCorner(corner)));
    }
    return nearest;
}

void C3DEntity::Cull(const TBuildingSight& sight, bool isWanted, int32_t distance) {
    const bool follows = sight.controller.IsFollowingPosition();
    const int64_t limit = int64_t{sight.referenceDistance} + (follows && m_lingers ? sight.referenceDistance / 8 : 0);
    m_isShown = isWanted && distance <= limit && sight.controller.IsRectVisible(m_envelope);
    m_lingers = m_isShown && follows;
}
