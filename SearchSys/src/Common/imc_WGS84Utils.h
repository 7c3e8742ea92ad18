// Distances and directions on one map, quick enough for route calculation and positioning.
//
// Places are map units (1e-5 degree), either absolute or map-relative: counted from the map's north-west corner, x
// eastward and y southward. The object knows its map's corner and takes places as the readers of that map give them;
// without a map they are absolute ones. Nothing that is passed in is changed, and where a way is meant, the place where
// it begins comes first.
#pragma once

#include <atomic>
#include <cstdint>
#include <span>

#include "Platform/Geometry/Vector2.h"

class CMapBaseValues;

class CWGS84Utils {
public:
    // Without a map the places are absolute ones. False when the map's scale cannot be right.
    bool Init(const CMapBaseValues* map);

    const vec2d& GetOrigin() const { return m_origin; }
    double GetDistanceFactor() const { return m_distanceFactor; }
    // The cosine of the latitude whose scale the plane of metres has. It may be set while other threads measure.
    double GetLatitudeFactor() const { return m_latitudeFactor; }
    void SetLatitudeFactor(double factor);
    // Between map-relative and absolute places.
    vec2i Flip(const vec2i& place) const;

    // Into a plane of metres and back, with the scale of the map's middle latitude.
    vec2i ConvertMapToMeters(const vec2i& place) const;
    vec2d ConvertMapToMeters(const vec2d& place) const;
    vec2i ConvertMetersToMap(const vec2i& place) const;
    vec2d ConvertMetersToMap(const vec2d& place) const;

    // Distances in metres.

    // On a plane with the scale of the latitude between the places: within one percent up to 100 km. For inner loops.
    int32_t GetApproxDistM(const vec2i& a, const vec2i& b) const;
    int32_t GetApproxPathLengthM(std::span<const vec2i> points) const;
    // On the ellipsoid: within two metres for each 100 km.
    double GetApproxDistMFromWGS84D(const vec2d& a, const vec2d& b) const;
    // The geodesic one, between absolute places.
    static int32_t GetExactDistM(const vec2i& a, const vec2i& b);

    // Directions in degrees.

    // The compass heading of a way between map-relative places: 0 for north, 90 for east, always below 360.
    double GetHeading(const vec2i& from, const vec2i& to) const;
    // Minus the compass bearing, -180 to 180: all that tells left from right by it relies on that sign. The precise one
    // is that on the ellipsoid.
    double GetNegatedAzimuth(const vec2i& from, const vec2i& to, bool precise) const;

private:
    template <class T>
    struct TShared : std::atomic<T> {
        TShared(T value) : std::atomic<T>(value) {}
        TShared(const TShared& other) : std::atomic<T>(other.load()) {}
        TShared& operator=(const TShared& other) {
            this->store(other.load());
            return *this;
        }
    };

    static constexpr double kFixedOne = 1 << 28;

    static int32_t Scale(int32_t value, int32_t factor);
    bool HasOrigin() const { return m_origin.x != 0 && m_origin.y != 0; }
    vec2d ToDegrees(const vec2d& place) const;
    struct TPair {
        vec2i a, b;
    };
    TPair ToLocalMeters(const vec2i& a, const vec2i& b) const;

    vec2d m_origin;
    double m_scale = 222516;  // metres of a degree along a meridian
    double m_distanceFactor = 1;
    double m_yFactor = 222516 / 100000.0 * kFixedOne;
    TShared<double> m_latitudeFactor = 1;
    TShared<int32_t> m_xFactor = 597311839;
};

// The compass bearing of the way between two points of a plane in which y grows northward: 0 for north, 90 for east,
// -90 for west. 0 when there is no way.
double z48ComputeBearing(const vec2i& from, const vec2i& to);
