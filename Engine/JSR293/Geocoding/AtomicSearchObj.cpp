/*
 * Runs one search over several sources at once: the maps, the world map's cities, landmark stores
 * and a web service. One of the Search methods fills m_SearchInput, Announce marks the search as
 * running, and Start creates the sources and hands them to m_pSearch. Step then polls until that
 * is done, and OnComplete works out the code, delivers the results and frees the sources.
 * m_bRunning spans announcement to end and keeps a new request out; m_bFinished says that a
 * running search has been cancelled, so that this happens once.
 */
#include "Engine/JSR293/Geocoding/AtomicSearchObj.h"

#include <algorithm>

#include "Engine/ApiImpl/RunningEngine.h"
#include "Engine/ApiImpl/Search/MapLocationsSearchModel.h"
#include "Engine/ApiImpl/Search/SearchWorldData.h"
#include "Engine/ApiImpl/ServicesManagerImpl.h"
#include "Engine/ApiImpl/Values/OutOfMemory.h"
#include "Engine/GoogleSearch/GoogleLocalSearch.h"
#include "Engine/JSR293/Geocoding/GeocodingService.h"
#include "Engine/JSR293/Landmarks/LandmarkStoreMgr.h"
#include "Engine/JSR293/Navigation/NavigationService.h"
#include "Engine/Managers/Engine.h"
#include "Engine/Managers/Scene/SceneMaps.h"
#include "Engine/Managers/Scene/SceneMgr.h"
#include "Engine/Managers/Scene/SceneRoutes.h"
#include "Engine/MapRes/WorldMap/WorldData.h"
#include "Engine/MapRes/WorldMap/WorldMap.h"
#include "Platform/Core/Assert.h"
#include "Platform/Core/Edition.h"
#include "Platform/Core/Numbers.h"
#include "Platform/Geometry/MapUnits.h"
#include "Platform/Time/Clock.h"

using namespace z48Api;
using namespace z48ApiImpl;

namespace {

// Bits of a request that mean nothing to the location engine.
constexpr uint32_t kWorldCityResults = 4;
constexpr uint8_t kUsualOptions = 2, kAddressOption = 16;

// A missing tile counts as success, so that what was found elsewhere can be delivered. Errors
// without a case of their own become KFailed.
EApiResult ToSearchResult(TAlgErrors error) {
    switch (error) {
        case TAlgErrors::None:
        case TAlgErrors::TileMissing:
            return KNoError;
        case TAlgErrors::InvalidSearch:
            return KNotFound;
        case TAlgErrors::SearchCancelled:
            return KCancelled;
        case TAlgErrors::NoMemoryForSearch:
            return KOutOfMemory;
        case TAlgErrors::TimedOut:
            return KSearchTimedOut;
        case TAlgErrors::NoTiles:
            return KNetworkLost;
        case TAlgErrors::NoConnection:
            return KNoConnectivity;
        default:
            return KFailed;
    }
}

}  // namespace

CAtomicSearchObj::CAtomicSearchObj(CGeocodingService& host, const ISearchSite& site, TCommandPriority priority)
    : CSearchCommand(host, site, priority), m_selection(host.GetStores()) {}

CAtomicSearchObj::~CAtomicSearchObj() {
    DeleteSearchables();
}

bool CAtomicSearchObj::SetPreferences(const CSearchPreferencesImpl& preferences) {
    Z48_ASSERT_AS(!preferences.findsContacts, "false == aPrefSet->SearchContacts()");
    if (!CSearchCommand::SetPreferences(preferences)) return false;
    m_preferences.findsContacts = false;
    // Must follow the taking over of the preferences, as it reads the stores from m_preferences.
    m_selection.Select(m_preferences);
    return true;
}

// --- The request

bool CAtomicSearchObj::SearchText(const IString& text) {
    if (m_bRunning) return false;
    const std::optional<vec2i> point = FindReferencePoint();
    const bool isEmpty = text.GetLength() <= 0;
    // An empty text means whatever lies around the reference point, which makes no sense for
    // addresses. A missing reference point is refused, too.
    if (!point || (isEmpty && m_preferences.findsAddresses)) return Fail(KBadArgument);

    CStringImpl country;
    m_preferences.GetName(country);
    z48PWString wanted(TextOf(text));
    // The country travels inside the text, between two markers behind the wanted words.
    if (country.GetLength() > 0) wanted.Append(u"<ISO>").Append(country.Text()).Append(u"<\\ISO>");
    PrepareSearchInput({.type = isEmpty ? TSearchInput::AroundPoint : TSearchInput::Text,
                        .resultMask = GetResultMask(),
                        .scenario = m_preferences.isNearestFirst ? TSearchInput::kNearestFirst : uint8_t{0},
                        .text = wanted,
                        .point = *point});
    // PrepareSearchInput has set this for an empty text. Run must still take the way of
    // SearchText, which passes on the position and the limits.
    m_isAroundPoint = false;
    return true;
}

bool CAtomicSearchObj::SearchAlongRoute(const IRoute& route, const IString& text) {
    if (m_bRunning) return false;
    CLandmarkList waypoints;
    // Any code but KNoError counts as true here. The first waypoint is needed below as the place
    // of the search.
    if (route.GetWaypoints(waypoints) || waypoints.GetCount() == 0) return Fail(KBadArgument);
    // Before PrepareSearchInput, which reads m_route to find the vehicle's link and to choose the
    // map.
    m_route.Assign(route);
    PrepareSearchInput({.type = TSearchInput::AlongRoute,
                        .resultMask = GetResultMask(),
                        .text = TextOf(text),
                        .point = ToMapUnits(waypoints.Get(0)->GetQualifiedCoordinates().GetCoordinates())});
    return true;
}

bool CAtomicSearchObj::SearchAroundPoint(const ICoordinates& position) {
    if (m_bRunning) return false;
    if (!position.IsValid()) return Fail(KBadArgument);
    const bool hasCategories = m_preferences.GetStoreSelection().GetStoreCount() > 0;
    // With stores selected, their landmarks around the point are wanted; with none, the point
    // itself is to be matched to an address or a place.
    PrepareSearchInput({.type = hasCategories ? TSearchInput::AroundPoint : TSearchInput::ReverseMatch,
                        .resultMask = GetResultMask(),
                        .point = ToMapUnits(position)});
    return true;
}

// Reuses m_SearchInput as the last request left it; only the stores, the progress and the clock
// start anew. Like the other requests it needs Announce and Start afterwards.
bool CAtomicSearchObj::SearchAgain() {
    if (m_bRunning) return false;
    if (m_tStart == 0) return Fail(KBadArgument);  // nothing has been searched yet
    m_selection.Select(m_preferences);             // whose stores went back at the end
    m_nLastProgress = -1;
    m_tStart = z48PClock::Steady();
    return true;
}

// Longitude becomes x and latitude y. Values beyond the range of int32_t are clamped instead of
// overflowing.
vec2i CAtomicSearchObj::ToMapUnits(const ICoordinates& position) {
    return {z48Saturate<int32_t>(position.GetLongitude() * kMapUnitsPerDegree),
            z48Saturate<int32_t>(position.GetLatitude() * kMapUnitsPerDegree)};
}

// The position of the preferences comes first, then the centre of the rectangle around the search
// area. With neither, SearchText refuses the request.
std::optional<vec2i> CAtomicSearchObj::FindReferencePoint() const {
    if (m_preferences.GetPosition().IsValid()) return ToMapUnits(m_preferences.GetPosition());
    if (!m_pSearchArea) return std::nullopt;
    CCoordinatesImpl centre;
    CRectangleGeographicArea(*m_pSearchArea).GetCenter(centre);
    return centre.IsValid() ? std::optional(ToMapUnits(centre)) : std::nullopt;
}

uint32_t CAtomicSearchObj::GetResultMask() const {
    uint32_t mask = 0;
    if (m_preferences.findsAddresses) mask |= TSearchInput::Addresses;
    if (m_preferences.findsPlaces) mask |= TSearchInput::Pois;
    if (m_preferences.findsWorldCities) mask |= kWorldCityResults;
    return mask;
}

// What lies behind who drives along the route is of no use to him. Any other route is searched from its start.
void CAtomicSearchObj::BeginAtVehicle() {
    const IRouteGuidance* const guidance = m_engine.GetSceneMgr().GetRoutes().GetGuidance();
    CNavigationService* const routes = m_route.GetService();
    // Only when guidance follows this very route does its current link say anything about m_route.
    // Otherwise firstRouteLink is left alone.
    if (!guidance || !routes || !routes->GetGuidance().IsNavigated(m_route.GetRouteId())) return;
    if (const std::optional<uint32_t> link = guidance->GetCurrentLinkIndex())
        m_SearchInput.firstRouteLink = static_cast<int32_t>(*link);
}

void CAtomicSearchObj::PrepareSearchInput(const TRequest& request) {
    constexpr int32_t kMatchAddress = 2, kMatchPlace = 4;
    const CSceneMgr& scene = m_engine.GetSceneMgr();
    const bool wantsAddresses = m_preferences.findsAddresses;
    // The time limit counts from here. SearchAgain also takes a value other than 0 as the sign
    // that there was a request.
    m_tStart = z48PClock::Steady();
    m_isAroundPoint = request.type == TSearchInput::AroundPoint || request.type == TSearchInput::ReverseMatch;

    TSearchInput& input = m_SearchInput;
    // A text request sends its scenario in place of its type, the low byte shifted by four bits:
    // scenario 3 gives 48. The other requests send their type.
    input.type = request.type == TSearchInput::Text ? (request.scenario & 255u) << 4 : uint32_t{request.type};
    input.scenario = request.scenario;
    input.resultMask = request.resultMask;
    input.text = request.text;
    input.place = request.point;
    input.maxDistance = m_preferences.maxDistance;
    input.maxResults = z48Saturate<uint16_t>(m_preferences.maxResults);
    input.poiCategories = m_selection.GetPoiCategories();
    input.options = kUsualOptions | (wantsAddresses ? kAddressOption : 0);
    if (m_preferences.onlyWholeWords) input.options |= TSearchInput::WholeWords;
    input.uiLanguage = scene.GetUILanguage();
    input.language = scene.GetLanguage();
    if (request.type == TSearchInput::ReverseMatch) input.matchType = wantsAddresses ? kMatchAddress : kMatchPlace;
    if (request.type == TSearchInput::AlongRoute) BeginAtVehicle();
    if (m_pSearchArea) {
        const CRectangleGeographicArea box(*m_pSearchArea);
        const vec2i northWest = ToMapUnits(box.GetFirstCorner()), southEast = ToMapUnits(box.GetSecondCorner());
        // The corners come as north-west and south-east, while recti takes the smaller y first:
        // (10, 50) and (20, 40) become recti(10, 40, 20, 50).
        input.rect = recti(northWest.x, southEast.y, southEast.x, northWest.y);
    }

    const CInstalledMapsList& maps = *scene.GetMaps().GetList();
    const auto* const map = maps.GetEntry(IsPlaceSet(input.place) ? maps.GetMapIndexAtPosition(input.place) : -1);
    if (map) input.serverMapId = static_cast<int32_t>(map->id);
    // Comes last, when the input is filled, since the site is handed both the input and the route.
    m_site.ChooseMap(input, m_route);
}

// Ends the request before or without a running search. It answers false, so that the callers can
// return it directly. With m_pSearch gone and m_bRunning false, IsDone is true at the next tick,
// and OnComplete tells the code without delivering anything.
bool CAtomicSearchObj::Fail(EApiResult code) {
    DeleteSearchables();
    m_selection.ReleaseStores();
    m_nResult = code;
    m_bRunning = false;
    return false;
}

// --- The start

void CAtomicSearchObj::Announce() {
    m_nResult = KNoError;
    m_bRunning = true;
    TellStart(false);
}

// A failure is told at the next tick, like any other end.
TQOfflineCommandStatus CAtomicSearchObj::Start() {
    // Running out of memory while the sources are made becomes a code here and is handled like any
    // other failure.
    const EApiResult code = m_bRunning ? CatchOutOfMemory([this] { return Run(); }) : KNoError;
    if (code) Fail(code);
    return TQOfflineCommandStatus::Running;
}

EApiResult CAtomicSearchObj::Run() {
    Z48_ASSERT_AS(!m_pSearch, "NULL == m_pSearch");
    // Created before the sources, as each of them is added to it.
    m_pSearch.reset(new CSearch(*this));
    if (!CreateSearchables()) return KFailed;
    // Nothing to search in means that the preferences asked for nothing, which is the caller's
    // mistake.
    if (!m_pSearch->HasSearchables()) return KBadArgument;

    m_bFinished = false;
    const CStringImpl text(m_SearchInput.text);
    // Searches around a point get only the place and the text here; the limits below are set for
    // the others alone.
    if (m_isAroundPoint) {
        m_pSearch->SearchAround(m_SearchInput.place, text);
        return KNoError;
    }
    m_pSearch->SetPosition(m_SearchInput.place);
    m_pSearch->SetMaxDistance(m_SearchInput.maxDistance);
    m_pSearch->SetMaxResults(m_SearchInput.maxResults);
    m_pSearch->SearchText(text);
    return KNoError;
}

// Fails only when the maps are to be searched and the site yields no model for them. A request
// that needs no map data gets by without a model, and m_pModel stays null.
bool CAtomicSearchObj::CreateSearchables() {
    constexpr uint32_t kOfMaps = TSearchInput::Addresses | TSearchInput::Pois | TSearchInput::OnlyAreas;
    if (m_SearchInput.resultMask & kWorldCityResults) AddWorldCities();
    if (m_preferences.GetStoreSelection().HasStore(m_host.GetStores().GetLocalSearchStoreId())) AddLocalSearch();
    m_selection.AddStoresTo(*m_pSearch);
    if (!(m_SearchInput.resultMask & kOfMaps)) return true;
    m_pModel = m_site.CreateModel(m_SearchInput, m_route);
    if (m_pModel) m_pSearch->AddSearchable(*m_pModel);
    return m_pModel != nullptr;
}

void CAtomicSearchObj::AddWorldCities() {
    const TSearchInput& input = m_SearchInput;
    const CCoordinatesImpl& position = m_preferences.GetPosition();
    // Without a valid position in the preferences, the place of the request is used. INT32_MAX in
    // serverMapId means that no such map was found, and deviceMapId takes its place.
    m_pWorldMapCitySearchModel.reset(
        new CWorldMapCitySearchModel(m_engine.GetSceneMgr().GetWorldMap().GetWorldData().GetReader(),
                                     position.IsValid() ? position : Vec2iToGeoCoordinates(input.place),
                                     input.serverMapId != INT32_MAX ? input.serverMapId : input.deviceMapId));
    m_pSearch->AddSearchable(*m_pWorldMapCitySearchModel);
}

void CAtomicSearchObj::AddLocalSearch() {
    m_localSearch.reset(new CGoogleLocalSearch(*z48GetServicesManager()));
    m_pSearch->AddSearchable(*m_localSearch);
}

// They may tell the runner of their end as they go.
void CAtomicSearchObj::DeleteSearchables() {
    m_pModel.reset();
    m_pWorldMapCitySearchModel.reset();
    m_localSearch.reset();
    // The runner goes last, while those above can still reach it.
    m_pSearch.reset();
}

// --- While it runs

TQOfflineCommandStatus CAtomicSearchObj::Step() {
    // Poll first checks connection, time and progress; it is IsDone that drives the search on. So
    // a search that is late is cancelled before it gets another turn.
    Poll();
    if (!IsDone()) return TQOfflineCommandStatus::Running;
    OnComplete();
    return TQOfflineCommandStatus::Finished;
}

void CAtomicSearchObj::Poll() {
    // After a cancellation there are no more checks and no more progress, only the wait for the
    // end.
    if (m_bFinished || !m_pSearch) return;
    if (!m_site.IsReachable()) return CancelWithError(TAlgErrors::NoTiles);
    if (IsTimedOut()) return CancelWithError(TAlgErrors::TimedOut);
    const std::optional<int32_t> percent = m_pModel ? m_pModel->GetProgressPercent() : std::nullopt;
    // Small steps are kept from the listener: with a progressStep of 5 and 20 told last, 24 is
    // skipped and 25 is told. 100 is told in any case.
    if (!percent || (*percent != 100 && *percent - m_nLastProgress < z48Platform::GetEdition().progressStep)) return;
    m_nLastProgress = *percent;
    TellProgress(*percent);
}

// Not a mere question: it polls the runner, so the search gets on only when this is called.
// Without a runner, the search is done unless it is marked as running.
bool CAtomicSearchObj::IsDone() {
    return m_pSearch ? m_pSearch->Poll() : !m_bRunning;
}

bool CAtomicSearchObj::IsTimedOut() const {
    constexpr int64_t kThousand = 1000;
    // The elapsed time is cut to whole thousands before it is compared: with maxSeconds at 30, a
    // difference of 30,000,999 is still in time and 30,001,000 is not.
    return (z48PClock::Steady() - m_tStart) / kThousand > m_preferences.maxSeconds * kThousand;
}

// Before Start there is no runner to cancel, so the request just fails. In both cases the end is
// told by a later Step.
void CAtomicSearchObj::Cancel() {
    if (m_pSearch) {
        CancelWithError(TAlgErrors::SearchCancelled);
    } else {
        Fail(KCancelled);
    }
}

// Needs m_pSearch. The first cancellation wins: a time-out after the user's cancel changes
// nothing.
void CAtomicSearchObj::CancelWithError(TAlgErrors error) {
    if (std::exchange(m_bFinished, true)) return;
    // Asked before Cancel, which ends the waiting. If only the web service is still outstanding, a
    // time-out or a lost network leaves m_nResult alone, and GetOutcome judges by the other
    // sources. A cancellation by the user always counts.
    const bool endsWebServiceOnly =
        error != TAlgErrors::SearchCancelled && m_pSearch->WaitsOnlyFor(m_localSearch.get());
    m_pSearch->Cancel(error);
    if (!endsWebServiceOnly) m_nResult = ToSearchResult(error);
}

// --- The end

void CAtomicSearchObj::OnComplete() {
    m_bRunning = false;
    if (m_pSearch) {
        // A code set by a cancellation takes precedence over what the sources say.
        if (m_nResult == KNoError) m_nResult = GetOutcome();
        m_nResult = CatchOutOfMemory([this] { return Deliver(); });
        // The runner is still needed up to here, as Deliver reads the results from it. TellEnd
        // comes last, when sources and stores have been given back.
        m_pSearch->ReleaseFinished();
    }
    DeleteSearchables();
    m_selection.ReleaseStores();
    TellEnd();
}

TAlgErrors CAtomicSearchObj::GetLocalSearchError() const {
    return m_localSearch ? m_localSearch->GetError() : TAlgErrors::None;
}

// The web service comes on top of the others: that it has failed or is late counts only when nothing was found.
EApiResult CAtomicSearchObj::GetOutcome() const {
    const bool hasWebServiceFailed = GetLocalSearchError() != TAlgErrors::None;
    // A web service that has failed is passed along to be left out, so the code comes from the
    // last of the others to finish. If there is none, the outcome is KNoError, and Deliver brings
    // in the service's error if nothing was found.
    const ISearchable* const last = m_pSearch->GetLastFinished(hasWebServiceFailed ? m_localSearch.get() : nullptr);
    if (!last) return KNoError;
    if (last->GetError() != TAlgErrors::None) return ToSearchResult(last->GetError());
    const bool isCutOff = last->GetHint() == TAlgErrors::TooManyFound || last->GetHint() == TAlgErrors::NoneOfTooMany;
    return isCutOff ? KTooManyResults : KNoError;
}

// Answers the code to end with. What one searchable could not search is no failure when another has found something.
EApiResult CAtomicSearchObj::Deliver() {
    const bool isExcusable = m_nResult == KNotFound || m_nResult == KNoConnectivity;
    const bool mayHaveResults = m_nResult == KNoError || m_nResult == KTooManyResults || m_nResult == KSearchTimedOut;
    if (!isExcusable && !mayHaveResults) return m_nResult;
    if (!m_pSearch->MergeResultsIfDone() && GetAdminAreaCount() == 0) {
        return m_nResult ? m_nResult : ToSearchResult(GetLocalSearchError());
    }
    if (isExcusable) m_nResult = KNoError;
    return DeliverResults() ? m_nResult : KOutOfMemory;
}

bool CAtomicSearchObj::IsInSearchArea(const vec2i& point) const {
    return !m_pSearchArea || m_pSearchArea->Contains(Vec2iToGeoCoordinates(point));
}

int32_t CAtomicSearchObj::GetResultCount() const {
    return m_pSearch->GetResultCount();
}

bool CAtomicSearchObj::FillResult(int32_t index, CLandmarkImpl& landmark) {
    return m_pSearch->FillResult(index, landmark);
}

// Answers false only when the list cannot be had or an entry cannot be added. A target that is not
// set is no failure: the caller does not want landmarks then.
bool CAtomicSearchObj::DeliverLandmarks() {
    if (!m_target.IsSet()) return true;
    ILandmarkList* const list = m_target.Get();
    if (!list) return false;
    if (m_nResult == KSearchTimedOut) return true;  // the search has not put them in order

    // The limit applies to the results looked at, not to those delivered: of 12 found with a limit
    // of 10, two without valid coordinates leave 8.
    const int32_t count = std::min(GetResultCount(), m_preferences.maxResults);
    CLandmarkImpl found;
    for (int32_t i = 0; i < count; ++i) {
        // One object serves all results, so what the previous one has filled in must go first.
        found.Clear();
        if (!FillResult(i, found) || !found.GetQualifiedCoordinates().GetCoordinates().IsValid()) continue;
        if (list->Add(found)) return false;
        // No copy takes it along.
        if (auto* own = dynamic_cast<CLandmarkImpl*>(list->Get(list->GetCount() - 1))) {
            own->resultKind = found.resultKind;
        }
    }
    return true;
}
