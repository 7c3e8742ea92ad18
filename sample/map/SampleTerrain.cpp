/*
 * Makes up the heights of the hills and stores them as elevation tiles in a database.
 * WriteSampleTerrain starts a new file and, level by level, goes through the squares that the
 * hills can touch; WriteTerrainTile fills each from GetSampleHeight. As the height depends on the
 * place alone, neighbouring tiles and different levels agree wherever they share a point.
 */
#include "sample/map/SampleTerrain.h"

#include <cmath>
#include <filesystem>

#include "Engine/MapRes/WorldMap/Data/ElvDatabaseSet.h"
#include "Engine/MapRes/WorldMap/Terrain/ElevationGrid.h"
#include "Platform/Geometry/MapUnits.h"
#include "sample/map/SampleRegion.h"

namespace {

constexpr double kPlainRadius = 1500, kHillsRadius = 6000;  // map units
constexpr int32_t kTerrainSide = 129, kTerrainLevels = 5, kTerrainPatches = 16;
constexpr uint32_t kCoarsestTerrain = 7;
const vec2d kWorldCorner(kWorldBox.GetMin());

bool WriteTerrainTile(CElvTable& table, const vec2i& square, uint32_t level, double side) {
    CElvTile tile;
    if (!tile.SetSize(kTerrainSide, kTerrainLevels * kTerrainPatches)) return false;
    const TElevationGrid grid{tile.m_ElvData, kTerrainSide};
    for (int32_t row = 0; row < kTerrainSide; ++row) {
        for (int32_t column = 0; column < kTerrainSide; ++column) {
            // 129 points make 128 steps, so the first and last lie right on the edges. The last
            // column of a tile has the same places as the first of the next, which leaves no gap
            // between them.
            const vec2d inSquares = vec2d(square) + vec2d(column, row) * (1.0 / (kTerrainSide - 1));
            grid.At(column, row) = GetSampleHeight(kWorldCorner + inSquares * side);
        }
    }
    // The errors are computed from the grid, so the heights must be complete by now.
    ComputeLevelErrors(grid, kTerrainLevels, tile.m_Errs);
    // The column takes bits 0 to 28, the row bits 29 to 57, and the level those from 58 on.
    const uint64_t id = static_cast<uint64_t>(square.x) | static_cast<uint64_t>(square.y) << 29 | uint64_t{level} << 58;
    return static_cast<bool>(table.Insert(CElvTable::GetKey(id), tile));
}

}  // namespace

int16_t GetSampleHeight(const vec2d& place) {
    static const vec2d town(GetTownPlace({0, 0}));
    const vec2d way = place - town;
    const double outward = (way.GetLength() - kPlainRadius) / (kHillsRadius - kPlainRadius);
    if (outward <= 0 || outward >= 1) return 1;
    // Squaring makes the ring leave the plain and return to it without a kink. Halfway out it is
    // 16 * 0.25 * 0.25 = 1, a quarter of the way 0.5625.
    const double ring = 16 * std::pow(outward * (1 - outward), 2);
    // The waves take away at most 230 from 330, so the ridges stay between 100 and 560 and the
    // hills never sink below the plain.
    const double ridges = 330 + 170 * std::sin(way.x / 610) * std::cos(way.y / 470) +
                          60 * std::sin((way.x + way.y) / 190) * std::sin((way.x - way.y) / 230);
    return static_cast<int16_t>(1 + ring * ridges);
}

bool WriteSampleTerrain(const std::string& folder) {
    const std::string path = folder + "/Data/Res/Terrain_0.db";
    // An older file goes first, so that no tiles of it remain.
    std::filesystem::remove(path);
    z48PDbDatabase database(z48PDbDatabase::EPositions::Bits64);
    CElvTable table;
    if (!database.Create(z48PWString(path.c_str())) || !table.Create(database, u"ELV_TABLE", {})) return false;
    // The deepest level has the most columns, so its range holds those of all the others.
    table.SetColumns(0, (2u << CElvTable::kDeepestLevel) - 1);

    const vec2d town = vec2d(GetTownPlace({0, 0})) - kWorldCorner;
    for (uint32_t level = kCoarsestTerrain; level <= CElvTable::kDeepestLevel; ++level) {
        // A level divides the world into 2 << level squares across, 256 at level 7.
        const double side = 1.0 * kWorldWidth / (2 << level);
        const auto squareAt = [side](double place) { return static_cast<int32_t>(place / side); };
        for (int32_t y = squareAt(town.y - kHillsRadius); y <= squareAt(town.y + kHillsRadius); ++y) {
            for (int32_t x = squareAt(town.x - kHillsRadius); x <= squareAt(town.x + kHillsRadius); ++x) {
                if (!WriteTerrainTile(table, {x, y}, level, side)) return false;
            }
        }
    }
    return database.Close();
}
