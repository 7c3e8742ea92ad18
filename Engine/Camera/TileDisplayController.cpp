#include "Engine/Camera/TileDisplayController.h"

#include <utility>

#include "Engine/Camera/3DCamera.h"
#include "Engine/MapRes/Data/MapBaseValues.h"

namespace {

// From each of these altitudes on, tiles are one level coarser; from the last one on they are those of level 0.
constexpr double kCoarserFrom[] = {5859.375, 11718.75, 17578.125, 35156.25, 93750,    168750,   312500,  1100000,
                                   1800000,  2800000,  4125000,   7500000,  11250000, 16000000, 21333334};

// A view that is this steep has no bands.
constexpr float kSteepPitch = 60;

// A pitch that was set comes back from the camera only nearly.
bool HasPitchOf(const C3DCamera& camera, float degrees) {
    return camera.GetAngles().x > degrees - 0.001f;
}

// The share of the area's depth that is near: all of it close to the ground, less when the view is flat or high.
double GetNearShare(const C3DCamera& camera) {
    constexpr double kLowAltitude = 50, kHighAltitude = 5000, kMinShare = 0.6;
    if (camera.GetHeight() < kLowAltitude) return 1;
    const double lowness = std::max(1 - camera.GetHeight() / kHighAltitude, 0.0);
    return std::lerp(kMinShare, 1.0, std::max(camera.GetAngles().x / kSteepPitch * lowness, 0.0));
}

}  // namespace

// Measures into the depth of the area, in the world as it is drawn.
class CTileDisplayController::CRuler {
public:
    CRuler(const CVisibleArea& area, double longitudeScale) : m_scale(longitudeScale) {
        const auto getCorner = [&](size_t corner) { return vec2d(area.GetTrapezium()[corner]) * vec2d(m_scale, 1); };
        m_right = {getCorner(CVisibleArea::NearRight), getCorner(CVisibleArea::FarRight)};
        m_left = {getCorner(CVisibleArea::NearLeft), getCorner(CVisibleArea::FarLeft)};
        m_direction = (m_right.far + m_left.far - m_right.near - m_left.near) * 0.5;
        m_depth = m_direction.GetLength();
        m_direction.Normalize();
    }

    double GetDepth() const { return m_depth; }

    TBoundary GetBoundary(double distance) const {
        constexpr double kMinDistance = 250;
        if (distance < kMinDistance) return {};
        const vec2d right = m_right.near + m_direction * distance, left = m_left.near + m_direction * distance;
        return {.right = {ToMap(m_right.GetNearest(right)), ToMap(right)},
                .middle = {ToMap(right), ToMap(left)},
                .left = {ToMap(left), ToMap(m_left.GetNearest(left))}};
    }

private:
    struct TSide {
        vec2d near;
        vec2d far;

        vec2d GetNearest(const vec2d& point) const {
            return z48PGeometry2D::GetNearestPointOnSegment(near, far, point);
        }
    };

    vec2i ToMap(const vec2d& point) const { return {z48Round<int32_t>(point.x / m_scale), z48Round<int32_t>(point.y)}; }

    double m_scale;
    TSide m_right;
    TSide m_left;
    vec2d m_direction;
    double m_depth;
};

uint32_t CTileDisplayController::GetTileLevel(const C3DCamera& camera, const CMapBaseValues* map) {
    // Less ground is in view unless the camera looks flat, so finer tiles are affordable.
    constexpr double kFinerBelow = 100000;
    constexpr float kFlatPitch = 30;
    if (!map) return 0;
    double altitude = camera.GetHeight();
    if (altitude < kFinerBelow && HasPitchOf(camera, kFlatPitch)) altitude /= 2;

    const double* next = std::upper_bound(std::begin(kCoarserFrom), std::end(kCoarserFrom), altitude);
    if (next == std::end(kCoarserFrom)) return 0;
    return static_cast<uint32_t>(std::max<ptrdiff_t>(map->levelCount - (next - kCoarserFrom), 0));
}

bool CTileDisplayController::SetFullDetail(bool full) {
    return std::exchange(m_fullDetail, full) != full;
}

void CTileDisplayController::Compute(const C3DCamera& camera, const CVisibleArea& area, const CMapBaseValues* map) {
    m_bandCount = 0;
    m_near = m_quarter = m_half = {};
    uint32_t level = GetTileLevel(camera, map);
    if (level <= 1 || camera.IsTopDown() || HasPitchOf(camera, kSteepPitch)) return;

    const CRuler ruler(area, camera.GetLongitudeScale());
    m_near = ruler.GetBoundary(ruler.GetDepth() * GetNearShare(camera));
    m_quarter = ruler.GetBoundary(ruler.GetDepth() / 4);
    m_half = ruler.GetBoundary(ruler.GetDepth() / 2);

    // Each band is one or two of its own tiles deep.
    const double tiles = m_fullDetail ? 2 : 1;
    for (double distance = 0; level > 0 && m_bandCount < m_bands.size(); --level) {
        distance += tiles * map->GetTileSize(level);
        if (distance >= ruler.GetDepth()) break;
        m_bands[m_bandCount++] = ruler.GetBoundary(distance);
    }
}
