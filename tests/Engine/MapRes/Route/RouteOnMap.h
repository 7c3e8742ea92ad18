// A route through the sample town on the screen of a phone, and a guidance that says what a test wants it to.
#pragma once

#include "Engine/Api/MapLayers.h"
#include "Engine/ApiImpl/RunningEngine.h"
#include "Engine/Managers/Scene/SceneMgr.h"
#include "Engine/Managers/Scene/SceneRoutes.h"
#include "Engine/MapRes/Route/RouteDrawingData.h"
#include "SearchSys/src/Routing/PRRouting.h"
#include "tests/support/Engine/TestMap.h"
#include "tests/support/Engine/TestRouting.h"

// Answers the engine's questions from public fields that a test fills in, with match, drawing and
// spline empty at first. UpdateTurnArrow and OnSegmentsDropped work the other way: they only
// record their argument, so a test can see what the engine called.
class ScriptedGuidance final : public IRouteGuidance, public IRouteSimulation {
public:
    CRouteDrawingData* GetCurrentRouteDrawing() const override { return drawing; }
    bool IsFollowingRoute() const override { return true; }
    bool IsRouteReady() const override { return true; }
    bool HasUsableFix(bool) const override { return true; }
    std::optional<uint32_t> GetCurrentLinkIndex() const override {
        return match ? std::optional(match->link) : std::nullopt;
    }
    std::optional<TMatch> GetMatchedLinkVertex() const override { return match; }
    vec2i GetVehiclePosition() const override { return position; }
    int32_t GetAlarmLookAhead() const override { return lookAhead; }
    bool HasSpline() const override { return !spline.empty(); }
    // The state is the number of links in the spline, so replacing the points of one link leaves
    // it unchanged, while adding or removing a link changes it.
    uint32_t GetSplineState() const override { return static_cast<uint32_t>(spline.size()); }
    bool IsPathLinkInSplineChain(uint32_t link) const override { return spline.contains(link); }
    // Throws std::out_of_range for a link without a spline, so IsPathLinkInSplineChain has to be
    // asked first. The span points into the map's vector and ends with that entry.
    std::optional<std::span<const vec2i>> GetSplinePts(uint32_t link) override { return spline.at(link); }
    void UpdateTurnArrow(CRouteDrawingData&, ETurnArrow, int32_t segment) override { rebuiltArrow = segment; }
    void OnSegmentsDropped(TViewKey, std::optional<int32_t> count) override { droppedSegments = count; }

    const CRouteDrawingData* GetRouteDrawing() const override { return drawing; }
    bool IsSimulating() const override { return true; }
    const IWaypointsEng& GetWaypoints() const override { return drawing->GetRoutePathAdapter().GetWaypoints(); }

    CRouteDrawingData* drawing = nullptr;
    std::optional<TMatch> match;
    vec2i position;
    int32_t lookAhead = 0;
    std::map<uint32_t, std::vector<vec2i>> spline;
    // Stays -1 until an arrow is rebuilt; a later call overwrites the segment of an earlier one.
    int32_t rebuiltArrow = -1;
    std::optional<int32_t> droppedSegments;
};

// Usual order in a test: ShowRoute, then Guide if guidance matters, then LookAt or Redraw, and
// last the reading of pixels.
class RouteOnMap : public testing::Test {
protected:
    using TPlaces = std::vector<TestRouting::TPlace>;
    // Handed to AddRoute in this order. They differ from each other because GetColorAt and Count
    // tell the parts of the line apart by exact colour.
    static constexpr uint32_t kOutline = 0xFF400040, kAhead = 0xFFFF00FF, kPassed = 0xFF00FFFF;
    static constexpr int32_t kWholeTown = 82, kStreets = 88, kCorner = 92;  // zoom levels

    RouteOnMap() {
        // Labels and the small arrows would hide the line here and there.
        const z48Api::TRect screen = map.surface.Viewport();
        map.GetPreferences().SetNoLabelsRectangles({&screen, 1});
        constexpr int32_t kRouteDirections = 1, kNever = -1;
        map.GetPreferences().GetLayerManager().SetStillViewLevel(z48Api::ILayerManager::eSymbols, kRouteDirections,
                                                                 kNever);
    }
    // The scene manager holds a plain pointer to the guidance member. This body runs before the
    // members are destroyed, so the pointer is withdrawn while its target still exists.
    ~RouteOnMap() override { GetSceneRoutes().SetGuidance(nullptr); }

    static CSceneRoutes& GetSceneRoutes() { return z48GetSceneMgr()->GetRoutes(); }
    CRouteDrawingData& GetDrawing() const { return *routing.GetRoute().GetDrawing(); }
    std::span<const TLinkPathData> GetLinks() const { return GetDrawing().GetGeometry().GetPathLinks(); }

    // In place of the one before.
    void ShowRoute(const TPlaces& places = {TestRouting::kStation, TestRouting::kLindenstrasse}) {
        map.GetPreferences().GetRoutesObject()->Clear();
        routing.routes.Clear();
        ASSERT_EQ(routing.Calculate(places), z48Api::KNoError);
        AddTo(map);
    }
    // Takes the map as a parameter, so that a second TestMap can show the same calculated route.
    void AddTo(TestMap& view) const {
        ASSERT_EQ(view.GetPreferences().GetRoutes()->AddRoute(routing.GetRoute(), kOutline, kAhead, kPassed, {}),
                  z48Api::KNoError);
        view.Settle();
    }
    // Takes the drawing of the current route, so it has to follow ShowRoute and be repeated after
    // another ShowRoute.
    void Guide() {
        guidance.drawing = &GetDrawing();
        GetSceneRoutes().SetGuidance(&guidance);
    }
    void Redraw() {
        z48GetSceneMgr()->RequestUpdateOfAllViews(SU_ALL);
        map.Settle();
    }

    // In the order of travel.
    std::vector<vec2i> GetPoints(uint32_t from = 0, uint32_t to = UINT32_MAX) const {
        z48std::vector<vec2i> points;
        // The last link is included, and the default end is cut down to it. The route needs at
        // least one link.
        GetDrawing().GetGeometry().GetRoutePoints(points, from, std::min<uint32_t>(to, GetLinks().size() - 1));
        return {points.begin(), points.end()};
    }
    // Places hold longitude in x and latitude in y, in 1e-5 degrees, while coordinates take
    // latitude first: {1340000, 5250000} becomes 52.5, 13.4.
    static z48ApiImpl::CCoordinatesImpl ToDegrees(const vec2i& place) { return {place.y / 1e5, place.x / 1e5}; }
    void LookAt(const vec2i& place, int32_t level) { map.Show(place.y / 1e5, place.x / 1e5, level); }
    uint32_t GetColorAt(const vec2i& place) const {
        const vec2i pixel = map.GetPixel(ToDegrees(place));
        return map.surface.GetPixel(pixel.x, pixel.y);
    }
    static int64_t Count(const TestMap& view, uint32_t color) { return std::ranges::count(view.surface.Read(), color); }

    ScriptedGuidance guidance;
    TestMap map{400, 300};
    // Built from map.phone, so it must be declared after map; it is also destroyed before it.
    TestRouting routing{map.phone};
};
