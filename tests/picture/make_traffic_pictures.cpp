// make_traffic_pictures FOLDER: the sample town with a slow road and a closure on the way, and the way round it.
#include <cstdio>

#include "tests/support/Engine/TownTraffic.h"

int main(int count, char** arguments) {
    if (count != 2) {
        std::fprintf(stderr, "usage: make_traffic_pictures FOLDER\n");
        return 2;
    }
    const std::string prefix = std::string(arguments[1]) + "/traffic-";
    TownTraffic town(960, 640);
    town.Look({250, 200}, 0, 0, 82);
    town.Drive();
    const std::vector<TLinkRef> way = town.GetLinks();
    const size_t third = way.size() / 3;
    town.Report({way.begin() + 1, way.begin() + static_cast<ptrdiff_t>(third)}, 40, u"Stockender Verkehr");
    town.surface.SavePng(prefix + "1-slow.png");
    town.Report({town.GetLongestLink()}, 0, u"Gesperrt");
    town.surface.SavePng(prefix + "2-closed.png");
    town.Drive();
    town.surface.SavePng(prefix + "3-round.png");
    return testing::Test::HasFailure() ? 1 : 0;
}
