#include "SearchSys/src/Location/Text/FullTextSearch.h"

#include <algorithm>

#include "Platform/Core/Log.h"
#include "SearchSys/src/Location/Nearby/ProximitySearch.h"
#include "SearchSys/src/Location/Steps/Places/PointSearch.h"
#include "SearchSys/src/Location/Text/CandidateFill.h"
#include "SearchSys/src/Location/Text/FoundCandidates.h"
#include "SearchSys/src/Location/Text/LocationReading.h"

CFullTextSearch::CFullTextSearch(CSearchContext& context, uint32_t mostCandidates)
    : m_context(context), m_rules(context), m_countries(context), m_hits(context, m_search), m_table(mostCandidates) {}

bool CFullTextSearch::SearchLocationsMultiMap() {
    m_context.input.area.country = TAdminData::kNoCountry;
    Z48_LOGW(Info, u"Location searching started after string [%s]", m_context.input.text.c_str());
    const bool isDone = SearchFilesOrTiles();
    m_context.files.Clear();
    return Z48_LOG_UNLESS(isDone, "SearchLocationsMultiMap failed!");
}

bool CFullTextSearch::SearchFilesOrTiles() {
    if (!m_context.LoadFiles(m_context.country.id)) return m_context.Fail(TAlgErrors::SearchFailed);
    // Who names a country that is installed means it, wherever he is looking.
    const bool hasFiles = m_context.files.GetCount() > 0;
    const bool isCountryInstalled = hasFiles && m_context.country.id != IMapLocationFiles::kAnyCountry;
    const bool isOutside = !isCountryInstalled && m_context.IsOutsideLocationsArea();
    m_context.progress.SetStages(isOutside + hasFiles);
    m_context.progress.NextStage();
    if (isOutside) {
        m_context.input.type = TSearchInput::Proximity;
        CProximitySearch(m_context).SearchLocationsProximity();
        m_context.results.RemoveDuplicates(true);
    } else if (hasFiles) {
        SearchLocations();
    }
    m_context.status.nResultState = 0;
    m_context.results.CutItems(m_context.input.maxResults);
    return m_context.GoesOn();
}

void CFullTextSearch::SearchLocations() {
    z48PWString& text = m_context.input.text;
    text.Trim();
    m_context.map.SetScript(0);
    m_context.progress.ReportProgress(2);
    if (!FindCandidates() || !ReadResults()) {
        m_context.results.Clear();
        if (!m_context.IsInvalidInput()) {
            Z48_LOGW(Error, u"Execute(): try-catch: Location(%s) searching failed!", text.c_str());
        }
    }
    m_context.progress.ReportProgress(100);
    m_context.SetHint(m_context.results.GetItemCount() > 0);
}

// Each repetition moves the state of a Han text on, or uses up the one retry.
bool CFullTextSearch::FindCandidates() {
    TFuncResult result = TFuncResult::Again;
    while (result == TFuncResult::Again) result = RunPass();
    return result == TFuncResult::Done;
}

CFullTextSearch::TFuncResult CFullTextSearch::RunPass() {
    m_found.clear();
    const size_t savedBefore = m_search.saved.size();
    if (!SplitTokens() || !m_context.GoesOn()) return TFuncResult::Failed;
    m_context.progress.ReportProgress(4);
    if (!m_countries.StoreLsdRangesForTokens(m_search.tokens.list) || !m_hits.CountTokenHits())
        return TFuncResult::Failed;
    const TFuncResult result = m_hits.ChooseLeader() ? CollectCandidates() : GoOnWithoutHits(false);
    if (result == TFuncResult::Failed || (m_search.cj.areRulesApplied && !ListAllFilesAgain(savedBefore))) {
        return TFuncResult::Failed;
    }
    return result == TFuncResult::Done && SavesForAnotherPass() ? TFuncResult::Again : result;
}

// A country in front of a Han text has left only its own files listed. Candidates tell their files by places in the
// list, and those of all passes are read together: the ones of this pass get their places among all files.
bool CFullTextSearch::ListAllFilesAgain(size_t savedBefore) {
    const auto identifyFiles = [&files = m_context.files] {
        z48std::vector<std::pair<uint32_t, int64_t>> list;
        for (int32_t i = 0; i < files.GetCount(); ++i) {
            list.emplace_back(files.GetSections(i).region, files.GetSections(i).begin);
        }
        return list;
    };
    const auto ofPass = identifyFiles();
    if (!m_context.LoadFiles(m_context.country.id)) return m_context.Fail(TAlgErrors::SearchFailed);
    const auto all = identifyFiles();
    if (all == ofPass) return true;

    const auto renumber = [&](TCandidates& candidates, size_t first) {
        for (TLocMainIndex& candidate : std::span(candidates).subspan(first)) {
            candidate.key.file =
                static_cast<uint32_t>(std::ranges::find(all, ofPass[candidate.key.file]) - all.begin());
        }
        // The tag of the search may name another country.
        std::erase_if(candidates, [&](const TLocMainIndex& candidate) { return candidate.key.file == all.size(); });
    };
    renumber(m_found, 0);
    renumber(m_search.saved, savedBefore);
    return true;
}

bool CFullTextSearch::SplitTokens() {
    TCJSearch& cj = m_search.cj;
    const z48PWString& typed = m_context.input.text;
    z48PWString text = typed;
    if (cj.state != ELOC_CJ_SEARCH_LAST && !m_rules.ApplyCJAdminRules(text, cj)) return false;
    m_search.tokens = SplitSearchTokens({text, cj.IsByCharacters() ? z48PWTextRef(typed) : z48PWTextRef()});
    return !m_search.tokens.list.empty() || m_context.Fail(TAlgErrors::InvalidSearch);
}

CFullTextSearch::TFuncResult CFullTextSearch::CollectCandidates() {
    constexpr int32_t kLongestShortForm = 3;
    if (!m_table.ReserveCandidates(m_search.tokens.list[0].hits)) {
        m_context.Fail(TAlgErrors::NoMemoryForSearch);
        return TFuncResult::Failed;
    }
    m_context.progress.ReportProgress(8);
    if (!CCandidateFill(m_context, m_search, m_hits, m_countries, m_table).FillUpHashTableCoreSL()) {
        return TFuncResult::Failed;
    }
    m_found = m_table.TakeEntries();
    const bool isShortForm = m_search.tokens.list[0].text.GetLength() <= kLongestShortForm;
    CFoundCandidates found(m_context, m_search, m_countries, m_found);
    if (!found.DetermineNumLocFound()) return TFuncResult::Failed;
    if (MayHaveMissedOthers(isShortForm)) return TryWithSecondRarest(isShortForm);
    if (m_ofRarest.count > 0) CompareWithRarest();
    if (m_found.empty() && m_search.saved.empty()) return GoOnWithoutHits(true);
    m_mostFound = std::max(m_mostFound, m_found.size());
    found.LimitCandidates();
    m_context.progress.ReportProgress(35);
    return TFuncResult::Done;
}

// Where nothing has all words, the rarest may be a short form that one name happens to have: "Tv. da Paz" must not be
// all that is found for "Tv. da Bouça". Of two words, one alone tells too little, unless the other is such a form.
bool CFullTextSearch::MayHaveMissedOthers(bool isShortForm) const {
    const int32_t words = m_search.CountHitTokens();
    return m_search.retry == TTextSearch::ERetry::None && !m_search.cj.areRulesApplied && !m_found.empty() &&
           m_search.saved.empty() && m_search.mostMatched < words && !m_table.IsCapped() && (words > 2 || isShortForm);
}

CFullTextSearch::TFuncResult CFullTextSearch::TryWithSecondRarest(bool isShortForm) {
    m_ofRarest = {m_found.size(), m_search.mostMatched, isShortForm};
    m_search.saved = std::exchange(m_found, {});
    m_search.retry = TTextSearch::ERetry::WithSecondRarest;
    return TFuncResult::Again;
}

// What the rarest has led to stays even where others have more words: who names a street and the town beside its own
// means that street. Nor may all that begins with "Rue de" push "Rue Lascaris" out of the list.
void CFullTextSearch::CompareWithRarest() {
    const bool fillsList = m_found.size() > m_context.input.maxResults;
    if (m_search.mostMatched < m_ofRarest.mostMatched || (fillsList && !m_ofRarest.isShortForm)) {
        m_found.clear();
        return;
    }
    std::ranges::sort(m_found, {}, &TLocMainIndex::key);
    const auto isFoundAgain = [&](const TLocMainIndex& candidate) {
        return std::ranges::binary_search(m_found, candidate.key, {}, &TLocMainIndex::key);
    };
    TCandidates& saved = m_search.saved;
    const auto end = saved.begin() + static_cast<std::ptrdiff_t>(m_ofRarest.count);
    saved.erase(std::remove_if(saved.begin(), end, isFoundAgain), end);
}

CFullTextSearch::TFuncResult CFullTextSearch::GoOnWithoutHits(bool mayRetry) {
    if (m_search.cj.AdvanceNoHitState(m_context.input.WantsPois())) return TFuncResult::Again;
    if (!m_search.saved.empty()) return TFuncResult::Done;
    if (mayRetry && m_search.retry == TTextSearch::ERetry::None) {
        m_search.retry = TTextSearch::ERetry::WithSecondRarest;
        return TFuncResult::Again;
    }
    m_context.Fail(TAlgErrors::InvalidSearch);
    return TFuncResult::Failed;
}

// A Han text that is no address may be the name of a point of interest as well, parted in another way.
bool CFullTextSearch::SavesForAnotherPass() {
    TCJSearch& cj = m_search.cj;
    if (!cj.areRulesApplied || cj.hasAddressNumber || !m_context.input.WantsPois() ||
        cj.state >= ELOC_CJ_SEARCH_ADMIN_RULE2_WORD || m_mostFound + m_search.saved.size() >= TTextSearch::kMostSaved) {
        return false;
    }
    for (const TLocMainIndex& candidate : m_found) m_search.Save(candidate);
    return cj.AdvanceNoHitState(true);
}

bool CFullTextSearch::ReadResults() {
    CSortIndex index(m_context, m_search);
    if (!index.BuildSortIndex(std::move(m_found))) return false;
    m_context.progress.ReportProgress(50);
    CImportantLocations important(m_context.results, m_search.tokens.list, m_context.edition.listsBestOfEachKindFirst);
    if (!CLocationReading(m_context, m_search, important).ReadLocationsSL(index.Get())) return false;
    m_context.progress.ReportProgress(80);
    m_context.results.RemoveDuplicates(false);
    OrderResults(important);
    m_context.progress.ReportProgress(90);
    return true;
}

void CFullTextSearch::OrderResults(CImportantLocations& important) {
    CSearchResults& results = m_context.results;
    if (m_context.input.order == TSearchInput::kNearestFirst) {
        results.Sort(CSearchResults::EOrder::RankAndDistance);
        return;
    }
    results.Sort(CSearchResults::EOrder::Mark);
    if (!important.PlaceImportantLocations(m_context.input.maxResults)) return;
    results.Sort(CSearchResults::EOrder::Mark);
    CPointSearch(m_context).CompleteMarkedResult();
}
