// Satellite squares in the running engine.
#include "Engine/MapRes/WorldMap/Satellite/SatelliteData.h"

#include "Engine/ApiImpl/RunningEngine.h"
#include "Engine/Camera/MapController.h"
#include "Engine/Graphics/Renderer.h"
#include "Engine/Managers/Scene/SceneMaps.h"
#include "Engine/Managers/Scene/SceneMgr.h"
#include "Engine/MapRes/WorldMap/WorldMap.h"
#include "sample/map/SampleSatellite.h"
#include "tests/support/Engine/TestMap.h"
#include "tests/support/Engine/TestSatelliteScene.h"
#include "tests/support/HeapRefusal.h"
#include "tests/support/TestClock.h"

namespace {

// In the Pacific, where nothing is drawn on top. The view's squares are of level 7 then.
constexpr vec2i kOcean(18000000 - 1, -3500000);
// The two belong together: the first test makes sure that this zoom leads to squares of this
// level.
constexpr int32_t kZoom = 48, kSquareLevel = 7;
// Red is the lowest byte, as in the pixels of the surface.
constexpr uint32_t kRed = 0x0000F0, kGreen = 0x00F000, kBlue = 0xF00000;

uint32_t ToPure(uint32_t color) {
    // Rounds each channel to 0 or 0xF0 by its top bit, so shades and JPEG losses do not matter:
    // 0x2010E0 keeps 0x80, which becomes 1 and then 0xF0, pure red. The top byte is dropped.
    return (color & 0x808080) / 0x80 * 0xF0;
}

class SatelliteData : public testing::Test {
protected:
    using ERole = TSatSquare::ERole;

    // Writes squares of the levels first to last around the place, with reach telling how far to
    // the sides. The colours are a function of the place, so neighbouring squares fit together.
    void Write(int32_t first, int32_t last, int32_t reach, const TGroundColors& colors, const vec2i& place = kOcean) {
        ASSERT_TRUE(
            WriteSatelliteSquares(m_map.phone / "", place, first, last, reach, [&](TSatSquareId) { return colors; }));
    }
    void Write(int32_t first, int32_t last, int32_t reach, uint32_t color, const vec2i& place = kOcean) {
        Write(
            first, last, reach, [color](const vec2d&) { return color; }, place);
    }
    static void Show(TestMap& map, int32_t zoom = kZoom) {
        // Set before the map moves, so that the view is built with pictures from the start.
        map.GetPreferences().SetImageryMode(1);
        map.Show(kOcean.y / 1e5, kOcean.x / 1e5, zoom);
    }
    // The place must be on the screen, since its pixel is read from the surface.
    uint32_t GetColor(const vec2i& place) const {
        const vec2i pixel = m_map.GetPixel(z48ApiImpl::CCoordinatesImpl(place.y / 1e5, place.x / 1e5));
        return ToPure(m_map.surface.GetPixel(pixel.x, pixel.y));
    }
    static size_t Count(const TestMap& map, uint32_t color) {
        return std::ranges::count(map.surface.Read(), color, ToPure);
    }
    static CSatelliteData& GetData() { return z48GetSceneMgr()->GetWorldMap().GetSatelliteData(); }
    static TSatelliteView& GetView() { return z48GetSceneMgr()->GetView()->world.satellite; }
    void Redraw() {
        z48GetSceneMgr()->RequestUpdateOfAllViews(SU_ALL);
        m_map.Tick(2);
    }

    // A count equal to this means that one colour fills the whole screen.
    static constexpr size_t kPixels = 160 * 120;
    TestMap m_map{160, 120};
};

}  // namespace

TEST_F(SatelliteData, PicturesLieWhereTheyBelongOnBothSidesOfTheDateLine) {
    // A border to the north and one to the west, in the middle of squares.
    constexpr vec2i kCorner = kOcean + vec2i(-50000, 20000);
    Write(kSquareLevel, kSquareLevel, 3, [&](const vec2d& at) {
        // Places beyond the date line have a negative x and so are blue, like those between the
        // corner and the line. A square drawn one turn off would show up as green or as a gap.
        return at.y > kCorner.y ? kRed : at.x > 0 && at.x < kCorner.x ? kGreen : kBlue;
    });
    Show(m_map);
    ASSERT_EQ(GetView().level, kSquareLevel);
    EXPECT_EQ(GetColor(kCorner + vec2i(0, 6000)), kRed);
    EXPECT_EQ(GetColor(kCorner + vec2i(-7000, -6000)), kGreen);
    EXPECT_EQ(GetColor(kCorner + vec2i(7000, -6000)), kBlue);
    EXPECT_EQ(GetColor({-17950000, kOcean.y}), kBlue);
    // After rounding, 0 is black, which none of the three pictures contains.
    EXPECT_LT(Count(m_map, 0), 10u) << "no gap between squares";
    EXPECT_TRUE(GetData().AreVisibleSquaresCached());

    m_map.GetPreferences().SetImageryMode(0);
    m_map.Settle();
    EXPECT_EQ(Count(m_map, kRed), 0u);
    // Switching the pictures off must also give back their memory, once the map has settled.
    EXPECT_EQ(GetData().GetMemoryUsage(), 0);
}

TEST_F(SatelliteData, AnAncestorStandsInForWhatIsMissingOrDamaged) {
    // The neighbour to the south gets a record without an image.
    const TSatSquareId square = TSatSquareId::At(kOcean, kSquareLevel),
                       empty(square.GetX(), square.GetY() - 1, kSquareLevel);
    // Level 4 covers the surroundings, while on the view's own level only two squares exist, the
    // red one and the empty one.
    Write(4, 4, 1, kGreen);
    Write(kSquareLevel, kSquareLevel, 0, kRed);
    Write(kSquareLevel, kSquareLevel, 0, TGroundColors(), empty.GetSquareRect().GetCenter());
    Show(m_map);
    EXPECT_EQ(GetColor(kOcean - vec2i(9000, 0)), kRed);
    // An empty record is an answer and stays black; only a square that is absent or damaged is
    // replaced by its green ancestor.
    EXPECT_EQ(GetColor(empty.GetSquareRect().GetMax() - vec2i(30000, 9000)), 0u);
    EXPECT_EQ(GetColor({-17950000, kOcean.y}), kGreen);
    EXPECT_FALSE(GetData().AreVisibleSquaresCached());

    const HeapRequests requests;
    // Missing squares must not lead to new requests for memory in every frame.
    Redraw();
    EXPECT_EQ(requests.GetCount(), 0) << "a steady frame, although squares are missing";

    // The pictures are switched off before the file is changed, so that the square is read anew
    // afterwards.
    m_map.GetPreferences().SetImageryMode(0);
    const std::string path = m_map.phone / ("Data/Temporary/Tiles/" + std::to_string(square.GetHigh()) + '_' +
                                            std::to_string(square.GetLow()) + "_128.sat");
    // The table of this zone takes 5632 bytes and the head of the record 12. The replaced four
    // bytes are the start of the image, which can then no longer be decoded.
    WriteFile(path, ReadFile(path).replace(5632 + 12, 4, "none"));
    Show(m_map);
    EXPECT_EQ(GetColor(kOcean - vec2i(9000, 0)), kGreen);
}

TEST_F(SatelliteData, TheMapStaysWhereThereIsNothingOfUse) {
    Write(0, 0, 1, kRed);
    // The coarsest squares still fill the view at 48. Further in they are too coarse to be of use,
    // and the map must appear without red and without black holes.
    for (const auto& [zoom, isShown] : {std::pair(kZoom, true), std::pair(62, false), std::pair(90, false)}) {
        Show(m_map, zoom);
        EXPECT_EQ(Count(m_map, kRed), isShown ? kPixels : 0) << zoom;
        EXPECT_EQ(Count(m_map, 0), 0u);
    }
}

TEST_F(SatelliteData, ViewsShareSquaresAndGetThemBackAfterALostContextOrWithoutMemory) {
    Write(4, 4, 1, kGreen);
    Write(kSquareLevel, kSquareLevel, 3, kRed);
    Show(m_map);
    {
        TestMap second(m_map.phone, 160, 120, &m_map);
        // Seven levels further out the view takes other squares than the first map, and level 4
        // stands in for them.
        Show(second, kZoom - 7);
        EXPECT_EQ(Count(second, kGreen), kPixels);
        Show(second);
        EXPECT_EQ(Count(second, kRed), kPixels);
    }
    // The second map is gone by now; its end must not take away squares that the first one still
    // shows.
    Redraw();
    EXPECT_EQ(Count(m_map, kRed), kPixels);

    m_map.surface.Lose();
    m_map.surface.Initialize(nullptr);
    m_map->ResetRenderingArea();
    m_map.Settle();
    EXPECT_EQ(Count(m_map, kRed), kPixels);

    for (int64_t granted = 0; granted < 60; granted += 3) {
        // Drops what is loaded, so that the redraw under refusal has to load it again. The second
        // redraw has memory and must make up for whatever failed.
        GetData().ReloadSquares(false);
        {
            const HeapRefusal refusal(granted);
            Redraw();
        }
        Redraw();
        ASSERT_EQ(Count(m_map, kRed), kPixels) << granted;
    }
}

TEST_F(SatelliteData, FlightsNeedFewSquaresAndLeaveNothingBehind) {
    Write(0, 12, 1, kGreen);
    for (const bool tilted : {false, true}) {
        m_map.GetPreferences().Set3DMode(tilted, false, nullptr);
        std::set<size_t> memory;
        for (int32_t round = 0; round < 3; ++round) {
            Show(m_map, 70);
            // Measured at the same zoom each time. The first round is left out, because buffers
            // may still grow in it.
            if (round > 0) memory.insert(z48PMemMgr::Get().GetCurrent());
            for (const int32_t zoom : {30, 70}) {
                m_map->SetZoomLevel(zoom, true);
                while (m_map->IsAnimating()) {
                    m_map.phone.Tick(150);
                    // Holds in each frame of the flight, not only at its ends.
                    ASSERT_LT(GetView().squares.size(), 150u);
                }
            }
        }
        // The set is sorted, so this is the spread between the highest and the lowest figure. A
        // leak would raise it from round to round.
        EXPECT_LE(*memory.rbegin() - *memory.begin(), 4096u);
    }
    // The tilted flight comes last, and its view reaches far enough to hold distant squares.
    EXPECT_GT(std::ranges::count(GetView().squares, ERole::Distant, &TSatSquare::role), 0);
}

TEST_F(SatelliteData, AsksOnceForWhatIsMissingAndForTheTopOfItsZone) {
    m_map.Show(-35, 170, kZoom + 5);
    // A scene of its own records the requests, while the camera, the renderer and the folder are
    // those of the running engine. It is declared before data, which uses it to the end.
    TestSatelliteScene scene;
    scene.controller = z48GetSceneMgr()->GetController();
    scene.renderer = z48GetSceneMgr()->GetRenderer();
    scene.folder = &z48GetSceneMgr()->GetMaps().GetTilesFolder();
    scene.isOnline = true;
    CSatelliteData data(scene);
    // Clears the list first, so it holds the requests of this pass alone. The result tells whether
    // nothing was missing.
    const auto cull = [&] {
        bool complete = true;
        scene.requests.clear();
        data.Culling(scene.controller->GetClippedVisibleRect(), complete);
        return complete;
    };
    ASSERT_TRUE(data.Init(true));
    ASSERT_EQ(scene.requests.size(), 1u);
    EXPECT_EQ(scene.requests[0].size(), 10u);

    // What could not be sent must not count as asked, so the next pass has to ask for it.
    scene.canSend = false;
    cull();
    scene.canSend = true;
    EXPECT_FALSE(cull());
    ASSERT_EQ(scene.requests.size(), 1u);
    const std::vector<TSatSquareId> asked = scene.requests[0];
    EXPECT_EQ(asked.front(), TSatZoneLayout::GetZone(scene.view.squares.front().id).zone);
    // The request holds more than the squares in view, since the tops of their zones are asked for
    // as well, and these come first.
    EXPECT_GT(asked.size(), scene.view.squares.size());
    cull();
    EXPECT_TRUE(scene.requests.empty());
    // Cancelling forgets what was asked, so the same list goes out again.
    data.CancelRequests();
    cull();
    EXPECT_EQ(scene.requests.at(0), asked);

    // Created before the requests end, so that the pause after a refusal runs on this clock.
    TestClock clock;
    // The requests end without any data having come, which counts as a refusal.
    for (const TSatSquareId square : asked) data.OnRequestEnded(square);
    cull();
    EXPECT_TRUE(scene.requests.empty()) << "the server has just refused them";
    EXPECT_FALSE(data.HasPauseEnded());
    clock.AdvanceMs(60000);
    EXPECT_TRUE(data.HasPauseEnded());
    EXPECT_FALSE(data.HasPauseEnded()) << "that is told once";
    cull();
    EXPECT_EQ(scene.requests.at(0), asked);

    for (const TSatSquareId square : asked) {
        // Records without an image are enough to make the view complete, as they settle that there
        // is nothing to fetch.
        const std::string record = PackSatelliteSquare(square, {});
        recti changed;
        ASSERT_TRUE(
            data.AddSquareData({square, {reinterpret_cast<const uint8_t*>(record.data()), record.size()}}, changed));
        EXPECT_EQ(changed, square.GetSquareRect());
    }
    EXPECT_TRUE(cull() && scene.requests.empty());
    data.Init(false);
    EXPECT_EQ(scene.endedReplies, 1);
}

TEST_F(SatelliteData, WithoutHeightsThePicturesLieOnFlatGround) {
    Write(4, 4, 1, kGreen);
    // The border between the colours runs through the view, so a shift of the picture would change
    // many pixels.
    Write(kSquareLevel, kSquareLevel, 0, [](const vec2d& at) { return at.y > kOcean.y + 40000 ? kRed : kBlue; });
    Show(m_map);
    const std::vector<uint32_t> flat = m_map.surface.Read();
    // The cast gives both entries of the list the same type.
    for (const int32_t mode : {int32_t{SM_TERRAIN}, SM_TERRAIN | SM_IMAGERY}) {
        z48GetSceneMgr()->GetView()->SetSatelliteMode(mode);
        m_map.Settle();
        const std::vector<uint32_t> now = m_map.surface.Read();
        size_t other = 0;
        // Compares rounded colours, so only real changes count. Fewer than 200 of the 19200 pixels
        // may differ.
        for (size_t i = 0; i < kPixels; ++i) other += ToPure(now[i]) != ToPure(flat[i]);
        EXPECT_LT(other, 200u) << mode;
        // A mesh is there even without heights; it is merely flat.
        EXPECT_NE(GetData().GetTerrain().GetMeshAtPoint(kOcean), nullptr);
        EXPECT_EQ(GetData().GetTerrain().GetMaxElevation(), 0);
    }
}

TEST_F(SatelliteData, HillsHaveNoCracksWhereLevelsMeet) {
    Write(9, 12, 3, kGreen, GetTownPlace({0, 0}));
    // The first map is released before a larger one is made on the same phone, which keeps the
    // squares just written.
    m_map.Release();
    TestMap map(m_map.phone, 480, 320);
    z48GetSceneMgr()->GetView()->SetSatelliteMode(SM_TERRAIN | SM_IMAGERY);
    map.GetPreferences().Set3DMode(true, false, nullptr);
    map.GetPreferences().Set3DViewAngle(25);
    const CSatelliteTerrain& terrain = GetData().GetTerrain();
    std::set<int32_t> meshLevels;
    for (const int32_t zoom : {77, 79}) {
        // Four directions, 20, 110, 200 and 290 degrees, none along the edges of the squares.
        for (int32_t heading = 20; heading < 360; heading += 90) {
            map.ShowTown(zoom);
            map->Rotate(map.GetCentre(), heading, 0);
            map.Settle();
            // The uppermost 80 of the 320 rows are not counted below. In the rest a crack would
            // let pure black through.
            const std::vector<uint32_t> pixels = map.surface.Read();
            // Where the heights end the ground steps down by a metre, which lets a pixel through now and then.
            EXPECT_LE(std::count(pixels.begin() + 480 * 80, pixels.end(), 0u), 4) << zoom << " " << heading;
            EXPECT_GT(terrain.GetMaxElevation(), 0);
            const vec2i centre = z48GetSceneMgr()->GetController()->GetCentre();
            // The place goes into the first and the third coordinate. With the second at 0 it must
            // be seen, far away from the ground it must not.
            EXPECT_TRUE(terrain.IsPointVisible({centre.x, 0, centre.y}));
            EXPECT_FALSE(terrain.IsPointVisible({centre.x, 10000000, centre.y}));
            for (const TSatSquare& square : GetView().squares) {
                // Squares without data or with a flat mesh are left out, as they have no relief
                // that could tear.
                if (square.data && !square.data->GetMesh().IsFlat()) meshLevels.insert(square.id.GetLevel());
            }
        }
    }
    // Without hills on at least two levels there would have been no seam to look at.
    EXPECT_GE(meshLevels.size(), 2u);
}
