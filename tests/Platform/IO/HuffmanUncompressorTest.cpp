/*
 * Checks that the string uncompressors give back the texts packed by StringTable, with symbols of
 * one byte and of two. The table is placed in a memory stream, loaded from its current position,
 * and each text is then fetched by the bit offset recorded for it.
 */
#include "Platform/IO/HuffmanUncompressor.h"

#include "Platform/IO/MemStream.h"
#include "Platform/Text/DString.h"
#include "tests/support/PrintText.h"
#include "sample/datasets/StringTable.h"
#include "tests/support/TestPlatform.h"

namespace {

class Uncompressor : public PlatformTest {
protected:
    // The table stands behind something else, as it does in its files.
    static z48PBinMem MakeFile(const std::string& table) {
        z48PBinMem file;
        file.Write("header", 6);
        file.Write(table.data(), static_cast<uint32_t>(table.size()));
        file.Seek(6, z48PStream::Begin);
        return file;
    }

    template <class Symbol>
    void ExpectTexts(const StringTable<Symbol>& table, const std::vector<const char16_t*>& expected) {
        z48PBinMem file = MakeFile(table.bytes);
        const auto decoder = StringUncompressorBase::Create(sizeof(Symbol) == 1);
        ASSERT_TRUE(decoder->Load(file));
        z48PWString text;
        // Goes backwards so that a text has to be found by its offset alone and not by where the
        // previous one ended.
        for (size_t i = expected.size(); i-- > 0;) {
            EXPECT_TRUE(decoder->GetString(table.bitOffsets[i], file, text));
            EXPECT_EQ(text, expected[i]);
        }
        EXPECT_FALSE(decoder->GetString(uint64_t(1) << 40, file, text));
    }
};

}  // namespace

TEST_F(Uncompressor, ReadsTextsOfBothWidths) {
    const std::vector<const char16_t*> expected = {u"Tempo 30", u"", u"Ampel Straße an der Ampel", u"30"};
    // Narrow symbols carry UTF-8, in which ß is C3 9F. The literal is split after it because the
    // following "e" is a hex digit and would be read as part of the escape.
    ExpectTexts(StringTable<char>({"Tempo 30", "",
                                   "Ampel Stra\xC3\x9F"
                                   "e an der Ampel",
                                   "30"},
                                  {"Ampel", "Stra", "30"}),
                expected);
    ExpectTexts(StringTable<char16_t>({u"Tempo 30", u"", u"Ampel Straße an der Ampel", u"30"}, {u"Ampel"}), expected);
    ExpectTexts(StringTable<char>({"ab"}), {u"ab"});
}

TEST_F(Uncompressor, RefusesACutTable) {
    const StringTable<char> table({"Tempo 30"}, {"Tempo"});
    for (size_t size = 0; size < table.bytes.size(); ++size) {
        z48PBinMem file = MakeFile(table.bytes.substr(0, size));
        HuffmanUncompressor<char> decoder;
        z48PWString text;
        // A cut may be noticed on loading or only when the text is read; either counts as refusal.
        EXPECT_FALSE(decoder.Load(file) && decoder.GetString(0, file, text)) << size;
    }
}
