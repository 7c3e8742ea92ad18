/*
 * Shows a calculated route on a test map and judges it by the colours of the pixels and by the
 * state of its drawing. ShowRoute comes first, as GetDrawing, GetLinks and GetPoints speak of the
 * route it has shown; tests that need a vehicle call Guide and then set the fields of guidance.
 * Changes to either become visible with the next Redraw, LookAt or Settle. The links are stored
 * from the destination back to the start, while the points run from the start, so link - 1 is the
 * one driven after link.
 */
#include "Engine/Camera/MapController.h"
#include "Engine/JSR293/JSRServer.h"
#include "Engine/JSR293/Navigation/NavigationService.h"
#include "Engine/Layers/LayerMgr.h"
#include "Platform/Core/Edition.h"
#include "tests/Engine/MapRes/Route/RouteOnMap.h"
#include "tests/support/HeapRefusal.h"
#include "tests/support/map/EditRoute.h"

namespace {

using TPathDraw = CRouteDrawingData::TPathDraw;

class RouteDrawingTest : public RouteOnMap {
protected:
    // Of the points on the screen, but for its edges.
    testing::AssertionResult HaveColor(std::span<const vec2i> points, uint32_t color) const {
        const std::vector<uint32_t> pixels = map.surface.Read();
        // Looks at the points and at the middle between each two, and leaves out what the map
        // cannot place on the screen or what lies near the border of the 400 pixels wide surface.
        int32_t shown = 0, right = 0;
        for (size_t i = 1; i < points.size(); ++i) {
            for (const vec2i& place : {points[i], (points[i - 1] + points[i]) / 2}) {
                vec2i pixel;
                if (map->CoordinatesToScreen(pixel, ToDegrees(place)) || !recti(4, 100, 396, 296).Contains(pixel))
                    continue;
                ++shown;
                right += pixels[static_cast<size_t>(pixel.y * 400 + pixel.x)] == color;
            }
        }
        // Nine of ten places have to match: 18 of 20 pass, 17 do not. With no place in view the
        // answer is no, as nothing would have been tested.
        return testing::AssertionResult(shown > 0 && right * 10 >= shown * 9) << right << " of " << shown;
    }
    vec2i GetMiddle() const { return GetLinks()[GetLinks().size() / 2].firstPoint; }
    z48Api::IMapRouteAnimation& GetAnimation() const { return *map->GetExtension<z48Api::IMapRouteAnimation>(); }

    // Around the point at which a link begins.
    void MakeArrow(ETurnArrow which, const vec2i& turn, int32_t segment) {
        // The turn has to be a point of the route with a neighbour on either side, since at[-1]
        // and at[1] are read unchecked. toward() goes 30 units from the turn in the direction of
        // the neighbour, in fine units, so both arms are equally long however far the neighbours
        // are.
        const std::vector<vec2i> points = GetPoints();
        const auto at = std::ranges::find(points, turn);
        const auto toward = [&](const vec2i& next) {
            return turn * kFineUnits + vec2i(vec2d(next - turn) * (30.0 * kFineUnits / vec2d(next - turn).GetLength()));
        };
        const vec2i line[] = {CRouteTurnArrow::kNoPoint, toward(at[-1]), turn * kFineUnits, toward(at[1]),
                              CRouteTurnArrow::kNoPoint};
        GetDrawing().GetTurnArrow(which)->Create(turn, line);
        GetDrawing().SetTurnArrowIndex(segment, which);
    }
};

TEST_F(RouteDrawingTest, TheLineLiesOnItsRoadsInEveryView) {
    ShowRoute();
    for (const bool isTilted : {false, true}) {
        for (const int32_t level : {kWholeTown, kStreets, kCorner, 100, 66}) {
            LookAt(GetMiddle(), level);
            map.GetPreferences().Set3DMode(isTilted, false, nullptr);
            map.Settle();
            // At level 66 some pixels of the colour are enough; nearer by, the line has to cover
            // its roads.
            EXPECT_TRUE(level == 66 ? testing::AssertionResult(Count(map, kAhead) > 0) : HaveColor(GetPoints(), kAhead))
                << "at level " << level << (isTilted ? ", tilted" : "");
            EXPECT_GT(Count(map, kOutline), 0);
        }
    }
    ASSERT_EQ(map.GetPreferences().GetRoutes()->RemoveRoute(0), z48Api::KNoError);
    map.Settle();
    EXPECT_EQ(Count(map, kAhead), 0);
}

TEST_F(RouteDrawingTest, ArrowsLieOnTheLine) {
    constexpr int32_t kNever = -1, kAlways = 0, kWidth = 400, kNear = 12;
    // Two pictures of one view, with the symbols switched off and on, differ just where the arrows
    // are. The box of the line comes from the picture without them, as they would cover part of
    // it.
    const auto getPicture = [&](int32_t shownFrom) {
        map.GetPreferences().GetLayerManager().SetStillViewLevel(z48Api::ILayerManager::eSymbols, 1, shownFrom);
        Redraw();
        return map.surface.Read();
    };
    ShowRoute({TestRouting::kStation, {456, 382}});  // within a long link
    for (const int32_t level : {kWholeTown, kStreets}) {
        LookAt(GetPoints().back(), level);
        const std::vector<uint32_t> without = getPicture(kNever), with = getPicture(kAlways);
        recti line, arrows;
        for (int32_t i = 0; i < std::ssize(with); ++i) {
            const vec2i pixel(i % kWidth, i / kWidth);
            if (without[i] == kAhead) line.ExtendByPoint(pixel);
            if (without[i] != with[i]) arrows.ExtendByPoint(pixel);
        }
        line.Inflate(kNear, kNear);
        EXPECT_EQ(arrows.IsEmpty(), level == kWholeTown) << "from far away they would be too small";
        EXPECT_TRUE(arrows.IsEmpty() || line.Contains(arrows)) << "at level " << level;
    }
}

TEST_F(RouteDrawingTest, CentringOnARouteShowsAllOfIt) {
    ShowRoute({TestRouting::kStation, TestRouting::kOberlorn});
    map.Show(47.5, 9, 50);
    map->CenterOnRoute(routing.GetRoute(), {100, 50, 200, 150}, z48Api::IMapService::TAnimation::None, nullptr);
    map.Settle();
    recti box;
    for (const vec2i& point : GetPoints()) box.ExtendByPoint(map.GetPixel(ToDegrees(point)));
    // The area was given as corner and size, here it is corner to corner: 100 + 200 = 300 and 50 +
    // 150 = 200.
    EXPECT_TRUE(recti(100, 50, 300, 200).Contains(box));
    // Rules out a view from too far away, in which the route would fit but stay small.
    EXPECT_TRUE(box.GetWidth() > 150 || box.GetHeight() > 110);
    EXPECT_GT(Count(map, kAhead), 100);
    EXPECT_FALSE(map.phone.log.Has("unable to determine a map"));
}

TEST_F(RouteDrawingTest, ASteadyFrameAllocatesNothing) {
    ShowRoute();
    Guide();
    guidance.match = {static_cast<uint32_t>(GetLinks().size() / 2), 0};
    guidance.lookAhead = 500;
    map.GetPreferences().GetLayerManager().SetStillViewLevel(z48Api::ILayerManager::eSymbols, 1, 0);
    for (const bool isDriversView : {true, false}) {
        z48GetSceneMgr()->GetDrive().SetDriversView(isDriversView);
        for (const int32_t level : {kWholeTown, kCorner}) {
            LookAt(GetMiddle(), level);
            MakeArrow(ETurnArrow::Next, GetMiddle(), 1);
            // The first frame after a change may still allocate; the count begins behind it. The
            // number of frames proves that the second Redraw has drawn at all.
            Redraw();
            const int32_t frames = map.listener.frames;
            const HeapRequests requests;
            Redraw();
            EXPECT_GT(map.listener.frames, frames);
            EXPECT_EQ(requests.GetCount(), 0) << "at level " << level << " of view " << isDriversView;
        }
    }
}

TEST_F(RouteDrawingTest, EachViewHasLinksOfItsOwn) {
    ShowRoute();
    const std::vector<vec2i> points = GetPoints();
    TestMap other(map.phone, 200, 200, &map);
    // Points hold hundred-thousandths of a degree with the latitude in y, so 4750000 becomes 47.5.
    other.Show(points.back().y / 1e5, points.back().x / 1e5, kCorner);
    LookAt(points.front(), kCorner);
    EXPECT_EQ(Count(other, kAhead), 0);
    AddTo(other);
    Redraw();
    EXPECT_GT(Count(other, kAhead), 0);
    EXPECT_GT(Count(map, kAhead), 0);

    // The route lives for as long as a map shows it.
    routing.routes.Clear();
    // Releasing one view must not take the links from the other, and once both are gone no drawing
    // may be left.
    other.Release();
    Redraw();
    EXPECT_GT(Count(map, kAhead), 0);
    map.Release();
    EXPECT_TRUE(GetSceneRoutes().GetRouteDrawings().empty());
}

TEST_F(RouteDrawingTest, ALinkThatCannotBeReadHidesNoOther) {
    ShowRoute();
    const std::vector<vec2i> points = GetPoints();
    CPathLinkArray& links = EditRoute(GetDrawing().GetRoutePathAdapter().GetRoutingEngine()).links;
    const size_t middle = links.size() / 2;
    // Two kinds of damage: a record that does not exist leaves its link without points, while a
    // link without a tile is drawn straight between its ends. The drawing notices them when Create
    // reads the links again.
    links[middle + 1].link.record = 0xFFFFFF;
    links[middle].link.tile = {};
    GetDrawing().Create(nullptr);
    LookAt(GetMiddle(), kStreets);
    EXPECT_TRUE(map.phone.log.Has("Loading of the route link " + std::to_string(middle + 1) + " failed!"));
    EXPECT_FALSE(GetDrawing().GetNumLinkPoints(middle + 1));
    EXPECT_EQ(GetDrawing().GetNumLinkPoints(middle), 2u) << "straight, without its tile";
    EXPECT_TRUE(GetDrawing().GetNumLinkPoints(middle - 1));
}

TEST_F(RouteDrawingTest, ASimulationLeavesThePassedPartInAnotherColor) {
    z48Platform::SetAppVariant(static_cast<uint32_t>(z48Platform::EEdition::Own));
    ShowRoute();
    Guide();
    GetDrawing().Create(&guidance);
    const std::vector<vec2i> points = GetPoints();
    for (uint32_t link = 2; link + 2 < GetLinks().size(); link += 3) {
        // In the middle of the link's last segment, which is the first one of a road that is travelled backward.
        const auto end = std::ranges::find(points, GetLinks()[link - 1].firstPoint);
        // The colours are tested 10 units before and behind the middle, so half of the segment has
        // to be longer than that.
        if (end[0].GetDistance(end[-1]) < 24) continue;
        const bool isBackward = GetLinks()[link].flags & TLinkPathData::AgainstLink;
        guidance.match = {link, isBackward ? 0 : static_cast<int32_t>(GetPoints(link, link).size()) - 1};
        guidance.position = (end[0] + end[-1]) / 2;
        LookAt(guidance.position, kCorner);
        // Ten units in the direction of travel: a segment of (30, 40) is 50 long and gives (6, 8).
        // Behind the vehicle lies the passed part, before it the rest.
        const vec2i step = (end[0] - end[-1]) * 10 / end[0].GetDistance(end[-1]);
        EXPECT_EQ(GetColorAt(guidance.position - step), kPassed) << link;
        EXPECT_EQ(GetColorAt(guidance.position + step), kAhead) << link;
    }
    EXPECT_TRUE(guidance.match);

    // The vehicle need not be in view.
    guidance.match = {0, 0};
    LookAt(points.front(), kCorner);
    EXPECT_EQ(Count(map, kAhead), 0);
    EXPECT_GT(Count(map, kPassed), 0);
}

TEST_F(RouteDrawingTest, PassedLinksGoAndAClearedRouteIsNotDrawn) {
    ShowRoute();
    const vec2i start = GetLinks()[GetLinks().size() - 2].firstPoint;
    LookAt(start, kStreets);
    const int64_t whole = Count(map, kAhead);
    CPathLinkArray& links = EditRoute(GetDrawing().GetRoutePathAdapter().GetRoutingEngine()).links;
    for (int32_t i = 0; i < 2; ++i) {
        // The end of the list is what is driven first. The drawing is told after each link, so
        // that it drops one at a time.
        links.pop_back();
        GetDrawing().UpdateRouteDrawing(TPathDraw::LinkDropped, nullptr);
    }
    Redraw();
    const int64_t rest = Count(map, kAhead);
    EXPECT_TRUE(0 < rest && rest < whole);

    // The copy has to be made before the links are cleared, since the drawing lives on it from
    // then on. Looking away and back shows that it can still draw the same piece.
    GetDrawing().CopyPathLinks();
    links.clear();
    LookAt(GetMiddle(), kCorner);
    LookAt(start, kStreets);
    EXPECT_NEAR(Count(map, kAhead), rest, rest / 10) << "the copy is drawn";
    GetDrawing().UpdateRouteDrawing(TPathDraw::Cleared, nullptr);
    map.Settle();
    EXPECT_EQ(Count(map, kAhead), 0);
    EXPECT_FALSE(map.phone.log.Has("Assert"));
}

TEST_F(RouteDrawingTest, TurnArrowsAreShownFromNearby) {
    ShowRoute();
    Guide();
    TRgba color = 0;
    z48GetSceneMgr()->GetLayerMgr()->GetLayerColor(ELayerGroup::eRoutes, eTurnArrow, eColor1, color);
    const vec2i turn = GetMiddle();
    MakeArrow(ETurnArrow::Description, turn, 2);
    LookAt(turn, kStreets);
    const CRouteTurnArrow& arrow = *GetDrawing().GetTurnArrow(ETurnArrow::Description);
    EXPECT_EQ(GetColorAt(turn), color);
    // The middle between the end of the line and a point of the head, brought back from fine units
    // by the same division.
    EXPECT_EQ(GetColorAt((arrow.GetPoints().back() + arrow.GetHead()[1]) / (2 * kFineUnits)), color);
    // The product is positive when the head points onward, away from the turn.
    EXPECT_GT((arrow.GetHead()[1] - arrow.GetPoints().back()).Dot(arrow.GetPoints().back() - turn * kFineUnits), 0);
    LookAt(turn, 70);
    EXPECT_FALSE(arrow.IsVisible());

    CPathSegmentArray& segments = EditRoute(GetDrawing().GetRoutePathAdapter().GetRoutingEngine()).segments;
    // One segment goes from the front. The arrow at segment 1 then has no segment, the one at
    // segment 2 counts as stale, and guidance hears of one dropped segment.
    segments.erase(segments.begin());
    GetDrawing().SetTurnArrowIndex(1, ETurnArrow::Next);
    GetDrawing().UpdateRouteDrawing(TPathDraw::SegmentsDropped, nullptr);
    EXPECT_EQ(GetDrawing().GetTurnArrowIndex(ETurnArrow::Next), CRouteView::TArrow::kNone);
    EXPECT_EQ(GetDrawing().GetTurnArrowIndex(ETurnArrow::Description), CRouteView::TArrow::kStale);
    EXPECT_EQ(guidance.droppedSegments, 1);
}

TEST_F(RouteDrawingTest, ThroughTheWindscreenTheRouteIsTheSplineOfGuidance) {
    ShowRoute();
    Guide();
    LookAt(GetMiddle(), kCorner);
    GetDrawing().SetTurnArrowIndex(3, ETurnArrow::Next);
    z48GetSceneMgr()->GetView()->isFirstPerson = true;
    Redraw();
    // Guidance has no spline yet, and the route's own line must not take its place.
    EXPECT_EQ(Count(map, kOutline), 0);

    const auto link = static_cast<uint32_t>(GetLinks().size() / 2);
    const vec2i from = GetMiddle(), to = from + vec2i(40, 25);
    // The spline is given in fine units and for this one link, whose two points replace those of
    // the road, also when nearness is asked for.
    guidance.spline[link] = {from * kFineUnits, to * kFineUnits};
    Redraw();
    EXPECT_EQ(GetDrawing().GetNumLinkPoints(link), 2u);
    EXPECT_GT(Count(map, kOutline), 0);
    EXPECT_EQ(Count(map, kAhead), 0);
    EXPECT_EQ(guidance.rebuiltArrow, 3);
    EXPECT_TRUE(GetDrawing().IsNearRoute(to, 1));

    z48GetSceneMgr()->GetView()->isFirstPerson = false;
    Redraw();
    EXPECT_TRUE(HaveColor(GetPoints(), kAhead));
}

TEST_F(RouteDrawingTest, AnAnimatedRouteGrowsFromItsStart) {
    ShowRoute();
    LookAt(GetMiddle(), 76);
    const int64_t whole = Count(map, kAhead);
    TestProgress progress;
    GetAnimation().StartRouteAnimation(routing.GetRoute(), 1000, &progress);
    EXPECT_EQ(progress.Take(), "start 1; ");
    int64_t before = 0;
    for (int32_t percent = 20; percent < 100; percent += 20) {
        // Each tick moves the animation of 1000 on by 4 percent, so five make a step of 20. The
        // share of pixels may differ by 15, as the line is not equally visible everywhere.
        map.Tick(5);
        EXPECT_GT(Count(map, kAhead), before);
        before = Count(map, kAhead);
        EXPECT_NEAR(static_cast<double>(before) / static_cast<double>(whole) * 100, percent, 15);
        EXPECT_TRUE(progress.Take().ends_with("progress " + std::to_string(percent) + "; "));
    }
    // Five more ticks are needed after the 80 percent; the other three have to do nothing.
    map.Tick(8);
    EXPECT_TRUE(progress.Take().ends_with("; complete 0 -; "));
    EXPECT_EQ(Count(map, kAhead), whole);
    EXPECT_FALSE(GetSceneRoutes().IsRouteAnimationRunning());
}

TEST_F(RouteDrawingTest, WhoeverHearsOfTheStartOfAnAnimationHearsOfOneEnd) {
    TestProgress progress, second;
    const auto dropRoute = [&] {
        routing.routes.Clear();
        map.GetPreferences().GetRoutesObject()->Clear();
    };
    // Each disturbance comes with what the listener hears after it. The one that sets
    // progress.action strikes later, from within the next report: two ticks have made 8 percent,
    // the third makes 12.
    const std::pair<std::function<void()>, const char*> cases[] = {
        {[&] { GetAnimation().StopRouteAnimation(); }, "complete -3 -; "},
        {[&] { GetDrawing().UpdateRouteDrawing(TPathDraw::SegmentsDropped, nullptr); }, "complete -13 -; "},
        {[&] { GetAnimation().StartRouteAnimation(routing.GetRoute(), 100, &second); }, "complete -3 -; "},
        {[&] { z48GetSceneMgr()->GetController()->StopAnimation(); }, "complete -3 -; "},
        {dropRoute, "complete -3 -; "},
        {[&] { progress.action = [&] { progress.action = nullptr, dropRoute(); }; }, "progress 12; complete -3 -; "},
        {[&] { map->DetachRenderingArea(); }, "complete -3 -; "},
    };
    for (const auto& [disturb, told] : cases) {
        ShowRoute();
        GetAnimation().StartRouteAnimation(routing.GetRoute(), 1000, &progress);
        map.Tick(2);
        progress.Take();
        disturb();
        // Longer than the 25 ticks of a whole animation, so that a second end would be heard as
        // well.
        map.Tick(30);
        EXPECT_EQ(progress.Take(), told) << &disturb - &cases[0].first;
        EXPECT_FALSE(GetSceneRoutes().IsRouteAnimationRunning());
    }
    // The animation that replaced the first one runs to an end of its own.
    EXPECT_TRUE(second.Take().ends_with("progress 96; complete 0 -; "));
}

// Such as somebody who ends guidance.
TEST_F(RouteDrawingTest, WhoeverHearsOfTheEndOfAnAnimationMayDropItsRoute) {
    ShowRoute();
    CNavigationService& service = *z48GetJSRServer()->GetClient().GetNavigationService(true);
    const TRouteInstance& route = **service.GetRoutes().begin();
    route.engine->AllowAnotherTry();
    ASSERT_EQ(service.RouteCalculation(route.id, TRouteCalcMode::Route, z48Api::kNormalPriority), TAlgErrors::None);
    TestProgress progress;
    // Far longer than the calculation is meant to take, so that the animation does not end by
    // itself.
    GetAnimation().StartRouteAnimation(routing.GetRoute(), 60000, &progress);
    progress.action = [&] {
        // Take also empties the record, so reports of the start and of progress are discarded
        // here, and the route goes during the call that tells of the end.
        if (!progress.Take().starts_with("complete")) return;
        routing.routes.Clear();
        map.GetPreferences().GetRoutesObject()->Clear();
    };
    EXPECT_EQ(routing.Wait(), z48Api::KCancelled);
    EXPECT_TRUE(service.GetRoutes().IsEmpty());
}

}  // namespace
