/*
 * Checks the arrows that mark a manoeuvre on a calculated route, and the cutting of a line at a
 * percentage of its length. The route tests ask a manager to update one segment's arrow, then
 * compare the returned view with the arrow left in the route's drawing. The cutting test needs
 * neither map nor route and works on a bare polyline.
 */
#include "Engine/MapRes/Route/TurnArrowMgr.h"

#include "Engine/Camera/MapController.h"
#include "Engine/MapRes/Route/ArrowCut.h"
#include "Platform/Geometry/LocalProjection.h"
#include "tests/Engine/MapRes/Route/RouteOnMap.h"

class TurnArrowMgrTest : public RouteOnMap {
protected:
    // The manager lives only for this call. The arrow outlasts it in the drawing, where the tests
    // pick it up with GetTurnArrow.
    std::optional<CTurnArrowMgr::TView> Update(int32_t segment, ETurnArrow which) {
        return CTurnArrowMgr(GetSceneRoutes(), GetDrawing()).UpdateTurnArrow(segment, which);
    }
    const CPathSegmentArray& GetSegments() const { return GetDrawing().GetRoutePathAdapter().GetPathSegments(); }
};

TEST_F(TurnArrowMgrTest, AnArrowLiesOnItsRouteThroughTheManoeuvre) {
    ShowRoute({TestRouting::kStation, TestRouting::kOberlorn});
    ASSERT_TRUE(GetDrawing().ZoomToRoute(EMoveMode::Jump));
    map.Settle();
    int32_t arrows = 0;
    for (int32_t i = 0; i < std::ssize(GetSegments()); ++i) {
        const std::optional<CTurnArrowMgr::TView> view = Update(i, ETurnArrow::Next);
        ASSERT_TRUE(view) << "segment " << i;
        EXPECT_EQ(view->isWaypoint, GetSegments()[i].IsAtWaypoint());
        const CRouteTurnArrow& arrow = *GetDrawing().GetTurnArrow(ETurnArrow::Next);
        // The first segment and waypoints need not have arrow points, so only the other segments
        // are measured.
        if (view->isWaypoint || i == 0) continue;
        ASSERT_TRUE(arrow.HasPoints()) << "segment " << i;
        ++arrows;
        // Arrow points are kept in finer units than the manoeuvre point, which is scaled up here;
        // the checks against the route divide by the same factor.
        const vec2i turn = arrow.GetManoeuvrePoint() * kFineUnits;
        EXPECT_TRUE(std::ranges::count(arrow.GetPoints(), turn)) << "segment " << i;
        int32_t length = 0;
        for (size_t k = 0; k < arrow.GetPoints().size(); ++k) {
            const vec2i& point = arrow.GetPoints()[k];
            EXPECT_TRUE(GetDrawing().IsNearRoute(point / kFineUnits, 3)) << "segment " << i;
            if (k > 0) length += GetApproxDistanceM(arrow.GetPoints()[k - 1] / kFineUnits, point / kFineUnits);
        }
        EXPECT_GT(length, 15) << "segment " << i;
        EXPECT_LT(length, 300) << "segment " << i;
        // The heading is that of the driver who comes to the turn.
        const vec2d way(turn - arrow.GetPoints().front());
        // The heading is an angle from the y axis towards the x axis, hence sine for x and cosine
        // for y. A positive product means that it is less than 90 degrees off the line from the
        // arrow's start to the turn.
        EXPECT_GT(way.Dot({std::sin(*view->heading), std::cos(*view->heading)}), 0) << "segment " << i;
    }
    // Without this the test would pass even if the loop had skipped nearly every segment.
    EXPECT_GT(arrows, 3);
}

TEST_F(TurnArrowMgrTest, ADescriptionTellsTheHeadingAtAWaypoint) {
    ShowRoute({TestRouting::kStation, TestRouting::kLindenstrasse, TestRouting::kOberlorn});
    for (int32_t i = 0; i < std::ssize(GetSegments()); ++i) {
        if (!GetSegments()[i].IsAtWaypoint()) continue;
        const std::optional<CTurnArrowMgr::TView> view = Update(i, ETurnArrow::Description);
        ASSERT_TRUE(view);
        EXPECT_TRUE(view->isWaypoint);
        EXPECT_TRUE(view->heading) << "segment " << i;
        EXPECT_FALSE(GetDrawing().GetTurnArrow(ETurnArrow::Description)->HasPoints());
    }
}

TEST(ArrowCutTest, AnArrowKeepsAwayFromBends) {
    const vec2i line[] = {{0, 0}, {1000, 0}, {1000, 1000}};
    struct TCase {
        double percent;
        bool isRelaxed;
        vec2i point;
    };
    // The line is 2000 long with its bend at 1000. 25 percent is 500 and stays; 50 percent hits
    // the bend and moves 10 past it; 49.9 percent is 998 and is drawn back to 985; 0.1 percent is
    // 2 and moves to 10, away from the start.
    constexpr TCase kCases[] = {
        {25, false, {500, 0}},   {50, false, {1000, 10}},  // right at the bend
        {49.9, false, {985, 0}}, {50.2, true, {1000, 30}}, {0.1, false, {10, 0}},
    };
    for (const TCase& test : kCases) {
        const std::optional<TArrowCut> cut = getPointFromPercent(line, test.percent, test.isRelaxed);
        ASSERT_TRUE(cut);
        EXPECT_LE(cut->point.GetDistance(test.point), 1)
            << test.percent << ": " << cut->point.x << ", " << cut->point.y;
    }
    // Two equal points make a line without length, which has no cut even when relaxed.
    const vec2i point[] = {{5, 5}, {5, 5}};
    EXPECT_FALSE(getPointFromPercent(point, 50, true));
}
