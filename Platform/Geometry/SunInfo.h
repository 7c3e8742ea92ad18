// Day and night at a place. The tables of the solar position algorithm must have been loaded.
#pragma once

#include <cstdint>

#include "Platform/Time/Time.h"

namespace z48Api {
class ICoordinates;
class ITime;
}  // namespace z48Api

struct TSunInfo {
    double latitude = 0;   // degrees, north positive
    double longitude = 0;  // east positive
    float elevation = 0;   // metres
    z48PTime time;         // UTC
    double timeZone = 0;   // hours east of UTC, for sunrise, sunset and transit
    bool wantsRiseAndSet = false;

    double zenith = 0;   // degrees
    double azimuth = 0;  // degrees, from north toward east
    // Hours of the day in the time zone. Far below 0 when the sun neither rises nor sets on that day.
    double sunrise = 6;
    double sunset = 18;
    double transit = 12;
};

// False for inputs out of range. The results are then those of a new record.
bool ComputeSun(TSunInfo& info);

bool IsNight(double latitude, double longitude, double elevation, z48PTime time);
bool IsNightNow(double latitude, double longitude, double elevation);

// Sunrise and sunset of a day, in the time of the nearest 15 degree meridian. During polar day and night they are the
// last sunrise before and the first sunset after it, up to five days away, and without one midnight of the fifth day.
bool GetSunriseSunset(z48Api::ITime& sunrise, z48Api::ITime& sunset, const z48Api::ICoordinates& coordinates,
                      const z48Api::ITime& date);
// Leaves the date as it is.
void SetTimeOfDayFromHours(z48Api::ITime& time, double hours);
