/*
 * Checks the database as a container of named tables: its bytes in the file, who may open a table,
 * where it may lie in a stream and how it is saved. Most tests add small tables, close the
 * database so that everything reaches the file, and then compare the bytes or open it again. A
 * database may also work on a copy and replace its real file on Flush or Close. The last test
 * kills a process during such saves and expects a complete version each time.
 */
#include "Platform/Db/db_database.h"

#include <signal.h>
#include <sys/wait.h>
#include <unistd.h>

#include <random>

#include "Platform/Core/System.h"
#include "Platform/Db/db_table.h"
#include "Platform/IO/FileStream.h"
#include "Platform/IO/FileUtils.h"
#include "Platform/IO/MemStream.h"
#include "tests/support/PrintText.h"
#include "tests/support/TempFolder.h"
#include "tests/support/TestPlatform.h"
#include "tests/support/TestText.h"
#include "tests/support/TextRecord.h"

namespace {

using Table = z48PDbTable<uint32_t, 15>;

// Gives the bytes of a name as stored in the directory: two per character, low byte first, filled
// with zeros to `count` characters. "A" with 16 gives one letter and 31 zeros. The text must be
// plain ASCII and no longer than `count`.
std::string Units(const char16_t* text, size_t count) {
    std::string bytes(count * 2, '\0');
    for (size_t i = 0; text[i]; ++i) bytes[2 * i] = static_cast<char>(text[i]);
    return bytes;
}

class DbDatabase : public PlatformTest {
protected:
    void AddTable(z48PDbDatabase& database, const char16_t* name, const char* text) {
        Table table;
        TextRecord record(text);
        EXPECT_TRUE(table.Create(database, name, {.uniqueKeys = true}));
        EXPECT_TRUE(table.Insert(1, record));
        // An open table keeps others from opening it under the same name, so it is closed before
        // the test goes on.
        EXPECT_TRUE(table.Close());
    }

    // Failures come back as words, so a test can also expect that a table is not there.
    std::string ReadTable(z48PDbDatabase& database, const char16_t* name) {
        Table table;
        TextRecord record;
        if (!table.Open(database, name)) return "no table";
        return table.ReadRecord(table.Find(1), record) ? record.text : "no record";
    }

    TempFolder m_folder;
    std::string m_path = m_folder / "test.db";
};

// Keeps a word of its own behind the header.
class OwnerDatabase : public z48PDbDatabase {
public:
    // Closes while the overrides below can still be reached; in the destructor of the base class a
    // virtual call would no longer arrive here.
    ~OwnerDatabase() override { Close(); }
    using z48PDbDatabase::WriteHeader;

    std::string word = "mine";

private:
    // Reads over the first four characters of `word`, which must be at least that long. Any other
    // first letter than m makes the database refuse to open.
    bool ReadOwnerHeader(z48PStream& stream) override { return stream.Read(word.data(), 4) == 4 && word[0] == 'm'; }
    bool WriteOwnerHeader(z48PStream& stream) override { return stream.Write(word.data(), 4) == 4; }
};

}  // namespace

TEST_F(DbDatabase, HasItsDirectoryWhereOthersExpectIt) {
    z48PDbDatabase database;
    EXPECT_TRUE(database.Create(Wide(m_path)));
    EXPECT_TRUE(database.Close());
    // An empty database is its signature of five bytes and a table count of four.
    EXPECT_EQ(ReadFile(m_path), std::string("ASDB1\0\0\0\0", 9));

    EXPECT_TRUE(database.Open(Wide(m_path), false));
    AddTable(database, u"A", "first");
    // The next table is added at the end, so this is where its directory entry must start.
    const int64_t endOfFirst = database.GetEnd();
    AddTable(database, u"SixteenLetters16", "second");
    EXPECT_TRUE(database.Close());
    const std::string bytes = ReadFile(m_path);
    EXPECT_EQ(bytes.substr(5, 4), std::string("\2\0\0\0", 4));
    EXPECT_EQ(bytes.substr(9, 32), Units(u"A", 16));
    // An entry is 32 bytes of name from 9 and then, at 41, the position of the next entry. The
    // table itself follows at 45.
    EXPECT_EQ(z48LoadUnaligned<uint32_t>(&bytes[41]), endOfFirst);
    EXPECT_EQ(bytes.substr(45, 6), std::string("ASBT2\0", 6));
    // Sixteen letters fill the name completely, leaving no room for a closing zero.
    EXPECT_EQ(bytes.substr(static_cast<size_t>(endOfFirst), 32), Units(u"SixteenLetters16", 16));

    EXPECT_TRUE(database.Open(Wide(m_path), true));
    EXPECT_EQ(ReadTable(database, u"A"), "first");
    EXPECT_EQ(ReadTable(database, u"SixteenLetters16"), "second");
    // Names are compared with their case.
    EXPECT_EQ(ReadTable(database, u"a"), "no table");
    EXPECT_TRUE(database.Close());
    EXPECT_EQ(ReadFile(m_path), bytes) << "opened to read only";
}

TEST_F(DbDatabase, GivesEachNameToOneTable) {
    z48PDbDatabase database;
    EXPECT_TRUE(database.Create(Wide(m_path)));
    Table first, second;
    EXPECT_TRUE(first.Create(database, u"T", {}));
    EXPECT_FALSE(second.Create(database, u"T", {}));
    EXPECT_FALSE(second.Open(database, u"T")) << "another object has it open";
    EXPECT_EQ(m_log.Count("it->_table == NULL"), 1u);
    first.Close();
    EXPECT_TRUE(second.Open(database, u"T"));

    // Opening anew closes what was open before, and with it the tables, though the Table objects
    // live on.
    EXPECT_TRUE(database.Open(Wide(m_path), true));
    EXPECT_FALSE(second.is_open()) << "the database has closed it";
    EXPECT_FALSE(first.Create(database, u"U", {}));
    EXPECT_EQ(m_log.Count("!database.is_read_only()"), 1u);
}

TEST_F(DbDatabase, LiesAnywhereInItsStreamWithAHeaderOfItsOwner) {
    WriteFile(m_path, std::string(68, 'x'));
    const auto open = [this] { return std::make_unique<z48PBinFile>(Wide(m_path), z48PBinFile::ReadWrite); };
    {
        // The block ends the life of the database, which closes the file before its bytes are
        // read.
        OwnerDatabase database;
        EXPECT_TRUE(database.Attach(open(), 68, false));
        AddTable(database, u"A", "first");
        AddTable(database, u"B", "second");
        database.word = "more";
        EXPECT_TRUE(database.WriteHeader());
    }
    // 68 foreign bytes, 9 of header and 4 of the owner make 81. The changed word is in the file
    // because WriteHeader was called after the change.
    EXPECT_EQ(ReadFile(m_path).substr(0, 81), std::string(68, 'x') + std::string("ASDB1\2\0\0\0more", 13));
    OwnerDatabase database;
    EXPECT_TRUE(database.Attach(open(), 68, false));
    EXPECT_EQ(database.word, "more");
    EXPECT_EQ(ReadTable(database, u"A"), "first");
    EXPECT_EQ(ReadTable(database, u"B"), "second");
    database.word = "longer";  // only what fits the old place is ever written
    EXPECT_TRUE(database.Close());

    std::string bytes = ReadFile(m_path);
    // Byte 77 is the first of the owner's word: 68 bytes in front and 9 of header.
    bytes[77] = 'M';
    WriteFile(m_path, bytes);
    EXPECT_FALSE(database.Attach(open(), 68, false)) << "the owner refuses";
    EXPECT_FALSE(database.is_open());
    EXPECT_FALSE(database.Attach(open(), 0, false)) << "no signature there";
}

TEST_F(DbDatabase, MovesFromMemoryIntoAFile) {
    z48PDbDatabase database;
    EXPECT_TRUE(database.Attach(std::make_unique<z48PBinMem>(), 0, false));
    Table table;
    TextRecord record("in memory");
    EXPECT_TRUE(table.Create(database, u"T", {.uniqueKeys = true, .clusterSize = 16}));
    EXPECT_TRUE(table.Insert(1, record));
    // The stream is copied next, so everything the table still holds in memory has to be in it
    // first.
    EXPECT_TRUE(database.Flush());

    auto file = std::make_unique<z48PBinFile>(Wide(m_path), z48PBinFile::CreateReadWrite);
    EXPECT_TRUE(file->CopyFrom(database.GetStream(), 0, 0, 0));
    // The table stays open across the change of stream: record 1 was written to memory, record 2
    // goes to the file.
    EXPECT_TRUE(database.SetStream(std::move(file)));
    EXPECT_EQ(database.GetFileName(), Wide(m_path));
    record.text = "in the file";
    EXPECT_TRUE(table.Insert(2, record));
    EXPECT_TRUE(database.Close());

    EXPECT_TRUE(database.Open(Wide(m_path), true));
    EXPECT_TRUE(table.Open(database, u"T"));
    EXPECT_TRUE(table.ReadRecord(table.Find(1), record));
    EXPECT_EQ(record.text, "in memory");
    EXPECT_TRUE(table.ReadRecord(table.Find(2), record));
    EXPECT_EQ(record.text, "in the file");
}

TEST_F(DbDatabase, RefusesWhatTheVolumeHasNoSpaceFor) {
    z48PDbDatabase database;
    Table table;
    TextRecord record("text");
    EXPECT_TRUE(database.Create(Wide(m_path)));
    EXPECT_TRUE(table.Create(database, u"T", {}));
    // One byte below 100 * 1024 is refused, and exactly that much is enough.
    z48PSystem::OverrideFreeSpace(102399);
    EXPECT_FALSE(table.Insert(1, record));
    z48PSystem::OverrideFreeSpace(102400);
    EXPECT_TRUE(table.Insert(1, record));
    EXPECT_FALSE(table.Insert(1, record, 102401));
    z48PSystem::OverrideFreeSpace(-1);
    // Of the three attempts one has succeeded, and the refused ones have left no record.
    EXPECT_EQ(table.GetRecordCount(), 1u);
}

// ---- Working copies

TEST_F(DbDatabase, ReplacesItsFileByTheWorkingCopy) {
    const std::string copy = m_folder / "copy.tmp";
    WriteFile(m_path, "old");
    // The data goes into a file of its own first. SetFileName then names the file to be replaced,
    // which stays as it is until Flush or Close.
    const auto start = [&](z48PDbDatabase& database) {
        EXPECT_TRUE(database.Attach(std::make_unique<z48PBinFile>(Wide(copy), z48PBinFile::CreateReadWrite), 0, false));
        database.SetFileName(Wide(m_path));
        AddTable(database, u"T", "new");
    };
    z48PDbDatabase database;
    start(database);
    EXPECT_EQ(ReadFile(m_path), "old");
    database.Discard();
    EXPECT_EQ(ReadFile(m_path), "old");
    EXPECT_EQ(z48PFileUtils::GetFileSize(Wide(copy)), -1);

    start(database);
    EXPECT_TRUE(database.Flush());
    // Flush copies and goes on with the working copy, so both files exist and are equal; Close
    // then leaves just the real one.
    EXPECT_EQ(ReadFile(m_path), ReadFile(copy));
    EXPECT_TRUE(database.Close());
    EXPECT_EQ(z48PFileUtils::GetFileSize(Wide(copy)), -1);
    EXPECT_TRUE(database.Open(Wide(m_path), true));
    EXPECT_EQ(ReadTable(database, u"T"), "new");
    EXPECT_TRUE(database.Close());

    start(database);
    // The folder does not exist, so the replacement must fail. Close reports it and keeps the
    // working copy.
    database.SetFileName(Wide(m_folder / "missing/test.db"));
    EXPECT_FALSE(database.Close());
    EXPECT_GT(z48PFileUtils::GetFileSize(Wide(copy)), 0) << "the only place where the data is";
}

// A process saves one version after the other and is killed at some moment. All records of a version tell its number,
// so that a mixture would show.
TEST_F(DbDatabase, IsOldOrNewWhenTheProcessIsKilledWhileSaving) {
    static constexpr uint32_t kRecords = 300;
    const auto save = [this](uint32_t version) {
        z48PDbDatabase database;
        Table table;
        TextRecord record(std::to_string(version));
        auto copy = std::make_unique<z48PBinFile>(Wide(m_path + ".tmp"), z48PBinFile::CreateReadWrite);
        // Once a step has failed, `saved` keeps the following ones from running, so the result
        // covers the whole chain.
        bool saved = database.Attach(std::move(copy), 0, false) && table.Create(database, u"T", {.uniqueKeys = true});
        database.SetFileName(Wide(m_path));
        for (uint32_t i = 0; i < kRecords; ++i) saved = saved && table.Insert(i, record);
        // Once by copying, once by moving the working copy.
        return saved && database.Flush() && table.Insert(kRecords, record) && database.Close();
    };
    const auto load = [this]() -> uint32_t {
        z48PDbDatabase database;
        Table table;
        EXPECT_TRUE(database.Open(Wide(m_path), true));
        EXPECT_TRUE(table.Open(database, u"T"));
        TextRecord first, record;
        EXPECT_TRUE(table.ReadRecord(table.Begin(), first));
        uint32_t count = 0;
        for (auto it = table.Begin(); it; it.Next(), ++count) {
            EXPECT_TRUE(table.ReadRecord(it, record));
            EXPECT_EQ(record.text, first.text);
        }
        // Flush stores 300 records, and Close one more. Both are complete versions; any other
        // count is a partial one.
        EXPECT_TRUE(count == kRecords || count == kRecords + 1) << count;
        return static_cast<uint32_t>(std::stoul(first.text));
    };

    // There must be a complete file before the first kill, or load would have nothing to open.
    ASSERT_TRUE(save(1));
    uint32_t version = 1;
    std::mt19937 random(1);
    // On a busy machine or a slow disk a save takes longer, and more rounds until enough of them meet one.
    useconds_t longest = 12'000;
    // Runs at least 60 rounds and goes on until the version has passed 5, so that enough saves
    // were really met. A failure ends it, as the version might then stand still.
    for (int round = 0; (round < 60 || version <= 5) && !HasFailure(); ++round) {
        const pid_t child = fork();
        if (child == 0) {
            // The child counts on in its own copy of `version`; the parent learns from the file
            // how far it came.
            while (save(++version)) {
            }
            // Reached only when a save fails. It leaves without the exit handlers inherited from
            // the parent, and the parent notices that no signal ended the child.
            _exit(1);
        }
        usleep(static_cast<useconds_t>(random() % longest));
        kill(child, SIGKILL);
        int status = 0;
        waitpid(child, &status, 0);
        ASSERT_TRUE(WIFSIGNALED(status)) << "saving failed by itself";
        const uint32_t found = load();
        // The child may have finished several saves, so the version may jump, but it must not fall
        // back.
        EXPECT_GE(found, version);
        // No save was finished in time, so the waiting time grows by a tenth, at first from 12000
        // to 13200 microseconds.
        if (found == version) longest += longest / 10;
        version = found;
    }
}
