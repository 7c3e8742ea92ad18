/*
 * Simulates a drive for guidance tests: it turns a planned line into one GPS fix per second, hands
 * each to the navigation core and records in words what the core had played. Plan gives the line,
 * Follow samples it at the driving speed, Fix builds or repeats a fix, and Process passes it on
 * and collects the new prompts. The core calls back through ComputeRoute, where a recalculation
 * either runs at once or waits for a deadline that Process checks. Time moves only in Fix, so a
 * waiting recalculation needs further fixes before it happens.
 */
#include "tests/SearchSys/src/Navigation/GuidedDrive.h"

#include <gtest/gtest.h>

#include <map>
#include <numbers>

#include "SearchSys/src/Common/3DFile.h"

namespace {

// What the recordings of a voice say.
std::string ToWords(std::span<const uint16_t> sounds) {
    // Built once, on the first call. The words need not be unique: 24 and 26 both read "now", so a
    // test that must tell such recordings apart has to look at the ids in prompt.played.
    static const std::map<uint16_t, std::string> kWords = {{1, "no route"},
                                                           {3, "route found"},
                                                           {4, "destination ahead"},
                                                           {5, "waypoint reached"},
                                                           {6, "you have arrived"},
                                                           {7, "please wait"},
                                                           {8, "residents only"},
                                                           {10, "road block avoided"},
                                                           {11, "new route"},
                                                           {12, "marked road"},
                                                           {14, "slow traffic"},
                                                           {19, "traffic"},
                                                           {21, "there"},
                                                           {22, "then"},
                                                           {23, "then at once"},
                                                           {24, "now"},
                                                           {26, "now"},
                                                           {27, "follow the road"},
                                                           {28, "a long way"},
                                                           {29, "2nd street"},
                                                           {30, "3rd street"},
                                                           {33, "onto the motorway"},
                                                           {34, "and"},
                                                           {37, "exit"},
                                                           {52, "leftmost lane"},
                                                           {53, "2nd lane from left"},
                                                           {56, "rightmost lane"},
                                                           {57, "2nd lane from right"},
                                                           {60, "turn around"},
                                                           {61, "U-turn"},
                                                           {62, "roundabout"},
                                                           {63, "leave it"},
                                                           {64, "other motorway"},
                                                           {66, "1 km"},
                                                           {68, "2"},
                                                           {69, "3"},
                                                           {70, "4"},
                                                           {71, "5"},
                                                           {73, "100"},
                                                           {74, "150"},
                                                           {75, "200"},
                                                           {76, "250"},
                                                           {77, "300"},
                                                           {78, "400"},
                                                           {79, "500"},
                                                           {80, "600"},
                                                           {81, "700"},
                                                           {82, "800"},
                                                           {83, "900"},
                                                           {85, "straight on"},
                                                           {86, "keep right"},
                                                           {87, "keep left"},
                                                           {88, "sharp right"},
                                                           {89, "sharp left"},
                                                           {90, "bear right"},
                                                           {91, "bear left"},
                                                           {92, "right"},
                                                           {93, "left"},
                                                           {94, "keep right after"},
                                                           {95, "keep left after"},
                                                           {96, "right then left"},
                                                           {97, "left then right"},
                                                           {98, "ferry"},
                                                           {100, "m"},
                                                           {102, "km"},
                                                           {110, "attention"}};
    std::string text;
    for (const uint16_t sound : sounds) {
        if (!text.empty()) text += ' ';
        const auto words = kWords.find(sound);
        // The table goes first, then the numbered exits: 38 gives "exit 1" and 44 gives "exit 7".
        // Any other id shows up as its number, such as "#200", so an unlisted recording stays
        // visible in the text instead of vanishing.
        if (words != kWords.end())
            text += words->second;
        else if (sound >= 38 && sound <= 44)
            text += "exit " + std::to_string(sound - 37);
        else
            text += "#" + std::to_string(sound);
    }
    return text;
}

// Each axis has its own scale, so the two parts are turned into metres before the length is taken;
// the length in map units would depend on the direction.
double GetMetres(const vec2d& way) {
    return vec2d(way.x * SampleRegion::kMetresPerUnit.x, way.y * SampleRegion::kMetresPerUnit.y).GetLength();
}

std::vector<vec2i> GetTownPlaces(const std::vector<vec2d>& metres) {
    std::vector<vec2i> places;
    for (const vec2d& place : metres) places.push_back(GetTownPlace(place));
    return places;
}

}  // namespace

GuidedDrive::GuidedDrive(const std::vector<vec2d>& waypoints)
    : GuidedDrive(OpenedMap::GetSampleMap(), GetTownPlaces(waypoints)) {}

// The core gets addresses of this object's own members and of the object itself, so the object
// must stay in place while the core lives. The declaration order matters as well: strings comes
// before route, which takes its address, and core comes after both and after prompt, so it is
// destroyed before them.
GuidedDrive::GuidedDrive(const SampleMap& files, const std::vector<vec2i>& waypoints) : route(files, &strings) {
    route.SetWaypoints(waypoints);
    core = IGpsAndNav::Create();
    const IGpsAndNav::TPartners partners{.reader = &route.reader,
                                         .strings = &strings,
                                         .guidance = this,
                                         .engine = route.engine.get(),
                                         .prompt = &prompt};
    if (!core->Init(partners)) std::abort();
    core->SetFollowingRoute(true);
}

// Only a recalculation can be queued; a first calculation runs before this returns, whatever
// queueSeconds says. The result is true even if the route is still to come.
bool GuidedDrive::ComputeRoute(TRouteCalcMode, bool recalculates) {
    recalculations += recalculates;
    if (recalculates && queueSeconds > 0) {
        // The earlier deadline wins, so repeated requests cannot push a waiting calculation back.
        // With queueSeconds at 5, a request at second 10 is due at 15, and another at 12 leaves it
        // at 15 rather than 17. With nothing waiting, the old value is INT64_MAX and the new time
        // is taken.
        m_calculationTime = std::min(m_calculationTime, clock.GetSteady() + queueSeconds * z48PTime::kPerSecond);
    } else {
        Calculate();
    }
    return true;
}

void GuidedDrive::Calculate() {
    // Nothing is waiting from here on; without this, Process would calculate again at each later
    // fix.
    m_calculationTime = INT64_MAX;
    route.Run(nullptr, true);
    // The calculation has run as usual by now, so its path is dropped before the failure is
    // reported. The steps below follow in both cases.
    if (isCutOff) {
        route.engine->ClearPath(true, false);
        route.engine->ReportNoRoute();
    }
    route.engine->ComputeTraffic();
    route.engine->SetRouteComplete(true);
}

std::vector<vec2d> GuidedDrive::Plan(const std::vector<vec2d>& places) {
    return PlanOnMap(GetTownPlaces(places));
}

std::vector<vec2d> GuidedDrive::PlanOnMap(const std::vector<vec2i>& places) {
    // A separate engine does the planning, so the path in route.engine is not overwritten. It
    // shares the reader and the route choices with the drive.
    const std::unique_ptr<CRoutingEngine> engine = CRoutingEngine::Create();
    engine->Init(&route.reader, &strings, nullptr, route.reader.GetMapId());
    engine->SetRoutePreferences(&route.choices, nullptr);
    core->AttachRoutingEngine(*engine);
    for (const vec2i& place : places) {
        CBaseWaypoint waypoint;
        waypoint.position = place;
        engine->AddWaypoint(waypoint);
    }
    // An empty line is the answer when the calculation cannot start, and Follow then makes no fix
    // at all. Otherwise the links are read only after the engine has reported its end.
    if (!engine->StartRouteComputing(nullptr, false)) return {};
    while (!engine->WaitForEnd(1000)) continue;

    std::vector<vec2d> line;
    C3DFile& map = *engine->GetDBReader();
    const CPathLinkArray& links = engine->GetPathLinks();
    // Walked from the last index down to 0, so the line begins with the link stored last.
    for (auto i = std::ssize(links) - 1; i >= 0; --i) {
        z48std::vector<vec2i> points;
        map.GetLinkDrawPoints(links[i].link, points);
        const TLinkWaypoints cuts = engine->GetLinkWaypoints(static_cast<int32_t>(i));
        if (!cuts.IsApplicable()) continue;
        // The end is cut before the start, because erasing points at the front would shift the
        // index that the end cut uses. With points P0 to P4, an end in segment 2 leaves P0, P1, P2
        // and the end point E; a start S in segment 1 then drops P0 and replaces P1, which gives
        // S, P2, E. Both cuts in segment 2 give S, E.
        if (cuts.end.IsSet()) {
            points.resize(cuts.end.segment + 1);
            points.push_back(cuts.end.point);
        }
        if (cuts.start.IsSet()) {
            points.erase(points.begin(), points.begin() + cuts.start.segment);
            points.front() = cuts.start.point;
        }
        // Turned round only now, since the segment numbers of the cuts count in the order in which
        // the points were read.
        if (links[i].IsAgainstLink()) std::ranges::reverse(points);
        for (const vec2i& point : points) {
            const vec2d place(map.ToAbsolute(point));
            // The point where two links meet would otherwise stand in the line twice.
            if (line.empty() || line.back() != place) line.push_back(place);
        }
    }
    return line;
}

// The speed must be above zero, or the inner loop would not get ahead. A line of fewer than two
// points gives no fix, and the very last point gets none either, as the loop stops short of it.
void GuidedDrive::Follow(const std::vector<vec2d>& line, double kmh, const std::function<void()>& check) {
    double ahead = 0;
    for (size_t i = 1; i < line.size(); ++i) {
        const vec2d way = line[i] - line[i - 1];
        const double length = GetMetres(way);
        // East comes first in atan2, which gives a compass course, clockwise from north: due east
        // is 90. Due west comes out as -90 and is passed on as 270.
        const double course =
            std::atan2(way.x * SampleRegion::kMetresPerUnit.x, way.y * SampleRegion::kMetresPerUnit.y) * 180 /
            std::numbers::pi;
        for (; ahead < length; ahead += kmh / 3.6) {
            Fix(line[i - 1] + way * (ahead / length), kmh, course < 0 ? course + 360 : course);
            if (check) check();
        }
        // What reaches beyond this stretch carries over, so the fixes stay evenly spaced along the
        // line. At 36 km/h, 10 m a second, a stretch of 25 m gets fixes at 0, 10 and 20 m, and the
        // next one starts at 5 m. A stretch shorter than the remainder gets none.
        ahead -= length;
    }
}

bool GuidedDrive::Fix(const vec2d& place, double kmh, double course) {
    clock.AdvanceMs(1000);
    Z48::TAdvancedLocation fix;
    // With fixSeconds at 3, calls 1, 4 and 7 make a new fix. The calls between pass on the
    // previous one with its old times and ignore the arguments, though the clock has moved. The
    // value must not be 0.
    if (m_seconds++ % fixSeconds != 0) return Process(m_fix);
    fix.fixTime = fix.satelliteTime = z48PTime::GetCurrentTime();
    // Without a signal only the times are filled in, and this fix too is kept for repeating.
    if (hasSignal) {
        // Map units are hundred-thousandths of a degree: 1234567 becomes 12.34567.
        fix.longitude = place.x / 1e5;
        fix.latitude = place.y / 1e5;
        fix.satellitesUsed = 8;
        fix.speed = static_cast<float>(kmh / 3.6);
        fix.course = static_cast<float>(course);
        fix.hasSpeed = fix.hasCourse = fix.isValid = true;
        fix.dimension = Z48::TAdvancedLocation::EDimension::Three;
        fix.horizontalAccuracy = 5;
        if (compass) fix.compass[0] = *compass;
    }
    return Process(m_fix = fix);
}

bool GuidedDrive::Process(Z48::TAdvancedLocation fix) {
    // Counted before the calculation and onFix, so prompts played by either are collected too.
    // Those played outside this method stay in prompt.played and do not reach said.
    const size_t before = prompt.played.size();
    bool changed = false;
    // A due route is ready before the core sees the fix of the same second.
    if (clock.GetSteady() >= m_calculationTime) Calculate();
    if (onFix) onFix();
    core->OnGpsPosition(fix, changed);
    for (size_t i = before; i < prompt.played.size(); ++i) {
        // Distance and manoeuvre are read after the core has handled the fix, so all prompts of
        // one call carry the same values.
        said.push_back({ToWords(prompt.played[i]), GetInfo().next.distance, GetInfo().next.kind});
    }
    return changed;
}

// The number in brackets is the numeric value of the manoeuvre, as in "200 (4): right".
std::string GuidedDrive::Tell() const {
    std::string text;
    for (const TSaid& one : said) {
        text += std::to_string(one.metres) + " (" + std::to_string(static_cast<int32_t>(one.next)) + "): " + one.words +
                "\n";
    }
    return text;
}
