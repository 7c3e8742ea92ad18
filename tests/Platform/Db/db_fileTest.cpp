/*
 * Checks that a database changed in place is whole after a killed process, a lost sector, a full
 * volume or a lack of memory. While a change is under way an undo file lies beside the database,
 * and the next opening for writing puts the old content back from it and removes it. The tests
 * interrupt a fixed change at one point after the other, open the file again and compare its
 * records with those before and after the change. The maps of records tell what is expected, as no
 * test trusts the file for that.
 */
#include "Platform/Db/db_file.h"

#include <filesystem>
#include <map>

#include "Platform/Db/db_table.h"
#include "tests/support/HeapRefusal.h"
#include "tests/support/KilledProcess.h"
#include "tests/support/LostSector.h"
#include "tests/support/TempFolder.h"
#include "tests/support/TestPlatform.h"
#include "tests/support/TestText.h"
#include "tests/support/TestVolume.h"
#include "tests/support/TextRecord.h"

namespace fs = std::filesystem;

namespace {

using TRecords = std::map<uint32_t, std::string>;

// The length depends on key and salt, so records differ in size and a mix-up shows. Key 40 gives
// 1480 % 900 + 20 = 600 letters a and "40"; with salt 1 it is 601 letters b, one character longer.
std::string MakeText(uint32_t key, int salt = 0) {
    return std::string(20 + (key * 37 + salt) % 900, static_cast<char>('a' + salt)) + std::to_string(key);
}

// A database of thirty records. What is done to it is done as the engine does it: with a Flush after each change.
class DbFile : public PlatformTest {
protected:
    using Table = z48PDbTable<uint32_t, 7>;

    DbFile() {
        z48PDbDatabase database;
        Table table;
        EXPECT_TRUE(database.Create(Wide(m_path)));
        EXPECT_TRUE(table.Create(database, u"T", {.uniqueKeys = true, .clusterSize = 128}));
        // Even keys from 2 to 60 make the thirty records and leave the odd ones free for the tests
        // to insert.
        for (uint32_t key = 2; key <= 60; key += 2) {
            TextRecord record(m_before[key] = MakeText(key));
            EXPECT_TRUE(table.Insert(key, record));
        }
        EXPECT_TRUE(database.Close());
    }

    // Opens for writing, which is what allows an interrupted change to be undone on the way.
    static bool Open(const std::string& path, z48PDbDatabase& database, Table& table) {
        return database.Open(Wide(path), false) && table.Open(database, u"T");
    }
    // Takes records out of the middle, which joins nodes, and adds as many.
    static bool Change(Table& table, TRecords& records) {
        // The map is brought up to date before the table, so it tells the intended state even if a
        // step fails. It may start empty when the caller needs just the change.
        TextRecord longer(records[40] = MakeText(40, 1)), added(records[31] = MakeText(31));
        records.erase(20);
        return table.Delete(20) && table.WriteRecord(table.Find(40), longer) && table.Insert(31, added);
    }
    bool ChangeFile() {
        z48PDbDatabase database;
        Table table;
        TRecords records;
        return Open(m_path, database, table) && Change(table, records) && database.Flush() && database.Close();
    }
    static TRecords ReadAll(Table& table) {
        TRecords records;
        TextRecord record;
        for (auto it = table.Begin(); it; it.Next()) {
            EXPECT_TRUE(table.ReadRecord(it, record));
            records[it.GetKey()] = record.text;
        }
        // The map keeps one text for each key, so a key met twice or lost on the way makes the
        // sizes differ.
        EXPECT_EQ(records.size(), table.GetKeyCount());
        return records;
    }
    static TRecords ReadAll(const std::string& path) {
        z48PDbDatabase database;
        Table table;
        EXPECT_TRUE(Open(path, database, table));
        return ReadAll(table);
    }

    TempFolder m_folder;
    const std::string m_path = m_folder / "test.db", m_undo = m_path + ".undo";
    TRecords m_before;
};

TEST_F(DbFile, IsWholeWhereverTheProcessIsKilled) {
    const std::string before = ReadFile(m_path);
    TRecords after = m_before;
    {
        z48PDbDatabase database;
        Table table;
        // One run without interruption; `after` now holds what a finished change must look like.
        ASSERT_TRUE(Open(m_path, database, table) && Change(table, after) && database.Close());
    }
    int kills = 0, undone = 0;
    for (;; ++kills) {
        // Each round starts from the same bytes and without an undo file, so the number of the
        // write is all that varies.
        WriteFile(m_path, before);
        fs::remove(m_undo);
        // The loop ends when the change gets through before reaching the write at which it would
        // be killed.
        if (!KillBeforeWrite(kills + 1, [this] { return ChangeFile(); })) break;
        // Putting back may be cut short, too.
        KillBeforeWrite(kills % 7 + 1, [this] { return ReadAll(m_path).size() > 0; });

        // The previous kill may have stopped the restoring halfway, so this opening has to finish
        // it from what is left.
        TRecords found = ReadAll(m_path);
        EXPECT_TRUE(found == m_before || found == after) << "killed before write " << kills + 1;
        undone += found == m_before;
        EXPECT_FALSE(fs::exists(m_undo));

        z48PDbDatabase database;
        Table table;
        TextRecord more(found[99] = MakeText(99));
        // A restored file must also take new records; one that merely reads well could still be
        // damaged inside.
        EXPECT_TRUE(Open(m_path, database, table) && table.Insert(99, more) && database.Close());
        EXPECT_EQ(ReadAll(m_path), found) << "killed before write " << kills + 1;
    }
    // Both outcomes must have occurred: kills that led back to the old state, and later ones after
    // which the change stood.
    EXPECT_GT(undone, 5);
    EXPECT_GT(kills, undone);
}

TEST_F(DbFile, ForgetsWhatIsNotFlushed) {
    z48PDbDatabase database;
    Table table;
    TRecords records;
    // Flushing the table alone does not make the change final. Without a Flush of the database,
    // Discard takes it back.
    ASSERT_TRUE(Open(m_path, database, table) && Change(table, records) && table.Flush());
    database.Discard();
    EXPECT_EQ(ReadAll(m_path), m_before);
}

// What an interrupted change of one file has left does nothing to another.
TEST_F(DbFile, OtherFilesOfThatNameStayAsTheyAre) {
    const std::string whole = ReadFile(m_path);
    // Kills one write later each time until an undo file with content is left behind. If the
    // change finishes first, the assertion stops the loop.
    for (int number = 1; !fs::exists(m_undo) || fs::file_size(m_undo) == 0; ++number) {
        ASSERT_TRUE(KillBeforeWrite(number, [this] { return ChangeFile(); }));
    }
    const std::string undo = ReadFile(m_undo);
    const struct {
        const char* what;
        std::string file, undo;
    } cases[] = {
        {"a shorter file", whole.substr(0, whole.size() / 2), undo},
        {"an undo file of zeros", whole, std::string(undo.size(), '\0')},
    };
    for (const auto& test : cases) {
        WriteFile(m_path, test.file);
        WriteFile(m_undo, test.undo);
        EXPECT_TRUE(z48PDbFile(Wide(m_path), z48PBinFile::ReadWrite).IsOpen()) << test.what;
        EXPECT_TRUE(ReadFile(m_path) == test.file) << test.what;
        EXPECT_FALSE(fs::exists(m_undo)) << test.what;
    }
    // This time the undo file is a real one, but a database created anew must not get old content
    // from it.
    WriteFile(m_undo, undo);
    z48PDbFile(Wide(m_path), z48PBinFile::CreateReadWrite).Close();
    EXPECT_FALSE(fs::exists(m_undo)) << "a new file";
}

TEST_F(DbFile, WhatCantBeReadNowIsPutBackLater) {
    for (int number = 1; !fs::exists(m_undo) || fs::file_size(m_undo) == 0; ++number) {
        ASSERT_TRUE(KillBeforeWrite(number, [this] { return ChangeFile(); }));
    }
    {
        const LostSector outOfReach(m_undo);
        // While the undo file can't be read the state of the database is unknown, so opening fails
        // and leaves the undo file for the next attempt.
        EXPECT_FALSE(z48PDbFile(Wide(m_path), z48PBinFile::ReadWrite).IsOpen());
    }
    EXPECT_EQ(ReadAll(m_path), m_before);
    EXPECT_FALSE(fs::exists(m_undo));
}

// What a failure has stopped is there up to one of the steps.
TEST_F(DbFile, AFailureLeavesItWhole) {
    TestVolume volume(512 * 1024);
    if (!volume) GTEST_SKIP() << volume.Reason();
    const std::string path = volume / "test.db";
    TRecords after = m_before;
    {
        z48PDbDatabase database;
        Table table;
        ASSERT_TRUE(Open(m_path, database, table) && Change(table, after));
        // The change was made just to fill `after`; discarding it keeps m_path as the unchanged
        // source of the copies below.
        database.Discard();
    }
    // A step may have succeeded before the failure, so old and new records may stand side by side,
    // but each text must be one of the two in full.
    const auto check = [&](const char* what, int64_t number) {
        for (const auto& [key, text] : ReadAll(path)) {
            const auto old = m_before.find(key), changed = after.find(key);
            EXPECT_TRUE((old != m_before.end() && text == old->second) ||
                        (changed != after.end() && text == changed->second))
                << what << ' ' << number << " record " << key;
        }
    };
    const auto change = [&] {
        z48PDbDatabase database;
        Table table;
        TRecords records;
        return Open(path, database, table) && Change(table, records) && database.Close();
    };
    for (int64_t granted = 0; granted < 40; ++granted) {
        WriteFile(path, ReadFile(m_path));
        try {
            // Each round moves the refusal further into the change. It ends with the block, so the
            // check reads with memory available again.
            const HeapRefusal refusal(granted, 1);
            change();
        } catch (const std::bad_alloc&) {
        }
        check("memory", granted);
    }
    for (size_t pages = 0; pages < 4; ++pages) {
        WriteFile(path, ReadFile(m_path));
        // The volume is filled after the copy is in place, leaving room for 0 to 3 pages of 4096
        // bytes, too little for the change.
        volume.Fill(pages * 4096);
        EXPECT_FALSE(change());
        check("space for pages", static_cast<int64_t>(pages));
        fs::remove(volume / "filling");
    }

    // There is always room to delete something, and to take that back.
    WriteFile(path, ReadFile(m_path));
    volume.Fill();
    // The discarded round has to come first: it must leave all 30 records, from which the second
    // takes two and keeps 28.
    for (const bool isKept : {false, true}) {
        z48PDbDatabase database;
        Table table;
        EXPECT_TRUE(Open(path, database, table) && table.Delete(20) && table.Delete(22) && table.Flush());
        if (!isKept) database.Discard();
        EXPECT_TRUE(database.Close());
        EXPECT_EQ(ReadAll(path).size(), m_before.size() - (isKept ? 2 : 0));
    }
    // Makes room again, since the undo file below has to be written before the volume is locked.
    fs::remove(volume / "filling");

    // On a card that can't be written what was interrupted is read as it stands.
    WriteFile(path + ".undo", "x");
    volume.MakeReadOnly();
    z48PDbDatabase database;
    EXPECT_FALSE(database.Open(Wide(path), false));
    EXPECT_TRUE(database.Open(Wide(path), true));
}

}  // namespace
