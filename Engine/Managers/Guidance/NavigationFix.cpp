// What happens at each fix of the vehicle's position?
#include "Engine/Camera/MapController.h"
#include "Engine/Managers/Engine.h"
#include "Engine/Managers/Guidance/NavigationSys.h"
#include "Engine/Managers/Labels/LabelMgr.h"
#include "Engine/Managers/Position/VehicleOnMap.h"
#include "Engine/Managers/Scene/SceneMaps.h"
#include "Engine/Managers/Scene/SceneMgr.h"
#include "Engine/Managers/Scene/SceneRoutes.h"
#include "Engine/MapRes/Route/RouteDrawingData.h"
#include "Engine/MapRes/Route/RoutePicture.h"
#include "Engine/Navigation/Instruction/WayAhead.h"
#include "Engine/Navigation/WaypointLandmarks.h"
#include "Platform/Core/Log.h"
#include "Platform/Geometry/MapUnits.h"
#include "Platform/Time/Clock.h"
#include "SearchSys/src/Navigation/NavInfo.h"
#include "SearchSys/src/Routing/PRRouting.h"

using Z48::TAdvancedLocation;

namespace {

bool IsOnEarth(const TAdvancedLocation& fix) {
    return std::abs(fix.latitude) <= 90 && std::abs(fix.longitude) <= 180;
}

vec2i ToMapUnits(const TAdvancedLocation& fix) {
    return vec2i(vec2d(fix.longitude, fix.latitude) * kMapUnitsPerDegree);
}

bool IsSimulated(const TAdvancedLocation& fix) {
    return fix.kind == TAdvancedLocation::EKind::Emulator;
}

// Neither a network nor a simulated drive tells how fast the vehicle is on which road.
bool IsOnRoad(const TAdvancedLocation& fix, const IGpsAndNav& core) {
    return fix.kind == TAdvancedLocation::EKind::Satellite && !core.IsNoRoad();
}

}  // namespace

const TAdvancedLocation* CNavigationSys::GetSimulatedLocation() const {
    return m_keeper ? m_keeper->GetSimulatedLocation() : nullptr;
}

void CNavigationSys::GpsDataUpdated(const TAdvancedLocation& newFix, bool isViewUpToDate) {
    TAdvancedLocation fix = newFix;
    CheckMap(fix);
    bool isChanged = isViewUpToDate, hasNews = false;
    LetCoreWork([&](IGpsAndNav& core) { hasNews = core.OnGpsPosition(fix, isChanged); });
    if (CRouteDrawingData* const route = GetCurrentRouteDrawing()) route->UpdatePieces();
    if (!hasNews) return;
    UpdatePosition(fix);
    ShowProgress(fix);
    UpdateInstruction(fix);
    TellListeners(fix);
    UpdateMonitoring(fix);
}

// The core knows the roads of one map. A route that is followed keeps its own.
void CNavigationSys::CheckMap(const TAdvancedLocation& fix) {
    constexpr int32_t kFarEnough = 1000, kFarthest = 50000;  // map units
    if (!fix.isValid || !IsOnEarth(fix) || IsFollowingRoute()) return;
    const vec2i place = ToMapUnits(fix);
    if (m_checkedPlace && m_checkedPlace->GetDistance(place) <= kFarEnough) return;
    const CInstalledMapsList& maps = *m_scene.GetMaps().GetList();
    const CInstalledMapsList::TMapEntry* const map = maps.GetEntry(maps.GetMapIndexNearPosition(place, kFarthest));
    if (!map || !map->isPresent) return;
    Z48_LOG_UNLESS(InitGpsAndNav(map->id), "Error initialising gps and nav with map id %d", map->id);
    m_checkedPlace = place;
}

void CNavigationSys::UpdatePosition(TAdvancedLocation& fix) {
    enum EStatus : int32_t { Matched = 0, OffRoad = 2, Estimated = 3, Unknown = 4 };
    const CGpsSys& gps = m_scene.GetEngine().GetGpsSys();
    int32_t status = m_pGpsAndNav->GetNavInfo().hasNoInformation ? 1 : Matched;
    if (!IsOnRoad(fix, *m_pGpsAndNav)) {
        status = OffRoad;
    } else if (m_pGpsAndNav->IsPositionLost() || (m_pGpsAndNav->IsExtrapolating() && fix.isValid)) {
        status = Estimated;
        fix.isValid = IsOnEarth(fix);
    } else if (m_pGpsAndNav->IsPositionUnknown()) {
        status = Unknown;
    }
    m_scene.GetVehicle().GetArrow().SetPositionKind(fix.kind);
    m_position.SetFromLocation(fix, status);
    if (const CBaseWaypoint* const address = m_pGpsAndNav->GetNavInfo().address) {
        WaypointToAddress(m_position.address, *address);
    }
    m_statistics.Update(fix, IsRouteComplete());
    m_instruction.SetPositionStatus(status == OffRoad ? 0 : static_cast<int32_t>(gps.GetSourceStatus()));
    m_instruction.SetPosition(m_position);
}

// On the route's own picture, and by asking for its next tiles.
void CNavigationSys::ShowProgress(const TAdvancedLocation& fix) {
    m_scene.GetLabelMgr()->SetFilterText(m_pGpsAndNav->GetNavInfo().street);
    constexpr int64_t kTrackPeriod = 900 * z48PTime::kPerMillisecond;  // receivers have a fix each second
    const CRouteDrawingData* const drawing = GetCurrentRouteDrawing();
    if (!drawing || drawing->GetRoutePathAdapter().IsComputing()) return;
    if (IsRouteComplete()) drawing->PreloadRouteTiles();
    CRoutePicture* const picture = drawing->GetPicture();
    const int64_t now = z48PClock::Steady();
    if (!picture || !IsOnEarth(fix) || now - m_trackTime < kTrackPeriod) return;
    m_trackTime = now;
    picture->AddTrackPoint(fix.latitude, fix.longitude);
    m_keeper->NotifyRoutePicture();
}

void CNavigationSys::UpdateInstruction(const TAdvancedLocation& fix) {
    const TNavInfo& info = m_pGpsAndNav->GetNavInfo();
    ShowRoad(m_instruction, info);
    if (!IsRouteComplete() || !info.isOfRoute) return;
    ShowWayAhead(m_instruction, info, m_drive.IsOnFoot(), m_scene.GetLayerMgr());

    const CPathSegmentArray& segments = m_drive.GetRoute().engine->GetPathSegments();
    const TInstructionPlace place = FindInstruction(segments, m_pGpsAndNav->GetNextTurnSegment());
    m_instruction.SetLegIndex(place.leg);
    if (place.instruction >= 0 || m_instruction.GetInstructionIndex() < 0) {
        m_instruction.SetInstructionIndex(std::max(place.instruction, 0));
    }
    m_instruction.SetTripDistance(m_statistics.GetTripDistance());
    m_instruction.SetTripTime(m_statistics.GetTripTime());
    m_instruction.SetCompassAngle(GetCompassAngle());
    m_instruction.SetStatus(IsOutsideMap(fix) ? z48Api::KNotAttached : z48Api::KNoError);
}

// Borders are told so coarsely that it is enough to ask again every hundred metres.
bool CNavigationSys::IsOutsideMap(const TAdvancedLocation& fix) {
    constexpr int32_t kFarEnough = 90;  // map units
    const uint32_t mapId = m_map.GetId();
    if (!IsOnEarth(fix) || mapId == 0) return false;
    const vec2i place = ToMapUnits(fix);
    if (!m_coverage || m_coverage->mapId != mapId || m_coverage->place.GetDistance(place) > kFarEnough) {
        m_coverage = {place, mapId, !m_scene.GetMaps().IsPositionInMap(mapId, place)};
    }
    return m_coverage->isOutside;
}

// Of the way to the start, as a compass in the vehicle would show it.
float CNavigationSys::GetCompassAngle() const {
    const double course = m_pGpsAndNav->GetHeading(true).value_or(0);
    const IViewOwner* const view = m_scene.GetViewOwner();
    const auto heading = static_cast<float>(ToDegrees(view ? view->RotateHeadingForSurface(course) : course));
    const float angle = 180 - heading - static_cast<float>(m_pGpsAndNav->GetNavInfo().bearingToStart);
    return std::remainder(angle, 360.0f) + 180;
}

// They may end guidance, and the route with it.
void CNavigationSys::TellListeners(const TAdvancedLocation& fix) {
    if (m_positionObserver && m_positionObserver->IsPositionListenerActive()) {
        m_positionObserver->UpdatePositionAndState(m_position, m_scene.GetEngine().GetGpsSys().GetSourceStatus(),
                                                   IsSimulated(fix));
    }
    if (m_instruction.IsChanged()) {
        m_instruction.UpdateIconRefs();
        m_instruction.ClearChanged();
        const bool isOfRoute = IsRouteComplete() && m_pGpsAndNav->GetNavInfo().isOfRoute;
        if (m_keeper && isOfRoute) m_keeper->NotifyInstructionUpdated(m_instruction);
    }
    if (!m_keeper || !m_drive.HasRoute()) return;
    m_keeper->OffRoute(m_pGpsAndNav->GetNavInfo().hasNoRoute);
    if (IsSimulated(fix) && m_pGpsAndNav->IsOnRoute()) {
        m_keeper->SetWaypointDistance(m_pGpsAndNav->GetNavInfo().toWaypoint.distance);
    }
}

void CNavigationSys::UpdateMonitoring(const TAdvancedLocation& fix) {
    IAlarmMonitors* const monitors = GetAlarmMonitors();
    if (!monitors) return;
    if (IsOnRoad(fix, *m_pGpsAndNav)) {
        monitors->CheckSpeedAlarms(m_pGpsAndNav->GetSpeed(), m_pGpsAndNav->GetSpeedLimit());
    }
    const bool isMonitoring = m_pGpsAndNav->IsExtrapolating()
                                  ? fix.isValid
                                  : !m_pGpsAndNav->IsPositionLost() && !m_pGpsAndNav->IsPositionUnknown();
    if (isMonitoring && IsOnEarth(fix)) {
        const CSunWatch::EChange change = m_sun.Update(fix);
        if (change == CSunWatch::EChange::Sunrise) monitors->NotifySunrise();
        if (change == CSunWatch::EChange::Sunset) monitors->NotifySunset();
    }
    monitors->NotifyMonitoringState(isMonitoring);
}

// --- The vehicle on the map

std::optional<vec2i> CNavigationSys::GetPlace() const {
    return HasUsableFix(false) ? m_scene.GetVehicle().GetArrow().GetPlace() : std::nullopt;
}

void CNavigationSys::UpdateNavigationView() {
    constexpr float kStanding = 1;
    if (m_pGpsAndNav->IsPositionUnknown()) return ClearVehiclePosition();
    const CNavigationArrow::TFix fix{.position = m_pGpsAndNav->GetCorridorPosition(),
                                     .heading = m_pGpsAndNav->GetHeading(true),
                                     .speed = m_pGpsAndNav->GetSpeed(),
                                     .accuracy = m_pGpsAndNav->GetAccuracy(),
                                     .headingError = m_pGpsAndNav->GetCompassValue()};
    // That one glides on after the vehicle has stopped.
    const float viewDistance = m_pGpsAndNav->GetViewDistance();
    const bool isShown = m_shown && m_shown->position == fix.position && m_shown->heading == fix.heading &&
                         (m_shown->speed < kStanding) == (fix.speed < kStanding) && m_shownDistance == viewDistance;
    if (isShown && !Is3DView()) return;
    m_shown = fix;
    m_shownDistance = viewDistance;
    m_scene.GetVehicle().MoveTo(fix, viewDistance);
    if (IsRouteComplete()) UpdateTurnArrows();
}

// In every view that shows the route.
void CNavigationSys::UpdateTurnArrows() {
    CRouteDrawingData* const drawing = GetCurrentRouteDrawing();
    if (!drawing || !drawing->IsValid()) return;
    const int32_t segment = m_pGpsAndNav->GetNextTurnSegment();
    for (CSceneView* const view : m_scene.GetViews()) {
        if (!CSceneRoutes::IsShownIn(view->owner, m_drive.GetRoute().id)) continue;
        drawing->SelectRoute(CSceneRoutes::GetViewKey(view->owner));
        const auto getState = [&] {
            return std::pair(drawing->GetTurnArrowIndex(ETurnArrow::Next),
                             drawing->GetTurnArrow(ETurnArrow::Next)->HasPoints());
        };
        const auto before = getState();
        if (before.first == segment) continue;
        UpdateTurnArrow(*drawing, ETurnArrow::Next, segment);
        if (getState() != before) view->RequestUpdate(SU_ALL);
    }
}

void CNavigationSys::ClearVehiclePosition() {
    m_shown.reset();
    m_scene.GetVehicle().Remove();
}

void CNavigationSys::ResetFromGps() {
    m_wishes.reset = true;
    TakeUpWishes();
}

void CNavigationSys::ResetVehicle() {
    ResetFromGps();
    ClearVehiclePosition();
}

void CNavigationSys::HoldVehicle() {
    // The pause is no part of the trip.
    m_statistics.Pause();
    m_statistics.Start();
    m_wishes.hold = true;
    TakeUpWishes();
}
