/*
 * Writes small elevation databases into a temporary folder and checks how a set of them finds a
 * tile. The set takes the files whose names begin with the given path, and the column in the tile
 * id decides which of them is asked. Write makes the files, and GetHeight reads one height back
 * through the set.
 */
#include "Engine/MapRes/WorldMap/Data/ElvDatabaseSet.h"

#include "tests/support/TempFolder.h"
#include "tests/support/TestPlatform.h"

namespace {

// The column takes bits 0 to 28, the row bits 29 to 57 and the level those from 58 on. Nothing is
// masked, so each number must fit its field.
constexpr uint64_t MakeId(uint64_t column, uint64_t row, uint64_t level) {
    return column | row << 29 | level << 58;
}

class ElvDatabaseSet : public PlatformTest {
protected:
    // A file with one flat tile of that height.
    void Write(const char* name, uint32_t firstColumn, uint32_t lastColumn, uint64_t id, int16_t height) {
        z48PDbDatabase database(z48PDbDatabase::EPositions::Bits64);
        CElvTable table;
        CElvTile tile;
        EXPECT_TRUE(database.Create(z48PWString((m_folder / name).c_str())));
        EXPECT_TRUE(table.Create(database, u"ELV_TABLE", {}));
        table.SetColumns(firstColumn, lastColumn);
        EXPECT_TRUE(tile.SetSize(5, 3));
        std::fill(tile.m_ElvData.begin(), tile.m_ElvData.end(), height);
        EXPECT_TRUE(table.Insert(CElvTable::GetKey(id), tile));
        EXPECT_TRUE(database.Close());
    }

    int GetHeight(uint64_t id) {
        CElvTile tile;
        EXPECT_TRUE(tile.SetSize(5, 3));
        // The last height of 5 x 5 and the last error. Neither 99 may survive, even if no tile is
        // found.
        tile.m_ElvData[24] = tile.m_Errs[2] = 99;  // from the last use
        m_set.GetTile(id, tile);
        EXPECT_EQ(tile.m_Errs[2], 0);
        return tile.m_ElvData[24];
    }

    TempFolder m_folder;
    CElvDatabaseSet m_set;
};

}  // namespace

TEST_F(ElvDatabaseSet, FindsTheFileByTheColumn) {
    EXPECT_EQ(GetHeight(MakeId(5, 1, 13)), 0) << "no files yet";
    // Both tiles have the same key.
    Write("World_1.db", 0, 9, MakeId(5, 1, 13), 300);
    // The columns differ by 16384, which the key leaves out, so only the column range of each file
    // tells the two tiles apart.
    Write("World_2.db", 16384, 16400, MakeId(16384 + 5, 1, 13), 400);
    Write("Moon_1.db", 0, 99, MakeId(50, 1, 13), 500);
    ASSERT_TRUE(m_set.Open(z48PWString((m_folder / "World").c_str()), 0, true));

    EXPECT_EQ(GetHeight(MakeId(5, 1, 13)), 300);
    EXPECT_EQ(GetHeight(MakeId(16384 + 5, 1, 13)), 400);
    EXPECT_EQ(GetHeight(MakeId(50, 1, 13)), 0) << "in a file of another name";
    EXPECT_EQ(GetHeight(MakeId(5, 1, 12)), 0);
    EXPECT_EQ(GetHeight(MakeId(5, 1, 14)), 0);

    int16_t max = 0, min = 0;
    EXPECT_TRUE(m_set.GetTileHeader(MakeId(5, 1, 13), max, min));
    EXPECT_EQ(max, 300);
    EXPECT_EQ(min, 300);
    // Here the result tells that the tile is missing, while GetTile fills the tile with zeros.
    EXPECT_FALSE(m_set.GetTileHeader(MakeId(6, 1, 13), max, min));

    WriteFile(m_folder / "World_3.db", "no database");
    // A single file of that name that is no database makes the whole set fail to open.
    EXPECT_FALSE(m_set.Open(z48PWString((m_folder / "World").c_str()), 0, true));
    EXPECT_FALSE(m_set.Open(z48PWString((m_folder / "missing/World").c_str()), 0, true));
}
