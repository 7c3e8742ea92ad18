/*
 * Checks a time value that may be unset: its start state, the setters for single fields, and its
 * form in a stream.
 */
#include "Engine/ApiImpl/Values/TimeImpl.h"

#include "tests/support/StreamForm.h"
#include "tests/support/TestApiValues.h"
#include "tests/support/TestClock.h"

using z48Api::ITime;
using z48ApiImpl::CTimeImpl;

TEST(ApiTime, IsNotSetWhenNew) {
    CTimeImpl time;
    EXPECT_FALSE(time.IsSet());
    EXPECT_EQ(time.GetYear(), 1970);
    EXPECT_EQ(time.GetMonth(), 1);
    EXPECT_EQ(time.GetDay(), 1);
    EXPECT_EQ(time.GetTimeMs(), 0);

    // The clock has to exist before SetCurrentTime, which then reads kStart. That counts
    // microseconds, hence the division by 1000.
    TestClock clock;
    time.SetCurrentTime();
    EXPECT_TRUE(time.IsSet());
    EXPECT_EQ(time.GetTimeMs(), TestClock::kStart / 1000);
    time.Reset();
    EXPECT_FALSE(time.IsSet());

    time.SetTimeMs(-1);
    EXPECT_EQ(time.GetTimeMs(), -1);
}

TEST(ApiTime, SettersLimitTheirField) {
    // A month of 13 becomes 12, and a day too large for the new month becomes its last. Day 0 and
    // hour -24 are carried over instead: day 0 of March is the last of February, and 24 hours less
    // is the day before.
    const struct {
        TestTime from;
        void (ITime::*set)(int32_t);
        int32_t value;
        TestTime expected;
    } cases[] = {
        {{2011, 3, 31}, &ITime::SetMonth, 13, {2011, 12, 31}}, {{2011, 3, 31}, &ITime::SetMonth, 2, {2011, 2, 28}},
        {{2012, 3, 31}, &ITime::SetMonth, 2, {2012, 2, 29}},   {{2011, 3, 15}, &ITime::SetDay, 0, {2011, 2, 28}},
        {{2011, 3, 15}, &ITime::SetYear, 1500, {1601, 3, 15}}, {{2011, 3, 15}, &ITime::SetHour, -24, {2011, 3, 14}},
    };
    for (const auto& c : cases) {
        CTimeImpl time(c.from);
        (time.*c.set)(c.value);
        EXPECT_EQ(time.GetTime(), c.expected.value) << time.GetYear() << '-' << time.GetMonth() << '-' << time.GetDay();
    }
    // Times in 1969 count below zero, where a plain remainder would be negative too. In both years
    // 1500 must stop at 999 and not run over into the seconds.
    for (const int32_t year : {2011, 1969}) {
        CTimeImpl time(TestTime(year, 3, 15));
        time.SetMillisecond(1500);
        EXPECT_EQ(time.GetMillisecond(), 999);
        EXPECT_EQ(time.GetSecond(), 0);
    }
}

TEST(ApiTime, StreamForm) {
    EXPECT_EQ(StreamFormOf(CTimeImpl()), (TBytes{0x65, 0x0F, 2, 2, 0, 0, 0, 0}));
    const CTimeImpl time(TestTime(z48PTime(TestClock::kStart)));
    const TBytes form = {0xD1, 0x0F, 6, 10, 14, 16, 18, 84};  // 2024-03-05 07:08:09.042
    EXPECT_EQ(StreamFormOf(time), form);
    EXPECT_EQ(FromStreamForm<CTimeImpl>(form).GetTime(), time.GetTime());

    // A time that breaks off changes nothing.
    CTimeImpl kept = time;
    // Five of the eight bytes are there, so the read starts well and fails midway. The value must
    // not be left half replaced.
    z48PBinMem part(form.data(), 5);
    EXPECT_FALSE(kept.ReadFromStream(part));
    EXPECT_EQ(kept.GetTime(), time.GetTime());
}
