/*
 * Copies the preferences into plain values once, so that a calculation does not have to ask their
 * sources again.
 */
#include "SearchSys/src/Routing/RouteChoices.h"

#include "Engine/Api/CommonSettings.h"
#include "Engine/Api/RoutePreferences.h"

TRouteChoices::TRouteChoices(const TRoutePreferences& preferences)
    : reportsMissingTiles(preferences.reportsMissingTiles) {
    for (uint32_t i = 0; i < speeds.size(); ++i) speeds[i] = preferences.GetSpeed(i);
    // Settings and choices are optional independently of each other: whichever is null leaves its
    // fields at the defaults from the header, while the speeds are copied in either case.
    if (const z48Api::ICommonSettings* settings = preferences.GetSettings()) {
        isImperial = settings->GetUseImperial();
        mapLanguage = settings->GetMapLanguage();
    }
    const z48Api::IRoutePreferences* choices = preferences.GetChoices();
    if (!choices) return;
    routeType = choices->GetRouteType();
    transportMode = choices->GetTransportMode();
    avoidsMotorways = choices->GetAvoidMotorways();
    avoidsTollRoads = choices->GetAvoidTollRoads();
    avoidsFerries = choices->GetAvoidFerries();
    usesTraffic = choices->GetUseTraffic();
}
