// Asks a started engine for routes through the sample town, as an application does.
//
//     TestRouting routing(phone);
//     ASSERT_EQ(routing.Calculate({TestRouting::kStation, TestRouting::kOberlorn}), z48Api::KNoError);
//     routing.GetRoute().GetLength();
#pragma once

#include <functional>
#include <vector>

#include "Engine/Api/Navigation.h"
#include "Engine/ApiImpl/Route/RouteImpl.h"
#include "Engine/ApiImpl/Values/LandmarkImpl.h"
#include "tests/support/Engine/TestPhone.h"

// The object is its own listener: it hands itself to the service, and the notifications keep
// isRunning and ends up to date while Wait ticks the phone.
class TestRouting : public z48Api::IProgressListener {
public:
    // In metres from the market place, as the town's table has them.
    struct TPlace {
        double east, north;

        // The divisors are metres per degree, the one for longitude being smaller because
        // meridians draw together away from the equator. The station, 650 north and -605 east,
        // comes to about 46.86585 and 7.19204.
        z48ApiImpl::CCoordinatesImpl ToCoordinates() const { return {46.86 + north / 111195, 7.2 + east / 76035}; }
    };
    static constexpr TPlace kStation{-605, 650}, kLindenstrasse{1150, -190}, kOberlorn{2560, 2222},
        kSeewil{1190, -3240};

    explicit TestRouting(TestPhone& started) : phone(started) {
        EXPECT_EQ(phone.GetEngine().Produce(service), z48Api::KNoError);
    }
    ~TestRouting() override {
        // Cleared before the cancelling, so that an end told during it can't run a test's action
        // on an object that is going away.
        onEnd = nullptr;
        // With the engine already stopped, the service pointer must not be used any more, hence
        // the question first.
        if (z48Api::IServicesManager::ServicesManager(true)) service->CancelRouteCalculation(this);
    }

    static z48ApiImpl::CLandmarkList ToLandmarks(const std::vector<TPlace>& places) {
        z48ApiImpl::CLandmarkList landmarks;
        for (const TPlace& place : places) {
            landmarks.AddNew()->GetQualifiedCoordinates().GetCoordinates().Assign(place.ToCoordinates());
        }
        return landmarks;
    }

    z48Api::EApiResult Request(const std::vector<TPlace>& places, z48Api::TCommandPriority priority = 1) {
        return service->CalculateRoute(routes, ToLandmarks(places), preferences, this, priority);
    }
    // Ticks until the end has been told, and answers its code.
    int32_t Wait() {
        EXPECT_TRUE(phone.TickUntil([this] { return !isRunning; }));
        // A failed expectation doesn't leave the function, so after a timeout this is the code of
        // an earlier end, or 1 if there was none.
        return ends.empty() ? 1 : ends.back();
    }
    // The code with which it is refused, or ends.
    int32_t Calculate(const std::vector<TPlace>& places) {
        const z48Api::EApiResult code = Request(places);
        // A refused request is not waited for; its code is returned at once.
        return code ? code : Wait();
    }
    // Needs a calculation that has left at least one route in the list, as the first is
    // dereferenced unchecked.
    const z48ApiImpl::CRouteImpl& GetRoute() const { return z48ApiImpl::CRouteImpl::From(*routes.Get(0)); }

    void NotifyStart(bool) override {
        EXPECT_FALSE(std::exchange(isRunning, true)) << "two starts without an end";
        // Progress must rise strictly from here: 5 then 9 passes, while a first 0 or a repeated 5
        // fails.
        m_percent = 0;
    }
    void NotifyProgress(int32_t percent) override {
        EXPECT_TRUE(isRunning && percent > m_percent && percent <= 100) << percent << " after " << m_percent;
        m_percent = percent;
    }
    void NotifyComplete(int32_t code, const z48Api::IString*) override {
        EXPECT_TRUE(std::exchange(isRunning, false)) << "an end without a start: " << code;
        ends.push_back(code);
        // The action is taken out before it runs, and the state is already settled, so it may
        // request another route and set a new onEnd.
        if (const auto action = std::exchange(onEnd, nullptr)) action();
    }

    TestPhone& phone;
    z48Api::IRouteService* service = nullptr;
    z48ApiImpl::CRoutePreferencesImpl preferences;
    z48ApiImpl::CRouteList routes;

    bool isRunning = false;
    std::vector<int32_t> ends;
    std::function<void()> onEnd;  // done once

private:
    int32_t m_percent = 0;
};
