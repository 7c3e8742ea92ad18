// Where the sun stands, and when it rises and sets.
//
// SpaCalculate is the solar position algorithm that the U.S. National Renewable Energy Laboratory has published: good
// to 0.0003 degrees between the years -2000 and 6000.
#pragma once

#include <cstdint>

struct z48PSystemTime;

// Angles are degrees. Each step of the algorithm leaves its values here.
struct TSpaData {
    enum EFunction : int32_t { Position = 0, Incidence = 1, RiseAndSet = 2, All = 3 };
    // The times of a sun that neither rises nor sets.
    static constexpr double kNone = -99999;

    int32_t year = 0;
    int32_t month = 0;
    int32_t day = 0;
    int32_t hour = 0;
    int32_t minute = 0;
    int32_t second = 0;
    double deltaT = 0;     // seconds between terrestrial and universal time
    double timeZone = 0;   // hours, east positive
    double longitude = 0;  // east positive
    double latitude = 0;
    double elevation = 0;        // metres
    double pressure = 0;         // millibars
    double temperature = 0;      // degrees Celsius
    double slope = 0;            // of the surface whose incidence angle is wanted
    double azimuthRotation = 0;  // of that surface, from south toward west
    double refraction = 0;       // of the atmosphere at sunrise and sunset
    int32_t function = Position;

    double julianDay = 0;
    double julianCentury = 0;
    double ephemerisDay = 0;
    double ephemerisCentury = 0;
    double ephemerisMillennium = 0;
    double heliocentricLongitude = 0;
    double heliocentricLatitude = 0;
    double radiusVector = 0;  // the earth's distance from the sun in astronomical units
    double geocentricLongitude = 0;
    double geocentricLatitude = 0;
    double nutationAngles[5] = {};
    double nutationLongitude = 0;
    double nutationObliquity = 0;
    double meanObliquity = 0;  // seconds of arc
    double trueObliquity = 0;
    double aberration = 0;
    double apparentLongitude = 0;
    double meanSiderealTime = 0;  // at Greenwich
    double siderealTime = 0;
    double rightAscension = 0;
    double declination = 0;
    double hourAngle = 0;
    double parallax = 0;
    double parallaxRightAscension = 0;
    double topocentricDeclination = 0;
    double topocentricRightAscension = 0;
    double topocentricHourAngle = 0;
    double uncorrectedAltitude = 0;
    double refractionCorrection = 0;
    double altitude = 0;
    double equationOfTime = 0;  // minutes
    double sunriseHourAngle = 0;
    double sunsetHourAngle = 0;
    double transitAltitude = 0;

    double zenith = 0;
    double azimuthWest = 0;  // from south toward west, -180 to 180
    double azimuth = 0;      // from north toward east, 0 to 360
    double incidence = 0;
    // Hours of the day in the time zone.
    double transit = 0;
    double sunrise = 0;
    double sunset = 0;
};

// The engine calls them when it starts and stops; without its tables the algorithm answers error 17.
bool SpaLoadTables();
void SpaUnloadTables();
// Exports the tables to "Data\Res\SPA.dat" on the storage card.
bool SpaWriteTables();

// 0, or the code of the first input that is out of range.
int32_t SpaValidateInputs(const TSpaData& data);
// Only what the function asks for is computed, and nothing after an error.
int32_t SpaCalculate(TSpaData& data);

// The sun's place to about a hundredth of a degree, for a time in UTC.
struct TSunAngles {
    double altitude;
    double azimuth;  // from north toward east, 0 to 360
};
TSunAngles SunPositionApprox(const z48PSystemTime& time, double longitude, double latitude);

// Minutes of the day in UTC, -1 when the sun does not rise or set.
struct TSunMinutes {
    int32_t sunrise = -1;
    int32_t sunset = -1;
};
TSunMinutes SunRiseSetScan(const z48PSystemTime& date, double longitude, double latitude);
