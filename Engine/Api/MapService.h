// One view of the map: what it is drawn into, and how it moves.
//
// Several views can exist; each keeps its own camera, preferences and routes. Without a rendering area most operations
// do nothing: those with a code answer KNotAttached, the others 0, false or null. Zoom levels run from 0 to 104, the
// closest view. Angles are degrees, clockwise from north; screen points those of the surface.
#pragma once

#include <cstdint>

#include "Engine/Api/Extensible.h"
#include "Engine/Api/Forward.h"
#include "Engine/Api/Types.h"
#include "Platform/Api/ApiResult.h"

namespace z48Api {

class IMapServiceListener {
public:
    // Of the tiles that the view shows.
    enum class TTilesInViewStatus : int32_t { Complete = 0, Loading = 1, Missing = 2 };

    virtual ~IMapServiceListener() = default;
    virtual void MapRendered(TTilesInViewStatus status) = 0;
    virtual void MapContentUpdated(TTilesInViewStatus status) = 0;
    virtual void MapCursorSelectionUpdated() = 0;
    virtual void AutomaticZoomLevelUpdate() = 0;
};

// Its extensions are IMapPreferences2, IMapPreferences3, IMapDrawing and IMapRouteAnimation.
class IMapService : public IExtensible {
public:
    // Quarter turns.
    enum class TSurfaceOrientation : int32_t { Normal = 0, Quarter = 1, Half = 2, ThreeQuarters = 3 };
    // Far moves fly over the map. With Near a zoom level of -1 keeps the present one.
    enum class TAnimation : int32_t { None = 0, Far = 1, Near = 2 };

    // Answers the listener that it replaces. Either may be null.
    virtual IMapServiceListener* SetListener(IMapServiceListener* listener) = 0;
    virtual IMapPreferences& GetPreferences() = 0;
    virtual const ITransferStatistics& GetOffboardObserver() const = 0;

    // The surface to draw into; it must live until it is detached. The view returns when a new one is attached.
    virtual EApiResult AttachRenderingArea(IOpenGLContext* area, TSurfaceOrientation orientation) = 0;
    virtual void DetachRenderingArea() = 0;
    // After the GL context was made anew: textures are loaded again.
    virtual void ResetRenderingArea() = 0;
    // Without effect: this engine doesn't draw into bitmaps.
    virtual EApiResult AttachOffscreenArea(IBitmap* area, TSurfaceOrientation orientation) = 0;
    virtual EApiResult DetachOffscreenArea() = 0;
    virtual void SetSurfaceOrientation(TSurfaceOrientation orientation) = 0;
    virtual TSurfaceOrientation GetSurfaceOrientation() const = 0;

    // With animate the listener hears of the flight to the first view.
    virtual EApiResult StartRendering(bool animate, IProgressListener* listener) = 0;
    virtual void StopRendering() = 0;
    virtual bool IsRendering() const = 0;
    // One frame at once.
    virtual void RenderFrame() = 0;
    // The status of the tiles is optional. A rectangle of zeros is the whole screen.
    virtual EApiResult SaveScreenshot(const IString& path, const TRect& rect,
                                      IMapServiceListener::TTilesInViewStatus* status) = 0;

    // An animation that is stopped tells its listener KCancelled.
    virtual void StopAnimation() = 0;
    virtual bool IsAnimating() const = 0;

    // Camera position and angles. The buffer is the service's own.
    virtual const IByteBuffer& GetViewState() = 0;
    virtual EApiResult SetViewState(const IByteBuffer& state) = 0;

    // Gestures. With flick the map goes on moving when the finger leaves it.
    virtual void StartPanning(bool flick) = 0;
    virtual void Pan(int32_t dx, int32_t dy) = 0;
    virtual void PanFromTo(const TScreenPoint& from, const TScreenPoint& to) = 0;
    virtual void StopPanning() = 0;
    // Brings what two fingers held to where they are now.
    virtual void FitPoints(const TScreenPoint& firstBefore, const TScreenPoint& secondBefore, const TScreenPoint& first,
                           const TScreenPoint& second, bool keepHeading) = 0;
    virtual void StartTimedRedraw() = 0;
    virtual bool IsTimedRedrawActive() const = 0;
    virtual void StopTimedRedraw() = 0;

    // Motions that last until they are stopped: as long as a button is held.
    enum class EZoomMotion : int32_t { In = 0, Out = 1 };
    virtual void StartZoom(EZoomMotion motion) = 0;
    virtual bool IsZooming() const = 0;
    virtual void StopZoom() = 0;
    virtual void StartMove(int32_t direction) = 0;  // 0 to 3
    virtual bool IsMoving() const = 0;
    virtual void StopMove() = 0;
    virtual void StartCameraMove(int32_t motion) = 0;  // 0 to 7
    virtual bool IsCameraMoving() const = 0;
    virtual void StopCameraMove() = 0;

    // Levels outside the allowed range do nothing.
    virtual void SetZoomLevel(int32_t level, bool animate) = 0;
    virtual void SetZoomLevelAt(const TScreenPoint& point, int32_t level, int32_t durationMs) = 0;  // 0 jumps
    virtual int32_t GetZoomLevel() const = 0;  // -1 without a rendering area
    virtual int32_t GetMaxZoomLevel() const = 0;

    // To a heading; a duration of 0 jumps. KFailed for a point outside the screen.
    virtual EApiResult Rotate(const TScreenPoint& center, int32_t heading, int32_t durationMs) = 0;
    virtual int32_t GetRotation() const = 0;
    // 90 looks straight down.
    virtual void SetPitch(double pitch) = 0;
    virtual double GetPitch() const = 0;
    virtual int32_t GetMinPitch() const = 0;

    // Keeps the vehicle in view, at the zoom level or with -1 at the present one.
    virtual void StartFollowingPosition(bool animate, IProgressListener* listener, int32_t level) = 0;
    virtual void StopFollowingPosition() = 0;
    virtual bool IsFollowingPosition() const = 0;
    virtual const ICoordinates& GetFollowedPosition() const = 0;
    virtual void SetPositionIconMode(int32_t mode) = 0;
    virtual int32_t GetPositionIconMode() const = 0;

    // These show a place at a point or in a rectangle of the screen. A level outside the range takes one that suits; a
    // null angle stays as it is. Whoever animates may give a listener.
    virtual void CenterOnCoordinates(const ICoordinates& position, int32_t level, const TScreenPoint& point,
                                     TAnimation animation, IProgressListener* listener) = 0;
    virtual void CenterOnCoordinatesOriented(const ICoordinates& position, const double* heading, const double* pitch,
                                             int32_t level, const TScreenPoint& point, TAnimation animation,
                                             IProgressListener* listener) = 0;
    virtual void CenterOnArea(const IGeographicArea& area, int32_t level, const TScreenPoint& point,
                              TAnimation animation, IProgressListener* listener) = 0;
    virtual void CenterOnAreaInRect(const IGeographicArea& area, int32_t level, const TRect& rect, TAnimation animation,
                                    IProgressListener* listener) = 0;
    virtual void CenterOnRoute(const IRoute& route, const TRect& rect, TAnimation animation,
                               IProgressListener* listener) = 0;
    virtual void ShowRouteInstruction(const IRouteInstruction* instruction, int32_t level, const TScreenPoint& point,
                                      TAnimation animation, IProgressListener* listener) = 0;

    // The cursor. Moving it selects what lies there, and the listener hears of that before the call returns.
    virtual EApiResult SetCursorPosition(const TScreenPoint& point, bool highlight) = 0;
    // KNotAttached while it is hidden, with the point all the same.
    virtual EApiResult GetCursorPosition(TScreenPoint& point) = 0;
    virtual EApiResult GetCursorCoordinates(ICoordinates& position) = 0;
    virtual EApiResult GetCursorLandmarks(ILandmarkList& landmarks) = 0;
    // These make an object for the caller, also when they fail for another reason than memory.
    virtual EApiResult CreateCursorLandmarkList(ILandmarkList*& landmarks) = 0;
    virtual EApiResult CreateCursorRouteList(IRouteList*& routes) = 0;
    virtual EApiResult GetCursorRouteInstruction(IRouteInstruction*& instruction, const IRoute& route) = 0;
    // Around the first thing selected. Answers the width, or -1.
    virtual int32_t GetCursorSelectionRect(TRect& rect) = 0;

    virtual void SetMarkedLandmarks(const ILandmarkList& landmarks, bool flag) = 0;
    virtual void ClearMarkedLandmarks() = 0;
    virtual void HighlightLandmark(const ILandmark* landmark) = 0;
    virtual void ClearHighlightedLandmark() = 0;
    virtual bool IsLandmarkHighlighted() const = 0;

    virtual EApiResult ScreenToCoordinates(ICoordinates& position, const TScreenPoint& point) = 0;
    virtual EApiResult CoordinatesToScreen(TScreenPoint& point, const ICoordinates& position) = 0;
    // What is there, the most specific first. Makes a list for the caller.
    virtual EApiResult GetPlacesAt(ILandmarkList*& places, const ICoordinates& position) = 0;
    // Null takes the present time.
    virtual bool IsNight(const ICoordinates& position, const ITime* time) = 0;

    // Warnings drawn over the map: in a rectangle, or without one in that of the last time.
    virtual EApiResult ShowCustomAlarm(const IIcon* icon, const IString& text, TRgba colour) = 0;
    virtual EApiResult ShowCustomAlarmAt(const TRect& rect, const IIcon* icon, const IString& text, TRgba colour) = 0;
    virtual void HideCustomAlarm() = 0;
    virtual EApiResult ShowSpeedAlarm(int32_t speed, TRgba colour) = 0;
    virtual EApiResult ShowSpeedAlarmAt(const TRect& rect, int32_t speed, TRgba colour) = 0;
    virtual void HideSpeedAlarm() = 0;

    virtual void Release() = 0;
};

}  // namespace z48Api
