// Where positions enter the engine: in every frame it asks the host's source for a fix, adds what compass and
// acceleration sensor say, writes the track log if there is one, and hands the fix to guidance.
//
// A source may be detached at any time, also from inside a call to it. Engine thread only.
#pragma once

#include <memory>
#include <optional>

#include "Engine/Api/Compass.h"
#include "Engine/Api/Position.h"
#include "Engine/ApiImpl/Values/AdvancedLocation.h"
#include "Engine/Gps/ChinaOffset.h"
#include "Platform/Core/Z48MemMgr.h"
#include "Platform/Geometry/Vector2.h"

class CTrackLog;

// What guidance does with positions.
class IGpsGuidance {
public:
    // Null unless a drive is simulated, also while it is paused: then the phone's own position doesn't count.
    virtual const Z48::TAdvancedLocation* GetSimulatedLocation() const = 0;
    // In every frame, whether the fix is valid or not. The flag is set when the frame has brought the view up to date
    // for another reason than a new position.
    virtual void GpsDataUpdated(const Z48::TAdvancedLocation& fix, bool isViewUpToDate) = 0;
    // The source is out of service: a fix after this has nothing to do with the last one.
    virtual void ResetFromGps() = 0;
    // There is no source, so there is no vehicle on the map.
    virtual void ClearVehiclePosition() = 0;
    // By how many milliseconds it is to be ahead of the fixes, as the source tells it before each.
    virtual void SetGpsSourceKind(int32_t lookAheadTime) = 0;

protected:
    ~IGpsGuidance() = default;
};

class CGpsSys final : public z48PHeapObject, private z48Api::ICompassListener {
public:
    CGpsSys();
    ~CGpsSys() override;
    CGpsSys(const CGpsSys&) = delete;
    CGpsSys& operator=(const CGpsSys&) = delete;

    // The compass service outlives this, or is null.
    void Create(z48Api::ICompassService* compass);
    // See CTrackLog.
    void StartTrackLog();
    void SetGuidance(IGpsGuidance* guidance) { m_guidance = guidance; }

    // The fix of a frame. Maps of China may have a grid of their own, onto which it is shifted.
    void ProcessFix(bool isViewUpToDate, bool isOnChinaGrid);

    // Null for none.
    void SetPositionSource(z48Api::IPositionSource* source) { m_positionSource = source; }
    void SetAccelerationSource(z48Api::IAccelerationSource* source) { m_accelerationSource = source; }

    const Z48::TAdvancedLocation& GetLastLocation() const { return m_location; }
    z48Api::IPositionSource::TStatus GetSourceStatus() const;

    // What the source remembers. Nothing without a valid position.
    std::optional<vec2i> GetLastKnownPosition() const;  // in map units
    std::optional<double> GetCurrentCourse() const;     // degrees
    std::optional<Z48::TAdvancedLocation::EKind> GetLastKnownPositionKind() const;

    // For the track log, from whoever estimates and draws the vehicle's place.
    void SaveExtrapolatedFix(const Z48::TAdvancedLocation& location);
    void SaveNewFixDrawTime();

    // From WGS 84 to the grid of maps of China. Places elsewhere stay as they are.
    void ApplyChinaOffset(Z48::TAdvancedLocation& location) { m_chinaOffset.Apply(location); }

private:
    void TakeSimulatedFix(const Z48::TAdvancedLocation& simulated);
    bool TakeFix();
    bool ReadAcceleration();

    void OnData(const z48Api::TCompassData& data) override { m_compass = data; }
    void OnState(z48Api::TCompassState state) override { m_compassState = state; }

    z48Api::ICompassService* m_compassService = nullptr;
    z48Api::TCompassData m_compass;
    z48Api::TCompassState m_compassState = z48Api::TCompassState::Inactive;
    z48Api::IPositionSource* m_positionSource = nullptr;
    z48Api::IAccelerationSource* m_accelerationSource = nullptr;
    IGpsGuidance* m_guidance = nullptr;

    Z48::TAdvancedLocation m_location;
    CChinaOffset m_chinaOffset;
    std::unique_ptr<CTrackLog> m_trackLog;  // null when there is none
};
