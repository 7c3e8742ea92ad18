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

#include "Engine/Api/MapDrawing.h"
#include "Engine/Api/MapService.h"
#include "Engine/ApiImpl/ByteBufferImpl.h"
#include "Engine/ApiImpl/CoordinatesImpl.h"
#include "Engine/JSR293/CategoryFilterSet.h"
#include "Engine/JSR293/FeatureLayout.h"
#include "Engine/JSR293/Watermark.h"
#include "Platform/Envelope.h"

class CEngine;
class CJSRClient;
class CLayerMgr;
class CMapController;
class CSceneMgr;
class CSceneView;

class CMapService final : public z48PHeapObject, public z48Api::IMapService, public z48Api::IMapRouteAnimation {
public:
    // Makes the service the active one for a scope, and the one before it again afterwards. Switches nest.
    class TRenderStateSwitch {
    public:
        explicit TRenderStateSwitch(const CMapService& service);
        ~TRenderStateSwitch();
        TRenderStateSwitch(const TRenderStateSwitch&) = delete;
        TRenderStateSwitch& operator=(const TRenderStateSwitch&) = delete;

    private:
        CMapService& m_service;
        CMapService* m_previous;
    };

    // --- The object (MapService.cpp)

    CMapService(CJSRClient& client, CEngine& engine, z48Api::IMapServiceListener* listener);
    ~CMapService() override;

    z48Api::IMapServiceListener* SetListener(z48Api::IMapServiceListener* listener) override;
    z48Api::IMapPreferences& GetPreferences() override;
    const z48Api::ITransferStatistics& GetOffboardObserver() const override;
    using IExtensible::GetExtension;
    void* GetExtension(int32_t id) override;
    void Release() override;

    CEngine& GetEngine() const { return m_engine; }
    CSceneMgr& GetSceneMgr() const { return m_scene; }
    CLayerMgr& GetLayerMgr() const;
    CCategoryFilterSet& GetCategoryFilter() { return m_categories; }

    bool IsAttached() const { return m_renderState.area != nullptr; }
    // These three only while it is attached. They are this service's, active or not.
    z48Api::IOpenGLContext& GetRenderingArea() const { return *m_renderState.area; }
    CSceneView& GetView() const { return *m_renderState.view; }
    CMapController& GetController() const;
    // The bits are those of ESceneUpdate. Needs no switch, and does nothing while the service is not attached.
    void RequestUpdate(uint32_t what) const;

    // --- Surface and frames (MapServiceRenderer.cpp)

    z48Api::EApiResult AttachRenderingArea(z48Api::IOpenGLContext* area, TSurfaceOrientation orientation) override;
    void DetachRenderingArea() override;
    void ResetRenderingArea() override;
    z48Api::EApiResult AttachOffscreenArea(z48Api::IBitmap* area, TSurfaceOrientation orientation) override;
    z48Api::EApiResult DetachOffscreenArea() override;
    void SetSurfaceOrientation(TSurfaceOrientation orientation) override;
    TSurfaceOrientation GetSurfaceOrientation() const override;
    z48Api::EApiResult StartRendering(bool animate, z48Api::IProgressListener* listener) override;
    void StopRendering() override;
    bool IsRendering() const override;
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
    CFeatureLayout& GetFeatureLayout() { return m_features; }
    z48Api::TRect GetFeatureRect(uint32_t feature) const { return m_features.Get(feature); }

    // --- The current map (MapServiceMaps.cpp)

    // False when it can't be opened. One that is not installed is asked of the server, or ignored while offline.
    bool SetCurrentMap(uint32_t mapId);
    uint32_t GetCurrentMapId() const { return m_currentMap; }  // 0 for none

    // --- Who is told what (MapServiceNotifications.cpp)

    // Of the animation that is about to start; may be null.
    void SetAnimationListener(z48Api::IProgressListener* listener) { m_animationListener = listener; }
    // After the end the listener is forgotten.
    void NotifyAnimationListener(bool start, int32_t code = z48Api::KNoError);
    z48Api::IMapServiceListener::TTilesInViewStatus GetTilesInViewStatus(bool allPresent) const;
    // The way in which the landmarks of a store are shown has changed.
    void OnStoreDisplayChanged(int32_t storeId);
    void Redraw() const;

    // --- Moving the view (MapServiceView.cpp)

    z48Api::EApiResult SaveScreenshot(const z48Api::IString& path, const z48Api::TRect& rect,
                                      z48Api::IMapServiceListener::TTilesInViewStatus* status) override;
    void StopAnimation() override;
    bool IsAnimating() const override;
    const z48Api::IByteBuffer& GetViewState() override;
    z48Api::EApiResult SetViewState(const z48Api::IByteBuffer& state) override;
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
    void SetZoomLevel(int32_t level, bool animate) override;
    void SetZoomLevelAt(const z48Api::TScreenPoint& point, int32_t level, bool animate) override;
    int32_t GetZoomLevel() const override;
    int32_t GetMaxZoomLevel() const override;
    z48Api::EApiResult Rotate(const z48Api::TScreenPoint& center, int32_t heading, bool animate) override;
    int32_t GetRotation() const override;
    void SetPitch(double pitch) override;
    double GetPitch() const override;
    int32_t GetMinPitch() const override;
    void StartFollowingPosition(bool animate, z48Api::IProgressListener* listener, int32_t level) override;
    void StopFollowingPosition() override;
    bool IsFollowingPosition() const override;
    const z48Api::ICoordinates& GetFollowedPosition() const override;
    void SetPositionIconMode(int32_t mode) override;
    int32_t GetPositionIconMode() const override;
    z48Api::EApiResult SetCursorPosition(const z48Api::TScreenPoint& point, bool highlight) override;
    z48Api::EApiResult GetCursorPosition(z48Api::TScreenPoint& point) override;
    z48Api::EApiResult GetCursorCoordinates(z48Api::ICoordinates& position) override;
    z48Api::EApiResult ScreenToCoordinates(z48Api::ICoordinates& position, const z48Api::TScreenPoint& point) override;
    z48Api::EApiResult CoordinatesToScreen(z48Api::TScreenPoint& point, const z48Api::ICoordinates& position) override;
    bool IsNight(const z48Api::ICoordinates& position, const z48Api::ITime* time) override;
    void SetFollowedPosition(const z48Api::ICoordinates& position) { m_followedPosition.Assign(position); }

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
    // Makes the installed map there the current one. A radius of -1 is the usual one.
    bool SetMapId(const vec2i& position, int32_t radius);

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
    // Both are there from the attachment of a rendering area to its detachment.
    struct TRenderState {
        z48Api::IOpenGLContext* area = nullptr;
        std::unique_ptr<CSceneView> view;
    };

    CJSRClient& m_client;
    CEngine& m_engine;
    CSceneMgr& m_scene;
    z48Api::IMapServiceListener* m_listener;
    z48Api::IProgressListener* m_animationListener = nullptr;

    TRenderState m_renderState;
    CCategoryFilterSet m_categories;
    CFeatureLayout m_features;
    CWatermark m_watermark;
    uint32_t m_currentMap = 0;

    // --- Of moving the view and showing a place

    z48ApiImpl::CByteBufferImpl m_viewState;
    z48ApiImpl::CCoordinatesImpl m_followedPosition;
};
