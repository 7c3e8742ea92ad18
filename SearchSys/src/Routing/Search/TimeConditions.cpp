/*
 * Decides whether one of several time conditions holds at a given time, and lowers the caller's
 * validity to how long the answer can be relied on. Each condition first settles which day counts,
 * then lowers the validity, and then tests years, date, minutes and weekday together; a flag may
 * turn the result round. The validity is only ever lowered, so one variable can gather the least
 * over many calls.
 */
#include "SearchSys/src/Routing/Search/TimeConditions.h"

#include <algorithm>
#include <cstdlib>

#include "Platform/Time/Calendar.h"

namespace {

constexpr int32_t kNotGiven = UINT16_MAX;
constexpr int32_t kMinutesOfDay = 24 * 60;

struct TSpan {
    int32_t from;
    int32_t to;

    // The start alone decides; a span without one sets no limit.
    bool IsGiven() const { return from != kNotGiven; }
    // It may go on beyond midnight or New Year.
    bool Contains(int32_t value) const {
        return from <= to ? from <= value && value <= to : from <= value || value <= to;
    }
    // Counts a bound that has passed as well, which can only shorten the validity: for 22:00 to
    // 06:00, 06:30 gives 30 minutes.
    int32_t GetDistanceToBound(int32_t value) const { return std::min(std::abs(value - from), std::abs(value - to)); }
};

class CTimeCondition {
public:
    CTimeCondition(const TDtmEntry& entry, const z48PSystemTime& time, int64_t& validity)
        : m_minutes{entry.bounds[0], entry.bounds[1]},
          m_dates{entry.bounds[2], entry.bounds[3]},
          m_years{entry.bounds[4], entry.bounds[5]},
          m_weekdays(entry.weekdays),
          m_kind(entry.kind),
          m_minute(60 * time.hour + time.minute),
          m_day(GetDay(time)),
          m_validity(validity) {}

    bool Holds() {
        LowerValidity();
        const bool holds = Admits(m_years, m_day.year) && HoldsOnDate() && Admits(m_minutes, m_minute) &&
                           m_weekdays >> m_day.dayOfWeek & 1;
        return holds != ((m_kind & Negated) != 0);
    }

private:
    // The low four bits choose one kind and the others are flags: 0x14 is WeekdaysOfMonth,
    // negated.
    enum EKind : uint8_t {
        DaysOfMonth = 3,
        WeekdaysOfMonth = 4,
        WeekdaysOfYear = 5,
        WeekOfMonth = 6,
        WeekOfYear = 7,
        Holiday = 8,
        TypeMask = 0x0F,
        Negated = 0x10,
        CountsFromEnd = 0x20,
    };
    using TMatchWeek = bool(int32_t, const z48PSystemTime&, bool, bool);

    static bool Admits(const TSpan& span, int32_t value) { return !span.IsGiven() || span.Contains(value); }

    // The small hours belong to the night that began the day before.
    z48PSystemTime GetDay(const z48PSystemTime& time) const {
        constexpr int64_t kDay = kMinutesOfDay * 60 * z48PTime::kPerSecond;
        // For 22:00 to 06:00, Saturday at 02:00 is tested with Friday's date and weekday, but at
        // 23:00 with its own.
        const bool isOfYesterday = m_minutes.IsGiven() && m_minutes.from > m_minutes.to && m_minute <= m_minutes.to;
        if (!isOfYesterday) return time;
        return z48PTime(z48PTime::FromSystemTime(time).GetMicroseconds() - kDay).GetSystemTime();
    }

    // Whatever depends on the date may be different tomorrow.
    void LowerValidity() {
        constexpr uint8_t kEveryDay = 0x7F;
        const auto changesIn = [&](int64_t minutes) {
            m_validity = std::min(m_validity, minutes * 60 * z48PTime::kPerSecond);
        };
        if (m_minutes.IsGiven()) changesIn(m_minutes.GetDistanceToBound(m_minute));
        // At 21:30, a span from 22:00 to 06:00 leaves 30 minutes, less than the 150 until
        // midnight. A condition without any bounds that covers all weekdays leaves the validity as
        // it was.
        if (m_minutes.IsGiven() || m_years.IsGiven() || m_dates.IsGiven() || (m_weekdays & kEveryDay) != kEveryDay) {
            changesIn(kMinutesOfDay - m_minute);
        }
    }

    bool HoldsOnDate() const {
        constexpr int32_t kEaster = 1;
        switch (m_kind & TypeMask) {
            case DaysOfMonth:
                return Admits(m_dates, m_day.day);
            case WeekdaysOfMonth:
                return LiesBetweenWeekdays(MatchWeekOfMonth);
            case WeekdaysOfYear:
                return LiesBetweenWeekdays(MatchWeekOfYear);
            case WeekOfMonth:
                // A single week serves as both bounds; the second date field is not looked at.
                return LiesInWeeks(MatchWeekOfMonth, {m_dates.from, m_dates.from});
            case WeekOfYear:
                return LiesInWeeks(MatchWeekOfYear, {m_dates.from, m_dates.from});
            case Holiday:
                return m_dates.from != kEaster || IsEasterSunday(m_day);
            default:
                return !m_dates.IsGiven() || HoldsOnDayOfYear();
        }
    }

    bool LiesInWeeks(TMatchWeek& match, const TSpan& weeks) const {
        const bool fromEnd = m_kind & CountsFromEnd;
        return match(weeks.from, m_day, fromEnd, true) && match(weeks.to, m_day, fromEnd, false);
    }

    // Each bound is a week and, in its low byte, a weekday from 1 for Sunday on.
    bool LiesBetweenWeekdays(TMatchWeek& match) const {
        // Weeks and weekdays are tested apart: 0x0102 and 0x0306 stand for weeks 1 to 3 and for
        // Monday to Friday. The day of the week counts from 0, hence the 1 added to it.
        const TSpan weekdays{m_dates.from & 0xFF, m_dates.to & 0xFF};
        return LiesInWeeks(match, {m_dates.from >> 8, m_dates.to >> 8}) && weekdays.Contains(m_day.dayOfWeek + 1);
    }

    // Every year has its 29th of February here.
    bool HoldsOnDayOfYear() const {
        // So the 1st of March is day 61 in any year, and a bound means the same date in all of
        // them.
        static constexpr int32_t kDaysBefore[] = {0, 31, 60, 91, 121, 152, 182, 213, 244, 274, 305, 335};
        const int32_t day = kDaysBefore[std::clamp(m_day.month - 1, 0, 11)] + m_day.day;
        // With one year, or none given, the dates are a span within the year that may run over New
        // Year. With different years they are the two ends of one long run: from day 300 of 2021
        // to day 40 of 2023, all of 2022 counts. Holds has already ruled out years beyond the
        // ends.
        if (m_years.from == m_years.to) return m_dates.Contains(day);
        if (m_day.year == m_years.from) return day >= m_dates.from;
        return m_day.year != m_years.to || day <= m_dates.to;
    }

    const TSpan m_minutes;
    const TSpan m_dates;
    const TSpan m_years;
    const uint8_t m_weekdays;
    const uint8_t m_kind;
    const int32_t m_minute;
    // Has to stay behind m_minutes and m_minute, which GetDay reads while the members are being
    // initialised.
    const z48PSystemTime m_day;  // whose date decides
    int64_t& m_validity;
};

}  // namespace

// Stops at the first condition that holds, as the later ones can't change the answer while it
// does; they don't lower the validity either. Without conditions the answer is false.
bool IsTimeConditionActive(std::span<const TDtmEntry> conditions, const z48PSystemTime& time, int64_t& validity) {
    return std::ranges::any_of(conditions,
                               [&](const TDtmEntry& entry) { return CTimeCondition(entry, time, validity).Holds(); });
}
