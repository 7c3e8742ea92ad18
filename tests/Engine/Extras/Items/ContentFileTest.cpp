/*
 * Builds a content file byte by byte and checks what its reader makes of it, whole and damaged,
 * and then how item keys are put together. The file is a 63-byte header with a check byte, the
 * content, a list of tags and a trailer that leads to the tags. Read passes such bytes through a
 * memory stream and picks the names for one language.
 */
#include "Engine/Extras/Items/ContentFile.h"

#include <gtest/gtest.h>

#include "Engine/Extras/Items/ContentTypes.h"
#include "Platform/IO/MemStream.h"
#include "tests/support/TestPlatform.h"

namespace {

class ContentFile : public PlatformTest {
protected:
    // Checks the result code itself, so a caller only looks at the fields. The stream is rewound
    // after writing, as reading would otherwise begin at its end.
    static TContentFile Read(const std::string& bytes, const char* language = "deu",
                             z48Api::EApiResult expected = z48Api::KNoError) {
        z48PBinMem stream;
        stream.Write(bytes.data(), static_cast<uint32_t>(bytes.size()));
        stream.SeekToBegin();
        TContentFile file;
        EXPECT_EQ(file.Read(stream, TLanguageCode::FromString(language)), expected);
        return file;
    }
};

// A voice with two names, put together by hand.
const std::string kHeader(
    "Z48C"
    "\x09\0\0\0"
    "\x16\0\0\0"
    "\x03\0\0\0"
    "\0\0\0\0"
    "\x02\0\x05\0"
    "\0\0\0\0"
    "\x76\0\0\0\0\0\0\0"
    "\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0",
    63);
const std::string kContent = "0123456789abcdef";
// A tag is a two-byte number, two bytes that do not matter, a four-byte length and the value. Tag
// 0x63 stands for one the reader does not know and has to step over. Tag 3 holds 32 bytes: a count
// of 2, then for both names 8 bytes of language, 2 of length and 5 of text with its final zero.
const std::string kTags(
    "\x01\0??\x04\0\0\0"
    "deu\0"
    "\x06\0??\x08\0\0\0"
    "Deutsch\0"
    "\x02\0??\x04\0\0\0"
    "DEU\0"
    "\x63\0??\x02\0\0\0"
    "?!"
    "\x03\0??\x20\0\0\0"
    "\x02\0"
    "eng_GBR\0"
    "\x05\0"
    "Anna\0"
    "deu-DEU\0"
    "\x05\0"
    "Anni\0",
    8 + 4 + 8 + 8 + 8 + 4 + 8 + 2 + 8 + 32);
// 0x50 = 80 is where the tags begin, counted from the start of the file: 64 + 16.
const std::string kTrailer("\x50\0\0\0\0\0\0\0TLV\0", 12);

// Appends the XOR of all header bytes, which makes the header 64 bytes long. Any change to kHeader
// has to go through here.
std::string Seal(std::string header) {
    char check = 0;
    for (const char byte : header) check = static_cast<char>(check ^ byte);
    return header + check;
}
const std::string kVoice = Seal(kHeader) + kContent + kTags + kTrailer;

}  // namespace

TEST_F(ContentFile, TellsWhatItIs) {
    // The header's size field leaves the header out: 16 of content, 90 of tags and 12 of trailer
    // are 118 = 0x76.
    ASSERT_EQ(kVoice.size(), 64 + 0x76u);
    const TContentFile file = Read(kVoice);
    EXPECT_TRUE(file.IsComplete());
    EXPECT_EQ(file.header.type, 9);
    EXPECT_EQ(file.header.id, 22);
    EXPECT_EQ(file.header.zoneId, 3);
    EXPECT_EQ(file.header.major, 2);
    EXPECT_EQ(file.header.minor, 5);
    EXPECT_EQ(*file.name, z48PWString(u"Anni"));
    EXPECT_EQ(*file.countryCode, z48PWString(u"deu"));
    EXPECT_EQ(*file.languageName, z48PWString(u"Deutsch"));
    EXPECT_EQ(*file.language, "DEU");
    // The file has eng_GBR only; the same language is enough when the country differs.
    EXPECT_EQ(*Read(kVoice, "eng-USA").name, z48PWString(u"Anna"));
}

// The bytes of a damaged file may be anything: what could be read stays, and nothing is read beyond the end.
TEST_F(ContentFile, SurvivesDamage) {
    Read("", "deu", z48Api::KFailed);
    // The XOR of zeros is zero, so the check byte would fit; the header must be refused for
    // something else.
    Read(std::string(64, '\0'), "deu", z48Api::KFailed);
    // The header is whole, but only 36 of its 118 bytes follow. Reading succeeds all the same.
    EXPECT_FALSE(Read(kVoice.substr(0, 100)).IsComplete());
    // Starts behind the header, whose size field therefore stays right, which is why each damaged
    // file still counts as complete.
    for (size_t at = 64; at < kVoice.size(); ++at) {
        for (const char byte : {'\0', '\x7f', '\xff'}) {
            std::string damaged = kVoice;
            damaged[at] = byte;
            EXPECT_TRUE(Read(damaged).IsComplete());
        }
    }
}

TEST(ContentTypes, KeysNameContentAcrossVersions) {
    using namespace z48Api;
    const struct {
        EExtrasType type;
        int32_t id;
        int32_t zone;
        int64_t key;
    } cases[] = {
        {ERoadMap, 7, 3, 0x700000003},
        {ESafetyCamera, 7, 3, 0x708000003},
        {EHumanVoice, 7, -1, -1},
    };
    // The store id fills the upper 32 bits and the zone the lower ones. Safety cameras have
    // 0x08000000 set as well, so that they do not collide with a map of the same id and zone;
    // ZoneIdOfKey takes that bit out again.
    for (const auto& [type, id, zone, key] : cases) EXPECT_EQ(MakeItemKey(type, id, zone), key);
    EXPECT_EQ(StoreIdOfKey(0x708000003), 7);
    EXPECT_EQ(ZoneIdOfKey(0x708000003), 3);

    for (int32_t type = ERoadMap; type <= EAll; ++type) {
        EXPECT_EQ(StoreTypeToItemType(ItemTypeToStoreType(static_cast<EExtrasType>(type))), type);
    }
    EXPECT_EQ(StoreTypeToItemType(6), EUnknownExtras);
    EXPECT_EQ(ItemTypeToStoreType(EUnknownExtras), -1);
    EXPECT_EQ(ItemTypeToStoreType(ERoadMap), 15);
}
