/*
 * Answers where the sun stands, when it rises and sets and whether it is night, with SpaCalculate
 * doing the astronomy. ComputeSun hands it the time in UTC and moves the resulting hours to the
 * record's zone afterwards. IsNight calls ComputeSun once, while GetSunriseSunset lets FindEvent
 * repeat it from day to day until the event occurs. An hour that IsHourOfDay rejects stands for an
 * event that does not happen on that day.
 */
#include "Platform/Geometry/SunInfo.h"

#include <cmath>

#include "Platform/Api/Coordinates.h"
#include "Platform/Api/Time.h"
#include "Platform/Geometry/SolarPosition.h"

namespace {

constexpr double kHoursPerDay = 24;

bool IsHourOfDay(double hours) {
    return hours >= -0.001 && hours <= 24.001;
}

// The mark for no event passes unchanged, since shifted and wrapped it would look like a real
// hour. Otherwise 22.5 in zone 3 becomes 25.5 and then 1.5, and 2 in zone -7 becomes -5 and then
// 19.
double ToZone(double hours, double timeZone) {
    if (!IsHourOfDay(hours)) return hours;
    const double local = hours + timeZone;
    return local - kHoursPerDay * std::floor(local / kHoursPerDay);
}

// Whether an hour lies between two others, the later of which may belong to the next day.
bool IsBetween(double hour, double begin, double end) {
    return begin <= end ? hour >= begin && hour <= end : hour >= begin || hour <= end;
}

// Looks for a sunrise or sunset from a day on, forwards or backwards.
bool FindEvent(TSunInfo info, z48PTime noon, int32_t direction, double TSunInfo::*event, z48Api::ITime& result) {
    constexpr int32_t kFurtherDays = 5;
    constexpr int64_t kDay = 86400 * z48PTime::kPerSecond;

    bool found = false;
    // The loop ends before info.time moves on, so afterwards it still holds the day of the event,
    // or the fifth day away.
    for (int32_t days = 0; days <= kFurtherDays && !found; ++days) {
        info.time = z48PTime(noon.GetMicroseconds() + direction * days * kDay);
        if (!ComputeSun(info)) return false;
        found = IsHourOfDay(info.*event);
    }
    const z48PSystemTime day = info.time.GetSystemTime();
    result.SetYear(day.year);
    result.SetMonth(day.month);
    result.SetDay(day.day);
    SetTimeOfDayFromHours(result, found ? info.*event : 0);
    return true;
}

}  // namespace

bool ComputeSun(TSunInfo& info) {
    // A caller may reuse its record, as FindEvent does, so earlier results are cleared before
    // anything can fail.
    const TSunInfo defaults;
    info.zenith = defaults.zenith;
    info.azimuth = defaults.azimuth;
    info.sunrise = defaults.sunrise;
    info.sunset = defaults.sunset;
    info.transit = defaults.transit;

    const z48PSystemTime time = info.time.GetSystemTime();
    TSpaData data;
    data.year = time.year;
    data.month = time.month;
    data.day = time.day;
    data.hour = time.hour;
    data.minute = time.minute;
    data.second = time.second;
    data.deltaT = 66.184;
    data.longitude = info.longitude;
    data.latitude = info.latitude;
    data.elevation = info.elevation;
    data.pressure = 1013.25;
    data.temperature = 8.5;
    data.refraction = 0.5667;
    data.function = info.wantsRiseAndSet ? TSpaData::RiseAndSet : TSpaData::Position;
    if (SpaCalculate(data) != 0) return false;

    info.zenith = data.zenith;
    info.azimuth = data.azimuth;
    if (!info.wantsRiseAndSet) return true;
    // The algorithm knows no zone beyond 12 hours, so it works in UTC.
    info.sunrise = ToZone(data.sunrise, info.timeZone);
    info.sunset = ToZone(data.sunset, info.timeZone);
    info.transit = ToZone(data.transit, info.timeZone);
    return true;
}

bool IsNight(double latitude, double longitude, double elevation, z48PTime time) {
    TSunInfo info;
    info.latitude = latitude;
    info.longitude = longitude;
    info.elevation = static_cast<float>(elevation);
    info.time = time;
    info.wantsRiseAndSet = true;
    // A failed calculation counts as day.
    if (!ComputeSun(info)) return false;
    if (!IsHourOfDay(info.sunrise) || !IsHourOfDay(info.sunset)) return info.zenith > 90;

    const z48PSystemTime now = time.GetSystemTime();
    const double hour = now.hour + now.minute / 60.0 + now.second / 3600.0 + now.millisecond / 3600000.0;
    // Both sides are in UTC because timeZone was left at 0, so either half of the day may run over
    // midnight. With sunrise at 20, transit at 2 and sunset at 8, the hour 23.5 lies in the first
    // half and is day.
    return !IsBetween(hour, info.sunrise, info.transit) && !IsBetween(hour, info.transit, info.sunset);
}

bool IsNightNow(double latitude, double longitude, double elevation) {
    return IsNight(latitude, longitude, elevation, z48PTime::GetCurrentTime());
}

bool GetSunriseSunset(z48Api::ITime& sunrise, z48Api::ITime& sunset, const z48Api::ICoordinates& coordinates,
                      const z48Api::ITime& date) {
    TSunInfo info;
    info.latitude = coordinates.GetLatitude();
    info.longitude = coordinates.GetLongitude();
    info.elevation = static_cast<float>(coordinates.GetAltitude());
    // Rounds to the nearest zone on either side of Greenwich: longitude 20 gives 27.5 / 15 and so
    // 1, longitude -100 gives -7.
    info.timeZone = std::copysign(std::trunc((std::abs(info.longitude) + 7.5) / 15), info.longitude);
    info.wantsRiseAndSet = true;
    const z48PTime noon = z48PTime::FromFields(date.GetYear(), date.GetMonth(), date.GetDay(), 12, 0, 0, 0);
    return FindEvent(info, noon, -1, &TSunInfo::sunrise, sunrise) &&
           FindEvent(info, noon, 1, &TSunInfo::sunset, sunset);
}

// Each take cuts off the whole part and leaves the rest in the next smaller unit, so the calls
// must run from hour to millisecond. 6.5078125 becomes 6:30:28.125.
void SetTimeOfDayFromHours(z48Api::ITime& time, double hours) {
    const auto take = [&](double perUnit) {
        const double whole = std::trunc(hours);
        hours = (hours - whole) * perUnit;
        return static_cast<int32_t>(whole);
    };
    time.SetHour(take(60));
    time.SetMinute(take(60));
    time.SetSecond(take(1000));
    time.SetMillisecond(take(1));
}
