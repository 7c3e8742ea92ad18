/*
 * Turns a short text of roads into a region with a route on it, and tells the engine's manoeuvres
 * as text for a test to compare. The constructor reads the roads, applies the change, finishes the
 * region and only then opens files and route on it. Drive has to come before Rebuild,
 * ShortenToLinkStart, Tell and Describe, which work on the route it calculates. Sketches and Tell
 * both give places in metres from one origin.
 */
#include "tests/support/map/SketchedRoute.h"

#include <gtest/gtest.h>

#include "Platform/Core/Numbers.h"
#include "SearchSys/src/Common/3DFile.h"
#include "tests/support/map/EditRoute.h"

namespace {

// In the middle of a tile, so that few roads are cut.
vec2i GetSketchOrigin() {
    // The 41 is multiplied before halving, which gives 20.5 tiles. In whole numbers 41 / 2 alone
    // would be 20, a tile's edge.
    return GetSampleRegion().area.GetMin() + vec2i(1, 1) * (SampleRegion::kTileSize * 41 / 2);
}

}  // namespace

vec2i SketchedRoute::GetPlace(const vec2d& metres) {
    const vec2d unit = SampleRegion::kMetresPerUnit;
    return GetSketchOrigin() + vec2i(z48Round<int32_t>(metres.x / unit.x), z48Round<int32_t>(metres.y / unit.y));
}

SketchedRoute::SketchedRoute(const std::string& sketch, const std::function<void(SampleRegion&)>& change) {
    const SampleRegion& town = GetSampleRegion();
    region = {.mapId = town.mapId,
              .country = town.country,
              .countryNames = town.countryNames,
              .supplier = 1,
              .area = town.area,
              .districts = town.districts};
    std::istringstream roads(sketch);
    // Blanks are skipped before each road, so a semicolon and blanks at the end of the sketch add
    // no empty road.
    for (std::string words; std::getline(roads >> std::ws, words, ';');) AddRoad(words);
    if (change) change(region);
    FinishRoads(region);
    route.emplace(files.emplace(region), &texts);
    if (m_isWalking) route->choices.SetTransportMode(z48Api::IRoutePreferences::Walking);
}

int32_t SketchedRoute::GetJunction(const vec2i& place) {
    // Roads are joined only where their end points are equal to the unit. New junctions go to the
    // end, so the indices already given out stay right.
    auto junction = std::ranges::find(region.junctions, place, &SampleJunction::position);
    if (junction == region.junctions.end()) junction = region.junctions.insert(junction, {place});
    return static_cast<int32_t>(junction - region.junctions.begin());
}

// A road is words in any order, such as "main name=Ring 0,0 100,0", though its points keep theirs
// and it needs two or more. Each road gets a street of its own. Words that fit nothing are
// ignored.
void SketchedRoute::AddRoad(const std::string& words) {
    static const std::map<std::string, SampleLink::EClass> kClasses = {
        {"motorway", SampleLink::Motorway}, {"main", SampleLink::MainRoad}, {"local", SampleLink::LocalRoad},
        {"track", SampleLink::UnpavedRoad}, {"path", SampleLink::Path},     {"ferry", SampleLink::Ferry}, {"mall", SampleLink::PedestrianArea}};
    static const std::map<std::string, uint8_t> kTraits = {
        {"controlled", 1 << 2}, {"private", 1 << 3}, {"connector", 1 << 4}, {"inner", 1 << 5}};
    SampleLink link{.street = static_cast<int32_t>(region.streets.size())};
    SampleStreet street{.district = 0};
    std::istringstream stream(words);
    for (std::string word; stream >> word;) {
        // Without an equals sign, find gives npos, and adding 1 makes that 0, so value is then the
        // whole word.
        const std::u16string value = ToText(Wide(word.substr(word.find('=') + 1)));
        if (vec2d place; std::sscanf(word.c_str(), "%lf,%lf", &place.x, &place.y) == 2)
            link.points.push_back(GetPlace(place));
        if (kClasses.contains(word)) link.roadClass = kClasses.at(word);
        if (kTraits.contains(word)) link.chainTraits |= kTraits.at(word);
        link.roundabout |= word == "ring";
        link.slipRoad |= word == "ramp";
        link.carriageway |= word == "divided";
        link.tunnel |= word == "tunnel";
        // Rings, ramps and divided roads are one-way by themselves, in the order of their points.
        if (word == "oneway" || word == "ring" || word == "ramp" || word == "divided") link.way = SampleLink::Forward;
        if (word.starts_with("name=")) street.name.german = value;
        if (word.starts_with("number=")) street.number = value;
        if (word.starts_with("exit=")) link.signs.push_back({value});
        if (word.starts_with("supplier="))
            region.supplier = static_cast<uint8_t>(std::stoi(word.substr(word.find('=') + 1)));
        // This, the supplier and walking hold for the whole sketch, whichever road they are
        // written in.
        region.drivesOnTheLeft |= word == "left-hand";
        m_isWalking |= word == "walking";
    }
    link.from = GetJunction(link.points.front());
    link.to = GetJunction(link.points.back());
    m_middles.push_back((link.points[0] + link.points[1]) / 2);
    region.links.push_back(link);
    region.streets.push_back(street);
}

bool SketchedRoute::Drive(const std::vector<vec2d>& waypoints) {
    std::vector<vec2i> places;
    for (const vec2d& metres : waypoints) places.push_back(GetPlace(metres));
    // Without waypoints, the way leads from the first road to the second, from the middle of the
    // first piece of each. The sketch then needs two roads.
    if (places.empty()) places = {m_middles.at(0), m_middles.at(1)};
    return route->Calculate(places) == TAlgErrors::None;
}

// Makes the manoeuvres anew from the same links, without another search. Segments and times are
// emptied first, so that nothing of the earlier build remains.
bool SketchedRoute::Rebuild() {
    TRoute& built = EditRoute(*route->engine);
    built.segments.clear();
    for (TLinkPathData& link : built.links) link.time = 0;
    return route->engine->BuildPathSegments(built.links, built.segments);
}

void SketchedRoute::ShortenToLinkStart() {
    CSSWaypoints& waypoints = EditWaypoints(*route->engine);
    // Puts the destination at the very start of its link. The segments show this only once
    // rebuilt.
    waypoints.GetWaypoint(waypoints.GetCount() - 1)->match.distanceToStart = 0;
    EXPECT_TRUE(Rebuild());
}

std::string SketchedRoute::Tell() const {
    const CPathSegmentArray& segments = (*this)->GetPathSegments();
    // To the nearest 5 metres, so 103 becomes 105 and 102 becomes 100.
    const auto round = [](double metres) { return std::to_string(z48Round<int32_t>(metres / 5) * 5); };
    std::string text;
    // The first and last segments are left out, so a route with no more than these gives an empty
    // text.
    for (size_t i = 1; i + 1 < segments.size(); ++i) {
        const TPathSegment& segment = segments[i];
        if (segment.kind == EManoeuvre::Start) continue;
        const vec2i way = (*this)->GetDBReader()->ToAbsolute(segment.position) - GetSketchOrigin();
        text += (text.empty() ? "" : "; ") + (segment.IsAtWaypoint() ? "Waypoint" : Narrow(segment.text));
        text +=
            " " + round(way.x * SampleRegion::kMetresPerUnit.x) + "," + round(way.y * SampleRegion::kMetresPerUnit.y);
    }
    return text;
}

std::string SketchedRoute::Describe(ERouteDescription kind, int32_t segment) const {
    // Filled beforehand, so that a refusal which leaves the text alone reads "noneold" and one
    // which empties it "none".
    z48PWString text = u"old";
    const bool isTold = (*this)->GetRouteDescription(text, kind, segment);
    return (isTold ? "" : "none") + Narrow(text);
}
