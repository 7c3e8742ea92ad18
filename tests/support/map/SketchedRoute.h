// A route over a few roads that a test sketches:
//
//     SketchedRoute route("0,-200 0,0 main; 0,0 200,0 name=Seeweg; 0,0 0,200 main");
//     route.Drive();  // from the middle of the first road to that of the second
//     route.Tell();   // "Turn right 0,0"
//
// Places are metres, eastward and northward. Roads meet where their ends do. Words beside the places tell what sort of
// road it is, or something about the whole map:
//     motorway, main, local, track, path, mall (for pedestrians), ferry
//     oneway, ring (of a roundabout), ramp, divided (one of its two carriageways): one-way in the order of the places
//     inner (of a junction), connector, private, controlled, tunnel; name=, number=, exit=
//     left-hand, walking, supplier=: the whole map
#pragma once

#include <functional>
#include <optional>

#include "tests/support/map/CardTexts.h"
#include "tests/support/map/TestRoute.h"

class SketchedRoute {
public:
    // The change is made while the links are still in the order of the sketch.
    explicit SketchedRoute(const std::string& sketch, const std::function<void(SampleRegion&)>& change = {});

    static vec2i GetPlace(const vec2d& metres);
    // False when there is no route.
    bool Drive(const std::vector<vec2d>& waypoints = {});
    // The segments once more, of the links that the search has found.
    bool Rebuild();
    // As if the destination had been matched to the first point of its link.
    void ShortenToLinkStart();
    // The manoeuvres with their places, to five metres; waypoints on the way as a word.
    std::string Tell() const;
    std::string Describe(ERouteDescription kind, int32_t segment) const;

    CRoutingEngine* operator->() const { return route->engine.get(); }

    CardTexts texts;
    SampleRegion region;
    std::optional<SampleMap> files;
    std::optional<TestRoute> route;

private:
    void AddRoad(const std::string& words);
    int32_t GetJunction(const vec2i& place);

    std::vector<vec2i> m_middles;
    bool m_isWalking = false;
};
