// Owns the one view of the map: its map service, the surface that Java made for it, and where on it the vehicle stands.
// Natives and the other managers reach the map service through it. Engine thread only.
//
// The application shows the map in one of two ways, the plain map view or the navigation view. Which it is counts when
// a surface is attached.
#pragma once

#include <array>
#include <memory>

#include "Engine/Api/AlarmService.h"
#include "Engine/Api/MapService.h"
#include "Engine/Api/TypeImplementation.h"
#include "Platform/Api/ProgressListener.h"
#include "native/Map/AndroidOpenGlContext.h"
#include "native/Map/MapFilters.h"
#include "native/Map/MapLandmarkSelection.h"
#include "native/Map/ZoomLevels.h"
#include "native/NetworkService.h"

class JNIEngine;
class OffscreenBitmap;
namespace z48Api {
class IMapPreferences2;
}

// Where in an area the place of interest is shown: in its middle, or lower down to see more of what lies ahead.
inline z48Api::TScreenPoint GetAnchor(const z48Api::TRect& area, bool looksAhead) {
    return {area.x + area.width / 2, area.y + (looksAhead ? 3 * area.height / 4 : area.height / 2)};
}

class MapRenderManager final : public z48Api::IMapServiceListener,
                               public z48Api::IProgressListener,
                               public NetworkServiceListener {
public:
    enum class TGPSIconMode : int32_t { MapMoving, MapStanding, Turned, NavigationMoving, NavigationStanding };
    // The kinds of animation whose end Java hears of, by the number of their bit.
    enum class TProgressListenerType : int32_t { Perspective = 0, ZoomPan = 3, BackToMyLocation = 4 };

    // What Java's fingers are doing. It outlasts the surface.
    struct TGestures {
        bool isZooming = false;
        bool isPanning = false;
        int32_t lastRotation = 0;  // degrees
        bool was3DBeforeFilter = false;
    };

    // Nothing else may be called when it got no map service.
    explicit MapRenderManager(JNIEngine& engine);
    ~MapRenderManager() override;

    bool HasMapService() const { return static_cast<bool>(m_mapService); }
    z48Api::IMapService& GetMapService() const { return *m_mapService; }
    z48Api::IMapPreferences& GetPreferences() const { return m_mapService->GetPreferences(); }
    void resetMapService();
    MapFilters& GetFilters() { return m_filters; }
    MapLandmarkSelection& GetLandmarkSelection() { return m_landmarkSelection; }
    TGestures& GetGestures() { return m_gestures; }

    // With both sides negative the surface is one for still pictures: it shows no vehicle, and Java hears of each frame
    // that has all its tiles.
    void SetEglSurface(int32_t width, int32_t height);
    void DestoryEglSurface();
    // Takes up a surface that could not show the map so far.
    void OnCardReturned();
    // Java wants the map to follow on that surface.
    void FollowWhenCardReturns();
    // The settings tell what the next surface shows, whether the map follows now or not.
    void NameNextPlace() { m_isNextPlaceNamed = true; }
    void SetBackgroundSurface(int32_t width, int32_t height);
    void UnSetBackgroundSurface();
    bool IsAttachedSurface() const;
    // Of the background surface while there is one.
    z48Api::TRect GetViewport() const;

    void SetDPI(int32_t x, int32_t y);
    // The part of the surface that the application's own views leave free.
    void SetFocusAreaSize(int32_t left, int32_t top, int32_t right, int32_t bottom);
    const z48Api::TRect& GetFocusAreaSize() const { return m_focusArea; }
    void SetMapViewMode(bool isMapView) { m_isMapView = isMapView; }
    // Animated.
    void Set3DMode(bool is3D);
    // -1 is the angle that the surface began with.
    void Set3DModeViewAngle(int32_t angle);
    void SetAutoZoom(bool isOn);
    void SetCompassRenderingRect(int32_t left, int32_t top, int32_t right, int32_t bottom);

    // The vehicle
    void SetGpsAccuracyCircle(bool isShown) { m_hasAccuracyCircle = isShown; }  // from the next surface on
    void SetGpsArrowSize(int32_t width, int32_t height);
    void SetGPSIconMode(TGPSIconMode mode);
    TGPSIconMode GetGPSIconMode() const { return m_gpsIconMode; }
    void SetGPSIconBySpeed(bool hasSpeed, double speed);
    z48Api::TScreenPoint GetGPSPosition() const;
    void SetGPSPosition();
    // A position that is not far away is flown to.
    void StartFollowingPosition(bool start);
    // A vehicle that stands has another place on the surface at once, too.
    void FollowAnew();
    // Maps of China have a grid of their own.
    bool TransformRealToMapWgs(z48Api::ICoordinates& position) const;

    bool CopyRoutesToMap(const z48Api::IRouteList* routes);
    void RemoveMapRoute();

    void StopAnimation();
    z48Api::IProgressListener* getMapControlProgressListener(TProgressListenerType type);
    // Those that run, one bit each.
    uint32_t GetAnimationStatus() const { return m_animationStatus; }
    bool IsFlyingToPosition() const { return m_animationStatus & GetBit(TProgressListenerType::BackToMyLocation); }

    // IMapServiceListener
    void MapRendered(TTilesInViewStatus status) override;
    void MapContentUpdated(TTilesInViewStatus) override {}
    void MapCursorSelectionUpdated() override;
    void AutomaticZoomLevelUpdate() override;

    // IProgressListener, of the start of rendering
    void NotifyStart(bool determinate) override;
    void NotifyProgress(int32_t) override {}
    void NotifyComplete(int32_t code, const z48Api::IString* text) override;

    // NetworkServiceListener
    void OnDownloadSpeedUpdate(int32_t bytesPerSecond) override;
    void OnConnectionStatusUpdate(bool isOnline) override;
    void OnOnlineModeFailed(TNSOnlineFailReason reason) override;

private:
    // Changes the colours with the sun.
    class MapAlarmListener final : public z48Api::IAlarmListener {
    public:
        explicit MapAlarmListener(MapRenderManager& owner) : m_owner(owner) {}

        void Sunrise() override;
        void Sunset() override;
        void TunnelEntered() override;
        void TunnelLeft() override;
        void MonitoringStateChanged(bool) override;
        void LandmarkAlarmsUpdated(const z48Api::ILandmarkAlarms&) override;
        void BoundaryCrossed(const z48Api::IList<z48Api::IGeographicArea>&, const z48Api::IPosition&) override;

    private:
        MapRenderManager& m_owner;
    };

    // Tells Java where an animation has ended, be it finished or cancelled.
    class MapControlProgressListener final : public z48Api::IProgressListener {
    public:
        MapControlProgressListener(MapRenderManager& owner, TProgressListenerType type)
            : m_owner(owner), m_type(type) {}

        TProgressListenerType GetType() const { return m_type; }
        void NotifyStart(bool determinate) override;
        void NotifyProgress(int32_t percent) override;
        void NotifyComplete(int32_t code, const z48Api::IString* text) override;

    private:
        MapRenderManager& m_owner;
        TProgressListenerType m_type;
    };

    static constexpr uint32_t GetBit(TProgressListenerType type) { return 1u << static_cast<int32_t>(type); }

    bool ProduceMapService();
    void ReleaseMapService();
    void LoadTripPointIcon();
    bool Attach();
    void applyMapCustomization();
    void LoadColorScheme();
    void NoteFollowing();
    void ShowFirstView();
    void SwitchOffSunLight();
    bool IsWithinScreens(const z48Api::ICoordinates& position, int32_t screens) const;
    void TellFollowedPosition() const;
    z48Api::IMapPreferences2* GetCustomization() const;

    JNIEngine& m_engine;
    jmethodID m_notifyMapRenderedComplete = nullptr;
    MapFilters m_filters;
    MapLandmarkSelection m_landmarkSelection{m_engine};
    TGestures m_gestures;

    AndroidOpenGlContext m_glContext;
    std::unique_ptr<OffscreenBitmap> m_backgroundBitmap;
    bool m_isSurfaceAttached = false;
    bool m_hasOpenConnection = false;  // from the first surface until Java takes it away
    std::optional<z48Api::TScreenSize> m_refusedSurface;  // as Java gave it
    bool m_notifiesWhenRendered = false;
    std::optional<TTilesInViewStatus> m_lastTilesStatus;

    bool m_isMapView = true;
    bool m_wasFollowing = false;      // on the last surface
    bool m_isNextPlaceNamed = false;  // by Java, which wants to show that
    z48Api::TRect m_focusArea;
    int32_t m_dpiY = 0;
    int32_t m_defaultViewAngle = 0;
    bool m_hasAccuracyCircle = true;
    TGPSIconMode m_gpsIconMode = TGPSIconMode::MapStanding;
    std::array<z48Api::CApiPtr<z48Api::IIcon>, 2>
        m_tripPointIcons;  // of the chosen point and of the rest: both or none

    uint32_t m_animationStatus = 0;
    std::array<MapControlProgressListener, 3> m_controlListeners{{{*this, TProgressListenerType::Perspective},
                                                                  {*this, TProgressListenerType::ZoomPan},
                                                                  {*this, TProgressListenerType::BackToMyLocation}}};
    MapAlarmListener m_alarmListener{*this};

    z48Api::CApiPtr<z48Api::IAlarmService> m_alarmService;
    z48Api::CApiPtr<z48Api::IMapService> m_mapService;
};
