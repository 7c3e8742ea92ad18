/*
 * Checks how taken pixels are marked and tested in a raster, and how names are stored with their
 * positions so that the same name can be found again nearby. Each half has its own fixture with a
 * fresh store for each test: the raster gets its size and scale first, the name store its
 * distances. Rectangles are compared with the raster pixel by pixel, while paths, bands and names
 * are checked against numbers worked out by hand.
 */
#include <random>

#include "Engine/Managers/Labels/Occupancy/LabelNameStore.h"
#include "Engine/Managers/Labels/Occupancy/LabelRaster.h"
#include "Platform/Image/Offscreen.h"
#include "tests/support/HeapRefusal.h"
#include "tests/support/TempFolder.h"
#include "tests/support/TestPlatform.h"
#include "tests/support/TestText.h"

namespace {

class LabelRaster : public PlatformTest {
protected:
    static constexpr recti kArea = {0, 0, 61, 40};

    // EXPECT and not ASSERT, because a fatal assertion returns from its function and cannot be
    // used in a constructor.
    LabelRaster() { EXPECT_TRUE(m_raster.Resize(kArea, 1)); }

    template <class F>
    static void ForEachPixel(F visit) {
        for (int32_t y = 0; y < kArea.maxY; ++y) {
            for (int32_t x = 0; x < kArea.maxX; ++x) visit(vec2i(x, y));
        }
    }
    int32_t CountTaken() const {
        int32_t count = 0;
        ForEachPixel([&](const vec2i& pixel) { count += m_raster.TestPoint(pixel); });
        return count;
    }

    CLabelRaster m_raster;
};

TEST_F(LabelRaster, MarksExactlyARectangleAndFindsItFromAnyThatOverlapsIt) {
    std::mt19937 random(1);
    const auto makeRect = [&] {
        // The cast comes before the subtraction because random() is unsigned. Corners start at -15
        // and sizes at 0, so some rectangles reach outside the area and some are empty.
        const vec2i corner(static_cast<int32_t>(random() % 80) - 15, static_cast<int32_t>(random() % 60) - 15);
        return recti(corner, corner + vec2i(static_cast<int32_t>(random() % 30), static_cast<int32_t>(random() % 20)));
    };
    for (int32_t i = 0; i < 300; ++i) {
        const recti marked = makeRect(), tested = makeRect();
        m_raster.Clear();
        m_raster.MarkRect(marked);
        ForEachPixel([&](const vec2i& pixel) { ASSERT_EQ(m_raster.TestPoint(pixel), marked.Contains(pixel)); });
        recti common = marked;
        const bool overlaps = common.Intersect(tested) && common.Intersect(kArea) && !common.IsDegenerate();
        // Without an overlap the answer must be no, and with one at least 4 rows high it must be
        // yes. Lower overlaps are left open, since TestRect() samples rows and may step over them.
        if (!overlaps || common.GetHeight() >= 4) {
            EXPECT_EQ(m_raster.TestRect(tested), overlaps);
        }
    }
}

TEST_F(LabelRaster, SamplesRowsByTheScale) {
    m_raster.MarkRect({0, 12, 61, 13});
    // Only row 12 is taken. The results fit a step of 4 rows, which from 10 goes to 14 and misses
    // it.
    EXPECT_FALSE(m_raster.TestRect({5, 10, 9, 17}));
    EXPECT_TRUE(m_raster.TestRect({5, 10, 9, 17}, true));
    EXPECT_TRUE(m_raster.TestRect({5, 10, 9, 16}));  // low enough for the fine rows
    EXPECT_TRUE(m_raster.Resize(kArea, 2.5f));
    EXPECT_TRUE(m_raster.TestRect({5, 8, 9, 30}));
    m_raster.SetScale(2.5f);
    // At scale 2.5 they fit a step of 10 rows: 8, 18 and 28 miss row 12, while a start at 2 meets
    // it.
    EXPECT_FALSE(m_raster.TestRect({5, 8, 9, 30}));
    EXPECT_TRUE(m_raster.TestRect({5, 2, 9, 30}));
}

TEST_F(LabelRaster, FillsPolygonsAndBandsHoweverFarTheyReach) {
    m_raster.FillPolygon(std::array<vec2i, 5>{{{30, 5}, {40, 15}, {30, 25}, {20, 15}, {30, 5}}});
    // Both tips at row 15 belong to the shape. At row 10 its right side is at 35, so 34 is inside
    // and 36 is not.
    EXPECT_TRUE(m_raster.TestPoint({20, 15}) && m_raster.TestPoint({40, 15}) && m_raster.TestPoint({34, 10}));
    EXPECT_FALSE(m_raster.TestPoint({36, 10}) || m_raster.TestPoint({19, 15}));

    m_raster.Clear();
    // The ends are 2000000000 apart, which an int32_t still holds, though not its square. The
    // repeated last point must add nothing to the 6 rows of 61 pixels.
    m_raster.MarkPolyline(std::array<vec2i, 3>{{{-1000000000, 20}, {1000000000, 20}, {1000000000, 20}}}, 6);
    EXPECT_EQ(CountTaken(), 6 * 61);
    m_raster.Clear();
    m_raster.MarkSegment({-5, 20}, {100, 20});
    EXPECT_EQ(CountTaken(), 2 * 61);

    std::vector<vec2i> comb;
    // The points jump between y 0 and 39, so a row such as 20 is crossed by 59 edges. Nothing is
    // compared afterwards; the call only has to return.
    for (int32_t x = 0; x < 60; ++x) comb.emplace_back(x, x % 2 * 39);
    m_raster.FillPolygon(comb);  // more crossings than are kept
}

TEST_F(LabelRaster, WhatLiesOutsideIsFreeForPathsButEndsARun) {
    const TSegment across[] = {{{-20, 10}, {{1, 0}, 100}}};
    TLabelPath path;
    path.Assign(std::array<vec2i, 3>{{{-20, 10}, {40, 10}, {40, 30}}});
    EXPECT_FALSE(m_raster.TestPath(across));
    // The path is 80 long, but its first 20 lie outside and do not count: 40 to the corner and 20
    // down make 60. With x 10 to 20 taken, 20 before the corner and 20 after it remain.
    EXPECT_EQ(m_raster.GetLongestFreeRun(path), 60);
    m_raster.MarkRect({10, 0, 20, 40});
    EXPECT_TRUE(m_raster.TestPath(across));
    EXPECT_EQ(m_raster.GetLongestFreeRun(path), 40);
}

TEST_F(LabelRaster, WithoutMemoryAllIsFreeUntilItHasSome) {
    const recti larger = {0, 0, 500, 500};
    {
        // Lives only to the end of this block, so that the later Resize() gets its memory.
        const HeapRefusal refusal;
        EXPECT_FALSE(m_raster.Resize(larger, 1));
    }
    m_raster.MarkRect(larger);
    EXPECT_FALSE(m_raster.TestRect(larger) || m_raster.TestPoint({400, 400}));
    EXPECT_TRUE(m_raster.Resize(larger, 1));
    m_raster.MarkRect(larger);
    EXPECT_TRUE(m_raster.TestPoint({400, 400}));
}

TEST_F(LabelRaster, SavesAPictureOfWhatIsTaken) {
    const TempFolder folder;
    const z48PWString path = Wide(folder.Path() + "/raster.bmp");
    m_raster.MarkRect({3, 2, 4, 3});
    ASSERT_TRUE(m_raster.SaveImage(path));
    z48POffscreen image;
    ASSERT_TRUE(
        image.LoadImage(path, z48POffscreen::typeMemory, z48POffscreen::clrDepthRGB, z48POffscreen::clrTypeRGB, 1));
    EXPECT_EQ(image.GetRow(2)[3 * 3], 0);
    EXPECT_EQ(image.GetRow(2)[4 * 3], 255);
}

class LabelNameStore : public PlatformTest {
protected:
    using enum CLabelNameStore::EReach;

    LabelNameStore() { m_store.SetDistances(1, 20, 10); }

    CLabelNameStore m_store;
};

TEST_F(LabelNameStore, HashesTheBytesOfAText) {
    EXPECT_EQ(HashText(u""), 0u);
    EXPECT_EQ(HashText(u"A"), 0x20u);
    EXPECT_EQ(HashText(u"abc"), 0x42310C61u);
}

TEST_F(LabelNameStore, FindsNamesByDistanceAndGroup) {
    m_store.Insert(u"b", {0, 0}, 3);
    m_store.Insert(u"a", {0, 0});
    m_store.Insert(u"b", {1000, 0}, 7);
    // Each axis is measured by itself: (19, -19) is almost 27 away in a straight line and is still
    // within the reach of 20.
    EXPECT_TRUE(m_store.Find(u"a", {19, -19}, Free));
    EXPECT_FALSE(m_store.Find(u"a", {20, 0}, Free));
    EXPECT_FALSE(m_store.Find(u"c", {0, 0}, Free));
    EXPECT_TRUE(m_store.Find(u"a", {299, 0}, Group, 7));
    EXPECT_FALSE(m_store.Find(u"a", {0, 300}, Group));
    // The "b" that is close by belongs to group 3, and the one of group 7 is 1000 away.
    EXPECT_FALSE(m_store.Find(u"b", {0, 0}, Group, 7));
    EXPECT_TRUE(m_store.Find(u"b", {800, 0}, Group, 7));
    // With a group given, Free reaches farther than 20: the nearest "b" is 200 away.
    EXPECT_TRUE(m_store.Find(u"b", {200, 0}, Free, 5));
}

TEST_F(LabelNameStore, ForgetsNamesThatGo) {
    const auto has = [&](int32_t x) { return m_store.Find(u"a", {x, 0}, Free); };
    for (const int32_t x : {0, 100, 200, 300}) m_store.Insert(u"a", {x, 0});
    m_store.EraseNear(HashText(u"a"), {109, -9});
    // The name at 200 is 10 away and stays, while the call before took the one at 100 from 9 away.
    // Erasing a text that was never stored does nothing.
    m_store.EraseNear(HashText(u"a"), {190, 0});
    m_store.EraseNear(HashText(u"b"), {0, 0});
    EXPECT_TRUE(has(0) && !has(100) && has(200) && has(300));
    // Names are moved first and then held against the box: 0 becomes 50 and stays on the lower
    // edge, 300 becomes 350 and falls off the upper one.
    m_store.ShiftAndPrune(50, 0, {50, 0, 350, 10});
    EXPECT_TRUE(has(50) && has(250) && !has(350));
}

}  // namespace
