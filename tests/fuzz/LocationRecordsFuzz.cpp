// The location search: its index and records, and the points and named links of a tile.
#include "SearchSys/src/Common/3DFile.h"
#include "tests/fuzz/FuzzMapReader.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    FuzzMapReader reader({data, size});
    C3DFile file(1);
    file.Init(&reader, nullptr);
    TLocationSearchToken tokens[2];
    tokens[0].text.Assign(u"see");
    tokens[1].text.Assign(u"12");
    tokens[1].flags = TLocationSearchToken::IsNumber;

    TLocIndexRange range;
    // Whether the size is odd sets this option, so inputs of both kinds reach both ways.
    file.SearchLocIndexTable(u"see", range, size % 2, false);
    TLocRecord record;
    TLinkRef link;
    // Locations are numbered up to the size of the input, at most 32, which bounds the time and
    // can go past the records there are.
    for (uint32_t location = 0; location < std::min<size_t>(size, 32); ++location) {
        bool matches = false;
        // Even locations are read plainly, odd ones as a step with details. The second read leaves
        // out the text and measures from a point instead.
        const bool isStep = location % 2;
        file.ReadLocationData(location, {.searchText = u"see", .isStep = isStep, .details = isStep}, record, matches);
        file.ReadLocationData(location, {.details = isStep, .distanceFrom = vec2i(1500, 1500)}, record, matches);
        file.LinkAddressCheck(location, tokens, link);
    }
    z48std::vector<TPoiStruct> found;
    file.GetTilePOIs(FuzzMapReader::kTile, {}, 100, found);
    file.GetTileLinks(FuzzMapReader::kTile, tokens, 200, found);
    const vec2i line[] = {{0, 0}, {3000, 3000}};
    // One distance for each point of the line.
    const int32_t distances[] = {0, 4000};
    z48std::vector<TPoiStructLink> along;
    file.GetTilePOIsAlongLink(FuzzMapReader::kTile, {line, distances, 500, 500, 0}, 100, along);
    return 0;
}
