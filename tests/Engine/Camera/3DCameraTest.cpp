/*
 * Checks the map camera: how it turns pixels into places and back, what its frustum holds, how far
 * it may move and turn, and that a drawn grid lies where it says. Most tests put the camera
 * somewhere with Place, which ends with an update, and then compare two ways to the same answer.
 * Positions come in map units or in fixed form with 32 steps to a unit. The x axis runs east and
 * wraps at the date line, y is the height and z runs north.
 */
#include "Engine/Camera/3DCamera.h"

#include <gtest/gtest.h>

#include <numbers>
#include <random>

#include "Platform/Geometry/LongitudeScale.h"
#include "tests/support/Engine/TestRenderer.h"
#include "tests/support/TempFolder.h"

namespace {

using TAxe = C3DCamera::TAxe;

constexpr double kRadiansPerDegree = std::numbers::pi / 180;
constexpr int32_t kWidth = 800, kHeight = 480;
constexpr TRgba kYellow = z48MakeRgba(255, 255, 0);

// Looks down by the pitch in the direction of the heading.
void Place(C3DCamera& camera, const vec3d& place, double pitch = 90, double heading = 0) {
    // Starts from the overview each time, so a camera that is placed twice keeps no rotation from
    // the first time.
    camera.SetOverview();
    camera.SetViewport(kWidth, kHeight);
    if (pitch == 90) {
        camera.SetTopDown();
    } else {
        camera.ClearTopDown();
    }
    // The overview looks straight down, which is a pitch of 90, so only the difference is turned:
    // a pitch of 60 turns by -30 degrees.
    camera.Rotate((pitch - 90) * kRadiansPerDegree, TAxe::X);
    camera.Rotate(heading * kRadiansPerDegree, TAxe::Y);
    camera.SetPosition(place);
    // Last, so that it works with the final viewport, angles and position.
    camera.Update();
}

// The larger of the two differences, not the straight line: (3, 1) is 3 away from (0, 0). A limit
// of 1 thus allows the eight neighbours of a pixel.
int32_t GetDistance(const vec2i& a, const vec2i& b) {
    return std::max(std::abs(a.x - b.x), std::abs(a.y - b.y));
}

}  // namespace

TEST(Camera, LooksDownFromTheOverview) {
    C3DCamera camera;
    camera.SetOverview();
    camera.SetViewport(kWidth, kHeight);
    camera.Update();
    // 32 steps to a map unit put the overview 1000000 units above the ground.
    EXPECT_EQ(camera.GetPositionFixed(), vec3i(0, 32000000, 0));
    EXPECT_FLOAT_EQ(camera.GetAngles().x, 90);
    EXPECT_TRUE(camera.IsHeadingZero());
    EXPECT_TRUE(camera.IsTopDown());
    EXPECT_LT(camera.GetAxis(TAxe::Y).Distance({0, 0, 1}), 1e-6);
    EXPECT_LT(camera.GetAxis(TAxe::Z).Distance({0, -1, 0}), 1e-6);
    EXPECT_DOUBLE_EQ(camera.GetLongitudeScale(), 0.8);
    // Only x is stretched by the longitude scale: 80 / 0.8 = 100, while 7 stays.
    EXPECT_EQ(camera.UncompressOffset({80, 7}), vec2i(100, 7));
    EXPECT_NE(camera.GetLastChanges(), 0u);

    // North is at the top, east at the right.
    EXPECT_EQ(camera.WorldToScreen({0, 0}), vec2i(kWidth / 2, kHeight / 2));
    EXPECT_GT(camera.WorldToScreen({5000, 0}).x, kWidth / 2);
    EXPECT_LT(camera.WorldToScreen({0, 5000}).y, kHeight / 2);

    // Nothing has changed since the first update, so the second has nothing to report.
    camera.Update();
    EXPECT_EQ(camera.GetLastChanges(), 0u);
}

// The promise that everything else on the map builds on: what a pixel shows lies under that pixel, wherever the camera
// stands.
TEST(Camera, FindsTheSamePixelAgain) {
    // The fixed seed gives the same cases in every run, so the case number in a message leads back
    // to the failure.
    std::mt19937 random(48);
    const auto between = [&](double min, double max) { return std::uniform_real_distribution(min, max)(random); };
    // The date line is at 18000000 to both sides, so two of the places have it within 10 units.
    constexpr vec2i kPlaces[] = {{0, 0},          {1320000, 5250000},  {17999990, -1600000}, {-17999990, 6600000},
                                 {2500, 8999000}, {-7000000, -8999000}};
    int32_t onGround = 0;
    for (int32_t i = 0; i < 3000; ++i) {
        const vec2i place = kPlaces[i % std::size(kPlaces)];
        // Even steps in the logarithm give low heights as many cases as great ones. Drawn evenly,
        // hardly one height would be below 1000, where rounding matters most.
        const double height = std::exp(between(std::log(3), std::log(3000000)));
        // The remainders by 2 and by 3 combine freely, so straight and tilted views both occur
        // with and without a heading.
        const double pitch = i % 2 ? 90 : between(12, 89), heading = i % 3 ? between(0, 360) : 0;
        C3DCamera camera;
        camera.SetProjectionAngles(25, 35, 20, 40, 1, 100);
        Place(camera, vec3d(place.x, height, place.y), pitch, heading);
        const vec2i pixel(static_cast<int32_t>(between(0, kWidth)), static_cast<int32_t>(between(0, kHeight)));
        vec3i point;
        ASSERT_TRUE(camera.TransformToWorldS(pixel, point));
        const C3DCamera::TRay ray = camera.GetRay(pixel);
        if (ray.far.y > 0) continue;  // beyond what is drawn
        ++onGround;

        // The point is rounded to 1/32 map unit. Low down, that may be several pixels.
        const double depth = camera.GetViewDepth(vec3d(point) * (1.0 / 32));
        // At a depth of 800 a pixel counts as 0.9 units and the tolerance stays 1. At a depth of 8
        // it is 0.009 units, 0.05 / 0.009 is 5.6, and the tolerance grows to 6.
        const double pixelSize = depth * 0.9 / kWidth;
        const int32_t tolerance = 1 + static_cast<int32_t>(0.05 / pixelSize);
        const std::string test = "height " + std::to_string(height) + ", pitch " + std::to_string(pitch) +
                                 ", heading " + std::to_string(heading) + ", case " + std::to_string(i);
        ASSERT_LE(GetDistance(camera.WorldToScreenConst({point.x, point.z}), pixel), tolerance) << test;
        vec2i onMap;
        ASSERT_TRUE(camera.TransformToWorld2D(pixel, onMap));
        const vec2i fast = camera.WorldToScreen(onMap), exact = camera.ProjectToScreen({onMap.x, 0, onMap.y});
        ASSERT_LE(GetDistance(fast, exact), 1) << test;
        // Half the fixed precision, 16 steps to a unit, has to hit the very same pixel.
        ASSERT_EQ(camera.ProjectToScreenHalf({onMap.x * 16, 0, onMap.y * 16}), exact) << test;
        // A float holds every whole number only up to 16777216, and some places lie beyond. The
        // integer way gets the point already rounded, so that both project the same place.
        const vec3 rounded(onMap.x, 0, onMap.y);
        ASSERT_EQ(camera.ProjectToScreenF(rounded), camera.ProjectToScreen(vec3i(rounded))) << test;
        // This point is in whole map units, which is coarser than before: with pixels of 0.5
        // units, 1 + 2 / 0.5 = 5 pixels are allowed.
        ASSERT_LE(GetDistance(exact, pixel), 1 + static_cast<int32_t>(2 / pixelSize)) << test;
    }
    // Keeps the test from passing because nearly all rays were skipped.
    EXPECT_GT(onGround, 2000);
}

TEST(Camera, SeesInItsFrustumWhatIsOnTheScreen) {
    std::mt19937 random(7);
    const auto between = [&](double min, double max) { return std::uniform_real_distribution(min, max)(random); };
    for (const auto& [pitch, heading] : {std::pair(90, 0), {90, 70}, {60, 30}, {25, 200}, {10, 359}}) {
        C3DCamera camera;
        camera.SetProjectionAngles(25, 35, 20, 40, 1, 100);
        Place(camera, {17900000, 2000, 6000000}, pitch, heading);
        const C3DFrustum& frustum = camera.GetFrustum();
        // The matrix expects points in fixed steps, relative to the ground below the camera: x and
        // z are taken off, the height is not.
        const auto toPixel = [&](const vec3d& point) {
            const vec3d offset = point - vec3d(camera.GetPosition().x, 0, camera.GetPosition().z);
            return camera.ProjectWithMatrix(vec3(offset * 32), camera.GetMatrix());
        };
        for (size_t corner = 0; corner < 8; ++corner) {
            // The bits of the corner's number tell its side: without AtLeft it is at the right
            // edge, with AtBottom at the lower one.
            const vec2i edge(corner & C3DFrustum::AtLeft ? 0 : kWidth, corner & C3DFrustum::AtBottom ? kHeight : 0);
            EXPECT_LE(GetDistance(toPixel(frustum.GetCorner(corner)), edge), 1) << corner;
        }
        int32_t inside = 0;
        for (int32_t i = 0; i < 2000; ++i) {
            const C3DCamera::TRay ray = camera.GetRay({static_cast<int32_t>(between(-200, kWidth + 200)),
                                                       static_cast<int32_t>(between(-200, kHeight + 200))});
            // 0 is the near plane and 1 the far one, so some points lie before the first or behind
            // the second.
            const double share = between(-0.2, 1.2);
            vec3d point = ray.near + (ray.far - ray.near) * share;
            // The ray has its x offset in scaled form, while the frustum takes map units. With a
            // scale of 0.5 an offset of 100 becomes 200.
            point.x = camera.GetPosition().x + (point.x - camera.GetPosition().x) / camera.GetLongitudeScale();
            const vec2i pixel = toPixel(point);
            const bool isOnScreen = recti(1, 1, kWidth, kHeight).Contains(pixel);
            // The two rectangles differ by one pixel at each side. Where they disagree, rounding
            // to whole pixels decides, and the point is left out.
            if (isOnScreen != recti(0, 0, kWidth + 1, kHeight + 1).Contains(pixel)) continue;  // on the very edge
            const bool isInside = isOnScreen && share > 0 && share < 1;
            EXPECT_EQ(frustum.IsInside(point), isInside) << pixel.x << ", " << pixel.y << ' ' << share;
            inside += isInside;
        }
        EXPECT_GT(inside, 300);
    }
}

TEST(Camera, ClipsToWhatItSeesAndToWhatItSaw) {
    C3DCamera camera;
    Place(camera, {0, 1000, 0});
    camera.EnableSecondaryFrustum(true);
    // Starts right below the camera and leaves the view to the east, so only its far end is cut.
    const vec3d line[] = {{0, 0, 0}, {100000, 0, 0}};
    z48std::vector<vec3d> clipped;
    ASSERT_TRUE(camera.ClipToMainFrustum(line, false, clipped));
    ASSERT_EQ(clipped.size(), 2u);
    EXPECT_LE(std::abs(camera.WorldToScreen(vec2i(vec2d(clipped[1].x, clipped[1].z))).x - kWidth), 1);
    // Kept aside, because the next calls write into the same vector.
    const vec3d edge = clipped[1];
    Place(camera, {50000, 1000, 50000});
    camera.ClipToMainFrustum(line, false, clipped);
    EXPECT_TRUE(clipped.empty());
    // The secondary frustum still holds the view from before the move and cuts the line at the
    // same point, while the main one sees nothing of it.
    ASSERT_TRUE(camera.ClipToSecondaryFrustum(line, false, clipped));
    EXPECT_LT(clipped.at(1).Distance(edge), 1e-6);
}

TEST(Camera, AnswersForTheSky) {
    C3DCamera camera;
    Place(camera, {1000000, 500, 5000000}, 15);
    vec3 point;
    EXPECT_TRUE(camera.TransformToWorld({kWidth / 2, 0}, point));
    EXPECT_GT(point.z, 5000000);
    Place(camera, {1000000, 500000, 8900000}, 0);
    EXPECT_TRUE(camera.TransformToWorld({kWidth / 2, 0}, point));
    // A level view has no ground at the top of the screen. The answer is then limited to the
    // northern bound, which is 345600000 / 32.
    EXPECT_EQ(point.z, 10800000);
    // The plane at 600000 is above the camera at 500000, and the lowest pixel looks down, so they
    // never meet. The point is then filled with the largest value of its type.
    EXPECT_FALSE(camera.TransformToWorld({kWidth / 2, kHeight}, point, 600000));
    EXPECT_EQ(point.x, std::numeric_limits<float>::max());
    vec2i place;
    EXPECT_FALSE(camera.TransformToWorldS2D({0, kHeight}, place, 600000));
    EXPECT_EQ(place.x, std::numeric_limits<int32_t>::max());
}

TEST(Camera, StaysInItsBounds) {
    C3DCamera camera;
    Place(camera, {0, 1000, 0});
    // In fixed steps: x wraps at 576000000, so 5 too many end up 5 past the other side. The height
    // stays between 64 and 1920000000, and z may go further when the view is not straight down.
    // For the largest integer one turn back would still leave 995483647, so it is cut to the limit
    // instead.
    const struct {
        vec3i place, expected;
        bool topDown;
    } cases[] = {
        {{576000005, 64, 0}, {-575999995, 64, 0}, true},
        {{-576000005, 64, 0}, {575999995, 64, 0}, true},
        {{5, 0, 400000000}, {5, 64, 288000000}, true},
        {{5, 2000000000, -400000000}, {5, 1920000000, -345600000}, false},
        {{std::numeric_limits<int32_t>::max(), 64, 0}, {576000000, 64, 0}, true},
    };
    for (const auto& test : cases) {
        test.topDown ? camera.SetTopDown() : camera.ClearTopDown();
        EXPECT_EQ(camera.ClampToBounds(test.place), test.expected) << test.place.x << " " << test.place.z;
    }

    // Without bounds the update brings it back to this side of the date line.
    camera.SetPositionFixed({576000001, 3200, 0}, {}, false);
    camera.Update();
    EXPECT_EQ(camera.GetPositionFixed().x, -575999999);

    camera.LockHeight(true);
    camera.SetPosition({7, 9999, 7});
    // The locked height stays at 3200 whatever is asked for, while x and z follow: 7 * 32 = 224.
    EXPECT_EQ(camera.GetPositionFixed(), vec3i(224, 3200, 224));
    camera.Move(10, TAxe::Y);  // to the top of the screen, which is north
    EXPECT_EQ(camera.GetPositionFixed(), vec3i(224, 3200, 544));
    EXPECT_EQ(camera.GetPreviousPosition(), vec3i(224, 3200, 224));
    camera.MoveAlong(-10, {0, 0, 1});
    EXPECT_EQ(camera.GetPositionFixed(), vec3i(224, 3200, 224));
}

TEST(Camera, TurnsWithinItsLimits) {
    C3DCamera camera;
    Place(camera, {0, 1000, 0});
    // The limits are in degrees but Rotate takes radians. The turn by -2 is about -115 degrees and
    // stops at 20, the one by 5 stops at 90.
    camera.SetAngleLimits({{20, -360, -360}, {90, 360, 360}});
    camera.Rotate(-2, TAxe::X);
    EXPECT_NEAR(camera.GetAngles().x, 20, 1e-4);
    camera.Rotate(5, TAxe::X);
    EXPECT_NEAR(camera.GetAngles().x, 90, 1e-4);
    camera.Rotate(-1, TAxe::X);
    // Five turns of 100 degrees are 500, which is 140 after a full circle.
    for (int32_t i = 0; i < 5; ++i) camera.Rotate(100 * kRadiansPerDegree, TAxe::Y);
    EXPECT_NEAR(camera.GetAngles().y, 140, 1e-3);
    const z48PQuaternion<float> before = camera.GetOrientation();
    // Clears the changes so far, so that the flag below comes from the turn around Z alone.
    camera.Update();
    camera.Rotate(1, TAxe::Z);
    EXPECT_NEAR(camera.GetOrientation().w, before.w, 1e-5);
    EXPECT_EQ(camera.GetChanges(), 0x40u);
    EXPECT_FALSE(camera.IsHeadingZero());
    // Goes a millionth past zero, which still has to count as heading north.
    camera.Rotate(-140 * kRadiansPerDegree - 1e-6, TAxe::Y);
    EXPECT_TRUE(camera.IsHeadingZero()) << camera.GetAngles().y;
    camera.SetOrientation(camera.GetPreviousOrientation());
    EXPECT_NEAR(camera.GetAngles().y, 140, 1e-3) << "the last turn is taken back";
    // Setting an orientation remembers the one before it, so doing this twice leads back to where
    // it was.
    camera.SetOrientation(camera.GetPreviousOrientation());
    EXPECT_TRUE(camera.IsHeadingZero());
}

TEST(Camera, FitsNearAndFarPlaneToTheGround) {
    const struct {
        double height, pitch, near, far;
    } cases[] = {
        {4, 90, 0.5, 800}, {4, 0, 0.5, 800}, {10, 90, 3.2, 1600}, {10000, 90, 110, 11000}, {10000, 10, 660, 66000}};
    for (const auto& test : cases) {
        C3DCamera camera;
        Place(camera, {0, test.height, 0}, test.pitch);
        EXPECT_NEAR(camera.GetFrustum().GetParams().near, test.near, test.near * 1e-5) << test.height;
        EXPECT_NEAR(camera.GetFrustum().GetParams().far, test.far, test.far * 1e-5) << test.height;
    }
    // By the other rule.
    for (const auto& [pitch, far] : {std::pair(90, 20000), {30, 40000}, {19, 66000}}) {
        C3DCamera camera;
        Place(camera, {0, 10000, 0}, pitch);
        // Has to come after the update in Place, which sets the planes by the usual rule.
        camera.UpdateProjectionForPitch();
        EXPECT_NEAR(camera.GetFrustum().GetParams().far, far, 1) << pitch;
        EXPECT_EQ(camera.GetChanges(), 0u) << "or the next frame would take it back";
    }
}

TEST(Camera, EstimatesDistances) {
    C3DCamera camera;
    Place(camera, {0, 1000, 0});
    // Whole numbers are enough: (10, 40) is 41.2 away and gives 41. The signs do not matter.
    const struct {
        vec2i place;
        int32_t distance;
    } cases[] = {{{30, 40}, 50}, {{10, 40}, 41}, {{-40, -30}, 50}, {{0, 0}, 0}};
    for (const auto& test : cases) EXPECT_EQ(camera.ApproxGroundDistance(test.place), test.distance);

    // Even close to the ground.
    for (const double height : {2.0, 50.0, 1000.0}) {
        Place(camera, {0, height, 0});
        const vec2i place(0, 2);
        const int32_t pixels = kHeight / 2 - camera.WorldToScreen(place).y;
        EXPECT_NEAR(camera.ApproxScreenDistance({0, 0}, place), pixels, 1) << height;
        // The same two units north, as an offset from the camera in fixed steps: 2 * 32 = 64.
        EXPECT_NEAR(camera.ApproxScreenDistanceFixed({0, 64}), pixels, 1) << height;
    }
    camera.SetPositionFixed({64, 3200, 64});
    // The offset is added to the camera and rounded down: (64 - 1) / 32 gives 1. In the next line
    // the height is not an offset, so 64 is simply 2.
    EXPECT_EQ(camera.ToMapPoint2D({-1, -1}), vec2i(1, 1));
    EXPECT_EQ(camera.ToMapPoint3D({-1, 64, 32}), vec3i(1, 2, 3));
}

TEST(Camera, KnowsHowNarrowTheWorldIs) {
    // On the ground the scale is the cosine of the latitude, 0.5 at 60 degrees, but not below
    // 0.34, or 0.35 in steps. Altitude brings it closer to 1, and a latitude of 1000 is treated
    // like the pole.
    const struct {
        double latitude, altitude;
        bool inSteps;
        double scale;
    } cases[] = {{0, 0, true, 1},          {70, 0, true, 0.35},   {89, 0, true, 0.35},
                 {-89, 0, false, 0.34},    {60, 0, false, 0.5},   {53.130102, 750000, false, 0.7},
                 {60, 2000000, true, 0.8}, {1000, 0, false, 0.34}};
    for (const auto& test : cases) {
        EXPECT_NEAR(GetLongitudeScale(test.latitude, test.altitude, test.inSteps), test.scale, 1e-6) << test.latitude;
    }
}

using CameraFiles = PlatformTest;

TEST_F(CameraFiles, KeepASnapshot) {
    const TempFolder folder;
    const z48PWString path(folder / "camera.ini");
    C3DCamera camera, loaded;
    Place(camera, {17123456, 777, -3000001}, 40, 250);
    loaded.SetOverview();
    // The file is not there yet, which must be reported and not taken for an empty snapshot.
    EXPECT_FALSE(loaded.LoadFromProfile(path));
    ASSERT_TRUE(camera.SaveToProfile(path));
    ASSERT_TRUE(loaded.LoadFromProfile(path));
    EXPECT_EQ(loaded.GetPositionFixed(), camera.GetPositionFixed());
    EXPECT_NEAR(loaded.GetAngles().x, 40, 0.01);
    EXPECT_NEAR(loaded.GetAngles().y, 250, 0.01);
}

// What is drawn lies where the camera says, with plain and with scaled coordinates.
class CameraOnScreen : public RendererTest, public testing::WithParamInterface<bool> {
protected:
    CameraOnScreen() : RendererTest(kWidth, kHeight) {}
};
// Each test runs twice, and the value goes to the constructor of the camera.
INSTANTIATE_TEST_SUITE_P(, CameraOnScreen, testing::Bool());

TEST_P(CameraOnScreen, DrawsAGridWherePixelsSayItIs) {
    constexpr vec2i kCentre(17999900, 5000000);  // the grid crosses the date line
    constexpr int32_t kStep = 100, kCells = 6;
    for (const auto& [pitch, heading] : {std::pair(90, 0), {90, 30}, {50, 0}, {35, 40}}) {
        C3DCamera camera(GetParam());
        camera.SetRenderer(&m_renderer);
        // A tilted camera looks ahead and not below itself, so it stands 400 units south of the
        // centre.
        Place(camera, {kCentre.x, 500, kCentre.y - (pitch == 90 ? 0.0 : 400.0)}, pitch, heading);
        // The scene needs the camera's origin before the drawing starts, or the grid would be
        // drawn relative to another point.
        m_scene.camera = camera.GetOrigin();
        z48std::vector<vec2i> lines;
        for (int32_t i = -kCells; i <= kCells; ++i) {
            // Two neighbouring points make a line, so each step adds one along x and one along y.
            // The 13 steps give 52 points and 26 lines.
            for (const vec2i& end : {vec2i(-kCells, i), vec2i(kCells, i), vec2i(i, -kCells), vec2i(i, kCells)}) {
                lines.push_back(kCentre + end * kStep);
            }
        }
        Draw([&] {
            TRenderPolygon3D grid;
            grid.vertexCount = static_cast<int32_t>(lines.size());
            grid.vertices = lines.data();
            grid.flags = PF_LINES | PF_2D | PF_WORLD | PF_INT_VERTEX;
            m_renderer.SetFillMode(false);
            m_renderer.SetColor(kYellow);
            EXPECT_TRUE(m_renderer.DrawPolygon3D(grid, false));
            // Switched back for whatever is drawn after this.
            m_renderer.SetFillMode(true);
        });
        const std::vector<uint32_t> pixels = m_surface.Read();
        int32_t seen = 0;
        for (int32_t x = -kCells; x <= kCells; ++x) {
            for (int32_t y = -kCells; y <= kCells; ++y) {
                const vec2i pixel = camera.WorldToScreen(kCentre + vec2i(x, y) * kStep);
                // Crossings off the screen are passed over, and the margin keeps the nine pixels
                // read below inside the picture.
                if (!recti(3, 3, kWidth - 3, kHeight - 3).Contains(pixel)) continue;
                ++seen;
                bool drawn = false;
                for (int32_t i = 0; i < 9; ++i) {
                    // Runs through the pixel and its eight neighbours: i = 5 is row 1, column 2,
                    // the one to the right of it.
                    drawn = drawn || pixels[(pixel.y - 1 + i / 3) * kWidth + pixel.x - 1 + i % 3] == kYellow;
                }
                EXPECT_TRUE(drawn) << pitch << " " << heading << ": " << x << ", " << y;
            }
        }
        // Of the 169 crossings enough must be in view for the test to mean something.
        EXPECT_GT(seen, 10);
    }
}
