/*
 * Moves a WGS 84 position onto the grid by an offset in metres, which is computed from polynomials
 * and sine waves and then converted to degrees. Apply converts the place to grid units and reuses
 * the last shift while these are unchanged; otherwise Shift adds up offset, sway and noise. The
 * noise runs on from call to call, so a result also depends on the calls before it.
 */
#include "Engine/Gps/ChinaOffset.h"

#include <cmath>

#include "Platform/Core/Numbers.h"

namespace {

constexpr double kGridPerDegree = 3686400;
constexpr double kDegree = 0.0174532925199433;  // in radians
constexpr double kPi = 3.141592653589794;

// The grid was laid out with this sine, which is up to half a thousandth beside the true one.
double GridSine(double x) {
    constexpr double kTurn = 6.28318530717959, kHalfTurn = 3.141592653589793;
    constexpr double kFactors[] = {-0.166666666666667, 0.00833333333333333, -0.000198412698412698, 2.75573192239859e-06,
                                   -2.50521083854417e-08};
    double sign = x < 0 ? -1 : 1;
    x = std::abs(x);
    // Reduced to half a turn, where the series up to the eleventh power is close enough. One and a
    // half pi becomes half a pi with the sign turned, which gives about -1.
    x -= std::trunc(x / kTurn) * kTurn;
    if (x > kHalfTurn) {
        x -= kHalfTurn;
        sign = -sign;
    }
    double sum = x, power = x;
    for (const double factor : kFactors) sum += (power *= x * x) * factor;
    return sign * sum;
}

// Waves from one kilometre up to thousands, in metres.
double ShortWaves(double x) {
    return 0.6667 * (20 * GridSine(6 * kPi * x) + 20 * GridSine(2 * kPi * x));
}
double MiddleWaves(double x) {
    return 0.6667 * (20 * GridSine(kPi * x) + 40 * GridSine(kPi * x / 3));
}
double LongWaves(double x, double amplitude) {
    return 0.6667 * (amplitude * GridSine(kPi * x / 12) + 2 * amplitude * GridSine(kPi * x / 30));
}

// How far the grid lies east and north of a place, in metres. Places are degrees from the middle of the country.
double GetEastOffset(double x, double y) {
    // In the middle, at 105 degrees east and 35 north, the waves are zero, which leaves 300 metres
    // here and -100 in GetNorthOffset.
    return 300 + x + 2 * y + 0.1 * x * x + 0.1 * x * y + 0.1 * std::sqrt(std::abs(x)) + ShortWaves(x) + MiddleWaves(x) +
           LongWaves(x, 150);
}
// The short waves run along x here too, the middle and long ones along y.
double GetNorthOffset(double x, double y) {
    return -100 + 2 * x + 3 * y + 0.2 * y * y + 0.1 * x * y + 0.2 * std::sqrt(std::abs(x)) + ShortWaves(x) +
           MiddleWaves(y) + LongWaves(y, 160);
}

// From metres to degrees, on the ellipsoid of the grid.
constexpr double kEccentricity = 0.00669342;  // squared
constexpr double kGridPi = 3.1415926;

double EastToDegrees(double latitude, double metres) {
    const double sine = GridSine(latitude * kDegree);
    const double radius = 6378245.0 / std::sqrt(1 - kEccentricity * sine * sine);
    // A degree of longitude shrinks with the cosine: at 35 degrees north it is about 91.3 km, so
    // 300 metres make 0.0033 degrees.
    return metres * 180 / (radius * std::cos(latitude * kDegree) * kGridPi);
}
double NorthToDegrees(double latitude, double metres) {
    const double sine = GridSine(latitude * kDegree);
    const double flattening = 1 - kEccentricity * sine * sine;
    // Divides by the radius along the meridian, whose constant is 6378245 * (1 - kEccentricity).
    return metres * 180 / (6335552.7273521 / (std::sqrt(flattening) * flattening) * kGridPi);
}

uint32_t GetTimeOfWeek(z48PTime time) {
    constexpr int64_t kWeekMs = 7 * 24 * 3600 * 1000;
    constexpr int64_t kFirstSunday = 3 * 24 * 3600;  // of 1970, in seconds
    // 1970 began on a Thursday: zero seconds give -259200000 ms, and a week more makes 345600000,
    // four days after Sunday began.
    const int64_t ms = (time.GetSeconds() - kFirstSunday) * 1000 % kWeekMs;
    return static_cast<uint32_t>(ms < 0 ? ms + kWeekMs : ms);
}

}  // namespace

void CChinaOffset::Apply(Z48::TAdvancedLocation& location) {
    const TGridPoint place = {z48Saturate<uint32_t>(location.longitude * kGridPerDegree),
                              z48Saturate<uint32_t>(location.latitude * kGridPerDegree)};
    // Only the place is compared. While it stays the same, a later time or fresh noise doesn't
    // move the result.
    if (!m_last || m_last->from != place) {
        const std::optional<TGridPoint> shifted =
            Shift(place, z48Saturate<int32_t>(location.altitude), GetTimeOfWeek(location.satelliteTime));
        if (!shifted) return;
        m_last = {place, *shifted};
    }
    location.longitude = m_last->to.x / kGridPerDegree;
    location.latitude = m_last->to.y / kGridPerDegree;
}

std::optional<CChinaOffset::TGridPoint> CChinaOffset::Shift(const TGridPoint& place, int32_t height,
                                                            uint32_t timeOfWeek) {
    constexpr int32_t kHighest = 5000;  // metres
    const double longitude = place.x / kGridPerDegree, latitude = place.y / kGridPerDegree;
    const bool isInChina = longitude >= 72.004 && longitude <= 137.8347 && latitude >= 0.8293 && latitude <= 55.8271;
    if (!isInChina || height > kHighest) return std::nullopt;

    const double x = longitude - 105, y = latitude - 35;
    // One metre for each 1000 metres of height, and up to one more either way with the time.
    const double sway = height * 0.001 + GridSine(timeOfWeek * kDegree);
    const double east = GetEastOffset(x, y) + sway + TakeNoise();
    const double north = GetNorthOffset(x, y) + sway + TakeNoise();
    return TGridPoint{z48Saturate<uint32_t>((longitude + EastToDegrees(latitude, east)) * kGridPerDegree),
                      z48Saturate<uint32_t>((latitude + NorthToDegrees(latitude, north)) * kGridPerDegree)};
}

// Up to half a metre.
double CChinaOffset::TakeNoise() {
    constexpr double kFactor = 141650963, kSummand = 907633385;
    // Starting from 0, m_noise becomes 0.5 and then 0.25, so the first two calls return 0.25 and
    // 0.125.
    m_noise = std::fmod(m_noise * kFactor + kSummand, 2) / 2;
    return m_noise / 2;
}
