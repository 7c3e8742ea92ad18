// The searches among what the user keeps on the phone: recent searches and saved places. They need no engine, and
// answer before their command returns.
#pragma once

#include <string_view>
#include <vector>

#include "native/LocalStore/SearchUtils.h"
#include "native/Search/SearchCommand.h"

// The indexes know the names that there were when they were built.
void OpenLocalIndexes();
void CloseLocalIndexes();
void RebuildLocalIndex(TCategoryCode::ESource source);

// Whether the units of the normalized keyword, without its blanks, stand in the name in their order.
bool matchRule1(std::u16string_view normalizedKeyword, std::u16string_view name);

// A saved place. It is a copy, for Java may change the store while it hears of it.
struct TWendmarkHit {
    z48Api::TString name;
    int32_t externalId = 0;
    int32_t distance = 0;  // metres
};
bool AsksForWendmarks(const TSearchRequest& request);
// Those of any category that match the keyword, nearest first and no more than are wanted.
std::vector<TWendmarkHit> wmNearbySearch(const TSearchRequest& request);

// Reports all recent searches, but not the end.
void ssBrowserRecent(SearchReport& report);

class RecentSearch final : public SearchCommand {
public:
    using SearchCommand::SearchCommand;

private:
    int32_t Run() override;
};

// In one group, or in a group for each category.
class WendmarkSearch final : public SearchCommand {
public:
    using SearchCommand::SearchCommand;

private:
    int32_t Run() override;
    void ssSearchWendmark(std::vector<SearchUtils::THit> hits, uint32_t mask) const;
    void ssSearchWendmarkGrouping(const std::vector<SearchUtils::THit>& hits, uint32_t mask) const;
    void CallBackWendmarkLocationResults(const std::vector<SearchUtils::THit>& hits, int32_t category) const;

    std::u16string m_normalizedKeyword;
};
