// Tells Java of recent searches, the newest first, as they are when the list begins. The start and the end of the
// report are the caller's.
#pragma once

#include <functional>
#include <span>
#include <string_view>

#include "native/LocalStore/SearchUtils.h"

class SearchReport;

// All of them.
void CallBackRecentBrowserResults(SearchReport& report);
// In one group, the hits of a keyword whose names also pass the rule.
void CallBackRecentLocationResults(SearchReport& report, std::span<const SearchUtils::THit> hits, int32_t maxResult,
                                   const std::function<bool(std::u16string_view name)>& matchRule);
