/*
 * Turns the alarm preferences into filters on four landmark services, one for each EKind, and
 * passes what they report on to Java. ApplyAlarmPreferences sets look-ahead, route mode and
 * filters; after that the engine drives everything through the listeners. Each landmark listener
 * keeps its own latest list, and DoCallbackNavigationLandmark joins the four lists, so Java gets
 * the whole picture whichever kind has changed. A fifth service with its own listener handles
 * speed. A change made through GetPreferences reaches the services only when ApplyAlarmPreferences
 * runs, but speedAlarm is read at each speed report.
 */
#include "native/Routing/NavigationAlarms.h"

#include <algorithm>

#include "Engine/Api/CategoryFilter.h"
#include "Engine/Api/Landmark.h"
#include "Engine/Api/List.h"
#include "Engine/Api/QualifiedCoordinates.h"
#include "Platform/Api/Coordinates.h"
#include "Platform/Core/Numbers.h"
#include "native/ApiValues.h"
#include "native/JNIEngine.h"
#include "native/Landmarks/LandmarkManager.h"
#include "native/Landmarks/OpenStore.h"
#include "native/LogTick.h"

using namespace z48Api;
using Velmor::CLogTick;

namespace {

// Counts down so that a removal cannot shift the entries still to be visited. With three stores
// the body sees 2, 1 and 0; counting up would skip the entry that moves into a freed place. Ids of
// zero or less are left alone.
void RemoveAllSelected(ICategoryFilter& filter) {
    for (int32_t i = filter.GetStoreCount(); i-- > 0;) {
        if (const int32_t storeId = filter.GetStoreId(i); storeId > 0) filter.RemoveStore(storeId);
    }
}

}  // namespace

// The listeners are declared before the services, so they exist by the time SetListener gets their
// addresses. Those addresses point into this object, which is one reason why it must not be copied
// or moved.
NavigationAlarms::NavigationAlarms(JNIEngine& engine) : m_engine(engine), m_service(ProduceValue<IAlarmService>()) {
    for (auto& service : m_landmarkServices) service = ProduceValue<IAlarmService>();
    m_service->SetListener(&m_listener);
    for (size_t i = 0; i < KindCount; ++i) m_landmarkServices[i]->SetListener(&m_landmarkListeners[i]);
}

// The listeners are members and die with this object, so each service is made to let go of its
// pointer first.
NavigationAlarms::~NavigationAlarms() {
    m_service->SetListener(nullptr);
    for (auto& service : m_landmarkServices) service->SetListener(nullptr);
}

ILandmarkStoreManager& NavigationAlarms::GetStores() const {
    return *m_engine.GetServicesManager().GetLandmarkStoreManager();
}

// --- What is watched

void NavigationAlarms::ApplyAlarmPreferences() {
    const CLogTick log("RoutingMangaer::ApplyAlarmPreferences", CLogTick::Timed);
    // The service behind the speed listener looks no distance ahead and gets no stores in this
    // class; places are left to the other four.
    m_service->SetRouteMode(false);
    m_service->SetLookAheadDistance(0);
    // Must stay in the order of EKind, because the loop uses the same index for the flag, the
    // service and the listener: 0 is cameras, 3 is toll stations.
    const bool onRoute[KindCount] = {m_preferences.monitorSafetyCameraOnRoute, m_preferences.monitorTrafficOnRoute,
                                     m_preferences.monitorRestAreaOnRoute, m_preferences.monitorTollStationOnRoute};
    for (size_t i = 0; i < KindCount; ++i) {
        m_landmarkServices[i]->SetRouteMode(onRoute[i]);
        // The listener keeps a copy of the flag because DoCallbackNavigationLandmark needs it to
        // tell which alarms depend on a route.
        m_landmarkListeners[i].isOnRoute = onRoute[i];
    }
    log.LogD("SpeedAlarm = %d", m_preferences.speedAlarm);

    // Route mode is set by now, and the Watch methods only read it back for the log.
    WatchCameras(*m_landmarkServices[SafetyCamera]);
    WatchTraffic(*m_landmarkServices[Traffic]);
    WatchPois(RestArea, m_preferences.restAreaDistance, m_preferences.monitorRestArea);
    WatchPois(TollStation, m_preferences.tollStationDistance, m_preferences.monitorTollStation);

    DumpAlarmLandmarksStoreId();
    for (int32_t i = 0; i < KindCount; ++i) {
        log.LogD("Dump LandmarkType %d", i);
        DumpAlarmLandmarks(*m_landmarkServices[static_cast<size_t>(i)]);
    }
}

// Also reached through OnNewCameras when the set of camera stores changes, so it builds the
// selection anew instead of adding to the old one. Without a camera store it returns before it
// touches the service.
void NavigationAlarms::WatchCameras(IAlarmService& service) const {
    const CLogTick log("RoutingMangaer::ApplyAlarmPreferences");
    const std::vector<int32_t>& stores = m_engine.GetLandmarkManager().GetSafetyCameraStoreIds();
    const bool isWatched = m_preferences.monitorSafetyCamera;
    if (stores.empty()) return log.LogD("MonitorSafetyCamera = 0 (preferences: %d) no valld storeid)", isWatched);

    ICategoryFilter& filter = service.GetCategoryFilter();
    service.SetLookAheadDistance(m_preferences.safetyCameraDistance);
    // Does two jobs: it drops stores that are no longer in the list, and it is the only step that
    // stops the watching when the preference is off, since the loop below then adds nothing.
    RemoveAllSelected(filter);
    for (const int32_t id : stores) {
        const EApiResult result = isWatched ? filter.AddStore(id) : KNoError;
        // One store that fails does not keep the others from being added; it is logged here and
        // shows again in the summary.
        if (result)
            log.LogW("z48Api::ILandmarkStoresSelection::AddAllStoreCategories id = %d, nResult = %d", id, result);
    }
    // The count the filter should have now. If three stores are wanted and one could not be added,
    // the filter holds 2, not 3, and the summary logs -1. When cameras are not watched, 0 is
    // wanted.
    const int32_t wanted = isWatched ? static_cast<int32_t>(stores.size()) : 0;
    log.LogD("MonitorSafetyCamera = %d, distance = %.0f (preferences: %d, %.0f) nResult %d", filter.GetStoreCount() > 0,
             service.GetLookAheadDistance(), isWatched, m_preferences.safetyCameraDistance,
             filter.GetStoreCount() == wanted ? 0 : -1);
    log.LogD("MonitorSafetyCamera on route = %d", service.GetRouteMode());
}

// There is a single traffic store, so adding or removing that one id is enough and the filter need
// not be emptied first as for cameras.
void NavigationAlarms::WatchTraffic(IAlarmService& service) const {
    const CLogTick log("RoutingMangaer::ApplyAlarmPreferences");
    const int32_t store = m_engine.GetLandmarkManager().GetTrafficStoreId();
    const bool isWatched = m_preferences.monitorTraffic;
    if (store < 0) return log.LogD("MonitorTraffic = 0 (preferences: %d) storeid=%d", isWatched, store);

    ICategoryFilter& filter = service.GetCategoryFilter();
    service.SetLookAheadDistance(m_preferences.trafficDistance);
    const EApiResult result = isWatched ? filter.AddStore(store) : filter.RemoveStore(store);
    log.LogD("MonitorTraffic = %d, distance = %.0f (preferences: %d, %.0f) nResult %d", filter.HasStore(store),
             service.GetLookAheadDistance(), isWatched, m_preferences.trafficDistance, result);
    log.LogD("MonitorTraffic on route = %d", service.GetRouteMode());
}

// Rest areas and toll stations lie in the same store and differ only by category, so the filter
// gets a pair of store and category instead of a whole store. Each kind has its own service, so
// switching one off leaves the other watched. Any kind but RestArea is treated as TollStation.
void NavigationAlarms::WatchPois(EKind kind, double distance, bool isWatched) const {
    const CLogTick log("RoutingMangaer::ApplyAlarmPreferences");
    const char* const name = kind == RestArea ? "MonitorPOIRestArea" : "MonitorPOITollStation";
    const int32_t category = kind == RestArea ? MapPoi::kRestArea : MapPoi::kTollStation;
    const int32_t store = m_engine.GetLandmarkManager().GetMapPoiStoreId();
    if (store < 0) return log.LogD("%s = 0 (preferences: %d) storeid=%d", name, isWatched, store);

    IAlarmService& service = *m_landmarkServices[kind];
    ICategoryFilter& filter = service.GetCategoryFilter();
    service.SetLookAheadDistance(distance);
    // The log line after this reads the filter back through Contains, so it shows what is really
    // selected next to what the preferences ask for.
    const EApiResult result = isWatched ? filter.Add(store, category) : filter.Remove(store, category);
    log.LogD("%s = %d, distance = %.0f (preferences: %d, %.0f) nResult %d", name, filter.Contains(store, category),
             service.GetLookAheadDistance(), isWatched, distance, result);
    log.LogD("%s on route = %d", name, service.GetRouteMode());
}

void NavigationAlarms::DumpAlarmLandmarksStoreId() const {
    const CLogTick log("RoutingManager::DumpAlarmLandmarksStoreId");
    const LandmarkManager& landmarks = m_engine.GetLandmarkManager();
    const std::vector<int32_t>& cameras = landmarks.GetSafetyCameraStoreIds();
    std::string line = CLogTick::ToBString("StoreId SafetyCamera = count=%d", static_cast<int>(cameras.size()));
    for (const int32_t id : cameras) line += CLogTick::ToBString(" %d", id);
    log.LogD("%s", line.c_str());
    log.LogD("StoreId Traffic      = %d", landmarks.GetTrafficStoreId());
    log.LogD("StoreId MapPOI       = %d", landmarks.GetMapPoiStoreId());
    log.LogD("  CatId RestArea     = %d", MapPoi::kRestArea);
    log.LogD("  CatId TollStation  = %d", MapPoi::kTollStation);
}

// Reads the selection back from the service, not from the preferences, so the log shows what the
// engine will really watch. It changes nothing.
void NavigationAlarms::DumpAlarmLandmarks(IAlarmService& service) const {
    const CLogTick log("RoutingManager::DumpAlarmLandmarks");
    const ICategoryFilter& filter = service.GetCategoryFilter();
    for (int32_t i = 0; i < filter.GetStoreCount(); ++i) {
        const int32_t id = filter.GetStoreId(i);
        const TOpenStore store = OpenStore(GetStores(), id);
        if (id < 0) {
            log.LogD("ILandmarkStoresSelect GetStoreId %d < 0", id);
        } else if (!store) {
            log.LogD("ILandmarkStoreManager GetLandmarkStore nStoreId=%d return null", id);
        } else {
            std::string line =
                CLogTick::ToBString("%d - %d, %d, %s, Categoryes count=%d -", i, id, store->GetStoreClass(),
                                    ToUtf8(store->GetName()).c_str(), filter.GetCategoryCount(id));
            for (int32_t k = 0; k < filter.GetCategoryCount(id); ++k) {
                line += CLogTick::ToBString(" %d", filter.GetCategoryId(id, k));
            }
            log.LogD("%s", line.c_str());
        }
    }
}

// --- The speed

void NavigationAlarms::CAlarmListener::BoundaryCrossed(const IList<IGeographicArea>&, const IPosition&) {
    // This handler and the four after it only log. Places arrive through the landmark listeners,
    // which sit on services of their own.
    const CLogTick log("RoutingManager::CAlarmListener::BoundaryCrossed", CLogTick::Timed);
}
void NavigationAlarms::CAlarmListener::MonitoringStateChanged(bool) {
    const CLogTick log("RoutingManager::CAlarmListener::MonitoringStateChanged", CLogTick::Timed);
}
void NavigationAlarms::CAlarmListener::TunnelEntered() {
    const CLogTick log("RoutingManager::CAlarmListener::TunnelEntered", CLogTick::Timed);
}
void NavigationAlarms::CAlarmListener::TunnelLeft() {
    const CLogTick log("RoutingManager::CAlarmListener::TunnelLeft", CLogTick::Timed);
}
void NavigationAlarms::CAlarmListener::LandmarkAlarmsUpdated(const ILandmarkAlarms&) {
    const CLogTick log("RoutingManager::CAlarmListener::LandmarkAlarmsUpdated", CLogTick::Timed);
}

void NavigationAlarms::CAlarmListener::LowSpeed(double speed) {
    Report(TooSlow, "LowSpeed", speed);
}
void NavigationAlarms::CAlarmListener::HighSpeed(double speed) {
    Report(TooFast, "HighSpeed", speed);
}
// Has no bound to pass on, so Java gets 0 as the speed. The old state is compared before it is
// overwritten, or the change would never be logged.
void NavigationAlarms::CAlarmListener::NormalSpeed() {
    if (m_speed != Normal) CLogTick("RoutingManager::CAlarmListener::NormalSpeed", CLogTick::Timed);
    m_speed = Normal;
    m_owner.DoCallbackNavigationSpeedAlarm(Normal, 0);
}

// Only changes are logged, but Java hears of each report.
void NavigationAlarms::CAlarmListener::Report(ESpeed state, const char* name, double bound) {
    // Must come before m_speed is set below, since it compares the new state with the last one.
    if (m_speed != state) {
        const std::string scope =
            CLogTick::ToBString("RoutingManager::CAlarmListener::%s %d", name, ConvertSpeed(bound));
        const CLogTick log(scope.c_str(), CLogTick::Timed);
    }
    m_speed = state;
    m_owner.DoCallbackNavigationSpeedAlarm(state, bound);
}

// From metres per second to kilometres per hour, for the log only: 25 becomes 25 * 3600 / 1000 =
// 90. Java gets the bound unconverted.
int32_t NavigationAlarms::CAlarmListener::ConvertSpeed(double speed) {
    return z48Saturate<int32_t>(speed * 60 * 60 / 1000);
}

// The preference is checked here, at the last step, so switching it takes effect with the next
// report. The listener has stored its new state by then, even if Java is not told.
void NavigationAlarms::DoCallbackNavigationSpeedAlarm(int32_t kind, double speed) const {
    if (m_preferences.speedAlarm) return m_engine.updateNavigationSpeedAlarm(kind, speed);
    CLogTick("RoutingManager::DoCallbackNavigationSpeedAlarm").LogD("IsSpeedAlarm() == false, Skip callback");
}

// --- Places

void NavigationAlarms::CLandmarkAlarmListener::LandmarkAlarmsUpdated(const ILandmarkAlarms& reported) {
    const std::string name =
        CLogTick::ToBString("RoutingManager::CLandmarkAlarmListener::LandmarkAlarmsUpdated(%d)", m_kind);
    const CLogTick log(name.c_str(), CLogTick::Timed);
    // Each report replaces the whole list. Describe also relies on this: it knows the first alarm
    // of a report by the list still being empty.
    alarms.clear();
    const auto landmark = ProduceValue<ILandmark>();
    for (uint32_t i = 0; i < reported.GetCount(); ++i) {
        // An entry that can't be read voids the whole report. The list is left empty and Java is
        // not called now; the next callback, from whichever kind, goes out without alarms of this
        // one.
        if (reported.GetLandmark(*landmark, i) != KNoError) {
            log.LogE("rILandmarkList.GetLandmark failed");
            alarms.clear();
            return;
        }
        // Describe runs before the new entry is added, so the list is empty only while the first
        // alarm is described.
        alarms.push_back(Describe(*landmark, reported.GetDistance(i)));
    }
    m_owner.DoCallbackNavigationLandmark();
}

// Gathers all that Java needs into one value, so that nothing has to be looked up when the lists
// are joined later. The delay belongs to the first traffic alarm alone: with a known delay of 300
// and two traffic alarms, the first gets 300 and the second -1. Other kinds get -1, as does the
// first when no delay is known.
CAlarmData NavigationAlarms::CLandmarkAlarmListener::Describe(const ILandmark& landmark, double distance) const {
    const ICoordinates& place = landmark.GetQualifiedCoordinates().GetCoordinates();
    return {.storeId = landmark.GetStoreId(),
            .landmarkId = landmark.GetId(),
            .type = m_kind,
            .category = m_owner.GetLandmarkCategory(landmark),
            .name = TString(landmark.GetName()),
            .distance = distance,
            .latitude = place.GetLatitude(),
            .longitude = place.GetLongitude(),
            // The nearest comes first.
            .trafficDelay = m_kind == Traffic && alarms.empty() ? m_owner.m_trafficDelay.value_or(-1) : -1};
}

// Gives the id of the first category that the landmark's store lists for it. A store that can't be
// opened, a failed query and a landmark without categories all give -1, each with its own warning.
int32_t NavigationAlarms::GetLandmarkCategory(const ILandmark& landmark) const {
    const CLogTick log("RoutingManager::GetLandmarkCategory");
    const int32_t storeId = landmark.GetStoreId(), id = landmark.GetId();
    const TOpenStore store = OpenStore(GetStores(), storeId);
    if (!store) {
        log.LogW("GetLandmarkStore nStoreId = %d failed", storeId);
        return -1;
    }
    const auto categories = ProduceValue<IList<ILandmarkCategory>>();
    if (const EApiResult result = store->GetCategories(*categories, id)) {
        log.LogW("pLandmarkStore->GetCategories nId = %d result = %d", id, result);
        return -1;
    }
    const ILandmarkCategory* const first = categories->Get(0);
    if (!first) log.LogW("spCategories->GetCount() <= 0");
    return first ? first->GetId() : -1;
}

// The store alone settles traffic and cameras. Only the shared store of rest areas and toll
// stations needs the category, so the store is opened just for that case. A place there with
// another category, or with none, gives KindCount.
int32_t NavigationAlarms::GetLandmarkType(const ILandmark& landmark) const {
    const LandmarkManager& landmarks = m_engine.GetLandmarkManager();
    const int32_t storeId = landmark.GetStoreId();
    if (storeId == landmarks.GetTrafficStoreId()) return Traffic;
    if (storeId == landmarks.GetMapPoiStoreId()) {
        const int32_t category = GetLandmarkCategory(landmark);
        if (category == MapPoi::kRestArea) return RestArea;
        return category == MapPoi::kTollStation ? TollStation : KindCount;
    }
    return std::ranges::count(landmarks.GetSafetyCameraStoreIds(), storeId) > 0 ? SafetyCamera : KindCount;
}

// With all lists empty the callback takes its zero branch, so Java drops the alarms of the old
// route at once instead of waiting for the next report.
void NavigationAlarms::ForgetLandmarks() {
    for (CLandmarkAlarmListener& listener : m_landmarkListeners) listener.alarms.clear();
    DoCallbackNavigationLandmark();
}

void NavigationAlarms::DoCallbackNavigationLandmark() const {
    const CLogTick log("RoutingManager::DoCallbackNavigationLandmark", CLogTick::Timed);
    if (m_isRouteMissing) log.LogD("bNavigationProgressListenerIsRunning = true");
    // A copy, so the call into Java works on its own data even if it leads back here and the
    // listeners' lists change. The alarms stand in the order of EKind, not of distance: a camera
    // at 180 m comes before traffic at 90 m.
    std::vector<CAlarmData> all;
    for (const CLandmarkAlarmListener& listener : m_landmarkListeners) {
        // The alarms are left out, not deleted. Once the flag is cleared, the next callback sends
        // them again if they have not been replaced.
        if (m_isRouteMissing && listener.isOnRoute) continue;
        all.insert(all.end(), listener.alarms.begin(), listener.alarms.end());
    }
    log.LogD("DoCallbackNavigationLandmark count=%d", static_cast<int>(all.size()));
    for (const CAlarmData& alarm : all) {
        log.LogD(
            "StoreID=(%d), LandmarkID=(%d), Type=(%d), Category=(%d), TrafficDelay=(%d), Distance=(%.0f(%f,%f)), "
            "Name=(%s)",
            alarm.storeId, alarm.landmarkId, alarm.type, alarm.category, alarm.trafficDelay, alarm.distance,
            alarm.latitude, alarm.longitude, ToUtf8(alarm.name).c_str());
    }
    // An empty list has a Java call of its own, which tells Java that nothing lies ahead any more.
    all.empty() ? m_engine.updateNavigationLandmarkZero() : m_engine.updateNavigationLandmark(all);
}
