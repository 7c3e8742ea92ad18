// Links as route calculation needs them, and the places of traffic messages.
#include <algorithm>

#include "Platform/Core/Log.h"
#include "Platform/IO/CompactInt.h"
#include "SearchSys/src/Common/3DFile.h"

namespace {

// One byte of country, four of tile and direction, then three values of three bytes: 1 + 4 + 9 =
// 14, just what ReadTmcRecord takes from its cursor.
constexpr uint32_t kTmcRecordSize = 14;

// Takes what both forms of record share. Class, layer and length are stored differently in each
// form, so the callers set those themselves.
void TakeRecord(const TRouteRecord& record, TLinkRoutingData& data) {
    data.attributes = record.attributes;
    data.ferryValues = record.ferryValues;
    data.connectionsAtStart = record.connections.first;
    data.connectionsAtEnd = record.connections.second;
    data.manoeuvreCount = static_cast<uint8_t>(record.manoeuvres);
}

// The cursor is checked only after reading, so connections that run past its end show up here. The
// position serves the message alone.
bool TakeConnections(z48PByteCursor from, ERouteForm form, const TRouteRecord& record, uint32_t position,
                     TLinkRoutingData& data) {
    ReadConnections(from, form, record, data);
    return Z48_LOG_UNLESS(from.Ok(), "ReadLinkDraw: failed to read record from offset %i, tile %d", position,
                          data.link.tile.GetWord());
}

}  // namespace

// An invalid tile is NotThere while a reader is open and Failure without one. ReadLinkRouteData
// passes over the first in silence and reports the second.
C3DFile::TReadMapError C3DFile::OpenTile(TTileId tile, TSearchSysTileData& data) const {
    data = GetMap().GetSearchSysTileData(tile);
    if (data.valid) return IReader::Success;
    return GetReader() ? IReader::NotThere : IReader::Failure;
}

C3DFile::TReadMapError C3DFile::OpenRoads(TTileId tile, TRoads& roads) const {
    TSearchSysTileData data;
    // This relies on Success being zero: whatever else OpenTile returns leaves here.
    if (const TReadMapError error = OpenTile(tile, data)) return error;
    const TTileSection& section = data.header.roads;
    if (!section.IsPresent()) return IReader::NoResult;
    const TRouteLayout layout(data.header.roadInfo);
    // Summed in 64 bits so that damaged sizes cannot wrap around. With 20 bytes before the records
    // and 90 of connections, a section of 100 is refused. ReadLinkRoute subtracts connectionsSize
    // from the section's size and relies on this.
    if (uint64_t{layout.firstRecord} + layout.connectionsSize > section.size) return IReader::Failure;
    // Also drops the records of an earlier tile, so links are read from the map until the caller
    // attaches fetched bytes.
    roads = {};
    roads.tile = tile;
    roads.layout = layout;
    roads.section = section;
    roads.origin = ToMapRelative(data.rect.GetMinXMaxY());
    return IReader::Success;
}

// The fetched bytes begin at the first record, so there the offset is used as it is. From the map,
// section 1000, first record 20 and record 8 give position 1028. The buffer must stay untouched
// while the cursor is in use.
z48PByteCursor C3DFile::GetRecord(const TRoads& roads, uint32_t record, size_t size, CMemBuffer& buffer) {
    if (!roads.records.empty()) {
        z48PByteCursor from(roads.records);
        from.Seek(record);
        return from;
    }
    const uint32_t position = roads.section.position + roads.layout.firstRecord + record;
    const std::span<const uint8_t> bytes = Read(buffer, size, position, TMapDataTypes::Roads, roads.tile);
    z48PByteCursor from(bytes);
    if (bytes.empty()) {
        Z48_LOG(Error, "ReadLinkDraw: failed to read record from offset %i, tile %d", position, roads.tile.GetWord());
        from.Fail();
    }
    return from;
}

// Reads the record first, since it tells where the connections are, and then those. On failure
// data may be partly filled.
bool C3DFile::ReadLinkRoute(const TRoads& roads, TLinkRoutingData& data) {
    const CMapBaseValues& map = GetValues();
    const TRecordPlace place{"ReadLinkDraw", data.link.record, roads.tile};
    const bool isInMemory = !roads.records.empty();
    z48PByteCursor from(roads.records);
    if (isInMemory) {
        from.Seek(place.record);
    } else {
        from = GetRecord(roads, place.record, map.routingPartSize, m_threads.Get().record);
    }
    TRouteRecord record;
    if (!ReadRouteRecord(from, ERouteForm::Link, roads.layout.fieldSize, map, place, record, data.manoeuvres)) {
        return false;
    }
    if (!record.CheckConnections(place)) return false;
    TakeRecord(record, data);
    data.roadClass = record.GetClass();
    data.layer = record.traits & TRouteRecord::LayerMask;
    // Only the low sixteen bits count, without the last two: 0x10190 becomes 0x190 = 400, then
    // 100.
    data.length = (record.value & UINT16_MAX) >> 2;
    // The connections lie at the end of the section: position 1000, size 500 and 200 bytes of
    // connections give 1300. OpenRoads has made sure that this does not go below the section.
    const uint32_t connections = roads.section.position + roads.section.size - roads.layout.connectionsSize;
    const uint32_t position = connections + record.GetConnectionPlace();
    if (isInMemory) {
        // The fetched bytes reach to the end of the section, so their tail is the same block as
        // the one at that position.
        from = z48PByteCursor(roads.records.last(roads.layout.connectionsSize));
        from.Seek(record.GetConnectionPlace());
    } else {
        from = z48PByteCursor(
            Read(m_threads.Get().connections, map.connectionBlockSize, position, TMapDataTypes::Roads, roads.tile));
    }
    return TakeConnections(from, ERouteForm::Link, record, position, data);
}

// Reads one part of a composed link. The fetched bytes, if there are some, begin at recordBase,
// and composedRecord must be set before the call.
bool C3DFile::ReadUFRutData(const TUFHeaderRec& header, TLinkRoutingData& data, std::span<const uint8_t> fetched) {
    const CMapBaseValues& map = GetValues();
    const TRecordPlace place{"ReadUFRutData", data.composedRecord, header.tile};
    const auto read = [&](uint32_t offset, size_t size) {
        // A piece that is not wholly among the fetched bytes is read from the map: with 1000 of
        // them, offset 990 and size 20 need 1010.
        if (uint64_t{offset} + size <= fetched.size()) return fetched.subspan(offset, size);
        return Read(m_threads.Get().record, size, header.recordBase + offset, TMapDataTypes::Roads, header.tile);
    };
    const std::span<const uint8_t> bytes = read(data.composedRecord, map.composedRecordSize);
    if (bytes.empty()) {
        Z48_LOG(Error, "ReadUFRutData: failed to read record from offset(%i)", header.recordBase + data.composedRecord);
        return false;
    }
    z48PByteCursor from(bytes);
    TRouteRecord record;
    // The two low bits of info hold the field size less one, the others the offset of the
    // connections: 401 means fields of 2 bytes and connections from 100.
    if (!ReadRouteRecord(from, ERouteForm::ComposedLink, (header.info & 3) + 1, map, place, record, data.manoeuvres) ||
        !record.CheckConnections(place)) {
        return false;
    }
    TakeRecord(record, data);
    // From here on the link names its place among the composed links, no longer the route record
    // that was asked for. That one stays in composedRecord, for reading further parts.
    data.link.record = header.linkBase + record.linkPosition;
    data.continues = record.connectionsTellLayer;
    data.mayLackParts = record.beginsChain;
    data.length = record.value >> 2;
    const uint32_t block = (header.info >> 2) + record.firstField;
    return TakeConnections(z48PByteCursor(read(block, map.composedConnectionBlockSize)), ERouteForm::ComposedLink,
                           record, header.recordBase + block, data);
}

// A tile without a header of its own is no failure: the result is true and data stays as it was
// passed in.
bool C3DFile::ReadComposedLink(TLinkRoutingData& data) {
    IReader& reader = GetMap();
    TUFHeaderRec first;
    if (!reader.GetUFHeaderRec(data.link.tile, first) || first.tile != data.link.tile) return true;
    data.composedRecord = data.link.record;
    data.available = true;
    if (!ReadUFRutData(first, data)) return false;
    // A link that is stored in several parts begins with the first one and ends as the last one does.
    if (!data.continues) return true;
    // Each part overwrites data, so the two flags of the latest one are kept aside. If the headers
    // run out first, continues stays true.
    bool mayLackParts = data.mayLackParts, continues = true;
    TUFHeaderRec part = first;
    while (continues && reader.GetNextUFHeaderRec(part)) {
        if (!ReadUFRutData(part, data)) return false;
        mayLackParts = data.mayLackParts;
        continues = data.continues;
    }
    // The reader goes back, too: the parts may lie in different files.
    if (!reader.GetUFHeaderRec(data.link.tile, first) || !ReadUFRutData(first, data)) return false;
    // Reading the first part again has set these to its own values.
    data.mayLackParts = mayLackParts;
    data.continues = continues;
    return true;
}

// True does not mean that there is data: for a tile that is not there available is not set, so
// callers have to look at both.
bool C3DFile::ReadLinkRouteData(TLinkRoutingData& data, const TLinkRef& link) {
    data.Reset(link);
    if (link.tile.GetLevel() == GetValues().GetLevelOf(TMapDataTypes::ComposedLinks)) {
        return Z48_LOG_UNLESS(ReadComposedLink(data),
                              "ReadLinkRouteData: UF Route record at index %i and tile %i could not be read! ",
                              link.record, link.tile.GetWord());
    }
    TRoads roads;
    const TReadMapError error = OpenRoads(link.tile, roads);
    if (error == IReader::NotThere) return true;
    data.available = error == IReader::Success && ReadLinkRoute(roads, data);
    return Z48_LOG_UNLESS(data.available, "ReadLinkRouteData: Route record at index %i and tile %i could not be read! ",
                          link.record, link.tile.GetWord());
}

bool C3DFile::ReadUFComposedData(const TLinkRef& composed, z48std::vector<TLinkRef>& links) {
    links.clear();
    const uint32_t mostLinks = GetValues().maxComposedLinks;
    constexpr size_t kLinkSize = 8;  // at most
    // The cap of 65536 links keeps the buffer at 512 KB or less, whatever the map's values say.
    const size_t size = kLinkSize * std::min<size_t>(mostLinks, 1 << 16);
    z48PByteCursor from(
        Read(m_threads.Get().record, size, composed.record, TMapDataTypes::ComposedLinks, composed.tile));
    if (from.AtEnd()) {
        Z48_LOG(Error, "ReadUFComposedData: Record at offset %i could not be read! ", composed.record);
        return false;
    }
    const uint32_t count = DecodeCompactInt(from);
    constexpr size_t kShortestLink = 3;
    // Column, row and at least one byte of record make three, so a count of 10 needs 30 bytes.
    // Checking this first keeps a damaged count from filling the list.
    if (count > mostLinks || !from.Fits(count, kShortestLink)) from.Fail();
    for (uint32_t i = 0; i < count && from.Ok(); ++i) {
        // Column comes before row in the file, and the declarations are evaluated in that order.
        const uint32_t column = from.Read<uint8_t>(), row = from.Read<uint8_t>();
        links.push_back({DecodeCompactInt(from), ExpandTileId(composed.tile, column, row)});
    }
    if (from.Ok()) return true;
    Z48_LOG(Error, "ReadUFComposedData: Buffer overflow! Record offset(%i)", composed.record);
    links.clear();
    return false;
}

// Bytes after the last whole record are not counted: 30 bytes hold 2 records.
uint32_t C3DFile::GetTmcRecordCount() {
    return GetMap().GetTrafficPlacesSize() / kTmcRecordSize;
}

bool C3DFile::ReadTmcRecord(uint32_t index, TLinkTmcRecord& record) {
    constexpr uint32_t kSize = kTmcRecordSize;
    // Keeps the product below within 32 bits.
    if (index > UINT32_MAX / kSize) return false;
    const uint32_t offset = index * kSize;
    TReadMapError error;
    z48PByteCursor from(Read(m_threads.Get().record, kSize, offset, TMapDataTypes::TrafficPlaces, {}, &error));
    // Only a Failure is worth a message; a map without such records just ends the search.
    if (error == IReader::NotThere || from.AtEnd()) {
        if (error == IReader::Failure)
            Z48_LOG(Error, "ReadTmcRecord : Failed reading TMC record with offset %i!", offset);
        return false;
    }
    const CMapBaseValues& map = GetValues();
    const uint8_t country = from.Read<uint8_t>();
    if (country >= map.trafficCountryCount) {
        Z48_LOG(Error, "ReadTmcRecord : Country code is not in the TMC country list %i by record %i!", country, offset);
        return false;
    }
    // Two statements, because the operands of one expression could be read in either order. 0x1234
    // followed by 0x05 gives 0x051234.
    const auto read24 = [&] {
        const uint32_t low = from.Read<uint16_t>();
        return low | uint32_t{from.Read<uint8_t>()} << 16;
    };
    constexpr uint32_t kNone = 0x3FFFFF;
    const uint32_t place = from.Read<uint32_t>();
    record.country = map.trafficCountries[country];
    // The low two bits are the direction, the rest is the index of the grid tile: 41 means
    // direction 1 in tile 10.
    record.direction = place & 3;
    record.link = {read24(), GetGridTileIdOfIndex(place >> 2)};
    record.secondRecord = read24();
    if (record.secondRecord == kNone) record.secondRecord = TLinkRef::kNone;
    record.location = read24();
    return from.Ok();
}
