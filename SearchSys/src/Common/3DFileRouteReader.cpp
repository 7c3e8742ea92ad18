#include "SearchSys/src/Common/3DFileRouteReader.h"

namespace {

// A road that merely crosses a tile is not worth all the streets beside it.
constexpr uint32_t kReadsBeforeFetch = 3;
constexpr size_t kMostFetchedBytes = 2 << 20;

}  // namespace

C3DFile::CRouteReader::CRouteReader(C3DFile& file) : m_file(file) {
    if (!file.GetReader()) return;
    const CMapBaseValues& map = file.GetValues();
    if (map.GetLevelOf(TMapDataTypes::ComposedLinks) != map.levelCount) m_plainLevel = map.levelCount;
}

bool C3DFile::CRouteReader::ReadLinkRouteData(TLinkRoutingData& data, const TLinkRef& link) {
    if (link.tile.GetLevel() != m_plainLevel) return m_file.ReadLinkRouteData(data, link);
    TTile& tile = GetTile(link.tile);
    if (tile.reads++ == kReadsBeforeFetch) Fetch(tile);
    if (tile.roads.records.empty()) return m_file.ReadLinkRouteData(data, link);

    data.Reset(link);
    data.available = m_file.ReadLinkRoute(tile.roads, data);
    return Z48_LOG_UNLESS(data.available, "ReadLinkRouteData: Route record at index %i and tile %i could not be read! ",
                          link.record, link.tile.GetWord());
}

C3DFile::CRouteReader::TTile& C3DFile::CRouteReader::GetTile(TTileId id) {
    TTile& tile = m_tiles[id.GetRow() % 16 * 16 + id.GetColumn() % 16];
    if (tile.id != id) Drop(tile);
    tile.id = id;
    return tile;
}

void C3DFile::CRouteReader::Drop(TTile& tile) {
    m_bytes -= tile.section.GetSize();
    tile.section.Resize(0);
    tile.roads.records = {};
    tile.reads = 0;
}

// When it fails, the links are still read one by one.
void C3DFile::CRouteReader::Fetch(TTile& tile) {
    if (m_file.OpenRoads(tile.id, tile.roads) != IReader::Success) return;
    const TTileSection& section = tile.roads.section;
    if (section.size > kMostFetchedBytes) return;
    if (m_bytes + section.size > kMostFetchedBytes) {
        for (TTile& other : m_tiles) Drop(other);
    }
    const auto bytes = m_file.Read(tile.section, section.size, section.position, TMapDataTypes::Roads, tile.id);
    m_bytes += tile.section.GetSize();
    if (bytes.size() == section.size) tile.roads.records = bytes.subspan(tile.roads.layout.firstRecord);
}
