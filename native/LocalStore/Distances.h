// Distances between the places of the local store. The quick ones take the earth as flat between the two places.
#pragma once

#include <cstdint>

// In 1e-5 degree
struct TLdbPosition {
    static constexpr double kUnitsPerDegree = 100000;

    int32_t latitude = 0;
    int32_t longitude = 0;

    // Cut toward zero.
    static TLdbPosition FromDegrees(double latitude, double longitude);
    bool operator==(const TLdbPosition&) const = default;
};

// These fold a pair to values that are not negative and as far apart, the short way round.
void normalizeLat(int32_t& a, int32_t& b);
void normalizeLong(int32_t& a, int32_t& b);
void normalizeGeo(TLdbPosition& a, TLdbPosition& b);

namespace Velmor {

// Square metres or, from 46 km on, units of 1024 m squared with the top bit set. Both forms sort as one.
uint32_t n32Getdistance2(TLdbPosition a, TLdbPosition b);
uint32_t SquaredDistanceToMeters(uint32_t squaredDistance);

// Metres
int32_t n32Getdistance(TLdbPosition a, TLdbPosition b);
int32_t EstimateDistance(double latitude1, double longitude1, double latitude2, double longitude2);
// Along the great circle.
uint32_t EstimateDistancePrecise(double latitude1, double longitude1, double latitude2, double longitude2);

// In 1e-5 degree
int32_t MeterToLatitude(uint32_t meters);
int32_t MeterToLongitude(uint32_t meters, int32_t latitude);

// Square roots, rounded down. The second is exact in its first 16 bits.
uint32_t _usqrSimple16(uint32_t value);
uint32_t Wsqr(uint64_t value);

}  // namespace Velmor
