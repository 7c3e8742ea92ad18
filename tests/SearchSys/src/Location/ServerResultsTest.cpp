/*
 * Checks the form in which results travel from the server, in both directions. One test reads
 * bytes written by hand, one writes 2000 items and areas with WriteServerResults and reads them
 * back, and one reads far more items than the reader takes. Read is their common way in: it
 * empties m_results, lets ReadServerResults fill it together with m_status, and returns whether
 * that succeeded.
 */
#include "SearchSys/src/Location/ServerResults.h"

#include <gtest/gtest.h>

#include "Platform/IO/MemStream.h"
#include "tests/support/TestPlatform.h"

namespace {

using namespace std::string_literals;

class ServerResults : public PlatformTest {
protected:
    bool Read(const std::string& bytes) {
        // The length is given, since the bytes contain zeros at which a C string would end.
        z48PBinMem stream(bytes.data(), static_cast<uint32_t>(bytes.size()));
        m_results.Clear();
        return ReadServerResults(stream, m_results, m_status);
    }

    CSearchResults m_results;
    TSearchStatus m_status;
};

// An area and a place, put together by hand.
TEST_F(ServerResults, HaveTheBytesOfTheServer) {
    // Numbers have their lowest byte first: 01 02 00 00 is the country 0x201, and A9 03 is the Ω
    // of the second text. The s keeps the zeros inside the literals.
    const std::string area =
        "\x01\x02\0\0\x10\0\0\0\x20\0\0\0\x30\0\0\0\0\0\0\0\x64\0\0\0\xC8\0\0\0"s  // up to the point
        "\x07\0Bar\x02\0\xA9\x03"s;
    // The distance 2C 01 00 00 is 0x12C, which is 300.
    const std::string item = "\xF3\x0A\0\0\0\x0B\0\0\0\x03\0Foo\x2C\x01\0\0\x03\xFF\xFF\xFF\xFF"s;
    const std::string payload = "\x01\0"s + area + item;
    // The size takes four bytes, of which just the lowest is filled in, so the payload must stay
    // below 256 bytes. Here it has 62.
    const std::string bytes =
        static_cast<char>(payload.size()) + "\0\0\0\x0A\0"s + payload + "\0\0\0\0\0\0\0\0\x12\0\0\0"s;
    ASSERT_TRUE(Read(bytes));
    EXPECT_EQ(m_status.nHint, TAlgErrors::Found);
    EXPECT_TRUE(m_results.IsStoredPositions());
    ASSERT_EQ(m_results.GetAdmins().size(), 1u);
    const TAdminData& found = m_results.GetAdmins()[0];
    EXPECT_EQ(std::tuple(found.country, found.offset, found.size, found.parentOffset, found.level),
              std::tuple(0x201u, 0x10, 0x20u, 0x30u, 0u));
    EXPECT_EQ(found.name.View(), u"Bar");
    EXPECT_EQ(found.secondText.View(), u"Ω");
    ASSERT_EQ(m_results.GetItems().size(), 1u);
    const TLocationData& place = m_results.GetItems()[0];
    EXPECT_EQ(place.position, vec2i(10, 11));
    EXPECT_EQ(place.name.View(), u"Foo");
    EXPECT_EQ(std::tuple(place.linkOrArea, place.kind, place.percent, place.distance, place.mark),
              std::tuple(-1, 255, 255, 300, 3));
    // Each shorter beginning has to fail, from no bytes at all up to one byte less than the whole.
    for (size_t size = 0; size < bytes.size(); ++size) EXPECT_FALSE(Read(bytes.substr(0, size))) << size;
}

TEST_F(ServerResults, ComeBackInEveryForm) {
    CSearchResults found;
    TSearchStatus status;
    status.nResultState = 0;
    status.nHint = TAlgErrors::TooManyFound;
    for (int32_t i = 0; i < 2000; ++i) {
        // The values reach into corners: negative coordinates, links of -1, 0 and 1, and names of
        // 3 or 300 characters, each fifth of them in Ω.
        TLocationData item = {
            .position = {i, -i}, .linkOrArea = i % 3 - 1, .tileOrCountry = i, .distance = i, .kind = 11};
        item.SetName(z48PWString(i % 2 ? 300 : 3, i % 5 ? u'a' : u'Ω'));
        ASSERT_TRUE(found.AddItem(item));
        TAdminData area = TAdminData::MakeNone();
        area.level = static_cast<uint32_t>(i % 2);
        area.name = u"Wallern";
        // Just areas of level 0 get a second text, so its absence has to survive the journey too.
        if (!area.level) area.secondText = u"Ωallern";
        ASSERT_TRUE(found.AddAdmin(area));
    }
    TSearchInput request;
    request.type = TSearchInput::Step;
    for (const TServerForm& form : {TServerForm{}, {true, false}}) {
        z48PBinMem stream;
        stream.Create(0, true);
        ASSERT_TRUE(WriteServerResults(stream, found, status, request, form));
        // Built with its size, as the written bytes may contain zeros.
        ASSERT_TRUE(Read({reinterpret_cast<const char*>(stream.GetData()), static_cast<size_t>(stream.GetSize())}));
        EXPECT_EQ(m_status.nHint, TAlgErrors::TooManyFound);
        ASSERT_EQ(m_results.GetItems().size(), 2000u);
        ASSERT_EQ(m_results.GetAdmins().size(), 2000u);
        for (size_t i = 0; i < 2000; ++i) {
            // a is what was read and b what was sent; equal sizes were asserted above, so one
            // index serves both lists.
            const TLocationData &a = m_results.GetItems()[i], &b = found.GetItems()[i];
            EXPECT_EQ(std::tuple(a.position, a.linkOrArea, a.tileOrCountry, a.distance, a.kind),
                      std::tuple(b.position, b.linkOrArea, b.tileOrCountry, b.distance, b.kind));
            EXPECT_EQ(a.name.View(), b.name.View());
            EXPECT_EQ(m_results.GetAdmins()[i].secondText.View(), found.GetAdmins()[i].secondText.View());
        }
    }
}

// Packed, they are some hundred bytes.
TEST_F(ServerResults, AreNoMoreThanAnybodyReads) {
    // Unpacked these are 28 * 100000 = 2800000 bytes of zeros.
    constexpr size_t kEmptyItem = 28, kSent = 100000;
    const z48std::vector<uint8_t> items(kEmptyItem * kSent);
    z48std::vector<uint8_t> packed;
    ASSERT_TRUE(CompressData(items, false, packed));
    const auto size = static_cast<uint32_t>(packed.size());
    std::string bytes(reinterpret_cast<const char*>(&size), sizeof size);
    // The 12 zeros take the place of the 12 bytes that follow the payload in the test by hand.
    bytes += "\x09\0"s + std::string(packed.begin(), packed.end()) + std::string(12, '\0');
    ASSERT_TRUE(Read(bytes));
    // The reader has to succeed and yet stop early: it keeps over 1000 items but fewer than 20000
    // of the 100000.
    EXPECT_GT(m_results.GetItemCount(), 1000);
    EXPECT_LT(m_results.GetItemCount(), 20000);
}

}  // namespace
