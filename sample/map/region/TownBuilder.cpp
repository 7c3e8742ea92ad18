// Finds the junctions and links of the sample town where the lines of its table meet.
#include <algorithm>
#include <cmath>
#include <map>
#include <numbers>

#include "Platform/Geometry/Polygon2D.h"
#include "sample/map/SampleRegion.h"
#include "sample/map/region/SampleBuildings.h"
#include "sample/map/region/SampleTown.h"

namespace {

// The market place, and metres of a map unit there.
constexpr vec2i kOrigin(720000, 4686000);
// The two axes have their own scale, so lengths and angles are worked out in metres, before ToMap.
constexpr vec2d kUnit = SampleRegion::kMetresPerUnit;

// How near things are that belong together, in metres.
constexpr double kReach = 16;  // the end of a line and the line that it reaches
constexpr double kNear = 7;    // points that are one

// Rounds to whole map units, so different places in metres can fall on the same one; AddLinks has
// to merge these.
vec2i ToMap(const vec2d& place) {
    return kOrigin + vec2i(static_cast<int32_t>(std::lround(place.x / kUnit.x)),
                           static_cast<int32_t>(std::lround(place.y / kUnit.y)));
}

// Through all the points, with new ones between them.
std::vector<vec2d> MakeSmooth(const std::vector<vec2d>& line, bool closed) {
    const auto count = static_cast<int32_t>(line.size());
    // Two points have no bend to smooth.
    if (count < 3) return line;
    // A ring goes on round its end, while an open line repeats its end points, so the first and
    // last stretch have neighbours too.
    const auto at = [&](int32_t i) { return line[closed ? (i + count) % count : std::clamp(i, 0, count - 1)]; };
    std::vector<vec2d> smooth;
    for (int32_t i = 0; i < (closed ? count : count - 1); ++i) {
        const vec2d a = at(i - 1), b = at(i), c = at(i + 1), d = at(i + 2);
        // About one step for every 45 metres, from 1 to 12: a stretch of 200 metres gets 4.
        const int32_t steps = std::clamp(static_cast<int32_t>((c - b).GetLength() / 45), 1, 12);
        for (int32_t step = 0; step < steps; ++step) {
            const double t = static_cast<double>(step) / steps;
            // A Catmull-Rom curve from b to c, shaped by the neighbours a and d. At t = 0 it gives
            // b itself, so the points of the table stay on the line.
            smooth.push_back(
                (b * 2 + (c - a) * t + (a * 2 - b * 5 + c * 4 - d) * (t * t) + (b * 3 - a - c * 3 + d) * (t * t * t)) *
                0.5);
        }
    }
    // Each stretch leaves out its end, as the next one starts there. The last end of an open line
    // has to be added; a ring does not repeat its first point.
    if (!closed) smooth.push_back(line.back());
    return smooth;
}

// As nature draws it: bays and capes of all sizes. The plane is bent as a whole, so that no outline comes to cross
// itself.
std::vector<vec2d> MakeWild(std::vector<vec2d> line, bool closed) {
    line = MakeSmooth(line, closed);
    double length = 0;
    for (size_t i = 1; i < line.size(); ++i) length += (line[i] - line[i - 1]).GetLength();
    // Three times the mean distance of the points, so that even the shortest wave has about three
    // points to show it. From ten times that length down, divided by 1.45 each time, there are
    // seven waves.
    const double shortest = 3 * length / static_cast<double>(line.size());
    double angle = 0;
    for (double wave = 10 * shortest; wave >= shortest; wave /= 1.45) {
        angle += 2.4;
        const vec2d along(std::cos(angle), std::sin(angle)), across(along.y, -along.x);
        for (vec2d& point : line) {
            // Moves a point across the wave by an amount that depends only on its place along the
            // wave, which the move does not change. Different places so stay different, and this
            // is what keeps an outline from crossing itself.
            point += across * (wave / 17 * std::sin(point.Dot(along) * 2 * std::numbers::pi / wave + angle));
        }
    }
    return line;
}

// Beside a line, to its right.
std::vector<vec2d> Shift(const std::vector<vec2d>& line, double distance) {
    std::vector<vec2d> shifted;
    for (size_t i = 0; i < line.size(); ++i) {
        // The direction at a point runs from its neighbour before to the one behind, and at the
        // ends from or to the point itself. These two must differ, as its length is divided by.
        const vec2d way = line[std::min(i + 1, line.size() - 1)] - line[i == 0 ? 0 : i - 1];
        // Heading north, (0, 1), the right is (1, 0), east. A negative distance gives the left
        // side.
        shifted.push_back(line[i] + vec2d(way.y, -way.x) * (distance / way.GetLength()));
    }
    return shifted;
}

// The street points into the table, and joints and junction keys point at the lines, so neither
// vector may change while links are made.
struct Line {
    const TownStreet* street;
    std::vector<vec2d> points;
    int32_t level = 0;  // lines of different levels cross without meeting
    SampleLink::EWay way = SampleLink::Both;
};

std::vector<Line> MakeLines(const TownTable& table) {
    std::vector<Line> lines;
    for (const TownStreet& street : table.streets) {
        const TownStreet::Traits& traits = street.traits;
        // A bridge lies above the ground at 0, a tunnel below it and a ferry lower still, so a
        // ferry passes under both without a junction.
        const int32_t level = traits.bridge ? 1 : traits.tunnel ? -1 : street.roadClass == SampleLink::Ferry ? -2 : 0;
        if (traits.roundabout > 0) {
            std::vector<vec2d> ring;
            for (int32_t i = 0; i <= 12; ++i) {
                // Twelve corners, 30 degrees apart and counterclockwise. The remainder makes the
                // thirteenth point exactly the first, which closes the ring.
                const double angle = i % 12 * std::numbers::pi / 6;
                ring.push_back(street.line[0] + vec2d(std::cos(angle), std::sin(angle)) * traits.roundabout);
            }
            lines.push_back({&street, ring, level, SampleLink::Forward});
            continue;
        }
        std::vector<vec2d> line = traits.curved ? MakeSmooth(street.line, false) : street.line;
        if (traits.carriageways > 0) {
            // With carriageways=20 each one lies 10 metres to the right of its own direction,
            // hence the reversal before the second. Both are one-way, whatever the street says.
            // The one along the table's direction comes first, and AddSigns takes that one.
            lines.push_back({&street, Shift(line, traits.carriageways / 2), level, SampleLink::Forward});
            std::reverse(line.begin(), line.end());
            lines.push_back({&street, Shift(line, traits.carriageways / 2), level, SampleLink::Forward});
            continue;
        }
        lines.push_back({&street, line, level, traits.way});
    }
    return lines;
}

// Where a line comes nearest to a place.
struct Foot {
    size_t index = 0;  // behind that point
    vec2d place;
    double distance = 1e9;
};

// Drops a perpendicular on each stretch and keeps the shortest. On a stretch from (0, 0) to (100,
// 0), the place (30, 5) has its foot at (30, 0), 5 metres away; beyond an end, the end is the
// foot. On a tie the earlier stretch stays, so a place at an inner point gives the stretch before
// it.
Foot FindFoot(const std::vector<vec2d>& line, const vec2d& place) {
    Foot best;
    for (size_t i = 0; i + 1 < line.size(); ++i) {
        const vec2d way = line[i + 1] - line[i];
        const double part = std::clamp((place - line[i]).Dot(way) / way.GetSquaredLength(), 0.0, 1.0);
        const vec2d foot = line[i] + way * part;
        const double distance = (foot - place).GetLength();
        if (distance < best.distance) best = {i, foot, distance};
    }
    return best;
}

// A place where lines meet.
struct Joint {
    vec2d place;
    const Line* endOf;  // null where lines of one level cross
    int32_t level;

    bool Takes(const Line& line) const {
        // A crossing takes lines of its own level and no others.
        if (line.level == level || !endOf) return line.level == level;
        // Bridges come down to the ground, and slip roads go up to the motorway.
        return line.level == 0 || endOf->street->traits.slipRoad ||
               std::min((line.points.front() - place).GetLength(), (line.points.back() - place).GetLength()) < kNear;
    }
};

// The roads at a roundabout are drawn up to its middle.
void EndAtRoundabouts(std::vector<Line>& lines) {
    for (const Line& ring : lines) {
        const double radius = ring.street->traits.roundabout;
        if (radius == 0) continue;
        const vec2d middle = ring.street->line[0];
        for (Line& line : lines) {
            if (&line == &ring) continue;
            for (int32_t end = 0; end < 2; ++end) {
                // Each pass turns the line round and works on its back, so both ends are served
                // and the second turn restores the direction. It must therefore come before the
                // check that may skip the end.
                std::reverse(line.points.begin(), line.points.end());
                if ((line.points.back() - middle).GetLength() > 1) continue;
                line.points.pop_back();
                while ((line.points.back() - middle).GetLength() < radius) line.points.pop_back();
                const vec2d way = line.points.back() - middle;
                // The new end lies on the circle, towards the last point outside it. With a radius
                // of 20 and that point 50 metres east of the middle, the road ends 20 metres east.
                // The line must have a point outside the circle.
                line.points.push_back(middle + way * (radius / way.GetLength()));
            }
        }
    }
}

std::vector<Joint> FindJoints(const std::vector<Line>& lines) {
    // Boxes round the lines spare the comparison of all stretches for pairs that cannot cross.
    std::vector<z48PEnvelope<double>> boxes(lines.size());
    for (size_t i = 0; i < lines.size(); ++i) boxes[i].SetFromPoints(lines[i].points);
    std::vector<Joint> joints;
    const auto add = [&](const vec2d& place, const Line* endOf, int32_t level) {
        for (const Joint& joint : joints) {
            // A line's end gives way to any joint near it, but a crossing only to one of its own
            // level, so that roads crossing above each other both keep theirs.
            if ((joint.place - place).GetLength() < kNear && (endOf || joint.level == level)) return;
        }
        joints.push_back({place, endOf, level});
    };
    for (const Line& line : lines) {
        // Ends come before crossings: where a line stops on another, the joint of the end is then
        // there first, and that one can also take lines of other levels.
        for (const vec2d& end : {line.points.front(), line.points.back()}) {
            // On the line that it reaches, if there is one.
            Foot nearest{0, end, kReach};
            for (const Line& other : lines) {
                // Asks a joint at the bare end which lines it would take, so that the end is not
                // drawn to a line that it may not meet.
                if (&other == &line || !Joint{end, &line, line.level}.Takes(other)) continue;
                const Foot foot = FindFoot(other.points, end);
                if (foot.distance < nearest.distance) nearest = foot;
            }
            add(nearest.place, &line, line.level);
        }
    }
    for (size_t first = 0; first < lines.size(); ++first) {
        // Each pair is looked at once. A line is not compared with itself, so where it crosses its
        // own course there is no junction.
        for (size_t second = first + 1; second < lines.size(); ++second) {
            if (lines[first].level != lines[second].level || !boxes[first].Intersects(boxes[second])) continue;
            const std::vector<vec2d>& a = lines[first].points;
            const std::vector<vec2d>& b = lines[second].points;
            for (size_t i = 0; i + 1 < a.size(); ++i) {
                for (size_t j = 0; j + 1 < b.size(); ++j) {
                    const vec2d along = a[i + 1] - a[i], across = b[j + 1] - b[j], between = b[j] - a[i];
                    const double area = along.Cross(across);
                    // Parallel stretches have no single crossing, and the area would be a divisor
                    // of nearly zero.
                    if (std::abs(area) < 1e-9) continue;
                    // Solves a[i] + along * s = b[j] + across * t. With along (10, 0), across (0,
                    // 10) and between (4, -5) the area is 100, s is 0.4 and t is 0.5: they meet 4
                    // metres along the first. Both parts must lie within 0 and 1.
                    const double s = between.Cross(across) / area, t = between.Cross(along) / area;
                    if (s >= 0 && s <= 1 && t >= 0 && t <= 1) add(a[i] + along * s, nullptr, lines[first].level);
                }
            }
        }
    }
    return joints;
}

// Puts the joints into a line, in place of its points near them. Answers which of its points are joints.
std::vector<bool> TakeJoints(Line& line, const std::vector<Joint>& joints) {
    // Runs parallel to the points, so each insertion below has to be made in both.
    std::vector<bool> isJoint(line.points.size());
    for (const Joint& joint : joints) {
        const bool atEnd = (line.points.front() - joint.place).GetLength() < kReach ||
                           (line.points.back() - joint.place).GetLength() < kReach;
        if (!joint.Takes(line)) continue;
        const Foot foot = FindFoot(line.points, joint.place);
        // Near an end of the line the joint may lie up to kReach away, since the end can be drawn
        // to it. Elsewhere it has to lie on the line, give or take a metre.
        if (foot.distance > (atEnd ? kReach : 1)) continue;
        size_t at = foot.index + 1;
        const auto isNear = [&](size_t i) {
            return !isJoint[i] &&
                   (line.points[i] - joint.place).GetLength() < (i == 0 || i + 1 == isJoint.size() ? kReach : kNear);
        };
        // Prefers to move a point that is there. On a line with points at 0, 100 and 200 metres, a
        // joint at 103 moves the second one, while a joint at 150 is put in between. Points that
        // are joints already are not moved again.
        if (isNear(foot.index)) {
            at = foot.index;
        } else if (!isNear(at)) {
            line.points.insert(line.points.begin() + static_cast<std::ptrdiff_t>(at), joint.place);
            isJoint.insert(isJoint.begin() + static_cast<std::ptrdiff_t>(at), false);
        }
        // Sets exactly the same place in every line that takes the joint, which is how GetJunction
        // recognises it.
        line.points[at] = joint.place;
        isJoint[at] = true;
    }
    return isJoint;
}

struct RoadPoint {
    vec2i place;
    bool isJoint = false;
};

// Relies on the order of EClass: there must be a speed for each class, at its number.
uint8_t GetUsualSpeed(SampleLink::EClass roadClass) {
    static constexpr uint8_t kSpeeds[] = {120, 80, 80, 60, 50, 40, 30, 15, 10, 15, 60};
    return kSpeeds[roadClass];
}

class TownBuilder {
public:
    // Keeps a reference, so the table must outlive the builder; the addresses of its streets are
    // keys as well.
    explicit TownBuilder(const TownTable& table) : m_table(table) {}

    SampleRegion Build() {
        m_region.mapId = 41207;
        m_region.country = 207;
        m_region.countryNames = {u"CHE", u"Schweiz", u"Suisse"};
        const vec2i corner = kOrigin - vec2i(30000, 27000);
        m_region.area = {corner, corner + vec2i(SampleRegion::kAreaStep, SampleRegion::kAreaStep)};

        m_region.districts = m_table.districts;
        for (size_t i = 0; i < m_region.districts.size(); ++i) {
            m_region.districts[i].centre = ToMap(m_table.districtCentres[i]);
        }
        // The order counts from here on: signs, turns and places look up the links, junctions and
        // house numbers that this makes.
        AddLinks();
        AddSigns();
        AddForbiddenTurns();
        FinishRoads(m_region);
        for (const TownArea& area : m_table.areas) AddArea(area);
        for (const TownPlace& place : m_table.places) AddPlace(place);
        return std::move(m_region);
    }

private:
    void AddLinks() {
        std::vector<Line> lines = MakeLines(m_table);
        EndAtRoundabouts(lines);
        const std::vector<Joint> joints = FindJoints(lines);
        for (Line& line : lines) {
            const std::vector<bool> isJoint = TakeJoints(line, joints);
            std::vector<RoadPoint> points;
            for (size_t i = 0; i < line.points.size(); ++i) {
                const vec2i place = ToMap(line.points[i]);
                // Points that round to the same map place become one, so no link gets a stretch
                // without length. The next line keeps the mark of a joint even if it was the
                // dropped point that had it.
                if (points.empty() || points.back().place != place) points.push_back({place});
                points.back().isJoint |= isJoint[i];
            }
            AddLine(line, points);
        }
    }

    void AddLine(const Line& line, const std::vector<RoadPoint>& points) {
        const int32_t street = GetStreet(*line.street);
        std::vector<int32_t> links;
        for (size_t i = 0; i + 1 < points.size();) {
            // The way comes from the line and not from the traits, since rings and separate
            // carriageways run forward whatever the table says.
            SampleLink link{.street = street, .roadClass = line.street->roadClass, .way = line.way};
            const TownStreet::Traits& traits = line.street->traits;
            link.tunnel = traits.tunnel;
            link.roundabout = traits.roundabout > 0;
            link.slipRoad = traits.slipRoad;
            link.toll = traits.toll;
            link.throughTraffic = traits.throughTraffic;
            link.conditions = traits.conditions;
            link.carriageway = traits.carriageways > 0;
            link.laneCount = traits.lanes;
            link.speedLimit = traits.speedLimit ? traits.speedLimit : GetUsualSpeed(link.roadClass);
            link.from = GetJunction(points[i], line);
            // Takes the first point even if it is a joint, then goes on to the next joint or the
            // end. Points A, b, J, c, D with a joint at J give the links A-b-J and J-c-D; i stays
            // at J, where the second one starts.
            do {
                link.points.push_back(points[i++].place);
            } while (i + 1 < points.size() && !points[i].isJoint);
            link.points.push_back(points[i].place);
            link.to = GetJunction(points[i], line);
            // The index that the link gets when it is added below. Both its junctions list it, so
            // a link that returns to its start is listed there twice.
            links.push_back(static_cast<int32_t>(m_region.links.size()));
            m_region.junctions[link.from].links.push_back(links.back());
            m_region.junctions[link.to].links.push_back(links.back());
            m_region.links.push_back(std::move(link));
        }
        m_linksOfLines[line.street].push_back(links);
        AddHouses(*line.street, links);
    }

    int32_t GetStreet(const TownStreet& street) {
        // Rows with the same name are one street, which has the number and the district of the
        // first of them.
        const auto [at, isNew] = m_streets.try_emplace(street.name, static_cast<int32_t>(m_region.streets.size()));
        if (isNew) m_region.streets.push_back({street.name, street.traits.number, street.district});
        return at->second;
    }

    int32_t GetJunction(const RoadPoint& point, const Line& line) {
        // Joints have no line in their key, so all lines at that place share the junction. Other
        // ends carry their line, so two that merely fall on the same map place stay apart.
        const std::pair key(std::pair(point.place.x, point.place.y), point.isJoint ? nullptr : &line);
        const auto [at, isNew] = m_junctions.try_emplace(key, static_cast<int32_t>(m_region.junctions.size()));
        if (isNew) m_region.junctions.push_back({point.place, {}});
        return at->second;
    }

    // One house on each side every so many metres, odd numbers to the left.
    void AddHouses(const TownStreet& street, std::vector<int32_t> links) {
        using Traits = TownStreet::Traits;
        const Traits& traits = street.traits;
        const bool none = traits.houses == Traits::None || traits.bridge || traits.tunnel || traits.slipRoad ||
                          traits.roundabout > 0 || street.name.IsEmpty() ||
                          street.roadClass > SampleLink::PedestrianArea ||
                          street.roadClass == SampleLink::UnpavedRoad || street.roadClass == SampleLink::Path;
        if (none) return;
        constexpr double kHouse = 22;
        if (traits.numbersFall) std::reverse(links.begin(), links.end());
        // A reference into the map: further lines of the same name go on counting where the last
        // one stopped.
        double& distance = m_numbered[street.name];
        for (const int32_t index : links) {
            SampleLink& link = m_region.links[index];
            const auto before = static_cast<int32_t>(distance / kHouse);
            distance += GetLengthInMetres(link.points);
            const auto behind = static_cast<int32_t>(distance / kHouse);
            if (behind == before) continue;
            // A first link of 50 metres has before 0 and behind 2: left 1 to 3, right 2 to 4. With
            // 30 metres more, the next goes from 2 to 3 and has just 5 and 6. A link that passes
            // no multiple of kHouse was skipped above.
            link.left = {2 * before + 1, 2 * behind - 1};
            link.right = {2 * before + 2, 2 * behind};
            if (traits.houses == Traits::Mixed) {
                link.left = {2 * before + 1, 2 * behind, true};
                link.right = {};
            }
            if (traits.houses == Traits::LeftSide) link.right = {};
            if (traits.numbersFall) {
                // Counting went against the direction of the links, so left and right change
                // places, and so do the ends of each range: 1 to 3 and 2 to 4 become left 4 to 2
                // and right 3 to 1.
                std::swap(link.left, link.right);
                std::swap(link.left.first, link.left.last);
                std::swap(link.right.first, link.right.last);
            }
        }
    }

    // For each link from which the slip road is reached.
    void AddSigns() {
        for (const TownStreet& street : m_table.streets) {
            if (street.traits.exitNumber.empty()) continue;
            // The first link of the street's first line, so an exit has to be drawn from the road
            // that it leaves.
            SampleLink& exit = m_region.links[m_linksOfLines[&street][0][0]];
            for (const int32_t index : m_region.junctions[exit.from].links) {
                // Leaves out links that are drawn away from the junction, among them the exit
                // itself.
                if (m_region.links[index].to != exit.from) continue;
                exit.signs.push_back({street.traits.exitNumber, street.traits.destination, u"223", index});
            }
        }
    }

    void AddForbiddenTurns() {
        for (const auto& [from, to, times] : m_table.forbiddenTurns) {
            const int32_t fromStreet = m_region.FindStreet(from), toStreet = m_region.FindStreet(to);
            for (const SampleJunction& junction : m_region.junctions) {
                // Every pair of links at a junction where both streets meet: two links of the one
                // and two of the other give four turns.
                for (const int32_t first : junction.links) {
                    for (const int32_t second : junction.links) {
                        if (m_region.links[first].street != fromStreet) continue;
                        if (m_region.links[second].street != toStreet) continue;
                        m_region.forbiddenTurns.push_back({first, second, times});
                    }
                }
            }
        }
    }

    void AddArea(const TownArea& area) {
        SampleArea added{area.type, area.name, {}};
        std::vector<vec2d> outline = area.outline;
        // Rivers are given by their middle, and some types are lines; these must not be smoothed
        // round from their end to their start.
        const bool closed = area.width == 0 && !added.IsLine();
        if (area.curved) outline = MakeSmooth(outline, closed);
        if (area.wild) outline = MakeWild(outline, closed);
        if (area.width > 0) {
            const std::vector<vec2d> middle = outline;
            // Adds the middle as a stream of its own. It is bent already and is passed on without
            // curved, wild or width, so it is neither bent again nor split into banks.
            AddArea({SampleArea::Stream, area.name, middle});
            outline = Shift(middle, area.width / 2);
            const std::vector<vec2d> otherBank = Shift(middle, -area.width / 2);
            // Down the right bank and back up the left one, which makes a ring. A river 40 metres
            // wide has its banks 20 metres from the middle.
            outline.insert(outline.end(), otherBank.rbegin(), otherBank.rend());
        }
        for (const vec2d& point : outline) added.outline.push_back(ToMap(point));
        // Works on a copy, so the island keeps its own outline and is added after both parts of
        // the lake.
        if (added.type == SampleArea::Island) CutOutOfLake(added.outline);
        m_region.areas.push_back(std::move(added));
    }

    // Water is drawn over land, and areas have no holes: the lake becomes two that meet north and south of the island.
    void CutOutOfLake(std::vector<vec2i> island) {
        // The lake is sought among the areas already added and has to be there, so its row must
        // stand above that of the island.
        SampleArea& lake = *std::ranges::find_if(m_region.areas, [&](const SampleArea& area) {
            return area.type == SampleArea::Water && z48PGeometry2D::IsPointInPolygon<int32_t>(area.outline, island[0]);
        });
        const auto isClockwise = [](const std::vector<vec2i>& ring) {
            return z48PGeometry2D::GetPolygonArea(ring) < 0;
        };
        // The island has to run against the lake, so that each part turns one way throughout when
        // pieces of both are joined.
        if (isClockwise(island) == isClockwise(lake.outline)) std::ranges::reverse(island);
        const auto [south, north] = std::ranges::minmax(island, {}, &vec2i::y);
        const auto findShore = [&](const vec2i& cape, int32_t side) {
            return std::ranges::min(lake.outline, {}, [&](const vec2i& point) {
                // Of the shore points beyond the cape, south for -1 and north for 1, takes the one
                // nearest in x. Points on the wrong side get the largest number and so lose.
                return (point.y - cape.y) * side > 0 ? std::abs(point.x - cape.x) : INT32_MAX;
            });
        };
        const auto walk = [](const std::vector<vec2i>& ring, const vec2i& from, const vec2i& to, SampleArea& part) {
            size_t at = std::ranges::find(ring, from) - ring.begin();
            // Goes round past the end of the ring if need be. Both places have to be points of the
            // ring, or the walk would find no start or no stop.
            for (; ring[at] != to; at = (at + 1) % ring.size()) part.outline.push_back(ring[at]);
            part.outline.push_back(to);
        };
        const vec2i southShore = findShore(south, -1), northShore = findShore(north, 1);
        SampleArea first{lake.type, lake.name}, second = first;
        // The first part follows the shore from south to north, crosses to the north cape and goes
        // down one side of the island; the second takes the rest of the shore and the other side.
        // They share the two cuts between capes and shore.
        walk(lake.outline, southShore, northShore, first);
        walk(island, north, south, first);
        walk(lake.outline, northShore, southShore, second);
        walk(island, south, north, second);
        // Must come before the new area is added, which can move the vector's contents and leave
        // the reference dangling.
        lake = std::move(first);
        m_region.areas.push_back(std::move(second));
    }

    void AddPlace(const TownPlace& place) {
        SamplePoint point{place.type, place.category, place.name, ToMap(place.position), place.district, place.street,
                          0,          place.phone,    place.web};
        // No link has the street -1, so a place without a street gets no house number.
        const int32_t street = place.street.empty() ? -1 : m_region.FindStreet(place.street);
        double nearest = 1e9;
        for (const SampleLink& link : m_region.links) {
            if (link.street != street || !link.HasHouses()) continue;
            for (const vec2i& on : link.points) {
                const double distance = vec2d(on - point.position).GetLength();
                if (distance >= nearest) continue;
                nearest = distance;
                // The number is the first of the link whose point lies nearest, from the left side
                // unless that is empty. Distances are in map units here, as they are just
                // compared.
                point.houseNumber = (link.left.IsEmpty() ? link.right : link.left).first;
            }
        }
        m_region.points.push_back(std::move(point));
    }

    const TownTable& m_table;
    SampleRegion m_region;
    std::map<SampleName, int32_t> m_streets;
    std::map<SampleName, double> m_numbered;  // how far the houses of a street go
    std::map<std::pair<std::pair<int32_t, int32_t>, const Line*>, int32_t> m_junctions;
    // For each row of the table one list of links per line drawn, two for separate carriageways.
    std::map<const TownStreet*, std::vector<std::vector<int32_t>>> m_linksOfLines;
};

}  // namespace

vec2i GetTownPlace(const vec2d& metres) {
    return ToMap(metres);
}

const SampleRegion& GetSampleRegion() {
    // Made at the first call and kept, so later calls get the same region without reading the
    // table again.
    static const SampleRegion region = [] {
        // The table is a temporary that lives to the end of this statement, which is long enough
        // for Build.
        SampleRegion made = TownBuilder(ReadTownTable(true)).Build();
        AddBuildings(made);
        LayGround(made);
        return made;
    }();
    return region;
}

SampleRegion MakeTownAlone(bool withMotorway) {
    TownTable table = ReadTownTable(false);
    // Slip roads go along with the motorway that they lead to. This has to be done before the
    // builder starts, as it keeps the addresses of the streets.
    std::erase_if(table.streets, [&](const TownStreet& street) {
        return !withMotorway && (street.roadClass == SampleLink::Motorway || street.traits.slipRoad);
    });
    return TownBuilder(table).Build();
}
