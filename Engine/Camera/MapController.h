// Owns the camera of one view of the map and is the only one to move it: zooming, centring, turning and tilting, at
// once or in an animation, by hand or after the vehicle. It draws nothing.
//
// An operation moves the camera at once. What follows from that (matrices, the visible area, the tile bands, scales) is
// as of the last UpdateView, which the engine calls in every frame.
//
// Places and altitudes are in map units; "fine" ones are in 1/32 of them, as the camera keeps its position. 2-D is the
// camera looking straight down with its top-down flag set. Numbers that are none are ignored, all others are brought
// into their range. Operations that would start an animation do nothing while another one runs, and answer false.
//
// Engine thread only.
#pragma once

#include <string_view>

#include "Engine/Camera/3DCamera.h"
#include "Engine/Camera/Animation.h"
#include "Engine/Camera/AutoPitch.h"
#include "Engine/Camera/CameraLimits.h"
#include "Engine/Camera/MapControllerScene.h"
#include "Engine/Camera/ScreenShading.h"
#include "Engine/Camera/TileDisplayController.h"
#include "Platform/Core/Edition.h"

// How the view gets to another place. Any other value flies straight.
enum class EMoveMode : int32_t {
    Jump,
    Fly,    // in an arc
    Slide,  // straight, and stays at its altitude
};

class CMapController final : public z48PHeapObject {
public:
    // Altitudes at which the view changes its character.
    static constexpr float k3DDetailAltitude = 2000000;
    static constexpr float kFarOverviewAltitude = 800500;
    static constexpr float kOverviewAltitude = 187500;
    static constexpr float kNearOverviewAltitude = 70000;
    static constexpr float kNoAltitudeCap = std::numeric_limits<float>::max();

    // High above the middle of the world, north up, 2-D. For a scaled camera see C3DCamera.
    explicit CMapController(IMapControllerScene& scene, bool scaledCamera = false);

    // --- Set-up (MapControllerSetup.cpp)

    // Takes the measures of the scene's current map, or forgets them.
    void Init(bool withMap);
    // Without angles the field of view is the forced one, or else follows from how large the screen really is.
    void SetScreenSize(int32_t width, int32_t height, const std::optional<TViewAngles>& angles = {});
    void SetPerspective(bool perspective, bool apply);
    // Degrees from top to bottom; 0 for none.
    void SetForcedFovAngle(float degrees);
    float GetForcedFovAngle() const { return m_forcedFov; }
    void SetHorizontalViewAngle(float degrees);
    float GetFieldOfView() const;
    // Where the vehicle is shown. Until it is set: in the middle, three quarters down.
    void SetCursorPoint(const vec2i& pixel) { m_cursorPoint = pixel; }
    vec2i GetCursorPoint() const;
    // Nothing above that row is visible; 0 for no limit.
    void SetHorizonLimit(int32_t row);

    CScreenShading& GetShading() { return m_shading; }
    const CScreenShading& GetShading() const { return m_shading; }

    // Kept for the host. Nothing here reads them.
    struct THostValues {
        float factor = 1.25f;
        bool flag = true;
        float angles[2] = {52, 40};
    };
    THostValues& GetHostValues() { return m_hostValues; }

    // --- The camera (MapControllerPose.cpp)

    // To look through, clip with and give a renderer; not to be moved or updated.
    C3DCamera& GetCamera() { return m_camera; }
    const C3DCamera& GetCamera() const { return m_camera; }
    bool IsTopDown() const { return m_camera.IsTopDown(); }
    float GetCameraAltitude() const { return static_cast<float>(m_camera.GetHeight()); }
    float GetPitch() const;                                      // degrees
    float GetHeading() const { return m_camera.GetAngles().y; }  // degrees, from 0 up to 360
    TCameraAngles GetCameraAngles() const;
    TCameraPose GetCameraPose() const { return {m_camera.GetPosition(), GetCameraAngles()}; }

    // The first view, with angles in degrees. A camera that has no screen yet gets a small one.
    void SetViewpoint(const vec3d& position, float pitch, float heading);
    bool HasViewpoint() const { return m_hasViewpoint; }
    void SetCameraPosition(const vec3d& position);
    void MoveCamera(const vec3d& by) { SetCameraPosition(m_camera.GetPosition() + by); }

    // A text: the fine position, then pitch and heading in radians. Zeros fill the rest.
    static constexpr size_t GetCameraStateSize() { return 64; }
    void GetCameraState(std::span<char, 64> text) const;
    // Reads up to a zero. The position counts if it is whole, and so do the angles.
    void SetCameraState(std::string_view text);

    // --- Zoom levels and altitudes (MapControllerZoom.cpp). Levels run from ZoomLevels::kFarthest to kNearest.

    int32_t GetZoomLevel() const { return GetZoomLevelForAltitude(0); }
    // Altitude 0 is that of the camera.
    int32_t GetZoomLevelForAltitude(float altitude) const;
    // The altitude of a level; a negative one is the present level.
    float GetZoomLevelValue(int32_t level) const { return ZoomLevels::GetAltitude(level < 0 ? GetZoomLevel() : level); }
    // By the zoom range of the map service.
    float GetMaxAltitude() const;
    float GetMinAltitude() const;
    bool IsAtMaxAltitude() const;
    bool IsAtMinAltitude() const;
    // Whether the current map fills the screen, at least. False without one.
    bool IsZoomedPastMapFit() const { return m_mapFitLevel && GetZoomLevel() >= *m_mapFitLevel; }

    // From here on the world is a globe.
    float GetGlobeAltitude() const { return m_edition.globeAltitude; }
    bool IsBelowGlobeAltitude(float altitude) const { return altitude <= GetGlobeAltitude(); }
    bool IsBelowAltitudeLimit() const { return IsBelowGlobeAltitude(GetCameraAltitude()); }
    bool IsBelowUpperMapAltitude() const { return IsBelowAltitudeLimit(); }
    bool IsAbove3DDetailAltitude() const;
    bool IsAboveFarOverviewAltitude() const { return GetCameraAltitude() > kFarOverviewAltitude; }
    bool IsAtOverviewAltitude() const { return GetCameraAltitude() >= kOverviewAltitude; }
    bool IsBelowNearOverviewAltitude() const { return GetCameraAltitude() <= kNearOverviewAltitude; }

    // --- The frame (MapController.cpp)

    // Takes a step of the animation and, if the view has changed, finds anew what follows from it.
    void UpdateView();
    // The camera as it is after several moves within a frame.
    const C3DCamera& UpdateCamera();
    // 0 takes back what was set.
    void SetDirty(uint32_t bits = 1) { m_dirty = bits != 0; }
    bool IsDirty() const { return m_dirty || m_camera.GetChanges() != 0; }
    // Below the globe altitude the scene shows the map; from there on, what is asked for.
    void UpdateGlobeMode(EGlobeMode whenHigh = EGlobeMode::Globe);

    // The ground in the middle of the screen.
    const vec2i& GetCentre() const { return m_centre; }
    // The same, but in a tilted view as it is now.
    vec2i GetScreenCentreGround() const;
    bool IsSkyVisible() const { return m_skyVisible; }
    // The pitch, in degrees, below which the sky comes into view.
    float GetHorizonAngle() const;
    // From the camera to where the driver looks, and to where the map ends in the distance.
    int32_t GetFocusDistance() const;
    int32_t GetAreaDistance() const;
    // How large things are at the lower and the upper edge of the screen.
    float GetBottomScreenScale() const { return m_bottomScale; }
    float GetTopScreenScale() const { return m_topScale; }
    float GetMetresPerMapUnit() const { return m_metresPerUnit; }
    // The metres that the height of the screen covers, seen straight down.
    float GetScreenUnitsPerMetre() const;
    int32_t GetGroundDistance(const vec2i& a, const vec2i& b) const;
    // Whether the next update moves the labels along with the map.
    bool IsLabelShiftPending() const { return m_labelShift.pending; }

    // --- What is in view

    const CVisibleArea& GetVisibleArea() const { return m_area; }
    const recti& GetVisibleRect() const { return m_area.GetBox(); }
    const recti& GetActiveVisibleBox() const { return m_area.GetActiveBox(); }
    recti GetClippedVisibleRect() const { return m_area.GetClippedBox(); }
    bool IsRectVisible(const recti& rect) const { return m_area.IsRectVisible(rect); }
    bool IsPointVisible(const vec2i& point) const { return m_area.IsPointVisible(point); }
    bool IsRectInside(const recti& rect) const { return m_area.IsRectInside(rect); }
    bool IsSegmentVisible(const vec2i& a, const vec2i& b) const { return m_area.IsSegmentVisible(a, b); }
    bool IsRectTouchingArea(const recti& rect) const { return m_area.IsRectTouchingArea(rect); }
    // Fine.
    bool IsBoxInFrustum(const vec3i& corner, const vec3i& opposite) const;
    bool IsSphereInFrustum(const vec3i& centre, int32_t radius) const;

    // Of the current map; 0 without one.
    uint32_t GetTileLevel() const { return CTileDisplayController::GetTileLevel(m_camera, m_scene.GetMapBaseValues()); }
    const CTileDisplayController& GetTileDisplay() const { return m_tileDisplay; }
    uint32_t GetTileBandCount() const { return m_tileDisplay.GetBandCount(); }
    // Not in 2-D, nor on the way there or back.
    bool UsesTileBands() const { return !IsTopDown() && !IsViewSwitchActive(); }
    // Less detail while the view moves.
    void SetTileSelectionMode(bool fullDetail);

    // --- Zooming (MapControllerZoom.cpp). The anchor stays where it is on the screen.

    // By a distance along the line of sight; 0 for a step of a held key.
    void ZoomIn(float step = 0);
    void ZoomOut(float step = 0);
    // Unless it goes by way of a zoom, the camera only rises or sinks.
    void SetAltitude(float altitude, bool viaZoom);
    void SetZoomLevel(int32_t level, bool animate);
    // Here it is the pixel that keeps its place. A duration of 0 ms jumps.
    void SetZoomLevelAt(const vec2i& pixel, int32_t level, int32_t duration);
    // Two fingers: brings two fine places, or what two pixels show, under two other pixels.
    void PinchZoom(const vec2i& placeA, const vec2i& placeB, const vec2i& toA, const vec2i& toB, bool rotate);
    void PinchZoomScreen(const vec2i& fromA, const vec2i& fromB, const vec2i& toA, const vec2i& toB, bool rotate);

    // --- Centring and panning (MapControllerCentring.cpp)

    // The fine place that a pixel shows now. For the sky it is where the map ends in that direction.
    vec2i GetGroundPoint(const vec2i& pixel) const;
    // The way back, as of the last update, to the nearer side of the date line.
    vec2i GetScreenPoint(const vec2i& place) const;
    // Shows the fine place x, z at the pixel, from the fine height y. A flight that `follows` goes after the vehicle.
    bool CentreOn(const vec3i& point, const vec2i& pixel, EMoveMode mode, const TCameraAngles& angles,
                  bool follows = false);
    // What is not given stays as it is.
    bool CentreOnMapPoint(const vec2i& place, const vec2i& pixel, EMoveMode mode, std::optional<float> altitude = {},
                          const std::optional<TCameraAngles>& angles = {}, bool follows = false);
    bool CentreOnMapPointAtCursor(const vec2i& place, EMoveMode mode, std::optional<float> altitude = {},
                                  const std::optional<TCameraAngles>& angles = {});
    // A fine place, on the globe as well. Altitude and angles stay.
    void PutWorldPointUnderScreenPoint(const vec2i& place, const vec2i& pixel);

    // Answers the index of the installed map, or -1.
    int32_t SelectCurrentMapForView() { return m_scene.SelectCurrentMapForView(); }

    // A step of a held key: 0 forward, 1 backward, 2 to the left, 3 to the right.
    void PanStep(int32_t direction);
    void MoveAlongAxis(C3DCamera::TAxe axis, int32_t steps) { MoveAlongDirection(m_camera.GetAxis(axis), steps); }
    void MoveAlongDirection(const vec3d& direction, int32_t steps);
    // The map glides on and comes to rest, after a drag whose last step was so many pixels.
    bool StartFlick(int32_t dx, int32_t dy);

    TCameraLimits& GetLimits() { return m_limits; }
    bool IsAccelerating() const { return m_limits.IsAccelerating(); }

    // --- Fitting (MapControllerFitting.cpp). The view turns north and stays below the globe.

    // Round the pixel; without one round the scene's cursor in 2-D, round the middle of the screen in 3-D.
    bool ZoomToRect(const recti& rect, EMoveMode mode, float maxAltitude = kNoAltitudeCap,
                    const std::optional<vec2i>& pixel = {});
    bool ZoomToRectInScreenRect(const recti& rect, const recti& screen, EMoveMode mode,
                                float maxAltitude = kNoAltitudeCap);
    // False without a map.
    bool ZoomToMap(EMoveMode mode);
    // For a view straight down, in a part of the screen or in all of it. The angle is the heading in radians.
    float GetAltitudeForRect(const recti& rect, const std::optional<recti>& screen = {}) const {
        return GetAltitudeForRotatedRect(rect, 0, screen);
    }
    float GetAltitudeForRotatedRect(const recti& rect, float angle, const std::optional<recti>& screen = {}) const;

    // --- Turning (MapControllerTurning.cpp)

    // Round the anchor, in radians. About x the camera keeps its distance from it.
    void RotationAround(C3DCamera::TAxe axis, float angle);
    // The camera turns where it stands.
    bool SetCameraAngles(const TCameraAngles& angles, bool animate);
    bool SetHeading(float degrees, bool animate, bool keepAnchor);
    bool RotateToNorth(bool animate);
    // To a heading. A duration of 0 ms jumps.
    void RotateAroundScreenPoint(const vec2i& pixel, float degrees, int32_t duration);
    // Steps of a held key: round the anchor, and where the camera stands.
    void HeadingStepPlus() { RotationAround(C3DCamera::TAxe::Y, TakeRotationStep()); }
    void HeadingStepMinus() { RotationAround(C3DCamera::TAxe::Y, -TakeRotationStep()); }
    void TurnStepPlus() { TurnBy(TakeRotationStep()); }
    void TurnStepMinus() { TurnBy(-TakeRotationStep()); }

    // --- Tilting, 2-D and 3-D (MapControllerTilting.cpp). Up is toward 90 degrees. The globe is never tilted.

    // At the same altitude. Any pitch but 90 becomes the default of the 3-D view.
    bool SetPitch(float degrees, bool animate, bool keepAnchor);
    // Round the anchor down to the minimum 3-D pitch; below it the camera turns where it stands.
    void TiltTo(float degrees);
    void TiltUpStep();
    void TiltDownStep();
    // Where the camera stands. Radians.
    void PitchBy(float angle);
    void PitchDownBy(float angle) { PitchBy(-angle); }
    void PitchStepUp() { PitchBy(TakeRotationStep()); }
    void PitchStepDown() { PitchDownBy(TakeRotationStep()); }

    bool SwitchView(bool to3D, bool animate, bool keepAnchor);
    bool SwitchTo2D(bool animate) { return SwitchView(false, animate, true); }
    bool SwitchTo3D(bool animate, bool keepAnchor) { return SwitchView(true, animate, keepAnchor); }
    // 2-D at once. The pitch it had becomes the default of the 3-D view.
    void ForceOrtho();
    void SyncProjectionWithPitch();
    // For a view that was 3-D before it became the globe, and has come down again.
    void ReturnTo3DFromGlobe();

    // Degrees. Forced, even the same pitch ends the automatic one.
    float GetDefault3DPitch() const { return m_autoPitch.GetDefaultPitch(); }
    void SetDefault3DPitch(float degrees, bool force);
    void SetDefault3DPitch(float degrees, bool animate, bool apply, bool force);
    float GetMinimum3DPitch() const { return m_minimum3DPitch; }
    void SetMinimum3DPitch(float degrees);
    // Radians. See CAutoPitch.
    double GetAutoPitch(float altitude) const;
    void ApplyAutoPitch();

    // --- Following the vehicle (MapControllerFollowing.cpp). Headings are in radians.

    // For every position of the vehicle.
    void FollowGpsUpdate(const vec2d& position, float heading, float speed);
    // Brings it to the cursor point. Altitude 0 is the one that the vehicle was last followed from.
    void FollowPosition(const vec2i& place, float altitude, float heading, bool animate, bool keepFollow);
    float GetAltitudeForSpeed(float speed) const;
    // The automatic zoom waits until the user has left the map alone for a while; or it need not wait any longer.
    void ResetInteractionTime();
    void ClearAutoZoom();
    // As the map service had it at the last update.
    bool IsFollowingPosition() const { return m_following; }

    // Degrees. The offset is added to the heading of the vehicle.
    void SetFirstPersonView(float pitch, float headingOffset);
    void ResetFirstPersonView() { SetFirstPersonView(0, 0); }

    // --- Starting animations (MapControllerFlights.cpp). Durations are in milliseconds.

    // The shorter way round the world.
    bool FlyTo(const TCameraPose& to, bool follows, bool curve);
    // Down from above, looking straight down.
    bool StartUpFlight(const vec3d& from, const vec3d& to);
    bool StartRouteFlyOver(std::span<const vec2d> points, int32_t length, float endAltitude,
                           const TCameraAngles& endAngles);
    // The camera stays; whoever draws the route asks for the progress and stops it.
    bool StartRouteAnimation(int32_t id, int32_t duration, int32_t minFrames);
    // The next flight is one over the rectangle, and a fly-over keeps the route at the pixel.
    void SetRectFlight(bool on, const recti& rect, const vec2i& pixel);

    // --- The running animation (MapControllerAnimation.cpp)

    // False when there was no step to take.
    bool UpdateAnimation(bool finishNow);
    bool FinishAnimation() { return UpdateAnimation(true); }
    // The camera stays where it has got to.
    void StopAnimation() { EndAnimation(false); }
    void AbortAnimation();
    // When it ends, the map service follows the vehicle, at that level or at -1, the present one.
    void FollowAfterAnimation(int32_t level) { m_followLevelAfterAnimation = level; }

    // One that moves the camera.
    bool IsAnimationActive() const { return m_run && !IsRunning(EAnimationKind::Route); }
    bool IsStartUpFlightActive() const { return IsRunning(EAnimationKind::StartUp); }
    bool IsViewSwitchActive() const { return IsRunning(EAnimationKind::ViewSwitch); }
    bool IsAnimationKind2Active() const { return IsRunning(EAnimationKind::Flick); }
    bool IsRotationAnimationActive() const { return IsRunning(EAnimationKind::Rotation); }
    bool IsRectFlightActive() const { return IsRunning(EAnimationKind::RectFlight); }
    bool IsRouteAnimationActive(int32_t id) const { return IsRunning(EAnimationKind::Route) && m_run->routeId == id; }
    float GetAnimationProgress() const { return m_animation.GetProgress(); }
    int32_t GetAnimationPercent() const { return m_animation.GetProgressPercent(); }

private:
    // The anchor is the place that stays where it is on the screen while the view zooms or turns: the one at the cursor
    // point while the vehicle is followed, else the one at the scene's cursor, or in the middle.
    //
    // Each operation could find it anew, but roundings would add up and the map would creep. So the last anchor is used
    // again for as long as the camera stands exactly as that anchor left it.
    struct TAnchor {
        std::optional<vec2d> place;  // none beside the globe
        vec2i pixel;
        bool onGlobe = false;
    };
    struct TKeptAnchor {
        TAnchor anchor;
        TCameraPose pose;
    };

    // What the controller does beside playing the animation.
    struct TRun {
        TCameraPose from = {};
        std::optional<TCameraPose> to = {};  // its pitch becomes the default of the 3-D view
        bool zooms = false;
        bool keepsAnchor = false;
        std::optional<TAnchor> pivot = {};  // stays where it is on the screen
        bool follows = false;
        int32_t routeId = 0;
    };
    struct TRectFlight {
        recti rect;
        vec2i pixel;
    };

    // The labels move with the map for as long as it only slides: by as much as one place on it does.
    struct TLabelShift {
        vec2i place;  // fine
        vec2i done;
        bool pending = false;
    };

    struct TFollow {
        std::optional<vec2d> target;
        float altitude = 0;
        std::optional<int64_t> lastInteraction;  // steady clock
        bool autoZoomArmed = false;
        bool keepAfterFlight = false;
        float firstPersonPitch = 0;
        float headingOffset = 0;
    };

    // Two fingers: where one of them was on the map, the way from there to the other, and where they are now.
    struct TPinch {
        vec2d placeA;
        vec2d toPlaceB;
        vec2i toA;
        vec2i toB;
    };

    static constexpr double kSameAngle = 1e-5;  // radians
    // From farther out the map stays north up while the vehicle is followed.
    static constexpr int32_t kFirstTurningLevel = 83;

    static int32_t ToFine(double units) { return z48Round<int32_t>(units * kFineUnits); }
    static vec2d FromFine(const vec2i& place) { return vec2d(place) / kFineUnits; }
    // A way on the map, in the world as it is drawn.
    vec2d AsDrawn(const vec2d& way) const { return {way.x * m_camera.GetLongitudeScale(), way.y}; }
    bool IsAtGlobeAltitude() const { return m_camera.GetHeight() >= GetGlobeAltitude(); }
    bool IsOnGlobe() const { return IsAtGlobeAltitude() && m_scene.IsGlobeShown(); }
    vec2i GetSceneCursor() const { return m_scene.GetCursor().value_or(m_camera.GetScreenCentre()); }
    bool IsRunning(EAnimationKind kind) const { return m_run && m_animation.GetSettings().kind == kind; }

    // Set-up and pose
    TViewAngles ChooseViewAngles(const vec2i& screen) const;
    void ApplyScreenSize();
    void SetAngles(TCameraAngles angles);
    void SetTopDown(bool topDown);
    void SetHeight(double altitude);
    void SetPose(const TCameraPose& pose);

    // The frame
    void UpdateCentre();
    void UpdateSky();
    void UpdateScreenScales();
    void UpdateWrapping();
    void BeginLabelShift();
    void ShiftLabels();

    // The anchor (MapControllerAnchor.cpp)
    vec2d FindGround(const vec2i& pixel) const;
    std::optional<vec2d> FindOnGlobe(const vec2i& pixel);
    void PutUnder(const vec2d& place, const vec2i& pixel);
    void PutUnderOnGround(const vec2d& place, const vec2i& pixel);
    void PutUnderOnGlobe(const vec2d& place, const vec2i& pixel);
    TAnchor MakeAnchor();
    TAnchor MakeAnchorAt(const vec2i& pixel);
    void RestoreAnchor(const TAnchor& anchor);

    // Zooming
    double LimitAltitude(double altitude) const;
    double GetZoomStep(float step);
    void ZoomInTo(double altitude);
    void ZoomOutTo(double altitude);
    void OnZoomedIn();
    void OnZoomedOut();
    void StartZoom(int32_t level, int32_t duration, TRun run);
    void Pinch(const TPinch& pinch, bool rotate);
    void ScaleBetweenFingers(const TPinch& pinch, bool rotate);

    // Centring and fitting
    void Show(const vec3d& point, const vec2i& pixel, TCameraAngles angles);
    TCameraPose FindPose(const vec3d& point, const vec2i& pixel, const TCameraAngles& angles);
    bool Centre(vec3d point, const vec2i& pixel, EMoveMode mode, const TCameraAngles& angles, bool follows = false);
    float GetFitCap() const;
    double GetTiltedFitAltitude(const recti& rect, const recti& screen, const TCameraAngles& angles, double altitude);
    bool Fit(const recti& rect, recti screen, std::optional<vec2i> pixel, EMoveMode mode, float maxAltitude);
    void ComputeMapFitLevel();

    // Turning and tilting
    bool TurnTo(const TCameraAngles& angles, bool animate, bool keepAnchor);
    void TurnBy(float angle);
    float TakeRotationStep();
    bool LooksStraightDown() const;
    void SettleProjection(bool pitchWasChosen);
    double Get3DPitch() const;
    TCameraAngles GetAnglesAfterZoom(float altitude) const;
    bool StartViewSwitch(const TCameraAngles& to);
    void KeepPitchAsDefault(bool force = false);
    void TiltAroundAnchor(double pitch);

    // Following
    void ArmAutoZoom();
    double ChooseFollowAltitude(float speed) const;
    double GetFollowHeading(double altitude, double heading) const;
    void FollowVehicle(const vec2d& position, float heading, float speed);
    bool ShowsVehicle(const vec2d& position, double heading, double altitude) const;
    void StandAt(const vec2d& position);
    void AimFlightAt(const vec2d& position, float heading);
    void TakeStepWhileFollowing(const TCameraPose& pose);

    // Animations
    static TCameraPose Limited(const TCameraPose& pose);
    double GetOverviewAltitude(const vec3d& from, const vec3d& to) const;
    CCameraAnimation* PrepareAnimation(const TAnimationSettings& settings);  // null while another one runs
    void OnAnimationStarted(const TRun& run);
    void TakeStep(TCameraPose pose);
    void EndAnimation(bool completed);

    IMapControllerScene& m_scene;
    const z48Platform::TEdition& m_edition;

    C3DCamera m_camera;
    bool m_perspective = true;
    float m_forcedFov = 0;
    std::optional<vec2i> m_cursorPoint;
    int32_t m_horizonLimit = 0;
    bool m_hasViewpoint = false;
    CScreenShading m_shading;
    THostValues m_hostValues;

    // Of the current map, as of Init.
    std::optional<recti> m_mapFrame;
    std::optional<int32_t> m_mapFitLevel;
    float m_metresPerUnit = 0;
    double m_distanceFactor = 0;

    // As of the last update.
    bool m_dirty = false;
    bool m_following = false;
    CVisibleArea m_area;
    CTileDisplayController m_tileDisplay;
    vec2i m_centre;
    bool m_skyVisible = false;
    float m_bottomScale = 1;
    float m_topScale = 1;
    TLabelShift m_labelShift;

    std::optional<TKeptAnchor> m_keptAnchor;
    TCameraLimits m_limits;
    CAutoPitch m_autoPitch;
    float m_minimum3DPitch = 15;
    // Where the last switch between 2-D and 3-D would have ended without the altitude limits.
    std::optional<double> m_altitudeAfterSwitch;
    TFollow m_follow;

    CCameraAnimation m_animation;
    std::optional<TRun> m_run;  // while it runs
    std::optional<TRectFlight> m_rectFlight;
    std::optional<int32_t> m_followLevelAfterAnimation;
};
