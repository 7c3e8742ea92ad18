#include "Engine/Managers/Guidance/RouteDescription.h"

#include "Engine/ApiImpl/Route/RouteInstructionImpl.h"
#include "Platform/Geometry/LocalProjection.h"
#include "tests/Engine/MapRes/Route/RouteOnMap.h"
#include "tests/support/TestProgress.h"

namespace {

using TAnimation = z48Api::IMapService::TAnimation;

class RouteDescriptionTest : public RouteOnMap {
protected:
    static constexpr vec2i kPixel{200, 180};

    RouteDescriptionTest() { Choose({TestRouting::kStation, TestRouting::kOberlorn}); }

    void Choose(const TPlaces& places) {
        ShowRoute(places);
        instructions.Clear();
        z48ApiImpl::CListImpl<z48Api::IRouteSegment, z48ApiImpl::CRouteSegmentImpl> legs;
        EXPECT_EQ(routing.GetRoute().GetSegments(legs), z48Api::KNoError);
        for (const z48Api::IRouteSegment& leg : legs) leg.GetInstructions(instructions);
        EXPECT_GT(instructions.GetCount(), 5);
    }
    void Show(int32_t index, TAnimation animation, int32_t level = -1) {
        map->ShowRouteInstruction(instructions.Get(index), level, {kPixel.x, kPixel.y}, animation, &progress);
    }

    z48ApiImpl::CListImpl<z48Api::IRouteInstruction, z48ApiImpl::CRouteInstructionImpl> instructions;
    TestProgress progress;
};

TEST_F(RouteDescriptionTest, EachTurnLiesWhereItWasWanted) {
    for (const bool isTilted : {false, true}) {
        map.GetPreferences().Set3DMode(isTilted, false, nullptr);
        map.Settle();
        for (int32_t i = 0; i < instructions.GetCount(); ++i) {
            Show(i, TAnimation::None);
            map.Settle();
            EXPECT_TRUE(map.Shows(instructions.Get(i)->GetTurnCoordinates(), kPixel, 2)) << i << " " << isTilted;
        }
    }
}

TEST_F(RouteDescriptionTest, ItsArrowGoesWhenTheVehicleHasPassedIt) {
    constexpr int32_t kShown = 2;
    Show(kShown, TAnimation::None);
    map.Settle();
    const auto hasArrow = [&] {
        GetDrawing().SelectRoute(CSceneRoutes::GetViewKey(*z48GetSceneMgr()->GetViewOwner()));
        return GetDrawing().GetTurnArrowIndex(ETurnArrow::Description) != CRouteView::TArrow::kNone;
    };
    CRoutingEngine& route = GetDrawing().GetRoutePathAdapter().GetRoutingEngine();
    for (const int32_t passed : {kShown, 2}) {
        EXPECT_TRUE(hasArrow());
        route.DropPassedSegments(passed);
        map.Settle();
    }
    EXPECT_FALSE(hasArrow());
}

TEST_F(RouteDescriptionTest, TheCameraFliesAlongTheRoute) {
    Show(1, TAnimation::None);
    map.Settle();
    const z48Api::IRouteInstruction& last = *instructions.Get(instructions.GetCount() - 2);
    Show(instructions.GetCount() - 2, TAnimation::Near);
    int32_t frames = 0, onRoute = 0;
    for (; map->IsAnimating() && frames < 1000; ++frames) {
        map.Tick();
        onRoute += GetDrawing().IsNearRoute(GeoCoordinatesToVec2i(map.GetPlace(kPixel)), 50);
    }
    EXPECT_GT(frames, 20);
    EXPECT_GT(onRoute, frames * 2 / 3);
    EXPECT_TRUE(progress.Take().ends_with("progress 100; complete 0 -; "));
    EXPECT_TRUE(map.Shows(last.GetTurnCoordinates(), kPixel, 2));
}

TEST_F(RouteDescriptionTest, TheCameraFliesARoundTripToo) {
    Choose({TestRouting::kStation, TestRouting::kLindenstrasse, TestRouting::kStation, TestRouting::kSeewil});
    Show(1, TAnimation::None);
    map.Settle();
    Show(instructions.GetCount() - 2, TAnimation::Near);
    int32_t nearest = INT32_MAX;
    const vec2i lindenstrasse = GeoCoordinatesToVec2i(TestRouting::kLindenstrasse.ToCoordinates());
    for (int32_t frames = 0; map->IsAnimating() && frames < 1000; ++frames) {
        map.Tick();
        nearest = std::min(nearest, GetApproxDistanceM(GeoCoordinatesToVec2i(map.GetPlace(kPixel)), lindenstrasse));
    }
    EXPECT_LT(nearest, 300);
}

}  // namespace
