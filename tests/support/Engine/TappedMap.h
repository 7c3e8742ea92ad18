// The sample town with its points of interest, a cursor, and a store for the user's own places.
#pragma once

#include "Engine/Api/CategoryFilter.h"
#include "Engine/ApiImpl/Values/StoreId.h"
#include "tests/support/Engine/TestMap.h"
#include "tests/support/Engine/TestRouting.h"

// Adds places, pins and taps to the map of the sample town. The constructors switch the cursor and
// the points of interest on once the base class has opened the map. A test usually turns the view
// to a place with Look, finds its pixel with GetPixelOf and passes that to Tap, which returns the
// landmarks under the cursor.
class TappedMap : public TestMap {
public:
    using TPlace = TestRouting::TPlace;
    static constexpr TPlace kGarage{1700, 1690}, kLake{-300, -1300};
    static constexpr int32_t kStreetLevel = 87;

    explicit TappedMap(int32_t width = 480, int32_t height = 400) : TestMap(width, height) { ShowCursor(); }
    explicit TappedMap(TestPhone& started) : TestMap(started, 480, 400) { ShowCursor(); }

    // An angle of 0 is the flat map.
    void Look(const TPlace& place, int32_t angle = 0, int32_t heading = 0, int32_t level = kStreetLevel) {
        // An angle of 0 only switches the 3D mode off; the view angle set earlier is left as it
        // is.
        GetPreferences().Set3DMode(angle > 0, false, nullptr);
        if (angle > 0) GetPreferences().Set3DViewAngle(angle);
        // The map is turned before Show, because Show waits until it is at rest and drawn.
        service->Rotate(GetCentre(), heading, 0);
        Show(place.ToCoordinates().GetLatitude(), place.ToCoordinates().GetLongitude(), level);
    }

    z48Api::ILandmarkStoreManager& GetStores() const { return *phone.GetEngine().GetLandmarkStoreManager(); }
    void AddPin(const TPlace& place, const char16_t* name) {
        // The first pin creates the store; later ones find its id in pinStore and go into the same
        // store.
        if (pinStore < 0)
            pinStore = GetStores().CreateLandmarkStore(z48ApiImpl::CStringImpl(u"Pins"), false, 0, nullptr);
        z48Api::ILandmarkStore* const store = GetStores().GetLandmarkStore(pinStore);
        // A failure leaves only this method. The test itself runs on, with the failure recorded.
        ASSERT_TRUE(store);
        z48ApiImpl::CLandmarkImpl pin;
        pin.SetName(z48ApiImpl::CStringImpl(name));
        pin.SetIcon(z48Api::IconImpl(z48ApiImpl::CLandmarkImpl::kDefaultIcon));
        pin.GetQualifiedCoordinates().GetCoordinates().Assign(place.ToCoordinates());
        EXPECT_EQ(store->AddLandmark(pin, -1), z48Api::KNoError);
        // The store was fetched for this one pin and is given back; the id is enough to fetch it
        // again.
        GetStores().ReleaseLandmarkStore(store);
        GetPreferences().GetCategoryFilter().AddStore(pinStore);
    }

    // Also where the cursor is already.
    z48ApiImpl::CLandmarkList Tap(const vec2i& pixel, bool pulse = false) {
        // Steps one pixel aside first, so that the second call moves the cursor even if it was
        // already at the pixel.
        service->SetCursorPosition(pixel + vec2i(1, 0), false);
        EXPECT_EQ(service->SetCursorPosition(pixel, pulse), z48Api::KNoError);
        z48ApiImpl::CLandmarkList selection;
        EXPECT_EQ(service->GetCursorLandmarks(selection), z48Api::KNoError);
        return selection;
    }
    vec2i GetPixelOf(const TPlace& place) const { return GetPixel(place.ToCoordinates()); }

    int32_t pinStore = -1;

private:
    void ShowCursor() {
        GetPreferences().GetCategoryFilter().AddStore(StoreId::kMapPois);
        GetPreferences().SetCursorVisible(true);
    }
};
