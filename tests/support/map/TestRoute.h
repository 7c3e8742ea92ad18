// A routing engine on a sample map.
//
//     TestRoute route;  // on the town; or TestRoute route(sampleMap, &strings);
//     route.choices.SetTransportMode(z48Api::IRoutePreferences::Walking);
//     ASSERT_EQ(route.Calculate({GetTownPlace({0, 0}), route.GetPlaceOnLink(17)}), TAlgErrors::None);
//     route.engine->GetPathSegments() ...
//
// The platform must run. It sets up the search system unless there is one.
#pragma once

#include <map>
#include <memory>
#include <vector>

#include "Engine/ApiImpl/Values/RoutePreferencesImpl.h"
#include "SearchSys/src/Routing/PRRouting.h"
#include "tests/support/map/MapReader.h"
#include "tests/support/map/TestSearchSys.h"

class TestRoute : TestSearchSys {
public:
    // Missing tiles are not reported, as when the phone is offline.
    explicit TestRoute(const SampleMap& files = OpenedMap::GetSampleMap(), IUIString* strings = nullptr);

    const SampleMap& files;
    MapReader reader;
    z48ApiImpl::CRoutePreferencesImpl choices;
    std::unique_ptr<CRoutingEngine> engine;

    // Places are absolute. The waypoints are named by the map.
    void SetWaypoints(const std::vector<vec2i>& places);
    // On the engine's thread, and waits for its end. NoRoute when it does not start.
    TAlgErrors Run(IProgress* progress = nullptr, bool continuing = false);
    TAlgErrors Calculate(const std::vector<vec2i>& places) {
        SetWaypoints(places);
        return Run();
    }

    // Links are those of the region, by their index.
    vec2i GetPlaceOnLink(int32_t link, double share = 0.5) const;
    TLinkRef GetLinkRef(int32_t link) const { return {files.linkPlaces[link].record, files.linkPlaces[link].tile}; }
    int32_t GetLinkIndex(const TLinkRef& link) const { return m_indices.at(link); }
    // In the order of travel. A link with two waypoints on it is there twice.
    std::vector<int32_t> GetTravelledLinks() const;

private:
    std::map<TLinkRef, int32_t> m_indices;
};
