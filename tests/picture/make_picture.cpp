// make_picture CARD PREFIX VIEW...: pictures of the map of a card, as the engine draws it. A view is
// "latitude,longitude,zoom level" or, for a tilted one, "latitude,longitude,zoom level,angle"; a heading may follow
// an angle, also that of 0. The first picture becomes PREFIX-1.png. "night", "day", "cursor" and "dpi=320" between the
// views hold for those that follow.
#include <cstdio>

#include "Engine/Api/CategoryFilter.h"
#include "Engine/Api/CommonSettings.h"
#include "Engine/ApiImpl/Values/StoreId.h"
#include "sample/map/StoredMap.h"
#include "tests/support/Engine/TestMap.h"

int main(int count, char** arguments) {
    if (count < 4) {
        std::fprintf(
            stderr,
            "usage: make_picture CARD PREFIX LATITUDE,LONGITUDE,LEVEL[,ANGLE[,HEADING]]|night|day|cursor|dpi=N...\n");
        return 2;
    }
    TestPhone phone;
    std::filesystem::copy_file(std::filesystem::path(arguments[1]) / kInstalledRegion, phone / kInstalledRegion,
                               std::filesystem::copy_options::overwrite_existing);
    if (phone.Start() != z48Api::KNoError) return 1;
    TestMap map(phone, 1000, 750);
    map.GetPreferences().GetCategoryFilter().AddStore(StoreId::kMapPois);
    for (int i = 3, pictures = 0; i < count; ++i) {
        if (const std::string_view word = arguments[i]; word == "night" || word == "day") {
            map.GetPreferences().SetNightMode(word == "night");
            continue;
        }
        if (std::string_view(arguments[i]) == "cursor") {
            map.GetPreferences().SetCursorIconEnabled(true);
            map.GetPreferences().SetCursorVisible(true);
            continue;
        }
        if (int dpi = 0; std::sscanf(arguments[i], "dpi=%d", &dpi) == 1) {
            if (phone.GetEngine().GetCommonSettings()->SetDpi(dpi, dpi) != z48Api::KNoError) return 2;
            map.Settle();
            continue;
        }
        double latitude = 0, longitude = 0;
        int level = 0, angle = 0, heading = 0;
        if (std::sscanf(arguments[i], "%lf,%lf,%d,%d,%d", &latitude, &longitude, &level, &angle, &heading) < 3)
            return 2;
        map.GetPreferences().Set3DMode(angle > 0, false, nullptr);
        if (angle > 0) map.GetPreferences().Set3DViewAngle(angle);
        map->Rotate(map.GetCentre(), heading, 0);
        map.Show(latitude, longitude, level);
        const std::string path = arguments[2] + ('-' + std::to_string(++pictures)) + ".png";
        map.surface.SavePng(path);
        std::printf("%s: tiles in view %d\n", path.c_str(), static_cast<int>(map.listener.lastStatus));
    }
    return 0;
}
