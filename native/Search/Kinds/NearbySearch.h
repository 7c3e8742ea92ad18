// The points of interest and the user's saved places around a position, in one list by distance.
#pragma once

#include <optional>
#include <vector>

#include "native/Search/Kinds/LocalSearches.h"

// The first pass looks up the country, the second searches in it.
class NearbyPlacesSearch final : public SearchCommand {
public:
    using SearchCommand::SearchCommand;

private:
    int32_t Run() override;
    void OnComplete(int32_t code) override;
    void OnNoCurrentAdmin() override;
    int32_t NearbySearchConti();
    void CallBackNearby();

    std::optional<std::vector<TWendmarkHit>> m_wendmarkHits;  // once they have been asked for
};
