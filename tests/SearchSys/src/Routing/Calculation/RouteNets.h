// Small road networks whose links keep their numbers, and the vehicle and the traffic on them.
#pragma once

#include "SearchSys/src/Routing/RoadBlocks.h"
#include "tests/support/map/TestRoute.h"

// Without roads. Places are metres from the south-west corner of a tile.
class RouteNet : public SampleRegion {
public:
    // Takes the map's identity, country, area and districts from the sample town, but none of its
    // roads. Street 0 is the one that Add() gives to a link, and street 1 is there for tests that
    // need a second name.
    RouteNet() {
        const SampleRegion& town = GetSampleRegion();
        mapId = town.mapId;
        country = town.country;
        countryNames = town.countryNames;
        area = town.area;
        districts = town.districts;
        streets = {{{u"Hauptstrasse"}, {}, 2}, {{u"Mühlegasse"}, {}, 2}};
    }

    // Negative metres lead west or south of the corner. The fraction of a map unit is cut off, so
    // equal metres give equal places, which Join() relies on.
    vec2i GetPlace(const vec2d& metres) const {
        return area.GetMin() + vec2i(4 * kTileSize + static_cast<int32_t>(metres.x / kMetresPerUnit.x),
                                     4 * kTileSize + static_cast<int32_t>(metres.y / kMetresPerUnit.y));
    }
    // Links are joined where their first or last points are equal. Lines that merely cross or
    // touch in between stay apart. The new link is returned so that the caller can set its class,
    // street or direction.
    SampleLink& Add(const std::vector<vec2d>& line) {
        SampleLink link;
        link.street = 0;
        for (const vec2d& point : line) link.points.push_back(GetPlace(point));
        // Both ends are joined before the link is stored, because Join() takes the present count
        // of links as the number of this one.
        link.from = Join(link.points.front());
        link.to = Join(link.points.back());
        return links.emplace_back(link);
    }

private:
    int32_t Join(const vec2i& position) {
        auto at = std::ranges::find(junctions, position, &SampleJunction::position);
        // Nothing has been at this place so far, so a new junction is put at the end, which leaves
        // the numbers of the others unchanged.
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

class TestVehicle final : public IRouteMatcher, public ITmcBlocks {
public:
    std::vector<TRoadBlock> blocks;
    std::vector<TMessage> messages;
    std::vector<TLinkRef> candidates;
    TTotals oldTotals;

    // The vehicle is its own source of traffic. The interface wants a changeable pointer from a
    // const method, hence the cast.
    ITmcBlocks* GetTmc() const override { return const_cast<TestVehicle*>(this); }
    TMatch GetMatch() const override { return {}; }
    bool IsCandidate(const TLinkRef& link) const override { return std::ranges::count(candidates, link) > 0; }
    void SetOldTotals(const TTotals& totals) override { oldTotals = totals; }
    void RestartMatching() override {}
    void ForgetTrafficEvent() override {}

    z48PMutex& GetLock() const override { return m_lock; }
    std::span<const TRoadBlock> GetTmcBlocks() const override { return blocks; }
    // Messages exist in the server's set alone. The other sets count as empty, as GetMessage()
    // does not look at the set.
    int32_t GetMessageCount(ESet set) const override {
        return set == ESet::Server ? static_cast<int32_t>(messages.size()) : 0;
    }
    TMessage GetMessage(ESet, int32_t index) const override { return messages.at(index); }

private:
    mutable z48PMutex m_lock;
};

// As guidance asks for it: to the waypoints that the engine has.
inline void PrepareRecalculation(TestRoute& route, const vec2i& position) {
    CBaseWaypoint vehicle;
    vehicle.position = position;
    route.engine->GetWaypoints().InsertGPSWaypoint(vehicle);
    route.engine->ClearRoutingInfo();
    route.engine->GetRoutingInfo().bGPSMode = true;
}
