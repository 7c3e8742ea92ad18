// The phone's positions as the engine asks for them: one position, which each fix of Java overwrites, and its source.
#pragma once

#include "Engine/Api/Position.h"
#include "Engine/Api/TypeImplementation.h"
#include "Platform/Api/Time.h"

// A fix as Java hands it over.
struct TGpsFix {
    int64_t satelliteTime = 0;  // milliseconds since 1970, as the next one
    int64_t fixTime = 0;
    double latitude = 0;
    double longitude = 0;
    double altitude = 0;
    double accuracy = 0;  // metres
    bool hasBearing = false;
    double bearing = 0;  // degrees
    bool hasSpeed = false;
    double speed = 0;  // metres per second
};

struct ExternalSatelliteInfo final : z48Api::ISatelliteInfo {
    bool inUse = false;
    int32_t azimuth = 0;
    int32_t elevation = 0;
    int32_t id = 0;
    int32_t signalStrength = 0;

    void Assign(const z48Api::ISatelliteInfo& other) override;
    bool GetInUse() const override { return inUse; }
    int32_t GetAzimuth() const override { return azimuth; }
    int32_t GetElevation() const override { return elevation; }
    int32_t GetSatelliteId() const override { return id; }
    int32_t GetSignalStrength() const override { return signalStrength; }
};

class ExternalPosition final : public z48Api::IPosition {
public:
    static constexpr int32_t kSatellites = 32;

    ExternalPosition();

    void SetFix(const TGpsFix& fix);
    // Until the next fix.
    void SetInvalid() { m_isValid = false; }
    int64_t GetFixCount() const { return m_fixCount; }
    // The index is that of one of the 32.
    void SetSatellite(int32_t index, const ExternalSatelliteInfo& satellite);
    void SetSatelliteCount(int32_t used) { m_satellitesUsed = used; }
    // Its time is always the present one then, so that the engine takes it for a new fix.
    void SetForceRepeatLastPosition(bool repeats) { m_repeats = repeats; }

    EMethod GetMethod() const override { return EMethod::Satellite; }
    int32_t GetStatus() const override { return 4; }
    bool IsValid() const override { return m_isValid; }
    const z48Api::IQualifiedCoordinates& GetQualifiedCoordinates() const override { return *m_coordinates; }
    bool HasCourse() const override { return m_fix.hasBearing; }
    double GetCourse() const override { return m_fix.bearing; }
    bool HasSpeed() const override { return m_fix.hasSpeed; }
    double GetSpeed() const override { return m_fix.speed; }
    const z48Api::ITime& GetFixTime() const override { return GetTime(*m_fixTime); }
    const z48Api::ITime& GetSatelliteTime() const override { return GetTime(*m_satelliteTime); }
    int32_t GetNumberOfSatellitesUsed() const override { return m_satellitesUsed; }
    const z48Api::IList<z48Api::ISatelliteInfo>& GetSatellites() const override { return *m_satellites; }

private:
    const z48Api::ITime& GetTime(z48Api::ITime& time) const;

    TGpsFix m_fix;
    int64_t m_fixCount = 0;
    bool m_isValid = false;
    int32_t m_satellitesUsed = 0;
    bool m_repeats = false;
    z48Api::CApiPtr<z48Api::ITime> m_fixTime;
    z48Api::CApiPtr<z48Api::ITime> m_satelliteTime;
    z48Api::CApiPtr<z48Api::IQualifiedCoordinates> m_coordinates;
    z48Api::CApiPtr<z48Api::IList<z48Api::ISatelliteInfo>> m_satellites;
};

class ExternalPositionSource final : public z48Api::IPositionSource {
public:
    ExternalPosition& GetExternalPosition() { return m_position; }
    // False in a tunnel, where no fix counts.
    bool SetGpsPosition(const TGpsFix& fix);
    // Available comes with each fix. Any other makes the last one invalid.
    void SetStatus(TStatus status);
    // Whoever says true has to say when the tunnel ends.
    void SetIntunnel(bool isInTunnel);

    TStatus GetStatus() const override { return m_status; }
    int32_t GetUpdateIntervalMs() const override { return 500; }
    const z48Api::IPosition& GetPosition() override { return m_position; }
    const z48Api::IPosition* GetLastKnownPosition() override { return &m_position; }

private:
    ExternalPosition m_position;
    TStatus m_status = TStatus::NoFix;
    bool m_isInTunnel = false;
};
