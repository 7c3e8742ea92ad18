#include <algorithm>
#include <cmath>
#include <set>

#include "sample/map/locations/Locations.h"

namespace {

// That which a settlement stands for: the largest of its name around it. Otherwise that in which it lies.
int32_t GetDistrictOf(const SampleRegion& region, const SamplePoint& point) {
    int32_t found = point.district;
    for (int32_t i = found; i >= 0 && point.type < SamplePoint::Postcode; i = region.districts[i].parent) {
        const SampleDistrict& district = region.districts[i];
        if (district.level >= SampleDistrict::Municipality && district.name.german == point.name.german) found = i;
    }
    return found;
}

// The search for a house looks only so far around its street: of its junctions, that from which the farthest house is
// nearest.
vec2i FindMiddleOfStreet(const SampleRegion& region, const std::vector<int32_t>& links) {
    const bool hasHouses = std::ranges::any_of(links, [&](int32_t link) { return region.links[link].HasHouses(); });
    std::vector<vec2i> places, ends;
    for (const int32_t index : links) {
        const SampleLink& link = region.links[index];
        places.insert(places.end(), {link.points.front(), link.points[link.points.size() / 2]});
        if (link.HasHouses() || !hasHouses) ends.insert(ends.end(), {link.points.front(), link.points.back()});
    }
    return std::ranges::min(places, {}, [&](const vec2i& place) {
        int64_t farthest = 0;
        for (const vec2i& end : ends) farthest = std::max<int64_t>(farthest, (end - place).GetSquaredLength());
        return farthest;
    });
}

// Each house where its share of the link is, on the road itself.
std::vector<std::pair<int32_t, vec2i>> ListHouses(const SampleRegion& region, const std::vector<int32_t>& links) {
    std::vector<std::pair<int32_t, vec2i>> found;
    for (const int32_t index : links) {
        const SampleLink& link = region.links[index];
        for (const SampleHouses& houses : {link.left, link.right}) {
            const int32_t step = houses.GetStep(), count = houses.GetCount();
            for (int32_t i = 0; i < count; ++i) {
                const double along = (i + 1.0) / (count + 1) * static_cast<double>(link.points.size() - 1);
                const vec2i &from = link.points[static_cast<size_t>(along)], &to = (&from)[1];
                found.emplace_back(houses.first + i * step,
                                   from + vec2i(vec2d(to - from) * (along - std::floor(along))));
            }
        }
    }
    std::ranges::stable_sort(found, {}, &std::pair<int32_t, vec2i>::first);
    return found;
}

void WriteNumberPoints(SampleMap& map, const SampleLocation& street, SampleTile& strings, ByteWriter& to) {
    const std::vector<std::pair<int32_t, vec2i>> houses = ListHouses(map.region, *street.links);
    constexpr uint8_t kOnePart = 1;  // of its name
    to.Write<uint8_t>(kOnePart).WriteCompact16(static_cast<uint32_t>(houses.size() - 1));
    to.WriteCompact(map.AddName(strings, *street.name));
    for (const auto& [number, place] : houses) {
        const std::string digits = std::to_string(number);
        to.WriteCompact(map.AddName(strings, {std::u16string(digits.begin(), digits.end()) + u"號"}));
        to.WriteCompactSigned(place.x).WriteCompactSigned(place.y);
    }
}

std::string WriteLinkedStreet(SampleMap& map, const SampleLocation& street, SampleTile& strings) {
    // Steps from record to record only lead forward, those from tile to tile both ways.
    std::vector<std::pair<uint32_t, uint32_t>> places;  // record and cell
    for (const int32_t link : *street.links) {
        places.emplace_back(map.linkPlaces[link].record, map.GetCell(map.linkPlaces[link].tile));
    }
    std::ranges::sort(places);
    constexpr size_t kMostLinks = 4095;
    places.resize(std::min(places.size(), kMostLinks));
    std::vector<std::pair<uint32_t, int32_t>> steps;
    for (size_t i = 1; i < places.size(); ++i) {
        steps.emplace_back(places[i].first - places[i - 1].first, places[i].second - places[i - 1].second);
    }
    const bool areShort =
        std::ranges::all_of(steps, [](const auto& step) { return step.first < 256 && std::abs(step.second) < 128; });
    const bool hasHouses =
        std::ranges::any_of(*street.links, [&](int32_t link) { return map.region.links[link].HasHouses(); });

    ByteWriter to;
    const auto count = static_cast<uint32_t>(places.size());
    const uint32_t form = areShort ? 0xC : 0;
    if (count < 16) {
        to.Write<uint8_t>(static_cast<uint8_t>(count << 4 | form));
    } else {
        to.Write<uint8_t>(static_cast<uint8_t>(count >> 8 << 4 | form | 2)).Write<uint8_t>(static_cast<uint8_t>(count));
    }
    to.WriteCompact(map.AddName(strings, *street.name) << 2);
    to.WriteCompact(static_cast<uint32_t>(street.position.x - map.region.area.minX));
    to.WriteCompact(static_cast<uint32_t>(map.region.area.maxY - street.position.y));
    to.WriteCompact(places[0].first << 1 | hasHouses).WriteCompact(places[0].second);
    for (const auto& [records, cells] : steps) {
        if (areShort) {
            to.Write<uint8_t>(static_cast<uint8_t>(records)).Write<int8_t>(static_cast<int8_t>(cells));
        } else {
            to.WriteCompact(records).WriteCompactSigned(cells);
        }
    }
    return to.bytes;
}

SampleLocation::EClass GetClassOf(const SamplePoint& point) {
    if (point.type == SamplePoint::Important) return SampleLocation::ImportantPoi;
    if (point.type == SamplePoint::Simple) return SampleLocation::SimplePoi;
    if (point.type == SamplePoint::Numbered) return SampleLocation::NumberedStreet;
    return point.type == SamplePoint::Postcode ? SampleLocation::Postcode : SampleLocation::Area;
}

}  // namespace

void FindSearchNodes(SampleMap& map) {
    const SampleRegion& region = map.region;
    std::vector<bool> hasSettlement(region.districts.size());
    for (const SamplePoint& point : region.points) {
        const int32_t district = GetDistrictOf(region, point);
        if (point.type < SamplePoint::Postcode && region.districts[district].name.german == point.name.german) {
            hasSettlement[district] = true;
        }
    }
    std::set<std::pair<int32_t, std::u16string>> postcodes;  // with their municipalities
    for (int32_t i = 0; i < std::ssize(region.districts); ++i) {
        static constexpr SamplePoint::EType kTypes[] = {SamplePoint::Hamlet, SamplePoint::Hamlet, SamplePoint::Town,
                                                        SamplePoint::Village, SamplePoint::Hamlet};
        const SampleDistrict& district = region.districts[i];
        if (!hasSettlement[i])
            map.searchNodes.push_back({{kTypes[district.level], 0, district.name, district.centre, i}});
        if (district.postcode.empty() || !postcodes.emplace(region.GetMunicipality(i), district.postcode).second)
            continue;
        map.searchNodes.push_back({{SamplePoint::Postcode, 0, {district.postcode}, district.centre, i}});
    }

    map.streets.resize(region.streets.size());
    for (int32_t i = 0; i < std::ssize(region.links); ++i) map.streets[region.links[i].street].links.push_back(i);
    for (int32_t i = 0; i < std::ssize(region.streets); ++i) {
        const SampleStreet& street = region.streets[i];
        SampleMap::Street& stored = map.streets[i];
        if (street.name.IsEmpty() || stored.links.empty()) continue;
        stored.middle = FindMiddleOfStreet(region, stored.links);
        stored.isNumbered = region.hasNumberPoints && !ListHouses(region, stored.links).empty();
        if (!stored.isNumbered) continue;
        map.searchNodes.push_back({{SamplePoint::Numbered, 0, street.name, stored.middle, street.district}, i});
    }
}

std::vector<SampleLocation> ListLocations(const SampleMap& map) {
    const SampleRegion& region = map.region;
    std::vector<SampleLocation> locations;
    const auto addPoint = [&](const SamplePoint& point, const SampleMap::LinkPlace& node) -> SampleLocation& {
        locations.push_back({GetClassOf(point),
                             &point.name,
                             GetDistrictOf(region, point),
                             point.position,
                             {map.GetCell(node.tile)},
                             &point,
                             node});
        return locations.back();
    };
    for (size_t i = 0; i < region.points.size(); ++i) {
        if (region.points[i].type != SamplePoint::WeatherStation) addPoint(region.points[i], map.pointPlaces[i]);
    }
    for (const SampleMap::SearchNode& node : map.searchNodes) {
        SampleLocation& added = addPoint(node.point, node.place);
        if (node.street < 0) continue;
        added.links = &map.streets[node.street].links;
        std::set<uint32_t> cells;
        for (const int32_t link : *added.links) cells.insert(map.GetCell(map.linkPlaces[link].tile));
        added.cells.assign(cells.begin(), cells.end());
    }
    for (size_t i = 0; i < region.streets.size(); ++i) {
        const SampleStreet& street = region.streets[i];
        const auto& [links, middle, isNumbered] = map.streets[i];
        if (street.name.IsEmpty() || links.empty() || isNumbered) continue;
        locations.push_back({.locationClass = SampleLocation::LinkedStreet,
                             .name = &street.name,
                             .district = std::max(street.district, 0),
                             .position = middle,
                             .cells = {map.GetCell(map.GetTileAt(middle, region.finestLevel))},
                             .links = &links});
    }
    return locations;
}

std::string WriteLocation(SampleMap& map, const SampleLocation& location, SampleTile& strings) {
    if (!location.point) return WriteLinkedStreet(map, location, strings);
    ByteWriter to;
    to.Write<uint8_t>(static_cast<uint8_t>(location.point->type << 1 | 1));
    to.WriteCompact(location.node.record).WriteCompact(map.GetCell(location.node.tile));
    if (location.locationClass == SampleLocation::NumberedStreet) WriteNumberPoints(map, location, strings, to);
    if (location.locationClass == SampleLocation::Area) {
        to.WriteCompact(map.AddName(strings, *location.name)).WriteCompact(map.treeOffsets[location.district]);
        to.WriteCompactSigned(location.position.x).WriteCompactSigned(location.position.y);
    }
    return to.bytes;
}
