/*
 * Tells a host's listener what lies ahead of the vehicle. A repeating timer, which runs while
 * there is a listener, and changed settings lead to one pass: it takes the vehicle's place and
 * heading, sets the search area, lets three searches fill the alarm list, and reports crossed
 * borders before the list. Guidance events and speed come in through calls of their own, outside
 * this pass. Whatever calls the listener does so under a hold, since the listener may release the
 * service from inside that call.
 */
#include "Engine/JSR293/Alarms/AlarmService.h"

#include <algorithm>
#include <cmath>

#include "Engine/ApiImpl/Values/OutOfMemory.h"
#include "Engine/JSR293/Alarms/AlarmServices.h"
#include "Engine/Managers/Scene/LookAheadArea.h"
#include "Engine/Managers/Scene/SceneExtensions.h"
#include "Engine/Managers/Scene/SceneMgr.h"
#include "Engine/Managers/Scene/SceneRoutes.h"
#include "Engine/MapRes/MapPOIAlarm.h"
#include "Engine/MapRes/Route/RouteDrawingData.h"
#include "Platform/Geometry/Intersection2D.h"
#include "Platform/Geometry/LocalProjection.h"
#include "Platform/Geometry/MapUnits.h"
#include "Platform/Geometry/Polygon2D.h"
#include "SearchSys/inc/Common/Preferences.h"

using namespace z48Api;
using namespace z48PGeometry2D;

namespace {

// Metres. Nothing farther away is of any use to a driver, and map units have an end.
constexpr double kFarthest = 10000000;

// All edges of the world belong to it.
bool IsOnEarth(const vec2i& place) {
    return kWorldBox.Contains(recti(place, place));
}

}  // namespace

// Keeps the service alive while a listener is being called. Holds can nest; the last one to end
// deletes a service that was released in the meantime, so nothing may touch the service's members
// after that.
class CAlarmService::THold {
public:
    explicit THold(CAlarmService& service) : m_service(service) { ++m_service.m_holds; }
    ~THold() {
        if (--m_service.m_holds == 0 && m_service.m_isReleased) delete &m_service;
    }
    THold(const THold&) = delete;
    THold& operator=(const THold&) = delete;

private:
    CAlarmService& m_service;
};

CAlarmService::CAlarmService(CAlarmServices& owner, CSceneMgr& scene, ILandmarkStoreManager& stores)
    : m_owner(owner),
      m_scene(scene),
      m_stores(stores),
      m_filter(&stores),
      m_pois(scene.GetExtensions().CreatePoiAlarm()) {
    m_timer.AddObserver(this);
}

CAlarmService::~CAlarmService() {
    m_owner.Forget(*this);
}

void CAlarmService::Release() {
    // Has to come before the flag is set: SetListener does nothing on a released service, and the
    // timer would go on.
    SetListener(nullptr);
    m_isReleased = true;
    m_owner.Forget(*this);
    if (m_holds == 0) delete this;
}

// --- What the host wants

void CAlarmService::SetListener(IAlarmListener* listener) {
    constexpr uint32_t kPeriodMs = 800;
    if (m_isReleased) return;
    m_listener = listener;
    if (listener) {
        m_timer.StartRepeating(kPeriodMs);
    } else {
        m_timer.Stop();
    }
}

EApiResult CAlarmService::SetLookAheadDistance(double metres) {
    // Refuses a value that is not a number, too. An infinite one passes and is capped when the
    // search area is built.
    if (!(metres >= 0)) return KBadArgument;
    m_lookAhead = metres;
    // Looks around at once instead of waiting for the next tick.
    TimerEvent();
    return KNoError;
}

void CAlarmService::SetRouteMode(bool on) {
    m_isRouteMode = on;
    TimerEvent();
}

// --- Looking around

void CAlarmService::TimerEvent() {
    // A listener that changes what it wants hears of it at the next tick, not while it is being told something else.
    if (m_holds > 0) return;
    const THold hold(*this);
    z48ApiImpl::CatchOutOfMemory([this] {
        LookAround();
        return KNoError;
    });
}

void CAlarmService::LookAround() {
    const IAlarmVehicle* const vehicle = m_scene.GetExtensions().GetVehicle();
    if (!vehicle || !UpdateVehicle(*vehicle) || !m_listener) return;
    UpdateSearchArea();

    // Remembered so that the listener also hears when the last alarm has gone. While the list
    // stays empty, it is not called.
    const bool hadAlarms = m_alarms.GetCount() > 0;
    m_alarms.Clear();
    m_scene.GetExtensions().GetManager().SearchAlarms(*this);
    m_pois->SearchAlarm(*this);
    SearchLandmarks();

    TellOfBorders(*vehicle);
    // Asked again, because the listener may have removed itself when it was told of a border.
    if (m_listener && (hadAlarms || m_alarms.GetCount() > 0)) m_listener->LandmarkAlarmsUpdated(m_alarms);
}

// False when it is not known where the vehicle is.
bool CAlarmService::UpdateVehicle(const IAlarmVehicle& vehicle) {
    const std::optional<vec2i> place = vehicle.GetPlace();
    if (!place || !IsOnEarth(*place)) return false;
    m_place = *place;
    m_distanceFactors = GetDistanceFactors(m_place.y);
    const double heading = vehicle.GetHeading();
    // A heading that is not finite leaves the last good one in force.
    if (heading != m_heading && std::isfinite(heading)) {
        m_heading = heading;
        m_headingSine = static_cast<float>(std::sin(heading));
        m_headingCosine = static_cast<float>(std::cos(heading));
    }
    return true;
}

void CAlarmService::UpdateSearchArea() {
    // Without a route that is ready, route mode falls back to the area ahead of the vehicle.
    if (CRouteDrawingData* const route = m_isRouteMode ? m_scene.GetRoutes().GetReadyRouteDrawing() : nullptr) {
        m_box = route->GetPieces().GetCorridor(m_outline);
        return;
    }
    const TLookAheadArea area = BuildLookAheadArea(m_place, z48Saturate<int32_t>(std::min(m_lookAhead, kFarthest)),
                                                   m_headingCosine, m_headingSine);
    m_outline.assign(area.points.begin(), area.points.end());
    m_box = area.envelope;
}

void CAlarmService::SearchLandmarks() {
    for (const ILandmark& landmark : m_landmarks) {
        const ICoordinates& coordinates = landmark.GetQualifiedCoordinates().GetCoordinates();
        const vec2i place = z48ApiImpl::GeoCoordinatesToVec2i(coordinates);
        if (!coordinates.IsValid() || !IsInSearchArea(place)) continue;
        // A place that the host has made itself is as good as one of a store.
        const int32_t storeClass = landmark.GetStoreId() < 0 ? ILandmarkStoreManager::EFile
                                                             : m_stores.GetLandmarkStoreType(landmark.GetStoreId());
        z48ApiImpl::CLandmarkImpl* const alarm = AddAlarm(GetDistanceTo(place), static_cast<EKind>(storeClass));
        // Null when the list is full of alarms that matter at least as much.
        if (alarm) alarm->Assign(landmark);
    }
}

void CAlarmService::TellOfBorders(const IAlarmVehicle& vehicle) {
    if (m_areas.IsEmpty()) return;
    // Map places hold longitude in x and latitude in y, while the coordinates take latitude first.
    const vec2d degrees = vec2d(m_place) / kMapUnitsPerDegree;
    const CCrossedAreas crossed(m_areas.MoveTo(z48ApiImpl::CCoordinatesImpl(degrees.y, degrees.x)));
    if (crossed.GetCount() > 0) m_listener->BoundaryCrossed(crossed, vehicle.GetPosition());
}

// --- The search area

bool CAlarmService::IsInSearchArea(const vec2i& place) const {
    return IsPointInPolygon<int32_t>(m_outline, place);
}

bool CAlarmService::MeetsSearchArea(const z48PEnvelopei& box) const {
    if (!m_box.Intersects(box) || m_outline.empty()) return false;
    // A corner of one in the other, or a straight road that leads across.
    if (IsInSearchArea(box.GetMin())) return true;
    // Starting from the last corner includes the edge that closes the outline.
    vec2i last = m_outline.back();
    return std::ranges::any_of(m_outline, [&](const vec2i& corner) {
        const vec2i from = std::exchange(last, corner);
        return box.Contains(corner) || SegmentCrossesRectEdge(box, from, corner);
    });
}

// What lies abreast is not ahead.
bool CAlarmService::IsPointAhead(const vec2i& place) const {
    constexpr float kScale = 1024;
    const auto sine = static_cast<int64_t>(m_headingSine * kScale),
               cosine = static_cast<int64_t>(m_headingCosine * kScale);
    const z48PVec2<int64_t> way = z48PVec2<int64_t>(place) - z48PVec2<int64_t>(m_place);
    // The sum is the way along the heading in 1/1024 map units, so a place counts from half a unit
    // ahead. Heading north, one unit north gives 1024 and passes, while a place due east gives 0
    // and does not. The products need 64 bits.
    return sine * way.x + cosine * way.y >= static_cast<int64_t>(kScale) / 2;
}

int32_t CAlarmService::GetDistanceTo(const vec2i& place) const {
    return GetDistanceWithFactors(m_place, place, m_distanceFactors);
}

// --- For guidance

void CAlarmService::Notify(TEvent event) {
    const THold hold(*this);
    if (m_listener) (m_listener->*event)();
}

void CAlarmService::NotifyMonitoringState(bool isOn) {
    const THold hold(*this);
    // Without a listener the new state is not recorded either, as the exchange is not reached. The
    // same state twice is told once.
    if (m_listener && std::exchange(m_isMonitoring, isOn) != isOn) m_listener->MonitoringStateChanged(isOn);
}

// Whoever keeps to a limit drives a little faster at every other fix, as the receiver has it. So the warning ends only a
// little below that limit. For the next one it begins anew.
void CAlarmService::CheckSpeed(double speed, std::optional<int32_t> limit) {
    constexpr double kMargin = 3;  // km/h
    if (!m_listener) return;
    const THold hold(*this);
    const bool hasOwnMaximum = m_maxSpeed >= 0;
    // The host's own maximum goes before the limit of the road; a negative one means none. With
    // neither, nothing is too fast.
    const double most = hasOwnMaximum ? m_maxSpeed * kKmhPerMs : limit ? *limit : HUGE_VAL;
    const bool wasNormal = !m_exceeded && !m_isSlow;
    // At a limit of 50 the warning begins above 50 and goes on while the speed is above 47. If the
    // limit then becomes 60, the margin falls away and the speed has to pass 60.
    const bool isFast = speed > most - (m_exceeded == most ? kMargin : 0);
    m_exceeded = isFast ? std::optional(most) : std::nullopt;
    m_isSlow = m_minSpeed >= 0 && speed < m_minSpeed * kKmhPerMs;
    // Without an own maximum, being fast implies that there is a limit to read. The listener gets
    // metres per second, and hears this at every check while it lasts.
    if (isFast) m_listener->HighSpeed(hasOwnMaximum ? m_maxSpeed : *limit / kKmhPerMs);
    // HighSpeed may have removed the listener.
    if (m_isSlow && m_listener) m_listener->LowSpeed(m_minSpeed);
    // Told once, on the way back to normal. Neither call above was made in that case, so the
    // listener is still there.
    if (!isFast && !m_isSlow && !wasNormal) m_listener->NormalSpeed();
}
