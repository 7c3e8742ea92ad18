/*
 * Builds the location of a frame in m_location and passes it to guidance. ProcessFix prefers a
 * simulated fix; otherwise TakeFix asks the position source and ReadAcceleration adds the sensor's
 * sample, before the track log is written and the shift to the China grid applied. Compass data
 * arrives separately through the listener and is copied in by TakeFix. The queries at the end ask
 * the source directly and leave m_location alone.
 */
#include "Engine/Gps/GpsSys.h"

#include <utility>

#include "Engine/ApiImpl/Values/CoordinatesImpl.h"
#include "Engine/ApiImpl/Values/TimeImpl.h"
#include "Engine/Gps/PositionReading.h"
#include "Engine/Gps/TrackLog.h"

using namespace z48Api;
using Z48::TAdvancedLocation;
using TStatus = IPositionSource::TStatus;

// Constructor and destructor are defined here because the unique_ptr needs the complete CTrackLog.
CGpsSys::CGpsSys() = default;

CGpsSys::~CGpsSys() {
    if (m_compassService) m_compassService->RemoveListener(this);
}

void CGpsSys::Create(ICompassService* compass) {
    m_compassService = compass;
    if (compass) compass->AddListener(this);
}

void CGpsSys::StartTrackLog() {
    m_trackLog = CTrackLog::CreateIfWanted();
}

void CGpsSys::ProcessFix(bool isViewUpToDate, bool isOnChinaGrid) {
    if (!m_guidance) return;
    if (const TAdvancedLocation* simulated = m_guidance->GetSimulatedLocation()) {
        TakeSimulatedFix(*simulated);
        // An invalid simulated fix doesn't reach guidance, whereas an invalid one from the source
        // does.
        if (!m_location.isValid) return;
        if (m_trackLog) m_trackLog->WriteGPSPosToFile(m_location);
    } else {
        if (!m_positionSource) {
            m_guidance->ClearVehiclePosition();
            return;
        }
        const bool hasFix = TakeFix();
        // Comes after TakeFix, which may empty m_location and would take the sample with it.
        const bool hasAcceleration = ReadAcceleration();
        // The log gets the fix as the source gave it, so it is written before the shift.
        if (m_trackLog && hasFix) m_trackLog->WriteGPSPosToFile(m_location);
        if (m_trackLog && hasAcceleration) m_trackLog->WriteAccToFile(m_location);
        if (isOnChinaGrid) ApplyChinaOffset(m_location);
    }
    m_guidance->GpsDataUpdated(m_location, isViewUpToDate);
}

void CGpsSys::SaveExtrapolatedFix(const TAdvancedLocation& location) {
    if (m_trackLog) m_trackLog->WriteDrawingMark(location, true);
}

void CGpsSys::SaveNewFixDrawTime() {
    if (m_trackLog) m_trackLog->WriteDrawingMark(m_location, false);
}

// Compass, acceleration and accuracy stay those of the phone.
void CGpsSys::TakeSimulatedFix(const TAdvancedLocation& simulated) {
    const TAdvancedLocation last = std::exchange(m_location, simulated);
    m_location.compass = last.compass;
    m_location.acceleration = last.acceleration;
    m_location.accelerationTime = last.accelerationTime;
    m_location.horizontalAccuracy = last.horizontalAccuracy;
    m_location.verticalAccuracy = last.verticalAccuracy;
}

// False when the source has none. It may be detached from inside any call to it.
bool CGpsSys::TakeFix() {
    // The pointer is tested after GetStatus because that call may have cleared it.
    if (m_positionSource->GetStatus() != TStatus::OutOfService && m_positionSource) {
        SetFromPosition(m_location, m_positionSource->GetPosition());
        // If GetPosition has detached the source, the position just read still counts.
        if (m_positionSource) m_guidance->SetGpsSourceKind(m_positionSource->GetLookAheadTime());
        // Emptied first, so that an inactive compass leaves no old heading.
        m_location.compass = TAdvancedLocation().compass;
        if (m_compassState == TCompassState::Active) {
            m_location.compass[0] = m_compass.heading;
            m_location.compass[1] = m_compass.accuracy;
        }
        return true;
    }
    // Nothing of the last fix survives. ProcessFix still hands this one, stamped with the current
    // time, to guidance.
    m_location = {};
    m_location.fixTime = z48PTime::GetCurrentTime();
    m_guidance->ResetFromGps();
    return false;
}

// False unless there is a new sample.
bool CGpsSys::ReadAcceleration() {
    if (!m_accelerationSource) return false;
    double x = 0, y = 0, z = 0;
    z48ApiImpl::CTimeImpl time;
    const bool hasSample = m_accelerationSource->GetAcceleration(x, y, z, time) != KNotFound;
    if (!hasSample) {
        x = y = z = 0;
        time.Reset();
    }
    m_location.acceleration = {x, y, z};
    // The exchange stands before hasSample so that the time is stored without a sample too. A
    // source that repeats its last sample brings the same time, which gives false.
    return std::exchange(m_location.accelerationTime, time.GetTime()) != time.GetTime() && hasSample;
}

// --- What the source remembers

TStatus CGpsSys::GetSourceStatus() const {
    return m_positionSource ? m_positionSource->GetStatus() : TStatus::OutOfService;
}

std::optional<vec2i> CGpsSys::GetLastKnownPosition() const {
    const IPosition* position = m_positionSource ? m_positionSource->GetLastKnownPosition() : nullptr;
    if (!position || !position->IsValid()) return std::nullopt;
    const ICoordinates& place = position->GetQualifiedCoordinates().GetCoordinates();
    return place.IsValid() ? std::optional(z48ApiImpl::GeoCoordinatesToVec2i(place)) : std::nullopt;
}

std::optional<double> CGpsSys::GetCurrentCourse() const {
    if (!m_positionSource) return std::nullopt;
    const IPosition* position = m_positionSource->GetCoursePosition();
    // Only where there is no course position at all. One that is invalid or lacks a course yields
    // nothing, without another try.
    if (!position) position = m_positionSource->GetLastKnownPosition();
    return position && position->IsValid() && position->HasCourse() ? std::optional(position->GetCourse())
                                                                    : std::nullopt;
}

std::optional<TAdvancedLocation::EKind> CGpsSys::GetLastKnownPositionKind() const {
    const IPosition* position = m_positionSource ? m_positionSource->GetLastKnownPosition() : nullptr;
    if (!position) return std::nullopt;
    // Any method but NetworkWifi counts as satellite.
    return position->GetMethod() == IPosition::EMethod::NetworkWifi ? TAdvancedLocation::EKind::NetworkWifi
                                                                    : TAdvancedLocation::EKind::Satellite;
}
