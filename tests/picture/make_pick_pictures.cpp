// make_pick_pictures FOLDER: taps on the sample town, and keeps pictures of pins and of the balloons of what was hit.
#include <cstdio>

#include "tests/support/Engine/TappedMap.h"

namespace {

// Tells whether the tap hit something. The picture is saved before the count is looked at, so a
// miss leaves its picture as well as the message.
bool SaveTap(TappedMap& map, const vec2i& pixel, const std::string& path) {
    const z48ApiImpl::CLandmarkList selection = map.Tap(pixel);
    map->HighlightLandmark(selection.Get(0));
    map.Settle();
    map.surface.SavePng(path);
    if (selection.GetCount() == 0) std::fprintf(stderr, "%s: nothing was selected\n", path.c_str());
    return selection.GetCount() > 0;
}

}  // namespace

int main(int count, char** arguments) {
    if (count != 2) {
        std::fprintf(stderr, "usage: make_pick_pictures FOLDER\n");
        return 2;
    }
    constexpr TappedMap::TPlace kOldTown{-60, 40}, kHotel{-190, 108}, kBrasserie{-236, 60}, kMarktgasse{230, 15};
    const std::string prefix = std::string(arguments[1]) + "/pick-";
    TappedMap map(960, 640);
    for (const TappedMap::TPlace& place : {TappedMap::TPlace{60, 170}, {-130, -50}, {90, -90}})
        map.AddPin(place, u"Pin");

    map.Look(kOldTown);
    bool hasAll = SaveTap(map, map.GetPixelOf(kHotel), prefix + "place.png");
    // Unlike &&, &= evaluates its right side even after a miss, so the remaining taps are still
    // made and saved.
    hasAll &= SaveTap(map, map.GetPixelOf(kMarktgasse), prefix + "address.png");

    map.GetPreferences().GetDisplayCustomization().SetDisplayMode(
        StoreId::kMapPois, z48Api::ILandmarkDisplayCustomization::TDisplayMode::Icon);
    // A place's pixel depends on the view, so the next GetPixelOf has to come after this call.
    map.Look(kOldTown, 40, 300);
    hasAll &= SaveTap(map, map.GetPixelOf(kBrasserie) - vec2i(0, 25), prefix + "tilted.png");
    // No test runs here, so failed GoogleTest checks would not show in the exit code unless they
    // were asked for.
    return hasAll && !testing::Test::HasFailure() ? 0 : 1;
}
