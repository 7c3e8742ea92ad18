/*
 * Runs the world map against small map files written into a temporary folder, and against the one
 * of the sample card. A test builds a file with WorldMapWriter, opens it, points the view
 * somewhere and draws a frame, then compares pixels, labels, log lines or read attempts. A frame
 * is SelectLevel, Update and Render in that order, and labels are added separately afterwards. Map
 * and data live in the fixture and are reopened in place, so what a view, a square or the label
 * list remembers carries over between the steps of a test.
 */
#include "Engine/MapRes/WorldMap/WorldMap.h"

#include <filesystem>
#include <random>
#include <set>

#include "Engine/MapRes/WorldMap/WorldData.h"
#include "Platform/Core/Edition.h"
#include "Platform/Core/System.h"
#include "sample/card/LandPicture.h"
#include "sample/card/SampleCard.h"
#include "sample/card/WorldMapWriter.h"
#include "tests/support/CardAway.h"
#include "tests/support/Engine/TestRenderer.h"
#include "tests/support/Engine/TestSatelliteScene.h"
#include "tests/support/Engine/TestWorldScene.h"
#include "tests/support/HeapRefusal.h"
#include "tests/support/LostSector.h"
#include "tests/support/PrintText.h"
#include "tests/support/TempFolder.h"
#include "tests/support/TestClock.h"
#include "tests/support/card/ReadyCard.h"

namespace {

constexpr int32_t kDegree = 100000;
constexpr TRgba kLand = TestWorldScene::kLand, kWater = TestWorldScene::kWater, kBorder = TestWorldScene::kBorder;
// Squares of this level are 45 degrees wide and run eastwards in rows of eight from the
// south-west: 20 is row 2, column 4. So 19 lies west of it, 21 east, 12 south and 11 south-west.
constexpr uint32_t kSquare = 20;  // of the finest level, from 0 to 45 degrees both ways

vec2i At(int32_t longitude, int32_t latitude) {
    return vec2i(longitude, latitude) * kDegree;
}

// The first point is repeated at the end, which closes the ring.
std::vector<vec2i> Box(const vec2i& min, const vec2i& max) {
    return {min, {max.x, min.y}, max, {min.x, max.y}, min};
}

// Allows a difference of 12 in red, green and blue, since JPEG and blending do not keep colours
// exactly. The top byte is not compared.
bool IsAlike(TRgba a, TRgba b) {
    const auto differs = [&](int shift) { return std::abs(int(a >> shift & 0xFF) - int(b >> shift & 0xFF)) > 12; };
    return !differs(0) && !differs(8) && !differs(16);
}

// A land with a bay in the north, a lake, a named sea on top of it, a border and two cities. No triangles.
WorldMapWriter MakeSmallWorld() {
    WorldMapWriter map;
    map.header.flags = TWwmHeader::PlainLands;
    // The notch reaches down from the northern edge to (10, 10). At latitude 12 it spans 8 to 12
    // degrees, so (10, 12) is water and (7, 12) land.
    map.AddArea(WorldMapWriter::Lands, 0, kSquare,
                {.country = 5, .points = {At(14, 14), At(10, 10), At(6, 14), At(6, 6), At(14, 6), At(14, 14)}});
    const uint32_t lake = map.AddName({{"eng", u"Lake"}, {"deu", u"See"}}), sea = map.AddName({{"eng", u"Sea"}});
    map.AddArea(WorldMapWriter::Waters, 0, kSquare,
                {.points = Box(At(7, 7), At(9, 9)), .name = lake, .label = At(8, 8)});
    // This one has no name and lies on land, to show that such an area does not paint water.
    map.AddArea(WorldMapWriter::WaterNames, 0, kSquare, {.points = Box(At(12, 8), At(13, 10))});
    map.AddArea(WorldMapWriter::WaterNames, 0, kSquare,
                {.points = Box(At(10, 13), At(10, 13) + vec2i(4000, 4000)), .name = sea});
    map.AddArea(WorldMapWriter::Borders, 0, kSquare, {.points = {At(11, 6), At(11, 11)}});
    map.AddCity({5, At(10, 7), 2500000, true, map.AddName({{"eng", u"Near"}})});
    // In the same square as everything else but far from the usual view, so that being loaded and
    // being in sight can be told apart.
    map.AddCity({6, At(40, 40), 1000, false, map.AddName({{"eng", u"台北市"}})});
    return map;
}

// Small things are read by whole sectors. With this, pictures, cities and names have sectors of their own.
void AddFarCountry(WorldMapWriter& map) {
    const std::vector<vec2i> coast(3000, At(-100, -40));
    map.AddArea(WorldMapWriter::WaterNames, 2, map.GetSquare(2, coast[0]), {.points = coast});
    const uint32_t name = map.AddName({{"eng", u"Away"}});
    for (const vec2i& place : coast) map.AddCity({6, place, 1000, false, name});
    for (int32_t i = 0; i < 2000; ++i) map.AddName({{"eng", u"Nowhere"}});
}

class WorldMap : public RendererTest {
protected:
    WorldMap() {
        const z48PWString folder(z48PATextRef(m_folder / ""));
        z48Platform::GetSystem()->SetAppResBasePaths(folder, folder);
        // The map data has to hear from the renderer when its context goes, and is unregistered in
        // the destructor body, while m_map still exists.
        m_renderer.RegisterObserver(&m_data);
        Install("is not looked at yet", "earth.stx");
    }
    ~WorldMap() override { m_renderer.UnregisterObserver(&m_data); }

    void Install(const std::string& bytes, const std::string& name = "WWM.mmd") {
        ASSERT_TRUE(WriteCardFile(m_folder / ("Data/Res/" + name), bytes));
    }
    void Open(const std::string& bytes) {
        Install(bytes);
        ASSERT_TRUE(m_map.Init());
    }
    void OpenSample() { Open(ReadFile(GetSampleCardPath("Data/Res/WWM.mmd"))); }

    // Expects the update to finish at once. Tests that need squares loaded without drawing call
    // SelectLevel and Update themselves.
    void Frame() {
        bool complete = false;
        m_map.SelectLevel();
        EXPECT_TRUE(m_map.Update(complete) && complete);
        Draw([&] { EXPECT_TRUE(m_map.Render()); });
    }
    void Show(const vec2i& centre, double degrees) {
        m_world.Look(centre, degrees * kDegree);
        Frame();
    }
    // Reads the surface as last drawn but places the point with the current view, so a frame must
    // follow each change of view.
    TRgba GetColor(const vec2i& place) const {
        const vec2i pixel = m_world.MapToScreen(place);
        return m_surface.GetPixel(pixel.x, pixel.y);
    }
    // Returns the names in the whole list, not just those that this call added, so a repeated name
    // shows that something was labelled twice.
    std::u16string AddLabels() {
        m_map.AddLabels();
        std::u16string names;
        for (const TWorldLabel& label : m_world.labels) (names += label.name.View()) += u' ';
        return names;
    }

    TempFolder m_folder;
    TestWorldScene m_world{m_renderer, m_scene};
    TestSatelliteScene m_noSatellites;
    // Declared after the scenes that it is constructed with, and before the reference to its data.
    CWorldMap m_map{m_world, m_noSatellites};
    CWorldData& m_data = m_map.GetWorldData();
};

}  // namespace

TEST_F(WorldMap, TakesTheSmallFileWhereTheFullOneFails) {
    WorldMapWriter wide = MakeSmallWorld();
    wide.header.maxX = 1000000000;
    // The header then describes an earth that is too large, so the file is refused although its
    // contents are whole.
    wide.header.squareSize[0] = wide.header.squareSize[1] = wide.header.squareSize[2] = 50000000;
    const std::string good = MakeSmallWorld().Pack(), bad = good.substr(0, 100);
    const struct {
        std::string full, small;
        bool opens, isLowQuality;
        const char* error;
    } cases[] = {
        {good, good, true, false, nullptr},
        {bad, good, true, true, nullptr},
        {"", good, true, true, nullptr},
        {bad, "", false, false, "Unknown error"},
        {bad, "x", false, false, "Could not access version"},
        {wide.Pack(), "", false, false, "Opening world map file failed!"},
        {"", "", false, false, "Opening world map file failed!"},
    };
    for (const auto& test : cases) {
        SCOPED_TRACE(&test - cases);
        // Otherwise a file of the previous case would still be found.
        std::filesystem::remove_all(m_folder / "Data");
        if (!test.full.empty()) Install(test.full);
        if (!test.small.empty()) Install(test.small, "WWM_LQ.mmd");
        m_log.Clear();
        EXPECT_EQ(m_data.Reopen(), test.opens);
        EXPECT_EQ(m_data.IsLowQuality(), test.isLowQuality);
        // Where no error is expected, "rror" is sought, which matches both "Error" and "error".
        EXPECT_EQ(m_log.Count(test.error ? test.error : "rror"), test.error ? 1u : 0u);
        EXPECT_EQ(m_data.GetCountryAtPoint(At(10, 7), 0), test.opens ? 5 : -1);
        Show(At(10, 10), 12);
        EXPECT_EQ(GetColor(At(10, 7)), test.opens ? kLand : kWater);
    }
}

TEST_F(WorldMap, ChoosesTheLevelByTheHeight) {
    Open(MakeSmallWorld().Pack());
    const struct {
        double height;
        bool isTopDown;
        // The limits belong to the lower level: seen from straight above, 2000000 is still level 0
        // and one more is level 1. A tilted view changes at 1200000 already. Level 2 begins at
        // 6000000 itself.
        uint32_t level;
    } cases[] = {{2000000, true, 0},  {2000001, true, 1}, {1200000, false, 0},
                 {1200001, false, 1}, {5999999, true, 1}, {6000000, true, 2}};
    for (const auto& test : cases) {
        m_world.sight.height = test.height;
        m_world.sight.isTopDown = test.isTopDown;
        m_map.SelectLevel();
        EXPECT_EQ(m_world.view->level, test.level) << test.height;
    }

    WorldMapWriter single = MakeSmallWorld();
    single.header.flags |= TWwmHeader::SingleLevel;
    Open(single.Pack());
    m_map.SelectLevel();
    // The sight is still that of the last case, which gave level 2 before.
    EXPECT_EQ(m_world.view->level, 0u);
}

TEST_F(WorldMap, DrawsLandsWatersAndBorders) {
    Open(MakeSmallWorld().Pack());
    for (const bool deviceLines : {false, true}) {
        m_world.style.deviceLines = deviceLines;
        Show(At(10, 10), 12);
        EXPECT_EQ(GetColor(At(7, 12)), kLand);
        EXPECT_EQ(GetColor(At(10, 12)), kWater) << "the bay";
        EXPECT_EQ(GetColor(At(8, 8)), kWater) << "the lake";
        EXPECT_EQ(GetColor({1250000, 900000}), kLand) << "under a name";
        const vec2i pixel = m_world.MapToScreen(At(11, 8));
        int32_t width = 0;
        // Looks at nine pixels across the border, so both a line that is too wide and one that is
        // absent fail.
        for (int32_t x = -4; x <= 4; ++x) width += m_surface.GetPixel(pixel.x + x, pixel.y) == kBorder;
        EXPECT_EQ(width, 1) << deviceLines;
    }

    m_world.style.alpha = 128;
    Frame();
    EXPECT_TRUE(IsAlike(GetColor(At(7, 12)), z48MakeRgba(165, 190, 215)));
    // Back to opaque first, so that water here can only mean that the lands were left out for the
    // satellite picture.
    m_world.style.alpha = 255;
    m_world.satellite = true;
    Frame();
    EXPECT_EQ(GetColor(At(7, 12)), kWater);
}

// Lakes, borders and the coarser levels' coasts make a few pixels differ.
TEST_F(WorldMap, ShowsLandWhereThereIsACountry) {
    OpenSample();
    const struct {
        vec2i centre;
        double degrees;
        // The division below rounds down: with 80 rows of 107 samples, 8560 in all, a limit of 8
        // allows 77 wrong ones.
        size_t mostWrong;  // of a thousand
    } cases[] = {{At(10, 42), 20, 8},   {At(179, 66), 14, 8},  {At(-179, 66), 14, 8}, {At(-95, 70), 30, 15},
                 {At(120, 0), 100, 20}, {At(170, 0), 400, 20}, {At(-179, 0), 600, 20}};
    for (const auto& test : cases) {
        Show(test.centre, test.degrees);
        const std::vector<uint32_t> pixels = m_surface.Read();
        size_t wrong = 0, lands = 0, count = 0;
        for (int32_t y = 1; y < 240; y += 3) {
            for (int32_t x = 1; x < 320; x += 3, ++count) {
                // The mean of two opposite corners is the middle of the pixel, where its colour is
                // decided.
                vec2i place = (m_world.ScreenToMap({x, y}) + m_world.ScreenToMap({x + 1, y + 1})) / 2;
                // Views across the date line reach past the world box, where no country would be
                // found. One shift is enough for places less than a world width beyond it.
                if (place.x > kWorldBox.maxX) {
                    place.x -= kWorldWidth;
                } else if (place.x < kWorldBox.minX) {
                    place.x += kWorldWidth;
                }
                const bool isLand = m_data.GetCountryAtPoint(place, 0) >= 0;
                lands += isLand;
                // Wrong is land drawn as water as well as water drawn as something else.
                wrong += isLand == (pixels[static_cast<size_t>(y * 320 + x)] == kWater);
            }
        }
        EXPECT_LE(wrong * 1000 / count, test.mostWrong) << &test - cases;
        // Keeps a view that is nearly all sea from passing merely because few pixels can be wrong.
        EXPECT_GT(lands, 8 * wrong) << &test - cases;
    }
}

TEST_F(WorldMap, CoversLandsWithPicturesFromHighAbove) {
    const TestClock clock;
    // Each square of the finest level has a red of its own in its northern half, the one above them all a green.
    const auto paint = [](const vec2i& corner, int32_t side, uint32_t argb) {
        LandPicture picture(corner, side);
        picture.Paint(Box(corner + vec2i(0, side / 2), corner + vec2i(side, side)), argb);
        return picture.PackJpeg();
    };
    const auto red = [](uint32_t square) { return z48MakeRgba(square * 8, 0, 0); };
    constexpr TRgba kLandGreen = z48MakeRgba(0, 200, 0), kPaintedSea = z48MakeRgba(0xA9, 0xCB, 0xEA);
    WorldMapWriter map = MakeSmallWorld();
    // Without PlainLands the pictures are used.
    map.header.flags = 0;
    map.header.textureSide = LandPicture::kSide;
    for (const uint32_t square : {12u, 20u, 21u}) {
        // The red matches the lambda above: square 20 gives 160, square 21 gives 168.
        map.AddTexture(0, square, paint(map.GetCorner(0, square), 45 * kDegree, 0xFF000000 | square * 8 << 16));
    }
    map.AddTexture(0, 19, "no picture");
    map.AddTexture(1, 1, paint(At(0, -90), 180 * kDegree, 0xFF00C800));
    Open(map.Pack());

    Show(At(10, 10), 16);
    // This view is too close for pictures, so the plain colour shows.
    EXPECT_EQ(GetColor(At(10, 7)), kLand);
    Show(At(10, 20), 30);
    // The painted half of the square begins at 22.5 degrees north, so 30 is red and 15 is the sea
    // of the picture.
    EXPECT_TRUE(IsAlike(GetColor(At(10, 30)), red(20)) && IsAlike(GetColor(At(10, 15)), kPaintedSea));
    EXPECT_EQ(GetColor(At(8, 8)), kWater) << "the lake";
    Frame();
    // Square 19 comes into this view west of longitude 0. Drawing it again must not log its bad
    // picture again.
    EXPECT_EQ(m_log.Count("Error loading world texture for square 19!"), 1u);

    m_world.sight.isAtRest = false;
    Show(At(45, 10), 60);
    // While the view moves, the picture of the coarser level stands in for the finer ones.
    EXPECT_TRUE(IsAlike(GetColor(At(30, 30)), kLandGreen));
    m_world.sight.isAtRest = true;
    {
        const CardAway away(m_folder / "Data");
        // The finer pictures cannot be read now. The frame must still succeed, and the loop below
        // expects them once the card is back.
        Show(At(45, 10), 60);
    }
    for (const bool isContextLost : {false, true}) {
        if (isContextLost) {
            // The textures are gone with the context, so the pictures have to be made anew for the
            // next frame.
            m_surface.Lose();
            m_renderer.ResetContext();
            ASSERT_TRUE(m_renderer.InitRenderingAPI());
        }
        Show(At(45, 10), isContextLost ? 61 : 60);
        EXPECT_TRUE(IsAlike(GetColor(At(30, 30)), red(20)));
        EXPECT_TRUE(IsAlike(GetColor(At(60, 30)), red(21)));
        EXPECT_TRUE(IsAlike(GetColor(At(30, -10)), red(12)));
        EXPECT_TRUE(IsAlike(GetColor(At(60, -10)), kWater)) << "it has no picture";
    }

    const uint32_t variant = z48Platform::GetAppVariant();
    z48Platform::SetAppVariant(static_cast<uint32_t>(z48Platform::EEdition::Kvo));
    EXPECT_TRUE(m_data.Reopen());
    // The variant is global, so it is put back right after Reopen and before the checks. The data
    // keeps what it chose while opening.
    z48Platform::SetAppVariant(variant);
    Show(At(10, 20), 30);
    // Now the picture is cut to the shape of the lands: its sea colour fills the land at (10, 7),
    // and its red at (10, 30) is no longer drawn.
    EXPECT_TRUE(IsAlike(GetColor(At(10, 7)), kPaintedSea));
    EXPECT_EQ(GetColor(At(10, 30)), kWater) << "beside the land";
}

TEST_F(WorldMap, TakesTheSquaresOfTheCurrentMapFromItsOverlay) {
    Open(MakeSmallWorld().Pack());
    WorldMapWriter finer;
    // Lies in the bay, where the world map itself has water.
    finer.AddArea(WorldMapWriter::Lands, 0, kSquare, {.country = 9, .points = Box(At(9, 11), At(11, 13))});
    const std::string bytes = finer.Pack();
    const std::vector<uint8_t> overlay(bytes.begin(), bytes.end());
    CZ48MapInfo info;
    info.mapId = 77;
    info.detailedSquares = {{30, 25, kSquare, 3}};
    const auto showsOverlay = [&] {
        Show(At(10, 10), 12);
        // The overlay replaces the lands of the square and does not add to them, so one of the two
        // places is land and never both.
        EXPECT_NE(GetColor(At(10, 12)), GetColor(At(10, 7)));
        return GetColor(At(10, 12)) == kLand;
    };
    EXPECT_FALSE(showsOverlay());

    m_world.map = &info;
    m_world.overlay = overlay;
    m_data.UpdateMapSquares();
    EXPECT_TRUE(m_data.AttachMapOverlay(overlay));
    EXPECT_TRUE(showsOverlay());
    // The overlay changes what is drawn, while the country is still looked up in the world map.
    EXPECT_EQ(m_data.GetCountryAtPoint(At(10, 12), 0), -1);
    EXPECT_TRUE(m_data.Reopen() && showsOverlay());
    m_world.areMapAreasShown = false;
    EXPECT_FALSE(showsOverlay());
    m_world.areMapAreasShown = true;
    EXPECT_TRUE(showsOverlay());
    m_world.map = nullptr;
    m_data.UpdateMapSquares();
    EXPECT_FALSE(showsOverlay());
}

TEST_F(WorldMap, NamesWhatIsInSightOnce) {
    Open(MakeSmallWorld().Pack());
    m_world.sight.isAtRest = false;
    Show(At(10, 10), 12);
    // While the view moves, only cities are labelled; names of waters wait until it rests.
    EXPECT_EQ(AddLabels(), u"Near ");
    EXPECT_TRUE(m_world.labels[0].isCapital && m_world.labels[0].populationClass == 25);
    m_world.sight.isAtRest = true;
    m_world.language.language = TLanguageCode::Pack("deu");
    // The sea has no German name and falls back to the English one. "Near" is not added again, as
    // it is marked as labelled.
    ASSERT_EQ(AddLabels(), u"Near See Sea ");
    EXPECT_EQ(m_world.labels[1].position, At(8, 8));
    EXPECT_EQ(m_world.labels[2].position, At(10, 13) + vec2i(2000, 2000));

    const TWorldLabel sea = m_world.labels[2];
    ASSERT_TRUE(m_data.IsSquareElementVisible(sea.square, ESquareList::Waters, sea.element));
    // Element 1 is the city at (40, 40), which is loaded with the square but outside the view.
    EXPECT_FALSE(m_data.IsSquareElementVisible(sea.square, ESquareList::Cities, 1));
    EXPECT_EQ(m_data.GetSquareAreaPoints(sea.square, ESquareList::Waters, sea.element)[0], At(10, 13));
    const auto isLabelled = [&] {
        return std::ranges::any_of(m_world.view->squares, [&](const CVisibleSquare& square) {
            return square.GetIndex() == sea.square && square.IsLabelled(ESquareList::Waters, sea.element);
        });
    };
    EXPECT_TRUE(isLabelled());
    m_data.ClearSquareElementLabelled(sea.square, ESquareList::Waters, sea.element);
    EXPECT_FALSE(isLabelled());
    m_data.SetSquareElementLabelled(sea.square, ESquareList::Waters, sea.element);
    EXPECT_EQ(AddLabels(), u"Near See Sea ");
    m_data.ClearSquareElementLabelled(sea.square, ESquareList::Waters, sea.element);
    // Clearing the mark is what allows a second label. The set mark above prevented it.
    EXPECT_EQ(AddLabels(), u"Near See Sea Sea ");

    // Another view has labels of its own; close to the ground none for waters.
    TWorldView other;
    m_world.view = &other;
    Show(At(9, 8), 3.7);
    EXPECT_EQ(AddLabels(), u"Near ");
    Show(At(40, 40), 3);
    EXPECT_EQ(AddLabels(), u"Near 台北市 ");
    EXPECT_EQ(m_world.labels[1].mode, TWorldLabel::EMode::TaipeiWithoutMap);

    CZ48MapInfo info;
    info.countries = {5};
    m_world.map = &info;
    // Reset and the emptied list make sure that neither old marks nor old names decide the result,
    // but the countries of the current map.
    m_map.Reset();
    m_world.labels.clear();
    Show(At(9, 8), 3.7);
    EXPECT_EQ(AddLabels(), u"") << "the map names it";
}

TEST_F(WorldMap, HasItsNamesAndPicturesOnceTheCardIsBack) {
    TestClock clock;
    WorldMapWriter map = MakeSmallWorld();
    map.header.flags = 0;
    map.header.textureSide = LandPicture::kSide;
    LandPicture picture(At(0, 0), 45 * kDegree);
    picture.Paint(Box(At(0, 0), At(45, 45)), 0xFF00C800);
    map.AddTexture(0, kSquare, picture.PackJpeg());
    AddFarCountry(map);
    Open(map.Pack());
    m_world.Look(At(10, 20), 30 * kDegree);
    bool complete = false;
    m_map.SelectLevel();
    // Loads the square while the card is there. Its names and its picture are read only later,
    // which is what the next block prevents.
    EXPECT_TRUE(m_map.Update(complete));
    {
        const CardAway away(m_folder / "Data");
        EXPECT_EQ(AddLabels(), u"");
        EXPECT_FALSE(m_map.RebuildGlobeLabels());
        Frame();
        EXPECT_EQ(GetColor(At(10, 30)), kWater);
    }
    // Time has to pass before the failed reads are tried again.
    clock.AdvanceMs(1000);
    EXPECT_EQ(AddLabels(), u"Near Lake Sea ");
    Frame();
    EXPECT_TRUE(IsAlike(GetColor(At(10, 30)), z48MakeRgba(0, 200, 0)));
}

TEST_F(WorldMap, LacksOnlyTheNamesOfALostSector) {
    WorldMapWriter map = MakeSmallWorld();
    const uint32_t last = map.AddName({{"eng", u"Last"}});
    // The filler puts "Far" into another sector than the earlier names, so that one can be lost
    // without the other.
    for (int32_t i = 0; i < 2000; ++i) map.AddName({{"eng", u"Nowhere"}});
    map.AddCity({5, At(10, 12), 1000, true, map.AddName({{"eng", u"Far"}})});
    map.AddCity({5, At(12, 12), 1000, true, last});
    // Three more squares with a city of the same name, at 55, 100 and 145 degrees east. A lost
    // sector then concerns several squares at once.
    for (int32_t i = 1; i < 4; ++i) map.AddCity({5, At(10 + 45 * i, 12), 1000, false, last});
    AddFarCountry(map);
    const std::string bytes = map.Pack();
    TestClock clock;
    std::set<std::u16string> seen, capitals;
    for (size_t sector = 0; sector < bytes.size(); sector += LostSector::kSize) {
        Open(bytes);
        m_world.labels.clear();
        m_world.Look(At(10, 10), 30 * kDegree);
        bool complete = false;
        m_map.SelectLevel();
        // The squares are loaded before the sector is lost, so the loss can only hit what the
        // labels read.
        EXPECT_TRUE(m_map.Update(complete));

        LostSector lost(m_folder / "Data/Res/WWM.mmd", static_cast<int64_t>(sector));
        lost.MakeSlow(clock, 1000);
        for (int32_t frame = 0; frame < 3; ++frame) AddLabels();
        EXPECT_LE(lost.CountAttempts(), 1) << "nobody waits for it again and again";
        seen.insert(AddLabels());
        z48std::vector<TWorldLabel> read;
        const int32_t attempts = lost.CountAttempts();
        m_data.ReadAllCities(read);
        // One further attempt is allowed for the whole list: the squares must share the failure
        // and not each run into it.
        EXPECT_LE(lost.CountAttempts(), attempts + 1) << "however many squares lie on it";
        std::u16string names;
        for (const TWorldLabel& capital : read) (names += capital.name.View()) += u' ';
        capitals.insert(names);
    }
    // The first string is seen when the sector of "Far" is lost, the second when that of the other
    // names is.
    EXPECT_TRUE(seen.contains(u"Near Last Lake Sea ") && seen.contains(u"Far "));
    EXPECT_TRUE(capitals.contains(u"Near Last "));
}

TEST_F(WorldMap, KeepsNoFrameWaitingForTheLandsOfALostSector) {
    WorldMapWriter map = MakeSmallWorld();
    std::vector<vec2i> coast;  // takes several sectors
    // A zigzag half a degree long, away from the places whose colours are checked.
    for (int32_t i = 0; i < 5000; ++i) coast.push_back(At(2, 3) + vec2i(i * 10, i % 2 * 1000));
    coast.push_back(coast.front());
    map.AddArea(WorldMapWriter::Lands, 0, kSquare, {.country = 5, .points = coast});
    const std::string bytes = map.Pack();
    TestClock clock;
    size_t lostSectors = 0;
    for (size_t sector = 0; sector < bytes.size(); sector += LostSector::kSize) {
        Open(bytes);
        {
            LostSector lost(m_folder / "Data/Res/WWM.mmd", static_cast<int64_t>(sector));
            lost.MakeSlow(clock, 1000);
            // Unlike the names above, the sector is lost before the square is loaded, and each of
            // the five frames must still complete.
            for (int32_t frame = 0; frame < 5; ++frame) Show(At(10, 10), 12);
            EXPECT_LE(lost.CountAttempts(), 1) << sector;
            if (lost.CountAttempts() > 0) ++lostSectors;
        }
        // By now the sector can be read again, and after this wait the lands have to be loaded
        // without reopening the file.
        clock.AdvanceMs(20'000);
        Show(At(10, 10), 12);
        EXPECT_EQ(GetColor(At(10, 7)), kLand) << sector;
    }
    // Proves that the loop really met sectors that the lands are read from, as otherwise the limit
    // of one attempt would hold for nothing.
    EXPECT_GT(lostSectors, 2u);
}

TEST_F(WorldMap, FindsTheMapForAPlaceThatTheCurrentOneLacks) {
    Open(MakeSmallWorld().Pack());
    Show(At(10, 7), 12);
    m_world.mapIndex = 3;
    EXPECT_EQ(m_map.FindMapForCountryAt(false), 3);
    CZ48MapInfo info;
    info.rect = {At(0, 0), At(20, 20)};
    m_world.map = &info;
    // The rectangle of the current map contains the centre of the view, so no other map is
    // offered.
    EXPECT_EQ(m_map.FindMapForCountryAt(false), -1);
}

TEST_F(WorldMap, SharesSquaresBetweenViewsUntilTheLastOneLeaves) {
    Open(MakeSmallWorld().Pack());
    Show(At(10, 10), 12);
    const CSquareData* const square = &m_data.FindVisibleSquare(kSquare)->GetData();
    {
        TWorldView other;
        m_world.view = &other;
        Show(At(12, 12), 5);
        // The same address means that the second view uses the loaded data instead of reading its
        // own copy.
        EXPECT_EQ(&m_data.FindVisibleSquare(kSquare)->GetData(), square);
        // The other view leaves the square and then ends its life, while the first one still holds
        // it.
        Show(At(100, 10), 70);
    }
    m_world.view = &m_world.ownView;
    m_world.Look(At(10, 10), 12 * kDegree);
    // Drawn without an update on purpose: the land can only appear if the square was kept.
    Draw([&] { m_map.Render(); });
    EXPECT_EQ(GetColor(At(10, 7)), kLand);
}

TEST_F(WorldMap, LeavesOutADamagedSquareAndSaysSoOnce) {
    WorldMapWriter map = MakeSmallWorld();
    map.header.flags |= TWwmHeader::HasTriangles;  // which the lands of the first square lack
    map.AddArea(WorldMapWriter::Lands, 0, 19, {.country = 6});
    map.AddArea(WorldMapWriter::Lands, 0, 11, {.country = 7});
    // The end lies beyond the earth, which makes the whole square invalid, its good land included.
    map.AddArea(WorldMapWriter::Borders, 0, 11, {.points = {At(-1, -1), At(2000, 0)}});
    Open(map.Pack());
    Show(At(2, 2), 15);
    // A second frame, so that a message repeated with each frame would be counted.
    Frame();
    EXPECT_EQ(GetColor(At(-2, 2)), kLand);
    EXPECT_EQ(GetColor(At(7, 7)), kWater);
    EXPECT_EQ(GetColor(At(-2, -2)), kWater);
    EXPECT_EQ(m_log.Count("Could not load lands data"), 1u);
    EXPECT_EQ(m_log.Count("reaches beyond the earth"), 1u);
    // The cities and waters belong to the square that was left out.
    EXPECT_EQ(AddLabels(), u"");
}

TEST_F(WorldMap, SurvivesBytesChangedAnywhere) {
    const std::string good = MakeSmallWorld().Pack();
    // The fixed seed makes the same changes in each run, so a failing round can be repeated.
    std::mt19937 random(3);
    for (int round = 0; round < 150; ++round) {
        std::string bytes = good;
        // In turns the grid, with the flags, and what follows the header.
        const size_t first = round % 2 ? 4 : sizeof(TWwmHeader) - 4, count = round % 2 ? 68 : good.size() - first;
        for (int i = 0; i < 2; ++i) bytes[first + random() % count] = static_cast<char>(random());
        Install(bytes);
        // May fail or succeed, depending on the bytes. Drawing and asking for a country must work
        // either way.
        m_data.Reopen();
        Show(At(10, 10), round % 3 ? 12 : 70);
        AddLabels();
        int32_t distance = 0;
        EXPECT_LT(m_data.GetNearestCountry(At(10, 12), distance), CZ48WWmInfo::eID_LastCountry);
    }
}

TEST_F(WorldMap, NeedsNoMemoryAtRestAndNoMoreForRoaming) {
    OpenSample();
    const auto roam = [&] {
        // Goes once around the earth in steps of 15 degrees, with widths from 8 to 256, so that
        // squares of different levels come and go.
        for (int32_t step = 0; step < 24; ++step) Show(At(step * 15 - 180, step % 5 * 30 - 60), 8 << step % 6);
        // Ends at the same view each time, so that the two amounts of memory can be compared.
        Show(At(8, 47), 30);
        return z48PMemMgr::Get().GetCurrent();
    };
    const size_t memory = roam();
    EXPECT_EQ(roam(), memory);

    const HeapRequests requests;
    // A thousandth of a degree further: the view differs, but nothing new has to be loaded.
    Show(At(8, 47) + vec2i(100, 0), 30);
    EXPECT_EQ(requests.GetCount(), 0);
}
