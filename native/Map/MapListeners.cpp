// What the view of the map hears from the engine, and what of it goes on to Java.
#include "Engine/Api/MapPreferences.h"
#include "Engine/Api/MapPreferences2.h"
#include "Platform/Api/Coordinates.h"
#include "native/JNIEngine.h"
#include "native/Log.h"
#include "native/Map/MapRenderManager.h"
#include "native/Settings/SettingsFile.h"

using namespace z48Api;

void MapRenderManager::MapRendered(TTilesInViewStatus status) {
    if (std::exchange(m_lastTilesStatus, status) != status) {
        BRIDGE_LOG("MapRenderManager::MapRendered, TTilesInViewStatus: %d", static_cast<int>(status));
    }
    if (status != TTilesInViewStatus::Complete || !m_notifiesWhenRendered) return;
    m_mapService->RenderFrame();  // of which the service tells nothing
    BRIDGE_LOG("MapRenderManager::MapRendered, start to call java method");
    m_engine.GetJava().Call(m_notifyMapRenderedComplete, static_cast<jint>(status));
}

// The natives that pick read the selection themselves, since an empty one is not always told.
void MapRenderManager::MapCursorSelectionUpdated() {
    BRIDGE_LOG("MapRenderManager::MapCursorSelectionUpdated()");
}

void MapRenderManager::AutomaticZoomLevelUpdate() {
    const int32_t detailLevel = m_mapService->GetZoomLevel();
    const std::optional<int32_t> level = GetZoomLevels(GetPreferences().Get3DMode()).ToZoomLevel(detailLevel);
    if (!level) return;
    BRIDGE_LOG("MapRenderManager::AutomaticZoomLevelUpdate() zoomLevel=(%d), detailLevel=(%d)", *level, detailLevel);
    m_engine.updateAutoZoomLevelChange(*level);
}

void MapRenderManager::NotifyStart(bool) {
    BRIDGE_LOG("MapRenderManager::IProgressListener::NotifyStart");
}

void MapRenderManager::NotifyComplete(int32_t code, const IString*) {
    BRIDGE_LOG("MapRenderManager::IProgressListener::NotifyComplete %i", code);
}

void MapRenderManager::OnDownloadSpeedUpdate(int32_t bytesPerSecond) {
    const int32_t kilobytes = bytesPerSecond / 1024;
    BRIDGE_LOG("MapRenderManager::NetworkServiceListener::OnDownloadSpeedUpdate(): Download speed: %.2f KB/s",
               static_cast<double>(kilobytes));
}

void MapRenderManager::OnConnectionStatusUpdate(bool isOnline) {
    BRIDGE_LOG("MapRenderManager::NetworkServiceListener::OnConnectionStatusUpdate( %s )",
               isOnline ? "Online" : "Offline");
}

void MapRenderManager::OnOnlineModeFailed(TNSOnlineFailReason reason) {
    BRIDGE_LOG("MapRenderManager::NetworkServiceListener::OnOnlineModeFailed(%d)", static_cast<int>(reason));
}

void MapRenderManager::MapControlProgressListener::NotifyStart(bool determinate) {
    BRIDGE_LOG("MapRenderManager::MapControlProgressListener::NotifyStart hasProgress=(%d)", determinate);
    m_owner.m_animationStatus |= GetBit(m_type);
}

// As the map tilts, the vehicle slides between its two places.
void MapRenderManager::MapControlProgressListener::NotifyProgress(int32_t percent) {
    if (m_type != TProgressListenerType::Perspective || !m_owner.m_isMapView) return;
    const bool to3D = m_owner.m_engine.GetSettings().is3D;
    const int32_t way = m_owner.m_focusArea.height / 4 * percent / 100;
    TScreenPoint point = GetAnchor(m_owner.m_focusArea, !to3D);
    point.y += to3D ? way : -way;
    if (IMapPreferences2* look = m_owner.GetCustomization()) look->SetCenterScreenPoint(point);
}

void MapRenderManager::MapControlProgressListener::NotifyComplete(int32_t code, const IString*) {
    BRIDGE_LOG("MapRenderManager::MapControlProgressListener::NotifyComplete reason=(%d)", code);
    // Cleared before Java hears of it, which may start the next animation of this kind at once.
    const uint32_t animations = std::exchange(m_owner.m_animationStatus, m_owner.m_animationStatus & ~GetBit(m_type));
    if (!m_owner.HasMapService()) return;
    IMapService& map = m_owner.GetMapService();
    const int32_t detailLevel = map.GetZoomLevel();
    m_owner.SetGPSPosition();
    const TypeImplementation<ICoordinates> position;
    if (!position) return;
    position->Set(0, 0, 0);
    if (m_owner.IsAttachedSurface()) {
        map.ScreenToCoordinates(*position, GetAnchor(m_owner.GetViewport(), map.GetPreferences().Get3DMode()));
    }
    m_owner.m_engine.sendMapControlNotify(animations, detailLevel, *position);
}

void MapRenderManager::MapAlarmListener::Sunrise() {
    BRIDGE_LOG("MapRenderManager::MapAlarmListener::Sunrise()");
    m_owner.GetPreferences().SetNightMode(false);
}

void MapRenderManager::MapAlarmListener::Sunset() {
    BRIDGE_LOG("MapRenderManager::MapAlarmListener::Sunset()");
    if (SettingsFile(m_owner.m_engine.GetSettingsPath()).Get(u"Night colors", true)) {
        m_owner.GetPreferences().SetNightMode(true);
    }
}

void MapRenderManager::MapAlarmListener::TunnelEntered() {
    BRIDGE_LOG("MapRenderManager::MapAlarmListener::TunnelEntered()");
}

void MapRenderManager::MapAlarmListener::TunnelLeft() {
    BRIDGE_LOG("MapRenderManager::MapAlarmListener::TunnelLeft()");
}

void MapRenderManager::MapAlarmListener::MonitoringStateChanged(bool) {
    BRIDGE_LOG("MapRenderManager::MapAlarmListener::MonitoringStateChanged()");
}

void MapRenderManager::MapAlarmListener::LandmarkAlarmsUpdated(const ILandmarkAlarms&) {
    BRIDGE_LOG("MapRenderManager::MapAlarmListener::LandmarkAlarmsUpdated()");
}

void MapRenderManager::MapAlarmListener::BoundaryCrossed(const IList<IGeographicArea>&, const IPosition&) {
    BRIDGE_LOG("MapRenderManager::MapAlarmListener::BoundaryCrossed()");
}
