// How does a map service bring a place, an area or a route into view, and which map does it show there?
#include <algorithm>

#include "Engine/Api/Landmark.h"
#include "Engine/Api/Route.h"
#include "Engine/ApiImpl/Route/RouteInstructionImpl.h"
#include "Engine/ApiImpl/Values/GeographicAreaImpl.h"
#include "Engine/ApiImpl/Values/LandmarkImpl.h"
#include "Engine/ApiImpl/Values/ListImpl.h"
#include "Engine/Camera/MapController.h"
#include "Engine/JSR293/Map/MapService.h"
#include "Engine/JSR293/Navigation/MapChoice.h"
#include "Engine/Managers/Guidance/NavigationSys.h"
#include "Engine/Managers/Labels/LabelMgr.h"
#include "Engine/Managers/Scene/SceneMaps.h"
#include "Engine/Managers/Scene/SceneMgr.h"
#include "Engine/Managers/Scene/SceneRoutes.h"
#include "Platform/Core/Log.h"
#include "Platform/Geometry/Math.h"

using namespace z48Api;
using namespace z48ApiImpl;

namespace {

// Brings a place, an area, a route or a turn of a route into view by choosing a map, stopping what
// moves the view and then giving the camera controller its target. Without an attached view or a
// position on earth, a request ends before map or camera is touched. The map comes first because
// the fallback altitude depends on which one is current. BeginCentring and EndCentring bracket
// each move, and the flag from the first has to reach the second, which settles the listener or
// asks for a redraw.
bool IsOnEarth(double latitude, double longitude) {
    return std::abs(latitude) <= 90 && std::abs(longitude) <= 180;
}

// Nothing for an area that is undefined or lies nowhere on earth.
std::optional<recti> ToMapRect(const CRectangleGeographicArea& area) {
    const ICoordinates &a = area.GetFirstCorner(), &b = area.GetSecondCorner();
    // Only the middle of the area is tested, so a corner may lie beyond the limits: longitudes 170
    // and 185 average 177.5 and pass, 170 and 200 average 185 and fail. Corners that read as NaN
    // fail too, since no comparison with NaN holds.
    if (!IsOnEarth((a.GetLatitude() + b.GetLatitude()) / 2, (a.GetLongitude() + b.GetLongitude()) / 2)) return {};
    return recti(GeoCoordinatesToVec2i(a), GeoCoordinatesToVec2i(b));
}

// Half the longer side. The sides are taken in 64 bits because they can exceed 32: from
// -2000000000 to 2000000000 is 4000000000, and half of that fits again.
int32_t GetRadius(const recti& rect) {
    return static_cast<int32_t>(std::max(int64_t{rect.maxX} - rect.minX, int64_t{rect.maxY} - rect.minY) / 2);
}

// The cast carries the number over unchanged, so both enumerations must give the same values to
// the same moves.
EMoveMode ToMoveMode(IMapService::TAnimation animation) {
    return static_cast<EMoveMode>(animation);
}

}  // namespace

// False means that a map was found near the position but could not be opened. With no map in reach
// the current one stays and the answer is true.
bool CMapService::SetMapId(const vec2i& position, int32_t radius) {
    constexpr int32_t kUsualRadius = 20000;
    if (radius == -1) radius = kUsualRadius;
    const CInstalledMapsList& maps = *m_scene.GetMaps().GetList();
    const CInstalledMapsList::TMapEntry* map = maps.GetEntry(maps.GetMapIndexNearPosition(position, radius));
    if (!map) return true;
    const uint32_t id = map->id;
    if (SetCurrentMap(id)) return true;
    Z48_LOG(P, "CMapService::SetMapId: Error loading map nMapId(%i) - pos(%i,%i)", static_cast<int32_t>(id), position.x,
            position.y);
    return false;
}

// --- What all ways of centring share

int32_t CMapService::ToControllerLevel(int32_t level) const {
    // The wish is first held within the range the preferences allow, then shifted to the
    // controller's own count. With a range of 10 to 90, a level of 95 becomes 90 plus kFarthest.
    const CMapLookPreferences& preferences = m_preferences.GetPreferences2();
    return std::min(std::max(level, preferences.GetZoomRangeMin()), preferences.GetZoomRangeMax()) +
           ZoomLevels::kFarthest;
}

// The answer tells whether the move is one that the listener hears of: a view that is not drawn does not move.
bool CMapService::BeginCentring(TAnimation animation, IProgressListener* listener) {
    if (animation == TAnimation::None) InvalidateLabels();
    // Has to precede the announcement, or it would stop the animation that is just being
    // announced.
    StopAnimation();
    const bool animates = animation != TAnimation::None && IsRendering();
    if (animates) AnnounceAnimation(listener);
    return animates;
}

// Call it once the controller has its orders, since whether anything is animating can be told only
// then.
void CMapService::EndCentring(bool animates) {
    if (animates) {
        CompleteUnlessAnimating();
    } else {
        RequestUpdate(SU_ALL);
    }
}

// --- A place

void CMapService::CenterOnCoordinates(const ICoordinates& position, int32_t level, const TScreenPoint& point,
                                      TAnimation animation, IProgressListener* listener) {
    CenterOnCoordinatesOriented(position, nullptr, nullptr, level, point, animation, listener);
}

void CMapService::CenterOnCoordinatesOriented(const ICoordinates& position, const double* heading, const double* pitch,
                                              int32_t level, const TScreenPoint& point, TAnimation animation,
                                              IProgressListener* listener) {
    // A near move without a level keeps the present zoom. With any other animation the -1 goes on
    // to ChooseAltitude. An altitude too large for 32 bits is held at the limit instead of
    // wrapping.
    CenterOnPosition({.latitude = position.GetLatitude(),
                      .longitude = position.GetLongitude(),
                      .altitude = z48Saturate<int32_t>(position.GetAltitude()),
                      .heading = heading,
                      .pitch = pitch,
                      .level = animation == TAnimation::Near && level == -1 ? GetZoomLevel() : level,
                      .point = point,
                      .animation = animation,
                      .listener = listener});
}

void CMapService::CenterOnPosition(const TCentring& to) {
    // A latitude or longitude of NaN fails the test as well. The listener hears nothing on this
    // way out, as no animation has been announced yet.
    if (!IsAttached() || !IsOnEarth(to.latitude, to.longitude)) return;
    const TRenderStateSwitch active(*this);
    const vec2i place = GeoCoordinatesToVec2i(CCoordinatesImpl(to.latitude, to.longitude));
    // Must come before ChooseAltitude, which asks whether the current map covers the place.
    if (to.chooseMap) SetMapId(place);
    const bool animates = BeginCentring(to.animation, to.listener);
    StopFollowingPosition();

    CMapController& controller = GetController();
    // Controller levels grow towards the ground, so names are asked for only on the way down: from
    // 58 to 105 yes, from 105 to 58 no.
    if (animates && IsZoomLevel(to.level) && ToControllerLevel(to.level) > controller.GetZoomLevel()) {
        m_scene.GetLabelMgr()->RequestNamesOnMove();
    }
    const float altitude = ChooseAltitude(to, place);
    // The order is x for longitude, y for height and z for latitude, in the camera's fine units.
    const vec3i target = {z48Round<int32_t>(to.longitude * C3DCamera::kFinePerDegree),
                          z48Round<int32_t>(double{altitude} * kFineUnits),
                          z48Round<int32_t>(to.latitude * C3DCamera::kFinePerDegree)};
    const vec2i pixel = TransformPoint(to.point);
    controller.CentreOn(target, pixel, ToMoveMode(to.animation), ChooseAngles(to, altitude, animates));
    if (to.animation == TAnimation::None) {
        // A jump is carried out at once, because the correction for the globe below needs the
        // camera to be in its new place.
        controller.UpdateCamera();
        // The camera has put it there on flat ground.
        if (m_scene.IsGlobeShown()) controller.PutWorldPointUnderScreenPoint({target.x, target.z}, pixel);
    }
    EndCentring(animates);
}

// A real zoom level decides alone. Level -1 takes the altitude of the position from 1 upwards, so
// 350 stays 350 and 0 becomes the street level. Any other value means 1000 where the current map
// covers the place and the country level elsewhere.
float CMapService::ChooseAltitude(const TCentring& to, const vec2i& place) const {
    constexpr int32_t kStreetLevel = 105, kCountryLevel = 58;  // as the controller counts
    constexpr float kTownAltitude = 1000;
    if (IsZoomLevel(to.level)) return ZoomLevels::GetAltitude(ToControllerLevel(to.level));
    if (to.level == -1)
        return to.altitude >= 1 ? static_cast<float>(to.altitude) : ZoomLevels::GetAltitude(kStreetLevel);
    return m_scene.GetMaps().IsPositionInMap(GetCurrentMapId(), place) ? kTownAltitude
                                                                       : ZoomLevels::GetAltitude(kCountryLevel);
}

TCameraAngles CMapService::ChooseAngles(const TCentring& to, float altitude, bool animates) const {
    using Math = z48PMath<double>;
    const CMapController& controller = GetController();
    TCameraAngles angles = controller.GetCameraAngles();
    // The remainder keeps the sign: 370 becomes 10 and -90 stays -90. Infinity and NaN count as no
    // heading, so the present one remains.
    if (to.heading && std::isfinite(*to.heading)) angles.heading = Math::DegToRad(std::fmod(*to.heading, 360));
    // A pitch that is not finite is treated like a missing one: the present tilt stays, unless an
    // animated move comes down from the globe in a view that was not flat before.
    if (to.pitch && std::isfinite(*to.pitch)) {
        angles.pitch = Math::DegToRad(*to.pitch);
    } else if (animates && !controller.IsBelowAltitudeLimit() && controller.IsBelowGlobeAltitude(altitude) &&
               !GetView().wasFlatBeforeGlobe) {
        // The flight down from the globe ends as tilted as the view was before.
        angles.pitch = Math::DegToRad(controller.GetDefault3DPitch());
    }
    return angles;
}

// --- An area

void CMapService::CenterOnArea(const IGeographicArea& area, int32_t level, const TScreenPoint& point,
                               TAnimation animation, IProgressListener* listener) {
    CenterOnAreaInRect(area, level, {point.x, point.y, 0, 0}, animation, listener);
}

void CMapService::CenterOnAreaInRect(const IGeographicArea& area, int32_t level, const TRect& rect,
                                     TAnimation animation, IProgressListener* listener) {
    const std::optional<recti> bounds = ToMapRect(CRectangleGeographicArea(area));
    if (!IsAttached() || !bounds) return;
    const TRenderStateSwitch active(*this);
    SetMapId(bounds->GetCenter(), GetRadius(*bounds));
    ShowMapRect(*bounds, level, rect, animation, listener);
}

// A part of the screen without width or height stands for all of it, around that point.
void CMapService::ShowMapRect(const recti& bounds, int32_t level, const TRect& rect, TAnimation animation,
                              IProgressListener* listener) {
    const bool animates = BeginCentring(animation, listener);
    StopFollowingPosition();
    CMapController& controller = GetController();
    // The rectangle to fit lies along the axes of the map, so the view has to face north before
    // the zoom is worked out.
    controller.RotateToNorth(false);
    recti screen = TransformRectToScreen(rect);
    screen.Normalize();
    const EMoveMode mode = ToMoveMode(animation);
    // A given level wins over the fit: the area is then only centred, and may reach beyond the
    // screen.
    if (IsZoomLevel(level)) {
        controller.CentreOnMapPoint(bounds.GetCenter(), screen.GetCenter(), mode,
                                    ZoomLevels::GetAltitude(ToControllerLevel(level)));
    } else if (rect.width == 0 || rect.height == 0) {
        controller.ZoomToRect(bounds, mode, CMapController::kNoAltitudeCap, screen.GetCenter());
    } else {
        controller.ZoomToRectInScreenRect(bounds, screen, mode);
    }
    EndCentring(animates);
}

// --- A route

void CMapService::CenterOnRoute(const IRoute& route, const TRect& rect, TAnimation animation,
                                IProgressListener* listener) {
    CRectangleGeographicArea box;
    route.GetBoundingBox(box);
    const std::optional<recti> bounds = ToMapRect(box);
    if (!IsAttached() || !bounds) return;
    const TRenderStateSwitch active(*this);
    // Ahead of any change to the camera: if memory runs out while the waypoints are fetched, the
    // exception leaves it where it was.
    ChooseMapForRoute(route, GetRadius(*bounds));
    ShowMapRect(*bounds, -1, rect, animation, listener);
}

void CMapService::ChooseMapForRoute(const IRoute& route, int32_t radius) {
    CListImpl<ILandmark, CLandmarkImpl> waypoints;
    ThrowIfOutOfMemory(route.GetWaypoints(waypoints));
    if (const std::optional<uint32_t> map =
            CMapChoice::ChooseMapForWaypoints(*m_scene.GetMaps().GetList(), waypoints)) {
        SetCurrentMap(*map);
        return;
    }
    Z48_LOG(Error, "CMapService::CenterOnRoute - unable to determine a map for waypoints list");
    // An empty list has no first waypoint, and the current map then stays.
    if (const ILandmark* first = waypoints.Get(0)) {
        SetMapId(GeoCoordinatesToVec2i(first->GetQualifiedCoordinates().GetCoordinates()), radius);
    }
}

void CMapService::ShowRouteInstruction(const IRouteInstruction* instruction, int32_t level, const TScreenPoint& point,
                                       TAnimation animation, IProgressListener* listener) {
    if (!IsAttached()) return;
    const TRenderStateSwitch active(*this);
    if (!instruction) return;
    const auto& turn = CRouteInstructionImpl::From(*instruction);
    const CRouteDescription::TRequest request{.routeId = turn.GetRoute().id,
                                              .segment = turn.GetIndex(),
                                              .level = IsZoomLevel(level) ? ToControllerLevel(level) : -1,
                                              .pixel = TransformPoint(point),
                                              .mode = ToMoveMode(animation)};
    CRouteDescription& description = m_scene.GetNavigationSys()->GetRouteDescription();
    // Asked before map and view are touched, so a refused request changes neither. BeginCentring
    // has not run by then, so the listener is told directly, and only if an animation was wanted.
    if (const EApiResult code = description.Check(request)) {
        if (listener && animation != TAnimation::None) listener->NotifyComplete(code, nullptr);
        return;
    }
    SetMapId(GeoCoordinatesToVec2i(turn.GetTurnCoordinates()));
    const bool animates = BeginCentring(animation, listener);
    StopFollowingPosition();
    description.ShowRouteDescOnMap(request);
    EndCentring(animates);
}

void CMapService::StartRouteAnimation(const IRoute& route, int32_t durationMs, IProgressListener* listener) {
    if (!IsAttached()) return;
    const TRenderStateSwitch active(*this);
    m_routes.StartAnimation(route, durationMs, listener);
}

void CMapService::StopRouteAnimation() {
    if (!IsAttached()) return;
    const TRenderStateSwitch active(*this);
    m_scene.GetRoutes().StopRouteAnimation();
}
