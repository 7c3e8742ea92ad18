// A region file with any insides, all the way: it is listed, its map is opened, and whatever the map then offers is
// read: tiles, composed links, places of traffic messages and location files.

#include "SearchSys/inc/Location/AdminData.h"
#include "SearchSys/src/Common/3DFile.h"
#include "tests/support/map/InstalledMap.h"

namespace {

void ReadRoutes(CQTMapLoader& map, C3DFile& file, const vec2i& place) {
    TLinkRoutingData route;
    z48std::vector<TLinkRef> links;
    const TTileId tile = file.MakeRoutingTileId(map.GetTileIdAt(place, map.GetDepth()));
    // Reads link 0 of the tile and splits it into its parts. The list is complete before the loop
    // reuses route, which overwrites the link it was made from.
    if (file.ReadLinkRouteData(route, {0, tile}) && file.ReadUFComposedData(route.link, links)) {
        for (const TLinkRef& link : links) file.ReadLinkRouteData(route, link);
    }
    TLinkTmcRecord record;
    // A traffic place is read only once a country has been selected, and its link only if the
    // record could be read.
    if (map.SelectCountry(-1) && file.ReadTmcRecord(0, record)) file.ReadLinkRouteData(route, record.link);
}

void ReadLocations(CQTMapLoader& map, C3DFile& file, const vec2i& place, uint8_t country) {
    constexpr int32_t kMostFiles = 4, kMostRecords = 40;
    IMapLocationFiles& files = *map.GetLocationFiles();
    files.Load(country, &place);
    files.IsInsideLocationsArea(recti(place, 100, 100));
    // The limits on files and records keep the run short, whatever counts the damaged file claims.
    for (int32_t i = 0; i < kMostFiles && files.Select(i); ++i) {
        files.IsNearFile(i, place, 1000);
        TLocIndexRange entries;
        file.SearchLocIndexTable(u"MA", entries, false, false);
        TLocRecord record;
        bool matches = false;
        uint32_t location = files.GetSections().streets;
        // The next record starts where this one ends, by the size just read. That size comes from
        // the file and may be 0, so the count of 40 is what ends the loop for certain.
        for (int32_t left = kMostRecords; left > 0; --left, location += record.size) {
            if (file.ReadLocationData(location, {}, record, matches) != IReader::Success) break;
        }
    }
}

void ReadAreas(IReader& map) {
    constexpr int32_t kMostAreas = 100;
    TAdminData area;
    z48PWString text;
    // The first region supplies the country row that the other calls need, so nothing is read
    // without it.
    if (!map.ReadRegionCountry(0, area, true, &text)) return;
    const uint8_t country = area.GetCountryRow();
    uint32_t offset = 0, length = 0;
    // Here too the step is a length from the file, and the limit of 100 ends a walk that does not
    // move on.
    for (int32_t left = kMostAreas; left > 0; --left, offset += length) {
        if (!map.ReadAdminRecord(country, offset, area, length, true, &text)) break;
        map.GetAdminPath(country, offset, text, 0);
    }
    map.GetLsdGroupIndex(0, country, length);
}

void ReadMap(CQTMapLoader& map) {
    C3DFile file(map.GetMapId());
    // The file reads through the map given to it here, so the calls below need this to succeed.
    if (!file.Init(&map, nullptr)) return;

    const vec2i marketPlace(720000, 4686000);  // of the seed
    TNearestObjects nearest;
    // The rectangle comes from the damaged file and may not hold the place, so it is asked before
    // the place is made relative to the map.
    if (map.GetMapRect().Contains(marketPlace))
        file.FindNearestMapObjects(file.ToMapRelative(marketPlace), {}, nearest);
    ReadAreas(map);
    ReadRoutes(map, file, marketPlace);
    ReadLocations(map, file, marketPlace, static_cast<uint8_t>(map.GetRegionOfAdmin({})));
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    InstalledMap map({std::string(data, data + size)});
    // Most damage is refused while the map is opened; the reader is used only when that went well.
    if (map.IsOpen()) ReadMap(map.reader);
    return 0;
}
