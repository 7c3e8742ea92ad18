/*
 * Carries out what Java asks for about routes and guidance. The setters store places in members;
 * CalculateRoute and StartNavigation copy them into the waypoints and hand those to the engine's
 * services, which report back through the listeners. Java may answer a result with a new request
 * before the first call has returned. Therefore the code compares the count of begun calculations,
 * or asks again whether guidance is active, after calls that can lead to Java. Routes reach the
 * map as separate additions to its collection, apart from the list of the last calculation.
 */
#include "native/Routing/RoutingManager.h"

#include <utility>

#include "Engine/Api/CommonSettings.h"
#include "Engine/Api/Icon.h"
#include "Engine/Api/Language.h"
#include "Engine/Api/MapPreferences.h"
#include "Engine/Api/MapService.h"
#include "Engine/Api/QualifiedCoordinates.h"
#include "native/ApiValues.h"
#include "native/JNIEngine.h"
#include "native/Landmarks/LandmarkManager.h"
#include "native/LogTick.h"
#include "native/Positions/PositionManager.h"
#include "native/Routing/AnimationManager.h"
#include "native/Routing/RouteDump.h"

using namespace z48Api;
using Velmor::CLogTick;

namespace {

CApiPtr<ILandmark> ProducePlace(double latitude, double longitude, double altitude) {
    auto place = ProduceValue<ILandmark>();
    place->GetQualifiedCoordinates().GetCoordinates().Set(latitude, longitude, altitude);
    return place;
}

// A route that leaves out a destination would be worse than none.
void AddPlace(ILandmarkList& places, const ILandmark& place) {
    if (places.Add(place) == KNoError) return;
    // Emptied before the throw, so that whoever catches it can't go on with a shortened list.
    places.Clear();
    throw std::bad_alloc();
}

void LogVoice(const JNIEngine& engine, const CLogTick& log) {
    const ICommonSettings* const settings = engine.GetServicesManager().GetCommonSettings();
    CApiPtr<IVoice> voice;
    // GetVoice is only asked when there are settings, and the voice is only read after it has
    // succeeded.
    if (!settings || settings->GetVoice(voice.Out()) != KNoError) return log.LogD("Voice (null),(null)");
    log.LogD("Voice %s,%s", std::string(voice->GetLanguage().GetLanguage().GetTextA()).c_str(),
             ToUtf8(voice->GetName()).c_str());
}

EApiResult AddInOwnColours(IRoutesCollection& shown, const IRoute& route) {
    return shown.AddRoute(route, 0, 0, 0, ILandmarkDisplayCustomization::TDisplayMode::Symbol);
}

}  // namespace

// The listeners take references to members and to the engine, and m_navigationProgress binds
// m_alarms before that is constructed, which is fine as long as it only stores the reference. The
// body runs when all members exist. The departure starts as an empty landmark, not as null, so a
// calculation has a first waypoint even if Java has named none.
RoutingManager::RoutingManager(JNIEngine& engine)
    : m_engine(engine),
      m_navigationService(ProduceValue<INavigationService>()),
      m_routeService(ProduceValue<IRouteService>()),
      m_routes(ProduceValue<IRouteList>()),
      m_preferences(ProduceValue<IRoutePreferences>()),
      m_departure(ProduceValue<ILandmark>()),
      m_destinations(ProduceValue<ILandmarkList>()),
      m_waypoints(ProduceValue<ILandmarkList>()) {
    const CLogTick log("RoutingManager::RoutingManager", CLogTick::Timed);
    SetDriversView(false);
    m_preferences->SetTransportMode(IRoutePreferences::FirstVehicle);
    m_preferences->SetRouteType(IRoutePreferences::Fastest);
    m_preferences->SetAvoidFerries(true);
    m_preferences->SetAvoidMotorways(false);
    m_preferences->SetAvoidTollRoads(false);
    m_preferences->SetAvoidTurnArounds(false);
    m_preferences->SetUseTraffic(true);
    log.LogI("SDK: %s", engine.GetVersion().c_str());
    m_alarms.ApplyAlarmPreferences();
}

// Both services report to listeners that are members here, so they are stopped while those still
// exist. CancelNavigation can reach the animation manager through ClearRoute, so the engine must
// still have that one at this point.
RoutingManager::~RoutingManager() {
    CancelCalculateRoute();
    CancelNavigation();
}

// --- The request

void RoutingManager::SetRouteDeparture(double latitude, double longitude, double altitude) {
    CLogTick("RoutingManager::SetRouteDeparture").LogD("(%f, %f, %f)", latitude, longitude, altitude);
    // The landmark is replaced, not changed, so a reference taken from GetDeparture before
    // shouldn't be used after this call.
    m_departure = ProducePlace(latitude, longitude, altitude);
}

void RoutingManager::SetRouteDestination(double latitude, double longitude, double altitude) {
    CLogTick("RoutingManager::SetRouteDestination").LogD("(%f, %f, %f)", latitude, longitude, altitude);
    m_destinations->Clear();
    AddPlace(*m_destinations, *ProducePlace(latitude, longitude, altitude));
}

void RoutingManager::SetRouteDestinations(std::span<const double> latitudes, std::span<const double> longitudes) {
    const CLogTick log("RoutingManager::SetRouteDestinations");
    m_destinations->Clear();
    // The new places are gathered in a list of their own and moved in when complete. As the old
    // ones are cleared first, a failure on the way leaves no destinations at all, neither the old
    // ones nor half of the new. Empty spans give an empty list.
    auto destinations = ProduceValue<ILandmarkList>();
    for (size_t i = 0; i < latitudes.size(); ++i) {
        log.LogD("(%d): (%f, %f,)", static_cast<int>(i), latitudes[i], longitudes[i]);
        const auto place = ProducePlace(latitudes[i], longitudes[i], 0);
        // The icon is set before the place goes into the list, so it is there however the list
        // keeps its places.
        GiveIconOfPin(*place);
        AddPlace(*destinations, *place);
    }
    m_destinations = std::move(destinations);
}

// A destination where the application has put a pin looks like that pin.
void RoutingManager::GiveIconOfPin(ILandmark& destination) const {
    const ICoordinates& position = destination.GetQualifiedCoordinates().GetCoordinates();
    const int32_t id = m_engine.GetLandmarkManager().GetIndicatorPins().getIconIDByCoord(position.GetLatitude(),
                                                                                         position.GetLongitude());
    IIconDatabase* icons = m_engine.GetServicesManager().GetIconDatabase();
    CApiPtr<IIcon> icon;
    // An id of 0 or less counts as no pin. Then, or without an icon database, or when the icon
    // can't be created, the destination keeps the look it had.
    if (id > 0 && icons && icons->CreateIcon(icon.Out(), id) == KNoError) destination.SetIcon(*icon);
}

// A walk writes into the stored preferences themselves, the same ones that GetRoutePreferences
// copies out. The route type and the avoidance of turn-arounds are left as they were. For a drive
// nothing is changed, only logged.
void RoutingManager::ApplyRoutePreferences(bool isWalk) {
    // The text is declared before the log that gets its pointer, and so outlives it.
    const std::string name = CLogTick::ToBString("RoutingManager::ApplyRoutePreferences bWalkingMode = %d", isWalk);
    const CLogTick log(name.c_str(), CLogTick::Timed);
    if (isWalk) {
        m_preferences->SetTransportMode(IRoutePreferences::Walking);
        m_preferences->SetAvoidMotorways(true);
        m_preferences->SetAvoidTollRoads(true);
        m_preferences->SetAvoidFerries(true);
        m_preferences->SetUseTraffic(false);
    }
    log.LogD("GetTransportMode  = %d", m_preferences->GetTransportMode());
    log.LogD("GetAvoidMotorways = %d", m_preferences->GetAvoidMotorways());
    log.LogD("GetAvoidTollRoads = %d", m_preferences->GetAvoidTollRoads());
    log.LogD("GetAvoidFerries   = %d", m_preferences->GetAvoidFerries());
    log.LogD("GetUseTraffic     = %d", m_preferences->GetUseTraffic());
    log.LogD("GetRouteType      = %d", m_preferences->GetRouteType());
}

// Rebuilds the waypoints from nothing, the departure first. A departure and two destinations give
// three waypoints; guidance passes no departure and gets two. With both null the list is just
// emptied.
void RoutingManager::AssignLandmarkList(const ILandmark* departure, const ILandmarkList* destinations) {
    m_waypoints->Clear();
    if (departure) AddPlace(*m_waypoints, *departure);
    if (!destinations) return;
    for (const ILandmark& destination : *destinations) AddPlace(*m_waypoints, destination);
}

// --- The calculation

int32_t RoutingManager::CalculateRoute(bool isWalk) {
    const CLogTick log("RoutingManager::CalculateRoute", CLogTick::Timed);
    // Cancelling can call Java, and Java can call this method again from there, so whether a
    // calculation runs has to be asked a second time below.
    if (IsCalculateRouteRunning()) CancelCalculateRoute();
    // Java has answered that with yet another request. It is the later one, and runs; one more callback might be
    // answered the same way for ever.
    if (IsCalculateRouteRunning()) return KCancelled;
    // The service gets this same list to fill, so the old routes must be gone before the call.
    ResetRouteList();
    // The routes to come are a later plan than the one that guidance began with, so
    // OnRouteFollowed must not clear them.
    m_isPlanDriven = false;
    ApplyRoutePreferences(isWalk);
    AssignLandmarkList(m_departure.Get(), m_destinations.Get());

    // Starts at -1 because the first waypoint is the departure: three waypoints are logged as
    // startpoint, endpoint #0 and endpoint #1.
    int32_t index = -1;
    for (const ILandmark& waypoint : *m_waypoints) {
        const ICoordinates& at = waypoint.GetQualifiedCoordinates().GetCoordinates();
        const std::string name = index < 0 ? "startpoint" : CLogTick::ToBString("endpoint #%d  ", index);
        log.LogD("%s is (%f, %f, %f)", name.c_str(), at.GetLatitude(), at.GetLongitude(), at.GetAltitude());
        ++index;
    }

    // NotifyStart raises the count, which tells a refused request from one that began and failed.
    // If it was 4 and is still 4 after an error, no listener call has begun and Java is told
    // below. If it is 5, the listener reports the end, and a second result would be one too many.
    const uint32_t countBefore = m_routeProgress.GetCount();
    const EApiResult result =
        m_routeService->CalculateRoute(*m_routes, *m_waypoints, *m_preferences, &m_routeProgress, kNormalPriority);
    log.LogD("nResult = %d", result);
    // What had begun has told its end by itself.
    if (result != KNoError && m_routeProgress.GetCount() == countBefore) {
        m_engine.showRoutingResult(static_cast<int32_t>(ERequest::Route), result);
    }
    return result;
}

int32_t RoutingManager::CancelCalculateRoute() {
    const CLogTick log("RoutingManager::CancelCalculateRoute");
    if (!IsCalculateRouteRunning()) {
        log.LogD("IsCalculateRouteRunning() = false");
        return -1;
    }
    // The service may report the end during the next call, and Java may then begin another
    // calculation, which raises the count.
    const uint32_t countBefore = m_routeProgress.GetCount();
    log.LogD("IRoutingService::CancelRoute +");
    m_routeService->CancelRouteCalculation(&m_routeProgress);
    log.LogD("IRoutingService::CancelRoute -");
    // With the count unchanged nothing new has begun, so the flag is cleared here, even if the
    // service hasn't reported an end. With a higher count the flag belongs to the newer
    // calculation and must stay.
    if (m_routeProgress.GetCount() == countBefore) m_routeProgress.Stop();
    ResetRouteList();
    return 0;
}

const IRouteList& RoutingManager::GetRouteList() const {
    RouteDump::DumpRoutes(*m_routes);
    // This is the member list itself, not a copy; the next CalculateRoute empties it.
    return *m_routes;
}

// The count is only ever compared for equality with a value taken shortly before, so its wrapping
// round to 0 does no harm.
void RoutingManager::CRouteProgressListener::NotifyStart(bool determinate) {
    m_isRunning = true;
    ++m_count;
    const std::string name =
        CLogTick::ToBString("RoutingManager::CRouteProgressListener::NotifyStart bHasProgress %d", determinate);
    const CLogTick log(name.c_str(), CLogTick::Timed);
}

void RoutingManager::CRouteProgressListener::NotifyProgress(int32_t percent) {
    m_engine.UpdateProgress(percent);
}

// Failures are logged with their text if there is one, but Java hears of success and failure
// alike.
void RoutingManager::CRouteProgressListener::NotifyComplete(int32_t code, const IString* text) {
    if (code != KNoError) {
        const CLogTick log("RoutingManager::CRouteProgressListener::NotifyComplete");
        log.LogE("reason = %d", code);
        if (text) log.LogE("message = %s", ToUtf8(*text).c_str());
    }
    // The flag stays set while Java hears the result. Say the count is 1 and Java asks for a new
    // route in that call: CalculateRoute cancels the old one, which clears the flag, and
    // NotifyStart sets it again and makes the count 2. Back here 2 is not 1, so Stop is left out
    // and the new calculation still counts as running.
    const uint32_t countBefore = m_count;
    m_engine.showRoutingResult(static_cast<int32_t>(ERequest::Route), code);
    if (m_count == countBefore) Stop();
}

// --- The routes on the map

IRoutesCollection* RoutingManager::GetMapRoutes() const {
    // The map service is only touched when the engine has its managers; callers take null as
    // having no map.
    return m_engine.HasManagers() ? m_engine.GetMapService().GetPreferences().GetRoutes() : nullptr;
}

// False also when there is no map or it has no routes. The comparison is IsEqual and not the
// address, since the map's route need not be the same object.
bool RoutingManager::IsFirstOnMap(const IRoute& route) const {
    const IRoutesCollection* const shown = GetMapRoutes();
    const IRoute* const first = shown ? shown->GetRoute(0) : nullptr;
    return first && first->IsEqual(route);
}

// Adds to what the map already shows and removes nothing, so a caller that wants a fresh map calls
// ResetMapRoutes first.
bool RoutingManager::CopyRouteToMap(const IRoute* route) {
    IRoutesCollection* shown = GetMapRoutes();
    if (!route || !shown) return false;
    const EApiResult result = AddInOwnColours(*shown, *route);
    RouteDump::DumpRoutes(*shown);
    return result == KNoError;
}

// A null entry ends the copying. If the entry at index 2 is null, routes 0 and 1 stay on the map
// and the result is false.
bool RoutingManager::CopyRoutesToMap(const IRouteList* routes) {
    IRoutesCollection* shown = GetMapRoutes();
    if (!routes || !shown) return false;
    for (int32_t i = 0; i < routes->GetCount(); ++i) {
        const IRoute* route = routes->Get(i);
        if (!route) {
            CLogTick("RoutingManager::CopyRoutesToMap").LogE("pIRouteList GetItem return NULL");
            return false;
        }
        AddInOwnColours(*shown, *route);
    }
    RouteDump::DumpRoutes(*shown);
    return true;
}

void RoutingManager::ResetMapRoutes() {
    IRoutesCollection* shown = GetMapRoutes();
    // The count is taken once and index 0 removed that many times, as the others move up. With
    // three routes that is three removals, and the loop ends even if one of them fails. Without a
    // map the count is 0.
    for (int32_t count = shown ? shown->GetCount() : 0; count > 0; --count) shown->RemoveRoute(0);
    if (!IsNavigationActive()) return;  // the engine's stop comes here, and must not need memory
    // Fetched anew from the service after the map was emptied, which is what makes the followed
    // route the first one there. IsFirstOnMap relies on that.
    const auto followed = ProduceValue<IRoute>();
    if (GetCurrentRoute(*followed) == KNoError) CopyRouteToMap(followed.Get());
}

void RoutingManager::OnRouteFollowed(const IRoute& route) {
    // Reads the flag and clears it in one step, so only the first route after StartNavigation gets
    // past here. Routes that guidance finds later on the same trip leave the list alone.
    if (!std::exchange(m_isPlanDriven, false)) return;
    ResetRouteList();
    m_engine.GetAnimationManager().OnFirstRoute(route);
}

// HasShown has to be asked before ForgetRoutes, which drops what was presented. ResetMapRoutes
// then puts the followed route back if guidance is active, and the frame is drawn last so that it
// shows the result.
void RoutingManager::ClearRoute() {
    const CLogTick log("RoutingManager::ClearRoute", CLogTick::Timed);
    AnimationManager& animation = m_engine.GetAnimationManager();
    // On a drive, another way that was looked at is done with. One that hasn't been shown yet still can be.
    if (IsNavigationActive() && animation.HasShown(*m_routes)) ResetRouteList();
    animation.ForgetRoutes();
    ResetMapRoutes();
    if (m_engine.HasManagers()) m_engine.GetMapService().RenderFrame();
}

// --- Guidance, alarms and prompts

int32_t RoutingManager::StartNavigation(bool isWalk) {
    const std::string name = CLogTick::ToBString("RoutingManager::StartNavigation bWalkingMode = %d", isWalk);
    const CLogTick log(name.c_str(), CLogTick::Timed);
    // Refused before anything is changed, so guidance that goes on keeps its waypoints,
    // preferences and prompts.
    if (IsNavigationActive()) {
        log.LogW("StartNavigation twice");
        return KInUse;
    }
    LogVoice(m_engine, log);
    ApplyRoutePreferences(isWalk);
    AssignLandmarkList(nullptr, m_destinations.Get());
    for (int32_t i = 0; i < m_waypoints->GetCount(); ++i) {
        const ICoordinates& at = m_waypoints->Get(i)->GetQualifiedCoordinates().GetCoordinates();
        log.LogD("endpoint #%d   is (%f, %f, %f)", i, at.GetLatitude(), at.GetLongitude(), at.GetAltitude());
    }
    // All this is set up before the service is called, so that listener calls made during
    // StartNavigation already find it. The flag tells OnRouteFollowed that the first route it
    // hears of replaces the plan.
    m_prompts.OnNavigationStarted();
    m_engine.GetAnimationManager().ForgetRoutes();
    m_isPlanDriven = true;
    // Only a drive turns this on; a walk leaves the setting as it is.
    if (!isWalk) m_engine.GetPositionManager().GetPosition().SetForceRepeatLastPosition(true);
    const EApiResult result = m_navigationService->StartNavigation(*m_waypoints, *m_preferences, &m_navigationListener,
                                                                   &m_navigationProgress);
    log.LogD("INavigationService::StartNavigation nResult = %d", result);
    // Java is told of a failure with ERequest::Guidance, the value 1, by which it can tell it from
    // the result of a calculation, which comes with 0.
    if (result == KNoError) {
        m_alarms.ForgetLandmarks();
    } else {
        m_engine.showRoutingResult(static_cast<int32_t>(ERequest::Guidance), result);
    }
    return result;
}

void RoutingManager::CancelNavigation() {
    const CLogTick log("RoutingManager::CancelNavigation", CLogTick::Timed);
    // A prompt that still plays is cut off first, also when no guidance is active.
    if (m_prompts.IsPlayingSound()) m_prompts.StopSound();
    if (IsNavigationActive()) {
        log.LogD("INavigationService::CancelNavigation +");
        m_navigationService->StopNavigation();
        log.LogD("INavigationService::CancelNavigation -");
        // The clean-up below would take away the waypoints and routes of the new guidance.
        if (IsNavigationActive()) return;  // Java has started it anew when it heard of the end
    }
    // Cleared here as well, so that it doesn't depend on the progress listener hearing the end of
    // a search that was stopped.
    m_alarms.SetRouteMissing(false);
    ForgetGuidance();
}

// ClearRoute keeps a plan in some cases, so the list is emptied here without condition. The
// waypoints are a copy of the destinations, and emptying them leaves the destinations ready for
// another start.
void RoutingManager::ForgetGuidance() {
    m_alarms.SetTrafficDelay({});
    ClearRoute();
    ResetRouteList();
    AssignLandmarkList(nullptr, nullptr);
}

void RoutingManager::CNavigationProgressListener::NotifyStart(bool determinate) {
    const std::string name =
        CLogTick::ToBString("RoutingManager::CNavigationProgressListener::NotifyStart bHasProgress %d", determinate);
    const CLogTick log(name.c_str(), CLogTick::Timed);
    // Holds from the start of the search until NotifyComplete or CancelNavigation clears it.
    m_alarms.SetRouteMissing(true);
}

void RoutingManager::CNavigationProgressListener::NotifyComplete(int32_t code, const IString* text) {
    const CLogTick log("RoutingManager::CNavigationProgressListener::NotifyComplete", CLogTick::Timed);
    if (code != KNoError) log.LogE("reason = %d", code);
    if (code != KNoError && text) log.LogE("message = %s", ToUtf8(*text).c_str());
    // Cleared after a failure as well as a success, since the search is over either way and the
    // alarm would otherwise stay on.
    m_alarms.SetRouteMissing(false);
}

void RoutingManager::UpdateNavigationSound() {
    const CLogTick log("RoutingManager::UpdateNavigationSound");
    // While muted or with a prompt still playing, guidance isn't refreshed at all, so no new
    // message is asked for that couldn't be played at once.
    if (!m_prompts.CanPlaySound()) return log.LogD("CanPlaySound = false");
    m_navigationService->RefreshGuidance();
}
