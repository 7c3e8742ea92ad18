/*
 * Builds a whole map in memory from a region and packs it in the forms a reader expects. The
 * constructor writes everything three times, because names, roads and words are stored in codes
 * that must first learn how often their symbols occur. Each pass starts with empty tiles, so just
 * the last one remains, and its sections then get their positions. After that the getters put
 * together tiles, base values and the package from what the passes left in tiles, limits and the
 * coders.
 */
#include "sample/map/SampleMap.h"

#include <algorithm>
#include <cmath>

#include "Engine/MapRes/Data/MapDataTypes.h"
#include "Engine/QTMap/Data/TileHeader.h"

namespace {

// Stands for a parameter that is not given and for the position of a section without bytes.
constexpr uint32_t kNone = UINT32_MAX;

// A kind of data with its parameters and, by their places, its extra values.
void WriteKind(ByteWriter& to, TMapDataTypes kind, const std::vector<uint32_t>& extra, uint32_t first = kNone,
               uint32_t second = kNone) {
    to.Write<uint8_t>(static_cast<uint8_t>(kind)).Write<uint32_t>(first).Write<uint32_t>(second);
    // One bit for each extra value, from bit 2 on: three values give 7 << 2 = 28. The byte has
    // room for six.
    to.Write<uint8_t>(static_cast<uint8_t>(((1u << extra.size()) - 1) << 2));
    for (const uint32_t value : extra) to.Write<uint32_t>(value);
}

}  // namespace

SampleMap::SampleMap(const SampleRegion& ofRegion, const std::function<void(SampleMap&)>& writer) : region(ofRegion) {
    turnsOfLinks.resize(region.links.size());
    for (const SampleForbiddenTurn& turn : region.forbiddenTurns) {
        // These are pointers into the region's list of turns, which must not change from here on.
        turnsOfLinks[turn.fromLink].push_back(&turn);
        // A turn back onto the same link is listed once.
        if (turn.toLink != turn.fromLink) turnsOfLinks[turn.toLink].push_back(&turn);
    }
    FindSearchNodes(*this);
    // In the first pass the names are learnt, and in the second the road and word codes, by then
    // with names in their final length and so at their final offsets. The third pass writes what
    // is kept. A writer is called in all three, so it should add the same things each time.
    Write(writer);
    m_names.MakeCodes();
    Write(writer);
    roadCodes.MakeCodes();
    wordCodes.MakeCodes();
    Write(writer);
    // Needs the final sizes of the sections, so it comes after the last pass.
    PlaceSections();
}

void SampleMap::Write(const std::function<void(SampleMap&)>& writer) {
    tiles.clear();
    limits = {};
    linkPlaces.assign(region.links.size(), {});
    // All tiles above those with something in them.
    for (const SampleLink& link : region.links) {
        // Climbs until it meets a tile that is already there, whose ancestors were added along
        // with it, or reaches level 0.
        for (TTileId tile = GetTileOfLink(link); tiles.try_emplace(tile).second && tile.GetLevel() > 0;) {
            tile = tile.GetParent();
        }
    }
    WriteAdminTree(*this);
    // Composed links are found early and written near the end, when the places of their links are
    // known.
    FindComposedLinks(*this);
    WriteRoads(*this);
    WriteUpperRoads(*this);
    WriteAreas(*this);
    WriteBuildings(*this);
    WriteNodes(*this);
    WriteLocationFiles(*this);
    WriteTrafficPlaces(*this);
    WriteComposedLinks(*this);
    if (writer) writer(*this);
}

// Each kind has a stretch of its own, as if the tiles lay in one file.
void SampleMap::PlaceSections() {
    constexpr uint32_t kFirst = 0x1000000;
    uint32_t position = kFirst;
    for (size_t section = 0; section < SampleTile::SectionCount; ++section) {
        for (auto& [id, tile] : tiles) {
            // Sections of one kind lie one behind the other in the order of the tiles. If the
            // first has 300 bytes, the second starts at 0x100012C. An empty one gets the position
            // of its successor, which GetTileBytes does not write.
            tile.positions[section] = position;
            position += static_cast<uint32_t>(tile.GetSections()[section]->size());
        }
    }
}

// The result is at least 65536, and for the buildings it is just that, since they are passed over.
uint32_t SampleMap::GetLargest(SampleTile::ESection section) const {
    size_t largest = 1 << 16;  // leaves room for what a test adds
    for (const auto& [id, tile] : tiles) {
        // Buildings are read by quarters, and need no such buffer.
        const std::string* const bytes = tile.GetSections()[section];
        if (bytes != &tile.buildings) largest = std::max(largest, bytes->size());
    }
    return static_cast<uint32_t>(largest);
}

recti SampleMap::GetGrid() const {
    const int32_t size = SampleRegion::kTileSize << region.finestLevel;
    // Rounds up to whole tiles of the top level: with tiles of 1000, an area 2500 wide gets 3 of
    // them and a grid of 3000.
    const vec2i topTiles = (region.area.GetSize() + vec2i(size - 1, size - 1)) / size;
    return {region.area.GetMin(), region.area.GetMin() + topTiles * size};
}

// Counts row by row over the grid of the finest level, so the tile has to be of that level. In a
// grid 32 tiles wide, row 2 and column 5 give 69.
uint32_t SampleMap::GetCell(TTileId tile) const {
    return tile.GetRow() * static_cast<uint32_t>(GetGrid().GetWidth() / SampleRegion::kTileSize) + tile.GetColumn();
}

recti SampleMap::GetTileRect(TTileId tile) const {
    const int32_t size = SampleRegion::kTileSize << GetLevelsBelow(tile.GetLevel());
    const vec2i corner = region.area.GetMin() + vec2i(static_cast<int32_t>(tile.GetColumn()) * size,
                                                      static_cast<int32_t>(tile.GetRow()) * size);
    return {corner, corner + vec2i(size, size)};
}

// The position must not lie left of the area or below it, as the division rounds towards zero. A
// position on an edge between two tiles belongs to the one with the higher column or row.
TTileId SampleMap::GetTileAt(const vec2i& position, uint32_t level) const {
    const vec2i inArea = position - region.area.GetMin();
    const int32_t size = SampleRegion::kTileSize << GetLevelsBelow(level);
    return {static_cast<uint32_t>(inArea.x / size), static_cast<uint32_t>(inArea.y / size), level};
}

TTileId SampleMap::GetTileBetween(const vec2i& from, const vec2i& to, uint32_t level) const {
    // From the corner, so that the half is rounded down on either side of Greenwich and of the equator.
    const vec2i corner = region.area.GetMin();
    return GetTileAt(corner + (from - corner + to - corner) / 2, level);
}

// The middle of the first two points decides, since the ends of a link may lie on the edge of a
// tile. A link therefore needs at least two points.
TTileId SampleMap::GetTileOfLink(const SampleLink& link) const {
    return GetTileBetween(link.points[0], link.points[1], region.finestLevel);
}

// The finest tiles keep their names one level up, which GetBaseValues tells with the level count
// of 1 for strings. A tile that is not there yet is made.
SampleTile& SampleMap::GetNameTile(TTileId tile) {
    return tiles[tile.GetLevel() == region.finestLevel ? tile.GetParent() : tile];
}

uint32_t SampleMap::AddName(SampleTile& tile, const SampleName& name) {
    // The offset is where the names end now, so it has to be taken before the name is appended. A
    // name that the tile already has keeps its first offset and is not encoded again.
    const auto [at, isNew] = tile.namePlaces.try_emplace(name, static_cast<uint32_t>(tile.names.size()));
    if (isNew) tile.names += EncodeName(name);
    return at->second;
}

std::string SampleMap::EncodeName(const SampleName& name) {
    if (!region.hasDrawnNames) return m_names.Encode(name);
    const auto addDrawn = [](const std::u16string& text) {
        // Between two marks stands the text, followed by the same text backwards: Bern becomes
        // \bBern\bnreB. An empty text stays empty, so that a missing language remains missing.
        return text.empty() ? text : u'\b' + text + u'\b' + std::u16string(text.rbegin(), text.rend());
    };
    return m_names.Encode({addDrawn(name.german), addDrawn(name.french), name.voice, addDrawn(name.english)});
}

uint32_t SampleMap::AddDistrict(SampleTile& tile, int32_t district) {
    if (const auto at = tile.districtPlaces.find(district); at != tile.districtPlaces.end()) return at->second;
    // Parents go first, so that they have a place in this tile when the record of the child is
    // written. The chain of parents must end in a negative one, or this would not return.
    if (const int32_t parent = region.districts[district].parent; parent >= 0) AddDistrict(tile, parent);
    const std::string record = WriteDistrict(*this, tile, district);
    // Taken after the parents are in and the record is made, because the section may have grown
    // until then.
    const auto place = static_cast<uint32_t>(tile.administrative.size());
    tile.administrative += record;
    return tile.districtPlaces[district] = place;
}

std::string SampleMap::GetTileBytes(TTileId id) const {
    const auto at = tiles.find(id);
    // The column takes the low 16 bits and the row the high ones: column 3 in row 2 gives 131075.
    const uint32_t place = id.GetColumn() | id.GetRow() << 16;
    ByteWriter bytes;
    // A tile with nothing in it is still answered, with a short header that tells its own size,
    // its place and its level.
    if (at == tiles.end()) {
        return bytes.Write<uint32_t>(TTileHeader::kEmptySize)
            .Write<uint32_t>(place)
            .Write<uint8_t>(static_cast<uint8_t>(id.GetLevel()))
            .bytes;
    }
    const SampleTile& tile = at->second;
    const auto sections = tile.GetSections();
    size_t size = TTileHeader::kSize;
    for (const std::string* section : sections) size += section->size();
    bytes.Write<uint32_t>(static_cast<uint32_t>(size)).Write<uint32_t>(place);
    bytes.Write<uint8_t>(static_cast<uint8_t>(id.GetLevel())).Write<uint32_t>(1).Write<uint32_t>(tile.roadInfo);
    size_t offset = TTileHeader::kSize;
    for (uint32_t i = 0; i < std::size(sections); ++i) {
        // Offsets count from the start of these bytes, while positions are those given by
        // PlaceSections.
        bytes.Write<uint32_t>(static_cast<uint32_t>(offset));
        bytes.Write<uint32_t>(sections[i]->empty() ? kNone : tile.positions[i]);
        offset += sections[i]->size();
    }
    // Fills the header up to its fixed size, from which the offsets above were counted.
    bytes.bytes.resize(TTileHeader::kSize);
    for (const std::string* section : sections) bytes.WriteBytes(*section);
    return bytes.bytes;
}

std::string SampleMap::GetBaseValues() const {
    const auto record = static_cast<uint16_t>(limits.routeRecord);
    // The same 16 bits in both halves: 300 gives 300 | 300 << 16 = 19661100.
    const uint32_t records = record | uint32_t{record} << 16;
    // With the levels that such data lie above the finest.
    const auto getLargestAbove = [&](SampleTile::ESection section, uint32_t levels) {
        // The low byte holds the levels, which leaves 24 bits for the size: 65536 and one level
        // give 16777217.
        return GetLargest(section) << 8 | levels;
    };
    const vec2i corner = region.area.GetMinXMaxY();
    const vec2i size = region.area.GetSize();
    ByteWriter to;
    for (const double degrees : {corner.x / 1e5, corner.y / 1e5, 0.0, 111320.0, 1.0, 0.0}) {
        // Map positions are in steps of 1e-5 degrees, so a corner at 744000 is 7.44 degrees and is
        // written as 744000000000.
        to.Write<int64_t>(std::llround(degrees * 1e11));
    }
    to.bytes.append(128, 0);
    to.Write<uint16_t>(105).Write<uint16_t>(0).Write<uint16_t>(0);

    // Gathered apart, because their count has to stand in front of them.
    ByteWriter kinds;
    uint8_t count = 0;
    const auto add = [&](TMapDataTypes kind, const std::vector<uint32_t>& extra, uint32_t first = kNone,
                         uint32_t second = kNone) {
        WriteKind(kinds, kind, extra, first, second);
        ++count;
    };
    add(TMapDataTypes::UpperRoads, {GetLargest(SampleTile::UpperRoads)});
    add(TMapDataTypes::Roads, {GetLargest(SampleTile::Roads), 0, 0, records, records});
    add(TMapDataTypes::ComposedLinks, {getLargestAbove(SampleTile::Roads, kComposedLevelsUp)});
    add(TMapDataTypes::TrafficPlaces, {}, 0, 1);
    add(TMapDataTypes::Nodes, {GetLargest(SampleTile::Nodes)});
    add(TMapDataTypes::Areas, {getLargestAbove(SampleTile::Areas, 1), static_cast<uint32_t>(limits.areaPoints)});
    add(TMapDataTypes::Strings, {getLargestAbove(SampleTile::Names, 1)}, 0, 0);
    add(TMapDataTypes::Locations, {getLargestAbove(SampleTile::Names, 1)});
    add(TMapDataTypes::Administrative, {getLargestAbove(SampleTile::Administrative, 1)});
    to.Write<uint8_t>(count).Write<uint8_t>(0).WriteBytes(kinds.bytes);
    to.Write<uint8_t>(1).Write<uint8_t>(region.country);  // the country of its traffic places

    to.Write<uint32_t>(0).Write<uint32_t>(0);
    to.Write<uint32_t>(static_cast<uint32_t>(size.x)).Write<uint32_t>(static_cast<uint32_t>(size.y));
    to.Write<uint8_t>(30);  // signs of a link
    for (uint16_t preset = 0; preset < 27; ++preset) to.Write<uint16_t>(preset);
    to.Write<uint32_t>(static_cast<uint32_t>(limits.composedLinks));
    to.bytes.append(7 * sizeof(uint32_t), 0);
    to.Write<uint16_t>(record).Write<uint16_t>(0).Write<uint32_t>(0);
    to.Write<uint32_t>(static_cast<uint32_t>(limits.locationRecord));
    to.Write<uint16_t>(static_cast<uint16_t>(limits.indexWord));
    to.Write<uint32_t>(static_cast<uint32_t>(limits.linkPoints)).Write<uint32_t>(0).Write<uint32_t>(0);
    const recti grid = GetGrid();
    for (const int32_t edge : {grid.minX, grid.minY, grid.maxX, grid.maxY}) to.Write<int32_t>(edge);
    to.Write<uint16_t>(0).Write<uint8_t>(static_cast<uint8_t>(region.finestLevel)).Write<uint32_t>(0);
    const vec2i topTiles = grid.GetSize() / (SampleRegion::kTileSize << region.finestLevel);
    to.Write<uint16_t>(static_cast<uint16_t>(topTiles.x)).Write<uint16_t>(static_cast<uint16_t>(topTiles.y));
    to.Write<uint16_t>(0);
    char check = 0;
    // The exclusive or of all the bytes before it, so that with this byte the whole comes to 0. It
    // has to be worked out last.
    for (const char byte : to.bytes) check = static_cast<char>(check ^ byte);
    to.bytes.push_back(check);
    return to.bytes;
}

CMapBaseValues SampleMap::ReadBaseValues() const {
    const std::string bytes = GetBaseValues();
    z48PByteCursor from(bytes.data(), bytes.size());
    CMapBaseValues values;
    // Reads back what was just written and stops the program if the reader fails or leaves bytes
    // over, so a change in the layout above must fit CMapBaseValues::Read.
    if (!values.Read(from) || !from.AtEnd()) std::abort();
    return values;
}

std::string SampleMap::GetMapInfo() const {
    ByteWriter to;
    const auto add = [&](std::u16string_view text) {
        // The length counts 16-bit units and not bytes, so Sample is written with a 6. An empty
        // text is a length of 0 alone.
        to.Write<uint16_t>(static_cast<uint16_t>(text.size())).WriteText(text);
    };
    const SampleName& name = region.districts[0].name;
    add(u"Sample");
    to.Write<uint16_t>(1).Write<uint8_t>(region.supplier).Write<uint16_t>(region.dataVersion);
    add(name.german);
    add(name.french);
    to.Write<uint32_t>(0).Write<uint8_t>(0);
    add(u"Nobody's land");  // copyright
    for (int32_t unused = 0; unused < 4; ++unused) add(u"");
    to.Write<uint16_t>(static_cast<uint16_t>(countries.size()));
    for (const Country& country : countries) to.Write<uint8_t>(country.id);
    for (const int32_t edge : {region.area.minX, region.area.minY, region.area.maxX, region.area.maxY}) {
        to.Write<int32_t>(edge);
    }
    return to.Write<uint32_t>(0).Write<uint8_t>(0).bytes;  // no detailed squares
}

std::string SampleMap::GetPackage() const {
    enum : uint8_t { BaseValues = 0x04, Codes = 0x08, Buildings = 0x10, Overlay = 0x20, Info = 0x40 };
    ByteWriter to;
    to.Write<uint8_t>(BaseValues | Codes | Buildings | Overlay | Info);
    const std::string none;
    // The order of the blocks is fixed, and each is led by its size. The empty one still writes a
    // size of 0, so that those after it keep their turn.
    for (const std::string& block : {GetBaseValues(), GetNameSection(), GetMapInfo(), none, roadCodes.GetRecord(),
                                     wordCodes.GetRecord(), WriteBuildingSection(region)}) {
        to.Write<uint32_t>(static_cast<uint32_t>(block.size())).WriteBytes(block);
    }
    return to.bytes;
}
