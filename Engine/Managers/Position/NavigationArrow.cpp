/*
 * Keeps the last fix of the vehicle and draws it as a marker on the ground. UpdateFix and
 * ShowLastKnown store the state, GetLook condenses it to whole pixels and degrees for comparison,
 * and Draw paints the circle, the fan and the arrow in this order, so that the arrow lies on top.
 * The drawing methods and GetLook dereference the position and the controller without a check of
 * their own, relying on an IsInView that came before. The accuracy runs through an animated value,
 * so the circle may need further frames after a fix.
 */
#include "Engine/Managers/Position/NavigationArrow.h"

#include <algorithm>
#include <utility>

#include "Engine/Camera/MapController.h"
#include "Engine/Graphics/Renderer.h"
#include "Engine/Layers/LayerMgr.h"
#include "Engine/Managers/Engine.h"
#include "Engine/Managers/Labels/LabelMgr.h"
#include "Engine/Managers/Scene/SceneMgr.h"
#include "Engine/MapRes/Route/RouteLook.h"
#include "Platform/Core/Edition.h"

using EKind = Z48::TAdvancedLocation::EKind;

namespace {

// Scales before it rounds, which keeps the fraction that whole map units would lose: at 32 fine
// units to one, 10.5 becomes 336.
vec2i ToFinePlace(const vec2d& place) {
    return {z48Round<int32_t>(place.x * kFineUnits), z48Round<int32_t>(place.y * kFineUnits)};
}

TRgba GetGpsColor(const CSceneMgr& scene, EGpsLayer layer) {
    TRgba color = 0;
    scene.GetLayerMgr()->GetLayerColor(ELayerGroup::eGps, layer, CLayer::EProperty::eColor1, color);
    return color;
}

// Restores colour and states.
class TArrowBrush {
public:
    // Has to be made before the first SetColor of a drawing, because the colour to restore is read
    // here.
    explicit TArrowBrush(CRenderer& renderer) : m_renderer(renderer), m_color(renderer.GetColor()) {
        renderer.PushStates();
        renderer.EnableState(RS_BLEND);
        renderer.SetFillMode(true);
    }
    ~TArrowBrush() {
        m_renderer.PopStates();
        m_renderer.SetColor(m_color);
    }
    // A copy would pop the states a second time.
    TArrowBrush(const TArrowBrush&) = delete;
    TArrowBrush& operator=(const TArrowBrush&) = delete;

private:
    CRenderer& m_renderer;
    TRgba m_color;
};

}  // namespace

// --- Where the vehicle is

void CNavigationArrow::SetPosition(const std::optional<vec2d>& position) {
    // While a fix is to be skipped, a position is refused but none still gets through, so the
    // arrow can be taken off the map meanwhile.
    if (position && m_skipsNextFix) return;
    // The map is twice as wide as it is high, so x reaches half the width to either side of the
    // centre and y a quarter. A NaN fails the comparison and counts as off the map.
    const bool isOnMap =
        position && std::abs(position->x) <= kWorldWidth / 2 && std::abs(position->y) <= kWorldWidth / 4;
    m_position = isOnMap ? position : std::nullopt;
}

void CNavigationArrow::UpdateFix(const TFix& fix) {
    constexpr double kLeastError = 5, kLargestError = 60;
    // Clears the flag and drops this one fix as a whole, with its speed and accuracy. As the flag
    // is down from here on, SetPosition accepts the next one.
    if (std::exchange(m_skipsNextFix, false)) return;
    SetPosition(fix.position);
    m_isLive = true;
    // Without a usable heading the arrow keeps pointing where it did.
    if (fix.heading && std::isfinite(*fix.heading)) m_heading = *fix.heading;
    // Keeps the error between 5 and 60 degrees: 0 becomes 5, 30 stays and 90 becomes 60. The
    // comparison is false for a NaN, which therefore ends at 5 as well.
    m_headingError =
        ToRadians(fix.headingError > kLeastError ? std::min(fix.headingError, kLargestError) : kLeastError);
    // Negative and non-finite values become 0, for which no circle is drawn once the animation is
    // over. A NaN would otherwise stay in the interpolation.
    m_accuracy.Set(std::isfinite(fix.accuracy) ? std::max(fix.accuracy, 0.0) : 0);
    m_speed = fix.speed;
}

void CNavigationArrow::ShowLastKnown(const std::optional<vec2d>& position) {
    // Heading, speed and accuracy remain those of the last fix.
    SetPosition(position);
    m_isLive = false;
}

// --- What it looks like

void CNavigationArrow::SetCustomIcons(std::span<const z48Api::IIcon* const, kIcons> icons) {
    for (size_t i = 0; i < kIcons; ++i) {
        // A null leaves the icon that was set before, so a set can be replaced in parts but not
        // emptied.
        if (icons[i]) m_customIcons[i].Assign(*icons[i]);
    }
}

vec2i CNavigationArrow::GetSize() const {
    constexpr float kShare = 2 * 0.08485f;  // of the narrow side of the view
    // A size that was set wins over that of the edition, and this over the share of the view. A
    // view of 1080 by 1920 gives 0.1697 * 1080, rounded 183; without a view the size is 0, which
    // ComputeCorners has to bear.
    if (m_customSize) return *m_customSize;
    if (const std::optional<int32_t> fixed = z48Platform::GetEdition().vehiclePixels) return {*fixed, *fixed};
    const CSceneView* view = m_scene.GetView();
    const int32_t side =
        view ? z48Round<int32_t>(kShare * static_cast<float>(std::min(view->size.x, view->size.y))) : 0;
    return {side, side};
}

bool CNavigationArrow::IsForDriving() const {
    const int32_t mode = m_scene.GetViewOwner()->GetPositionIconMode();
    return mode == 1 || mode == 4;
}

const z48Api::IIcon* CNavigationArrow::ChooseCustomIcon() const {
    constexpr float kSteep = 60;
    // The first icon decides for the whole set: without it the built-in ones are used, whatever
    // the other places hold.
    if (!m_customIcons[0].Get()) return nullptr;
    const CMapController& controller = *m_scene.GetController();
    const bool isFlat = !controller.IsTopDown() && controller.GetPitch() < kSteep;
    // A live vehicle in a flat view for driving takes 0 + 4 + 1 = 5, one that isn't live in a
    // top-down view of another mode takes 2. An empty place gives null, and DrawArrow falls back
    // to the built-in icon.
    return m_customIcons[(IsForDriving() ? 0 : 2) + (isFlat ? 4 : 0) + (m_isLive ? 1 : 0)].Get();
}

int32_t CNavigationArrow::ChooseIcon() const {
    if (z48Platform::GetEdition().vehicleTellsMotion) {
        constexpr int32_t kDot = 93, kArrow = 94;
        const int32_t mode = m_scene.GetViewOwner()->GetPositionIconMode();
        // Mode 3 shows the arrow even at a standstill, mode 4 only above the speed in IsMoving,
        // and other modes show the dot.
        return mode == 3 || (mode == 4 && IsMoving()) ? kArrow : kDot;
    }
    // A position from a network is treated like one outside driving, so it gets 97 or 96 even in a
    // driving mode.
    const bool isPrecise = IsForDriving() && m_kind != EKind::NetworkCell && m_kind != EKind::NetworkWifi;
    if (m_isLive) return isPrecise ? 93 : 97;
    return isPrecise ? 95 : 96;
}

std::optional<TArrowLook> CNavigationArrow::GetLook() const {
    const CSceneView* view = m_scene.GetView();
    if (!view || !view->arrow.isShown || m_scene.IsGlobeShown() || !IsInView()) return std::nullopt;
    const CMapController& controller = *view->controller;
    // Map units per pixel times metres per map unit. With 4 units and 0.5 metres this is 2 metres
    // per pixel, and an accuracy of 30 metres becomes 15 pixels.
    const double metresPerPixel = controller.GetCamera().GetUnitsPerPixel(false) * controller.GetMetresPerMapUnit();
    // The accuracy is the target and not the animated value, so a circle in motion does not change
    // the look with each frame; DrawAccuracyCircle asks for those frames itself.
    return TArrowLook{.pixel = controller.GetScreenPoint(ToFinePlace(*m_position)),
                      .heading = z48Round<int32_t>(ToDegrees(m_heading)),
                      .headingError = z48Round<int32_t>(ToDegrees(m_headingError)),
                      .accuracy = z48Round<int32_t>(m_accuracy.GetTarget() / metresPerPixel),
                      .isLive = m_isLive,
                      .isMoving = IsMoving(),
                      .iconMode = view->owner.GetPositionIconMode(),
                      .kind = m_kind};
}

// --- The frame

void CNavigationArrow::PrepareFrame(bool showsHeadingError) {
    m_showsHeadingError = showsHeadingError && z48Platform::GetEdition().showsHeadingError;
}

bool CNavigationArrow::IsInView() const {
    constexpr int32_t kMargin = 30;
    const CMapController* controller = m_scene.GetController();
    // The margin lets an arrow count as visible while its centre is a little outside the view.
    return controller && m_position && controller->IsRectVisible(recti(vec2i(*m_position), kMargin, kMargin));
}

bool CNavigationArrow::IsUnderCursor() const {
    if (!IsInView() || !m_scene.GetView()->isCursorVisible) return false;
    const CLabelMgr& labels = *m_scene.GetLabelMgr();
    // The cursor catches the arrow within the reach of a label symbol, not within the arrow's own
    // size.
    const vec2i reach = labels.CheckDisplayMode() ? labels.GetSymbolSizes().pin : labels.GetSymbolSizes().symbol;
    const vec2i apart =
        m_scene.GetController()->GetCamera().WorldToScreen(vec2i(*m_position)) - m_scene.GetView()->cursor;
    // The reach applies to either side and excludes its limit: 20 pixels cover distances from -19
    // to 19.
    return std::abs(apart.x) < reach.x && std::abs(apart.y) < reach.y;
}

void CNavigationArrow::Draw() {
    if (!m_scene.GetView() || !m_scene.GetView()->arrow.isShown || !IsInView()) return;
    CRenderer& renderer = *m_scene.GetRenderer();
    // The corners are places in the world, so the projection of the screen is left for the drawing
    // and set again at the end. The early return stands before this, so it leaves the projection
    // as it was.
    renderer.Set2DProjection(false);
    // The fan depends on the circle: where the accuracy is hidden or the view is too high, neither
    // is drawn.
    if (m_scene.GetView()->arrow.isAccuracyShown && m_scene.GetController()->IsBelowNearOverviewAltitude()) {
        DrawAccuracyCircle();
        if (m_showsHeadingError && m_kind != EKind::Emulator) DrawHeadingFan();
    }
    DrawArrow();
    renderer.Set2DProjection(true);
}

// The picture is a quarter of the circle, whose centre is its lower right corner.
void CNavigationArrow::DrawAccuracyCircle() {
    constexpr size_t kPoints = 10;
    // The centre comes first, then the rim in eight steps, with the first rim point repeated to
    // close the fan.
    constexpr int8_t kDirections[kPoints][2] = {{0, 0}, {-1, -1}, {0, -1}, {1, -1}, {1, 0},
                                                {1, 1}, {0, 1},   {-1, 1}, {-1, 0}, {-1, -1}};
    constexpr vec2i kTextureSize = {256, 256};
    const double radius = m_accuracy.Get() / m_scene.GetController()->GetMetresPerMapUnit();
    // Stands before the test of the radius: a circle that grows from 0 may have no radius in its
    // first frame, and would get no second one if the method returned before asking.
    if (m_accuracy.IsMoving()) m_scene.RequestUpdate(SU_LIGHT);
    // Written as a negation so that a NaN leaves here too.
    if (!(radius > 0)) return;

    CRenderer& renderer = *m_scene.GetRenderer();
    const z48Api::IconImpl icon(z48Platform::GetEdition().accuracyIcon);
    const uint32_t texture = m_circleTexture.GetTexture(renderer, icon, kTextureSize);
    if (texture == kNoDeviceObject) return;

    // A map unit of longitude is shorter on the ground than one of latitude. At a scale of 0.5 a
    // radius of 100 units has to span 200 in x to look round.
    const double widening = 1 / m_scene.GetController()->GetCamera().GetLongitudeScale();
    std::array<vec2i, kPoints> points;
    std::array<float, 2 * kPoints> texCoords;
    for (size_t i = 0; i < kPoints; ++i) {
        const auto [x, y] = kDirections[i];
        points[i] = ToFinePlace(*m_position + vec2d(x * radius * widening, y * radius));
        // The sign of the direction is ignored, so all four quadrants mirror the same quarter. The
        // centre gets (1, 1), the corners (0, 0) and the point at (1, 0) gets (0, 1).
        texCoords[2 * i] = x == 0 ? 1.0f : 0.0f;
        texCoords[2 * i + 1] = y == 0 ? 1.0f : 0.0f;
    }
    const TArrowBrush brush(renderer);
    renderer.EnableState(RS_TEXTURE);
    renderer.UseTexture(texture);
    renderer.SetColor(WithAlpha(GetGpsColor(m_scene, eGpsAccuracy), m_scene.GetEngine().GetFadeLevel()));
    renderer.DrawSimplePolygon({.vertexCount = kPoints,
                                .vertices = points.data(),
                                .texCoords = texCoords.data(),
                                .flags = PF_FAN | PF_WORLD | PF_FINE_UNITS},
                               false);
}

// It fades outward.
void CNavigationArrow::DrawHeadingFan() const {
    constexpr size_t kPoints = 65;
    constexpr double kReachPixels = 128;
    const C3DCamera& camera = m_scene.GetController()->GetCamera();
    // Measured in pixels, so the fan keeps its size on the screen at any zoom, while the circle
    // follows the metres.
    const double reach = kReachPixels * camera.GetUnitsPerPixel(false), widening = 1 / camera.GetLongitudeScale();
    const TRgba color = GetGpsColor(m_scene, eGpsHeading);

    std::array<vec2i, kPoints> points;
    std::array<TRgba, kPoints> colors;
    points[0] = ToFinePlace(*m_position);
    colors[0] = color;
    for (size_t i = 1; i < kPoints; ++i) {
        // Runs from heading plus error at point 1 to heading minus error at point 64. With 90 and
        // 30 degrees that is from 120 down to 60.
        const double angle =
            m_heading + m_headingError * (1 - 2 * static_cast<double>(i - 1) / static_cast<double>(kPoints - 2));
        // Sine goes with x and cosine with y because the heading counts clockwise from north.
        points[i] = ToFinePlace(*m_position + vec2d(reach * std::sin(angle) * widening, reach * std::cos(angle)));
        colors[i] = WithAlpha(color, 0);
    }
    CRenderer& renderer = *m_scene.GetRenderer();
    const TArrowBrush brush(renderer);
    renderer.DisableState(RS_TEXTURE);
    // The colours have to be blended between the centre and the transparent rim, or the fan would
    // not fade.
    renderer.SetShadeModel(true);
    renderer.SetColor(z48MakeRgba(255, 255, 255, m_scene.GetEngine().GetFadeLevel()));
    renderer.DrawPolygon3D({.vertexCount = kPoints,
                            .vertices = points.data(),
                            .colors = colors.data(),
                            .flags = PF_FAN | PF_2D | PF_WORLD | PF_FINE_UNITS | PF_INT_VERTEX},
                           false);
    // Put back by hand, after the polygon is drawn.
    renderer.SetShadeModel(false);
}

// As many pixels wide as it would be at the point of the screen where a followed vehicle is.
void CNavigationArrow::ComputeCorners(TCorners& corners) const {
    constexpr double kUnderCursor = 1.15;
    constexpr int8_t kSides[][2] = {{-1, -1}, {1, -1}, {1, 1}, {-1, 1}};
    const CMapController& controller = *m_scene.GetController();
    const C3DCamera& camera = controller.GetCamera();
    const vec2i size = GetSize(), middle = controller.GetCursorPoint();
    vec3d left, right;
    camera.FindPoint({middle.x - size.x / 2, middle.y}, 0, left);
    // Adds the whole width to the left end instead of half of it to the middle, as halving loses a
    // pixel of odd sizes: 33 runs from -16 to 17.
    camera.FindPoint({middle.x - size.x / 2 + size.x, middle.y}, 0, right);
    const double scale = camera.GetLongitudeScale();
    // The x distance is scaled to the length of a unit of y first, so that both parts of the
    // distance have the same measure.
    double halfWidth = std::hypot((right.x - left.x) * scale, right.z - left.z) / 2;
    if (z48Platform::GetEdition().vehicleCanBePicked && IsUnderCursor()) halfWidth *= kUnderCursor;
    // Keeps the proportions of the icon: 60 by 90 pixels with a half width of 10 gives a half
    // length of 15. The test avoids a division by zero when there is no size.
    const double halfLength = size.x > 0 ? halfWidth * size.y / size.x : 0;

    const double sine = std::sin(m_heading), cosine = std::cos(m_heading);
    for (size_t i = 0; i < std::size(corners); ++i) {
        const double aside = kSides[i][0] * halfWidth, ahead = kSides[i][1] * halfLength;
        // Turns the corner by the heading and only then stretches x for the longitude; the other
        // way round the arrow would be skewed. At 90 degrees, ahead becomes +x and the right side
        // becomes -y.
        corners[i] =
            ToFinePlace(*m_position + vec2d((ahead * sine + aside * cosine) / scale, ahead * cosine - aside * sine));
    }
}

void CNavigationArrow::DrawArrow() {
    constexpr vec2i kTextureSize = {256, 256};
    CRenderer& renderer = *m_scene.GetRenderer();
    const z48Api::IIcon* custom = ChooseCustomIcon();
    const uint32_t texture = custom ? m_arrowTexture.GetTexture(renderer, *custom, kTextureSize)
                                    : m_arrowTexture.GetTexture(renderer, z48Api::IconImpl(ChooseIcon()), kTextureSize);
    // Without a texture nothing is drawn in this frame, and no state has been touched yet.
    if (texture == kNoDeviceObject) return;
    TCorners corners;
    ComputeCorners(corners);
    const TArrowBrush brush(renderer);
    renderer.SetColor(z48MakeRgba(255, 255, 255, m_scene.GetEngine().GetFadeLevel()));
    renderer.DrawTexturedQuadI(corners, texture, nullptr, true);
}
