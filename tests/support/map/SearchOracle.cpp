/*
 * Scans a region's table for what a search ought to find and compares it with the engine's
 * results. ListNamedPlaces makes the expected entries, and FindRank looks one up among the results
 * with the help of GetPlainName. The distance functions share one flat projection, and the text
 * functions turn a name into other ways of typing it. Nothing is kept between calls.
 */
#include "tests/support/map/SearchOracle.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "Platform/Text/CharCase.h"
#include "Platform/Text/Folding.h"

namespace {

// Climbs through the parents to the municipality. A district already at that level or above gives
// its own name.
std::u16string GetTownOf(const SampleRegion& region, int32_t district) {
    while (region.districts[district].level > SampleDistrict::Municipality)
        district = region.districts[district].parent;
    return region.districts[district].name.german;
}

vec2d GetWayInMetres(const vec2i& from, const vec2i& to) {
    constexpr double kMetresPerUnit = 1.1132;
    // Positions are in 1e-5 degrees, so the sum over 2e5 is the mean latitude. At 60 degrees, 1000
    // units are 1113 metres northwards but 557 eastwards.
    const double latitude = (from.y + to.y) / 2e5 * std::numbers::pi / 180;
    return {(to.x - from.x) * kMetresPerUnit * std::cos(latitude), (to.y - from.y) * kMetresPerUnit};
}

}  // namespace

std::vector<NamedPlace> ListNamedPlaces(const SampleRegion& region) {
    std::vector<NamedPlace> places;
    std::vector<bool> isListed(region.streets.size());
    for (const SampleLink& link : region.links) {
        const SampleStreet& street = region.streets[link.street];
        if (street.name.IsEmpty() || isListed[link.street]) continue;
        // A street of many links is listed once, at the first point of its first link.
        isListed[link.street] = true;
        places.push_back(
            {street.name.german, GetTownOf(region, street.district), link.points[0], LocationKind::kLink, link.street});
    }
    for (const SamplePoint& point : region.points) {
        const bool isPoi = LocationKind::IsPoi(point.type);
        if (point.name.IsEmpty() || (!isPoi && point.type > LocationKind::kLastTown)) continue;
        places.push_back(
            {point.name.german, isPoi ? GetTownOf(region, point.district) : u"", point.position, point.type});
    }
    return places;
}

int32_t FindRank(const NamedPlace& place, std::span<const TLocationData> results) {
    const auto found = std::ranges::find_if(results, [&](const TLocationData& result) {
        if (result.kind != place.kind) return false;
        if (place.street < 0) return result.position == place.position;
        // A road may be shown with its number in front.
        const std::u16string name = GetPlainName(result);
        // With a number in front, "B 5, Main Street" still ends with ", Main Street". The town has
        // to follow somewhere after the first character.
        return (name == place.name || name.ends_with(u", " + place.name)) && result.name.Find(place.town) > 0;
    });
    return found == results.end() ? -1 : static_cast<int32_t>(found - results.begin());
}

std::u16string GetPlainName(const TLocationData& result) {
    std::u16string_view name = result.name.View();
    // "< Main Street [12]" loses its mark here, then all from the bracket on, then the blank
    // before it, which leaves "Main Street".
    if (name.starts_with(u'<') || name.starts_with(u'>')) name.remove_prefix(name.find(u' ') + 1);
    name = name.substr(0, name.find_first_of(u"[\r"));
    return std::u16string(name.substr(0, name.find_last_not_of(u' ') + 1));
}

double GetMetresBetween(const vec2i& a, const vec2i& b) {
    return GetWayInMetres(a, b).GetLength();
}

double GetMetresLeftOf(std::span<const vec2i> line, const vec2i& place) {
    double nearest = INFINITY;
    for (size_t i = 0; i + 1 < line.size(); ++i) {
        const vec2d along = GetWayInMetres(line[i], line[i + 1]), away = GetWayInMetres(line[i], place);
        // Keeps the nearest point within the piece. The 1e-9 stands in for a length of zero when
        // two points coincide, so that part becomes 0.
        const double part = std::clamp(away.Dot(along) / std::max(along.Dot(along), 1e-9), 0.0, 1.0);
        const double metres = (away - along * part).GetLength();
        // On a tie, as at a shared corner, the earlier piece decides the side.
        if (metres < std::abs(nearest)) nearest = std::copysign(metres, along.Cross(away));
    }
    return nearest;
}

// The pointers lead into region.points and hold only as long as it is unchanged.
std::vector<const SamplePoint*> ListNearestPois(const SampleRegion& region, const vec2i& place,
                                                const std::function<bool(const SamplePoint&)>& isWanted) {
    std::vector<const SamplePoint*> pois;
    for (const SamplePoint& point : region.points) {
        if (LocationKind::IsPoi(point.type) && isWanted(point)) pois.push_back(&point);
    }
    std::ranges::sort(pois, {}, [&](const SamplePoint* poi) { return GetMetresBetween(place, poi->position); });
    return pois;
}

std::vector<int32_t> ListHouseNumbers(const SampleHouses& houses) {
    std::vector<int32_t> numbers;
    const auto [low, high] = std::minmax(houses.first, houses.last);
    // The range may run downwards: 9 to 3, not mixed, gives 3, 5, 7, 9.
    for (int32_t number = low; !houses.IsEmpty() && number <= high; number += houses.mixed ? 1 : 2) {
        numbers.push_back(number);
    }
    return numbers;
}

std::u16string ToLowerCase(const std::u16string& text) {
    std::u16string lower = text;
    std::ranges::transform(lower, lower.begin(), z48towlower);
    return lower;
}

std::u16string WithoutAccents(const std::u16string& text) {
    std::u16string plain = text;
    std::ranges::transform(plain, plain.begin(), StrOps::MapChar);
    return plain;
}

std::u16string CutWordsAfter(const std::u16string& text, size_t letters) {
    std::u16string cut;
    size_t length = 0;
    for (const char16_t unit : text) {
        // A blank or hyphen sets the count to 0 and is thus kept itself. Three letters make "Unt
        // den Lin" of "Unter den Linden".
        length = unit == u' ' || unit == u'-' ? 0 : length + 1;
        if (length <= letters) cut += unit;
    }
    return cut;
}
