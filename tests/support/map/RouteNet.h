// Small road networks whose links keep their numbers.
#pragma once

#include "tests/support/map/TestRoute.h"

// Without roads. Places are metres from the south-west corner of a tile.
class RouteNet : public SampleRegion {
public:
    // Takes the town's map id, countries, area and districts, but not its junctions and links, so
    // numbering starts at 0.
    RouteNet() {
        const SampleRegion& town = GetSampleRegion();
        mapId = town.mapId;
        country = town.country;
        countryNames = town.countryNames;
        area = town.area;
        districts = town.districts;
        streets = {{{u"Hauptstrasse"}, {}, 2}, {{u"Mühlegasse"}, {}, 2}};
    }

    vec2i GetPlace(const vec2d& metres) const {
        // The corner is that of a tile four tiles in from the area's minimum on both axes.
        return area.GetMin() + vec2i(4 * kTileSize + static_cast<int32_t>(metres.x / kMetresPerUnit.x),
                                     4 * kTileSize + static_cast<int32_t>(metres.y / kMetresPerUnit.y));
    }
    SampleLink& Add(const std::vector<vec2d>& line) {
        SampleLink link;
        link.street = 0;
        for (const vec2d& point : line) link.points.push_back(GetPlace(point));
        // Both Join calls must come before the link is appended, because they note links.size() as
        // its number. The line needs at least one point.
        link.from = Join(link.points.front());
        link.to = Join(link.points.back());
        return links.emplace_back(link);
    }

private:
    int32_t Join(const vec2i& position) {
        // Links meet just where their converted positions are exactly equal. In MakeBlockNet,
        // links 0, 1 and 3 share the place 200, 500, which becomes junction 1.
        auto at = std::ranges::find(junctions, position, &SampleJunction::position);
        if (at == junctions.end()) at = junctions.insert(at, {position});
        at->links.push_back(static_cast<int32_t>(links.size()));
        return static_cast<int32_t>(at - junctions.begin());
    }
};

// All links run eastward or southward.
//
//     --0--+--1--+--2--
//          3     4
//          +--5--+--6--
inline RouteNet MakeBlockNet() {
    // The order of these calls gives the numbers in the drawing. From junction 1 to 5 there are
    // two ways of 300 metres, over links 1 and 4 or 3 and 5.
    RouteNet net;
    net.Add({{100, 500}, {200, 500}});
    net.Add({{200, 500}, {400, 500}});
    net.Add({{400, 500}, {500, 500}});
    net.Add({{200, 500}, {200, 400}});
    net.Add({{400, 500}, {400, 400}});
    net.Add({{200, 400}, {400, 400}});
    net.Add({{400, 400}, {500, 400}});
    return net;
}
