// make_card FOLDER [LINKS]: writes the sample storage card into a folder. Its map is the sample town or, with a number,
// a country of such towns that has at least so many road links.
#include <cstdio>
#include <cstdlib>
#include <filesystem>

#include "Platform/Core/Platform.h"
#include "sample/card/SampleCard.h"
#include "sample/map/StoredMap.h"

int main(int count, char** arguments) {
    const size_t links = count == 3 ? std::strtoul(arguments[2], nullptr, 10) : 0;
    if (count != 2 && links == 0) {
        std::fprintf(stderr, "usage: make_card FOLDER [LINKS]\n");
        return 2;
    }
    std::filesystem::create_directories(arguments[1]);
    z48Platform::Init();
    std::string failed = WriteSampleCard(arguments[1]);
    if (failed.empty() && !InstallRegion(arguments[1], links > 0 ? MakeLargeRegion(links) : GetSampleRegion())) {
        failed = "map";
    }
    z48Platform::Done();
    if (!failed.empty()) std::fprintf(stderr, "make_card: can't write the %s\n", failed.c_str());
    return failed.empty() ? 0 : 1;
}
