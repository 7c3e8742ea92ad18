/*
 * Searches a small table of letters by area and checks which groups are found, loaded, kept or
 * refused. The fixture writes the table into a database in memory and opens it with a LetterOwner.
 * During a search the table has the owner load the groups it lacks and hands it those in view, and
 * the owner notes both as text. The results hold on to the groups, so one search decides what the
 * next must load.
 */
#include "Platform/Db/db_data_table.h"

#include "Platform/IO/MemStream.h"
#include "sample/datasets/DataTableWriter.h"
#include "tests/support/PrintText.h"
#include "sample/datasets/StringTable.h"
#include "tests/support/TestPlatform.h"

namespace {

// Items of one letter.
struct Letters : z48PDbItemGroup {
    size_t GetMemoryUsage() const override { return text.size(); }
    std::string text;
};

class LetterOwner : public z48PDbItemOwner {
public:
    std::unique_ptr<z48PDbItemGroup> load_node(z48PStream& stream, uint32_t count) override {
        auto letters = std::make_unique<Letters>();
        letters->text.resize(count);
        // Returning null stands for a group that can't be read; `unreadable` lets a test choose
        // which one.
        if (stream.Read(letters->text.data(), count) != count || letters->text == unreadable) return nullptr;
        loaded += letters->text + ' ';
        return letters;
    }
    bool ProcessNode(z48PDbItemGroup& group, const z48PEnvelopei&) override {
        found += static_cast<Letters&>(group).text + ' ';
        return true;
    }
    // The default of `irrelevant` lies outside the world from 0 to 900, so no cell is filtered
    // until a test sets it.
    bool IsAreaRelevant(const z48PEnvelopei& cell, const z48PEnvelopei&) override { return !(cell == irrelevant); }
    bool ReadCategoryIndex(z48PStream& stream) override { return stream.Read(block); }
    bool ReadLanguages(z48PStream& stream) override { return stream.Read(header); }

    // Empties the text as it returns it, so the next check sees just what came since.
    std::string Take(std::string& text) { return std::exchange(text, {}); }

    std::string loaded, found, unreadable;
    z48PEnvelopei irrelevant{-1, -1, -1, -1};
    uint16_t block = 0;
    uint32_t header = 0;
};

// A world of 900 by 900 with three levels: cells of 300, then of 100.
class DbDataTable : public PlatformTest {
protected:
    DbDataTable() {
        DataTableWriter writer({0, 0, 900, 900}, 3);
        // This item and the next lie in the same cell of 100 and so form one group, "ab".
        writer.Add({50, 50, 50, 50}, "a");
        writer.Add({60, 50, 60, 50}, "b");
        writer.Add({250, 50, 250, 50}, "c");   // the same cell of 300, another of 100
        writer.Add({40, 150, 160, 160}, "d");  // only fits their parent
        writer.Add({850, 850, 850, 850}, "e");
        writer.Add({100, 100, 800, 800}, "f");  // only fits the world
        writer.ownerBlock = "\x34\x12";
        writer.ownerHeader = "\x78\x56\x34\x12";
        const StringTable<char> table({"ab", "ba"});
        writer.texts = table.bytes;
        // Texts are addressed by the bit at which they start, so the place of "ba" is kept for the
        // test that reads it.
        m_secondText = table.bitOffsets[1];

        // Behind something that belongs to the owner of the stream.
        auto stream = std::make_unique<z48PBinMem>(100u);
        m_stream = stream.get();
        EXPECT_TRUE(m_database.Attach(std::move(stream), 100, false));
        EXPECT_TRUE(writer.Write(m_database, u"Letters"));
        EXPECT_TRUE(m_table.Open(m_database, u"Letters"));
    }

    std::string Find(const z48PEnvelopei& area) {
        EXPECT_TRUE(m_table.Search(area, m_results));
        return m_owner.Take(m_owner.found);
    }

    z48PBinMem* m_stream;
    uint32_t m_secondText;
    z48PDbDatabase m_database;
    LetterOwner m_owner;
    // Declared after the owner and the database, so the table goes before both of them.
    z48PDbDataTable m_table{m_owner};
    z48PDbDataTable::TResults m_results;
};

}  // namespace

TEST_F(DbDataTable, FindsTheGroupsOfAnArea) {
    const struct {
        z48PEnvelopei area;
        const char* found;
    } cases[] = {
        {{0, 0, 900, 900}, "ab c d e f "},  // cells before the cell that holds them
        {{0, 0, 40, 40}, "ab d f "},       {{899, 899, 900, 900}, "e f "},
        {{400, 400, 500, 500}, "f "},      {{900, 900, 950, 950}, "e f "},  // touching is enough
        {{901, 901, 950, 950}, ""},
    };
    for (const auto& [area, found] : cases) EXPECT_EQ(Find(area), found) << area.minX;

    // The filtered cell is the one of 300 that holds d. The cells of ab and c lie within it and
    // drop out with it.
    m_owner.irrelevant = z48PDbGetCell(m_table.GetArea(), 0, true);
    EXPECT_EQ(Find({0, 0, 900, 900}), "e f ") << "what the owner filters is not entered";
}

TEST_F(DbDataTable, KeepsWhatIsStillInView) {
    Find({0, 0, 40, 40});
    EXPECT_EQ(m_owner.Take(m_owner.loaded), "ab d f ");
    Find({0, 0, 250, 40});
    EXPECT_EQ(m_owner.Take(m_owner.loaded), "c ");
    // The copy shares the groups ab, c, d and f. The next search leaves ab, c and d behind, but as
    // the copy still holds them, going back loads nothing.
    const z48PDbDataTable::TResults held = m_results;
    Find({899, 899, 900, 900});
    EXPECT_EQ(m_owner.Take(m_owner.loaded), "e ");
    Find({0, 0, 40, 40});
    EXPECT_EQ(m_owner.Take(m_owner.loaded), "") << "someone else still held them";
    Find({901, 901, 950, 950});
    uint32_t nodes = 0;
    // The area before this one lies outside the world, so the copy is what keeps the four groups.
    // Their texts alone have five bytes, more than the four entries.
    EXPECT_GT(m_table.GetMemoryUsage(nodes), held.size());
}

TEST_F(DbDataTable, GivesTheOwnerItsPartsAndTheTexts) {
    // The writer was given the bytes 34 12, so the number is read with its low byte first.
    EXPECT_EQ(m_owner.block, 0x1234);
    EXPECT_EQ(m_owner.header, 0x12345678u);
    z48PWString text;
    EXPECT_TRUE(m_table.GetTexts()->GetString(m_secondText, m_database.GetStream(), text));
    EXPECT_EQ(text, u"ba");
}

TEST_F(DbDataTable, SurvivesWhatItCannotRead) {
    m_owner.unreadable = "d";
    EXPECT_FALSE(m_table.Search({0, 0, 900, 900}, m_results));
    // Groups are loaded in the order ab, c, d, so the refusal of d leaves two results and ends the
    // search before e and f.
    EXPECT_EQ(m_results.size(), 2u) << "what was loaded before it";
    m_owner.unreadable = "";

    EXPECT_TRUE(m_database.Close());
    EXPECT_FALSE(m_table.is_open());
    EXPECT_FALSE(m_table.Search({0, 0, 900, 900}, m_results));
    // Unlike the refused group above, a closed table leaves no results of an earlier search.
    EXPECT_TRUE(m_results.empty());
}

TEST_F(DbDataTable, NeedsNarrowPositions) {
    z48PDbDatabase wide(z48PDbDatabase::EPositions::Bits64);
    EXPECT_TRUE(wide.Attach(std::make_unique<z48PBinMem>(), 0, false));
    // The table works with narrow positions and refuses a database of 64-bit ones; the mismatch is
    // logged and Open returns false.
    EXPECT_FALSE(m_table.Open(wide, u"Letters"));
    EXPECT_EQ(m_log.Count("sizeof( typename database_type::offset_type ) == sizeof( offset_type )"), 1u);
}
