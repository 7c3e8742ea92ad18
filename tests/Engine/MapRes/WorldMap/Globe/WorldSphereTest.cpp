// The globe in the running engine.
#include "Engine/MapRes/WorldMap/Globe/WorldSphere.h"

#include "Engine/ApiImpl/RunningEngine.h"
#include "Engine/ApiImpl/Values/ApiContext.h"
#include "Engine/Camera/MapController.h"
#include "Engine/Managers/Labels/LabelMgr.h"
#include "Engine/Managers/Scene/SceneMgr.h"
#include "Engine/MapRes/WorldMap/WorldMap.h"
#include "Platform/Image/Offscreen.h"
#include "tests/support/Engine/TestMap.h"
#include "tests/support/HeapRefusal.h"

namespace {

// The tests take the globe for granted at 21 and below; above that the flat map may be shown
// instead. At 21 capitals are labelled, at 5 no label candidates remain.
constexpr int32_t kNearGlobe = 21, kFarGlobe = 5;  // zoom levels

// The pixel arithmetic in the fixture and the tests counts on a surface of 320 by 240.
class Globe : public testing::Test {
protected:
    static CSceneMgr& GetScene() { return *z48GetSceneMgr(); }
    static CWorldSphere& GetGlobe() { return GetScene().GetWorldMap().GetGlobe(); }
    // The inverse of ProjectPoint, in the same units of 100000 to a degree. value() throws where
    // the pixel has no place on the globe, so callers pass pixels within the disc.
    static vec2i FindPlace(const vec2i& pixel) {
        return GetGlobe().FindPlace(pixel, GetScene().GetController()->GetCentre()).value();
    }
    // Reads the label candidates of the last frame. The texts are copied into the map, so a result
    // can be compared with one from a later frame; of two capitals with one name the first stays.
    static std::map<std::u16string, vec2i> GetCapitals() {
        std::map<std::u16string, vec2i> capitals;
        for (const auto& label : GetScene().GetView()->labels.candidates.GetAll()) {
            if (label->kind == ELabelKind::Capital) capitals.emplace(label->text.View(), *label->position);
        }
        return capitals;
    }
    // Keeps labels off the whole screen, because their pixels would disturb the search for the
    // mark and the samples of red.
    void HideNames() { m_map.GetPreferences().SetNoLabelsRectangles(std::array{z48Api::TRect{0, 0, 320, 240}}); }
    void Redraw() {
        GetScene().RequestUpdateOfAllViews(SU_ALL);
        m_map.Tick(2);
    }
    // A red earth with one green square, two degrees wide.
    void MarkPlace(const vec2i& degrees) {
        z48POffscreen earth(512, 256, z48POffscreen::clrDepthRGB, z48POffscreen::typeMemory, z48POffscreen::clrTypeRGB,
                            1);
        for (int32_t i = 0; i < 512 * 256; ++i) {
            // Gives the centre of the texel in degrees, with row 0 in the north: i = 0 lies at
            // about -179.65, 89.65. The difference from the marked place follows from it.
            const vec2d off =
                vec2d((i % 512 + 0.5) * 360 / 512 - 180, 90 - (i / 512 + 0.5) * 180 / 256) - vec2d(degrees);
            uint8_t* const pixel = earth.GetBits() + 3 * i;
            // remainder() brings the difference in longitude into -180 to 180, so a mark on the
            // date line gets texels at both edges of the picture. For a place at 180 the first
            // column is off by -359.65, which becomes 0.35 and is green.
            pixel[1] = std::abs(std::remainder(off.x, 360)) < 1.5 && std::abs(off.y) < 1.5 ? 255 : 0;
            pixel[0] = 255 - pixel[1];
            pixel[2] = 0;
        }
        // The picture replaces the earth's texture on the phone, and the globe shows it only after
        // the reload. A failed ASSERT leaves just this helper, not the test that called it.
        ASSERT_TRUE(earth.SaveJPEG(z48PWString(z48PATextRef(m_earthFile)), 95));
        ASSERT_TRUE(GetGlobe().ReloadTextures());
    }
    // Returns the mean position of the green pixels, or (-1, -1) if there are none.
    vec2d FindMark() const {
        vec2d sum;
        int32_t count = 0, i = 0;
        for (const uint32_t color : m_map.surface.Read()) {
            // Red is the lowest byte, then come green and blue. Green must exceed the sum of both
            // others by more than 20, so the test depends on the hue more than on the light: green
            // 200 with red 40 counts, green 50 with red 40 does not.
            if ((color >> 8 & 0xFF) > (color & 0xFF) + (color >> 16 & 0xFF) + 20) {
                sum += vec2d(i % 320 + 0.5, i / 320 + 0.5);
                ++count;
            }
            ++i;
        }
        return count ? sum / static_cast<double>(count) : vec2d(-1, -1);
    }

    TestMap m_map;
    // Must be declared after m_map, from whose phone the path is made.
    const std::string m_earthFile = m_map.phone / "Data/Res/earth.stx";
};

}  // namespace

TEST_F(Globe, APlaceIsDrawnWhereTheProjectionSays) {
    HideNames();
    // Besides a plain and a turned view, the cases look across the date line, put the mark on the
    // seam of the texture at 180, and look over the pole from 80 to -100 degrees.
    const struct {
        vec2i place, centre;
        int32_t level, heading;
    } cases[] = {{{20, 55}, {7, 47}, kNearGlobe, 0},       {{20, 55}, {7, 47}, kNearGlobe, 70},
                 {{-170, -20}, {175, -10}, kNearGlobe, 0}, {{180, 5}, {-160, 0}, 15, 0},
                 {{-100, 78}, {80, 88}, kNearGlobe, 0},    {{-50, -30}, {-70, 0}, kFarGlobe, 0}};
    for (const auto& [place, centre, level, heading] : cases) {
        SCOPED_TRACE(testing::Message() << place.x << " " << heading);
        MarkPlace(place);
        // Show takes the latitude first, whereas the vectors hold the longitude in x.
        m_map.Show(centre.y, centre.x, level);
        GetScene().GetController()->SetHeading(static_cast<float>(heading), false, false);
        Redraw();
        const vec2i pixel = GetGlobe().ProjectPoint(place * 100000).value();
        EXPECT_LT((FindMark() - vec2d(pixel)).GetLength(), 2.5);
        EXPECT_EQ(GetGlobe().ProjectPoint(FindPlace(pixel)), pixel);
    }
    // The last mark lies at -50, -30. Its antipode is 130, 30, so the globe now turns exactly the
    // other side to the viewer.
    m_map.Show(30, 130, kFarGlobe);
    EXPECT_EQ(FindMark(), vec2d(-1, -1)) << "the far side is hidden";
}

TEST_F(Globe, TheSideThatFacesTheSunIsBright) {
    HideNames();
    // Brings in the red earth, so that the red channel tells the brightness alone.
    MarkPlace({0, 0});
    // It is noon at 75 degrees east.
    const auto getRed = [&](int32_t x, int32_t y) { return m_map.surface.GetPixel(x, y) & 0xFF; };
    // The centre is 80 degrees west of the noon meridian, so the right half is lit. At 155 it is
    // 80 degrees east of it, and the left half is.
    m_map.Show(0, -5, 15);
    EXPECT_GT(getRed(230, 100), getRed(90, 100) + 60);
    m_map.Show(0, 155, 15);
    EXPECT_GT(getRed(90, 100), getRed(230, 100) + 60);
    // Seen from 75 degrees north on the noon meridian, the sunlit south lies at the bottom, and
    // the upper sample lies towards the pole and the night beyond.
    m_map.Show(75, 75, 15);
    EXPECT_GT(getRed(160, 190), getRed(160, 50) + 60);
}

TEST_F(Globe, APlaceStaysUnderTheFinger) {
    const struct {
        vec2i centre, from, step;
    } cases[] = {{{7, 47}, {60, 60}, {12, 7}},   {{178, 0}, {260, 150}, {-14, -3}}, {{-179, -40}, {50, 200}, {15, -4}},
                 {{30, 75}, {170, 110}, {4, 4}}, {{30, 85}, {220, 60}, {-3, -2}},   {{0, -88}, {150, 200}, {-5, -2}}};
    for (const auto& [centre, from, step] : cases) {
        m_map.Show(centre.y, centre.x, kNearGlobe);
        const vec2i place = FindPlace(from);
        m_map->StartPanning(false);
        for (int32_t i = 1; i <= 10; ++i) {
            m_map->PanFromTo(from + step * (i - 1), from + step * i);
            m_map.Tick();
            // The place is compared with the finger's absolute position, not with the last step,
            // so rounding errors must not add up over the ten steps. In the first case the finger
            // goes from (60, 60) to (180, 130).
            ASSERT_LE(GetGlobe().ProjectPoint(place).value().GetDistance(from + step * i), 1)
                << centre.x << " " << centre.y << " " << i;
        }
        m_map->StopPanning();
    }
    m_map.Show(0, 0, kFarGlobe);
    // At this level the pixel (5, 5) lies outside the disc. A drag to the right must still turn
    // the centre to the west, to a negative longitude.
    m_map->PanFromTo({5, 5}, {15, 5});
    EXPECT_LT(GetScene().GetController()->GetCentre().x, 0) << "a finger beside it turns it, too";
}

// Java's drags come as steps, without a point.
TEST_F(Globe, AStepTurnsItAsFarAsTheFingerWent) {
    for (const int32_t level : {kNearGlobe, kFarGlobe, 0}) {
        for (const vec2i& step : {vec2i(12, 0), vec2i(-7, 15)}) {
            m_map.Show(47, 178, level);
            // What lies one step before the middle must arrive in the middle: for a step of (12,
            // 0) that is the place 12 pixels to its left.
            const vec2i middle = m_map.GetCentre(), place = FindPlace(middle - step);
            m_map->Pan(step.x, step.y);
            m_map.Tick();
            // If the place has gone out of sight, the corner (0, 0) stands in for it, which is too
            // far from the middle to pass.
            EXPECT_LE(GetGlobe().ProjectPoint(place).value_or(vec2i()).GetDistance(middle), 1) << level;
        }
    }
    m_map.Show(0, 0, kFarGlobe);
    m_map->Pan(5000, 0);
    // The centre must end between 20 and 90 degrees west, however long the step.
    EXPECT_NEAR(GetScene().GetController()->GetCentre().x, -5500000, 3500000) << "no further than to the rim";
}

TEST_F(Globe, FromAStreetToTheGlobeAndBackNothingJumps) {
    const vec2i town(720000, 4686000), north(720000, 4686000 + 500000), centre = m_map.GetCentre();
    for (const bool tilted : {false, true}) {
        m_map.GetPreferences().Set3DMode(tilted, false, nullptr);
        m_map.ShowTown(90);
        double before = 0;  // pixels from the town to the other place
        // The zoom level is the absolute value of the step, so the loop goes from 90 down to 0 and
        // up again. It takes single steps between -30 and 31, around the change to the globe, and
        // strides of 6 elsewhere; the way back runs 31, 37 and so on to 85.
        for (int32_t step = -90; step <= 90; step += std::abs(step) > 30 ? 6 : 1) {
            SCOPED_TRACE(testing::Message() << tilted << " " << step);
            m_map->SetZoomLevel(std::abs(step), false);
            m_map.Tick();
            const std::vector<uint32_t> pixels = m_map.surface.Read();
            // More than two colours show that something was drawn in this frame.
            ASSERT_GT(std::set(pixels.begin(), pixels.end()).size(), 2u);
            const bool isGlobe = GetScene().IsGlobeShown();
            ASSERT_TRUE(isGlobe || std::abs(step) > kNearGlobe);
            ASSERT_LE((isGlobe ? GetGlobe().ProjectPoint(town).value() : m_map.GetPixel(TestMap::GetTown()))
                          .GetDistance(centre),
                      1);
            // The scale is compared from level 15 to 30 and only without tilt. Setting it to zero
            // keeps the first step after a gap from being measured against a level far away.
            if (tilted || std::abs(step) > 30 || std::abs(step) < 15) {
                before = 0;
                continue;
            }
            const vec2i pixel = isGlobe ? GetGlobe().ProjectPoint(north).value()
                                        : GetScene().GetController()->GetScreenPoint(north * kFineUnits);
            const double now = centre.y - pixel.y;
            if (before > 0) {
                // From one level to the next the distance may change by a fifth at most, also
                // where the map gives way to the globe.
                ASSERT_NEAR(now / before, 1, 0.2);
            }
            before = now;
        }
        EXPECT_NE(GetScene().GetController()->IsTopDown(), tilted);
    }
}

TEST_F(Globe, NamesKeepToTheNearSideOfALargeGlobe) {
    m_map.Show(47, 7, kNearGlobe);
    const auto capitals = GetCapitals();
    ASSERT_TRUE(capitals.contains(u"Paris"));
    EXPECT_LT(capitals.at(u"Paris").x, 160);
    for (const auto& [name, pixel] : capitals) EXPECT_TRUE(GetGlobe().IsInsideGlobeDisc(pixel));
    // Created after the first frames, whose requests for memory are allowed. Drawing an unchanged
    // view again must not touch the heap.
    const HeapRequests requests;
    Redraw();
    EXPECT_EQ(requests.GetCount(), 0) << "a steady frame";

    // Paris lies between the two centres, 7 and -3 degrees, so it moves from the left half of the
    // screen to the right. The next view is centred on the antipode of the first.
    m_map.Show(47, -3, kNearGlobe);
    EXPECT_GT(GetCapitals().at(u"Paris").x, 160);
    m_map.Show(-47, -173, kNearGlobe);
    EXPECT_FALSE(GetCapitals().contains(u"Paris"));
    m_map.Show(47, 7, kFarGlobe);
    EXPECT_TRUE(GetScene().GetView()->labels.candidates.GetAll().empty());
}

TEST_F(Globe, NamesForWhichThereWasNoMemoryComeLater) {
    m_map.Show(47, 7, kNearGlobe);
    const auto capitals = GetCapitals();
    CWorldMap& world = GetScene().GetWorldMap();
    // Small grants are tried one by one, larger ones with growing gaps: 0, 1, 2, 3, 4, 6, 8, 11
    // and so on to 37.
    for (int64_t granted = 0; granted < 40; granted += 1 + granted / 4) {
        world.SetGlobe(false);
        try {
            // The refusal ends with the try block, so Redraw has memory again and must restore the
            // same names at the same pixels.
            const HeapRefusal refusal(granted);
            world.SetGlobe(true);
        } catch (const std::bad_alloc&) {
        }
        Redraw();
        ASSERT_EQ(GetCapitals(), capitals) << granted;
    }
}

TEST_F(Globe, EachViewHasItsOwn) {
    m_map.Show(47, 7, kNearGlobe);
    const std::vector<uint32_t> picture = m_map.surface.Read();
    {
        TestMap second(m_map.phone, 160, 120, &m_map);
        const std::vector<uint32_t> town = second.surface.Read();
        second.Show(-30, 140, kFarGlobe);
        second.ShowTown();
        // A trip to the globe must leave the town's picture unchanged to the pixel.
        EXPECT_EQ(second.surface.Read(), town);
        second.Show(-30, 140, kNearGlobe);
    }
    // The light depends on the time, so the clock goes back to its start before the pictures are
    // compared.
    m_map.phone.clock.SetWall(TestClock::kStart);
    m_map.Show(47, 7, kNearGlobe);
    EXPECT_TRUE(GetCapitals().contains(u"Paris"));
    EXPECT_LT(m_map.CountChangedPixels(picture), 320 * 240 / 10);  // the sun has moved
}

TEST_F(Globe, ComesBackAfterALostContextALackOfMemoryOrAMissingPicture) {
    HideNames();
    MarkPlace({10, 50});
    m_map.Show(47, 7, kNearGlobe);
    const vec2d mark = FindMark();
    // A globe without its texture gives (-1, -1) or a wrong place, so a mark near its old position
    // proves that the picture is back.
    const auto isBack = [&] {
        Redraw();
        return (FindMark() - mark).GetLength() < 1;
    };
    // ToggleBuffers runs after each round, so the same losses are tried with both settings and the
    // first one is restored at the end.
    for (int32_t home = 0; home < 2; ++home, GetGlobe().ToggleBuffers()) {
        m_map.surface.Lose();
        m_map.surface.Initialize(nullptr);
        m_map->ResetRenderingArea();
        EXPECT_TRUE(isBack());
        for (int64_t granted = 0; granted < 12; granted += 4) {
            // Without this release the textures would still be loaded and the refusal would meet
            // no loading.
            GetScene().ReleaseAllLoaded();
            {
                const HeapRefusal refusal(granted);
                Redraw();
            }
            ASSERT_TRUE(isBack()) << granted;
        }
    }
    const std::string small = m_map.phone / "Data/Res/earth_lq.stx";
    std::filesystem::remove(small);
    std::filesystem::rename(m_earthFile, m_earthFile + "-away");
    GetScene().ReleaseAllLoaded();
    EXPECT_FALSE(isBack());
    EXPECT_TRUE(m_map.phone.log.Has("World map rendering failed!"));
    // The marked picture returns under the name of the small one. The globe must fall back to it
    // and report the low quality, with the mark in its old place.
    std::filesystem::rename(m_earthFile + "-away", small);
    EXPECT_TRUE(GetGlobe().ReloadTextures() && GetGlobe().IsLowQuality() && isBack());

    std::filesystem::remove(small);
    EXPECT_FALSE(GetGlobe().ReloadTextures());
    EXPECT_EQ(z48GetEngineError().GetCode(), z48Api::KResourceMissing);
}
