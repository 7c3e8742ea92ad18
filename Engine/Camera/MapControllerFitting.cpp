// From how high does a rectangle fit into the screen?
#include <utility>

#include "Engine/Camera/CameraTrial.h"
#include "Engine/Camera/MapController.h"
#include "Platform/Geometry/LongitudeScale.h"
#include "Platform/Geometry/MapUnits.h"

namespace {

using TBox = z48PEnvelope<double>;

// Sums and differences of its sides overflow no more.
TBox Widened(const recti& rect) {
    return {vec2d(rect.GetMin()), vec2d(rect.GetMax())};
}

vec2i GetMiddle(const recti& rect) {
    return vec2i(Widened(rect).GetCenter());
}

}  // namespace

// A level below the globe.
float CMapController::GetFitCap() const {
    return ZoomLevels::GetAltitude(GetZoomLevelForAltitude(GetGlobeAltitude()) + 1);
}

// The width of the world as it is drawn depends on the altitude in turn, so this takes a few passes.
float CMapController::GetAltitudeForRotatedRect(const recti& rect, float angle,
                                                const std::optional<recti>& screen) const {
    constexpr int32_t kPasses = 10;
    vec2d whole(m_camera.GetViewport());
    whole.Max(vec2d::One());
    const vec2d window = screen && !screen->IsDegenerate() ? Widened(*screen).GetSize() : whole;
    const C3DFrustum::TTangents& tangents = m_camera.GetFrustum().GetTangents();
    const double altitudeForUnitPerPixel = whole.y / (tangents.top + tangents.bottom);

    const TBox box = Widened(rect);
    const double cosine = std::abs(std::cos(angle)), sine = std::abs(std::sin(angle));
    double altitude = 1;
    for (int32_t pass = 0; pass < kPasses; ++pass) {
        const double scale = GetLongitudeScale(box.GetCenter().y / kMapUnitsPerDegree, altitude, true);
        const double width = box.GetWidth() * scale, height = box.GetHeight();
        const double unitsPerPixel =
            std::max((width * cosine + height * sine) / window.x, (height * cosine + width * sine) / window.y);
        const double needed = unitsPerPixel * altitudeForUnitPerPixel;
        if (std::abs(needed - std::exchange(altitude, needed)) <= 1) break;
    }
    return altitude < GetFitCap() ? static_cast<float>(altitude) : GetFitCap();
}

// Tries it from one altitude. What the screen shows grows with the altitude, so the room that there is to spare tells
// the right one. The rectangle has to fit between the near and the far edge, a circle round it between the sides.
double CMapController::GetTiltedFitAltitude(const recti& rect, const recti& screen, const TCameraAngles& angles,
                                            double altitude) {
    constexpr double kLeastRoom = 0.01;
    const CCameraTrial trial(m_camera);
    const TBox box = Widened(rect);
    Show({box.GetCenter().x, altitude, box.GetCenter().y}, GetMiddle(screen), angles);

    const vec2d centre = FindGround(GetMiddle(screen)), half = box.GetSize() * 0.5;
    const vec2d farLeft = FindGround(screen.GetMin()), farRight = FindGround(screen.GetMaxXMinY());
    const vec2d nearLeft = FindGround(screen.GetMinXMaxY()), nearRight = FindGround(screen.GetMax());
    const double ahead = std::min(centre.y - nearLeft.y, farLeft.y - centre.y);
    const double beside = std::min(z48PGeometry2D::GetDistanceToLine(nearLeft, farLeft, centre),
                                   z48PGeometry2D::GetDistanceToLine(nearRight, farRight, centre));
    const auto getRoom = [](double there, double needed) { return needed > 0 ? there / needed : 1; };
    return altitude / std::max(std::min(getRoom(ahead, half.y), getRoom(beside, half.GetLength())), kLeastRoom);
}

// Without a pixel the rectangle comes to the scene's cursor, or in a tilted view to the middle.
bool CMapController::Fit(const recti& rect, recti screen, std::optional<vec2i> pixel, EMoveMode mode,
                         float maxAltitude) {
    screen.Normalize();
    const double cap = maxAltitude < GetFitCap() ? maxAltitude : GetFitCap();
    double altitude = LimitAltitude(std::min<double>(GetAltitudeForRect(rect, screen), cap));

    const bool backTo3D = IsOnGlobe() && IsTopDown() && !m_scene.Was2DBeforeGlobe();
    const TCameraAngles angles = TCameraAngles{backTo3D ? Get3DPitch() : GetCameraAngles().pitch}.Normalized();
    if (!angles.IsStraightDown()) {
        altitude = LimitAltitude(std::min(GetTiltedFitAltitude(rect, screen, angles, altitude), cap));
    }
    if (!pixel) pixel = angles.IsStraightDown() ? GetSceneCursor() : GetMiddle(screen);
    const vec2d centre = Widened(rect).GetCenter();
    return Centre({centre.x, altitude, centre.y}, *pixel, mode, angles);
}

bool CMapController::ZoomToRect(const recti& rect, EMoveMode mode, float maxAltitude,
                                const std::optional<vec2i>& pixel) {
    return Fit(rect, {vec2i(), m_camera.GetViewport()}, pixel, mode, maxAltitude);
}

bool CMapController::ZoomToRectInScreenRect(const recti& rect, const recti& screen, EMoveMode mode, float maxAltitude) {
    if (screen.IsDegenerate()) return ZoomToRect(rect, mode, maxAltitude, GetMiddle(screen));
    return Fit(rect, screen, GetMiddle(screen), mode, maxAltitude);
}

bool CMapController::ZoomToMap(EMoveMode mode) {
    return m_mapFrame && ZoomToRect(*m_mapFrame, mode);
}

void CMapController::ComputeMapFitLevel() {
    m_mapFitLevel.reset();
    if (!m_mapFrame) return;
    const auto altitude = static_cast<float>(LimitAltitude(GetAltitudeForRect(*m_mapFrame)));
    m_mapFitLevel = GetZoomLevelForAltitude(std::min(altitude, GetFitCap()));
}
