// make_picture CARD PREFIX VIEW...: pictures of the map of a card, as the engine draws it. A view is
// "latitude,longitude,zoom level" or, for a tilted one, "latitude,longitude,zoom level,angle"; the first picture
// becomes PREFIX-1.png.
#include <cstdio>

#include "sample/map/StoredMap.h"
#include "tests/support/Engine/TestMap.h"

int main(int count, char** arguments) {
    if (count < 4) {
        std::fprintf(stderr, "usage: make_picture CARD PREFIX LATITUDE,LONGITUDE,LEVEL[,ANGLE]...\n");
        return 2;
    }
    TestPhone phone;
    std::filesystem::copy_file(std::filesystem::path(arguments[1]) / kInstalledRegion, phone / kInstalledRegion,
                               std::filesystem::copy_options::overwrite_existing);
    if (phone.Start() != z48Api::KNoError) return 1;
    TestMap map(phone, 1000, 750);
    for (int i = 3; i < count; ++i) {
        double latitude = 0, longitude = 0;
        int level = 0, angle = 0;
        if (std::sscanf(arguments[i], "%lf,%lf,%d,%d", &latitude, &longitude, &level, &angle) < 3) return 2;
        map.GetPreferences().Set3DMode(angle > 0, false, nullptr);
        if (angle > 0) map.GetPreferences().Set3DViewAngle(angle);
        map.Show(latitude, longitude, level);
        const std::string path = arguments[2] + ('-' + std::to_string(i - 2)) + ".png";
        map.surface.SavePng(path);
        std::printf("%s: tiles in view %d\n", path.c_str(), static_cast<int>(map.listener.lastStatus));
    }
    return 0;
}
