/*
 * Carries out the host's display choices for one map view, and answers what they are. Some choices
 * are handed on to the controller, the view, the scene or the layers behind the service; others
 * are kept as members, which the service reads when the scene asks it. Setters that need a
 * rendering area return early while none is attached, and those that work on engine state then
 * hold a TRenderStateSwitch to the end of their scope. A change reaches the screen through
 * RequestUpdate or Redraw, after the labels have been invalidated where they have to be placed
 * anew.
 */
#include "Engine/JSR293/Map/MapPreferences.h"

#include <algorithm>
#include <new>
#include <utility>

#include "Engine/Api/RenderContext.h"
#include "Engine/Camera/MapController.h"
#include "Engine/ColorSchemeRes/ListInstalledColorSchemes.h"
#include "Engine/Graphics/Overlays/CursorOverlay.h"
#include "Engine/JSR293/Map/MapService.h"
#include "Engine/Layers/LayerMgr.h"
#include "Engine/Managers/Labels/LabelMgr.h"
#include "Engine/Managers/Scene/SceneMgr.h"

using namespace z48Api;
using TRenderStateSwitch = CMapService::TRenderStateSwitch;

// Runs while the service is itself under construction and has no layers yet. The reference may be
// stored here and passed on, but not called through.
CMapPreferences::CMapPreferences(CMapService& service)
    : m_service(service), m_preferences2(service), m_preferences3(service), m_displayCustomization(service) {}

// Writes the members directly instead of using the setters, so neither labels are invalidated nor
// an update requested.
void CMapPreferences::SetFirstDefaults() {
    m_isNight = false;
    m_overlayValue = 400;
    // Added to the bits that are there, not assigned, so features already switched on stay on.
    m_features |= EMRF_Compass;
}

void* CMapPreferences::GetExtension(int32_t id) {
    return m_service.GetExtension(id);
}

// --- Colours

void CMapPreferences::SetNightMode(bool night) {
    if (!m_service.IsAttached()) return;
    const TRenderStateSwitch active(m_service);
    // Has to compare before m_isNight is overwritten. Labels are placed anew for a real change,
    // while the update below is requested even when the mode stays the same.
    if (night != m_isNight) m_service.InvalidateLabels();
    m_isNight = night;
    m_service.RequestUpdate(SU_ALL);
}

bool CMapPreferences::GetNightMode() const {
    // Day is reported while detached, but m_isNight keeps its value and counts again after the
    // next attachment.
    return m_service.IsAttached() && m_isNight;
}

bool CMapPreferences::SetColorScheme(const IString& name) {
    if (!m_service.IsAttached()) return false;
    const TRenderStateSwitch active(m_service);
    // Requested ahead of the load, so it is asked for whichever way the function returns, also
    // when Load fails.
    m_service.RequestUpdate(SU_ALL);
    if (name.GetLength() > 0) return GetColorScheme().Load(name) == KNoError;
    GetColorScheme().ResetToDefaults();  // the first of the names that can be chosen
    return true;
}

// Needs no rendering area, but the layers must exist, which they do from InitInstance on.
IColorScheme& CMapPreferences::GetColorScheme() {
    return m_service.GetLayerMgr().GetColorScheme();
}

void CMapPreferences::GetColorSchemeName(IString& name) {
    if (!m_service.IsAttached()) return;
    const z48PWString& current = m_service.GetLayerMgr().GetColorScheme().GetCurrentName();
    // There is no result to return, so a failed copy is reported by throwing.
    ThrowIfOutOfMemory(name.Assign(current.c_str(), current.GetLength()));
}

void CMapPreferences::GetColorSchemeNames(IList<IString>& names) {
    if (!m_service.IsAttached()) return;
    CInstalledColorSchemesList& installed = m_service.GetSceneMgr().GetColorSchemes();
    // Read afresh before it is copied, so that the host does not get the list of an earlier call.
    installed.Reload();
    ThrowIfOutOfMemory(names.Assign(installed));
}

// --- Perspective

// The globe is never tilted. There the choice is only kept, for the way down.
void CMapPreferences::Set3DMode(bool on, bool animate, IProgressListener* listener) {
    if (!m_service.IsAttached()) return;
    const TRenderStateSwitch active(m_service);
    // Stopped before the new listener is announced, so that the end of an earlier animation is not
    // taken for the end of this one.
    m_service.StopAnimation();
    if (animate) m_service.AnnounceAnimation(listener);
    const bool isFlat = m_service.GetController().UpdateCamera().IsTopDown();
    CSceneView& view = m_service.GetView();
    if (view.isGlobeWanted) view.wasFlatBeforeGlobe = !on;
    // Equal values mean that a change is due: on is true and the view is flat, or on is false and
    // it is tilted. Without rendering there are no frames to carry an animation, so the view then
    // switches at once.
    if (on == isFlat) view.controller->SwitchView(on, animate && m_service.IsRendering(), true);
    // The counterpart of AnnounceAnimation. It is needed even when the view was already as wanted,
    // or the listener would wait for an end that never comes.
    if (animate) m_service.CompleteUnlessAnimating();
    m_service.RequestUpdate(SU_ALL);
}

bool CMapPreferences::Get3DMode() const {
    if (!m_service.IsAttached()) return false;
    const CSceneView& view = m_service.GetView();
    // On the globe the kept choice is the answer: after Set3DMode(true) there, wasFlatBeforeGlobe
    // is false and this returns true, although the globe is not tilted.
    return !(view.isGlobeWanted ? view.wasFlatBeforeGlobe : view.controller->IsTopDown());
}

void CMapPreferences::Set3DViewAngle(int32_t degrees) {
    constexpr float kSameAngle = 0.001f;
    if (!m_service.IsAttached()) return;
    const TRenderStateSwitch active(m_service);
    CMapController& controller = m_service.GetController();
    const auto angle = static_cast<float>(std::clamp(degrees, GetMin3DViewAngle(), GetMax3DViewAngle()));
    // The pitch is a float, so it is compared with a tolerance: 45 against 45.0005 counts as the
    // same and changes nothing, 45 against 45.4 does not.
    if (std::abs(angle - controller.GetDefault3DPitch()) <= kSameAngle) return;
    // A flat view stays flat until it is switched.
    controller.SetDefault3DPitch(angle, false, !controller.IsTopDown(), false);
}

int32_t CMapPreferences::Get3DViewAngle() const {
    // The 0 given while detached is also a valid angle, so the host can't tell the two apart by
    // the value.
    return m_service.IsAttached() ? z48Round<int32_t>(m_service.GetController().GetDefault3DPitch()) : 0;
}

EApiResult CMapPreferences::SetDisplayOrientation(TSurfaceOrientation orientation) try {
    if (!m_service.IsAttached()) return KBadArgument;
    const TRect area = m_service.GetRenderingArea().Viewport();
    // Refused before anything is stored, since a view can't be fitted to an area without width or
    // height.
    if (area.width == 0 || area.height == 0) return KBadArgument;
    const TRenderStateSwitch active(m_service);
    // The cast to unsigned covers both ends with one comparison: 0 to 3 pass, and -1 becomes
    // 4294967295 and fails. An unknown value is replaced by the zero value and still gives
    // KNoError.
    const bool isKnown = static_cast<uint32_t>(orientation) < 4;
    m_displayOrientation = isKnown ? orientation : TSurfaceOrientation{};
    // Must follow the assignment, because the size of the view is turned according to the stored
    // orientation.
    m_service.FitViewToArea();
    return KNoError;
} catch (const std::bad_alloc&) {
    return KOutOfMemory;
}

// --- Layers, places and lines

ILayerManager& CMapPreferences::GetLayerManager() {
    return m_service.GetLayerMgr();
}

void CMapPreferences::SetAreaPrePass(bool on) {
    if (m_service.IsAttached()) m_areaPrePass = on;
}

ICategoryFilter& CMapPreferences::GetCategoryFilter() {
    return m_service.GetCategoryFilter();
}

void CMapPreferences::SetPoisAlongRouteOnly(bool on) {
    // The exchange stores the new value and yields the old one, so equality means that nothing
    // changed. While detached the first test ends the expression and the old value stays.
    if (!m_service.IsAttached() || std::exchange(m_poisAlongRouteOnly, on) == on) return;
    RenewPlaces();
}

EApiResult CMapPreferences::CNameFilter::Assign(const char16_t* text, int32_t length) {
    const EApiResult code = m_text.Assign(text, length);
    // A code of zero is success. After a failed assignment the places on the map are left alone.
    if (!code) m_owner.RenewPlaces();
    return code;
}

void CMapPreferences::RenewPlaces() {
    // The cache goes first, so that the frame asked for next collects the labels under the new
    // rules.
    m_service.InvalidateLabelCache();
    m_service.Redraw();
}

IRoutesCollection* CMapPreferences::GetRoutes() {
    return &m_service.GetShownRoutes().GetCollection();
}

// The same object as GetRoutes returns, seen through its other interface. A change made through
// one shows in the other, and it stays the property of the shown routes.
IRouteList* CMapPreferences::GetRoutesObject() {
    return &m_service.GetShownRoutes().GetCollection();
}

EApiResult CMapPreferences::SetImageryMode(uint32_t flags) try {
    constexpr int32_t kSatellitePictures = 2;
    if (!m_service.IsAttached()) return KNotAttached;
    const TRenderStateSwitch active(m_service);
    // Just the lowest bit counts: 3 switches the pictures on, 2 switches them off.
    const bool isOn = flags & 1;
    m_service.GetView().SetSatelliteMode(isOn ? kSatellitePictures : 0);
    // Recorded after the view has taken the mode, so that an exception from there leaves the old
    // answer in place.
    m_showsImagery = isOn;
    return KNoError;
} catch (const std::bad_alloc&) {
    return KOutOfMemory;
}

uint32_t CMapPreferences::GetImageryMode() const {
    // Gives 0 or 1, not the flags that were set: after SetImageryMode(3) it is 1.
    return m_service.IsAttached() && m_showsImagery;
}

// --- The cursor

void CMapPreferences::SetCursorVisible(bool visible) {
    if (!m_service.IsAttached()) return;
    const TRenderStateSwitch active(m_service);
    // Showing the cursor ends the following of the position. Hiding it does not start that again.
    if (visible) m_service.StopFollowingPosition();
    m_service.GetView().SetCursorVisible(visible);
}

bool CMapPreferences::IsCursorVisible() const {
    return m_service.IsAttached() && m_service.GetView().isCursorVisible;
}

// The switch is one of the overlay that draws the cursor, for all views.
void CMapPreferences::SetCursorIconEnabled(bool on) {
    CSceneMgr& scene = m_service.GetSceneMgr();
    if (on == IsCursorIconEnabled()) return;
    scene.GetScreenOverlay().SetVisible(on);
    // The overlay is shared, so every view has to be drawn again, not just the one of this
    // service.
    scene.RequestUpdateOfAllViews(SU_ALL);
}
bool CMapPreferences::IsCursorIconEnabled() const {
    return m_service.GetSceneMgr().GetScreenOverlay().IsVisible();
}

// --- The screen

EApiResult CMapPreferences::SetRenderingRect(const TRect& rect) {
    return m_service.SetRenderingRect(rect);
}

void CMapPreferences::SetNoLabelsRectangles(std::span<const TRect> rects) {
    if (!m_service.IsAttached()) return;
    const TRenderStateSwitch active(m_service);
    z48std::vector<recti> boxes;
    // On a turned display the transformed corners come out in the wrong order, so each box is
    // normalised in place as soon as it is added.
    for (const TRect& rect : rects) boxes.emplace_back(m_service.TransformRectToScreen(rect)).Normalize();
    m_service.GetSceneMgr().GetLabelMgr()->SetNoLabelsRectangles(boxes);
}

void CMapPreferences::EnableMapRenderingFeature(uint32_t features, bool on) {
    if (!m_service.IsAttached() || IsMapRenderingFeatureEnabled(features) == on) return;
    // With m_features at 5, switching 4 off leaves 1, and switching 2 on gives 7.
    m_features = on ? m_features | features : m_features & ~features;
    m_service.RequestUpdate(SU_ALL);
}

bool CMapPreferences::IsMapRenderingFeatureEnabled(uint32_t features) const {
    // One bit in common is enough when several features are asked for at once.
    return m_service.IsAttached() && (m_features & features) != 0;
}

void CMapPreferences::SetMapRenderingFeaturePosition(EMapRenderingFeature feature, const TScreenPoint& position) {
    TRect* box = m_service.GetFeatureLayout().Find(feature);
    if (!m_service.IsAttached() || !box) return;
    constexpr int32_t kFarthest = 1 << 29;  // off any screen, and its other corner is still a number
    // GetFeatureBox later adds the width and height to this corner. An x of 2147483647 is held to
    // 536870912, which leaves room for that sum.
    const vec2i corner = m_service.TransformPoint(
        {std::clamp(position.x, -kFarthest, kFarthest), std::clamp(position.y, -kFarthest, kFarthest)});
    // The corner alone moves; the size of the box stays as it was.
    box->x = corner.x;
    box->y = corner.y;
    m_service.RequestUpdate(SU_ALL);
}

EApiResult CMapPreferences::SetMapRenderingFeatureRect(EMapRenderingFeature feature, const TRect& rect) {
    if (!m_service.IsAttached()) return KNotSupported;
    TRect* box = m_service.GetFeatureLayout().Find(feature);
    if (!box) return KBadArgument;
    *box = m_service.TransformRect(rect);
    m_service.RequestUpdate(SU_ALL);
    return KNoError;
}

TRect CMapPreferences::GetMapRenderingFeatureRect(EMapRenderingFeature feature) const {
    const TRect* box = m_service.GetFeatureLayout().Find(feature);
    // Boxes are stored in the engine's axes, so this turns them back to those of the surface. A
    // feature without a box gives a default rectangle.
    return box ? m_service.TransformRect(*box, true) : TRect();
}

// --- Kept for the host

void CMapPreferences::SetStoredValue(int32_t value) {
    if (m_service.IsAttached()) m_storedValue = value;
}

int32_t CMapPreferences::GetStoredValue() const {
    // Detaching hides the value but does not clear it: after setting 7 this gives 0 while
    // detached, and 7 again once attached.
    return m_service.IsAttached() ? m_storedValue : 0;
}

void CMapPreferences::SetRedrawFlag(bool on) {
    if (!m_service.IsAttached()) return;
    // What the interface calls the redraw flag is kept in this member, and GetRedrawFlag returns
    // it.
    m_showsStreetInfo = on;
    m_service.RequestUpdate(SU_ALL);
}
