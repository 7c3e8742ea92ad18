/*
 * Runs one location search at a time on a thread of its own. StartSearch copies the request and
 * the route ahead, marks the engine busy and starts the thread. There Execute completes the
 * request, gets the reader's caches and lets Search pick the search class for the kind of request.
 * OnExit then reports the end and clears the busy flag. The caller and the thread share m_status,
 * m_results and m_map, so these may be replaced only when the thread has ended.
 */
#include "SearchSys/src/Location/PRLocation.h"

#include "Platform/Core/Assert.h"
#include "Platform/Core/Exception.h"
#include "Platform/Core/Log.h"
#include "Platform/Core/Numbers.h"
#include "Platform/Time/Chronometer.h"
#include "SearchSys/src/Common/SearchSys.h"
#include "SearchSys/src/Location/Nearby/AlongRouteSearch.h"
#include "SearchSys/src/Location/Nearby/AreasAtPoint.h"
#include "SearchSys/src/Location/Nearby/AroundPointSearch.h"
#include "SearchSys/src/Location/Nearby/ProximitySearch.h"
#include "SearchSys/src/Location/Nearby/ReverseMatch.h"
#include "SearchSys/src/Location/ResultPlace.h"
#include "SearchSys/src/Location/ServerResults.h"
#include "SearchSys/src/Location/Steps/StepSearch.h"
#include "SearchSys/src/Location/Text/FullTextSearch.h"

std::unique_ptr<CLocationEngine> CLocationEngine::Create() {
    return std::unique_ptr<CLocationEngine>(new CLocationEngine);
}

CLocationEngine::~CLocationEngine() {
    // The thread uses the map and the members of this object, so it must have ended before the map
    // is given back.
    Cancel();
    Join();
    if (m_map) C3DFile::DeleteInstance(m_map, m_map->GetMapId());
}

bool CLocationEngine::Init(IReader* reader, IUIString* strings, uint32_t mapId, bool noMap) {
    if (noMap || mapId == kNoMap) return true;
    // The new instance is fetched before the old one is given back, so the engine holds the map
    // throughout when the id is the same. The search thread isn't waited for, so this must not be
    // called while a search runs.
    C3DFile* const map = C3DFile::GetInstance(mapId);
    if (m_map) C3DFile::DeleteInstance(m_map, m_map->GetMapId());
    m_map = map;
    // Routes and other searches may be reading it. A route of the map server may have it from before it was open.
    return Z48_LOG_UNLESS(map->GetReader() == reader || map->Init(reader, strings), "Error initialization db reader!");
}

bool CLocationEngine::SetCategoryFilter(int32_t category, bool wanted) {
    if (category == kAllCategories) {
        m_categories.fill(wanted ? UINT8_MAX : 0);
        return true;
    }
    if (!Z48_ASSERT_AS(category >= 0 && category < TLocationData::kCategories, "false")) return false;
    // One bit for each category, eight to a byte: category 11 is bit 3 of byte 1. The bit is
    // cleared first and then set to the wanted value.
    uint8_t& bits = m_categories[category / 8];
    bits = static_cast<uint8_t>((bits & ~(1 << category % 8)) | wanted << category % 8);
    return true;
}

bool CLocationEngine::StartSearch(const TSearchInput& input, IProgress* progress) {
    if (!m_map || !m_map->GetReader() || IsBusy()) return false;
    // OnExit clears the busy flag while the thread is still running its last steps. It must be
    // gone before the status and the results are reset.
    WaitForThread();
    m_status.nResultState = -1;
    m_status.bCancel = false;
    m_status.nError = m_status.nHint = TAlgErrors::None;
    Reset();
    TakeRequest(input);
    m_progress = progress;

    // Set before the start, because a short search could reach OnExit first, and the flag would
    // then stay set for good. If the thread doesn't start, it is taken back here.
    m_status.bBusy = true;
    if (Start()) return true;
    m_status.bBusy = false;
    return false;
}

void CLocationEngine::TakeRequest(const TSearchInput& input) {
    constexpr int32_t kLongestText = 100;
    m_input = input;
    // The caller packs two values into the type: 0x23 means order 2 and kind 3.
    m_input.order = input.type >> 4 & 0xF;
    m_input.type &= 0xF;
    // An unset place must stay unset, as a converted one could look like a real place. The
    // absolute form is kept beside the map-relative one.
    if (IsPlaceSet(input.place)) {
        m_input.absolutePlace = input.place;
        m_input.place = m_map->ToMapRelative(input.place);
    }
    // A degenerate rectangle stands for none and is left as it is.
    if (!input.rect.IsDegenerate()) {
        m_input.rect = {m_map->ToMapRelative(input.rect.GetMin()), m_map->ToMapRelative(input.rect.GetMax())};
    }
    if (m_input.text.GetLength() > kLongestText) m_input.text.SetLength(kLongestText - 1);
    const bool followsRoute = m_input.type == TSearchInput::AlongRoute && m_routing;
    // Copied on the caller's thread, before the search starts. Other kinds of search get an empty
    // route, so that none is left over from an earlier request.
    m_route = followsRoute ? GetRouteAhead(*m_routing, input.firstRouteLink, input.routeMetres) : TRouteAhead();
}

void CLocationEngine::Cancel() {
    // The flag comes before the wait, since the search checks it to stop early. When this returns,
    // the thread has ended.
    m_status.bCancel = true;
    m_status.nError = TAlgErrors::SearchCancelled;
    WaitForThread();
}

void CLocationEngine::WaitForThread() {
    constexpr uint32_t kStep = 10;
    while (IsStarted()) WaitForEnd(kStep);
}

bool CLocationEngine::ComputeLocationInfo(vec2i& position, const TLocationData& item, bool storedPositions) const {
    // Works with the last request taken, so its answer belongs to the results of that search.
    return m_map && CResultPlace(*m_map, m_input).ComputeLocationInfo(position, item, storedPositions);
}

bool CLocationEngine::Load(z48PStream& stream) {
    // What an earlier search left is dropped before the stream is read.
    Reset();
    return ReadServerResults(stream, m_results, m_status);
}

bool CLocationEngine::Save(z48PStream& stream, const TServerForm& form) {
    return WriteServerResults(stream, m_results, m_status, m_input, form);
}

void CLocationEngine::SetFailure(TAlgErrors error) {
    Reset();
    m_status.nResultState = 0;
    m_status.nError = error;
    m_status.nHint = TAlgErrors::NoneFound;
}

// On the thread of the search.

void CLocationEngine::Execute() {
    if (m_progress) {
        m_progress->NotifyStart();
        m_progress->SetRange(100, 1);
        m_progress->NotifyProgress(1);
    }
    // Logged before CompleteRequest, so the log shows which values the caller gave. The place is
    // map-relative already, and the kind no longer has the order in it.
    LogRequest();
    CompleteRequest();

    z48PChronometer time;
    time.Start();
    IReader& reader = *m_map->GetReader();
    // A search needs larger caches than the engine keeps at rest. Without them nothing is
    // searched, but the thread is released and the resting size restored all the same.
    const bool hasCaches = reader.AttachThread(kCachesAtWork.files, kCachesAtWork.regions, true);
    if (hasCaches) Search();
    m_map->ReleaseThread();
    reader.AttachThread(kCachesAtRest.files, kCachesAtRest.regions, false);
    // OnExit reads this to tell a search that ran from one that never got its memory.
    m_hasSearched = hasCaches;
    if (!m_hasSearched) return;
    constexpr int32_t kItemSize = 540;  // as the log has always counted
    const int32_t count = m_results.GetItemCount();
    Z48_LOG(Info, "Search time %d ms. Found %i locations with memory %i",
            z48Saturate<int32_t>(time.GetElapsed(z48PChronometer::Milliseconds)), count, count * kItemSize);
    Z48_LOGW(Info, u"Hint: %s", GetAlgErrorText(GetHint()));
}

// Also when there was no memory for the thread or its caches, and nothing was searched.
void CLocationEngine::OnExit() {
    // The exchange also resets the flag for the next search.
    if (!std::exchange(m_hasSearched, false)) m_status.nError = TAlgErrors::NoMemoryForSearch;
    if (m_progress) {
        m_progress->NotifyProgress(100);
        m_progress->NotifyComplete();
    }
    // Comes last: once it is cleared, StartSearch accepts the next request, which would replace
    // the progress object used above.
    m_status.bBusy = false;
}

void CLocationEngine::LogRequest() const {
    Z48_LOG(Info, "Search type = %d", m_input.type);
    Z48_LOG(Info, "Search scenario = %d", m_input.scenario);
    Z48_LOG(Info, "Search POI = %s", m_input.WantsPois() ? "YES" : "NO");
    Z48_LOG(Info, "Search Address = %s", m_input.WantsAddresses() ? "YES" : "NO");
    Z48_LOGW(Info, u"Search string = %s", m_input.text.c_str());
    Z48_LOG(P, "Reference point = %d, %d", m_input.place.x, m_input.place.y);
    Z48_LOG(Info, "Max results = %d", m_input.maxResults);
    Z48_LOG(Info, "Input country = %d", m_input.area.country);
    Z48_LOG(Info, "Input area = %d", m_input.area.offset);
}

void CLocationEngine::CompleteRequest() {
    constexpr int32_t kTextDistance = 200000, kOtherDistance = 200;
    m_input.area.parentRef = -1;
    // INT32_MAX means that the caller gave no limit. A search by text then gets 200000, the others
    // 200.
    if (m_input.maxDistance == INT32_MAX) {
        m_input.maxDistance = m_input.type == TSearchInput::Text ? kTextDistance : kOtherDistance;
    }
}

// Each kind of search leaves its outcome in the status.
void CLocationEngine::Search() try {
    CSearchContext context(m_input, m_status, m_results, *m_map, m_patterns, m_progress);
    // Comes before the choice of the search, since the searches read the country from the context.
    context.country = m_patterns.PrepareSearchString(m_input, context.files);
    switch (m_input.type) {
        case TSearchInput::Text:
            CFullTextSearch(context).SearchLocationsMultiMap();
            break;
        case TSearchInput::AroundPoint:
            SearchAroundPoint(context);
            break;
        case TSearchInput::AlongRoute:
            Z48_LOG(Info, "Location searching started along route");
            CAlongRouteSearch(context, m_route, m_categories).SearchPOIAlongRoute();
            // Reads the copy of the route made in TakeRequest, not the routing engine.
            break;
        case TSearchInput::Proximity:
            Z48_LOG(Info, "Location searching started after string in proximity");
            CProximitySearch(context).SearchLocationsProximity();
            break;
        case TSearchInput::ReverseMatch:
            Z48_LOG(Info, "Location searching started for a reverse-match using provided coordinates");
            CReverseMatch(context).SearchForReverseMatch();
            break;
        case TSearchInput::Step:
            SearchStep(context);
            break;
        default:
            Z48_LOG(Error, "Invalid search option!");
    }
    // The map's record of an area does not tell its country, which is what a search by text is then kept to.
    for (TAdminData& area : m_results.GetAdmins()) {
        area.countryCode = TLanguageCode::Pack(context.files.GetCountryCode(context.reader.GetRegionOfAdmin(area)));
    }
} catch (const std::bad_alloc&) {
    // Running out of memory is caught here, so that Execute still goes on to release the thread
    // and shrink the caches. The context is already destroyed at this point, which is why the
    // status is set directly.
    Z48_RAISE(excMemory, 0);
    Reset();
    m_status.nError = TAlgErrors::NoMemoryForSearch;
    m_status.nHint = TAlgErrors::NoneFound;
}

void CLocationEngine::SearchAroundPoint(CSearchContext& context) {
    Z48_LOG(Info, "Location searching started around point.");
    // The mask is compared as a whole: areas together with anything else are not handled by this
    // branch.
    if (m_input.resultMask == TSearchInput::OnlyAreas) {
        CAreasAtPoint(context).SearchAdminAroundPoint();
    } else if (m_input.WantsPois()) {
        CAroundPointSearch(context, m_categories).SearchPOIAroundPoint();
    } else {
        Z48_LOG(Error, "SearchPOIAroundPoint invoked with POI not selected. Check your API calls");
        context.Fail(TAlgErrors::InvalidSearch);
    }
}

void CLocationEngine::SearchStep(CSearchContext& context) {
    // Here the flag only chooses the log text. The step search gets the scenario with the context.
    if (m_input.scenario & TSearchInput::AddressMode) {
        Z48_LOG(Info, "Location searching started in address mode");
    } else {
        Z48_LOG(Info, "Location searching started in guided mode");
    }
    // Refused before the step search is created, with an invalid search as the outcome.
    if (m_input.scenario & TSearchInput::WorldCities) {
        Z48_LOG(Error, "World city search not implemented for offline mode");
        context.Fail(TAlgErrors::InvalidSearch);
        return;
    }
    z48PChronometer time;
    time.Start();
    CStepSearch(context).SearchLocationsStep();
    Z48_LOGW(Info, u"SearchLocationsStep for [%s] took %.2fms", m_input.text.c_str(),
             time.GetElapsed(z48PChronometer::Milliseconds));
}
