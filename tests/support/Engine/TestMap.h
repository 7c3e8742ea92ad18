// A map on the screen of a phone, driven through the API as an application does it.
//
//     TestMap map;                  // starts a phone, attaches a surface and shows the sample town
//     map->SetZoomLevel(90, true);  // the map service
//     map.Settle();
//     map.surface.SavePng("/tmp/town.png");
//
// A phone of one's own can have another card, or several maps. It must have been started.
#pragma once

#include <functional>
#include <numeric>
#include <optional>

#include "Engine/Api/MapDrawing.h"
#include "Engine/Api/MapPreferences.h"
#include "Engine/ApiImpl/Values/CoordinatesImpl.h"
#include "tests/support/Engine/GlSurface.h"
#include "tests/support/Engine/TestPhone.h"

// Writes down what a map service tells: "rendered 0; content 2; selection; zoom; ".
class TestMapListener : public z48Api::IMapServiceListener {
public:
    void MapRendered(TTilesInViewStatus status) override {
        ++frames;
        lastStatus = status;
        Add("rendered " + std::to_string(static_cast<int32_t>(status)));
    }
    void MapContentUpdated(TTilesInViewStatus status) override {
        Add("content " + std::to_string(static_cast<int32_t>(status)));
    }
    void MapCursorSelectionUpdated() override { Add("selection"); }
    void AutomaticZoomLevelUpdate() override { Add("zoom"); }

    // What was told since the last call.
    std::string Take() { return std::exchange(m_calls, ""); }

    int32_t frames = 0;
    TTilesInViewStatus lastStatus = TTilesInViewStatus::Missing;
    std::function<void()> action;  // done with every call

private:
    void Add(const std::string& call) {
        m_calls += call + "; ";
        const std::function<void()> next = action;  // it may replace itself
        if (next) next();
    }

    std::string m_calls;
};

class TestMap {
    std::optional<TestPhone> m_ownPhone;

public:
    // The market place of the sample town, and a level at which a small screen shows all of the town.
    static constexpr double kTownLatitude = 46.86;
    static constexpr double kTownLongitude = 7.2;
    static constexpr int32_t kTownLevel = 78;
    // Long enough for the engine to draw at every tick.
    static constexpr int64_t kFrameMs = 40;

    explicit TestMap(int32_t width = 320, int32_t height = 240) : phone(m_ownPhone.emplace()), surface(width, height) {
        EXPECT_EQ(phone.Start(), z48Api::KNoError);
        Open();
    }
    // Maps that are shown side by side share their textures: the second names the first.
    explicit TestMap(TestPhone& started, int32_t width = 320, int32_t height = 240, TestMap* beside = nullptr)
        : phone(started), surface(width, height) {
        if (beside) surface.Initialize(&beside->surface);
        Open();
    }
    ~TestMap() { Release(); }

    z48Api::IMapService* operator->() const { return service; }
    z48Api::IMapPreferences& GetPreferences() const { return service->GetPreferences(); }
    // A new service in place of one that was released. It has no watermark, which would keep frames coming for seconds,
    // and draws no cursor, which would come with the first pan.
    void Open() {
        ASSERT_EQ(phone.GetEngine().Produce(service, &listener), z48Api::KNoError);
        service->GetExtension<z48Api::IMapDrawing>()->SetWatermarkEnabled(false);
        GetPreferences().SetCursorIconEnabled(false);
        ASSERT_EQ(service->AttachRenderingArea(&surface, {}), z48Api::KNoError);
        ASSERT_EQ(service->StartRendering(false, nullptr), z48Api::KNoError);
        ShowTown();
        listener.Take();
    }
    void Release() {
        if (service) std::exchange(service, nullptr)->Release();
    }

    z48Api::TScreenPoint GetCentre() const { return {surface.Viewport().width / 2, surface.Viewport().height / 2}; }
    // In the middle of the surface, and drawn.
    void Show(double latitude, double longitude, int32_t level) {
        service->CenterOnCoordinates(z48ApiImpl::CCoordinatesImpl(latitude, longitude), level, GetCentre(),
                                     z48Api::IMapService::TAnimation::None, nullptr);
        Settle();
    }
    void ShowTown(int32_t level = kTownLevel) { Show(kTownLatitude, kTownLongitude, level); }

    static z48ApiImpl::CCoordinatesImpl GetTown() { return {kTownLatitude, kTownLongitude}; }
    z48ApiImpl::CCoordinatesImpl GetPlace(const vec2i& pixel) const {
        z48ApiImpl::CCoordinatesImpl place;
        EXPECT_EQ(service->ScreenToCoordinates(place, pixel), z48Api::KNoError);
        return place;
    }
    vec2i GetPixel(const z48Api::ICoordinates& place) const {
        vec2i pixel;
        EXPECT_EQ(service->CoordinatesToScreen(pixel, place), z48Api::KNoError);
        return pixel;
    }
    testing::AssertionResult Shows(const z48Api::ICoordinates& place, const vec2i& pixel, int32_t tolerance = 1) const {
        const vec2i found = GetPixel(place);
        const bool isNear = std::abs(found.x - pixel.x) <= tolerance && std::abs(found.y - pixel.y) <= tolerance;
        return testing::AssertionResult(isNear) << "it is at " << found.x << ", " << found.y;
    }
    // Against what the surface held earlier.
    int32_t CountChangedPixels(const std::vector<uint32_t>& before) const {
        const std::vector<uint32_t> now = surface.Read();
        return std::inner_product(now.begin(), now.end(), before.begin(), 0, std::plus(), std::not_equal_to());
    }

    void Tick(int32_t ticks = 1) {
        while (ticks-- > 0) phone.Tick(kFrameMs);
    }
    // Until nothing moves any more and that has been drawn, also with a second map beside this one.
    void Settle() {
        constexpr int32_t kMostTicks = 2000, kTicksAtRest = 4;
        for (int32_t ticks = 0, atRest = 0; atRest < kTicksAtRest; ++ticks) {
            ASSERT_LT(ticks, kMostTicks) << "the map does not come to rest";
            Tick();
            atRest = IsMoving() ? 0 : atRest + 1;
        }
    }

    TestPhone& phone;
    GlSurface surface;
    TestMapListener listener;
    z48Api::IMapService* service = nullptr;

private:
    bool IsMoving() const {
        return service &&
               (service->IsAnimating() || service->IsZooming() || service->IsMoving() || service->IsCameraMoving());
    }
};
