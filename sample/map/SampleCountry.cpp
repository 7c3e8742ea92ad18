// A wide country for measurements: the sample town again and again, turned and under other names, joined by roads.
#include <algorithm>
#include <cmath>
#include <random>

#include "sample/map/SampleRegion.h"

namespace {

constexpr int32_t kTile = SampleRegion::kTileSize;
constexpr int32_t kCell = 16 * kTile;             // for each town
// Whole tiles, like the size of a cell, so that what lay on the edge of a tile in the town lies on
// one in the country too, however it is turned.
const vec2i kTownCorner(21 * kTile, 18 * kTile);  // of the cell around the sample town, in its region

// Copies the town into a square of cells, row by row from the south, and joins each copy to its
// western and southern neighbours. Everything is held in lists that refer to each other by index,
// so each copy shifts its indices by the sizes the lists had before it. The town is kept by
// reference and must outlive the builder.
class CountryBuilder {
public:
    // The fixed seed gives the same turns and names in every run.
    CountryBuilder(const SampleRegion& town, int32_t across) : m_town(town), m_across(across), m_random(1) {
        m_country.mapId = town.mapId + 1;
        m_country.country = town.country;
        m_country.countryNames = town.countryNames;
        // Whole tiles of the coarsest level.
        const int32_t side = (across * kCell + 0xFFFF) / 0x10000 * 0x10000;
        // The side is rounded up to a multiple of 0x10000: 70000 units of cells become 131072. The
        // towns fill the square from its lower left corner, and the rest stays empty.
        m_country.area = {town.area.GetMin(), town.area.GetMin() + vec2i(side, side)};
        // The first district is shared by all copies, so AddTown starts with the second.
        m_country.districts.push_back(town.districts[0]);
    }

    SampleRegion Build() {
        std::vector<Gates> row(static_cast<size_t>(m_across));
        for (int32_t y = 0; y < m_across; ++y) {
            for (int32_t x = 0; x < m_across; ++x) {
                // Until it is replaced, this entry still holds the town one row further south. In
                // the first row it is unset and not used.
                const Gates below = row[x];
                row[x] = AddTown({x, y});
                if (x > 0) AddRoad(row[x - 1].east, row[x].west);
                if (y > 0) AddRoad(below.north, row[x].south);
            }
        }
        // Moves the country out, so Build can be called once per builder.
        return std::move(m_country);
    }

private:
    struct Gates {  // junctions at the edges of a town
        int32_t west = 0, east = 0, south = 0, north = 0;
    };

    Gates AddTown(const vec2i& cell) {
        const auto quarterTurns = m_random() % 4;
        const auto place = [&](const vec2i& position) {
            vec2i inCell = position - m_town.area.GetMin() - kTownCorner;
            // A quarter turn about the middle of the cell, which maps the cell onto itself. If a
            // cell were 16 wide, (1, 2) would go to (14, 1), (15, 14), (2, 15) and back to (1, 2).
            for (uint32_t i = 0; i < quarterTurns; ++i) inCell = {kCell - inCell.y, inCell.x};
            return m_country.area.GetMin() + cell * kCell + inCell;
        };
        const SampleName name = MakeName();

        // One less than the size, because the shared first district is not copied. With 5
        // districts in the town, the second copy shifts by 4, and its district 1 lands at index 5.
        const auto district = static_cast<int32_t>(m_country.districts.size()) - 1;
        for (size_t i = 1; i < m_town.districts.size(); ++i) {
            SampleDistrict added = m_town.districts[i];
            // A parent of 0 is the shared district and stays, as does a negative one, which means
            // no parent.
            if (added.parent > 0) added.parent += district;
            if (added.level == SampleDistrict::Municipality) added.name.german = name.german + u" " + added.name.german;
            added.centre = place(added.centre);
            m_country.districts.push_back(std::move(added));
        }
        const auto street = static_cast<int32_t>(m_country.streets.size());
        for (SampleStreet added : m_town.streets) {
            added.district += district;
            m_country.streets.push_back(std::move(added));
        }
        // Both sizes have to be taken before the loops, as junctions and links refer to each
        // other.
        const auto junction = static_cast<int32_t>(m_country.junctions.size());
        const auto link = static_cast<int32_t>(m_country.links.size());
        for (SampleJunction added : m_town.junctions) {
            added.position = place(added.position);
            for (int32_t& index : added.links) index += link;
            m_country.junctions.push_back(std::move(added));
        }
        for (SampleLink added : m_town.links) {
            added.street += street;
            added.from += junction;
            added.to += junction;
            for (vec2i& point : added.points) point = place(point);
            for (SampleSign& sign : added.signs) sign.toLink += link;
            m_country.links.push_back(std::move(added));
        }
        for (const SampleForbiddenTurn& turn : m_town.forbiddenTurns) {
            m_country.forbiddenTurns.push_back({turn.fromLink + link, turn.toLink + link});
        }
        for (SampleArea added : m_town.areas) {
            for (vec2i& point : added.outline) point = place(point);
            m_country.areas.push_back(std::move(added));
        }
        for (SamplePoint added : m_town.points) {
            added.district += district;
            added.position = place(added.position);
            // The same name as in the municipality above, so that the point and its district
            // agree.
            if (added.type == SamplePoint::Town) added.name = name;
            m_country.points.push_back(std::move(added));
        }
        // Has to come before AddRoad adds junctions, since the search runs from the first junction
        // of this town to the end of the list.
        return FindGates(junction);
    }

    SampleName MakeName() {
        static constexpr const char16_t* kBegins[] = {u"Wal", u"Lin", u"Brunn", u"Eich", u"Hoch", u"Stein", u"Gold",
                                                      u"Rot", u"Sur", u"Alt",   u"Neu",  u"Mur",  u"Kirch", u"Bir"};
        static constexpr const char16_t* kEnds[] = {u"lern", u"dorf", u"wil",  u"bach", u"ingen", u"berg",
                                                    u"au",   u"ach",  u"thal", u"ried", u"hofen", u"stetten"};
        return {kBegins[m_random() % std::size(kBegins)] + std::u16string(kEnds[m_random() % std::size(kEnds)])};
    }

    // Looks at the places after the turn, so west is the west of the country and not of the
    // original town. The first junction is the start of each comparison, and stays the gate if no
    // other fits better.
    Gates FindGates(int32_t firstJunction) const {
        Gates gates{firstJunction, firstJunction, firstJunction, firstJunction};
        const auto at = [&](int32_t junction) { return m_country.junctions[junction].position; };
        for (auto i = firstJunction; i < static_cast<int32_t>(m_country.junctions.size()); ++i) {
            const std::vector<int32_t>& links = m_country.junctions[i].links;
            // A single one-way link or ferry rules a junction out, so roads between towns join
            // where traffic can go both ways.
            if (std::any_of(links.begin(), links.end(), [&](int32_t link) { return !IsForAll(link); })) continue;
            if (at(i).x < at(gates.west).x) gates.west = i;
            if (at(i).x > at(gates.east).x) gates.east = i;
            if (at(i).y < at(gates.south).y) gates.south = i;
            if (at(i).y > at(gates.north).y) gates.north = i;
        }
        return gates;
    }

    bool IsForAll(int32_t link) const {
        const SampleLink& road = m_country.links[link];
        return road.way == SampleLink::Both && road.roadClass != SampleLink::Ferry;
    }

    // Straight on, with a junction at each edge of a tile.
    void AddRoad(int32_t from, int32_t to) {
        const auto street = static_cast<int32_t>(m_country.streets.size());
        m_country.streets.push_back({{u"Landstrasse", u"Route Cantonale"}, u"1", 0});
        std::vector<vec2i> points = {m_country.junctions[from].position};
        const vec2i end = m_country.junctions[to].position;
        const vec2i corner = m_country.area.GetMin();
        // Each round goes from the last point to the nearest edge ahead, or to the end.
        while (points.back() != end) {
            const vec2d at = vec2d(points.back() - corner), way = vec2d(end - points.back());
            const auto toEdge = [](double position, double length) {
                if (length == 0) return 1.0;
                // The next edge strictly ahead, so a point that already lies on one moves on. From
                // 2.5 tiles with 2 tiles to go, the edge is 3 and the part (3 - 2.5) / 2 = 0.25.
                const double edge = length > 0 ? std::floor(position / kTile) + 1 : std::ceil(position / kTile) - 1;
                return (edge * kTile - position) / length;
            };
            const double part = std::min({1.0, toEdge(at.x, way.x), toEdge(at.y, way.y)});
            // The end is taken as it is and not worked out, because the loop stops when the points
            // are equal.
            points.push_back(part == 1 ? end : corner + vec2i(at + way * part));
        }
        for (size_t i = 1; i < points.size(); ++i) {
            const auto link = static_cast<int32_t>(m_country.links.size());
            int32_t next = to;
            // New junctions stand between the pieces, and the last piece ends at the given one:
            // three pieces make two junctions.
            if (i + 1 < points.size()) {
                next = static_cast<int32_t>(m_country.junctions.size());
                m_country.junctions.push_back({points[i], {}});
            }
            SampleLink road;
            road.street = street;
            road.roadClass = SampleLink::MainRoad;
            road.speedLimit = 80;
            road.from = from;
            road.to = next;
            road.points = {points[i - 1], points[i]};
            m_country.links.push_back(std::move(road));
            // Both ends must list the link, as the town's own junctions do.
            m_country.junctions[from].links.push_back(link);
            m_country.junctions[next].links.push_back(link);
            from = next;
        }
    }

    const SampleRegion& m_town;
    const int32_t m_across;
    std::mt19937 m_random;
    SampleRegion m_country;
};

}  // namespace

// The number of links is a lower aim, not an exact count. If 10 towns are needed, the root is
// rounded up to 4 and 16 towns are made, and the roads between them add more links.
SampleRegion MakeLargeRegion(size_t linkCount) {
    const SampleRegion town = MakeTownAlone();
    const double towns = static_cast<double>(linkCount) / static_cast<double>(town.links.size());
    return CountryBuilder(town, static_cast<int32_t>(std::ceil(std::sqrt(towns)))).Build();
}
