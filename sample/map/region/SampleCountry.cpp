// A wide country for measurements: the sample town again and again, turned and under other names. Main roads join each
// town to its neighbours. A motorway passes the towns of every second row, and one from south to north crosses them
// after every second column.
#include <cmath>
#include <random>

#include "sample/map/SampleRegion.h"

namespace {

constexpr int32_t kTile = SampleRegion::kTileSize;
constexpr int32_t kCell = 16 * kTile;             // for each town
// Subtracted from a position in the sample town, after the corner of its area, to get the place
// within the cell.
const vec2i kTownCorner(21 * kTile, 18 * kTile);  // of the cell around the sample town, in its region

// Each is the one before, turned to the right.
enum EHeading { East, South, West, North };
// y grows to the north. From any heading, 1 more modulo 4 is the right, 2 more is back and 3 more
// is the left.
constexpr vec2i kHeadings[] = {{1, 0}, {0, -1}, {-1, 0}, {0, 1}};

// Copies the towns cell by cell into m_country, row by row from the south and each row from the
// west, and links each to those already there. Everything refers to everything else by index, so
// whatever is copied has its indices shifted by what the country held before.
class CountryBuilder {
public:
    explicit CountryBuilder(size_t linkCount) {
        const double towns = static_cast<double>(linkCount) / static_cast<double>(m_quietTown.links.size());
        // The country is a square, so the number of towns is rounded up: links for 10 towns give a
        // side of 4, so 16 towns.
        m_across = static_cast<int32_t>(std::ceil(std::sqrt(towns)));
        m_country.mapId = m_town.mapId + 1;
        m_country.country = m_town.country;
        m_country.countryNames = m_town.countryNames;
        constexpr int32_t kStep = SampleRegion::kAreaStep;
        // Rounded up to a whole number of area steps, so the area may reach a little beyond the
        // last cells.
        const int32_t side = (m_across * kCell + kStep - 1) / kStep * kStep;
        m_country.area = {m_town.area.GetMin(), m_town.area.GetMin() + vec2i(side, side)};
        // The root of all districts, at index 0. The towns leave out their own and hang below this
        // one.
        m_country.districts.push_back(m_town.districts[0]);
    }

    SampleRegion Build() {
        // One entry for each column: the town of this row once it is added, until then the one
        // south of it.
        std::vector<Gates> row(static_cast<size_t>(m_across));
        std::vector<std::optional<Ports>> crossings(row.size());  // the last one in each column
        for (int32_t y = 0; y < m_across; ++y) {
            for (int32_t x = 0; x < m_across; ++x) {
                // A copy, as the next line overwrites the gates of the southern town.
                const Gates below = row[x];
                row[x] = AddTown({x, y});
                if (x > 0) AddMainRoad(row[x - 1].roads[East], row[x].roads[West]);
                if (y > 0) AddMainRoad(below.roads[North], row[x].roads[South]);
                if (x > 0 && HasMotorway(y)) JoinMotorways({x, y}, row[x - 1].motorway, row[x].motorway, crossings[x]);
            }
        }
        // Only now that all roads are there: the layers are found from one hub for the whole
        // country, not town by town.
        FinishRoads(m_country);
        LayGround(m_country);
        // Empties the builder, so Build can be called only once.
        return std::move(m_country);
    }

private:
    // Where the carriageways of a piece of motorway begin and end, by the heading of their traffic.
    struct Ports {
        // Junctions, by EHeading: traffic of that heading enters the piece at in and leaves it at
        // out. The zeros would pass for a real junction, so these are read only once they have
        // been filled.
        std::array<int32_t, 4> in{}, out{};
    };
    // Junctions at the edges of a town.
    struct Gates {
        std::array<int32_t, 4> roads{};
        Ports motorway{};
    };

    static bool HasMotorway(int32_t row) { return row % 2 == 0; }

    Gates AddTown(const vec2i& cell) {
        const SampleRegion& town = HasMotorway(cell.y) ? m_town : m_quietTown;
        // A town with a motorway is not turned, as its carriageways must meet those of its
        // neighbours to the east and west.
        const auto quarterTurns = HasMotorway(cell.y) ? 0 : m_random() % 4;
        const auto place = [&](const vec2i& position) {
            vec2i inCell = position - town.area.GetMin() - kTownCorner;
            // A quarter turn to the left about the middle of the cell: (kCell, a) on the east edge
            // goes to (kCell - a, kCell) on the north edge. Nothing is mirrored, so roundabouts
            // and one-way streets keep their sense.
            for (uint32_t i = 0; i < quarterTurns; ++i) inCell = {kCell - inCell.y, inCell.x};
            return m_country.area.GetMin() + cell * kCell + inCell;
        };
        const SampleName name = MakeName();

        // One less than the count, as the root of the town is left out: with 7 districts in the
        // country, district 1 of the town becomes 6 + 1 = 7.
        const auto district = static_cast<int32_t>(m_country.districts.size()) - 1;
        for (size_t i = 1; i < town.districts.size(); ++i) {
            SampleDistrict added = town.districts[i];
            // Parent 0 is the root, which all towns share, so it stays.
            if (added.parent > 0) added.parent += district;
            if (added.level == SampleDistrict::Municipality) added.name.german = name.german + u" " + added.name.german;
            added.centre = place(added.centre);
            m_country.districts.push_back(std::move(added));
        }
        for (SampleArea added : town.areas) {
            for (vec2i& point : added.outline) point = place(point);
            m_country.areas.push_back(std::move(added));
        }
        for (SamplePoint added : town.points) {
            added.district += district;
            added.position = place(added.position);
            if (added.type == SamplePoint::Town) added.name = name;
            m_country.points.push_back(std::move(added));
        }
        // Taken before the roads are added, so that FindGates looks at the links of this town
        // alone.
        const size_t firstLink = m_country.links.size();
        AddRoadsOf(town, district, place);
        return FindGates(firstLink);
    }

    template <class Place>
    void AddRoadsOf(const SampleRegion& town, int32_t district, const Place& place) {
        // This shift and those for junctions and links are taken before anything of the kind is
        // added: with 300 junctions in the country, junction 5 of the town becomes 305.
        const auto street = static_cast<int32_t>(m_country.streets.size());
        for (SampleStreet added : town.streets) {
            added.district += district;
            m_country.streets.push_back(std::move(added));
        }
        const auto junction = static_cast<int32_t>(m_country.junctions.size());
        for (const SampleJunction& added : town.junctions) AddJunction(place(added.position));
        const auto link = static_cast<int32_t>(m_country.links.size());
        for (SampleLink added : town.links) {
            added.street += street;
            added.from += junction;
            added.to += junction;
            for (vec2i& point : added.points) point = place(point);
            for (SampleSign& sign : added.signs) sign.fromLink += link;
            m_country.links.push_back(std::move(added));
        }
        for (const SampleForbiddenTurn& turn : town.forbiddenTurns) {
            m_country.forbiddenTurns.push_back({turn.fromLink + link, turn.toLink + link, turn.times});
        }
    }

    // 14 beginnings and 12 ends give 168 names, so in a large country some come more than once.
    SampleName MakeName() {
        static constexpr const char16_t* kBegins[] = {u"Wal", u"Lin", u"Brunn", u"Eich", u"Hoch", u"Stein", u"Gold",
                                                      u"Rot", u"Sur", u"Alt",   u"Neu",  u"Mur",  u"Kirch", u"Bir"};
        static constexpr const char16_t* kEnds[] = {u"lern", u"dorf", u"wil",  u"bach", u"ingen", u"berg",
                                                    u"au",   u"ach",  u"thal", u"ried", u"hofen", u"stetten"};
        // The beginning is drawn in a statement of its own, which fixes the order of the two draws
        // and with it the names.
        const std::u16string begin = kBegins[m_random() % std::size(kBegins)];
        return {begin + kEnds[m_random() % std::size(kEnds)]};
    }

    // Looks at the positions in the country, after any turn of the town, so East is the side
    // toward the eastern neighbour however the town lies.
    Gates FindGates(size_t firstLink) const {
        Gates gates;
        for (const EHeading heading : {East, South, West, North}) {
            const vec2i way = kHeadings[heading];
            gates.roads[heading] = FindFarthest(firstLink, way, [](const SampleLink& link) {
                return link.way == SampleLink::Both && link.roadClass <= SampleLink::ImportantRoad;
            });
            // Picks the carriageways whose traffic goes that way, judged from their first to their
            // last point. Their farthest junction backward is where that traffic comes in, the
            // farthest forward where it goes out.
            const auto leadsThere = [&](const SampleLink& link) {
                return link.carriageway && (link.points.back() - link.points.front()).Dot(way) > 0;
            };
            gates.motorway.in[heading] = FindFarthest(firstLink, way * -1, leadsThere);
            gates.motorway.out[heading] = FindFarthest(firstLink, way, leadsThere);
        }
        return gates;
    }

    // Of the junctions of such links; -1 when there is none.
    template <class Predicate>
    int32_t FindFarthest(size_t firstLink, const vec2i& way, const Predicate& counts) const {
        int32_t farthest = -1;
        for (size_t i = firstLink; i < m_country.links.size(); ++i) {
            const SampleLink& link = m_country.links[i];
            if (!counts(link)) continue;
            for (const int32_t end : {link.from, link.to}) {
                // On a tie the junction found first stays. The test for -1 must come first, as
                // GetPosition can't take it.
                if (farthest < 0 || (GetPosition(end) - GetPosition(farthest)).Dot(way) > 0) farthest = end;
            }
        }
        return farthest;
    }

    // That of a cell to the one before it, and the crossing between them to the one south of it.
    void JoinMotorways(const vec2i& cell, const Ports& west, const Ports& east, std::optional<Ports>& lastCrossing) {
        const SampleLink along = MakeCarriageway(24);
        // Only the odd columns get a crossing; before an even one the two towns are joined
        // directly.
        if (cell.x % 2 == 0) return Join(west, east, East, along);

        SampleLink across = MakeCarriageway(cell.x);
        const int32_t y = (GetPosition(west.out[East]).y + GetPosition(east.in[East]).y) / 2;
        // Half a tile into the cell from its western edge, and halfway in height between the ends
        // of the eastbound carriageways.
        const Ports crossing = AddCloverleaf({m_country.area.minX + cell.x * kCell + kTile / 2, y}, along, across);
        Join(west, crossing, East, along);
        Join(crossing, east, East, along);
        // Set only after the cloverleaf has copied the model, so the toll is on the links between
        // two crossings and not on those within one. It applies in columns 1, 5, 9 and so on; 3
        // and 7 are free.
        across.toll = cell.x % 4 == 1;
        if (lastCrossing) Join(*lastCrossing, crossing, North, across);
        // The next row with a motorway, two further north, joins its crossing to this one.
        lastCrossing = crossing;
    }

    // The second lies that way from the first.
    void Join(const Ports& first, const Ports& second, EHeading heading, const SampleLink& model) {
        // Each carriageway has its own traffic: for East, one link goes from the first to the
        // second, and one for West goes from the second to the first.
        const int32_t back = (heading + 2) % 4;
        AddLink(model, first.out[heading], second.in[heading]);
        AddLink(model, second.out[back], first.in[back]);
    }

    Ports AddCloverleaf(const vec2i& middle, const SampleLink& along, const SampleLink& across) {
        // On each carriageway: the turn to the right leaves, a loop joins, a loop leaves, a turn to the right joins.
        constexpr int32_t kBeside = 14, kFar = 440, kNear = 60;
        std::array<std::array<int32_t, 6>, 4> junctions;
        // By heading, the link that ends at the junction of the same number. Entry 0 is never set,
        // as no link of the crossing leads to the first junction.
        std::array<std::array<int32_t, 6>, 4> linksTo;
        // A place as the driver on that carriageway sees it, so one set of numbers serves all four
        // headings.
        const auto place = [&](int32_t heading, int32_t ahead, int32_t right) {
            return middle + kHeadings[heading] * ahead + kHeadings[(heading + 1) % 4] * right;
        };
        Ports ports;
        for (const EHeading heading : {East, South, West, North}) {
            std::array<int32_t, 6>& own = junctions[heading];
            size_t i = 0;
            // At -500, -440, -60, 60, 440 and 500 from the middle. Each carriageway lies 14 to the
            // right of its axis, so the two of a road are 28 apart.
            for (const int32_t ahead : {-kFar - kNear, -kFar, -kNear, kNear, kFar, kFar + kNear}) {
                own[i] = AddJunction(place(heading, ahead, kBeside));
                if (i > 0) linksTo[heading][i] = AddLink(heading % 2 == 0 ? along : across, own[i - 1], own[i]);
                ++i;
            }
            ports.in[heading] = own.front();
            ports.out[heading] = own.back();
        }
        const SampleLink slip{.street = AddStreet({}),
                              .roadClass = SampleLink::Motorway,
                              .way = SampleLink::Forward,
                              .slipRoad = true,
                              .speedLimit = 60};
        // A second loop, because the slip roads of one heading end at junctions of another, which
        // must all exist by now.
        for (const EHeading heading : {East, South, West, North}) {
            const auto leave = [&](size_t at, int32_t to, const std::vector<vec2i>& bend) {
                SampleLink link = slip;
                for (const vec2i& point : bend) link.points.push_back(place(heading, point.x, point.y));
                // The sign shows the road that the slip road leads to: from an eastbound or
                // westbound carriageway that is the one across.
                const int32_t street = (heading % 2 == 0 ? across : along).street;
                link.signs = {
                    {{}, m_country.streets[street].name, m_country.streets[street].number, linksTo[heading][at]}};
                AddLink(link, junctions[heading][at], to);
            };
            // The turn to the right: going east, it leaves at -440 and joins the southbound
            // carriageway at 440, past the middle.
            leave(1, junctions[(heading + 1) % 4][4], {{-340, 40}, {-250, 130}, {-130, 250}, {-40, 340}});
            // The turn to the left, as a loop to the right after the middle: going east, it leaves
            // at 60 and joins the northbound carriageway at -60, still before the middle.
            leave(3, junctions[(heading + 3) % 4][2],
                  {{120, 26}, {165, 70}, {160, 130}, {130, 160}, {70, 165}, {26, 120}});
        }
        return ports;
    }

    // Returns a model without ends or points, for AddLink to complete. Each call adds a street, so
    // links made from one model share it, while those from two calls with the same number do not.
    SampleLink MakeCarriageway(int32_t number) {
        const std::string digits = std::to_string(number);
        const std::u16string text = u"A" + std::u16string(digits.begin(), digits.end());
        return {.street = AddStreet({{u"Autobahn " + text, u"Autoroute " + text}, text}),
                .roadClass = SampleLink::Motorway,
                .way = SampleLink::Forward,
                .speedLimit = 120,
                .carriageway = true,
                .laneCount = 2};
    }

    void AddMainRoad(int32_t from, int32_t to) {
        const int32_t street = AddStreet({{u"Landstrasse", u"Route Cantonale"}, u"1"});
        AddLink({.street = street, .roadClass = SampleLink::MainRoad, .speedLimit = 80}, from, to);
    }

    // Its points are those between the junctions.
    int32_t AddLink(SampleLink link, int32_t from, int32_t to) {
        link.from = from;
        link.to = to;
        link.points.insert(link.points.begin(), GetPosition(from));
        link.points.push_back(GetPosition(to));
        m_country.links.push_back(std::move(link));
        return static_cast<int32_t>(m_country.links.size()) - 1;
    }
    // Streets made here lie between the towns, so they belong to the root district. Copied ones
    // bypass this and keep the district of their town.
    int32_t AddStreet(SampleStreet street) {
        street.district = 0;
        m_country.streets.push_back(std::move(street));
        return static_cast<int32_t>(m_country.streets.size()) - 1;
    }
    // Sets only the position: the list of links at the junction is not filled here.
    int32_t AddJunction(const vec2i& position) {
        m_country.junctions.push_back({position});
        return static_cast<int32_t>(m_country.junctions.size()) - 1;
    }
    vec2i GetPosition(int32_t junction) const { return m_country.junctions[junction].position; }

    const SampleRegion m_town = MakeTownAlone();
    const SampleRegion m_quietTown = MakeTownAlone(false);
    int32_t m_across = 0;
    // The fixed seed gives the same country for the same linkCount, so that measurements can be
    // compared. Any further draw changes all names and turns after it.
    std::mt19937 m_random{1};
    SampleRegion m_country;
};

}  // namespace

// linkCount only sets the number of towns, rounded up to a full square; the roads between them
// come on top.
SampleRegion MakeLargeRegion(size_t linkCount) {
    return CountryBuilder(linkCount).Build();
}
