// What does the controller know of its map and its screen?
#include "Engine/Camera/MapController.h"
#include "Engine/MapRes/Data/MapBaseValues.h"
#include "Platform/Geometry/MapUnits.h"

namespace {

constexpr int32_t kMaxScreenSize = 1 << 16;
// Of the angles from the line of sight to the edges of the screen, in degrees.
constexpr float kMaxHalfAngle = 85, kMinAngle = 0.001f;

// Zero, negative, infinite and NaN values all give way to the second argument.
double PositiveOr(double value, double otherwise) {
    return std::isfinite(value) && value > 0 ? value : otherwise;
}

// Whether a projection can be made of them.
bool AreUsable(const TViewAngles& angles) {
    // The two angles count together, so one edge may lie on the far side of the line of sight: 30
    // and -10 still open by 20 degrees. A NaN fails the comparisons, and the angles are refused.
    const auto opens = [](float a, float b) {
        return a + b > kMinAngle && std::abs(a) <= kMaxHalfAngle && std::abs(b) <= kMaxHalfAngle;
    };
    return opens(angles.top, angles.bottom) && opens(angles.left, angles.right);
}

// A screen that is six inches high is seen under 60 degrees, a smaller one under less.
double GetNaturalHalfAngle(int32_t rows, int32_t dotsPerInch) {
    // The tangent is that of 30 degrees, half of the 60. At three inches the size is 0.5, the
    // tangent about 0.38 and the half angle about 21 degrees. The cap of 1.0 stops the growth at
    // 45 degrees to each side.
    constexpr double kInches = 6, kTangent = 0.57735026, kGrowth = 0.6;
    const double size = rows / kInches / std::max(dotsPerInch, 1);
    return std::atan(std::min(kTangent * std::pow(size, kGrowth), 1.0));
}

}  // namespace

CMapController::CMapController(IMapControllerScene& scene, bool scaledCamera)
    : m_scene(scene), m_edition(z48Platform::GetEdition()), m_camera(scaledCamera) {
    m_camera.SetOverview();
    Init(false);
}

void CMapController::Init(bool withMap) {
    constexpr double kMetresPerUnit = 1.1125799, kDistanceFactor = 0.5;
    const CMapBaseValues* map = withMap ? m_scene.GetMapBaseValues() : nullptr;
    m_mapFrame = map ? std::optional(map->GetMapFrame()) : std::nullopt;
    // Zeros stand for a missing map, and PositiveOr turns them into the defaults. As the factor is
    // also part of the metres per unit, a map with a factor of zero gets both defaults; one that
    // lacks only the metres per degree keeps its own factor.
    const double factor = map ? map->distanceFactor : 0, metresPerDegree = map ? map->metresPerDegree : 0;
    m_distanceFactor = PositiveOr(factor, kDistanceFactor);
    m_metresPerUnit = static_cast<float>(PositiveOr(metresPerDegree * factor / kMapUnitsPerDegree, kMetresPerUnit));
    ComputeMapFitLevel();
    ResetFirstPersonView();
    SetDirty();
}

// ---- The screen

void CMapController::SetScreenSize(int32_t width, int32_t height, const std::optional<TViewAngles>& angles) {
    // One bad side makes the whole screen 1 x 1, so that the divisions by width or height
    // elsewhere never meet a zero.
    vec2i screen = width < 1 || height < 1 ? vec2i::One() : vec2i(width, height);
    screen.Clamp(kMaxScreenSize);
    m_camera.SetViewport(screen.x, screen.y);
    m_shading.SetScreenSize(screen);

    const TFrustumParams& present = m_camera.GetFrustum().GetParams();
    if (m_perspective) {
        // Given angles count only in perspective, and if one pair is unusable all four are chosen
        // anew.
        const TViewAngles view = angles && AreUsable(*angles) ? *angles : ChooseViewAngles(screen);
        m_camera.SetProjectionAngles(view.top, view.bottom, view.left, view.right, present.near, present.far);
    } else {
        constexpr float kPixelsPerUnit = 10;
        // Half the screen in units: 800 x 600 pixels give 40 x 30.
        const z48PVec2<float> half = z48PVec2<float>(screen) / (2 * kPixelsPerUnit);
        m_camera.SetProjectionOrtho({-half.x, half.y, half.x, -half.y}, present.near, present.far);
    }
    m_keptAnchor.reset();
    ComputeMapFitLevel();
    // Told last, because the scene may call back and must then find the new viewport and
    // projection.
    m_scene.OnScreenSizeChanged();
}

TViewAngles CMapController::ChooseViewAngles(const vec2i& screen) const {
    const double vertical = m_forcedFov > kMinAngle ? ToRadians(std::min(m_forcedFov / 2, kMaxHalfAngle))
                                                    : GetNaturalHalfAngle(screen.y, m_scene.GetVerticalDpi());
    const auto upward = static_cast<float>(ToDegrees(vertical));
    // Tangents grow with the width, angles do not. With 60 degrees forced on 1600 x 800, the half
    // angle sideways is atan(0.577 * 2), about 49 degrees, not 60.
    const auto sideways = static_cast<float>(ToDegrees(std::atan(std::tan(vertical) * screen.x / screen.y)));
    return {upward, upward, sideways, sideways};
}

// Passes no view angles, so those once handed to SetScreenSize are replaced by chosen ones.
void CMapController::ApplyScreenSize() {
    SetScreenSize(m_camera.GetViewport().x, m_camera.GetViewport().y);
}

void CMapController::SetPerspective(bool perspective, bool apply) {
    m_perspective = perspective;
    if (apply) ApplyScreenSize();
}

void CMapController::SetForcedFovAngle(float degrees) {
    if (!std::isfinite(degrees)) return;
    m_forcedFov = degrees;
    ApplyScreenSize();
}

// The inverse of ChooseViewAngles: 90 degrees across 1600 x 800 become about 53 from top to
// bottom. Zero leads back to the natural angle.
void CMapController::SetHorizontalViewAngle(float degrees) {
    const vec2i screen = m_camera.GetViewport();
    const double tangent = std::tan(ToRadians(std::clamp(degrees / 2, 0.0f, kMaxHalfAngle))) * screen.y / screen.x;
    SetForcedFovAngle(static_cast<float>(2 * ToDegrees(std::atan(tangent))));
}

float CMapController::GetFieldOfView() const {
    const TFrustumParams& params = m_camera.GetFrustum().GetParams();
    return params.top + params.bottom;
}

vec2i CMapController::GetCursorPoint() const {
    const vec2i screen = m_camera.GetViewport();
    return m_cursorPoint.value_or(vec2i(screen.x / 2, screen.y * 3 / 4));
}

void CMapController::SetHorizonLimit(int32_t row) {
    m_horizonLimit = row;
    SetDirty();
}
