// A view of the map as the host holds it.
//
// There is one engine, and it works for one view at a time. So an operation reads
//
//     if (!IsAttached()) return;
//     const TRenderStateSwitch active(*this);
//
// and engine, scene and renderer are its own up to the end of the scope. The host's listeners are not called within
// that scope but when it ends (see CHostNotices), and may then release the service: nothing touches it afterwards.
//
// Each group of operations has a source of its own. Engine thread only.
#pragma once

#include <memory>
#include <optional>

#include "Engine/Api/MapDrawing.h"
#include "Engine/Api/MapService.h"
#include "Engine/ApiImpl/Values/ByteBufferImpl.h"
#include "Engine/ApiImpl/Values/CoordinatesImpl.h"
#include "Engine/Graphics/Overlays/VisualAlarm.h"
#include "Engine/JSR293/HostNotices.h"
#include "Engine/JSR293/Map/FeatureLayout.h"
#include "Engine/JSR293/Map/MapDrawing.h"
#include "Engine/JSR293/Map/MapPreferences.h"
#include "Engine/JSR293/Map/SavedView.h"
#include "Engine/JSR293/Map/ShownLandmarks.h"
#include "Engine/JSR293/Map/ShownRoutes.h"
#include "Engine/JSR293/Map/Watermark.h"
#include "Engine/Managers/Scene/ViewOwner.h"
#include "Engine/Utils/OffboardCommObserver.h"
#include "Platform/Geometry/Envelope.h"

class CEngine;
class CHeldMap;
class CJSRClient;
class CJSRServer;
class CMapController;
class CSceneLayerView;
class CSceneMgr;
class CSceneView;
enum class EViewAction;
struct TCameraAngles;

class CMapService final : public z48PHeapObject,
                          public z48Api::IMapService,
                          public z48Api::IMapRouteAnimation,
                          public IViewOwner {
public:
    // Makes the service the active one for a scope, and the one before it again afterwards. Switches nest.
    class TRenderStateSwitch {
    public:
        explicit TRenderStateSwitch(const CMapService& service);
        ~TRenderStateSwitch();
        TRenderStateSwitch(const TRenderStateSwitch&) = delete;
        TRenderStateSwitch& operator=(const TRenderStateSwitch&) = delete;

    private:
        CJSRServer& m_server;
        CMapService* m_previous;
        std::optional<CHostNotices::THold> m_hold;
    };

    // --- The object (MapService.cpp)

    CMapService(CJSRClient& client, CEngine& engine, z48Api::IMapServiceListener* listener);
    ~CMapService() override;
    // For the client, which makes it and drops it when this fails.
    z48Api::EApiResult InitInstance();

    z48Api::IMapServiceListener* SetListener(z48Api::IMapServiceListener* listener) override;
    CMapPreferences& GetPreferences() override { return m_preferences; }
    const CMapPreferences& GetPreferences() const { return m_preferences; }
    const z48Api::ITransferStatistics& GetOffboardObserver() const override { return m_transfers; }
    COffboardCommObserver& GetTransfers() override { return m_transfers; }
    using IExtensible::GetExtension;
    void* GetExtension(int32_t id) override;
    void Release() override;

    CSceneMgr& GetSceneMgr() const { return m_scene; }
    CLayerMgr& GetLayerMgr() const override { return *m_layers; }
    CShownLandmarks& GetShownLandmarks() { return m_landmarks; }
    CCategoryFilterSet& GetCategoryFilter() { return m_landmarks.GetFilter(); }
    CShownRoutes& GetShownRoutes() { return m_routes; }
    CWatermark& GetWatermark() { return m_watermark; }

    bool IsAttached() const { return m_renderState.view != nullptr; }
    // Its area, view and controller, active or not. Only while it is attached.
    z48Api::IOpenGLContext& GetRenderingArea() const override { return *m_renderState.area; }
    CSceneView& GetView() const { return *m_renderState.view; }
    CMapController& GetController() const;
    // The bits are those of ESceneUpdate. Needs no switch, and does nothing while the service is not attached.
    void RequestUpdate(uint32_t what) const;

    // The engine works for this service from now on, or for none if it has worked for this one.
    void Activate();
    void Deactivate();
    bool IsActive() const;

    // --- Surface and frames (MapServiceRenderer.cpp)

    z48Api::EApiResult AttachRenderingArea(z48Api::IOpenGLContext* area, TSurfaceOrientation orientation) override;
    void DetachRenderingArea() override;
    void ResetRenderingArea() override;
    z48Api::EApiResult AttachOffscreenArea(z48Api::IBitmap*, TSurfaceOrientation) override { return z48Api::KNoError; }
    z48Api::EApiResult DetachOffscreenArea() override { return z48Api::KNoError; }
    void SetSurfaceOrientation(TSurfaceOrientation orientation) override { m_surfaceOrientation = orientation; }
    TSurfaceOrientation GetSurfaceOrientation() const override { return m_surfaceOrientation; }
    z48Api::EApiResult StartRendering(bool animate, z48Api::IProgressListener* listener) override;
    void StopRendering() override;
    bool IsRendering() const override { return m_isRendering || m_isFrameForced; }
    void RenderFrame() override;
    // For IMapPreferences.
    z48Api::EApiResult SetRenderingRect(const z48Api::TRect& rect);
    // Gives the view the size of the rendering area, turned with the display. Within a switch.
    void FitViewToArea();

    // --- The screen (MapServiceScreen.cpp)

    // From the axes of the surface to those of the engine, which turn with the display, or with inverse back.
    // Unchanged while the service is not attached.
    vec2i TransformPoint(const vec2i& point, bool inverse = false) const;
    // Both leave the corners as they come out: they are not in order when the display is turned.
    recti TransformRectToScreen(const z48Api::TRect& rect, bool inverse = false) const;
    z48Api::TRect TransformRect(const z48Api::TRect& rect, bool inverse = false) const;
    // The engine's width is the height of the surface.
    bool IsTurnedSideways() const { return GetScreenOrientation() == 1 || GetScreenOrientation() == 3; }
    // In the engine's axes.
    vec2i GeoToScreen(double latitude, double longitude) const override;
    CFeatureLayout& GetFeatureLayout() { return m_features; }
    z48Api::TRect GetFeatureRect(uint32_t feature) const;

    // --- The current map (MapServiceMaps.cpp)

    // False when it can't be opened. One that is not installed is asked of the server, or ignored while offline.
    bool SetCurrentMap(uint32_t mapId);
    void DropCurrentMap();
    // Map ids are 0 for none.
    uint32_t GetCurrentMapId() const;
    uint32_t GetPendingMapId() const { return m_pendingMap; }
    // Asks the server again for the map that it waits for. False when it can't be asked.
    bool CheckPendingMap();
    // If its map has been closed, it takes that one again. Without any it takes the one under the cursor.
    void ReselectCurrentMap();
    void SelectMapAtCursor();

    // --- Who is told what (MapServiceNotifications.cpp)

    // Of the animation that is about to start; may be null.
    void SetAnimationListener(z48Api::IProgressListener* listener) { m_animationListener = listener; }
    // After the end the listener is forgotten.
    void NotifyAnimationListener(bool start, int32_t code = z48Api::KNoError);
    void NotifyAnimationProgress();
    // Within a switch.
    z48Api::IMapServiceListener::TTilesInViewStatus GetTilesInViewStatus(bool allPresent) const;
    // Data for that part of the map has come or changed; null when it is not known where. With onlyWhileLoading they
    // are satellite images. With afterNextFrame the listener hears of it when they have been drawn.
    void NotifyMapContentUpdated(const recti* area, bool onlyWhileLoading, bool afterNextFrame);
    // For CHostNotices. The service may be gone afterwards.
    void TellHost(const THostNotice& notice);
    // The way in which the landmarks of a store are shown has changed.
    void OnStoreDisplayChanged(int32_t storeId);
    void OnLanguageChanged();
    void Redraw() const;
    // Its labels are collected and placed anew in its next frame.
    void InvalidateLabelCache();

    // --- Moving the view (MapServiceView.cpp)

    static constexpr int32_t kMaxZoomLevel = 104;
    static constexpr bool IsZoomLevel(int32_t level) { return level >= 0 && level <= kMaxZoomLevel; }

    // The next frame places all labels anew.
    void InvalidateLabels();
    // Before and after whatever should start an animation. If none has started, its listener hears of the end at once.
    void AnnounceAnimation(z48Api::IProgressListener* listener);
    void CompleteUnlessAnimating();

    z48Api::EApiResult SaveScreenshot(const z48Api::IString& path, const z48Api::TRect& rect,
                                      z48Api::IMapServiceListener::TTilesInViewStatus* status) override;
    void StopAnimation() override;
    bool IsAnimating() const override;
    const z48Api::IByteBuffer& GetViewState() override;
    z48Api::EApiResult SetViewState(const z48Api::IByteBuffer& state) override;
    void SetZoomLevel(int32_t level, bool animate) override;
    void SetZoomLevelAt(const z48Api::TScreenPoint& point, int32_t level, int32_t durationMs) override;
    int32_t GetZoomLevel() const override;
    int32_t GetMaxZoomLevel() const override { return kMaxZoomLevel; }
    z48Api::EApiResult Rotate(const z48Api::TScreenPoint& center, int32_t heading, int32_t durationMs) override;
    int32_t GetRotation() const override;
    void SetPitch(double pitch) override;
    double GetPitch() const override;
    int32_t GetMinPitch() const override;
    void StartFollowingPosition(bool animate, z48Api::IProgressListener* listener, int32_t level) override;
    void StopFollowingPosition() override;
    bool IsFollowingPosition() const override;
    const z48Api::ICoordinates& GetFollowedPosition() const override { return m_followedPosition; }
    void SetPositionIconMode(int32_t mode) override { m_positionIconMode = mode; }
    int32_t GetPositionIconMode() const override { return m_positionIconMode; }
    z48Api::EApiResult SetCursorPosition(const z48Api::TScreenPoint& point, bool highlight) override;
    z48Api::EApiResult GetCursorPosition(z48Api::TScreenPoint& point) override;
    z48Api::EApiResult GetCursorCoordinates(z48Api::ICoordinates& position) override;
    z48Api::EApiResult ScreenToCoordinates(z48Api::ICoordinates& position, const z48Api::TScreenPoint& point) override;
    z48Api::EApiResult CoordinatesToScreen(z48Api::TScreenPoint& point, const z48Api::ICoordinates& position) override;
    bool IsNight(const z48Api::ICoordinates& position, const z48Api::ITime* time) override;
    void SetFollowedPosition(const z48Api::ICoordinates& position) { m_followedPosition.Assign(position); }

    // --- Fingers and held buttons (MapServiceGestures.cpp)

    void StartPanning(bool flick) override;
    void Pan(int32_t dx, int32_t dy) override;
    void PanFromTo(const z48Api::TScreenPoint& from, const z48Api::TScreenPoint& to) override;
    void StopPanning() override;
    void FitPoints(const z48Api::TScreenPoint& firstBefore, const z48Api::TScreenPoint& secondBefore,
                   const z48Api::TScreenPoint& first, const z48Api::TScreenPoint& second, bool keepHeading) override;
    void StartTimedRedraw() override;
    bool IsTimedRedrawActive() const override;
    void StopTimedRedraw() override;
    void StartZoom(EZoomMotion motion) override;
    bool IsZooming() const override;
    void StopZoom() override;
    void StartMove(int32_t direction) override;
    bool IsMoving() const override;
    void StopMove() override;
    void StartCameraMove(int32_t motion) override;
    bool IsCameraMoving() const override;
    void StopCameraMove() override;

    // --- Showing a place (MapServiceCentring.cpp)

    void CenterOnCoordinates(const z48Api::ICoordinates& position, int32_t level, const z48Api::TScreenPoint& point,
                             TAnimation animation, z48Api::IProgressListener* listener) override;
    void CenterOnCoordinatesOriented(const z48Api::ICoordinates& position, const double* heading, const double* pitch,
                                     int32_t level, const z48Api::TScreenPoint& point, TAnimation animation,
                                     z48Api::IProgressListener* listener) override;
    void CenterOnArea(const z48Api::IGeographicArea& area, int32_t level, const z48Api::TScreenPoint& point,
                      TAnimation animation, z48Api::IProgressListener* listener) override;
    void CenterOnAreaInRect(const z48Api::IGeographicArea& area, int32_t level, const z48Api::TRect& rect,
                            TAnimation animation, z48Api::IProgressListener* listener) override;
    void CenterOnRoute(const z48Api::IRoute& route, const z48Api::TRect& rect, TAnimation animation,
                       z48Api::IProgressListener* listener) override;
    void ShowRouteInstruction(const z48Api::IRouteInstruction* instruction, int32_t level,
                              const z48Api::TScreenPoint& point, TAnimation animation,
                              z48Api::IProgressListener* listener) override;
    void StartRouteAnimation(const z48Api::IRoute& route, int32_t durationMs,
                             z48Api::IProgressListener* listener) override;
    void StopRouteAnimation() override;
    // Makes the installed map there, or within the radius, the current one. A radius of -1 is the usual one. False when
    // there is one that can't be opened.
    bool SetMapId(const vec2i& position, int32_t radius = -1);

    // --- What lies under the cursor, and warnings over the map (MapServiceSelection.cpp)

    z48Api::EApiResult GetCursorLandmarks(z48Api::ILandmarkList& landmarks) override;
    z48Api::EApiResult CreateCursorLandmarkList(z48Api::ILandmarkList*& landmarks) override;
    z48Api::EApiResult CreateCursorRouteList(z48Api::IRouteList*& routes) override;
    z48Api::EApiResult GetCursorRouteInstruction(z48Api::IRouteInstruction*& instruction,
                                                 const z48Api::IRoute& route) override;
    int32_t GetCursorSelectionRect(z48Api::TRect& rect) override;
    void SetMarkedLandmarks(const z48Api::ILandmarkList& landmarks, bool flag) override;
    void ClearMarkedLandmarks() override;
    void HighlightLandmark(const z48Api::ILandmark* landmark) override;
    void ClearHighlightedLandmark() override;
    bool IsLandmarkHighlighted() const override;
    z48Api::EApiResult GetPlacesAt(z48Api::ILandmarkList*& places, const z48Api::ICoordinates& position) override;
    z48Api::EApiResult ShowCustomAlarm(const z48Api::IIcon* icon, const z48Api::IString& text,
                                       z48Api::TRgba colour) override;
    z48Api::EApiResult ShowCustomAlarmAt(const z48Api::TRect& rect, const z48Api::IIcon* icon,
                                         const z48Api::IString& text, z48Api::TRgba colour) override;
    void HideCustomAlarm() override;
    z48Api::EApiResult ShowSpeedAlarm(int32_t speed, z48Api::TRgba colour) override;
    z48Api::EApiResult ShowSpeedAlarmAt(const z48Api::TRect& rect, int32_t speed, z48Api::TRgba colour) override;
    void HideSpeedAlarm() override;

private:
    void PlaceAlarm(TAlarmBox& alarm, const z48Api::TRect& rect);
    z48Api::EApiResult ShowAlarm(TAlarmBox& alarm, z48PWTextRef text, z48Api::TRgba colour);
    void HideAlarm(TAlarmBox& alarm);

    // Both are there from the attachment of a rendering area to its detachment.
    struct TRenderState {
        z48Api::IOpenGLContext* area = nullptr;
        std::unique_ptr<CSceneView> view;
    };

    // When the listener is to hear that the map's content has changed.
    enum class EContentReport { None, WhenLoaded, AfterNextFrame };

    // MapServiceRenderer.cpp
    bool SetUpView(bool isNew);
    void InitRenderingArea();
    void ClearLabelCaches();
    void ReleaseRenderState();

    // MapServiceMaps.cpp
    bool IsOnline() const;
    bool OpenMap(uint32_t mapId);

    // MapServiceNotifications.cpp
    void Post(THostNotice::EKind kind, int32_t value = 0, z48Api::IProgressListener* progress = nullptr);
    void TellAnimationListener(const THostNotice& notice);
    void ReportContent(bool mayBeComplete);
    bool HasAllTiles() const;
    bool ShowsSatelliteImages() const;
    bool HasAllSatelliteImages() const;

    // What else the scene asks, and what it tells
    int32_t GetScreenOrientation() const override {
        return static_cast<int32_t>(m_preferences.GetDisplayOrientation());
    }
    double RotateHeadingForSurface(double heading) const override;
    int32_t GetZoomRangeMin() const override { return m_preferences.GetPreferences2().GetZoomRangeMin(); }
    int32_t GetZoomRangeMax() const override { return m_preferences.GetPreferences2().GetZoomRangeMax(); }
    bool IsAutoZoomOn() const override { return m_preferences.GetFollowZoomFlag(); }
    bool Wants3DView() const override { return m_preferences.Get3DMode(); }
    bool IsNightMode() const override { return m_preferences.GetNightMode(); }
    bool GetAreaPrePass() const override { return m_preferences.GetAreaPrePass(); }
    bool IsPoiTypeShown(uint32_t type) const override;
    z48PWTextRef GetPoiNameFilter() const override { return m_preferences.GetNameFilterText(); }
    bool IsStoreShown(int32_t storeId) const override { return m_landmarks.GetFilter().HasStore(storeId); }
    ILandmarkSources& GetLandmarkSources() override { return m_landmarks; }
    bool GetPoisAlongRouteOnly() const override { return m_preferences.GetPoisAlongRouteOnly(); }
    const CPathList& GetPaths() const override { return m_preferences.GetPaths(); }
    std::optional<TShownRoute> GetShownRoute(int32_t index) const override { return m_routes.Get(index); }
    bool ShowsPoisInPins() const override;
    TBadgeStyle GetBadgeStyle(bool highlighted) const override;
    bool NumbersLandmarksOf(int32_t storeId) const override;
    std::optional<recti> GetFeatureBox(uint32_t feature) const override;
    std::optional<uint32_t> GetMapIdAt(const vec2i& place) const override;
    void AddPlacesAt(const vec2i& place, z48Api::ILandmarkList& landmarks) override;
    bool DescribeScaleIndicator(TScaleIndicator& indicator) const override;
    bool IsWatermarkVisible() const override { return m_watermark.IsVisible(); }
    uint8_t GetWatermarkAlpha() override { return m_isFrameForced ? 0 : m_watermark.GetAlpha(); }
    const TVisualAlarms& GetVisualAlarms() const override { return m_alarms; }
    bool HasPendingMap() const override { return m_pendingMap != 0; }
    int32_t GetMapCoverage(bool complete) const override {
        return static_cast<int32_t>(GetTilesInViewStatus(complete));
    }
    void OnFrameDrawn(bool complete) override;
    void OnStartUpAnimationEnded() override { NotifyAnimationListener(false); }
    void OnAnimationCompleted() override { NotifyAnimationListener(false); }
    void OnArrivedAtVehicle(int32_t level) override { StartFollowingPosition(false, nullptr, level); }
    void OnAutomaticZoom() override { Post(THostNotice::ZoomLevelUpdated); }
    void OnSelectionChanged() override { Post(THostNotice::SelectionUpdated); }
    void OnMovedByHand() override;

    CJSRServer& m_server;
    CEngine& m_engine;
    CSceneMgr& m_scene;
    z48Api::IMapServiceListener* m_listener;
    z48Api::IProgressListener* m_animationListener = nullptr;
    EContentReport m_contentReport = EContentReport::None;
    bool m_isTellingOfFrame = false;
    bool m_isReleased = false;

    TRenderState m_renderState;
    std::optional<CSavedView> m_savedView;  // from a detachment to the next attachment
    TSurfaceOrientation m_surfaceOrientation = TSurfaceOrientation::Normal;
    bool m_isRendering = false;
    bool m_isFrameForced = false;
    bool m_isContextNew = false;  // since rendering was last started

    std::unique_ptr<CHeldMap> m_map;
    uint32_t m_pendingMap = 0;
    COffboardCommObserver m_transfers;

    CMapPreferences m_preferences{*this};
    std::unique_ptr<CSceneLayerView> m_layerView;
    std::unique_ptr<CLayerMgr> m_layers;
    CShownLandmarks m_landmarks;
    CShownRoutes m_routes;
    CFeatureLayout m_features;
    CWatermark m_watermark;
    TVisualAlarms m_alarms;
    CMapDrawing m_drawing;

    // --- Of moving the view and showing a place

    friend CSavedView;

    static constexpr int32_t kPresentLevel = -1;

    // Degrees. A level of -1 takes the altitude; an angle that is null stays as it is.
    struct TCentring {
        double latitude;
        double longitude;
        int32_t altitude = 0;
        const double* heading = nullptr;
        const double* pitch = nullptr;
        int32_t level;
        z48Api::TScreenPoint point;
        TAnimation animation = TAnimation::None;
        z48Api::IProgressListener* listener = nullptr;
        bool chooseMap = true;
    };

    // Lets the user move the view, if there is one.
    template <class TGesture>
    void Handle(TGesture gesture);
    bool IsHeld(EViewAction action) const;
    bool IsOnScreen(const vec2i& pixel) const;
    bool IsInZoomRange(int32_t level) const;
    // Of the nearest level within the zoom range.
    int32_t ToControllerLevel(int32_t level) const;
    void FollowAtOnce(int32_t level);
    int32_t ToFollowLevel(int32_t level) const;

    bool BeginCentring(TAnimation animation, z48Api::IProgressListener* listener);
    void EndCentring(bool animates);
    void CenterOnPosition(const TCentring& to);
    float ChooseAltitude(const TCentring& to, const vec2i& place) const;
    TCameraAngles ChooseAngles(const TCentring& to, float altitude, bool animates) const;
    void ShowMapRect(const recti& bounds, int32_t level, const z48Api::TRect& rect, TAnimation animation,
                     z48Api::IProgressListener* listener);
    void ChooseMapForRoute(const z48Api::IRoute& route, int32_t radius);

    bool m_isFollowing = false;
    int32_t m_positionIconMode = 4;
    z48ApiImpl::CByteBufferImpl m_viewState;
    z48ApiImpl::CCoordinatesImpl m_followedPosition;
};
