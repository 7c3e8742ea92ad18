/*
 * Starts one request on the added searchables, keeps track of which still run, and holds the
 * merged list of their results. A searchable moves from m_ActiveSearchables to
 * m_FinishedSearchables in OnSearchableFinished, which it calls itself as its listener or which
 * Poll calls for it. Merging has to wait until the active list is empty. Merged entries point into
 * the sources of the searchables, so these must stay alive, and the entries are cleared before the
 * maps are given back.
 */
#include "Engine/ApiImpl/Search/Search.h"

#include <algorithm>

#include "Engine/ApiImpl/Search/ResultMerger.h"
#include "Engine/ApiImpl/Values/LandmarkImpl.h"
#include "Platform/Core/Assert.h"

void CSearch::Reset() {
    Z48_ASSERT_AS(m_ActiveSearchables.empty() && m_FinishedSearchables.empty(),
                  "!m_ActiveSearchables.size() && !m_FinishedSearchables.size()");
    m_ActiveSearchables.clear();
    m_FinishedSearchables.clear();
    m_merged.clear();
    // Once a searchable has started, its end can be noted without memory.
    m_ActiveSearchables.reserve(m_Searchables.size());
    m_FinishedSearchables.reserve(m_Searchables.size());
}

void CSearch::TellLimits(ISearchable& searchable) const {
    if (m_maxDistance > 0) searchable.SetMaxDistance(m_maxDistance);
    if (m_maxResults > 0) searchable.SetMaxResults(m_maxResults);
}

void CSearch::SearchText(const z48Api::IString& text) {
    Reset();
    const z48ApiImpl::CStringImpl wanted(text);
    for (ISearchable* searchable : m_Searchables) {
        // It is listed before it starts, because a search may end within the call, as that of the
        // world cities does. OnSearchableFinished would not find it otherwise.
        m_ActiveSearchables.push_back(searchable);
        // An x of INT32_MAX counts as no position and is not passed on.
        if (m_position && m_position->x != INT32_MAX) searchable->SetPosition(*m_position);
        TellLimits(*searchable);
        searchable->AsyncSearchText(wanted, this);
    }
}

// The point goes along with the call itself, so m_position plays no part here.
void CSearch::SearchAround(const vec2i& point, const z48Api::IString& text) {
    Reset();
    z48ApiImpl::CStringImpl wanted(text);
    for (ISearchable* searchable : m_Searchables) {
        m_ActiveSearchables.push_back(searchable);
        TellLimits(*searchable);
        searchable->AsyncSearchAround(point, this, &wanted);
    }
}

bool CSearch::Poll() {
    // The loop runs over m_Searchables because OnSearchableFinished erases from the active list.
    // One that has already told of its end is no longer active and is not ended twice.
    for (ISearchable* searchable : m_Searchables) {
        const bool isActive = std::ranges::count(m_ActiveSearchables, searchable) > 0;
        if (isActive && searchable->IsFinished() && searchable->IsResultReady()) OnSearchableFinished(*searchable);
    }
    return m_ActiveSearchables.empty();
}

void CSearch::OnSearchableFinished(ISearchable& searchable) {
    Z48_ASSERT_AS(!m_ActiveSearchables.empty(), "m_ActiveSearchables.size() > 0");
    const auto active = std::ranges::find(m_ActiveSearchables, &searchable);
    if (!Z48_ASSERT_AS(active != m_ActiveSearchables.end(), "false")) return;
    m_ActiveSearchables.erase(active);
    m_FinishedSearchables.push_back(&searchable);
}

// Cancelling does not itself change the lists: a searchable counts as finished once it has told so
// or Poll has seen its end.
void CSearch::Cancel(TAlgErrors error) {
    // One may tell of its end meanwhile.
    for (ISearchable* searchable : m_Searchables) {
        if (std::ranges::count(m_ActiveSearchables, searchable) > 0) searchable->Cancel(error);
    }
}

const ISearchable* CSearch::GetLastFinished(const ISearchable* except) const {
    // The list is in the order of ends, so the search runs from the back. A null exception leaves
    // nobody out.
    const auto last = std::find_if(m_FinishedSearchables.rbegin(), m_FinishedSearchables.rend(),
                                   [except](const ISearchable* searchable) { return searchable != except; });
    return last == m_FinishedSearchables.rend() ? nullptr : *last;
}

bool CSearch::MergeResultsIfDone() {
    if (!m_ActiveSearchables.empty() || m_FinishedSearchables.empty()) return false;
    return CResultMerger(m_owner, m_merged).MergeResults(m_FinishedSearchables);
}

bool CSearch::FillResult(int32_t index, z48ApiImpl::CLandmarkImpl& landmark) const {
    if (index < 0 || index >= GetResultCount()) return false;
    // The index counts in the merged list, the one in the entry counts in its source: result 0
    // here may be result 3 there.
    const TResult& result = m_merged[static_cast<size_t>(index)];
    return result.source->FillResult(result.index, landmark, ISearchResultSource::kAllFields);
}

void CSearch::ReleaseFinished() {
    m_merged.clear();
    for (ISearchable* searchable : m_FinishedSearchables) searchable->ReleaseMap();
}
