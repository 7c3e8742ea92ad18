/*
 * Applies the host's wishes for a view's look to the controller, view, scene and layers. Fading
 * and sky bands are recorded first and then pushed by ApplyPendingPreferences, which runs after
 * each such change and again when a rendering area is attached. Label styles, zoom limits and the
 * scale bar text stay here for others to read. Other settings go straight to their target, and
 * many of them are dropped without a rendering area.
 */
#include "Engine/JSR293/Map/MapLookPreferences.h"

#include "Engine/Camera/MapController.h"
#include "Engine/Graphics/Overlays/CompassRenderer.h"
#include "Engine/Graphics/Overlays/CursorOverlay.h"
#include "Engine/Graphics/SceneLight.h"
#include "Engine/Graphics/Sky.h"
#include "Engine/JSR293/Map/MapService.h"
#include "Engine/Layers/LayerMgr.h"
#include "Engine/Managers/Position/VehicleOnMap.h"
#include "Engine/Managers/Scene/SceneMgr.h"
#include "Engine/QTMap/MapPainter.h"

using namespace z48Api;
using TRenderStateSwitch = CMapService::TRenderStateSwitch;

namespace {

// Guards both the reading and the writing of road block colours: levels 0 to 3 pass, -1 and 4
// don't.
bool IsRoadBlockLevel(int32_t level) {
    constexpr int32_t kLast = 3;  // see GetRoadBlockColorClass
    return level >= 0 && level <= kLast;
}

}  // namespace

// The zoom range starts at its widest: the lower limit at 0, the upper at the highest level.
CMapLookPreferences::CMapLookPreferences(CMapService& service)
    : m_service(service), m_zoomRangeMax(CMapService::kMaxZoomLevel) {}

// --- The camera

void CMapLookPreferences::SetCenterScreenPoint(const TScreenPoint& point) {
    if (m_service.IsAttached()) m_service.GetController().SetCursorPoint(m_service.TransformPoint(point));
}

TScreenPoint CMapLookPreferences::GetCenterScreenPoint() const {
    if (!m_service.IsAttached()) return {};
    // The flag asks for the way back, from the surface's axes to the host's, undoing the turn made
    // in SetCenterScreenPoint.
    return m_service.TransformPoint(m_service.GetController().GetCursorPoint(), true);
}

// Serves both ends of the range; a refused level leaves the old limit in place.
EApiResult CMapLookPreferences::SetZoomLimit(int32_t& limit, int32_t level) {
    if (!CMapService::IsZoomLevel(level)) return KOutOfRange;
    limit = level;
    return KNoError;
}

// --- What is drawn over the map. Whether the vehicle is shown belongs to the view; its icons, the cursor and the
// compass are those of all views.

void CMapLookPreferences::SetPositionMarkerMode(int32_t mode) {
    if (!m_service.IsAttached() || mode < 0 || mode > 2) return;
    // Modes 1 and 2 both show the vehicle. Just the shown state is kept, so setting 1 reads back
    // as 2.
    m_service.GetView().arrow.isShown = mode != 0;
    m_service.RequestUpdate(SU_LIGHT);
}

int32_t CMapLookPreferences::GetPositionMarkerMode() const {
    if (!m_service.IsAttached()) return 1;
    return m_service.GetView().arrow.isShown ? 2 : 0;
}

// The arrow is shared, so all views are asked to redraw, not this one alone. This needs no
// rendering area.
void CMapLookPreferences::SetPositionMarkerIcons(std::span<const IIcon* const, 8> icons) {
    m_service.GetSceneMgr().GetVehicle().GetArrow().SetCustomIcons(icons);
    m_service.GetSceneMgr().RequestUpdateOfAllViews(SU_LIGHT);
}

void CMapLookPreferences::SetPositionIconSize(const TScreenSize& size) {
    m_service.GetSceneMgr().GetVehicle().GetArrow().SetSize({size.width, size.height});
    m_service.GetSceneMgr().RequestUpdateOfAllViews(SU_LIGHT);
}

TScreenSize CMapLookPreferences::GetPositionIconSize() const {
    if (!m_service.IsAttached()) return {};
    const TRenderStateSwitch active(m_service);
    const vec2i size = m_service.GetSceneMgr().GetVehicle().GetArrow().GetSize();
    return {size.x, size.y};
}

void CMapLookPreferences::SetAccuracyCircleVisible(bool visible) {
    if (!m_service.IsAttached()) return;
    m_service.GetView().arrow.isAccuracyShown = visible;
    m_service.RequestUpdate(SU_LIGHT);
}

bool CMapLookPreferences::IsAccuracyCircleVisible() const {
    return m_service.IsAttached() && m_service.GetView().arrow.isAccuracyShown;
}

void CMapLookPreferences::SetCursorIcon(const IIcon& icon, const TScreenPoint& size) {
    m_service.GetSceneMgr().GetScreenOverlay().SetIcon(icon, size);
    m_service.GetSceneMgr().RequestUpdateOfAllViews(SU_ALL);
}
void CMapLookPreferences::SetCompassIcons(const IIcon& rose, const IIcon& needle) {
    m_service.GetSceneMgr().GetCompassRenderer().SetIcons(rose, needle);
    m_service.GetSceneMgr().RequestUpdateOfAllViews(SU_ALL);
}

// --- Shading and fading

void CMapLookPreferences::SetFadeEnabled(bool on) {
    // Recorded before it is applied: without a rendering area the call below does nothing, and the
    // value waits for the next controller. The other fade setters work the same way.
    m_fade.isShadingOn = on;
    ApplyPendingPreferences();
}

void CMapLookPreferences::SetAreaFadeLine(const TScreenPoint& a, const TScreenPoint& b) {
    m_fade.areas = {a, b};
    ApplyPendingPreferences();
}

void CMapLookPreferences::SetRoadFadeLine(const TScreenPoint& a, const TScreenPoint& b) {
    m_fade.roads = {a, b};
    ApplyPendingPreferences();
}

void CMapLookPreferences::SetBuildingFadeLine(const TScreenPoint& a, const TScreenPoint& b) {
    m_fade.buildings = {a, b};
    ApplyPendingPreferences();
}

void CMapLookPreferences::SetFadeGradient(bool on, const TScreenPoint& from, const TScreenPoint& to) {
    m_fade.isGradientOn = on;
    // Switching off ignores the points and keeps the last line.
    if (on) m_fade.gradient = {from, to};
    ApplyPendingPreferences();
}

EApiResult CMapLookPreferences::SetTransparency(int32_t nearPercent, int32_t farPercent) {
    // The smaller value is checked against 0 and the larger against 100, which covers both: 20 and
    // 120 are refused. It also makes the casts to a byte below lossless.
    if (std::min(nearPercent, farPercent) < 0 || std::max(nearPercent, farPercent) > 100) return KNotSupported;
    m_fade.transparency = {static_cast<uint8_t>(nearPercent), static_cast<uint8_t>(farPercent)};
    ApplyPendingPreferences();
    return KNoError;
}

// The controller's value wins while there is one, otherwise the recorded one. If neither has any,
// both arguments keep what the caller put in them.
void CMapLookPreferences::GetTransparency(int32_t& nearPercent, int32_t& farPercent) const {
    const auto transparency =
        m_service.IsAttached() ? m_service.GetController().GetShading().GetTransparency() : m_fade.transparency;
    if (!transparency) return;
    nearPercent = transparency->near;
    farPercent = transparency->far;
}

// Replays everything recorded so far, not just the latest change, so it can run any number of
// times. Empty entries are skipped and leave the controller's own setting alone.
void CMapLookPreferences::ApplyPendingPreferences() {
    using EFeature = CScreenShading::EFeature;
    if (!m_service.IsAttached()) return;
    // Lines are recorded untransformed and turned at each run. Storing the turned ones would turn
    // them again on the next run.
    const auto turn = [this](const TLine& line) {
        return TLine{m_service.TransformPoint(line.from), m_service.TransformPoint(line.to)};
    };
    CScreenShading& shading = m_service.GetController().GetShading();
    if (m_fade.isShadingOn) shading.SetScreenShading(*m_fade.isShadingOn);
    if (m_fade.areas) shading.SetScreenGradient(EFeature::Areas, turn(*m_fade.areas));
    if (m_fade.roads) shading.SetScreenGradient(EFeature::Roads, turn(*m_fade.roads));
    if (m_fade.buildings) shading.SetScreenGradient(EFeature::Buildings, turn(*m_fade.buildings));
    if (m_fade.isGradientOn) shading.SetFadeEnabled(*m_fade.isGradientOn);
    if (m_fade.gradient) shading.SetFadeLine(turn(*m_fade.gradient));
    if (m_fade.transparency) shading.SetTransparency(*m_fade.transparency);
    if (m_skyBands) {
        m_service.GetView().sky->SetDayBandColour(m_skyBands->day);
        m_service.GetView().sky->SetNightBandColour(m_skyBands->night);
    }
    m_service.RequestUpdate(SU_ALL);
}

// --- Light and sky

void CMapLookPreferences::SetSceneLight(bool on, int32_t mode) {
    if (!m_service.IsAttached()) return;
    const TRenderStateSwitch active(m_service);
    CSceneLight& light = m_service.GetSceneMgr().GetSceneLight();
    if (on) {
        light.EnableSun();
        light.SetSunMode(mode);
    } else {
        light.DisableSun();
    }
}

// The time is remembered even without a rendering area, but reaches the light only with one. A
// default-constructed time means no fixed time and clears the light's own.
void CMapLookPreferences::SetSceneLightTime(const ITime& time) {
    m_lightTime.Assign(time);
    if (!m_service.IsAttached()) return;
    const TRenderStateSwitch active(m_service);
    m_service.GetSceneMgr().GetSceneLight().SetDateTime(
        m_lightTime.GetTime() == z48PTime() ? std::nullopt : std::optional(m_lightTime.GetTime()));
}

// Refreshes the stored time from the light before returning a reference to it, so the next call
// may change what the caller sees. Without a rendering area it is the time last stored.
const ITime& CMapLookPreferences::GetSceneLightTime() {
    constexpr z48PTime kFirstLightTime = z48PTime::FromSeconds(1269172800);  // noon of 21 March 2010
    if (m_service.IsAttached()) {
        m_lightTime.SetTime(m_service.GetSceneMgr().GetSceneLight().GetDateTime().value_or(kFirstLightTime));
    }
    return m_lightTime;
}

void CMapLookPreferences::SetSkyEnabled(bool on) {
    if (!m_service.IsAttached()) return;
    m_service.GetView().sky->SetEnabled(on);
    m_service.RequestUpdate(SU_ALL);
}

void CMapLookPreferences::SetSkyBandColors(TRgba day, TRgba night) {
    if (!m_service.IsAttached()) return;
    // Unlike the fading, colours given without a rendering area are not recorded. Once recorded,
    // they are applied again to later ones.
    m_skyBands = {day, night};
    ApplyPendingPreferences();
}

// --- Texts and colours

void CMapLookPreferences::SetPoiLabelFont(int32_t size, TRgba colour) {
    // Stored in any case; only the redrawing needs a rendering area.
    m_poiLabel.fontSize = size;
    m_poiLabel.colour = colour;
    PlaceLabelsAnew();
}

void CMapLookPreferences::SetHighlightedPoiLabelFont(int32_t size, TRgba colour) {
    m_highlightedPoiLabel.fontSize = size;
    m_highlightedPoiLabel.colour = colour;
    PlaceLabelsAnew();
}

void CMapLookPreferences::SetPoiLabelBackground(const IIcon& icon) {
    // The clone is owned here and released through TIconRelease when replaced, so the caller keeps
    // its own icon.
    m_poiLabel.background.reset(icon.Clone());
    PlaceLabelsAnew();
}

void CMapLookPreferences::SetHighlightedPoiLabelBackground(const IIcon& icon) {
    m_highlightedPoiLabel.background.reset(icon.Clone());
    PlaceLabelsAnew();
}

void CMapLookPreferences::SetPoiLabelSide(EPoiLabelSide side) {
    m_poiLabelSide = side;
    PlaceLabelsAnew();
}

// Asking for an update alone isn't enough: labels already placed keep their old style until they
// are invalidated.
void CMapLookPreferences::PlaceLabelsAnew() {
    if (!m_service.IsAttached()) return;
    m_service.InvalidateLabels();
    m_service.RequestUpdate(SU_ALL);
}

void CMapLookPreferences::SetScaleBarTextStyle(int32_t fontSize, int32_t position) {
    // Only recorded; whoever draws the scale bar fetches it through GetScaleBarTextStyle.
    if (m_service.IsAttached()) m_scaleBarText = {fontSize, position};
}

TRgba CMapLookPreferences::GetRoadBlockColor(int32_t level) const {
    const bool isKnown = m_service.IsAttached() && IsRoadBlockLevel(level);
    // The leading colons pick the free function; without them the name would find this method
    // instead. Unknown levels give 0.
    return isKnown ? ::GetRoadBlockColor(m_service.GetLayerMgr(), level) : 0;
}

void CMapLookPreferences::SetRoadBlockColor(int32_t level, TRgba colour) {
    if (m_service.IsAttached() && IsRoadBlockLevel(level)) {
        ::SetRoadBlockColor(m_service.GetLayerMgr(), level, colour);
    }
}
