/*
 * Writes link records byte by byte and checks how many connections, manoeuvres and times are taken
 * from them before they are refused. The fixture's Read puts a fixed head before the bytes of a
 * test, runs ReadRouteRecord on them and then lets the record check its connections. What was read
 * stays in the fixture, so a test looks at it after one Read and before the next.
 */
#include "SearchSys/src/Common/RouteRecord.h"

#include <gtest/gtest.h>

#include "sample/Bytes.h"
#include "tests/support/TestPlatform.h"

namespace {

class RouteRecord : public PlatformTest {
protected:
    // A record that begins with these numbers of connections, and has manoeuvres or what else the attributes tell.
    bool Read(uint32_t atStart, uint32_t atEnd, const std::string& more,
              uint16_t attributes = TLinkAttributes::HasRestrictions) {
        ByteWriter to;
        to.Write<uint8_t>(3).Write<uint16_t>(static_cast<uint16_t>(1 | atEnd << 1 | atStart << 6 | 0x8000));
        to.Write<uint8_t>(0).Write<uint16_t>(attributes).WriteCompact(77 << 2).WriteBytes(more);
        z48PByteCursor from(to.bytes.data(), to.bytes.size());
        const TRecordPlace place{"ReadLinkDraw", 5, TTileId(1, 0, 0)};
        // The connections are checked only after the bytes could be read, so both kinds of refusal
        // give false and the log tells them apart.
        return ReadRouteRecord(from, ERouteForm::Link, 1, {}, place, m_record, m_manoeuvres) &&
               m_record.CheckConnections(place);
    }

    TRouteRecord m_record;
    std::array<TCdmEntry, TLinkRoutingData::kMaxManoeuvres> m_manoeuvres;
};

TEST_F(RouteRecord, TellsNoMoreThanThereMayBe) {
    const std::string none(1, 0), plain = std::string(2, 0);
    const auto repeat = [](const std::string& text, size_t count) {
        std::string all;
        while (count-- > 0) all += text;
        return all;
    };
    // The length is given because the text begins with a zero byte, where a plain literal would
    // end.
    const std::string timed("\0\1", 2);
    EXPECT_TRUE(Read(20, 10, none));
    EXPECT_EQ(m_record.connections.first, 20);
    EXPECT_EQ(m_record.connections.second, 10);
    // 20 + 11 is 31, one more than the sum that passes above.
    EXPECT_FALSE(Read(20, 11, none));
    EXPECT_EQ(m_log.Count("ReadLinkDraw: connected links are out of range (31) by offset 5, tile 1"), 1u);

    EXPECT_TRUE(Read(1, 1, '\x1e' + repeat(plain, 30)));
    // The count says 30 but the bytes end after 29, so reading fails although the count is
    // allowed.
    EXPECT_FALSE(Read(1, 1, '\x1e' + repeat(plain, 29)));
    EXPECT_FALSE(Read(1, 1, '\x1f' + repeat(plain, 31)));
    EXPECT_EQ(m_log.Count("ReadLinkDraw: CDM count (31) is out of allowed range by offset 5, tile 1"), 1u);

    EXPECT_TRUE(Read(1, 1, '\1' + timed + '\x8' + repeat(none, 8)));
    EXPECT_FALSE(Read(1, 1, '\1' + timed + '\x9' + repeat(none, 9)));
    EXPECT_EQ(m_log.Count("ReadLinkDraw: CDM DTM count (9) is out of allowed range by offset 5, tile 1"), 1u);
}

TEST_F(RouteRecord, FerriesAndCarTrainsTellMore) {
    const std::string more =
        ByteWriter().WriteCompact(7).WriteCompact(70000).WriteCompactSigned(-3).WriteCompactSigned(4).bytes;
    for (const uint16_t speeds : {10, 11}) {
        ASSERT_TRUE(Read(1, 1, more, speeds << TLinkAttributes::kFirstSpeedBit));
        EXPECT_EQ(m_record.ferryValues, (std::array<int32_t, 4>{7, 70000, -3, 4}));
    }
}

// What a time does not tell has a value that stands for any.
TEST_F(RouteRecord, TimesOfManoeuvres) {
    // One manoeuvre with two times: the first is a lone zero byte and tells nothing, the second
    // begins with 0x82 and tells 0x1234, low byte first, and the weekdays 7.
    ASSERT_TRUE(Read(1, 1, std::string("\1\0\1\2\0\x82\x34\x12\7", 9)));
    const TDtmEntry& any = m_manoeuvres[0].times[0];
    EXPECT_EQ(any.bounds, (std::array<uint16_t, 6>{0xFFFF, 0xFFFF, 0xFFFF, 0xFFFF, 0xFFFF, 0xFFFF}));
    EXPECT_EQ(any.weekdays, 127);
    EXPECT_EQ(any.kind, 0);
    const TDtmEntry& told = m_manoeuvres[0].times[1];
    EXPECT_EQ(told.bounds[0], 0x1234);
    EXPECT_EQ(told.bounds[1], 0xFFFF);
    EXPECT_EQ(told.weekdays, 7);
}

}  // namespace
