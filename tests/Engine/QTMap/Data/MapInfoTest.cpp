/*
 * Builds map records byte by byte and checks what is read from them, from a buffer, a stream, a
 * map file and the form of the server. The Make functions each give one part of a record, and the
 * tests join them in the order that the format number asks for. A record that is cut short must be
 * refused. All loads of a test go into the same m_info, so a load has to replace what the one
 * before left there.
 */
#include "Engine/QTMap/Data/MapInfo.h"

#include <gtest/gtest.h>

#include "Platform/IO/MemStream.h"
#include "tests/support/TempFolder.h"
#include "tests/support/TestPlatform.h"
#include "tests/support/TestText.h"
#include "tests/support/map/OpenedMap.h"

namespace {

class MapInfo : public PlatformTest {
protected:
    static std::string MakeHead(uint32_t format) {
        // The length of 6 is given so that the closing zero is written too; the same holds for the
        // other literals with zeros.
        return ByteWriter().Write<uint32_t>(format).WriteBytes(std::string("Lorne\0", 6)).bytes;
    }
    static std::string MakeCountries() { return std::string("\2\0\x12\x34\0\0", 6); }
    // One country with a triangle.
    static std::string MakePolygons() {
        // Coordinates are doubled, with the sign in the lowest bit, and later points are steps
        // from the one before: 3 << 1 is +3 and 2 << 1 | 1 is -2, so (1000, 2000) is followed by
        // (1003, 1998).
        return ByteWriter()
            .WriteCompact(1)
            .Write<uint8_t>(0x12)
            .WriteCompact(1 << 1)
            .WriteCompact(3)
            .WriteCompact(1000 << 1)
            .WriteCompact(2000 << 1)
            .WriteCompact(3 << 1)
            .WriteCompact(2 << 1 | 1)
            .WriteCompact(0)
            .WriteCompact(9 << 1)
            .WriteCompact(0)
            .bytes;
    }
    static std::string MakeGeneral() {
        ByteWriter to;
        // The map id comes right after the first text and its zero, at byte 7. A test below
        // overwrites it there.
        to.WriteBytes(std::string("Second\0", 7)).Write<uint32_t>(77).WriteBytes(std::string("Edition\0", 8));
        to.Write<uint16_t>(3).Write<uint8_t>(2).Write<uint16_t>(770).WriteBytes(std::string(4, 0));
        to.Write<uint32_t>(0).Write<uint8_t>(5).WriteBytes(std::string(13, 0));
        return to.bytes;
    }
    static std::string MakeMore(const std::u16string& wideText = u"a") {
        ByteWriter to;
        // Byte lists begin with their count, so "\1x" is the list {x} and "\1\4" is one byte with
        // bit 2 set. Text lists end with an empty text instead.
        to.WriteBytes(std::string("\1x\1\4(c)\0\0", 9)).Write<uint8_t>(1).WriteBytes(std::string("a\0b\0\0", 5));
        to.WriteText(wideText).Write<char16_t>(0).Write<char16_t>(0).Write<char16_t>(0);
        // The larger edges come first: 10, 20, 5, 8 are read as the rectangle (5, 8, 10, 20).
        for (const uint32_t edge : {10u, 20u, 5u, 8u}) to.WriteCompact(edge << 1);
        return to.WriteCompact(0).Write<uint32_t>(0).Write<uint32_t>(0).bytes;
    }
    static std::string MakeSquares() {
        ByteWriter to;
        for (const uint32_t value : {1u, 2u, 1u, 42u, 0u, 0u, 0u}) to.Write<uint32_t>(value);
        return to.bytes;
    }
    CZ48MapInfo::EResult Load(const std::string& bytes, bool full) {
        return m_info.LoadFromBuffer({bytes.data(), bytes.size()}, full);
    }
    CZ48MapInfo m_info;
};

TEST_F(MapInfo, ReadsBothVersions) {
    // Both records hold the same parts, so they must give the same values. Format 2040009 moves
    // the countries and polygons to the front.
    const std::string records[] = {
        MakeHead(2040008) + MakeGeneral() + MakeCountries() + MakeMore() + MakePolygons() + MakeSquares(),
        MakeHead(2040009) + MakeCountries() + MakePolygons() + MakeGeneral() + MakeMore() + MakeSquares(),
    };
    for (const std::string& record : records) {
        ASSERT_EQ(Load(record, true), CZ48MapInfo::EResult::Success);
        EXPECT_EQ(m_info.name, u"Lorne");
        EXPECT_EQ(m_info.edition, u"Edition");
        EXPECT_EQ(m_info.copyright, u"(c)");
        EXPECT_EQ(std::tuple(m_info.mapId, m_info.version.first, m_info.version.third, m_info.kind),
                  std::tuple(77u, 2, 770, 5));
        EXPECT_EQ(m_info.countries, (z48std::vector<uint8_t>{0x12, 0x34}));
        EXPECT_EQ(m_info.rect, recti(5, 8, 10, 20));
        EXPECT_EQ(m_info.otherBytes[0], z48std::vector<uint8_t>{'x'});
        // The bits come from a single byte, so bit 8 lies beyond it and is simply not set.
        EXPECT_EQ(std::tuple(m_info.HasBit(1), m_info.HasBit(2), m_info.HasBit(8)), std::tuple(false, true, false));
        EXPECT_EQ(m_info.otherLists[0], (z48std::vector<z48PWString>{u"a", u"b"}));
        EXPECT_EQ(m_info.otherLists[1], z48std::vector<z48PWString>{u"a"});
        ASSERT_EQ(m_info.polygons.GetCountries().size(), 1u);
        EXPECT_EQ(m_info.polygons.GetCountries()[0].levels[0][0][1], vec2i(1003, 1998));
        EXPECT_EQ(m_info.detailedSquares[0], z48std::vector<uint16_t>{42});
        // Cuts the record at each possible length, so every read has to check what is left.
        for (size_t size = 0; size < record.size(); ++size) {
            EXPECT_NE(Load(record.substr(0, size), true), CZ48MapInfo::EResult::Success) << size;
        }
        std::string sized = ByteWriter().Write<uint32_t>(record.size()).WriteBytes(record).bytes;
        // In a stream the record follows its own size. The first pass has it whole, the second
        // lacks the last byte because of pop_back.
        for (const bool isWhole : {true, false}) {
            z48PBinMem stream(sized.data(), static_cast<uint32_t>(sized.size()));
            EXPECT_EQ(m_info.LoadFromStream(stream, true), isWhole);
            sized.pop_back();
        }
    }
    // When not loaded in full, the newer format needs nothing after the polygons.
    EXPECT_EQ(Load(MakeHead(2040009) + MakeCountries() + MakePolygons(), false), CZ48MapInfo::EResult::Success);
    EXPECT_EQ(Load(MakeHead(2040007), false), CZ48MapInfo::EResult::WrongVersion);
    EXPECT_EQ(m_log.Count("MET version 2040007 not supported"), 1u);
}

// The map would vanish from the phone.
TEST_F(MapInfo, IsNotRefusedForItsSize) {
    // One text of 200000 characters and 300 short ones, split by zeros, make 301 texts in one
    // list.
    std::u16string texts(200000, u'a');
    for (size_t i = 0; i < 300; ++i) texts += std::u16string(u"\0b", 2);
    const std::string record =
        MakeHead(2040008) + MakeGeneral() + MakeCountries() + MakeMore(texts) + MakePolygons() + MakeSquares();
    ASSERT_EQ(Load(record, true), CZ48MapInfo::EResult::Success);
    // Texts and lists that are too long are cut to 153600 characters and 255 entries, and the load
    // still succeeds.
    EXPECT_EQ(m_info.otherLists[1][0].GetLength(), 153600);
    EXPECT_EQ(m_info.otherLists[1].size(), 255u);
}

TEST_F(MapInfo, StandsInMapFiles) {
    const TempFolder folder;
    // In a map file the record starts at byte 16452.
    std::string file(16452, 0);
    file += MakeHead(2040009) + MakeCountries() + MakePolygons();
    WriteFile(folder / "Lorne.map", file);
    EXPECT_EQ(m_info.Load(Wide(folder / "Lorne.map")), CZ48MapInfo::EResult::Success);
    EXPECT_EQ(m_info.name, u"Lorne");
    // This one byte, outside the record, is enough to have an otherwise readable file refused.
    file[244] = static_cast<char>(140);
    WriteFile(folder / "Lorne.map", file);
    EXPECT_EQ(m_info.Load(Wide(folder / "Lorne.map")), CZ48MapInfo::EResult::Refused);
    // A file too short to reach the record counts as a wrong version, not as one that can't be
    // opened.
    WriteFile(folder / "Lorne.map", "short");
    EXPECT_EQ(m_info.Load(Wide(folder / "Lorne.map")), CZ48MapInfo::EResult::WrongVersion);
    EXPECT_EQ(m_info.Load(Wide(folder / "none")), CZ48MapInfo::EResult::NotOpened);
}

TEST_F(MapInfo, OneMapHasOtherTerms) {
    std::string general = MakeGeneral();
    const uint32_t id = 14140;
    // sizeof counts the closing zero of the literal, so this is byte 7, where the id stands.
    std::memcpy(&general[sizeof "Second"], &id, sizeof id);
    const std::string record = MakeHead(2040008) + general + MakeCountries() + MakeMore() + MakePolygons();
    ASSERT_EQ(Load(record, false), CZ48MapInfo::EResult::Success);
    EXPECT_EQ(m_info.mapId, id);
    // The record still says "(c)", but this map id has the text replaced.
    EXPECT_NE(m_info.copyright, u"(c)");
}

TEST_F(MapInfo, KnowsItsCountries) {
    m_info.countries = {7, 188};
    EXPECT_TRUE(m_info.HasCountry(7));
    // 188 in the list answers for 189 as well. This isn't so for each next number: 7 doesn't bring
    // in 8.
    EXPECT_TRUE(m_info.HasCountry(189));
    EXPECT_FALSE(m_info.HasCountry(8));
}

TEST_F(MapInfo, ReadsTheFormOfTheServer) {
    const std::string bytes = OpenedMap::GetSampleMap().GetMapInfo();
    ASSERT_TRUE(m_info.FillOffboardInfo({bytes.data(), bytes.size()}));
    EXPECT_EQ(m_info.name, u"Lorngau");
    EXPECT_EQ(m_info.rect, GetSampleRegion().area);
    EXPECT_EQ(m_info.countries, z48std::vector<uint8_t>{GetSampleRegion().country});
    z48PWString version;
    m_info.GetVersionText(version);
    EXPECT_EQ(version, u"Sample.2.1.770");
    // One byte less than the whole form is refused.
    EXPECT_FALSE(m_info.FillOffboardInfo({bytes.data(), bytes.size() - 1}));
}

}  // namespace
