// Fixes of the vehicle's position, their satellites, and what they add up to.
#pragma once

#include "Engine/Api/Position.h"
#include "Engine/ApiImpl/Values/AddressInfoImpl.h"
#include "Engine/ApiImpl/Values/CoordinatesImpl.h"
#include "Engine/ApiImpl/Values/ListImpl.h"
#include "Engine/ApiImpl/Values/TimeImpl.h"

namespace Z48 {
struct TAdvancedLocation;
}

namespace z48ApiImpl {

// The engine fills the members, the host reads them through the interface.
class CSatelliteInfoImpl final : public z48Api::ISatelliteInfo, public z48Api::ISerializable, public z48PHeapObject {
public:
    bool inUse = false;
    int32_t azimuth = 0;
    int32_t elevation = 0;
    int32_t signalStrength = 0;
    int32_t id = 0;

    void Assign(const z48Api::ISatelliteInfo& other) override;
    bool GetInUse() const override { return inUse; }
    int32_t GetAzimuth() const override { return azimuth; }
    int32_t GetElevation() const override { return elevation; }
    int32_t GetSatelliteId() const override { return id; }
    int32_t GetSignalStrength() const override { return signalStrength; }

    // A byte for the use, then the numbers in the order of the members.
    bool ReadFromStream(z48PStream& stream) override;
    bool WriteToStream(z48PStream& stream) const override;
};

class CPositionImpl final : public z48Api::IPosition, public z48PHeapObject {
public:
    EMethod method = EMethod::Emulator;
    int32_t status = 0;
    bool isValid = false;
    bool hasCourse = false;
    double course = 0;
    bool hasSpeed = false;
    double speed = 0;
    CQualifiedCoordinatesImpl coordinates;
    CTimeImpl fixTime;
    CTimeImpl satelliteTime;
    int32_t satellitesUsed = 0;
    CListImpl<z48Api::ISatelliteInfo, CSatelliteInfoImpl> satellites;
    CAddressInfoImpl address;

    void Assign(const z48Api::IPosition& other);
    // All but the address. The satellites are those that the fix has used or seen.
    void SetFromLocation(const Z48::TAdvancedLocation& location, int32_t newStatus);
    // Whether the host would see the same. Positions that are not valid may differ.
    bool IsEqual(const CPositionImpl& other) const;

    EMethod GetMethod() const override { return method; }
    int32_t GetStatus() const override { return status; }
    bool IsValid() const override { return isValid; }
    const CQualifiedCoordinatesImpl& GetQualifiedCoordinates() const override { return coordinates; }
    bool HasCourse() const override { return hasCourse; }
    double GetCourse() const override { return course; }
    bool HasSpeed() const override { return hasSpeed; }
    double GetSpeed() const override { return speed; }
    const CTimeImpl& GetFixTime() const override { return fixTime; }
    const CTimeImpl& GetSatelliteTime() const override { return satelliteTime; }
    int32_t GetNumberOfSatellitesUsed() const override { return satellitesUsed; }
    const z48Api::IList<z48Api::ISatelliteInfo>& GetSatellites() const override { return satellites; }
    const CAddressInfoImpl* GetAddressInfo() const override { return &address; }

private:
    void SetSatellites(const Z48::TAdvancedLocation& location);
};

class CTravelStatisticsImpl final : public z48Api::ITravelStatistics,
                                    public z48Api::ISerializable,
                                    public z48PHeapObject {
public:
    // The way since the last position counts with the speed of this one.
    void Update(const z48Api::IPosition& position);

    void Reset() override { *this = {}; }
    double GetAverageSpeed() const override { return m_averageSpeed; }
    double GetMaximumSpeed() const override { return m_maximumSpeed; }
    double GetDistance() const override { return m_distance; }
    int32_t GetTravelTime() const override;

    // Average and maximum speed as doubles, the distance in whole metres, the time in milliseconds.
    bool ReadFromStream(z48PStream& stream) override;
    bool WriteToStream(z48PStream& stream) const override;

private:
    double m_averageSpeed = 0;
    double m_maximumSpeed = 0;
    double m_distance = 0;
    int64_t m_travelMs = 0;
    z48PTime m_last;
    bool m_hasLast = false;
};

}  // namespace z48ApiImpl
