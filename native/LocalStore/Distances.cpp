/*
 * Reckons distances between places given in 1e-5 degree. GetSquareMeters is the common core of the
 * quick ones: it folds the pair with normalizeGeo, scales the differences to metres and adds their
 * squares. n32Getdistance2 packs that sum into 32 bits for comparing, n32Getdistance takes its
 * root. EstimateDistancePrecise goes its own way, in floating point on a sphere.
 */
#include "native/LocalStore/Distances.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <iterator>

#include "Platform/Core/Numbers.h"

namespace {

constexpr int64_t kQuarterTurn = 9'000'000, kHalfTurn = 2 * kQuarterTurn;

// A degree of longitude in whole metres, for bands of latitude of 65536 units each, at the band's southern edge f:
// 111412.84 cos f - 93.5 cos 3f + 0.118 cos 5f.
constexpr int32_t kMetersPerDegree[] = {
    111319, 111312, 111290, 111254, 111203, 111138, 111059, 110965, 110856, 110734, 110596, 110445, 110279, 110099,
    109904, 109695, 109472, 109235, 108983, 108717, 108437, 108143, 107835, 107513, 107177, 106827, 106463, 106085,
    105694, 105288, 104869, 104436, 103990, 103530, 103056, 102569, 102069, 101555, 101028, 100488, 99935,  99368,
    98789,  98197,  97592,  96974,  96344,  95701,  95045,  94377,  93696,  93004,  92299,  91582,  90853,  90112,
    89359,  88595,  87819,  87031,  86232,  85422,  84600,  83768,  82924,  82069,  81204,  80328,  79441,  78544,
    77637,  76719,  75791,  74853,  73906,  72948,  71981,  71005,  70019,  69024,  68019,  67006,  65984,  64953,
    63914,  62866,  61809,  60745,  59673,  58592,  57504,  56408,  55305,  54195,  53077,  51952,  50820,  49682,
    48537,  47385,  46228,  45064,  43894,  42718,  41537,  40350,  39157,  37960,  36757,  35550,  34338,  33121,
    31900,  30674,  29445,  28211,  26974,  25733,  24489,  23242,  21991,  20738,  19481,  18223,  16961,  15698,
    14432,  13164,  11895,  10624,  9352,   8078,   6804,   5528,   4252,   2975,   1697,   420};
constexpr int kBandShift = 16;

// Metres for each unit of latitude; the first with 16 bits of fraction.
constexpr int64_t kFixedLatitudeScale = 72858;
constexpr double kLatitudeScale = 1.11174;

constexpr uint32_t kScaledDistance = 0x80000000;
constexpr int kScaleShift = 10;

// The upper bits of the latitude pick the band: 60 degrees is 6,000,000 >> 16 = 91, which gives
// 56408. A pole falls into band 137, the last, and the min keeps what lies beyond it inside the
// table.
int64_t GetMetersPerDegree(int64_t latitude) {
    return kMetersPerDegree[std::min<size_t>(std::abs(latitude) >> kBandShift, std::size(kMetersPerDegree) - 1)];
}

// Limit makes the second value of a pair with different signs out of their difference.
template <class Limit>
void FoldPair(int32_t& a, int32_t& b, Limit limit) {
    // Zero counts as positive. With unlike signs the whole gap moves into b, which must happen
    // before a is cleared. The 64-bit difference can't overflow, and saturation covers the
    // magnitude of INT32_MIN.
    if ((a < 0) != (b < 0)) {
        b = z48Saturate<int32_t>(limit(std::abs(int64_t{a} - b)));
        a = 0;
    } else {
        a = z48Saturate<int32_t>(std::abs(int64_t{a}));
        b = z48Saturate<int32_t>(std::abs(int64_t{b}));
    }
}

uint64_t GetSquareMeters(TLdbPosition a, TLdbPosition b) {
    normalizeGeo(a, b);
    // Metres for each unit of longitude, with 16 bits of fraction. On the equator 111319 * 65536 /
    // 100000 = 72954, so 1000 units are 72954000 >> 16 = 1113 m.
    const int64_t fixedScale = (GetMetersPerDegree((int64_t{a.latitude} + b.latitude) / 2) << 16) / 100000;
    const int64_t x = z48Saturate<int32_t>(fixedScale * (int64_t{a.longitude} - b.longitude) >> 16);
    const int64_t y = z48Saturate<int32_t>(kFixedLatitudeScale * (int64_t{a.latitude} - b.latitude) >> 16);
    return static_cast<uint64_t>(x * x) + static_cast<uint64_t>(y * y);
}

}  // namespace

TLdbPosition TLdbPosition::FromDegrees(double latitude, double longitude) {
    return {z48Saturate<int32_t>(latitude * kUnitsPerDegree), z48Saturate<int32_t>(longitude * kUnitsPerDegree)};
}

void normalizeLat(int32_t& a, int32_t& b) {
    FoldPair(a, b, [](int64_t apart) { return std::min(apart, kQuarterTurn); });
}

void normalizeLong(int32_t& a, int32_t& b) {
    // 179 and -179 degrees are 35,800,000 apart, which becomes 36,000,000 - 35,800,000 = 200,000:
    // the 2 degrees across the 180th meridian.
    FoldPair(a, b, [](int64_t apart) { return apart < kHalfTurn ? apart : 2 * kHalfTurn - apart; });
}

void normalizeGeo(TLdbPosition& a, TLdbPosition& b) {
    normalizeLat(a.latitude, b.latitude);
    normalizeLong(a.longitude, b.longitude);
}

namespace Velmor {

uint32_t n32Getdistance2(TLdbPosition a, TLdbPosition b) {
    const uint64_t square = GetSquareMeters(a, b);
    if (square < kScaledDistance) return static_cast<uint32_t>(square);
    // All bits set would say that there is no distance.
    return kScaledDistance | static_cast<uint32_t>(std::min<uint64_t>(square >> 2 * kScaleShift, kScaledDistance - 2));
}

// For 100 km the square 10^10 is kept as 10^10 >> 20 = 9536 with the top bit set. Its root 97
// becomes 97 << 10 = 99328 m, so far distances come in steps of 1024 m.
uint32_t SquaredDistanceToMeters(uint32_t squaredDistance) {
    const uint32_t root = _usqrSimple16(squaredDistance & ~kScaledDistance);
    return squaredDistance & kScaledDistance ? root << kScaleShift : root;
}

int32_t n32Getdistance(TLdbPosition a, TLdbPosition b) {
    return z48Saturate<int32_t>(Wsqr(GetSquareMeters(a, b)));
}

int32_t EstimateDistance(double latitude1, double longitude1, double latitude2, double longitude2) {
    return n32Getdistance(TLdbPosition::FromDegrees(latitude1, longitude1),
                          TLdbPosition::FromDegrees(latitude2, longitude2));
}

uint32_t EstimateDistancePrecise(double latitude1, double longitude1, double latitude2, double longitude2) {
    constexpr double kRadiansPerDegree = 0.01745, kEarthKilometers = 6371;
    const auto haversine = [](double degrees) { return std::pow(std::sin(degrees * kRadiansPerDegree / 2), 2); };
    const double narrowing = std::cos(latitude1 * kRadiansPerDegree) * std::cos(latitude2 * kRadiansPerDegree);
    // Rounding could carry the sum past 1, and the root of 1 - a would then be NaN.
    const double a =
        std::clamp(haversine(latitude2 - latitude1) + narrowing * haversine(longitude2 - longitude1), 0.0, 1.0);
    return z48Saturate<uint32_t>(2 * std::atan2(std::sqrt(a), std::sqrt(1 - a)) * kEarthKilometers * 1000);
}

int32_t MeterToLatitude(uint32_t meters) {
    return z48Saturate<int32_t>(meters / kLatitudeScale);
}

int32_t MeterToLongitude(uint32_t meters, int32_t latitude) {
    // The last value of the table is 420, so the divisor isn't zero even at a pole. 1000 m are
    // about 898 units on the equator and 1772 at 60 degrees.
    return z48Saturate<int32_t>(meters /
                                (static_cast<double>(GetMetersPerDegree(latitude)) / TLdbPosition::kUnitsPerDegree));
}

uint32_t _usqrSimple16(uint32_t value) {
    uint32_t root = 0;
    for (uint32_t bit = 0x8000; bit != 0; bit >>= 1) {
        // Keeps each bit, from the highest down, with which the square still fits. The root stays
        // within 65535, whose square doesn't overflow 32 bits.
        if ((root | bit) * (root | bit) <= value) root |= bit;
    }
    return root;
}

uint32_t Wsqr(uint64_t value) {
    int halvings = 0;
    // A quarter of the value has half the root, which the shift at the end makes good: 10^10
    // becomes 2,500,000,000 in one step, with the root 50000 and the result 100000.
    for (; value > UINT32_MAX; value >>= 2) ++halvings;
    return _usqrSimple16(static_cast<uint32_t>(value)) << halvings;
}

}  // namespace Velmor
