/*
 * Walks a sample region by search steps and tallies what the search fails to find. StepWalker
 * first descends to each district, then takes the named streets of those it reached twice, with
 * the guided scenarios and with those of an address, down to houses and crossings. What is
 * expected comes from the region's own tables. The answers come through Steps, which turns an area
 * or a chosen location into the next request; areas are read from the engine's latest results, so
 * they must be taken before another step is run.
 */
#include "tests/SearchSys/src/Location/Steps/StepWalk.h"

#include <algorithm>
#include <set>

#include "SearchSys/src/Location/Steps/AdminList.h"
#include "SearchSys/src/Location/Words/NameParts.h"
#include "tests/support/map/SearchOracle.h"

namespace {

// The links that bear one name in one district.
struct WalkedStreet {
    std::u16string name;
    int32_t district;
    std::vector<const SampleLink*> links;
};

// The key puts the district first, so the streets come out grouped by district, which WalkGuided
// relies on. The pointers lead into region.links, so the region must outlive the result.
std::vector<WalkedStreet> ListStreets(const SampleRegion& region) {
    std::map<std::pair<int32_t, std::u16string>, std::vector<const SampleLink*>> links;
    for (const SampleLink& link : region.links) {
        const SampleStreet& street = region.streets[link.street];
        if (!street.name.IsEmpty()) links[{street.district, street.name.german}].push_back(&link);
    }
    std::vector<WalkedStreet> streets;
    for (const auto& [key, own] : links) streets.push_back({key.second, key.first, own});
    return streets;
}

std::u16string ToDigits(int32_t number) {
    const std::string digits = std::to_string(number);
    return {digits.begin(), digits.end()};
}

void Tell(StepTally& tally, bool isRight, const std::u16string& what) {
    ++tally.tried;
    if (!isRight) tally.faults.push_back(z48PAString(z48PWTextRef(what)).c_str());
}

// The result with that name whose smallest area is the street's district.
std::optional<TLocationData> Pick(const Steps& steps, std::span<const TLocationData> results,
                                  const WalkedStreet& street) {
    const std::u16string& district = steps.region.districts[street.district].name.german;
    for (const TLocationData& result : results) {
        const std::u16string_view text = result.name.View();
        // Skips the bracket and empty entries after it: in "Seewil [; Seewil; Oberlorn" it stops
        // at the second "Seewil". The semicolon in the comparison keeps a district from matching a
        // longer name that begins with it.
        const size_t smallest = text.find_first_not_of(u"[; ", text.find(u'['));
        if (GetPlainName(result) == street.name && text.substr(smallest).starts_with(district + u';')) return result;
    }
    return std::nullopt;
}

// Beside a link that has that number, on its side, and as far along as its turn among the houses says.
bool IsAtItsPlace(const WalkedStreet& street, int32_t number, const TLocationData& house) {
    constexpr double kBeside = 22;  // metres: houses keep 20 from the road and from its corners
    if (!house.name.View().starts_with(u'<' + ToDigits(number) + u'>')) return false;
    return std::ranges::any_of(street.links, [&](const SampleLink* link) {
        const double left = GetMetresLeftOf(link->points, house.position);
        const SampleHouses& side = left > 0 ? link->left : link->right;
        if (std::ranges::count(ListHouseNumbers(side), number) == 0 || std::abs(left) > kBeside) return false;
        // Houses divide the link evenly: with first 1, step 2 and 4 houses, number 5 is the third
        // and has the share (4 / 2 + 1) / 5 = 0.6.
        const double share = ((number - side.first) / side.GetStep() + 1.0) / (side.GetCount() + 1);
        const double length = GetLengthInMetres(link->points), slack = 2 * kBeside + length / 100;
        // On a link of 200 metres the slack is 46, so a share of 0.6 allows 166 metres from the
        // start and 126 from the end. Upper bounds suit bent links too, as the straight distance
        // is never longer than the road.
        return GetMetresBetween(link->points[0], house.position) <= share * length + slack &&
               GetMetresBetween(link->points.back(), house.position) <= (1 - share) * length + slack;
    });
}

// Merges both sides of all the street's links; a number borne twice comes once, and WalkAddress
// needs the ascending order for its single pass.
std::set<int32_t> ListNumbers(const WalkedStreet& street) {
    std::set<int32_t> numbers;
    for (const SampleLink* link : street.links) {
        for (const SampleHouses& side : {link->left, link->right}) {
            for (const int32_t number : ListHouseNumbers(side)) numbers.insert(number);
        }
    }
    return numbers;
}

// Good for one Walk: a second would append to m_areas and add to the same tallies.
class StepWalker {
public:
    StepWalker(Steps& steps, int32_t houseStride) : m_steps(steps), m_region(steps.region), m_stride(houseStride) {}

    StepOutcome Walk() {
        for (int32_t district = 0; district < std::ssize(m_region.districts); ++district) {
            // Stored even when empty, so that the index in m_areas stays the district's.
            m_areas.push_back(m_steps.Descend(m_steps.GetPath(district)));
            Tell(m_outcome.areas, m_areas.back().has_value(), m_region.districts[district].name.german);
        }
        for (const WalkedStreet& street : ListStreets(m_region)) {
            if (!m_areas[street.district]) continue;
            WalkGuided(street);
            WalkAddress(street);
        }
        return m_outcome;
    }

private:
    void WalkGuided(const WalkedStreet& street) {
        const TAdminData& area = *m_areas[street.district];
        // Fetches the list when the district changes; the initial -1 makes the first street fetch
        // it.
        if (std::exchange(m_listed, street.district) != street.district) m_list = m_steps.Run(StepFor::kPlaces, area);
        Tell(m_outcome.listedStreets, std::ranges::count(m_list, street.name, GetPlainName) > 0, street.name);
        const auto found = Pick(m_steps, m_steps.Run(StepFor::kPlaces, area, street.name), street);
        Tell(m_outcome.typedStreets, found.has_value(), street.name);
        if (!found) return;
        for (const int32_t number : ListNumbers(street)) {
            // Counts on across streets, so a stride of 3 takes the 3rd, 6th and 9th house of the
            // whole walk. The stride must not be 0.
            if (++m_houses % m_stride != 0) continue;
            const auto house = m_steps.FindHouse(*found, ToDigits(number));
            Tell(m_outcome.houses, house.size() == 1 && IsAtItsPlace(street, number, house[0]),
                 street.name + u' ' + ToDigits(number));
        }
    }

    void WalkAddress(const WalkedStreet& street) {
        const auto found = Pick(m_steps, m_steps.Run(StepFor::kStreet, *m_areas[street.district], street.name), street);
        Tell(m_outcome.addressStreets, found.has_value(), street.name);
        if (!found) return;
        const std::vector<TLocationData> houses = m_steps.Run(StepFor::kHouses, *found, u"\r" + street.name);
        // Moves only forward, as numbers and list are both expected to ascend; a house listed out
        // of order shows up as a fault.
        auto house = houses.begin();
        for (const int32_t number : ListNumbers(street)) {
            while (house != houses.end() && house->name.ToInt(1) < number) ++house;
            const bool isRight = house != houses.end() && IsAtItsPlace(street, number, *house);
            Tell(m_outcome.listedHouses, isRight, street.name + u' ' + ToDigits(number));
        }
        WalkCrossings(street, m_steps.Run(StepFor::kCrossings, *found, u"\r" + street.name));
    }

    void WalkCrossings(const WalkedStreet& street, const std::vector<TLocationData>& found) {
        // A set, because a street met at several junctions is to be listed once.
        std::set<std::u16string> names;
        for (const SampleLink* link : street.links) {
            for (const SampleJunction* end : {&m_region.junctions[link->from], &m_region.junctions[link->to]}) {
                for (const int32_t other : end->links) {
                    const std::u16string& name = m_region.streets[m_region.links[other].street].name.german;
                    if (!name.empty() && name != street.name) names.insert(name);
                }
            }
        }
        for (const std::u16string& name : names) {
            Tell(m_outcome.crossings, std::ranges::count(found, name, GetPlainName) == 1, street.name + u" / " + name);
        }
    }

    Steps& m_steps;
    const SampleRegion& m_region;
    const int32_t m_stride;
    std::vector<std::optional<TAdminData>> m_areas;  // by district
    int32_t m_listed = -1;
    std::vector<TLocationData> m_list;
    int32_t m_houses = 0;
    StepOutcome m_outcome;
};

}  // namespace

// Works on a copy of request, which stays as it was for the next step. The locations are copied
// too, since callers such as StepWalker keep them while further steps run.
std::vector<TLocationData> Steps::Run(uint16_t scenario, const TAdminData& area, const std::u16string& text) {
    TSearchInput input = request;
    input.scenario = scenario;
    input.text = text.c_str();
    input.houseOrigin = input.place;
    input.area.offset = area.offset;
    input.area.size = area.size;
    input.area.country = area.country;
    input.area.level = area.level;
    input.area.name.Assign(AdminList::GetBareName(area.name));
    input.area.position = area.position;
    last = input;
    const auto& found = search.Run(input);
    return {found.begin(), found.end()};
}

std::vector<TLocationData> Steps::Run(uint16_t scenario, const TLocationData& chosen, const std::u16string& text) {
    TAdminData area;
    area.offset = chosen.linkOrArea;
    area.country = static_cast<uint32_t>(chosen.tileOrCountry);
    area.level = chosen.subCategory;
    // The other Run copies request.place into both the place and the house origin, so it has to be
    // set before that call and put back after it.
    const vec2i before = std::exchange(request.place, chosen.position);
    std::vector<TLocationData> found = Run(scenario, area, text);
    request.place = before;
    return found;
}

std::vector<TLocationData> Steps::FindHouse(const TLocationData& street, const std::u16string& number) {
    TLocationData chosen = street;
    // The other fields stay as found, but the level of the area that Run makes becomes 1 for a
    // numbered street and 0 for others.
    chosen.subCategory = street.kind == LocationKind::kNumberedStreet;
    return Run(StepFor::kHouse, chosen, number + u'\r' + GetPlainName(street));
}

Steps::Names Steps::GetAreaNames() {
    Names names;
    for (const TAdminData& area : GetAreas()) names.emplace_back(area.name.View());
    return names;
}

Steps::Names Steps::GetNames(std::span<const TLocationData> results) {
    Names names;
    for (const TLocationData& result : results) {
        const std::u16string_view name = NameParts::Before(result.name.View(), u'[');
        // "Seewil [Seewil; Oberlorn" becomes "Seewil"; a name of blanks alone becomes empty, as
        // npos + 1 is 0.
        names.emplace_back(name.substr(0, name.find_last_not_of(u' ') + 1));
    }
    return names;
}

// An empty path gives the area that MakeNone returns, whereas a name that isn't listed gives
// nullopt.
std::optional<TAdminData> Steps::Descend(const Names& path) {
    TAdminData area = TAdminData::MakeNone();
    for (const std::u16string& name : path) {
        Run(StepFor::kParts, area);
        const auto getName = [](const TAdminData& part) { return AdminList::GetBareName(part.name); };
        const auto part = std::ranges::find(GetAreas(), name, getName);
        if (part == GetAreas().end()) return std::nullopt;
        // Copied before the next Run, as the iterator points into the engine's results.
        area = *part;
    }
    return area;
}

Steps::Names Steps::GetPath(int32_t district) const {
    Names path{region.GetCountryOf(district).names[1]};
    // Each parent goes in right after the country and so before its child: {country, child}
    // becomes {country, parent, child}. A negative parent ends the climb.
    for (; district >= 0; district = region.districts[district].parent) {
        path.insert(path.begin() + 1, region.districts[district].name.german);
    }
    return path;
}

StepOutcome WalkAllSteps(Steps& steps, int32_t houseStride) {
    return StepWalker(steps, houseStride).Walk();
}
