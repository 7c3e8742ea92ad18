// The best way through a region, found in its table by the plainest of means and with nothing of the engine's but its
// prices, which are those of the sample's supplier. What is closed to the traveller, or open to residents only, is not
// part of it.
#pragma once

#include <optional>
#include <random>
#include <span>
#include <vector>

#include "tests/support/map/TestRoute.h"

class RouteOracle {
public:
    // For the route's region and its choices, at the present time.
    explicit RouteOracle(const TestRoute& route);

    bool IsOpen(int32_t link) const { return m_links[link].isOpen; }
    int32_t PickOpenLink(std::mt19937& random) const;

    // Between the first two waypoints of the route. None when there is no way.
    std::optional<int64_t> FindLeastCost() const;
    // The same from both ends, which is quicker. Counts the links that it settles.
    std::optional<int64_t> FindLeastCostBothWays(size_t& settled);
    // Of the way that the route takes between them. None when it is broken or not allowed.
    std::optional<int64_t> GetCostOfRoute() const;

private:
    // A state is twice the index of a link, and one more against its points.
    struct Link {
        bool isOpen = false;
        bool allows[2] = {};
        float factor = 0;
        int32_t length = 0;
        int32_t cost = 0;
    };
    struct Turn {
        int32_t state;
        int32_t cost;
    };
    struct Turns {
        std::vector<uint32_t> first;  // by state
        std::vector<Turn> all;

        void Set(const std::vector<std::vector<Turn>>& lists);
        std::span<const Turn> Of(int32_t state) const {
            return {all.data() + first[state], all.data() + first[state + 1]};
        }
    };

    Link Rate(const SampleLink& link) const;
    int32_t GetTurnCost(int32_t left, int32_t entered, int32_t junction) const;
    void ListTurns();
    // Of the two states of a waypoint's link, those that may be travelled, with the cost of the part that is.
    std::vector<Turn> GetEnds(int32_t waypoint) const;
    std::optional<int64_t> GetCostOnOneLink(int32_t state) const;
    std::optional<int64_t> GetLeastCostOnOneLink() const;

    const TestRoute& m_route;
    const SampleRegion& m_region;
    const z48PSystemTime m_now;
    std::vector<Link> m_links;
    Turns m_turns[2];                 // onward, and back
    std::vector<int64_t> m_costs[2];  // of the search from both ends, which leaves them unreached
};
