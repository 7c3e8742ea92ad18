#include "SearchSys/src/Common/3DFileRouteReader.h"

namespace {

// A road that merely crosses a tile is not worth all the streets beside it, unless they are so few that fetching them
// all is less work than the two reads for one.
constexpr uint32_t kReadsBeforeFetch = 2;
constexpr size_t kFewBytes = 2048;
constexpr size_t kMostFetchedBytes = 1 << 20;
constexpr size_t kMostBytesOfTile = kMostFetchedBytes / 4;

}  // namespace

C3DFile::CRouteReader::CRouteReader(C3DFile& file) : m_file(file) {
    m_composedLevel = file.GetValues().GetLevelOf(TMapDataTypes::ComposedLinks);
}

bool C3DFile::CRouteReader::ReadLinkRouteData(TLinkRoutingData& data, const TLinkRef& link) {
    const bool isComposed = link.tile.GetLevel() == m_composedLevel;
    TTile& tile = GetTile(link.tile);
    if (tile.bytes.empty()) {
        const uint32_t reads = tile.reads++;
        if (reads == 0 && !isComposed) FetchRoads(link.tile, tile, kFewBytes);
        if (reads == kReadsBeforeFetch) {
            isComposed ? FetchComposedLinks(link.tile, tile) : FetchRoads(link.tile, tile, kMostBytesOfTile);
        }
    }
    if (tile.bytes.empty()) return m_file.ReadLinkRouteData(data, link);

    data.Reset(link);
    if (isComposed) {
        data.composedRecord = link.record;
        data.available = m_file.ReadUFRutData(tile.header, data, tile.bytes) && !data.continues;
    } else {
        data.available = m_file.ReadLinkRoute(tile.roads, data);
    }
    // The file tells what is wrong, and knows links that are stored in several parts.
    return data.available || m_file.ReadLinkRouteData(data, link);
}

C3DFile::CRouteReader::TTile& C3DFile::CRouteReader::GetTile(TTileId id) {
    if (m_last && id == m_lastId) return *m_last;
    m_last = nullptr;
    if (m_bytes + m_tiles.size() * sizeof(TTile) > kMostFetchedBytes) {
        m_tiles.clear();
        m_bytes = 0;
    }
    m_lastId = id;
    return *(m_last = &m_tiles[id]);
}

void C3DFile::CRouteReader::Fetch(TTileId id, TTile& tile, uint32_t position, size_t size) {
    if (size > kMostBytesOfTile) return;
    tile.bytes = m_file.Read(tile.buffer, size, position, TMapDataTypes::Roads, id);
    m_bytes += tile.buffer.GetSize();
}

void C3DFile::CRouteReader::FetchRoads(TTileId id, TTile& tile, size_t mostBytes) {
    if (m_file.OpenRoads(id, tile.roads) != IReader::Success || tile.roads.section.size > mostBytes) return;
    const TTileSection& section = tile.roads.section;
    Fetch(id, tile, section.position, section.size);
    if (tile.bytes.size() != section.size) tile.bytes = {};
    if (!tile.bytes.empty()) tile.roads.records = tile.bytes.subspan(tile.roads.layout.firstRecord);
}

// Nothing tells where their connections end; they seldom take more room than the records.
void C3DFile::CRouteReader::FetchComposedLinks(TTileId id, TTile& tile) {
    if (!m_file.GetMap().GetUFHeaderRec(id, tile.header) || tile.header.tile != id) return;
    const size_t records = tile.header.info >> 2;
    Fetch(id, tile, tile.header.recordBase, 2 * records + m_file.GetValues().composedConnectionBlockSize);
}
