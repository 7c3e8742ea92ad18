// A position of the API: degrees, north and east positive, and metres.
#pragma once

namespace z48Api {

class ICoordinates {
public:
    virtual ~ICoordinates() = default;
    virtual void Assign(const ICoordinates& other) = 0;
    virtual void Set(double latitude, double longitude, double altitude) = 0;
    // Within a millionth in each value; an invalid position equals none.
    virtual bool IsEqual(const ICoordinates& other) const = 0;

    virtual double GetLatitude() const = 0;
    virtual void SetLatitude(double latitude) = 0;
    virtual double GetLongitude() const = 0;
    virtual void SetLongitude(double longitude) = 0;
    virtual double GetAltitude() const = 0;
    virtual void SetAltitude(double altitude) = 0;

    virtual bool IsValid() const = 0;
    // Metres to the other position, and its direction in degrees clockwise from north.
    virtual double Distance(const ICoordinates& other) const = 0;
    virtual double Azimuth(const ICoordinates& other) const = 0;

    // Makes the position undefined.
    virtual void Reset() = 0;
};

}  // namespace z48Api
