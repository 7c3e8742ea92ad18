#include "sample/map/SampleMap.h"

#include <cmath>

#include "Engine/MapRes/Data/MapDataTypes.h"
#include "Engine/QTMap/Data/TileHeader.h"

namespace {

constexpr uint32_t kNone = UINT32_MAX;

// A kind of data with its parameters and, by their places, its extra values.
void WriteKind(ByteWriter& to, TMapDataTypes kind, const std::vector<uint32_t>& extra, uint32_t first = kNone,
               uint32_t second = kNone) {
    to.Write<uint8_t>(static_cast<uint8_t>(kind)).Write<uint32_t>(first).Write<uint32_t>(second);
    to.Write<uint8_t>(static_cast<uint8_t>(((1u << extra.size()) - 1) << 2));
    for (const uint32_t value : extra) to.Write<uint32_t>(value);
}

}  // namespace

SampleMap::SampleMap(const SampleRegion& ofRegion, const std::function<void(SampleMap&)>& writer) : region(ofRegion) {
    Write(writer);
    m_names.MakeCodes();
    Write(writer);
    roadCodes.MakeCodes();
    wordCodes.MakeCodes();
    Write(writer);
}

void SampleMap::Write(const std::function<void(SampleMap&)>& writer) {
    tiles.clear();
    linkPlaces.assign(region.links.size(), {});
    // All tiles above those with something in them.
    for (const SampleLink& link : region.links) {
        for (TTileId tile = GetTileOfLink(link); tiles.try_emplace(tile).second && tile.GetLevel() > 0;) {
            tile = tile.GetParent();
        }
    }
    WriteAdminTree(*this);
    FindComposedLinks(*this);
    WriteRoads(*this);
    WriteUpperRoads(*this);
    WriteAreas(*this);
    WriteNodes(*this);
    WriteLocationFile(*this);
    WriteTrafficPlaces(*this);
    WriteComposedLinks(*this);
    if (writer) writer(*this);
}

recti SampleMap::GetTileRect(TTileId tile) const {
    const int32_t size = SampleRegion::kTileSize << (kFinestLevel - tile.GetLevel());
    const vec2i corner = region.area.GetMin() + vec2i(static_cast<int32_t>(tile.GetColumn()) * size,
                                                      static_cast<int32_t>(tile.GetRow()) * size);
    return {corner, corner + vec2i(size, size)};
}

TTileId SampleMap::GetTileAt(const vec2i& position, uint32_t level) const {
    const vec2i inArea = position - region.area.GetMin();
    const int32_t size = SampleRegion::kTileSize << (kFinestLevel - level);
    return {static_cast<uint32_t>(inArea.x / size), static_cast<uint32_t>(inArea.y / size), level};
}

TTileId SampleMap::GetTileOfLink(const SampleLink& link) const {
    // Ends may lie on the edges of the tile, and so may one whole side of it.
    const vec2i middle = (link.points[0] + link.points[1]) / 2;
    return GetTileAt(middle, kFinestLevel);
}

SampleTile& SampleMap::GetNameTile(TTileId tile) {
    return tiles[tile.GetLevel() == kFinestLevel ? tile.GetParent() : tile];
}

uint32_t SampleMap::AddName(SampleTile& tile, const SampleName& name) {
    const auto [at, isNew] = tile.namePlaces.try_emplace(name, static_cast<uint32_t>(tile.names.size()));
    if (isNew) tile.names += m_names.Encode(name);
    return at->second;
}

uint32_t SampleMap::AddDistrict(SampleTile& tile, int32_t district) {
    if (const auto at = tile.districtPlaces.find(district); at != tile.districtPlaces.end()) return at->second;
    if (const int32_t parent = region.districts[district].parent; parent >= 0) AddDistrict(tile, parent);
    const std::string record = WriteDistrict(*this, tile, district);
    const auto place = static_cast<uint32_t>(tile.administrative.size());
    tile.administrative += record;
    return tile.districtPlaces[district] = place;
}

uint32_t SampleMap::GetSectionPosition(TTileId tile, uint32_t section) {
    return 0x1000000 * (section + 1) + tile.GetWord() % 0xFFF * 0x1000;
}

std::string SampleMap::GetTileBytes(TTileId id) const {
    const auto at = tiles.find(id);
    const uint32_t place = id.GetColumn() | id.GetRow() << 16;
    ByteWriter bytes;
    if (at == tiles.end()) {
        return bytes.Write<uint32_t>(TTileHeader::kEmptySize)
            .Write<uint32_t>(place)
            .Write<uint8_t>(static_cast<uint8_t>(id.GetLevel()))
            .bytes;
    }
    const SampleTile& tile = at->second;
    const std::string* const sections[] = {&tile.names, &tile.areas,          &tile.upperRoads,
                                           &tile.nodes, &tile.administrative, &tile.roads};
    size_t size = TTileHeader::kSize;
    for (const std::string* section : sections) size += section->size();
    bytes.Write<uint32_t>(static_cast<uint32_t>(size)).Write<uint32_t>(place);
    bytes.Write<uint8_t>(static_cast<uint8_t>(id.GetLevel())).Write<uint32_t>(1).Write<uint32_t>(tile.roadInfo);
    size_t offset = TTileHeader::kSize;
    for (uint32_t i = 0; i < std::size(sections); ++i) {
        bytes.Write<uint32_t>(static_cast<uint32_t>(offset));
        bytes.Write<uint32_t>(sections[i]->empty() ? kNone : GetSectionPosition(id, i));
        offset += sections[i]->size();
    }
    bytes.bytes.resize(TTileHeader::kSize);
    for (const std::string* section : sections) bytes.WriteBytes(*section);
    return bytes.bytes;
}

std::string SampleMap::GetBaseValues() const {
    constexpr uint32_t kSection = 1 << 16;  // the largest of each kind
    constexpr uint32_t kRecord = 2048;
    const vec2i corner = region.area.GetMinXMaxY();
    const vec2i size = region.area.GetSize();
    ByteWriter to;
    for (const double degrees : {corner.x / 1e5, corner.y / 1e5, 0.0, 111320.0, 1.0, 0.0}) {
        to.Write<int64_t>(std::llround(degrees * 1e11));
    }
    to.bytes.append(128, 0);
    to.Write<uint16_t>(105).Write<uint16_t>(0).Write<uint16_t>(0);

    ByteWriter kinds;
    uint8_t count = 0;
    const auto add = [&](TMapDataTypes kind, const std::vector<uint32_t>& extra, uint32_t first = kNone,
                         uint32_t second = kNone) {
        WriteKind(kinds, kind, extra, first, second);
        ++count;
    };
    add(TMapDataTypes::UpperRoads, {kSection});
    add(TMapDataTypes::Roads, {kSection, 0, 0, kRecord | kRecord << 16, kRecord | kRecord << 16});
    add(TMapDataTypes::ComposedLinks, {kSection << 8 | 2});
    add(TMapDataTypes::TrafficPlaces, {}, 0, 1);
    add(TMapDataTypes::Nodes, {kSection});
    add(TMapDataTypes::Areas, {kSection << 8 | 1, 4096});
    add(TMapDataTypes::Strings, {kSection << 8 | 1}, 0, 0);
    add(TMapDataTypes::Locations, {kSection << 8 | 1});
    add(TMapDataTypes::Administrative, {kSection << 8 | 1});
    to.Write<uint8_t>(count).Write<uint8_t>(0).WriteBytes(kinds.bytes);
    to.Write<uint8_t>(1).Write<uint8_t>(4);  // the country of its traffic places

    to.Write<uint32_t>(0).Write<uint32_t>(0);
    to.Write<uint32_t>(static_cast<uint32_t>(size.x)).Write<uint32_t>(static_cast<uint32_t>(size.y));
    to.Write<uint8_t>(30);  // signs of a link
    for (uint16_t preset = 0; preset < 27; ++preset) to.Write<uint16_t>(preset);
    to.Write<uint32_t>(100);  // links of a composed one
    to.bytes.append(7 * sizeof(uint32_t), 0);
    to.Write<uint16_t>(kRecord).Write<uint16_t>(0);                   // bytes of a route record
    to.Write<uint32_t>(0).Write<uint32_t>(1024).Write<uint16_t>(64);  // of a location, of an index word
    to.Write<uint32_t>(1000).Write<uint32_t>(0).Write<uint32_t>(0);   // points of a link
    to.Write<int32_t>(region.area.minX).Write<int32_t>(region.area.minY);
    to.Write<int32_t>(region.area.maxX).Write<int32_t>(region.area.maxY);
    to.Write<uint16_t>(0).Write<uint8_t>(kFinestLevel).Write<uint32_t>(0);
    const int32_t topTile = SampleRegion::kTileSize << kFinestLevel;
    to.Write<uint16_t>(static_cast<uint16_t>(size.x / topTile))
        .Write<uint16_t>(static_cast<uint16_t>(size.y / topTile));
    to.Write<uint16_t>(0);
    char check = 0;
    for (const char byte : to.bytes) check = static_cast<char>(check ^ byte);
    to.bytes.push_back(check);
    return to.bytes;
}

CMapBaseValues SampleMap::ReadBaseValues() const {
    const std::string bytes = GetBaseValues();
    z48PByteCursor from(bytes.data(), bytes.size());
    CMapBaseValues values;
    if (!values.Read(from) || !from.AtEnd()) std::abort();
    return values;
}

std::string SampleMap::GetMapInfo() const {
    ByteWriter to;
    const auto add = [&](std::u16string_view text) {
        to.Write<uint16_t>(static_cast<uint16_t>(text.size()));
        for (const char16_t unit : text) to.Write<char16_t>(unit);
    };
    const SampleName& name = region.districts[0].name;
    add(u"Sample");
    to.Write<uint16_t>(1).Write<uint8_t>(2).Write<uint16_t>(770);  // version 2.1.770
    add(name.german);
    add(name.french);
    to.Write<uint32_t>(0).Write<uint8_t>(0);
    add(u"Nobody's land");  // copyright
    for (int32_t unused = 0; unused < 4; ++unused) add(u"");
    to.Write<uint16_t>(1).Write<uint8_t>(region.country);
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
    for (const std::string& block :
         {GetBaseValues(), GetNameSection(), GetMapInfo(), none, roadCodes.GetRecord(), wordCodes.GetRecord(), none}) {
        to.Write<uint32_t>(static_cast<uint32_t>(block.size())).WriteBytes(block);
    }
    return to.bytes;
}
