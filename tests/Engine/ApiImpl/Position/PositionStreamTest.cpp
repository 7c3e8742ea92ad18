/*
 * Writes tracks of positions through CPositionStream, reads them back, and replays one through
 * CTimeIntervalImpl. The tests share a temporary folder with one track file, and most let the
 * writing stream go before a second one opens the same path, so what they check has come from the
 * file. Expected values follow from a simple rule: position i lies i steps to the east and i
 * seconds after the start. The rest covers the bytes on disk, foreign headers, chunks for drawing,
 * and a volume that fills up.
 */
#include "Engine/ApiImpl/Position/PositionStream.h"

#include "Engine/ApiImpl/Position/TimeIntervalImpl.h"
#include "tests/support/TempFolder.h"
#include "tests/support/TestClock.h"
#include "tests/support/TestPlatform.h"
#include "tests/support/TestPositions.h"
#include "tests/support/TestVolume.h"

using namespace z48Api;
using z48ApiImpl::CPositionImpl;
using z48ApiImpl::CPositionStream;

namespace {

// The members are built in order: m_path is made from m_folder, so it must stay below it.
class Track : public PlatformTest {
protected:
    EApiResult Open(CPositionStream& track) { return track.Open(z48PWString(m_path.c_str())); }

    // One position a second, each a little further east.
    void Record(int32_t count) {
        // The stream is local, so it is gone when Record returns and the caller can open the file
        // anew. A failed ASSERT leaves only this helper, and the test goes on.
        CPositionStream track;
        ASSERT_EQ(Open(track), KNoError);
        for (int32_t i = 0; i < count; ++i) ASSERT_EQ(track.Append(MakeStep(i)), KNoError);
    }
    // Step i is at longitude 7 + i * 0.00001 and time 1,000,000 + i * 1000 ms; step 3 is at
    // 7.00003 and 1,003,000 ms.
    static CPositionImpl MakeStep(int32_t i) {
        CPositionImpl position = MakePosition(46.86, 7 + i * 0.00001);
        position.satelliteTime.SetTimeMs(1'000'000 + i * 1000);
        return position;
    }

    TestClock m_clock;
    TempFolder m_folder;
    std::string m_path = m_folder / "track";
};

}  // namespace

TEST_F(Track, IsWrittenAsItsFormatSays) {
    CPositionImpl position = MakePosition(-33.5, 7.25, 2.5);
    position.status = 4;
    position.hasSpeed = true;
    position.speed = 1.5;
    position.satelliteTime.SetTimeMs(0x0102030405);
    position.satellitesUsed = 15;
    // Fifteen satellites are offered, but the record holds twelve of 4 bytes each: 16 bytes of
    // header, 41 of fixed fields and 48 of satellites make 105.
    for (int32_t id = 1; id <= 15; ++id) {
        auto* satellite = static_cast<z48ApiImpl::CSatelliteInfoImpl*>(position.satellites.AddNew());
        satellite->id = id;
        satellite->inUse = true;
        satellite->azimuth = 359;
    }
    {
        CPositionStream track;
        ASSERT_EQ(Open(track), KNoError);
        EXPECT_EQ(track.Append(position), KNoError);
        // An invalid position must be refused without a byte written; the size below is taken
        // after this attempt.
        position.isValid = false;
        EXPECT_EQ(track.Append(position), KBadArgument);
    }
    const std::string bytes = ReadFile(m_path);
    ASSERT_EQ(bytes.size(), 105u);
    // Numbers are stored with the low byte first. Longitude 7.25 is kept as 72,500,000 and
    // latitude -33.5 as -335,000,000, both in units of 1e-7 degree; speed 1.5 becomes 1500. The
    // azimuth shares two bytes with the in-use flag: 359 * 2 + 1 = 0x02CF. The length 61 must be
    // given, as the text contains zero bytes.
    const std::string head(
        "ASPS\x02\0\0\0\x59\0\0\0\xE8\x03\0\0"
        "\x01\x20\x43\x52\x04\x40\x4E\x08\xEC\0\0\0\0\xC4\x09\0\0\xFF\xFF\xFF\x7F\xFF\xFF\xFF\x7F\x03\x04\xDC\x05\0\0"
        "\x05\x04\x03\x02\x01\0\0\0\x0C\x0C\xCF\x02\0\x01",
        61);
    EXPECT_EQ(bytes.substr(0, head.size()), head);
}

TEST_F(Track, ComesBackAndGrowsOn) {
    Record(3);
    CPositionStream track;
    ASSERT_EQ(Open(track), KNoError);
    EXPECT_EQ(track.GetTimeStep(), 1000u);
    CPositionImpl later = MakeStep(3);
    EXPECT_EQ(track.Append(later), KNoError);
    // A gap of 500 ms lowers the time step from 1000 to 500. The same position once more has a gap
    // of zero, which is stored but leaves the step at 500.
    later.satelliteTime.SetTimeMs(later.satelliteTime.GetTimeMs() + 500);
    EXPECT_EQ(track.Append(later), KNoError);
    EXPECT_EQ(track.Append(later), KNoError);  // once more
    EXPECT_EQ(track.GetTimeStep(), 500u);
    ASSERT_EQ(track.GetCount(), 6);
    for (int32_t i = 0; i < 4; ++i) {
        const IPosition* position = track.GetPosition(i);
        ASSERT_TRUE(position);
        EXPECT_NEAR(position->GetQualifiedCoordinates().GetCoordinates().GetLongitude(), 7 + i * 0.00001, 1e-7);
        EXPECT_EQ(position->GetSatelliteTime().GetTimeMs(), 1'000'000 + i * 1000);
    }
    EXPECT_FALSE(track.GetPosition(6));
    EXPECT_FALSE(track.GetPosition(-1));
    int32_t places = 0;
    for ([[maybe_unused]] const ICoordinates& place : std::as_const(track.GetCoordinatesList())) ++places;
    EXPECT_EQ(places, 6);
}

TEST_F(Track, GoesOnInTheFormOfItsFile) {
    // Byte 4 is 1 here where a new file has 2. Record must append in the older layout, or the
    // positions would not read back.
    WriteFile(m_path, std::string("ASPS\x01\0\0\0\x59\0\0\0\xE8\x03\0\0", 16));
    Record(2);
    CPositionStream track;
    ASSERT_EQ(Open(track), KNoError);
    ASSERT_EQ(track.GetCount(), 2);
    EXPECT_EQ(track.GetPosition(1)->GetSatelliteTime().GetTimeMs(), 1'001'000);
}

TEST_F(Track, RefusesForeignFilesAndLeavesThemAlone) {
    const std::string header("ASPS\x02\0\0\0\x59\0\0\0\xE8\x03\0\0", 16);
    const auto with = [&](size_t at, char value) {
        std::string changed = header;
        changed[at] = value;
        return changed;
    };
    // Each case spoils the header in one place or cuts it short. An existing empty file is refused
    // too, and is not turned into a new track.
    for (const std::string& bytes :
         {with(0, 'B'), with(4, 3), with(8, 0), with(11, 1), std::string("ASPS"), std::string()}) {
        WriteFile(m_path, bytes);
        CPositionStream track;
        EXPECT_NE(Open(track), KNoError);
        EXPECT_EQ(ReadFile(m_path), bytes);
    }
}

TEST_F(Track, IsDrawnInChunksThatHangTogether) {
    Record(250);
    CPositionStream track;
    ASSERT_EQ(Open(track), KNoError);
    z48std::vector<vec2i> points;
    ASSERT_EQ(track.GetChunkCount(), 3);
    ASSERT_TRUE(track.GetChunkPoints(1, points, false));
    // A chunk covers 100 positions plus the first of the next one, so the drawn line has no gaps:
    // chunk 1 is 100 to 200, or 101 points. The last has no successor and holds 200 to 249, or 50.
    EXPECT_EQ(points.size(), 101u);
    ASSERT_TRUE(track.GetChunkPoints(2, points, false));
    EXPECT_EQ(points.size(), 50u);
    // With the last argument true, points on a straight line are dropped, and just the two ends
    // remain.
    ASSERT_TRUE(track.GetChunkPoints(1, points, true));
    ASSERT_EQ(points.size(), 2u);
    const recti* box = track.GetChunkBox(1);
    ASSERT_TRUE(box);
    EXPECT_EQ(box->minX, points[0].x);
    EXPECT_EQ(box->maxX, points[1].x);
    EXPECT_FALSE(track.GetChunkBox(3));
    EXPECT_EQ(track.Append(MakeStep(250)), KNoError);
    // Appending must widen the box of the last chunk: 7.0025 degrees is 700250 in units of 1e-5
    // degree.
    EXPECT_EQ(track.GetChunkBox(2)->maxX, 700250);
}

TEST_F(Track, SurvivesAFullCard) {
    TestVolume card(128 * 1024);
    if (!card) GTEST_SKIP() << card.Reason();
    m_path = card / "track";
    CPositionStream track;
    ASSERT_EQ(Open(track), KNoError);
    // Counts the appends that succeeded. The limit of 5000 ends the loop should the card never
    // fill; the failed append must not show in GetCount.
    int32_t count = 0;
    while (count < 5000 && track.Append(MakeStep(count)) == KNoError) ++count;
    ASSERT_LT(count, 5000);
    ASSERT_GT(count, 0);
    EXPECT_EQ(track.GetCount(), count);
    EXPECT_TRUE(track.GetPosition(0));
}

TEST_F(Track, IsPlayedAgainAtAnySpeed) {
    class Listener : public ITimeIntervalListener {
    public:
        void OnEndOfStream() override { ++calls; }
        int calls = 0;
    } listener;
    Record(10);
    CPositionStream track;
    ASSERT_EQ(Open(track), KNoError);
    z48ApiImpl::CTimeIntervalImpl replay(track);
    // Gives the index of the position being played: the time is moved on first, then Update picks
    // the position for it.
    const auto playMs = [&](int64_t ms) {
        m_clock.AdvanceMs(ms);
        return (replay.Update()->GetSatelliteTime().GetTimeMs() - 1'000'000) / 1000;
    };
    EXPECT_EQ(replay.GetStatus(), 2);
    EXPECT_EQ(replay.SetSpeed(0), KBadArgument);
    EXPECT_EQ(replay.SetSpeed(16), KBadArgument);
    EXPECT_EQ(replay.Start(&listener), KNoError);
    EXPECT_EQ(replay.Start(&listener), KAlreadyExists);
    // At single speed 1.5 s have been played, so position 1 is current. Doubling the speed keeps
    // that point: one more second leads to 1.5 + 2 = 3.5, position 3.
    EXPECT_EQ(playMs(1500), 1);
    EXPECT_EQ(replay.SetSpeed(2), KNoError);
    EXPECT_EQ(playMs(1000), 3);
    // A jump of the wall clock must not move the replay. Time spent in the pause does not count
    // either, so it resumes at 3.5 and reaches 5.5.
    m_clock.SetWall(0);
    EXPECT_EQ(replay.Pause(), KNoError);
    EXPECT_EQ(playMs(5000), 3);
    EXPECT_EQ(replay.Start(&listener), KNoError);
    EXPECT_EQ(playMs(1000), 5);
    EXPECT_EQ(listener.calls, 0);
    // Ten more seconds of track would lead to 15.5, past the end. The replay stays at the last
    // position, 9, and tells the listener once.
    EXPECT_EQ(playMs(5000), 9);
    EXPECT_EQ(listener.calls, 1);
}
