// Positions as the API hands them out and as many objects of the engine hold them.
#pragma once

#include "Engine/Api/QualifiedCoordinates.h"
#include "Engine/Api/Serializable.h"
#include "Platform/Api/Coordinates.h"
#include "Platform/Core/Z48MemMgr.h"
#include "Platform/Geometry/Vector2.h"

namespace z48ApiImpl {

// Undefined when new. An undefined position is not valid, also after it has been written and read.
class CCoordinatesImpl final : public z48Api::ICoordinates, public z48Api::ISerializable, public z48PHeapObject {
public:
    CCoordinatesImpl() = default;
    CCoordinatesImpl(double latitude, double longitude, double altitude = 0)
        : m_latitude(latitude), m_longitude(longitude), m_altitude(altitude) {}
    // Not explicit, so another implementation of the interface can be passed where this class is
    // expected.
    CCoordinatesImpl(const z48Api::ICoordinates& other)
        : CCoordinatesImpl(other.GetLatitude(), other.GetLongitude(), other.GetAltitude()) {}

    // The temporary has read all three values before anything here changes, so assigning a
    // position to itself does no harm.
    void Assign(const z48Api::ICoordinates& other) override { *this = CCoordinatesImpl(other); }
    void Set(double latitude, double longitude, double altitude) override { *this = {latitude, longitude, altitude}; }
    bool IsEqual(const z48Api::ICoordinates& other) const override;

    double GetLatitude() const override { return m_latitude; }
    // On a new position this alone does not make it valid: the longitude is still undefined.
    // SetLongitude likewise needs a latitude.
    void SetLatitude(double latitude) override { m_latitude = latitude; }
    double GetLongitude() const override { return m_longitude; }
    void SetLongitude(double longitude) override { m_longitude = longitude; }
    double GetAltitude() const override { return m_altitude; }
    void SetAltitude(double altitude) override { m_altitude = altitude; }

    bool IsValid() const override;
    double Distance(const z48Api::ICoordinates& other) const override;
    double Azimuth(const z48Api::ICoordinates& other) const override;

    // Back to undefined, with altitude 0.
    void Reset() override { *this = {}; }

    // Exactly, unlike IsEqual.
    friend bool operator==(const CCoordinatesImpl& a, const CCoordinatesImpl& b) {
        // Two undefined positions with the same altitude are equal here, while IsEqual says no.
        // Positions that differ only by rounding, such as one that went through a stream, may be
        // unequal here and equal there.
        return a.m_latitude == b.m_latitude && a.m_longitude == b.m_longitude && a.m_altitude == b.m_altitude;
    }

    // Three 32-bit integers of ten-millionths: of a degree, and of a metre. Heights end at 214.7 m there.
    bool ReadFromStream(z48PStream& stream) override;
    bool WriteToStream(z48PStream& stream) const override;

private:
    // Far beyond 90 and 180, so IsValid needs no separate test for it.
    static constexpr double kUndefined = 2147483647.0;

    double m_latitude = kUndefined;
    double m_longitude = kUndefined;
    // Stays 0 where no height is given, so an unknown height cannot be told from sea level.
    double m_altitude = 0;
};

// The nearest map point, and where a map point lies.
vec2i GeoCoordinatesToVec2i(const z48Api::ICoordinates& position);
CCoordinatesImpl Vec2iToGeoCoordinates(const vec2i& point);

// A position together with how exact it is. A negative accuracy means that none is known, and the
// position and the two accuracies can be set independently of each other.
class CQualifiedCoordinatesImpl final : public z48Api::IQualifiedCoordinates,
                                        public z48Api::ISerializable,
                                        public z48PHeapObject {
public:
    CQualifiedCoordinatesImpl() = default;
    // Both accuracies stay unknown.
    CQualifiedCoordinatesImpl(const z48Api::ICoordinates& coordinates) : m_coordinates(coordinates) {}
    // Reads through the interface, so any implementation can be copied. Unknown accuracies are
    // taken over as the negative numbers that they are.
    CQualifiedCoordinatesImpl(const z48Api::IQualifiedCoordinates& other)
        : m_coordinates(other.GetCoordinates()),
          m_verticalAccuracy(other.GetVerticalAccuracy()),
          m_horizontalAccuracy(other.GetHorizontalAccuracy()) {}

    void Assign(const z48Api::IQualifiedCoordinates& other) override { *this = CQualifiedCoordinatesImpl(other); }

    const CCoordinatesImpl& GetCoordinates() const override { return m_coordinates; }
    // Changes through this reference go straight into the position and leave the accuracies as
    // they were, so a caller who moves it must set or reset them too.
    CCoordinatesImpl& GetCoordinates() override { return m_coordinates; }

    // 0 counts as known, and so does any positive number; -1 and NaN do not.
    bool HasHorizontalAccuracy() const override { return m_horizontalAccuracy >= 0; }
    double GetHorizontalAccuracy() const override { return m_horizontalAccuracy; }
    void SetHorizontalAccuracy(double accuracy) override { m_horizontalAccuracy = accuracy; }
    bool HasVerticalAccuracy() const override { return m_verticalAccuracy >= 0; }
    double GetVerticalAccuracy() const override { return m_verticalAccuracy; }
    void SetVerticalAccuracy(double accuracy) override { m_verticalAccuracy = accuracy; }

    // Position undefined and both accuracies -1 again.
    void Reset() override { *this = {}; }

    // The coordinates, then the horizontal and the vertical accuracy as doubles.
    bool ReadFromStream(z48PStream& stream) override;
    // Unknown accuracies are written as well, so the length is always the same.
    bool WriteToStream(z48PStream& stream) const override;

private:
    CCoordinatesImpl m_coordinates;
    double m_verticalAccuracy = -1;
    double m_horizontalAccuracy = -1;
};

}  // namespace z48ApiImpl
