// Whom the navigation core works with, and the questions that its steps ask them.
#pragma once

#include "Engine/Api/CommonSettings.h"
#include "Engine/Api/Prompt.h"
#include "Engine/Api/RoutePreferences.h"
#include "SearchSys/src/Common/3DFile.h"
#include "SearchSys/src/Navigation/NavigationEng.h"
#include "SearchSys/src/Routing/PRRouting.h"
#include "SearchSys/src/Traffic/Tmc.h"

// By these flags of the preferences the core has guidance begin anew: see CGuidanceControl::UpdateNavigation.
namespace RestartFlag {
inline constexpr uint8_t kTrafficReset = 9;        // the road blocks of the user are gone
inline constexpr uint8_t kSimulationBlocked = 12;  // one lies ahead of a simulated vehicle
}  // namespace RestartFlag

struct TNavPartners {
    CRoutingEngine* routing = nullptr;         // whose route is followed
    TRoutePreferences* preferences = nullptr;  // never null once the core exists
    INavigationEng* guidance = nullptr;
    z48Api::Audio::IPrompt* prompt = nullptr;
    // These two are the core's own.
    std::unique_ptr<C3DFile> map;  // calculations and searches share another one, whose scale is that of their places
    std::unique_ptr<CTmc> traffic;

    bool HasMap() const { return map && map->GetReader(); }
    bool AreThere() const { return routing && guidance && prompt; }

    // The calculation has the route while it runs.
    bool HasRoute(bool complete) const { return routing && routing->HasRoute(complete); }
    bool HasSegments() const { return HasRoute(false) && !routing->GetPathSegments().empty(); }
    const CPathLinkArray& GetLinks() const { return routing->GetPathLinks(); }
    const CPathSegmentArray& GetSegments() const { return routing->GetPathSegments(); }
    const TPathSegment& GetSegment(int32_t index) const { return GetSegments()[static_cast<size_t>(index)]; }

    bool IsWalking() const {
        return preferences->GetChoices() && preferences->GetChoices()->GetTransportMode() == TRouteChoices::Walking;
    }
    bool AvoidsTurnArounds() const {
        return preferences->GetChoices() && preferences->GetChoices()->GetAvoidTurnArounds();
    }
    bool UsesTraffic() const { return preferences->GetChoices() && preferences->GetChoices()->GetUseTraffic(); }
    bool IsImperial() const { return preferences->GetSettings() && preferences->GetSettings()->GetUseImperial(); }

    bool IsShownToDriver() const { return guidance && guidance->IsNavigationViewActive(); }
    // Who walks is always as slow as a vehicle that is about to stand.
    bool IsDriven() const { return IsShownToDriver() && !IsWalking(); }
    bool IsPromptBusy() const { return !prompt || prompt->IsBusy(); }
};
