/*
 * Hands out one shared object for each map and does the tile, frame and distance arithmetic on
 * which the search operations rest. The object and the count of its users lie in the work buffers
 * of CSearchSys, and both are used here under its lock. Init takes the frame and the distances
 * from the reader and keeps them. Questions about tiles ask the map's base values anew through
 * GetMap, which falls back to a closed map once OnMapClosed has cleared the reader. Read brings
 * bytes of the map into a buffer that the caller provides.
 */
#include "SearchSys/src/Common/3DFile.h"

#include <algorithm>
#include <cmath>

#include "Engine/StringRes/UIString.h"
#include "Platform/Core/Log.h"
#include "Platform/Core/Numbers.h"
#include "Platform/Geometry/MapUnits.h"
#include "SearchSys/src/Common/SearchSys.h"

C3DFile* C3DFile::GetInstance(uint32_t mapId) {
    CSearchSys& search = *CSearchSys::GetInstance();
    z48PMutexLock lock(search.GetLock());
    CSearchSys::TWorkBuffers& map = search.GetWorkBuffers(mapId);
    // A new object has no reader until Init is called. The lock is held from the look-up to the
    // count, so two threads that ask at once get the same object.
    if (!map.mapFile) map.mapFile.reset(new C3DFile(mapId));
    ++map.references;
    return map.mapFile.get();
}

void C3DFile::DeleteInstance(C3DFile* file, uint32_t mapId) {
    CSearchSys& search = *CSearchSys::GetInstance();
    z48PMutexLock lock(search.GetLock());
    CSearchSys::TWorkBuffers& map = search.GetWorkBuffers(mapId);
    if (!file || !map.mapFile) return;
    // A pointer of another map would otherwise use up a reference that somebody else still holds.
    if (file != map.mapFile.get()) {
        Z48_LOG(Error, "DeleteInstance(): Invalid pointer");
        return;
    }
    if (--map.references == 0) map.mapFile.reset();
}

// The frame stays: places that were read before are counted from it.
void C3DFile::OnMapClosed(uint32_t mapId) {
    CSearchSys& search = *CSearchSys::GetInstance();
    z48PMutexLock lock(search.GetLock());
    if (C3DFile* const file = search.FindMapFile(mapId)) file->m_reader = nullptr;
}

bool C3DFile::Init(IReader* reader, IUIString* uiString) {
    m_reader = reader;
    m_uiString = uiString;
    m_frame = kWorldBox;
    if (reader) {
        const CMapBaseValues& map = reader->GetMapBaseValues();
        const vec2i corner(z48Round<int32_t>(map.west * kMapUnitsPerDegree),
                           z48Round<int32_t>(map.north * kMapUnitsPerDegree));
        const vec2i size = map.mapBox.GetSize();
        // Absolute y grows to the north, so the corner has the largest y: corner (5000, 9000) and
        // size 1000 by 800 give {5000, 8200, 6000, 9000}. ToMapRelative then turns the corner into
        // (0, 0).
        m_frame = {corner.x, corner.y - size.y, corner.x + size.x, corner.y};
    }
    m_distances.Init(reader ? &reader->GetMapBaseValues() : nullptr);
    m_initialised = true;
    return true;
}

z48PWString C3DFile::GetStringUI(int32_t id) const {
    return m_uiString ? m_uiString->GetText(id) : z48PWString();
}

bool C3DFile::IsPointTileAvailable(const vec2i& place) const {
    return GetMap().IsTileAvailableAt(place, GetValues().levelCount);
}

TTileId C3DFile::GetLevelTile(TTileId tile, TMapDataTypes levelOf) const {
    const uint32_t level = GetValues().GetLevelOf(levelOf);
    // A tile on that level or a coarser one comes back unchanged.
    return level < tile.GetLevel() ? tile.GetAncestor(level) : tile;
}

TTileId C3DFile::MakeGridTileId(TTileId tile) const {
    return GetLevelTile(tile, TMapDataTypes::Strings);
}

TTileId C3DFile::MakeRoutingTileId(TTileId tile) const {
    return GetLevelTile(tile, TMapDataTypes::ComposedLinks);
}

TTileId C3DFile::ExpandTileId(TTileId routingTile, uint32_t column, uint32_t row) const {
    const CMapBaseValues& map = GetValues();
    const uint32_t steps = map.GetKind(TMapDataTypes::ComposedLinks).levelOffset & 0xF;
    // Each level down doubles columns and rows: with 2 steps, column 1 in tile column 3 becomes 3
    // * 4 + 1 = 13. Column and row must then be below 4, or they run into the next tile.
    return {(routingTile.GetColumn() << steps) + column, (routingTile.GetRow() << steps) + row, map.levelCount};
}

C3DFile::TGrid C3DFile::GetGrid() const {
    const CMapBaseValues& map = GetValues();
    const int32_t width = map.gridBox.GetWidth();
    const int32_t tileSize = z48Divide<int32_t>(width, map.topTilesAcross, 1) >> std::min<uint32_t>(map.levelCount, 30);
    // The default has one column, since the operations on an index divide by that number.
    if (tileSize < 1) return {};
    return {tileSize, std::max<uint32_t>(static_cast<uint32_t>(width / tileSize), 1)};
}

TTileId C3DFile::GetGridTileIdOfIndex(uint32_t index) const {
    const uint32_t columns = GetGrid().columns;
    return {index % columns, index / columns, GetValues().levelCount};
}

vec2i C3DFile::GetTileCentre(uint32_t index) const {
    const TGrid grid = GetGrid();
    const auto column = static_cast<int32_t>(index % grid.columns), row = static_cast<int32_t>(index / grid.columns);
    // With 16 columns of tiles of 256 units, index 35 is column 3 and row 2; its centre lies 896
    // and 640 units from the box's minimum.
    return GetValues().gridBox.GetMin() + grid.tileSize / 2 + vec2i(column, row) * grid.tileSize;
}

uint32_t C3DFile::GetTileDistance(TTileId a, TTileId b, bool euclid) {
    if (a.GetLevel() != b.GetLevel()) return UINT32_MAX;
    const auto between = [](uint32_t x, uint32_t y) { return std::max(x, y) - std::min(x, y); };
    const uint32_t columns = between(a.GetColumn(), b.GetColumn()), rows = between(a.GetRow(), b.GetRow());
    // Tiles 3 columns and 4 rows apart give 8, or 6 when euclid is set; a tile and itself give 1.
    if (!euclid) return columns + rows + 1;
    return static_cast<uint32_t>(std::sqrt(columns * columns + rows * rows)) + 1;
}

int32_t C3DFile::GetTileDistanceKm(TTileId a, TTileId b) const {
    if (a.GetLevel() != b.GetLevel()) return INT32_MAX;
    const CMapBaseValues& map = GetValues();
    const int32_t tileSize =
        z48Divide<int32_t>(map.gridBox.GetWidth(), map.topTilesAcross) >> std::min<uint32_t>(a.GetLevel(), 30);
    // The unsigned difference wraps round, and the cast brings its sign back.
    const vec2i way(static_cast<int32_t>(a.GetColumn() - b.GetColumn()), static_cast<int32_t>(a.GetRow() - b.GetRow()));
    const vec2i metres = m_distances.ConvertMapToMeters(way * tileSize);
    // The list form of minmax returns copies; with two arguments it would return references to
    // temporaries. Sides of 4000 and 3000 give 4000 + 1500 - 500 = 5000, and 4000 and 1000 give
    // 4125.
    const auto [shorter, longer] = std::minmax({std::abs(metres.x), std::abs(metres.y)});
    // Within four percent of the way as the crow flies.
    const int64_t length =
        longer < int64_t{3} * shorter ? int64_t{longer} + shorter / 2 - longer / 8 : int64_t{longer} + shorter / 8;
    const int64_t whole = z48Saturate<int64_t>(static_cast<double>(length) * m_distances.GetDistanceFactor());
    // Rounds to the nearest kilometre: 1499 gives (2 + 1) / 2 = 1, and 1500 gives (3 + 1) / 2 = 2.
    return z48Saturate<int32_t>((whole / 500 + 1) / 2);
}

recti C3DFile::GetSearchBox(const vec2i& place, int32_t radius) const {
    return GetSearchBoxFromMeters(m_distances.ConvertMapToMeters(place), radius);
}

recti C3DFile::GetSearchBoxFromMeters(const vec2i& metres, int32_t radius) const {
    const vec2i size = m_frame.GetSize();
    // Each corner is limited by itself, so near the edge of the map the place is no longer in the
    // middle of the box.
    const auto clamp = [&](const vec2i& corner) {
        const vec2i place = m_distances.ConvertMetersToMap(corner);
        return vec2i(std::clamp(place.x, 0, size.x), std::clamp(place.y, 0, size.y));
    };
    return {clamp(metres - radius), clamp(metres + radius)};
}

std::span<const uint8_t> C3DFile::Read(CMemBuffer& buffer, size_t size, uint32_t position, TMapDataTypes kind,
                                       TTileId tile, TReadMapError* error) {
    std::span<uint8_t> to;
    TReadMapError result = IReader::Failure;
    // The buffer only grows. The span that is returned points into it, and so holds only until the
    // buffer is used again.
    if (buffer.GetSize() >= size || buffer.Resize(size)) {
        to = {buffer.GetData(), size};
        result = GetMap().ReadMapData(to, position, kind, tile);
    }
    if (error) *error = result;
    return result == IReader::Success ? to : std::span<uint8_t>();
}
