/*
 * Searches the indexes on the device for recent searches and saved places, without the engine.
 * Keywords are normalized and looked up by FindLocally, which yields hits with an id and a squared
 * distance; names are then read from the data file and, for the searches reported here, checked
 * again with matchRule1. Those searches report and finish inside Run, so there is no completion to
 * wait for. The free text search takes its saved places from wmNearbySearch as plain values
 * instead.
 */
#include "native/Search/Kinds/LocalSearches.h"

#include "native/LocalStore/Places/SearchEngineMgr.h"
#include "native/LocalStore/SearchUtils.h"
#include "native/Log.h"
#include "native/Search/Kinds/RecentCallbacks.h"

using namespace z48Api;
using SearchUtils::THit;

namespace {

constexpr size_t kLongestLocalName = 299;
constexpr uint32_t kAllWendmarkCategories = 0xFFFFFFFF;

// Cuts before normalizing, so text beyond the limit costs nothing and cannot affect the match.
std::u16string Normalize(std::u16string_view text, size_t longest = kLongestLocalName) {
    return SearchUtils::strNormalize(text.substr(0, longest));
}

// An absent result means that the lookup failed, an empty one that nothing was found. Callers
// treat the two differently, so they must not be merged here.
std::optional<std::vector<THit>> FindLocally(SearchUtils::ESource source, std::u16string_view keyword,
                                             TSearchPosition position) {
    SearchUtils::ssInit();
    auto hits =
        SearchUtils::ssKeywordSearch(source, keyword, TLdbPosition::FromDegrees(position.latitude, position.longitude));
    if (!hits) BRIDGE_LOG("SearchManager::search error : %d!!!", SearchCommand::kFailed);
    return hits;
}

int32_t CountWanted(std::span<const THit> hits, const TSearchRequest& request) {
    return std::min(static_cast<int32_t>(hits.size()), request.maxCount);
}

// Without those that have no place.
std::vector<THit> SortByDistance(std::vector<THit> hits) {
    // These must go first: a hit without a position carries a marker instead of a real distance
    // and would be sorted by it. Squared distances give the same order as plain ones, so no root
    // is needed.
    std::erase_if(hits, [](const THit& hit) { return hit.squaredDistance == THit::kNoDistance; });
    std::ranges::stable_sort(hits, {}, &THit::squaredDistance);
    return hits;
}

// Nothing is returned without a data file or a name. A missing external id is no obstacle and
// becomes 0.
std::optional<TWendmarkHit> ReadWendmark(const THit& hit) {
    const LdbDataFile* file = SearchEngineMgr::GetLdbDataFile();
    const auto name = file ? file->GetTable().GetName(hit.id) : std::nullopt;
    if (!name) return std::nullopt;
    return TWendmarkHit{TString(std::u16string(*name).c_str()),
                        static_cast<int32_t>(file->GetTable().GetExtId(hit.id).value_or(0)),
                        static_cast<int32_t>(Velmor::SquaredDistanceToMeters(hit.squaredDistance))};
}

// Keeps a hit when at least one of its category bits is in the mask: bits 0110 pass a mask of 0100
// but not one of 1000. A hit without categories counts as 0 and is dropped, and without a data
// file all are.
std::vector<THit> KeepCategories(std::vector<THit> hits, uint32_t mask) {
    const LdbDataFile* file = SearchEngineMgr::GetLdbDataFile();
    std::erase_if(hits, [&](const THit& hit) {
        return !file || (file->GetTable().GetCategories(hit.id).value_or(0) & mask) == 0;
    });
    return hits;
}

void filterWendmarkCategory(uint32_t mask, std::vector<THit>& hits) {
    BRIDGE_LOG("SearchManager::filterWendmarkCategory(0x%08X, %d, pu16ResultID, pu32ResultDis)", mask,
               static_cast<int>(hits.size()));
    // The full mask means no filter at all, so hits without any category survive it, which they
    // would not in KeepCategories.
    if (mask == kAllWendmarkCategories) return;
    if (!SearchEngineMgr::GetLdbDataFile()) {
        BRIDGE_LOG("SearchManager::failed to get LdbDataFile.");
        return;
    }
    hits = KeepCategories(std::move(hits), mask);
    BRIDGE_LOG("SearchManager:: count after filter = %d", static_cast<int>(hits.size()));
}

}  // namespace

// Closes before opening, so a call while the indexes are in use starts them afresh.
void OpenLocalIndexes() {
    SearchUtils::ssFinal();
    SearchUtils::ssInit();
}

void CloseLocalIndexes() {
    SearchUtils::ssFinal();
}

void RebuildLocalIndex(TCategoryCode::ESource source) {
    using enum SearchUtils::ESource;
    // Any source other than Wendmark is taken to mean the recent searches.
    SearchUtils::ssInvalidate(source == TCategoryCode::Wendmark ? Wendmark : Recent);
    SearchUtils::ssInit();
}

// The keyword's units must occur in the name in the same order, though not side by side, and
// blanks in the keyword are skipped. If normalizing leaves both as they are, "mn st" matches "main
// street" at positions 0, 3, 5 and 6, while "tm" fails because no m follows the first t. An empty
// keyword matches every name.
bool matchRule1(std::u16string_view normalizedKeyword, std::u16string_view name) {
    const std::u16string units = Normalize(name);
    size_t next = 0;
    for (const char16_t wanted : normalizedKeyword) {
        if (next == units.size()) return false;
        if (wanted == u' ') continue;
        next = units.find(wanted, next);
        // The step past the unit just found makes a doubled letter in the keyword need two in the
        // name.
        if (next++ == units.npos) return false;
    }
    return true;
}

// --- Recent searches

void ssBrowserRecent(SearchReport& report) {
    report.CallBackStart(SearchReport::kUnknownCount);
    CallBackRecentBrowserResults(report);
}

int32_t RecentSearch::Run() {
    BRIDGE_LOG("SearchManager::ssSearchRecent()+");
    const std::u16string keyword = Normalize(m_request.keyword.GetData());
    const auto hits = FindLocally(SearchUtils::ESource::Recent, keyword, m_request.position);
    if (!hits) return Fail();
    for (int i = 0; const THit& hit : *hits) BRIDGE_LOG("SearchManager::pu16ResultID[%d] = %d)", i++, hit.id);

    // Counted before matchRule1 has seen the names, so this is an upper bound on the matches.
    m_report.CallBackStart(CountWanted(*hits, m_request));
    CallBackRecentLocationResults(m_report, *hits, m_request.maxCount,
                                  [&](std::u16string_view name) { return matchRule1(keyword, name); });
    Finish();
    return kAccepted;
}

// --- Saved places

bool AsksForWendmarks(const TSearchRequest& request) {
    return SearchUtils::getWmCategoryMaskIds(request.categories) != 0;
}

// A failed lookup gives an empty list, so the free text search goes on with the engine alone.
// Names are not checked with matchRule1 here. Hits without a position or a name are passed over
// and do not count towards maxCount.
std::vector<TWendmarkHit> wmNearbySearch(const TSearchRequest& request) {
    constexpr size_t kLongestKeyword = 99;
    const std::vector<THit> hits = FindLocally(SearchUtils::ESource::Wendmark,
                                               Normalize(request.keyword.GetData(), kLongestKeyword), request.position)
                                       .value_or(std::vector<THit>());
    BRIDGE_LOG("_wmNearbySearch count :%d", CountWanted(hits, request));

    std::vector<TWendmarkHit> places;
    for (const THit& hit : SortByDistance(hits)) {
        if (std::ssize(places) == request.maxCount) break;
        BRIDGE_LOG("_wmNearbySearch distance : %d", static_cast<int>(hit.squaredDistance));
        std::optional<TWendmarkHit> place = ReadWendmark(hit);
        if (!place) continue;
        BRIDGE_LOG("_wmNearbySearch distance : %d", place->distance);
        places.push_back(std::move(*place));
    }
    return places;
}

int32_t WendmarkSearch::Run() {
    const bool isGrouped = m_request.groupingType == TSearchRequest::POI_CATEGORY_GROUPING;
    if (!isGrouped && m_request.groupingType != TSearchRequest::POI_NO_GROUPING) return Fail();
    BRIDGE_LOG(isGrouped ? "SearchManager::ssSearchWendmarkGrouping()" : "SearchManager::ssSearchWendmark()");
    // Kept in a member because CallBackWendmarkLocationResults needs the same form for matchRule1.
    m_normalizedKeyword = Normalize(m_request.keyword.GetData());
    auto hits = FindLocally(SearchUtils::ESource::Wendmark, m_normalizedKeyword, m_request.position);
    if (!hits) return Fail();

    const uint32_t mask = SearchUtils::getWmCategoryMaskIds(m_request.categories);
    isGrouped ? ssSearchWendmarkGrouping(*hits, mask) : ssSearchWendmark(std::move(*hits), mask);
    Finish();
    return kAccepted;
}

void WendmarkSearch::ssSearchWendmark(std::vector<THit> hits, uint32_t mask) const {
    filterWendmarkCategory(mask, hits);
    for (int i = 0; const THit& hit : hits) BRIDGE_LOG("SearchManager::pu16ResultID[%d] = %d", i++, hit.id);
    m_report.CallBackStart(CountWanted(hits, m_request));
    CallBackWendmarkLocationResults(hits, 0);
}

void WendmarkSearch::ssSearchWendmarkGrouping(const std::vector<THit>& hits, uint32_t mask) const {
    BRIDGE_LOG("SearchManager::total categories 0x%08X", mask);
    // The total is given as 0 here; each group announces its own count through StartCategoryGroup.
    m_report.CallBackStart(0);
    BRIDGE_LOG("SearchManager:: wendmark search count %d", static_cast<int>(hits.size()));
    for (int32_t category = 0; category < std::numeric_limits<uint32_t>::digits; ++category) {
        // Tests one bit of the mask at a time. A mask of 101 can fill groups 0 and 2, while for 1
        // the mask becomes 0 and nothing is kept. A place with both categories appears in both
        // groups.
        const std::vector<THit> group = KeepCategories(hits, mask & 1u << category);
        if (!group.empty()) CallBackWendmarkLocationResults(group, category);
    }
}

void WendmarkSearch::CallBackWendmarkLocationResults(const std::vector<THit>& hits, int32_t category) const {
    BRIDGE_LOG("JNIEngine::CallBackWendmarkLocationResults(count =%d, maxResult=%d, groupId=%08X)",
               static_cast<int>(hits.size()), m_request.maxCount, category);
    const int32_t groupId = TCategoryCode::Make(TCategoryCode::Wendmark, category);
    // Taken before hits without a position are removed and names are checked, so fewer places than
    // announced may follow.
    const int32_t count = CountWanted(hits, m_request);
    m_report.StartCategoryGroup(count, groupId);
    if (!SearchEngineMgr::GetLdbDataFile()) {
        BRIDGE_LOG("    Error: failed to get LdbDataFile.");
        return;
    }

    int32_t reported = 0;
    for (const THit& hit : SortByDistance(hits)) {
        if (reported == count) break;
        const std::optional<TWendmarkHit> place = ReadWendmark(hit);
        // A hit that cannot be read is matched as an empty name, so a keyword with any units left
        // after normalizing rejects it.
        if (!matchRule1(m_normalizedKeyword, place ? place->name.GetData() : u"")) continue;
        if (place) {
            BRIDGE_LOG("JNIEngine::CallBackWendmarkLocationResults %d", reported);
            m_report.CallBackOneWendmark(place->name, place->externalId, place->distance);
        } else {
            BRIDGE_LOG("    null name for lid %d", hit.id);
        }
        ++reported;
    }
    m_report.EndCategoryGroup(groupId);
}
