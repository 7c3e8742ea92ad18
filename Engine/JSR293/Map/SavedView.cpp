/*
 * Carries a view over from one surface to the next. The constructor reads the state from the
 * service, and Restore writes it back in an order that matters. The cursor is kept twice, as the
 * place on earth below it and as a share of the surface, so that the same place can be put at the
 * matching point of a surface of another size.
 */
#include "Engine/JSR293/Map/SavedView.h"

#include <algorithm>

#include "Engine/Api/RenderContext.h"
#include "Engine/Camera/MapController.h"
#include "Engine/JSR293/Map/MapService.h"
#include "Engine/Managers/Scene/SceneMgr.h"
#include "Platform/Core/Numbers.h"

namespace {

int32_t ToPercent(int32_t pixel, int32_t size) {
    return z48Round<int32_t>(100.0 * pixel / size);
}

// The upper bound keeps 100 percent on the surface: for a size of 480 it gives 479. The size must
// be at least 1, or the bounds would be out of order.
int32_t ToPixel(int32_t percent, int32_t size) {
    return std::clamp(z48Saturate<int32_t>(percent / 100.0 * size), 0, size - 1);
}

}  // namespace

CSavedView::CSavedView(CMapService& service)
    : m_isCursorVisible(service.GetView().isCursorVisible),
      m_zoomLevel(service.GetZoomLevel()),
      m_is3D(service.GetPreferences().Get3DMode()),
      m_viewAngle(service.GetPreferences().Get3DViewAngle()),
      m_heading(service.GetController().GetHeading()),
      m_mapId(service.GetCurrentMapId()),
      m_satelliteMode(service.GetView().satelliteMode),
      m_glidesAfterDrag(service.GetView().gestures.GlidesAfterDrag()) {
    const CSceneView& view = service.GetView();
    const vec2i middle = view.GetScreenCentre();
    // A hidden cursor is taken to be in the middle.
    vec2i cursor = m_isCursorVisible ? view.cursor : middle;
    if (service.GetCursorCoordinates(m_place) != z48Api::KNoError) {  // it lies beside the globe
        cursor = middle;
        service.ScreenToCoordinates(m_place, service.TransformPoint(middle, true));
    }
    // The surface may have its next size already.
    const vec2i size = service.IsTurnedSideways() ? vec2i(view.size.y, view.size.x) : view.size;
    // The percentages belong to the axes of the surface, as Restore applies them to its viewport.
    // A sideways view of 800 by 480 counts as 480 by 800, so an x of 120 is 25 percent.
    const vec2i point = service.TransformPoint(cursor, true);
    m_cursorPercent = {ToPercent(point.x, size.x), ToPercent(point.y, size.y)};
}

// The angles come first: turning and tilting would move the place away from its point, and change the zoom level.
void CSavedView::Restore(CMapService& service) const {
    z48Api::IMapPreferences& preferences = service.GetPreferences();
    CSceneMgr& scene = service.GetSceneMgr();
    // The cursor is switched on while its position is set, and gets its remembered visibility
    // further down.
    preferences.SetCursorVisible(true);
    preferences.Set3DViewAngle(m_viewAngle);
    preferences.Set3DMode(m_is3D, false, nullptr);
    service.GetController().SetHeading(m_heading, false, false);
    service.GetView().SetSatelliteMode(m_satelliteMode);

    const z48Api::TRect area = service.GetRenderingArea().Viewport();
    const vec2i point(ToPixel(m_cursorPercent.x, area.width), ToPixel(m_cursorPercent.y, area.height));
    // If the map has been removed meanwhile, the centring chooses one for the place.
    const bool hasMap = scene.IsMapInstalled(m_mapId);
    if (hasMap) service.SetCurrentMap(m_mapId);
    service.CenterOnPosition({.latitude = m_place.GetLatitude(),
                              .longitude = m_place.GetLongitude(),
                              .level = m_zoomLevel,
                              .point = point,
                              .chooseMap = !hasMap});
    service.SetCursorPosition(point, false);
    preferences.SetCursorVisible(m_isCursorVisible);
    service.GetView().gestures.SetGlidesAfterDrag(m_glidesAfterDrag);
}
