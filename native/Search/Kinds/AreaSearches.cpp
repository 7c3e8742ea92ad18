/*
 * Answers searches for administrative areas and reports them as numbers in the session's pool. The
 * searches by area or keyword check the request in Run, set the preferences and start a step; its
 * result lies in m_areas after a keyword and in m_within after listing an area, and OnComplete
 * puts it into the pool. A report is CallBackStart with a count, then CallBackOneAdmin for an
 * area, then Finish. The merging search repeats the step, carrying its results and a queue of
 * cities from pass to pass until the room or the queue runs out.
 */
#include "native/Search/Kinds/AreaSearches.h"

#include "Platform/Core/Numbers.h"
#include "native/Log.h"

using namespace z48Api;
using EAreaParents = AdminCacheManager::EParents;

namespace {

constexpr int32_t kMostFound = 6000;  // by one search

}  // namespace

// --- At a position

int32_t CurrentAdminSearch::Run() {
    BRIDGE_LOG("SearchManager::GetCurrentAdmin +");
    if (!m_request.position.IsValid()) return Fail();
    if (!checkMapConnectionStatus(m_request.position)) return kAccepted;
    // A city that the session knows already is answered at once, inside Run, without a call to
    // GetCurrentAdmin.
    if (m_session.GetCurrentAreas().KnowsCityAt(m_session.GetAdminLookup(m_request.position))) {
        BRIDGE_LOG("SearchManager::Same Admin");
        OnCurrentAdmin();
        return kAccepted;
    }
    BRIDGE_LOG("SearchManager::Get currenct admin");
    return GetCurrentAdmin(m_isOnBoardOnly);
}

// Called from Run when the areas are known, and otherwise through the base class, whose hook it
// overrides. The announced count is the fixed number of levels, not the size of what AddTo
// returns.
void CurrentAdminSearch::OnCurrentAdmin() {
    constexpr int32_t kLevels = 4;
    const std::vector<int32_t> indices = m_session.GetCurrentAreas().AddTo(m_session.GetPool());
    m_report.CallBackStart(kLevels);
    for (const int32_t index : indices) m_report.CallBackOneAdmin(index);
    Finish();
}

// --- Inside an area

SearchCommand::TListener AdminEnumSearch::GetListener() {
    return {"Get currenct admin start", "Get currenct admin progress ",
            " AdminEnumProgressListener::NotifyComplete reason : "};
}

int32_t AdminEnumSearch::Run() {
    BRIDGE_LOG("SearchManager:: adminEnum isOnBoardOnly = %d", m_isOnBoardOnly);
    if (!checkMapConnectionStatus(std::nullopt)) return kAccepted;
    if (!PrepareStep(m_request.adminID)) return Fail();
    BRIDGE_LOG("_AdminEnum(currentLat currentLon) = (%d, %d)", z48Saturate<int>(m_request.position.latitude),
               z48Saturate<int>(m_request.position.longitude));
    BRIDGE_LOG("%d adminID", m_request.adminID);
    m_preferences->SetSwitchG(true);
    m_preferences->SetSwitchI(m_isOnBoardOnly);
    m_preferences->SetNumberA(kMostFound);

    BRIDGE_LOG("!!!Start Admin Enum");
    // No keyword goes with ESubAreas, since the step lists an area instead of matching names. Only
    // kFailed is passed on; any other result becomes kStarted.
    if (StartStep(GetListener(), TString(), IStepSearch::ESubAreas) == kFailed) return kFailed;
    BRIDGE_LOG("!!!Final Admin Enum");
    return kStarted;
}

// The announced count includes areas without a name, which the loop then skips, so it is an upper
// bound. With five areas, one of them nameless, Java is told five and gets four.
void AdminEnumSearch::OnComplete(int32_t) {
    BRIDGE_LOG("Enum admin complete");
    BRIDGE_LOG("2");
    m_report.CallBackStart(m_within->GetCount());
    BRIDGE_LOG("found %d admin areas", m_within->GetCount());
    int32_t number = 0;
    for (const IAdminArea& area : *m_within) {
        BRIDGE_LOG("processing admin area #%d", number++);
        if (area.GetName().GetLength() == 0) continue;
        m_report.CallBackOneAdmin(m_session.GetPool().addAdmin2Pool(area, m_request.adminID));
    }
    Finish();
}

// --- By keyword

bool AdminSearch::PrepareSearchAdmin() {
    // The engine finds the areas of all levels, of which only one is wanted.
    constexpr int64_t kFoundPerWanted = 10;
    if (!m_request.position.IsValid()) return false;
    BRIDGE_LOG("ELSE == matchType, do _SearchAdmin");
    if (!PrepareStep(m_request.adminID)) return false;
    BRIDGE_LOG("SearchManager::_SearchAdmin %d adminID", m_request.adminID);
    m_preferences->SetSwitchB(true);
    // The product is formed in 64 bits, so a large maxCount cannot overflow before the cap
    // applies. A maxCount of 50 asks for 500 areas; 1000 would give 10000 and is cut to 6000.
    m_preferences->SetNumberA(std::min<int64_t>(m_request.maxCount * kFoundPerWanted, kMostFound));
    return true;
}

int32_t AdminSearch::Run() {
    if (!PrepareSearchAdmin()) return Fail();
    BRIDGE_LOG("SearchManager::AS_RESULT_TYPE_CITY != resultType; adminSearchProgress");
    return StartStep({"Get AdminSearchProgressListener start", "Get AdminSearchProgressListener progress ",
                      " AdminSearchProgressListener::NotifyComplete reason : "},
                     m_request.keyword, IStepSearch::EAreas);
}

// The numbers must stand in the order of m_areas: CallBackAdminSearchResults and
// updateAdminSearchStatus use one position to read both lists.
std::optional<std::vector<int32_t>> AdminSearch::AddResultsToPool() {
    return m_session.GetPool().addList2AdminPool(*m_areas, m_request.adminID, EAreaParents::InList);
}

// Without a list, or when the pool takes none, the search ends with Finish alone and no
// CallBackStart is sent.
void AdminSearch::OnComplete(int32_t) {
    AdminCacheManager::dumpAdminList(m_areas.Get());
    if (!m_areas) return Finish();
    BRIDGE_LOG("AdminSearch complete");
    const auto indices = AddResultsToPool();
    BRIDGE_LOG("it is OK now %d", indices ? static_cast<int>(indices->size()) : -1);
    BRIDGE_LOG("searchManager->step2AdminAreaList is still OK, count = %d", m_areas->GetCount());
    if (indices) CallBackAdminSearchResults(*indices);
    Finish();
}

// Announces everything found but reports only matches on the wanted level, at most maxCount of
// them. With 30 found, four of them fitting, and a maxCount of 3, the start says 30 and three
// areas follow.
void AdminSearch::CallBackAdminSearchResults(const std::vector<int32_t>& indices) const {
    const auto count = static_cast<int32_t>(indices.size());
    BRIDGE_LOG("CallBackAdminSearchStart-1");
    BRIDGE_LOG("CallBackAdminSearchStart-2 count");
    BRIDGE_LOG("CallBackAdminSearchStart-3 count %d", count);
    m_report.CallBackStart(count);

    BRIDGE_LOG("found %d admin areas", count);
    for (int32_t i = 0, remaining = m_request.maxCount; i < count && remaining > 0; ++i) {
        BRIDGE_LOG("processing admin area #%d", i);
        const IAdminArea& area = *m_areas->Get(i);
        if (!area.IsMatch() || static_cast<int32_t>(area.GetLevel()) != m_request.matchType) continue;
        m_report.CallBackOneAdmin(indices[i]);
        --remaining;
    }
}

// --- Cities with their settlements

SearchCommand::TListener CityMergeSearch::GetListener() const {
    const std::string state = std::to_string(m_currentState);
    return {"Admin45MergeProgressListener start, state " + state, "Admin45MergeProgressListener progress ",
            " Admin45MergeProgressListener::NotifyComplete reason : ", ", state " + state, ", state : " + state};
}

// State 0 is the keyword pass; a higher one expands a city. OnComplete raises the state only while
// the queue holds a city, which is why searchAdminConti can take one without looking.
int32_t CityMergeSearch::Run() {
    if (m_currentState > 0) return searchAdminConti();
    if (!PrepareSearchAdmin()) return Fail();
    BRIDGE_LOG("SearchManager::AS_RESULT_TYPE_CITY == resultType; adminMergeProgress");
    return StartStep(GetListener(), m_request.keyword, IStepSearch::EAreas);
}

int32_t CityMergeSearch::searchAdminConti() {
    // The city leaves the queue before its step starts, and m_expandedCity keeps its number so
    // that updateAdmin45SearchResults can name it as the parent when the list comes back.
    m_expandedCity = m_cityQueue.back();
    m_cityQueue.pop_back();
    BRIDGE_LOG("Expand admin ID %d", m_expandedCity);
    if (!m_request.position.IsValid() || !PrepareStep(m_expandedCity)) return Fail();
    // PrepareSearchAdmin turned this switch on for the keyword pass; the passes that expand a city
    // run with it off.
    m_preferences->SetSwitchB(false);
    if (StartStep(GetListener(), TString(), IStepSearch::ESubAreas) == kFailed) return kFailed;
    BRIDGE_LOG("_searchAdminConti");
    return kAccepted;
}

// The state tells which list the finished pass has filled: m_areas for the keyword pass, m_within
// for a city. Only the keyword pass can end without a merged report; after it, a pass that cannot
// be added to the pool still leads to a report of what was gathered so far.
void CityMergeSearch::OnComplete(int32_t) {
    BRIDGE_LOG("SearchManager::searchManager->sAdminSearchPreference.currentState = %d", m_currentState);
    bool hasRoom = false;
    if (m_currentState == 0) {
        if (!m_areas) return Finish();
        AdminCacheManager::dumpAdminList(m_areas.Get());
        const auto indices = AddResultsToPool();
        if (!indices) return Finish();
        BRIDGE_LOG("searchManager->sAdminSearchPreference.listCount : %d", m_areas->GetCount());
        hasRoom = updateAdminSearchStatus(*indices);
    } else {
        AdminCacheManager::dumpAdminList(m_within.Get());
        hasRoom = updateAdmin45SearchResults();
    }
    BRIDGE_LOG("SearchManager::searchManager->sAdminSearchPreference.cityQueueIndex = %d",
               static_cast<int>(m_cityQueue.size()));
    if (!hasRoom || m_cityQueue.empty()) return CallbackMergeAdminResults();
    // Must come before Continue, because Run and the log texts of GetListener read the state of
    // the new pass.
    ++m_currentState;
    Continue();
}

// True while one more result fits. With 20 wanted, 19 results leave room and 20 do not; with 5000
// wanted, the list still stops at 1000.
bool CityMergeSearch::HasRoom(int64_t wanted) const {
    constexpr int64_t kMostMerged = 1000;
    return std::ssize(m_mergeResults) < std::min(wanted, kMostMerged);
}

bool CityMergeSearch::updateAdminSearchStatus(const std::vector<int32_t>& indices) {
    constexpr size_t kMostExpanded = 50;
    const int64_t wanted = m_request.maxCount;
    BRIDGE_LOG("sAdminSearchPreference.mergeResultIndex = %d", static_cast<int>(m_mergeResults.size()));
    if (!HasRoom(wanted)) return false;
    for (int32_t i = 0; i < std::ssize(indices); ++i) {
        const IAdminArea& area = *m_areas->Get(i);
        const bool isCity = area.GetLevel() == IAdminArea::TAdminLevel::City;
        if (!area.IsMatch() || (!isCity && area.GetLevel() != IAdminArea::TAdminLevel::Settlement)) continue;
        m_mergeResults.push_back(indices[i]);
        // Settlements may fill the list to twice the wanted number, while a city closes it as soon
        // as the single number is reached. With 10 wanted, twelve settlements pass, but a city in
        // thirteenth place is kept, ends the loop and is not queued.
        if (!HasRoom(isCity ? wanted : 2 * wanted)) return false;
        // Cities beyond the first 50 queued stay in the results but get no pass of their own,
        // which bounds the number of steps one search can cause.
        if (isCity && !area.IsLeaf() && m_cityQueue.size() < kMostExpanded) m_cityQueue.push_back(indices[i]);
    }
    return true;
}

// Appends the settlements of the expanded city. A settlement whose name matched the keyword may be
// in the list since the first pass, so numbers already there are left out.
bool CityMergeSearch::updateAdmin45SearchResults() {
    const auto indices = m_session.GetPool().addList2AdminPool(*m_within, m_expandedCity, EAreaParents::Root);
    if (!indices) return false;
    for (const int32_t index : *indices) {
        if (!HasRoom(m_request.maxCount)) return false;
        if (std::ranges::count(m_mergeResults, index) == 0) m_mergeResults.push_back(index);
    }
    return true;
}

// The start announces all merged results, though at most maxCount follow. As settlements may
// overfill the list, 10 wanted can mean a start with 15 and ten areas.
void CityMergeSearch::CallbackMergeAdminResults() {
    const auto count = static_cast<int32_t>(m_mergeResults.size());
    BRIDGE_LOG("CallbackMergeAdminStart count %d", count);
    m_report.CallBackStart(count);
    BRIDGE_LOG("CallbackMergeAdminResults : found %d admin areas", count);
    for (int32_t i = 0; i < std::min(count, m_request.maxCount); ++i) {
        BRIDGE_LOG("processing admin area #%d", i);
        m_report.CallBackOneAdmin(m_mergeResults[i]);
    }
    Finish();
}
