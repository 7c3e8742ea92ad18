// Which roads a long route may keep to.
//
// A search that has climbed to a layer never comes down again, so the roads of a layer and those above it must hang
// together. By their classes alone they do not: a main road goes on as a one-way street, the carriageways of a motorway
// meet only by way of a lane. What is needed to get from each of them to one hub, and from there to each, is raised.
#include <algorithm>
#include <limits>
#include <queue>
#include <utility>

#include "sample/map/region/RoadSteps.h"

namespace {

constexpr uint8_t kLocalLayer = 3;

class LayerRaiser {
public:
    explicit LayerRaiser(SampleRegion& region) : m_region(region) {
        for (SampleLink& link : region.links) {
            link.layer.reset();
            link.layer = GetRoadLayer(link);
            m_times.push_back(GetLengthInMetres(link.points) / std::max<double>(link.speedLimit, 1));
        }
    }

    void Raise() {
        const std::optional<int32_t> hub = FindHub();
        for (uint8_t layer = 0; hub && layer < kLocalLayer; ++layer) {
            // The second way may use what the first has raised, and raises nothing that leads nowhere.
            for (const EWay way : {FromHub, ToHub}) Join(FindWays(*hub, way, layer), layer);
        }
    }

private:
    enum EWay { FromHub, ToHub };
    static constexpr int32_t kNotReached = -1, kIsHub = -2;

    // For each junction the link that lies toward the hub. Roads that are on the layer already cost next to nothing.
    std::vector<int32_t> FindWays(int32_t hub, EWay way, uint8_t layer) const {
        constexpr double kOnLayer = 0.05, kUnfit = 20;
        using Entry = std::pair<double, int32_t>;
        std::vector<int32_t> ways(m_region.junctions.size(), kNotReached);
        std::vector<double> costs(ways.size(), std::numeric_limits<double>::infinity());
        std::priority_queue<Entry, std::vector<Entry>, std::greater<>> queue;
        ways[hub] = kIsHub;
        queue.push({costs[hub] = 0, hub});
        while (!queue.empty()) {
            const auto [cost, junction] = queue.top();
            queue.pop();
            if (cost > costs[junction]) continue;
            for (const int32_t index : m_region.junctions[junction].links) {
                const SampleLink& link = m_region.links[index];
                if (way == FromHub ? !link.LeadsAwayFrom(junction) : !link.LeadsTo(junction)) continue;
                const bool isFit =
                    link.throughTraffic && link.conditions.empty() && link.roadClass <= SampleLink::Street;
                const double further = cost + m_times[index] * (*link.layer <= layer ? kOnLayer : isFit ? 1 : kUnfit);
                const int32_t next = link.GetOtherEnd(junction);
                if (further >= costs[next]) continue;
                ways[next] = index;
                queue.push({costs[next] = further, next});
            }
        }
        return ways;
    }

    // A junction on as high a layer as can be, from which a car gets to most others, and back.
    std::optional<int32_t> FindHub() const {
        std::vector<const SampleLink*> links;
        for (const SampleLink& link : m_region.links) {
            if (link.IsForCars()) links.push_back(&link);
        }
        std::ranges::stable_sort(links, {}, &SampleLink::layer);
        const auto forCars = std::ranges::count_if(m_region.junctions, [&](const SampleJunction& junction) {
            return std::ranges::any_of(junction.links, [&](int32_t link) { return m_region.links[link].IsForCars(); });
        });
        const auto reachesMost = [&](int32_t junction, EWay way) {
            const std::vector<int32_t> ways = FindWays(junction, way, 0);
            return 2 * (std::ssize(ways) - std::ranges::count(ways, kNotReached)) > forCars;
        };
        for (const SampleLink* link : links) {
            if (reachesMost(link->from, ToHub) && reachesMost(link->from, FromHub)) return link->from;
        }
        return std::nullopt;
    }

    void Join(std::vector<int32_t> ways, uint8_t layer) {
        for (const SampleLink& link : m_region.links) {
            if (*link.layer > layer) continue;
            for (int32_t junction : {link.from, link.to}) {
                while (ways[junction] >= 0) {
                    SampleLink& step = m_region.links[std::exchange(ways[junction], kIsHub)];
                    step.layer = std::min(*step.layer, layer);
                    junction = step.GetOtherEnd(junction);
                }
            }
        }
    }

    SampleRegion& m_region;
    std::vector<double> m_times;  // by link
};

}  // namespace

void AssignLayers(SampleRegion& region) {
    LayerRaiser(region).Raise();
}
