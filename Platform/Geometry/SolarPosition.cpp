/*
 * Finds where the sun stands for a date and place in two ways: a precise one built on series of
 * periodic terms, and a short approximation that needs no tables. The precise path starts in
 * SpaCalculate, which checks the inputs and then hands one TSpaData from step to step, each
 * reading fields that earlier steps have filled, so their order is fixed. It refuses to work until
 * SpaLoadTables has set the shared flag. Rise and set come from interpolating between three days
 * there, while SunRiseSetScan tries the approximation minute by minute. Angles are in degrees
 * unless a line calls the std functions directly.
 */
#include "Platform/Geometry/SolarPosition.h"

#include <array>
#include <atomic>
#include <cmath>
#include <initializer_list>
#include <iterator>
#include <numbers>

#include "Platform/Core/Platform.h"
#include "Platform/Core/System.h"
#include "Platform/Geometry/SolarTerms.h"
#include "Platform/IO/FileUtils.h"
#include "Platform/Time/Time.h"

namespace {

// Radians in one degree: the helpers below multiply by it on the way into a std function and
// divide by it on the way out.
constexpr double kDegree = std::numbers::pi / 180;
constexpr double kSunRadius = 0.26667;  // as it appears
constexpr double kEarthRadius = 6378140;
constexpr double kEarthFlattening = 0.99664719;  // the shorter axis as a share of the longer one
constexpr double kEpoch = 2451545;               // the Julian day of 2000-01-01 12:00
constexpr double kSecondsPerDay = 86400;
constexpr int32_t kStorageFolder = 3;

// SpaValidateInputs answers 17 while this is false. The sums read their tables directly, so the
// flag is a gate and not a sign that data was read.
std::atomic<bool> g_loaded = false;

double Sin(double degrees) {
    return std::sin(degrees * kDegree);
}

double Cos(double degrees) {
    return std::cos(degrees * kDegree);
}

double Tan(double degrees) {
    return std::tan(degrees * kDegree);
}

double Atan2(double y, double x) {
    return std::atan2(y, x) / kDegree;
}

double Asin(double x) {
    return std::asin(x) / kDegree;
}

double Acos(double x) {
    return std::acos(x) / kDegree;
}

// The value within one turn from 0 on.
double Wrap(double value, double turn = 360) {
    // fmod keeps the sign of the value, so -30 leaves -30 here and becomes 330 in the next line.
    const double rest = std::fmod(value, turn);
    const double wrapped = rest < 0 ? rest + turn : rest;
    return wrapped < turn ? wrapped : 0;  // a tiny negative rest rounds up to the whole turn
}

// The same around 0.
double WrapAroundZero(double value, double turn = 360) {
    const double rest = Wrap(value, turn);
    // 350 becomes -10, while exactly half a turn stays positive: the range is above -180 up to and
    // including 180.
    return rest > turn / 2 ? rest - turn : rest;
}

// c0 + c1 x + c2 x^2 and so on.
double Polynomial(double x, std::initializer_list<double> coefficients) {
    double sum = 0;
    // Horner's scheme: starting with the highest power saves computing powers, hence the walk from
    // the back.
    for (auto c = std::rbegin(coefficients); c != std::rend(coefficients); ++c) sum = sum * x + *c;
    return sum;
}

// Each row is a sum of cosines that belongs to one power of the time, row 0 to the constant part.
// The rows are joined by Horner's scheme, last row first.
template <size_t Rows, size_t Columns>
double SumTerms(const TPeriodicTerm (&table)[Rows][Columns], double millennia) {
    double sum = 0;
    for (size_t row = Rows; row-- > 0;) {
        double series = 0;
        for (const TPeriodicTerm& term : table[row]) {
            // Rows have a common length, and the first term with amplitude 0 ends a row. A term
            // placed after such a one would be ignored.
            if (term.a == 0) break;
            series += term.a * std::cos(term.b + term.c * millennia);
        }
        sum = sum * millennia + series;
    }
    // The amplitudes are stored as multiples of 1e-8.
    return sum / 1e8;
}

// Takes local time and subtracts the time zone, so the result is in universal time. For 2000-01-01
// 12:00 in zone 0, day is 1.5 in month 13 of 1999; the sum gives 2451558, and the calendar
// correction of -13 leads to 2451545, which is kEpoch.
double GetJulianDay(const TSpaData& data) {
    constexpr double kGregorian = 2299160;
    const double day = data.day + (data.hour - data.timeZone + (data.minute + data.second / 60.0) / 60) / 24;
    // January and February count as months 13 and 14 of the year before, which puts the leap day
    // at the end of the counted year.
    const int32_t year = data.month > 2 ? data.year : data.year - 1;
    const int32_t month = data.month > 2 ? data.month : data.month + 12;
    const double julian = std::trunc(365.25 * (year + 4716)) + std::trunc(30.6001 * (month + 1)) + day - 1524.5;
    const int32_t century = year / 100;
    // Up to the limit the date is read in the Julian calendar; after it, the leap days that the
    // Gregorian one leaves out are taken off. Both divisions by 100 and 4 must stay integer ones.
    return julian > kGregorian ? julian + 2 - century + century / 4 : julian;
}

// Keeps two time scales apart: the Julian century follows the turning of the earth and serves the
// sidereal time, the ephemeris values add deltaT in seconds and serve the series. Needs julianDay
// and deltaT.
void ComputeDates(TSpaData& data) {
    data.julianCentury = (data.julianDay - kEpoch) / 36525;
    data.ephemerisDay = data.julianDay + data.deltaT / kSecondsPerDay;
    data.ephemerisCentury = (data.ephemerisDay - kEpoch) / 36525;
    data.ephemerisMillennium = data.ephemerisCentury / 10;
}

void ComputeEarth(TSpaData& data) {
    data.heliocentricLongitude = Wrap(SumTerms(kEarthLongitude, data.ephemerisMillennium) / kDegree);
    data.heliocentricLatitude = SumTerms(kEarthLatitude, data.ephemerisMillennium) / kDegree;
    data.radiusVector = SumTerms(kEarthDistance, data.ephemerisMillennium);
    // Seen from the earth, the sun lies opposite to where the earth stands as seen from the sun:
    // half a turn on in longitude, with the latitude negated.
    data.geocentricLongitude = Wrap(data.heliocentricLongitude + 180);
    data.geocentricLatitude = -data.heliocentricLatitude;
}

void ComputeNutation(TSpaData& data) {
    const double t = data.ephemerisCentury;
    const double angles[5] = {
        Polynomial(t, {297.85036, 445267.11148, -0.0019142, 1 / 189474.0}),  // from the sun to the moon
        Polynomial(t, {357.52772, 35999.05034, -0.0001603, -1 / 300000.0}),  // anomaly of the sun
        Polynomial(t, {134.96298, 477198.867398, 0.0086972, 1 / 56250.0}),   // anomaly of the moon
        Polynomial(t, {93.27191, 483202.017538, -0.0036825, 1 / 327270.0}),  // latitude argument of the moon
        Polynomial(t, {125.04452, -1934.136261, 0.0020708, 1 / 450000.0}),   // ascending node of the moon
    };
    std::copy(std::begin(angles), std::end(angles), data.nutationAngles);

    double longitude = 0;
    double obliquity = 0;
    for (const TNutationTerm& term : kNutation) {
        double argument = 0;
        // The factors in the table combine the five angles into the argument of one term, which
        // then serves both the sine and the cosine sum.
        for (size_t i = 0; i < std::size(angles); ++i) argument += term.angles[i] * angles[i];
        longitude += (term.a + term.b * t) * Sin(argument);
        obliquity += (term.c + term.d * t) * Cos(argument);
    }
    // The sums count 36e6 units to the degree, or 10000 to the arcsecond.
    constexpr double kPerDegree = 36e6;
    data.nutationLongitude = longitude / kPerDegree;
    data.nutationObliquity = obliquity / kPerDegree;
    // This polynomial runs in units of ten millennia and yields arcseconds, hence the division by
    // 3600 below: 84381.448 is about 23.439 degrees.
    data.meanObliquity = Polynomial(data.ephemerisMillennium / 10, {84381.448, -4680.93, -1.55, 1999.25, -51.38,
                                                                    -249.67, -39.05, 7.12, 27.87, 5.79, 2.45});
    data.trueObliquity = data.nutationObliquity + data.meanObliquity / 3600;
}

// The sun as the centre of the earth sees it.
void ComputeGeocentric(TSpaData& data) {
    // The dates come first because the two calls after them read the ephemeris fields. A caller
    // has to set julianDay and deltaT before; nothing here depends on the place, which lets
    // ComputeRiseAndSet call it for other days.
    ComputeDates(data);
    ComputeEarth(data);
    ComputeNutation(data);
    data.aberration = -20.4898 / (3600 * data.radiusVector);
    data.apparentLongitude = data.geocentricLongitude + data.nutationLongitude + data.aberration;

    const double t = data.julianCentury;
    data.meanSiderealTime =
        Wrap(280.46061837 + 360.98564736629 * (data.julianDay - kEpoch) + t * t * (0.000387933 - t / 38710000));
    // The correction can carry this slightly out of the range from 0 to 360; those who use it wrap
    // their own result.
    data.siderealTime = data.meanSiderealTime + data.nutationLongitude * Cos(data.trueObliquity);

    const double lambda = data.apparentLongitude;
    const double beta = data.geocentricLatitude;
    const double epsilon = data.trueObliquity;
    // The two-argument arc tangent keeps the quadrant, which a plain one would lose; its range
    // around 0 is then moved to 0 up to 360.
    data.rightAscension = Wrap(Atan2(Sin(lambda) * Cos(epsilon) - Tan(beta) * Sin(epsilon), Cos(lambda)));
    data.declination = Asin(Sin(beta) * Cos(epsilon) + Cos(beta) * Sin(epsilon) * Sin(lambda));
}

// The sun as the place on the surface sees it.
void ComputePlace(TSpaData& data) {
    // Longitude counts positive to the east. The hour angle is 0 when the sun crosses the meridian
    // and grows westward after that.
    data.hourAngle = Wrap(data.siderealTime + data.longitude - data.rightAscension);
    data.parallax = 8.794 / (3600 * data.radiusVector);

    // The latitude on the flattened earth, in radians unlike its neighbours, so the next lines use
    // std::cos and std::sin on it.
    const double u = std::atan(kEarthFlattening * Tan(data.latitude));
    // The distance of the place from the earth's axis, and below it the one from the plane of the
    // equator, both in equatorial radii.
    const double x = std::cos(u) + data.elevation * Cos(data.latitude) / kEarthRadius;
    const double y = kEarthFlattening * std::sin(u) + data.elevation * Sin(data.latitude) / kEarthRadius;
    const double toAxis = Cos(data.declination) - x * Sin(data.parallax) * Cos(data.hourAngle);
    data.parallaxRightAscension = Atan2(-x * Sin(data.parallax) * Sin(data.hourAngle), toAxis);
    data.topocentricDeclination =
        Atan2((Sin(data.declination) - y * Sin(data.parallax)) * Cos(data.parallaxRightAscension), toAxis);
    data.topocentricRightAscension = data.rightAscension + data.parallaxRightAscension;
    data.topocentricHourAngle = data.hourAngle - data.parallaxRightAscension;

    const double delta = data.topocentricDeclination;
    const double hour = data.topocentricHourAngle;
    data.uncorrectedAltitude = Asin(Sin(data.latitude) * Sin(delta) + Cos(data.latitude) * Cos(delta) * Cos(hour));
    // The first factors scale to the actual air and are 1 at a pressure of 1010 and 10 degrees;
    // pressure 0 switches the correction off. The rest is in arcminutes, which the 60 turns into
    // degrees. At an altitude of 0 in standard air it adds about 0.48 degrees.
    data.refractionCorrection = data.pressure / 1010 * 283 / (273 + data.temperature) * 1.02 /
                                (60 * Tan(data.uncorrectedAltitude + 10.3 / (data.uncorrectedAltitude + 5.11)));
    data.altitude = data.uncorrectedAltitude + data.refractionCorrection;

    data.zenith = 90 - data.altitude;
    // Counted from south, positive to the west; half a turn more gives the azimuth from north by
    // way of east. ComputeIncidence needs this one, as the rotation of the surface is subtracted
    // from it.
    data.azimuthWest = Atan2(Sin(hour), Cos(hour) * Sin(data.latitude) - Tan(delta) * Cos(data.latitude));
    data.azimuth = Wrap(data.azimuthWest + 180);
}

void ComputeIncidence(TSpaData& data) {
    // The angle between the sun and the normal of a tilted surface, from the zenith and azimuth
    // that ComputePlace leaves. With slope 0 the second product vanishes and the zenith angle
    // remains.
    data.incidence = Acos(Cos(data.zenith) * Cos(data.slope) +
                          Sin(data.slope) * Sin(data.zenith) * Cos(data.azimuthWest - data.azimuthRotation));
}

void ComputeEquationOfTime(TSpaData& data) {
    constexpr double kMinutesPerDay = 1440;
    const double meanLongitude = Polynomial(
        data.ephemerisMillennium, {280.4664567, 360007.6982779, 0.03032028, 1 / 49931.0, -1 / 15300.0, -1 / 2000000.0});
    // One degree is 4 minutes of time. The mean longitude grows without limit while the right
    // ascension is wrapped, so whole days have to be taken out: a difference of 359 degrees gives
    // 1436 minutes and so -4.
    data.equationOfTime = WrapAroundZero(
        4 * (meanLongitude - 0.0057183 - data.rightAscension + data.nutationLongitude * Cos(data.trueObliquity)),
        kMinutesPerDay);
}

// A value of the sun at a moment of the day, from those at 0 h of the day before, the day and the day after.
double Interpolate(const double (&days)[3], double moment) {
    double before = days[1] - days[0];
    double after = days[2] - days[1];
    // A right ascension that has passed 360 degrees.
    if (std::abs(before) >= 2) before = Wrap(before, 1);
    // From 359.5 to 0.4 the raw difference is -359.1, and wrapping it to one degree gives the true
    // step of 0.9. The result may lie beyond 360, so callers wrap it.
    if (std::abs(after) >= 2) after = Wrap(after, 1);
    // A parabola through the three values: moment 0 gives days[1], 1 gives days[2] and -1 gives
    // days[0].
    return days[1] + moment * (before + after + (after - before) * moment) / 2;
}

void ComputeRiseAndSet(TSpaData& data) {
    // The sun at 0 h universal time of three days.
    TSpaData midnight = data;
    midnight.hour = midnight.minute = midnight.second = 0;
    midnight.timeZone = 0;
    midnight.julianDay = GetJulianDay(midnight);
    ComputeGeocentric(midnight);
    // Taken before deltaT is cleared and the day is moved back, since the estimates count from 0 h
    // of the day itself.
    const double siderealTime = midnight.siderealTime;
    double rightAscensions[3];
    double declinations[3];
    // The three samples stand at 0 h of ephemeris time; the estimates add deltaT to the moment
    // when they interpolate between them.
    midnight.deltaT = 0;
    midnight.julianDay -= 1;
    for (int i = 0; i < 3; ++i, midnight.julianDay += 1) {
        ComputeGeocentric(midnight);
        rightAscensions[i] = midnight.rightAscension;
        declinations[i] = midnight.declination;
    }

    // The centre of the sun is this low when its upper edge touches the horizon: a refraction of
    // 0.5667 gives about -0.8333.
    const double altitude = -(kSunRadius + data.refraction);
    const double cosine =
        (Sin(altitude) - Sin(data.latitude) * Sin(declinations[1])) / (Cos(data.latitude) * Cos(declinations[1]));
    // Beyond 1 the sun stays above or below the horizon all day, and no hour angle exists. Written
    // as a negation so that a value that is not a number ends here as well.
    if (!(std::abs(cosine) <= 1)) {
        data.sunriseHourAngle = data.sunsetHourAngle = data.transitAltitude = TSpaData::kNone;
        data.transit = data.sunrise = data.sunset = TSpaData::kNone;
        return;
    }

    // A first guess of each moment as a part of the day, corrected once.
    struct TEvent {
        // Universal time as a part of the day, from 0 up to 1.
        double moment;
        // Negative before the transit and positive after it, a sign that the corrections below
        // rely on.
        double hourAngle;
        double declination;
        double altitude;
    };
    const auto estimate = [&](double guess) {
        TEvent event{};
        event.moment = Wrap(guess, 1);
        const double moment = event.moment + data.deltaT / kSecondsPerDay;
        // The earth turns by a little more than 360 degrees against the stars in one day, hence
        // the factor.
        event.hourAngle = WrapAroundZero(siderealTime + 360.985647 * event.moment + data.longitude -
                                         Interpolate(rightAscensions, moment));
        event.declination = Interpolate(declinations, moment);
        event.altitude = Asin(Sin(data.latitude) * Sin(event.declination) +
                              Cos(data.latitude) * Cos(event.declination) * Cos(event.hourAngle));
        return event;
    };
    const auto localHour = [&](double moment) { return 24 * Wrap(moment + data.timeZone / 24, 1); };
    // One Newton step: the error in altitude divided by the rate at which the altitude changes. At
    // sunrise the sine is negative, so a sun found too high moves the moment earlier; at sunset it
    // moves it later.
    const auto horizonHour = [&](const TEvent& event) {
        return localHour(event.moment + (event.altitude - altitude) /
                                            (360 * Cos(event.declination) * Cos(data.latitude) * Sin(event.hourAngle)));
    };

    const double noon = (rightAscensions[1] - data.longitude - siderealTime) / 360;
    // Half the time above the horizon as a part of the day: a cosine of 0 means 90 degrees, or
    // 0.25.
    const double halfDay = Acos(cosine) / 360;
    const TEvent transit = estimate(noon);
    const TEvent sunrise = estimate(noon - halfDay);
    const TEvent sunset = estimate(noon + halfDay);
    data.sunriseHourAngle = sunrise.hourAngle;
    data.sunsetHourAngle = sunset.hourAngle;
    data.transitAltitude = transit.altitude;
    // An hour angle above 0 means the guess came after the transit, so its share of a turn is
    // taken off.
    data.transit = localHour(transit.moment - transit.hourAngle / 360);
    data.sunrise = horizonHour(sunrise);
    data.sunset = horizonHour(sunset);
}

// False for a value that is not a number, too.
bool IsWithin(double value, double lowest, double highest) {
    return value >= lowest && value <= highest;
}

bool WantsIncidence(const TSpaData& data) {
    return data.function == TSpaData::Incidence || data.function == TSpaData::All;
}

bool WantsRiseAndSet(const TSpaData& data) {
    return data.function == TSpaData::RiseAndSet || data.function == TSpaData::All;
}

}  // namespace

// Has to be called before SpaCalculate or SpaValidateInputs can succeed. It cannot fail.
bool SpaLoadTables() {
    g_loaded = true;
    return true;
}

void SpaUnloadTables() {
    g_loaded = false;
}

// Writes the arrays just as they lie in memory, without a header, so their order, dimensions and
// element types are the file format. False without a system or a path, or when a write falls
// short.
bool SpaWriteTables() {
    const z48PSystem* system = z48Platform::GetSystem();
    z48PWString path;
    if (!system || !system->GetPath(kStorageFolder, path)) return false;
    z48PFileUtils::AppendPath(path, u"Data\\Res\\SPA.dat");

    // The file holds all factors of the nutation angles first and then all coefficients, while the
    // table keeps both in one term.
    std::array<int32_t, 5> angles[std::size(kNutation)];
    std::array<double, 4> coefficients[std::size(kNutation)];
    for (size_t i = 0; i < std::size(kNutation); ++i) {
        const TNutationTerm& term = kNutation[i];
        angles[i] = term.angles;
        coefficients[i] = {term.a, term.b, term.c, term.d};
    }
    z48PFileReplacement replacement(path);
    // The reference keeps the array type, so sizeof covers the whole table.
    const auto write = [&](const auto& table) {
        return replacement.GetFile().Write(&table, sizeof table) == sizeof table;
    };
    // The chain stops at the first failure, so Commit is reached only after five complete writes.
    return replacement.IsOpen() && write(kEarthLongitude) && write(kEarthLatitude) && write(kEarthDistance) &&
           write(angles) && write(coefficients) && replacement.Commit();
}

// Answers 0 or the code of the first failing test in table order. Codes 5 and 6 occur twice: hour
// 24 passes only as the very end of the day, so 24:30 yields 5. Slope, rotation and refraction are
// checked only when the chosen function uses them.
int32_t SpaValidateInputs(const TSpaData& data) {
    const struct {
        int32_t code;
        bool valid;
    } tests[] = {
        {1, IsWithin(data.year, -2000, 6000)},
        {2, IsWithin(data.month, 1, 12)},
        {3, IsWithin(data.day, 1, 31)},
        {4, IsWithin(data.hour, 0, 24)},
        {5, IsWithin(data.minute, 0, 59)},
        {6, IsWithin(data.second, 0, 59)},
        {12, IsWithin(data.pressure, 0, 5000)},
        {13, data.temperature > -273 && data.temperature <= 6000},
        {5, data.hour < 24 || data.minute == 0},
        {6, data.hour < 24 || data.second == 0},
        {7, IsWithin(data.deltaT, -8000, 8000)},
        {8, IsWithin(data.timeZone, -12, 12)},
        {9, IsWithin(data.longitude, -180, 180)},
        {10, IsWithin(data.latitude, -90, 90)},
        {11, data.elevation >= -6500000},
        {14, !WantsIncidence(data) || IsWithin(data.slope, -360, 360)},
        {15, !WantsIncidence(data) || IsWithin(data.azimuthRotation, -360, 360)},
        {16, !WantsRiseAndSet(data) || IsWithin(data.refraction, -10, 10)},
        {17, g_loaded},
    };
    for (const auto& test : tests) {
        if (!test.valid) return test.code;
    }
    return 0;
}

// On an error the data stays unchanged. Otherwise the position is always computed, and fields of a
// part that was not asked for keep what they held.
int32_t SpaCalculate(TSpaData& data) {
    if (const int32_t error = SpaValidateInputs(data)) return error;
    data.julianDay = GetJulianDay(data);
    ComputeGeocentric(data);
    ComputePlace(data);
    if (WantsIncidence(data)) ComputeIncidence(data);
    if (WantsRiseAndSet(data)) {
        ComputeEquationOfTime(data);
        ComputeRiseAndSet(data);
    }
    return 0;
}

// Reads the time as universal time and ignores its seconds. Needs no loaded tables, and leaves out
// refraction and parallax.
TSunAngles SunPositionApprox(const z48PSystemTime& time, double longitude, double latitude) {
    // Days since 2000-01-01 12:00. For that moment it is 734000 - 3500 + 30 + 1 - 730531.5 + 0.5,
    // which is 0. Months from March on add one to the year before the leap days are counted.
    const double days = 367.0 * time.year - std::floor(1.75 * (time.year + (time.month + 9) / 12)) +
                        std::floor(275.0 * time.month / 9) + time.day - 730531.5 +
                        (time.hour + time.minute / 60.0) / 24;
    const double t = days / 36525;
    const double anomaly = Wrap(Polynomial(t, {357.5291, 35999.0503, -0.0001559, -0.00000045}));
    const double lambda = Polynomial(t, {280.46645, 36000.76983, 0.0003032}) +
                          Polynomial(t, {1.9146, -0.004817, -0.000014}) * Sin(anomaly) +
                          Polynomial(t, {0.019993, -0.000101}) * Sin(2 * anomaly) + 0.00029 * Sin(3 * anomaly);
    const double epsilon = 23.43999 - 0.013 * t;
    const double delta = Asin(Sin(lambda) * Sin(epsilon));
    const double rightAscension = Atan2(Cos(epsilon) * Sin(lambda), Cos(lambda));
    const double siderealTime = 280.46061837 + 360.98564736629 * days + t * t * (0.000387933 - t / 38710000);
    // Whole turns need not be removed, because only the sine and cosine of this are used.
    const double hour = siderealTime + longitude - rightAscension;
    // The azimuth counts from north by way of east: before noon the hour angle is negative, which
    // makes the first argument positive.
    return {.altitude = Asin(Cos(latitude) * Cos(delta) * Cos(hour) + Sin(latitude) * Sin(delta)),
            .azimuth = Wrap(Atan2(-Sin(hour), Cos(latitude) * Tan(delta) - Sin(latitude) * Cos(hour)))};
}

// Answers minutes of the day in universal time, or -1 for an event that is not found. The hour and
// minute of the date are replaced, so the position is always that of the given day, even where the
// scan passes midnight.
TSunMinutes SunRiseSetScan(const z48PSystemTime& date, double longitude, double latitude) {
    constexpr int32_t kDay = 24 * 60;
    constexpr double kHorizon = -0.8333;
    const auto altitude = [&](int32_t minute) {
        z48PSystemTime time = date;
        time.hour = static_cast<int16_t>(minute / 60);
        time.minute = static_cast<int16_t>(minute % 60);
        return SunPositionApprox(time, longitude, latitude).altitude;
    };
    // The transit is where the sun stands highest; from there to both sides, at most to midnight.
    int32_t transit = 0;
    for (int32_t minute = 1; minute < kDay; ++minute) {
        // A strict comparison, so the first of equally high minutes wins.
        if (altitude(minute) > altitude(transit)) transit = minute;
    }
    const auto scan = [&](int32_t step) {
        // A sun that is down even at its highest neither rises nor sets.
        if (altitude(transit) < kHorizon) return -1;
        for (int32_t distance = 1; distance < kDay / 2; ++distance) {
            // Adding a day keeps the remainder from being negative: from 300 back by 400 gives
            // 1340, which is 22:20.
            const int32_t minute = (transit + step * distance + kDay) % kDay;
            // The first minute with the sun down, going outward: the last one before it rises, or
            // the first one after it has set.
            if (altitude(minute) < kHorizon) return minute;
        }
        return -1;
    };
    return {.sunrise = scan(-1), .sunset = scan(1)};
}
