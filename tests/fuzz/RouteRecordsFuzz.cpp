// The road links of a tile, as route calculation, drawing and positioning read them, and composed links.
#include "SearchSys/src/Common/3DFile.h"
#include "tests/fuzz/FuzzMapReader.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    FuzzMapReader reader({data, size});
    C3DFile file(1);
    file.Init(&reader, nullptr);
    // Asks for all these parts of a link at once, so that one call goes through the reading of
    // each.
    constexpr uint16_t kAll = kRLT_POINTS | kRLT_SIGNS | kRLT_ADDRESS | kRLT_NAME | kRLT_VOICE | kRLT_NAMETEXT;
    TLinkRoutingData route;
    TLinkAllData link;
    TLocAddressRecord address;
    z48std::vector<TLinkRef> links;
    // At most 32 records, to bound the time; small inputs try fewer. The numbers are not checked
    // against the tile, so they can name records it does not have.
    for (uint32_t record = 0; record < std::min<size_t>(size, 32); ++record) {
        file.ReadLinkRouteData(route, {record, FuzzMapReader::kTile});
        file.ReadLinkRouteData(route, {record, FuzzMapReader::kComposedTile});
        file.ReadUFComposedData({record, FuzzMapReader::kComposedTile}, links);
        file.ReadLinkDraw({record, FuzzMapReader::kTile}, kAll, link, &address);
    }
    z48std::vector<TLinkMapMatchInfo> matches;
    // These two searches are given a place and find the records themselves, instead of getting
    // their numbers.
    file.FindNearestLinksForNavigation({1500, 1500}, 0, true, matches);
    TNearestObjects nearest;
    file.FindNearestMapObjects({1500, 1500}, {}, nearest);
    return 0;
}
