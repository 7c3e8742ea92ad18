#include "tests/support/map/TestRoute.h"

#include "Platform/Core/Numbers.h"

TestRoute::TestRoute(const SampleMap& ofFiles, IUIString* strings)
    : files(ofFiles), reader(ofFiles), engine(CRoutingEngine::Create()) {
    if (!engine->Init(&reader, strings, nullptr, reader.GetMapId())) std::abort();
    engine->SetRoutePreferences(&choices, nullptr);
    engine->SetReportMissingTiles(false);
    for (int32_t i = 0; i < std::ssize(files.linkPlaces); ++i) m_indices[GetLinkRef(i)] = i;
}

void TestRoute::SetWaypoints(const std::vector<vec2i>& places) {
    engine->ResetRouteAndWaypoints();
    for (const vec2i& place : places) {
        CBaseWaypoint waypoint;
        waypoint.position = place;
        waypoint.flags = CBaseWaypoint::NamedByMap;
        engine->AddWaypoint(waypoint);
    }
}

TAlgErrors TestRoute::Run(IProgress* progress, bool continuing) {
    if (!engine->StartRouteComputing(progress, continuing)) return TAlgErrors::NoRoute;
    while (!engine->WaitForEnd(1000)) continue;
    return engine->GetComputeResult();
}

vec2i TestRoute::GetPlaceOnLink(int32_t link, double share) const {
    const std::vector<vec2i>& points = files.region.links[link].points;
    const auto getLength = [&](size_t i) { return vec2d(points[i] - points[i - 1]).GetLength(); };
    double left = 0;
    for (size_t i = 1; i < points.size(); ++i) left += share * getLength(i);
    for (size_t i = 1; i < points.size(); left -= getLength(i++)) {
        if (left >= getLength(i)) continue;
        const vec2d way = vec2d(points[i] - points[i - 1]) * (left / getLength(i));
        return points[i - 1] + vec2i(z48Round<int32_t>(way.x), z48Round<int32_t>(way.y));
    }
    return points.back();
}

std::vector<int32_t> TestRoute::GetTravelledLinks() const {
    std::vector<int32_t> links;
    for (const TLinkPathData& link : engine->GetPathLinks()) links.push_back(GetLinkIndex(link.link));
    std::ranges::reverse(links);
    return links;
}
