// Runs one request over several searchables at once, and makes one ordered list of their answers.
//
//     search.AddSearchable(model);
//     search.SearchText(text);
//     ...                           // until Poll answers true
//     if (search.MergeResultsIfDone()) search.FillResult(0, landmark);
//     search.ReleaseFinished();
//
// Engine thread only: searchables that work elsewhere are polled.
#pragma once

#include <optional>

#include "Engine/ApiImpl/Search/Searchable.h"
#include "Platform/Core/Z48Std.h"

class ISearchOwner {
public:
    // Other results are dropped.
    virtual bool IsInSearchArea(const vec2i& point) const = 0;

protected:
    ~ISearchOwner() = default;
};

class CSearch final : public z48PHeapObject, private ISearchListener {
public:
    explicit CSearch(const ISearchOwner& owner) : m_owner(owner) {}

    // It stays its caller's.
    void AddSearchable(ISearchable& searchable) { m_Searchables.push_back(&searchable); }
    bool HasSearchables() const { return !m_Searchables.empty(); }

    // Searchables are told only what has been set, and no limit of 0 or less.
    void SetPosition(const vec2i& point) { m_position = point; }
    void SetMaxDistance(int32_t metres) { m_maxDistance = metres; }
    void SetMaxResults(int32_t count) { m_maxResults = count; }

    void SearchText(const z48Api::IString& text);
    void SearchAround(const vec2i& point, const z48Api::IString& text);

    // True when all have finished.
    bool Poll();
    // Waits for the threads of those that have one.
    void Cancel(TAlgErrors error);
    // Null before the first one.
    const ISearchable* GetLastFinished(const ISearchable* except) const;
    bool WaitsOnlyFor(const ISearchable* searchable) const {
        return m_ActiveSearchables.size() == 1 && m_ActiveSearchables.front() == searchable;
    }

    // False while some still search, and when none has found anything.
    bool MergeResultsIfDone();
    int32_t GetResultCount() const { return static_cast<int32_t>(m_merged.size()); }
    // False when there is no such result.
    bool FillResult(int32_t index, z48ApiImpl::CLandmarkImpl& landmark) const;
    // The results go with the maps.
    void ReleaseFinished();

    struct TResult {
        ISearchResultSource* source;
        int32_t index;
    };

private:
    using TSearchables = z48std::vector<ISearchable*>;

    void Reset();
    void TellLimits(ISearchable& searchable) const;
    void OnSearchableFinished(ISearchable& searchable) override;

    const ISearchOwner& m_owner;
    TSearchables m_Searchables;
    TSearchables m_ActiveSearchables;
    TSearchables m_FinishedSearchables;  // in the order of their ends
    z48std::vector<TResult> m_merged;

    std::optional<vec2i> m_position;
    int32_t m_maxDistance = 0;
    int32_t m_maxResults = 0;
};
