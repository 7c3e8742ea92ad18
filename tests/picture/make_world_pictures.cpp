// make_world_pictures FOLDER: pictures of the globe, and of the sample town on satellite squares. No native switches
// the squares on or names a height above the globe, so this goes through the API. Java's tour zooms out to the globe.
#include <cstdio>

#include "Engine/ApiImpl/RunningEngine.h"
#include "Engine/Managers/Scene/SceneMgr.h"
#include "Engine/MapRes/WorldMap/Satellite/SatelliteScene.h"
#include "sample/map/SampleSatellite.h"
#include "tests/support/Engine/TestMap.h"

int main(int count, char** arguments) {
    if (count != 2) {
        std::fprintf(stderr, "usage: make_world_pictures FOLDER\n");
        return 2;
    }
    constexpr double kLatitude = TestMap::kTownLatitude, kLongitude = TestMap::kTownLongitude;
    constexpr int32_t kHills = SM_TERRAIN | SM_IMAGERY;
    const struct {
        const char* name;
        double latitude, longitude;
        int32_t level, satelliteMode = 0, pitch = 0;
    } views[] = {
        {"globe-1-europe", kLatitude, kLongitude, 22},
        {"globe-2-morning", 20, 25, 10},
        {"globe-3-pole", 80, 100, 17},
        {"globe-4-date-line", -15, 180, 20},
        {"satellite-1-europe", kLatitude, kLongitude, 36, SM_IMAGERY},
        {"satellite-2-town", kLatitude, kLongitude, 71, SM_IMAGERY},
        {"satellite-3-tilted", kLatitude, kLongitude, 70, SM_IMAGERY, 35},
        {"satellite-4-hills", kLatitude, kLongitude, 72, kHills, 25},
        {"satellite-5-relief", kLatitude, kLongitude, 77, SM_TERRAIN, 25},
    };

    TestPhone phone;
    if (phone.Start() != z48Api::KNoError || !WriteSampleSatellite(phone / "")) return 1;
    TestMap map(phone, 960, 640);
    for (const auto& view : views) {
        z48GetSceneMgr()->GetView()->SetSatelliteMode(view.satelliteMode);
        map.GetPreferences().Set3DMode(view.pitch > 0, false, nullptr);
        if (view.pitch > 0) map.GetPreferences().Set3DViewAngle(view.pitch);
        map.Show(view.latitude, view.longitude, view.level);
        map.surface.SavePng(std::string(arguments[1]) + '/' + view.name + ".png");
    }
    return testing::Test::HasFailure() ? 1 : 0;
}
