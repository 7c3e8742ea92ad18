// The searches that answer administrative areas.
#pragma once

#include <vector>

#include "native/Search/SearchCommand.h"

// The country, state, county and city at a position.
class CurrentAdminSearch final : public SearchCommand {
public:
    using SearchCommand::SearchCommand;

private:
    int32_t Run() override;
    void OnCurrentAdmin() override;
};

// What lies in an area, or the countries.
class AdminEnumSearch : public SearchCommand {
public:
    using SearchCommand::SearchCommand;

protected:
    int32_t Run() override;
    void OnComplete(int32_t code) override;
    static TListener GetListener();
};

// The areas of one level whose names match a keyword.
class AdminSearch : public SearchCommand {
public:
    using SearchCommand::SearchCommand;

protected:
    int32_t Run() override;
    void OnComplete(int32_t code) override;
    // False when the request is no good.
    bool PrepareSearchAdmin();
    // The numbers of the areas that were found.
    std::optional<std::vector<int32_t>> AddResultsToPool();

private:
    void CallBackAdminSearchResults(const std::vector<int32_t>& indices) const;
};

// Cities and settlements by keyword and then, a pass for each of those cities, the settlements in it.
class CityMergeSearch final : public AdminSearch {
public:
    using AdminSearch::AdminSearch;

private:
    int32_t Run() override;
    void OnComplete(int32_t code) override;
    TListener GetListener() const;
    int32_t searchAdminConti();
    // These answer whether there is room for more.
    bool updateAdminSearchStatus(const std::vector<int32_t>& indices);
    bool updateAdmin45SearchResults();
    bool HasRoom(int64_t wanted) const;
    void CallbackMergeAdminResults();

    int32_t m_currentState = 0;  // the passes so far
    std::vector<int32_t> m_mergeResults;
    std::vector<int32_t> m_cityQueue;  // the last goes first
    int32_t m_expandedCity = AdminCacheManager::kNone;
};
