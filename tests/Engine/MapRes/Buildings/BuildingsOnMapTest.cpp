// Buildings on the screen of a phone.
#include <GLES/gl.h>

#include "Engine/ApiImpl/RunningEngine.h"
#include "Engine/Graphics/Renderer.h"
#include "Engine/Managers/Scene/SceneMgr.h"
#include "Engine/QTMap/QTMapMgr.h"
#include "Engine/QTMap/TileBuildings.h"
#include "tests/support/Engine/TestBuildings.h"
#include "tests/support/HeapRefusal.h"
#include "tests/support/TestClock.h"

namespace {

// The rectangle without labels is the whole screen, so that no text covers the pixels that are
// compared or counted.
void LookAtChurch(TestMap& view) {
    const z48Api::TRect screen = view.surface.Viewport();
    view.GetPreferences().SetNoLabelsRectangles({&screen, 1});
    ShowLayer(view, kPlainBuildings, true);
    LookAslant(view, 35);
    view.Show(46.8612, 7.1984, 91);
}

class BuildingsOnMap : public testing::Test {
protected:
    BuildingsOnMap() { LookAtChurch(map); }

    // Adds up shapes and models in the quarters of the visible nodes. It tells what is in memory,
    // whether or not it has been drawn.
    static size_t CountLoaded() {
        size_t count = 0;
        for (const CQTreeNode* node : z48GetSceneMgr()->GetCurrentMap()->GetVisibleNodes()) {
            if (!node->GetBuildingData()) continue;
            for (const TBuildingSubtile& quarter : node->GetBuildingData()->GetData().quarters) {
                count += quarter.shapes.size() + quarter.models.size();
            }
        }
        return count;
    }
    // As the roof of the church is.
    int64_t CountRedPixels() const {
        return std::ranges::count_if(map.surface.Read(), [](uint32_t pixel) {
            return (pixel & 0xFF) > 60 && (pixel & 0xFF) > 2 * (pixel >> 8 & 0xFF);
        });
    }
    // Those that the device has.
    int32_t CountTextures() {
        map->RenderFrame();  // deletes what the last one has given up
        // glIsTexture answers for the current context, so the renderer's must be the current one.
        // It yields 1 or 0, and counting starts at 1 because 0 is no texture's name.
        z48GetRenderer()->MakeCurrent();
        int32_t count = 0;
        for (GLuint name = 1; name < 4096; ++name) count += glIsTexture(name);
        return count;
    }

    TestMap map;
};

}  // namespace

TEST_F(BuildingsOnMap, ComeAndGoWithTheirLayers) {
    const std::vector<uint32_t> town = map.surface.Read();
    EXPECT_GT(CountLoaded(), 20u);
    ShowLayer(map, kPlainBuildings, false);
    // The church is a model in a layer of its own and stays when the plain buildings go.
    EXPECT_EQ(CountLoaded(), 1u);
    EXPECT_GT(map.CountChangedPixels(town), 3000);
    const int64_t withChurch = CountRedPixels();
    ShowLayer(map, kAllBuildings, false);
    EXPECT_EQ(CountLoaded(), 0u);
    EXPECT_LT(CountRedPixels(), withChurch - 300);
    ShowLayer(map, kAllBuildings, true);
    ShowLayer(map, kPlainBuildings, true);
    // Buildings that come back must give the very same picture, down to the pixel.
    EXPECT_EQ(map.CountChangedPixels(town), 0);
    EXPECT_EQ(map.listener.lastStatus, TestMapListener::TTilesInViewStatus{});
}

TEST_F(BuildingsOnMap, ShadowsFallAwayFromTheSun) {
    ShowLayer(map, kPlainBuildings, false);
    const z48ApiImpl::CCoordinatesImpl westOfTower(46.86118, 7.19775), eastOfNave(46.86118, 7.19905);
    const auto getLight = [&](const z48Api::ICoordinates& place) {
        const vec2i pixel = map.GetPixel(place);
        return map.surface.GetPixel(pixel.x, pixel.y) & 0xFF;
    };
    // Taken before the sun shines, as the measure for both places.
    const uint32_t west = getLight(westOfTower), east = getLight(eastOfNave);
    for (const int32_t hour : {7, 17, 23}) {
        LetSunShine(map, hour);
        // In the morning the sun is in the east and the shadow falls to the west, at 17 it is the
        // other way round, and at 23 there is neither.
        EXPECT_EQ(getLight(westOfTower) < west, hour == 7) << hour;
        EXPECT_EQ(getLight(eastOfNave) < east, hour == 17) << hour;
    }
}

TEST_F(BuildingsOnMap, ASteadyFrameTakesNoMemory) {
    LetSunShine(map, 8);
    // Counting begins after the sun is set, so that what the shadows need at first is not
    // included.
    const HeapRequests requests;
    for (int32_t i = 0; i < 3; ++i) map->RenderFrame();
    EXPECT_EQ(requests.GetCount(), 0);
}

TEST_F(BuildingsOnMap, OfANewAreaAreReadOverSeveralFrames) {
    const std::vector<uint32_t> town = map.surface.Read();
    const size_t all = CountLoaded();
    CSceneMgr& scene = *z48GetSceneMgr();
    // Everything must be read again, so the count of loaded buildings starts from 0.
    scene.ReleaseAllLoaded();
    {
        SlowClock clock;
        clock.stepMs = 200;
        size_t most = 0, frames = 0;
        scene.RequestUpdate(SU_ALL);
        // The limit of 100 frames ends the loop if the updates never finish, and the check below
        // then fails.
        for (size_t loaded = 0; scene.GetView()->pendingUpdates != 0 && frames < 100; ++frames) {
            scene.GetView()->Update(true);
            // The difference is what this frame has added. If the count goes from 0 to 12 and then
            // to 30, the frames added 12 and 18, and most becomes 18. Had one frame read
            // everything, most would equal all.
            most = std::max(most, CountLoaded() - std::exchange(loaded, CountLoaded()));
        }
        EXPECT_LT(frames, 100u);
        EXPECT_LT(most, all);
        EXPECT_EQ(CountLoaded(), all);
    }
    map.Settle();
    EXPECT_EQ(map.CountChangedPixels(town), 0);
}

TEST_F(BuildingsOnMap, AreTheSameAfterWhateverHappens) {
    LetSunShine(map, 8);
    const std::vector<uint32_t> town = map.surface.Read();

    // The textures are gone with the old context, so the buildings have to make theirs again in
    // the new one.
    map.surface.Lose();
    map.surface.Initialize(nullptr);
    map->ResetRenderingArea();
    ASSERT_EQ(map->StartRendering(false, nullptr), z48Api::KNoError);
    map.Settle();
    EXPECT_EQ(map.CountChangedPixels(town), 0) << "a lost context";

    // Memory runs out at ever later points: granted is 0, 1, 3, 7 and so on up to 2047. One frame
    // is drawn in want, and the next ones must repair what it left undone.
    for (int64_t granted = 0; granted < 3000; granted += 1 + granted) {
        z48GetSceneMgr()->ReleaseAllLoaded();
        {
            const HeapRefusal refusal(granted);
            map->RenderFrame();
        }
        map->RenderFrame();
        map.Settle();
        EXPECT_EQ(map.CountChangedPixels(town), 0) << "memory for " << granted;
    }

    TestMap beside(map.phone, 320, 240, &map);
    beside.ShowTown(88);
    // The views share the loaded map, so hiding the buildings in one must not take them from the
    // other.
    ShowLayer(beside, kAllBuildings, false);
    map->RenderFrame();
    EXPECT_EQ(map.CountChangedPixels(town), 0) << "a view without buildings";
    ShowLayer(beside, kAllBuildings, true);
    LookAtChurch(beside);
    // Nothing here sets the sun for the second view, yet its picture must match the sunlit one of
    // the first.
    EXPECT_EQ(beside.CountChangedPixels(town), 0) << "a second view";
}

TEST_F(BuildingsOnMap, LeaveNoTextureBehindOnAFlight) {
    const auto flyAwayAndBack = [&] {
        map.Show(46.88, 7.2337, 91);
        // Counted into a variable first, as the map must still be away at that moment.
        const int32_t away = CountTextures();
        map.Show(46.8612, 7.1984, 91);
        return std::pair(away, CountTextures());
    };
    const size_t loaded = CountLoaded();
    const auto first = flyAwayAndBack();
    EXPECT_LT(first.first, first.second) << "the church keeps its texture";
    // A single texture left behind by a flight would raise the counts, and the pairs would differ.
    for (int32_t i = 0; i < 4; ++i) EXPECT_EQ(flyAwayAndBack(), first);
    EXPECT_EQ(CountLoaded(), loaded);
}

// The phone reads its options when it starts, so each setting needs a phone of its own. The first
// round keeps its picture in without, the second is compared with it.
TEST(BuildingsOfAnApplication, HaveOutlinesWhereLinesAreWellDrawn) {
    std::vector<uint32_t> without;
    for (const bool plainLines : {false, true}) {
        TestPhone phone;
        phone.options.appVariant = 0x600030;
        phone.options.plainLines = plainLines;
        ASSERT_EQ(phone.Start(), z48Api::KNoError);
        TestMap map(phone);
        LookAtChurch(map);
        if (plainLines) {
            EXPECT_GT(map.CountChangedPixels(without), 1000);
        } else {
            without = map.surface.Read();
        }
    }
}
