// A view controller over a town at 47 degrees north, in a scene that does what a test says and notes what it is told.
#pragma once

#include <functional>
#include <utility>
#include <vector>

#include "Engine/Camera/MapController.h"
#include "Engine/MapRes/Data/MapBaseValues.h"
#include "tests/support/TestClock.h"
#include "tests/support/TestPlatform.h"

// Off the middle in both directions, so a move that turns or zooms about the middle of the screen
// would visibly shift the place under it.
constexpr vec2i kFinger = {70, 610};

// Plays the scene's part for the controller. The fields down to onEnd are answers and reactions
// that a test sets, and those from globeWanted on record what the controller has told. Calls that
// no test looks at do nothing.
class TestControllerScene final : public IMapControllerScene {
public:
    int32_t GetVerticalDpi() const override { return dpi; }
    // The pointer leads into the optional, so it holds until the map is replaced or the scene is
    // reset.
    const CMapBaseValues* GetMapBaseValues() const override { return map ? &*map : nullptr; }
    std::optional<vec2i> GetCursor() const override { return cursor; }
    bool IsFirstPerson() const override { return firstPerson; }
    void RequestFullUpdate() override {}
    void LoadTiles() override {}
    int32_t SelectCurrentMapForView() override { return mapChoices++; }
    void SetFullDetail(bool full) override { fullDetail = full; }
    void ShiftLabels(const vec2i& pixels) override { labelShift += pixels; }

    void SetGlobeMode(EGlobeMode mode) override {
        // Repeating the present mode has no effect, so onGlobe hears of real changes only. The
        // flag is turned before the call, so a callback that gets back here finds the new state.
        if (mode == EGlobeMode::Unchanged || globeWanted == (mode == EGlobeMode::Globe)) return;
        globeWanted = !globeWanted;
        if (onGlobe) onGlobe(globeWanted);
    }
    bool IsGlobeShown() const override { return globe && globeWanted; }
    bool Was2DBeforeGlobe() const override { return was2D; }
    std::optional<vec2i> FindPlaceOnGlobe(const vec2i& pixel, const vec2i& centre) override {
        // Needs a projection: calling an empty function would throw. IsGlobeShown answers false
        // without one.
        return globe(pixel, centre);
    }

    TZoomRange GetZoomRange() const override { return zoomRange; }
    bool IsFollowingPosition() const override { return following; }
    bool IsAutoZoomOn() const override { return autoZoom; }
    TVehicleMotion GetVehicleMotion() const override { return vehicle; }
    void StartFollowingPosition(int32_t level) override { followLevel = level; }

    void OnScreenSizeChanged() override {}
    void OnViewChanged() override { ++viewChanges; }
    void OnSkyChanged() override { ++skyChanges; }
    void OnZoomLevelChanged() override { ++levelChanges; }
    void OnAnimationStarted() override {}
    void OnAnimationEnded(bool completed) override {
        ends.push_back(completed);
        // The callback is taken out before it runs. It is therefore called once, even if it starts
        // an animation that ends in turn, and it may set a new one.
        if (onEnd) std::exchange(onEnd, nullptr)();
    }

    int32_t dpi = 240;
    std::optional<CMapBaseValues> map;
    std::optional<vec2i> cursor;
    bool firstPerson = false;
    std::function<std::optional<vec2i>(const vec2i& pixel, const vec2i& centre)> globe;  // none: the world stays flat
    bool was2D = true;
    TZoomRange zoomRange;
    bool following = false;
    bool autoZoom = false;
    TVehicleMotion vehicle;
    std::function<void(bool entering)> onGlobe;
    std::function<void()> onEnd;

    bool globeWanted = false;
    bool fullDetail = true;
    vec2i labelShift;
    std::optional<int32_t> followLevel;
    std::vector<bool> ends;  // of animations: whether they completed
    int32_t mapChoices = 0, viewChanges = 0, skyChanges = 0, levelChanges = 0;
};

class MapControllerTest : public PlatformTest {
protected:
    static constexpr vec2i kTown = {720000, 4686000}, kScreen = {480, 800}, kMiddle = {240, 400};
    static constexpr int32_t kFrameTime = 25;

    // Pitch and heading are in degrees, with 90 looking straight down, while the controller's
    // angles are in radians; Look converts them.
    struct TView {
        float altitude = 1000;
        float pitch = 90;
        float heading = 0;
        vec2i place = kTown;

        friend std::ostream& operator<<(std::ostream& to, const TView& view) {
            return to << "altitude " << view.altitude << ", pitch " << view.pitch << ", heading " << view.heading
                      << " at " << view.place.x << " " << view.place.y;
        }
    };
    // Near and far, 2-D and 3-D, on the date line and where the longitude scale is about to change.
    static std::vector<TView> GetViews() {
        return {{1000, 90, 0},
                {300, 90, 130},
                {1000, 30, 0},
                {20000, 45, 250},
                {700000, 90, 0},
                {3000, 60, 80, {17999900, -1700000}},
                {3000, 90, 0, {-17999900, 4755000}}};
    }

    MapControllerTest() {
        // The size comes first, because Look places the town at a pixel of this screen.
        m_view.SetScreenSize(kScreen.x, kScreen.y);
        Look({});
    }

    // The place in the middle of the screen.
    void Look(const TView& view) {
        m_view.CentreOnMapPoint(view.place, kMiddle, EMoveMode::Jump, view.altitude,
                                TCameraAngles{ToRadians(view.pitch), ToRadians(view.heading)});
        // Applies the jump, so that the camera and its matrix already match when the test begins.
        m_view.UpdateView();
    }

    // Eight levels below a tile of 128,000 units, round the town.
    void OpenMap() {
        CMapBaseValues& map = m_scene.map.emplace();
        map.west = 7;
        map.north = 47;
        map.metresPerDegree = 111000;
        map.distanceFactor = 1;
        map.levelCount = 8;
        map.topTilesAcross = 1;
        map.mapBox = {0, 0, 40000, 28000};
        map.gridBox = {0, 0, 128000, 128000};
        // Comes last, when the values are complete; before the map is created the scene answers
        // null for them.
        m_view.Init(true);
    }

    void Frame(int32_t time = kFrameTime) {
        m_clock.AdvanceMs(time);
        m_view.UpdateView();
    }
    // Frames until the animation is over. Answers how long that took.
    int32_t Play(const std::function<void()>& afterFrame = [] {}) {
        // The limit of 20000 ms, or 800 frames, keeps an animation that never ends from hanging
        // the test. With nothing active the answer is 0 and afterFrame is not called.
        int32_t time = 0;
        for (; m_view.IsAnimationActive() && time < 20000; time += kFrameTime) {
            Frame();
            afterFrame();
        }
        return time;
    }

    // By the matrix that is drawn with, as of the last frame.
    vec2i ProjectFine(const vec2i& place) const {
        const C3DCamera& camera = m_view.GetCamera();
        const vec2d units = vec2d(place) / kFineUnits;
        const vec3d eye = camera.GetPosition();
        // The copy of the world nearest to the eye counts: from 17999900 a place at -17999900 is
        // 200 away and not 35999800. Subtracting in double first leaves small numbers for the
        // narrower vector. The height stays that of the ground, so the matrix has to bring in that
        // of the eye.
        const vec3d fromEye(GetNearestCopy(units.x, eye.x) - eye.x, 0, units.y - eye.z);
        return camera.ProjectWithMatrix(vec3(fromEye * kFineUnits), camera.GetMatrix());
    }
    vec2i Project(const vec2i& place) const { return ProjectFine(place * kFineUnits); }

    testing::AssertionResult ShowsFine(const vec2i& place, const vec2i& pixel) {
        // A move shows in the matrix only after an update. This also takes a running animation to
        // the present time on the clock.
        m_view.UpdateView();
        const vec2i shown = ProjectFine(place);
        if (std::abs(shown.x - pixel.x) <= 1 && std::abs(shown.y - pixel.y) <= 1) return testing::AssertionSuccess();
        return testing::AssertionFailure() << "is at " << shown.x << ", " << shown.y;
    }
    testing::AssertionResult Shows(const vec2i& place, const vec2i& pixel) {
        return ShowsFine(place * kFineUnits, pixel);
    }

    TestClock m_clock;
    TestControllerScene m_scene;
    // Declared after the scene, which it is built with and which therefore has to exist before it
    // and outlive it.
    CMapController m_view{m_scene};
};
