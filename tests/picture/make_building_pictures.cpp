// make_building_pictures FOLDER: the old town of the sample map with a route through it, seen from the south in the
// course of a day, and in the even light that it has without the sun.
#include <cstdio>

#include "tests/support/Engine/TestBuildings.h"
#include "tests/support/Engine/TestRouting.h"

int main(int count, char** arguments) {
    if (count != 2) {
        std::fprintf(stderr, "usage: make_building_pictures FOLDER\n");
        return 2;
    }
    TestMap map(960, 640);
    TestRouting routing(map.phone);
    if (routing.Calculate({{-130, -140}, {-58, 340}}) != z48Api::KNoError) return 1;
    if (map.GetPreferences().GetRoutes()->AddRoute(routing.GetRoute(), 0, 0, 0, {}) != z48Api::KNoError) return 1;
    ShowLayer(map, kPlainBuildings, true);
    LookAslant(map, 32);
    map.Show(46.8608, 7.1988, 92);

    const auto save = [&](const char* name) {
        map.surface.SavePng(std::string(arguments[1]) + "/buildings-" + name + ".png");
    };
    save("plain");
    for (const auto& [name, hour] : {std::pair("morning", 8), {"evening", 17}, {"night", 23}}) {
        map.GetPreferences().SetNightMode(hour > 20);
        LetSunShine(map, hour);
        save(name);
    }
    return 0;
}
