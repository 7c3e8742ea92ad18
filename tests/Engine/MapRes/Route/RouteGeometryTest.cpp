/*
 * Compares what the engine derives from a shown route, its line, waypoints, distances ahead and
 * small picture, with values worked out from its points and links. ShowRoute has to come first,
 * and whatever depends on a vehicle needs Guide, a match and a position before UpdatePieces is
 * called. Links are stored from the destination back to the start, points from the start on, so
 * the vehicle's next link has the smaller index. Measure gives lengths that do not come from the
 * engine.
 */
#include "Engine/JSR293/Navigation/RoutePictureService.h"
#include "Engine/MapRes/Route/RoutePicture.h"
#include "Engine/QTMap/QTMapMgr.h"
#include "Platform/Image/Offscreen.h"
#include "tests/Engine/MapRes/Route/RouteOnMap.h"
#include "tests/support/map/EditRoute.h"

namespace {

class RouteGeometryTest : public RouteOnMap {
protected:
    // Turns hundred-thousandths of a degree into metres. 100 units are 111 metres to the north but
    // 76 to the east, as meridians draw together; the second factor holds just around the latitude
    // of the sample town. Fewer than two points measure 0.
    static double Measure(std::span<const vec2i> points) {
        double metres = 0;
        for (size_t i = 1; i < points.size(); ++i) {
            const vec2d way(points[i] - points[i - 1]);
            metres += vec2d(way.x * 0.76035, way.y * 1.11195).GetLength();
        }
        return metres;
    }
};

TEST_F(RouteGeometryTest, ARouteRunsWithoutAGapFromFootToFoot) {
    constexpr TestRouting::TPlace kStation = TestRouting::kStation, kFarEnd = TestRouting::kLindenstrasse;
    constexpr TestRouting::TPlace kGate{330, 0}, kNearGate{390, 0};  // on one link
    const TPlaces cases[] = {{kStation, kFarEnd}, {kFarEnd, kStation},        {kGate, kNearGate},
                             {kNearGate, kGate},  {kStation, kGate, kFarEnd}, {kGate, kNearGate, kStation}};
    for (const TPlaces& places : cases) {
        SCOPED_TRACE(&places - cases);
        ShowRoute(places);
        const CRouteWaypoints& markers = GetDrawing().GetWaypoints();
        const std::vector<vec2i> points = GetPoints();
        ASSERT_EQ(markers.GetNumWaypoints(), places.size());
        ASSERT_GE(points.size(), 2u);
        EXPECT_EQ(points.front(), *markers.GetWaypointFootPtr(0));
        EXPECT_EQ(points.back(), *markers.GetWaypointFootPtr(markers.GetNumWaypoints() - 1));
        // With three places this is the stop on the way, which has to be a point of the line; with
        // two it is the end once more.
        EXPECT_NE(std::ranges::find(points, *markers.GetWaypointFootPtr(1)), points.end());
        // A route of 1000 metres may differ by 3 + 20.
        EXPECT_NEAR(Measure(points), routing.GetRoute().GetLength(), 3 + routing.GetRoute().GetLength() * 0.02);
        EXPECT_EQ(GetDrawing().GetGeometry().GetLength(), routing.GetRoute().GetLength());
        for (const vec2i& point : points) EXPECT_TRUE(GetDrawing().GetGeometry().GetBox().Contains(point, 1));

        // A simulation drives over the same points, link by link.
        std::vector<vec2i> driven = {points.front()};
        // Starts one past the last link, since driving begins at the end of the list. Nothing in
        // the loop changes the index, so the call has to move it on.
        auto index = static_cast<uint32_t>(GetLinks().size());
        while (const CRouteLink* link = GetDrawing().GetForwardSimulationLink(index)) {
            EXPECT_EQ(link->GetPoints().front(), driven.back());
            driven.insert(driven.end(), link->GetPoints().begin(), link->GetPoints().end());
        }
        // Neighbouring links share a point, which is therefore in the list twice.
        driven.erase(std::unique(driven.begin(), driven.end()), driven.end());
        EXPECT_EQ(driven, points);

        const recti box = GetDrawing().GetGeometry().GetBox();
        GetDrawing().Create(nullptr);
        EXPECT_EQ(GetDrawing().GetGeometry().GetBox(), box) << "also when it is taken up again";
    }
}

TEST_F(RouteGeometryTest, MarkersFollowTheWaypoints) {
    using TWpDraw = CRouteDrawingData::TWpDraw;
    ShowRoute({TestRouting::kStation, TestRouting::kLindenstrasse, TestRouting::kOberlorn});
    const CRouteWaypoints& markers = GetDrawing().GetWaypoints();
    // The index counts from 0, the number in front of the name from 1.
    EXPECT_EQ(std::string(z48PAString(*markers.GetWaypointName(2)).c_str()).substr(0, 3), "3. ");
    EXPECT_TRUE(markers.IsWaypointValid(2));
    EXPECT_FALSE(markers.GetWaypointPos(3));
    EXPECT_TRUE(map.phone.log.Has("Waypoint index 3 is too big!"));

    LookAt(*markers.GetWaypointPos(1), kStreets);
    EXPECT_TRUE(markers.IsWaypointVisible(1));
    EXPECT_FALSE(markers.IsWaypointVisible(2));
    ASSERT_TRUE(GetDrawing().UpdateWaypoints(TWpDraw::IfChanged));
    EXPECT_TRUE(markers.IsWaypointVisible(1)) << "the markers have stayed";

    TWayPoint& waypoint = *EditWaypoints(GetDrawing().GetRoutePathAdapter().GetRoutingEngine()).GetWaypoint(1);
    // Taken as a copy, to be compared after the update has changed what the pointer leads to.
    const vec2i foot = *markers.GetWaypointFootPtr(1);
    waypoint.match.matchedPosition.x += 10;
    ASSERT_TRUE(GetDrawing().UpdateWaypoints(TWpDraw::IfChanged));
    EXPECT_EQ(*markers.GetWaypointFootPtr(1), foot + vec2i(10, 0));
    waypoint.SetText(CBaseWaypoint::City, u"Elsewhere");
    ASSERT_TRUE(GetDrawing().UpdateWaypoints(TWpDraw::IfChanged));
    CBaseWaypoint fields;
    ASSERT_TRUE(markers.GetWaypointFields(1, fields));
    EXPECT_TRUE(fields.GetText(CBaseWaypoint::City) == u"Elsewhere");
    ASSERT_TRUE(GetDrawing().UpdateWaypoints(TWpDraw::Emptied));
    EXPECT_EQ(markers.GetNumWaypoints(), 0u);
}

TEST_F(RouteGeometryTest, DistancesAheadAreMeasuredFromTheVehicle) {
    ShowRoute();
    Guide();
    CRoutePieces& pieces = GetDrawing().GetPieces();
    z48std::vector<vec2i> corridor;
    EXPECT_TRUE(pieces.GetCorridor(corridor).IsEmpty());

    const std::vector<vec2i> points = GetPoints();
    guidance.lookAhead = 600;
    // The vehicle goes on by three links and then jumps back by four, so the pieces have to follow
    // in both directions.
    for (const auto link : {GetLinks().size() - 3, GetLinks().size() - 6, GetLinks().size() - 2}) {
        guidance.match = {static_cast<uint32_t>(link), 0};
        const auto start = std::ranges::find(points, GetLinks()[link].firstPoint);
        ASSERT_NE(start, points.end());
        guidance.position = (start[0] + start[1]) / 2;
        GetDrawing().UpdatePieces();
        const recti box = pieces.GetCorridor(corridor);
        for (auto point = start + 1; point != points.end(); ++point) {
            // The vehicle is halfway along the first segment, so half of it is taken off: with a
            // segment of 40 metres, a point 100 metres from its beginning is 80 ahead.
            const double metres = Measure({start, point + 1}) - Measure({start, start + 2}) / 2;
            const std::optional<TPlaceAhead> found = pieces.Find(*point, 2);
            // Stays a little below the look-ahead of 600, where rounding would decide.
            if (metres > 590) continue;
            ASSERT_TRUE(found) << metres;
            EXPECT_NEAR(found->distance, metres, 4 + metres * 0.02);
            EXPECT_TRUE(box.Contains(recti(*point, 90, 90)));
        }
        EXPECT_FALSE(pieces.Find(start[0], 2)) << "it has been passed";
        EXPECT_EQ(pieces.Find(start[1], 2)->approach, start[1] - start[0]);
        EXPECT_FALSE(pieces.Find(points.back(), 100)) << "farther than any alarm looks";
        EXPECT_FALSE(pieces.Find(start[1] + vec2i(0, 2000), 100));
    }
}

TEST_F(RouteGeometryTest, ASlowRoadIsAsFarAsItsBeginning) {
    ShowRoute();
    Guide();
    const std::span<const TLinkPathData> links = GetLinks();
    const size_t vehicle = links.size() - 2;
    guidance.lookAhead = 2000;
    guidance.match = {static_cast<uint32_t>(vehicle), 0};
    guidance.position = links[vehicle].firstPoint;
    GetDrawing().UpdatePieces();
    const auto find = [&](std::initializer_list<size_t> indices) {
        std::vector<TTmcLink> roads;
        for (const size_t index : indices) roads.push_back({.link = links[index].link});
        return GetDrawing().GetPieces().FindSlowRoad(roads);
    };
    // The farther road is named first, but the nearer one counts. It begins where the vehicle's
    // link ends, and the vehicle is at the start of that link, so the distance is the length of
    // the link.
    const auto ahead = find({vehicle - 3, vehicle - 1});
    ASSERT_TRUE(ahead);
    EXPECT_NEAR(*ahead, links[vehicle].linkLength, 2);
    EXPECT_FALSE(find({vehicle - 1, vehicle}));
    // One link lies before the vehicle and the other behind it.
    EXPECT_FALSE(find({vehicle - 1, vehicle + 1})) << "the vehicle is at a junction in the midst of it";
    EXPECT_FALSE(find({}));
}

TEST_F(RouteGeometryTest, TheViewKnowsWhatLiesOnItsRoute) {
    ShowRoute();
    const TLinkPathData& link = GetLinks()[GetLinks().size() / 2];
    const vec2i place = link.firstPoint;
    LookAt(place, kStreets);
    ASSERT_TRUE(GetDrawing().FindNearest(place, 0));
    // The place belongs to two links, which may lie on either side of a turn, hence the tolerance
    // of one segment.
    EXPECT_NEAR(GetDrawing().FindNearest(place, 0)->segment, link.nextTurn, 1);
    EXPECT_FALSE(GetDrawing().IsNearRoute(place + vec2i(600, 600), 100));

    EXPECT_TRUE(GetSceneRoutes().IsNearCurrentRoute(place + vec2i(600, 600))) << "without guidance everything is";
    Guide();
    EXPECT_FALSE(GetSceneRoutes().IsNearCurrentRoute(place + vec2i(600, 600)));
    EXPECT_TRUE(GetSceneRoutes().IsNearCurrentRoute(place + vec2i(50, 50)));

    const std::vector<vec2i> points = GetPoints();
    const auto isOnRoute = [&](const vec2i& point) { return std::ranges::find(points, point) != points.end(); };
    int32_t onRoute = 0;
    for (const CQTreeNode* node : z48GetCurrentMap()->GetVisibleNodes()) {
        if (!node->GetRoaTileData()) continue;
        for (size_t roadClass = 0; roadClass < CRoaTileData::TClasses().size(); ++roadClass) {
            for (const CLink& road : node->GetRoaTileData()->GetLinks(roadClass)) {
                if (!GetDrawing().IsRoadLinkOnRoute(node->id, road)) continue;
                ++onRoute;
                // A road counts as on the route just when its points are also points of the route,
                // not merely near it.
                EXPECT_TRUE(std::ranges::all_of(road.GetPoints(), isOnRoute));
            }
        }
    }
    // Without this the test would also pass if no road had been recognized.
    EXPECT_GT(onRoute, 1);
}

TEST_F(RouteGeometryTest, ThePictureShowsRouteTrackAndMarkers) {
    ShowRoute();
    CRoutePictureService service(*z48GetSceneMgr());
    CRoutePicture& picture = *GetDrawing().GetPicture();
    z48POffscreen bitmap(200, 160, z48POffscreen::clrDepth64k, z48POffscreen::typeMemory, z48POffscreen::clrTypeBGR, 1);
    const auto getPixel = [&](const vec2i& pixel) {
        return reinterpret_cast<const uint16_t*>(bitmap.GetRow(pixel.y))[pixel.x];
    };
    // Has no effect yet, as the style reaches a picture by way of the route that is guided.
    service.GetStyle().SetLineWidth(9);
    EXPECT_EQ(picture.style.lineWidth, 2) << "guidance has no route";
    Guide();
    service.GetStyle().SetRouteColours(0xFFFFFFFF, 0xFF000000);
    service.GetStyle().SetLineWidth(4);

    const std::vector<vec2i> points = GetPoints();
    const size_t driven = points.size() / 3;
    for (const vec2i& point : std::span(points).first(driven + 1)) picture.AddTrackPoint(point.y / 1e5, point.x / 1e5);
    // Neither place may enter the track: the red mark is expected at points[driven] below, the
    // last one added before them.
    picture.AddTrackPoint(0, 0);
    picture.AddTrackPoint(INT32_MAX, INT32_MAX);
    picture.Draw(bitmap);
    constexpr uint16_t kRed = 0xF800, kGreen = 0x07E0, kBlue = 0x001F, kWhite = 0xFFFF, kBackground = 0x0418;
    EXPECT_EQ(getPixel(picture.ToPixel(points.front())), kBlue);
    EXPECT_EQ(getPixel(picture.ToPixel(points[driven / 2])), kBlue);
    EXPECT_EQ(getPixel(picture.ToPixel(points[driven])), kRed);
    // Link 2 is close to the destination, beyond the third that was driven, so it still has the
    // colour of the route.
    EXPECT_EQ(getPixel(picture.ToPixel(GetLinks()[2].firstPoint)), kWhite);
    EXPECT_EQ(getPixel(picture.ToPixel(*GetDrawing().GetWaypoints().GetWaypointPos(1))), kGreen);
    EXPECT_EQ(getPixel({100, 0}), kWhite);
    EXPECT_EQ(getPixel({5, 154}), kBackground);
    // The bitmap is 200 wide, which leaves a margin of 10.
    EXPECT_EQ(picture.ToPixel(*GetDrawing().GetWaypoints().GetWaypointPos(1)).x, 190) << "it fills the width";

    // Fills the memory with a pattern, so that a pixel nobody has drawn reads 0x1111. With the
    // background set this way, the corner has to keep it.
    std::memset(bitmap.GetBits(), 0x11, bitmap.GetInfo().GetSize());
    service.GetStyle().SetBackground(true, 0);
    picture.Draw(bitmap);
    EXPECT_EQ(getPixel({5, 154}), 0x1111);
    // Two margins of 10 use up the whole width of 20, so Draw has to leave the bitmap as it is.
    ASSERT_TRUE(bitmap.Resize(20, 100));
    std::memset(bitmap.GetBits(), 0x11, bitmap.GetInfo().GetSize());
    picture.Draw(bitmap);
    EXPECT_EQ(getPixel({10, 0}), 0x1111) << "no room within the margins";
}

}  // namespace
