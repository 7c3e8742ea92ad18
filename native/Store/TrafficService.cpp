/*
 * Runs traffic updates in one of three states: idle, automatic or querying. Both kinds of update
 * go through Request, each with a listener of its own, but only the end of a query is passed on to
 * Java. Automatic updates need StartAutomaticUpdate first and then TriggerAutomaticUpdate with
 * each position, which decides whether it is time to ask. A query can begin only when idle, while
 * starting automatic updates puts an end to a running query. The engine's own interval and radius
 * are saved at the beginning and put back at the end.
 */
#include "native/Store/TrafficService.h"

#include <vector>

#include "Engine/Api/Landmark.h"
#include "Engine/Api/List.h"
#include "Engine/Api/QualifiedCoordinates.h"
#include "Platform/Api/Time.h"
#include "Platform/Core/TryStep.h"
#include "native/ApiValues.h"
#include "native/JNIEngine.h"
#include "native/Landmarks/OpenStore.h"
#include "native/LogTick.h"

using namespace z48Api;
using Velmor::CLogTick;

namespace {

constexpr int32_t kUsualRadius = 20000, kLargestRadius = 1000000;  // metres
constexpr int32_t kShortestInterval = 600;                         // seconds
constexpr int64_t kRetryAfter = 60000;                             // milliseconds

}  // namespace

// --- What the engine tells

void CTrafficService::CListener::NotifyStart(bool determinate) {
    CLogTick("CTrafficService").LogD("CTrafficService::%s::NotifyStart bHasProgress = %d", m_name, determinate);
    // NotifyComplete takes an end only after this.
    m_isRunning = true;
    m_start = Velmor::GetTickCount();
}

void CTrafficService::CListener::NotifyComplete(int32_t reason, const IString* message) {
    const CLogTick log("CTrafficService");
    log.LogD("CTrafficService::%s::NotifyComplete nReason = %d", m_name, reason);
    if (message && reason != 0) log.LogD("message = %s", CLogTick::NewBString(message->GetData()).c_str());
    // An end without a start, or a second end, stops here and doesn't reach Java.
    if (!m_isRunning) return log.LogW("running = false");
    log.LogD("cost %d ms", Velmor::GetTickCount() - m_start);
    // Cleared before QueryComplete, which calls Java: a new query from there uses this same
    // listener and sets the flag again.
    m_isRunning = false;
    if (this == &m_service.m_queryListener) m_service.QueryComplete(reason);
}

// --- The service

CTrafficService::CTrafficService(JNIEngine& engine, ITraffic* traffic)
    : m_engine(engine), m_traffic(traffic), m_position(ProduceCoordinates()) {
    if (!traffic) {
        CLogTick("CTrafficService").LogE("Init failed");
        return;
    }
    // Read before any request, as ApplyPreference and StartAutomaticUpdate overwrite both.
    m_savedInterval = traffic->GetPreferences().GetUpdateInterval();
    m_savedRadius = traffic->GetPreferences().GetRadius();
}

CTrafficService::~CTrafficService() {
    if (!m_traffic) return;
    // At most one of these two runs, since stopping leaves the state idle. They come first because
    // the engine may still have a pointer to one of the listeners, which are members of this
    // object.
    if (m_state == EState::Automatic) StopAutomaticUpdate();
    if (m_state == EState::Querying) Cancel();
    m_traffic->GetPreferences().SetUpdateInterval(m_savedInterval);
    // The radius is put back only here; StopAutomaticUpdate restores just the interval.
    m_traffic->GetPreferences().SetRadius(m_savedRadius);
}

void CTrafficService::ApplyPreference(int32_t radius) {
    const CLogTick log("CTrafficService::ApplyPreference");
    log.LogD("CTrafficService::ApplyPreference nRadius=%d", radius);
    // A radius that is too large is not cut to the limit but replaced: 1000000 stays, 1000001
    // becomes 20000.
    if (radius > kLargestRadius) {
        log.LogW("nRadius %d invalid, set to default", radius);
        radius = kUsualRadius;
    }
    m_traffic->GetPreferences().SetRadius(radius);
    log.LogD("ITrafficPreferences GetRadius=%d", m_traffic->GetPreferences().GetRadius());
}

EApiResult CTrafficService::Request(double latitude, double longitude, int32_t radius, CListener& listener) {
    ApplyPreference(radius);
    auto position = ProduceCoordinates(latitude, longitude);
    // Stands if the call below doesn't come back with a result.
    EApiResult result = KOutOfMemory;
    // While this is set, QueryComplete keeps silent. The caller learns the outcome from the
    // result, and Java isn't called from within its own request.
    m_isRequesting = true;
    z48PTryStep([&] { result = m_traffic->UpdateAroundPosition(*position, &listener); });
    m_isRequesting = false;
    // Kept for CallbackQueryResult, which tells Java the place along with the events. A refused
    // request leaves the former place.
    if (result == KNoError) m_position = std::move(position);
    return result;
}

// --- Automatic updates

int32_t CTrafficService::StartAutomaticUpdate(int32_t interval, int32_t radius) {
    // An interval of 599 seconds is refused and changes nothing, 600 is taken.
    if (!m_traffic || interval < kShortestInterval) return -1;
    constexpr int64_t kMetresPerSecond = 3000;
    int64_t wanted = radius == 0 ? interval * kMetresPerSecond : radius;
    if (radius > kLargestRadius) wanted = kUsualRadius;
    // Without a last update, the first position after the start asks at once.
    m_lastUpdate.reset();
    m_interval = interval;
    m_traffic->GetPreferences().SetUpdateInterval(interval);  // that long messages hold at the least
    // Worked out in 64 bits and cut before it is narrowed: 3000000000 would become 2147483647.
    m_radius = static_cast<int32_t>(std::min<int64_t>(wanted, INT32_MAX));
    CLogTick("CTrafficService::StartAutomaticUpdate").LogD("interval = %d, radius = %d", interval, m_radius);
    // The state changes before the query is cancelled. QueryComplete then finds Automatic, leaves
    // it as it is and still tells Java that the query has ended.
    if (std::exchange(m_state, EState::Automatic) == EState::Querying) CancelQuery();
    return 0;
}

void CTrafficService::TriggerAutomaticUpdate(double latitude, double longitude, bool force, bool noRetry) {
    if (m_state != EState::Automatic || m_radius <= 0) return;
    constexpr int64_t kPerSecond = 1000;
    const int64_t now = Velmor::GetTickCount64();
    // Counts whole seconds. With an interval of 600, 599999 ms are 599 and still too early, 600000
    // ms are enough.
    if (!force && m_lastUpdate && (now - *m_lastUpdate) / kPerSecond < m_interval) return;
    const CLogTick log("CTrafficService::TriggerAutomaticUpdate");
    // Holds for forced updates too. The time of the last update isn't touched, so a later position
    // can ask as soon as this one has ended.
    if (m_automaticListener.IsRunning()) return log.LogD("IsAutomaticUpdateQuerying = true");
    log.LogDEncode("(%.6f, %.6f) %d", latitude, longitude, m_radius);
    const EApiResult result = Request(latitude, longitude, m_radius, m_automaticListener);
    m_lastUpdate = now;
    if (result == KNoError) return;
    log.LogW("AsyncUpdateAroundPosition return %d", result);
    // Sets the last update back so far that a minute remains. With an interval of 600 that is
    // 600000 - 60000 = 540000 ms before now, and 60000 ms later the full 600 seconds have passed.
    // With noRetry the whole interval has to pass.
    if (!noRetry) *m_lastUpdate -= m_interval * kPerSecond - kRetryAfter;
}

int32_t CTrafficService::StopAutomaticUpdate() {
    if (!m_traffic) return 0;
    const CLogTick log("CTrafficService::StopAutomaticUpdate");
    if (m_state != EState::Automatic) {
        log.LogD("IsAutomaticUpdate = false");
        return -1;
    }
    if (m_automaticListener.IsRunning()) {
        // The result is only logged: automatic updates stop even if the engine can't cancel. The
        // listener's end doesn't reach Java.
        if (const EApiResult result = m_traffic->Cancel()) log.LogW("CancelUpdate nResult = %d", result);
    }
    m_traffic->GetPreferences().SetUpdateInterval(m_savedInterval);
    m_state = EState::Idle;
    return 0;
}

// --- Queries

int32_t CTrafficService::Query(double latitude, double longitude, int32_t radius) {
    const CLogTick log("CTrafficService::Query", CLogTick::Timed);
    if (!m_traffic) return -1;
    log.LogDEncode("(%.6f, %.6f) %d", latitude, longitude, radius);
    // Neither a second query nor one beside automatic updates is taken.
    if (m_state != EState::Idle) {
        log.LogW("GetTrafficUpdateMode = %d", static_cast<int32_t>(m_state));
        return -1;
    }
    const EApiResult result = Request(latitude, longitude, radius, m_queryListener);
    if (result == KNoError) {
        // Set only when the engine has accepted. After a refusal the state is still idle, and Java
        // has the result of this call as its one answer.
        m_state = EState::Querying;
    } else {
        log.LogW("AsyncUpdateAroundPosition nResult = %d", result);
    }
    return result;
}

int32_t CTrafficService::Cancel() {
    // Without a service there is nothing to cancel, which counts as done. With a service but no
    // query the answer is -1.
    if (!m_traffic) return 0;
    const CLogTick log("CTrafficService::Cancel");
    if (m_state != EState::Querying) {
        log.LogD("IsQuerying() = false");
        return -1;
    }
    m_state = EState::Idle;
    return CancelQuery();
}

// Java hears of it at once, and may ask again from there: the state is the next one already.
EApiResult CTrafficService::CancelQuery() {
    const EApiResult result = m_traffic->Cancel();
    if (result != KNoError) CLogTick("CTrafficService::Cancel").LogW("CancelUpdate nResult = %d", result);
    return result;
}

void CTrafficService::QueryComplete(int32_t reason) {
    if (m_isRequesting) return;
    // After Cancel or StartAutomaticUpdate the state has moved on already and must not be set
    // back.
    if (m_state == EState::Querying) m_state = EState::Idle;  // Java may ask again
    CallbackQueryResult(reason);
}

void CTrafficService::CallbackQueryResult(int32_t reason) const {
    const CLogTick log("CTrafficService::CallbackQueryResult", CLogTick::Timed);
    // Checked for GetTrafficCategory too, which uses the manager without asking.
    if (!m_engine.GetServicesManager().GetLandmarkStoreManager()) return log.LogE("LandmarkStoreManager = null");
    // Copied before Java is told, since a new query from inside that call replaces m_position.
    const double latitude = m_position->GetLatitude(), longitude = m_position->GetLongitude();
    const auto tell = [&](int32_t result, std::span<const TTrafficReport> events) {
        m_engine.updateTrafficQueryResult(result, latitude, longitude, events);
    };
    if (reason != 0) return tell(reason, {});
    // Gathered in full before Java is called, so that it gets all events or none. One missing
    // event turns the whole answer into -1, whereas an empty list is a success without events.
    std::vector<TTrafficReport> found;
    const ILandmarkList* const events = m_traffic->GetTrafficEvents();
    if (!events) {
        log.LogE("new arrays failed");
        return tell(-1, {});
    }
    for (int32_t i = 0; i < events->GetCount(); ++i) {
        const ILandmark* const event = events->Get(i);
        if (!event) {
            log.LogE("GetItem failed");
            return tell(-1, {});
        }
        const ITime& time = event->GetTimestamp();
        // An event whose category can't be found is told all the same, with -1.
        found.push_back({GetTrafficCategory(*event), time.GetTimeMs(), TString(event->GetName()),
                         TString(event->GetDescription())});
        // Holds until the next push_back, which may move the elements.
        const TTrafficReport& told = found.back();
        const ICoordinates& place = event->GetQualifiedCoordinates().GetCoordinates();
        log.LogD("%3d %04d/%02d/%02d %02d:%02d:%02d (%.6f, %.6f) %3d %s %s", i, time.GetYear(), time.GetMonth(),
                 time.GetDay(), time.GetHour(), time.GetMinute(), time.GetSecond(), place.GetLatitude(),
                 place.GetLongitude(), told.category, CLogTick::NewBString(told.name.GetData()).c_str(),
                 CLogTick::NewBString(told.description.GetData()).c_str());
    }
    if (found.empty()) log.LogD("nCount <= 0");
    log.LogD("ITrafficEvents::GetCount=%d", static_cast<int32_t>(found.size()));
    tell(reason, found);
}

// The first one, or -1.
int32_t CTrafficService::GetTrafficCategory(const ILandmark& event) const {
    const CLogTick log("CTrafficService::GetTrafficCategory");
    ILandmarkStoreManager& stores = *m_engine.GetServicesManager().GetLandmarkStoreManager();
    const int32_t storeId = stores.GetTrafficStoreId();
    if (storeId == -1) {
        log.LogE("TrafficLandmarkStoreId = -1");
        return -1;
    }
    // Opened anew for each event.
    const TOpenStore store = OpenStore(stores, storeId);
    if (!store) {
        log.LogE("GetLandmarkStore nStoreId = %d failed", storeId);
        return -1;
    }
    TypeImplementation<IList<ILandmarkCategory>> categories;
    // If the list itself couldn't be made, the store isn't asked and the case is handled like a
    // failed call.
    const EApiResult result = categories ? store->GetCategories(*categories, event.GetId()) : KOutOfMemory;
    if (result != KNoError) {
        log.LogE("pLandmarkStore->GetCategories nId = %d result = %d", event.GetId(), result);
        return -1;
    }
    // Of several categories, say 7 and 9, Java gets the 7.
    if (categories->GetCount() > 0) return categories->Get(0)->GetId();
    log.LogE("spCategories->GetCount() <= 0");
    return -1;
}
