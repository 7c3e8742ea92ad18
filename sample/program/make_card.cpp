// make_card FOLDER [LINKS | TABLE]: writes the sample storage card into a folder. Its map is the sample town; with a
// number, a country of such towns that has at least so many road links; with a table (see RegionTable.h), that place.
// A country or a place of a table gets as many levels as a real map has. Where the folder has a map, the new one is its
// next version.
#include <cstdio>
#include <cstdlib>
#include <filesystem>

#include "Platform/Core/Platform.h"
#include "sample/card/SampleCard.h"
#include "sample/map/SampleCameras.h"
#include "sample/map/SampleTerrain.h"
#include "sample/map/StoredMap.h"
#include "sample/map/region/RegionTable.h"

namespace {

std::optional<SampleRegion> MakeRegion(const char* argument, std::string& error) {
    if (!argument) return GetSampleRegion();
    char* end = nullptr;
    const size_t links = std::strtoul(argument, &end, 10);
    std::optional<SampleRegion> region = links > 0 && *end == 0 ? MakeLargeRegion(links) : LoadRegion(argument, &error);
    if (region) region->finestLevel = SampleRegion::kRealDepth;
    return region;
}

// Answers what went wrong, or nothing.
std::string MakeCard(const char* folder, const char* map) {
    std::string error;
    const std::optional<SampleRegion> region = MakeRegion(map, error);
    if (!region) return error;
    std::filesystem::create_directories(folder);
    const std::string failed = WriteSampleCard(folder);
    if (!failed.empty()) return "can't write the " + failed;
    if (!map && !WriteSampleTerrain(folder)) return "can't write the terrain";
    if (!map && !WriteSampleCameras(folder)) return "can't write the cameras";
    return InstallRegion(folder, *region, GetNextMapVersion(folder)) ? "" : "can't write the map";
}

}  // namespace

int main(int count, char** arguments) {
    if (count != 2 && count != 3) {
        std::fprintf(stderr, "usage: make_card FOLDER [LINKS | TABLE]\n");
        return 2;
    }
    z48Platform::Init();
    const std::string error = MakeCard(arguments[1], arguments[2]);
    z48Platform::Done();
    if (!error.empty()) std::fprintf(stderr, "make_card: %s\n", error.c_str());
    return error.empty() ? 0 : 1;
}
