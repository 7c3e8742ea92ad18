#include "tests/support/map/TrafficReport.h"

#include <algorithm>
#include <cmath>

namespace {

enum EGroup : uint8_t { Messages, Links, Blocks };

double GetDistance(const SampleLink& link, const vec2i& place) {
    double least = INFINITY;
    for (const vec2i& point : link.points) {
        const vec2d units(point - place), scale = SampleRegion::kMetresPerUnit;
        least = std::min(least, std::hypot(units.x * scale.x, units.y * scale.y));
    }
    return least;
}

std::vector<int32_t> FindLinks(const SampleRegion& region, const TrafficReport& report) {
    const auto getDistance = [&](const SampleLink& link) {
        return link.IsForCars() ? GetDistance(link, report.place) : INFINITY;
    };
    const SampleLink& nearest = *std::ranges::min_element(region.links, {}, getDistance);
    std::vector<int32_t> links;
    for (int32_t i = 0; i < std::ssize(region.links); ++i) {
        const SampleLink& link = region.links[i];
        const bool isSameStreet = link.street == nearest.street && getDistance(link) <= report.reach;
        if (&link == &nearest || isSameStreet) links.push_back(i);
    }
    return links;
}

std::string WriteText(const std::u16string& text) {
    ByteWriter to;
    to.Write<uint32_t>(static_cast<uint32_t>(text.size()));
    for (const char16_t letter : text) to.Write<char16_t>(letter);
    return to.bytes;
}

// Many numbers are told as the difference to the record before.
class Differences {
public:
    int32_t Take(int32_t value) { return value - std::exchange(m_previous, value); }

private:
    int32_t m_previous = 0;
};

}  // namespace

std::string MakeTraffic(const SampleMap& map, std::span<const TrafficReport> reports) {
    constexpr uint8_t kIsProcessed = 1, kAllVehicles = 3, kSlow = 1, kClosed = 4;
    constexpr int32_t kNoSecond = INT32_MAX;
    constexpr int64_t kTime = 1'140'000'000'000;  // milliseconds since 1990, in 2026
    std::array<ByteWriter, 3> groups;
    Differences bottom, left, messageOfLink, recordOfLink, secondOfLink, tileOfLink, recordOfBlock, idOfBlock;
    for (int32_t index = 0; index < std::ssize(reports); ++index) {
        const TrafficReport& report = reports[index];
        const std::vector<int32_t> links = FindLinks(map.region, report);
        const uint8_t category = report.speedLeft ? kSlow : kClosed;
        recti box;
        for (const int32_t link : links) {
            for (const vec2i& point : map.region.links[link].points) box.ExtendByPoint(point);
            const SampleMap::LinkPlace& place = map.linkPlaces[link];
            const auto record = static_cast<int32_t>(place.record), tile = static_cast<int32_t>(place.tile.GetWord());
            groups[Links].Write<uint8_t>(0).Write<int32_t>(recordOfLink.Take(record));
            groups[Links].Write<int32_t>(messageOfLink.Take(index)).Write<uint8_t>(map.region.links[link].roadClass);
            groups[Links].Write<int32_t>(secondOfLink.Take(kNoSecond)).Write<int32_t>(tileOfLink.Take(tile));
            groups[Blocks].Write<uint8_t>(0).Write<uint8_t>(category).Write<int32_t>(recordOfBlock.Take(record));
            groups[Blocks].Write<float>(report.speedLeft / 100.0f).Write<int32_t>(index);
            groups[Blocks].Write<int32_t>(idOfBlock.Take(index + 1)).Write<int32_t>(kAllVehicles).Write<int32_t>(tile);
        }
        const SampleLink& middle = map.region.links[links[links.size() / 2]];
        const vec2i place = middle.points[middle.points.size() / 2];
        const std::u16string street = middle.street < 0 ? u"" : map.region.streets[middle.street].name.german;
        groups[Messages].Write<uint16_t>(kIsProcessed).Write<uint8_t>(map.region.country).Write<int8_t>(0);
        groups[Messages].Write<uint8_t>(category).Write<int32_t>(index).Write<uint8_t>(0);
        groups[Messages].Write<uint8_t>(report.speedLeft).Write<uint8_t>(kAllVehicles).Write<int64_t>(kTime);
        groups[Messages].WriteBytes(WriteText({}) + WriteText(street) + WriteText(report.text));
        groups[Messages].Write<int32_t>(bottom.Take(box.maxY)).Write<int32_t>(left.Take(box.minX));
        groups[Messages].Write<int32_t>(box.maxX - box.minX).Write<int32_t>(box.minY - box.maxY);
        groups[Messages].Write<int32_t>(box.maxX - place.x).Write<int32_t>(box.minY - place.y);
        groups[Messages].Write<uint32_t>(map.region.mapId);
    }
    constexpr uint8_t kReplacesAll = 0x40, kIsLast = 0x80;
    ByteWriter answer;
    answer.Write<uint8_t>(kReplacesAll | kIsLast).Write<uint8_t>(0);
    for (const uint8_t group : {Messages, Links, Blocks}) {
        const std::string& records = groups[group].bytes;
        answer.Write<uint8_t>(group).Write<int32_t>(1).Write<uint32_t>(static_cast<uint32_t>(records.size()));
        answer.WriteBytes(records);
    }
    return answer.bytes;
}
