/*
 * Keeps a single position that each accepted fix overwrites, and the source that decides whether a
 * fix counts. The value objects are made once in the constructor and only rewritten later, so the
 * engine sees new values through references it already holds. A fix makes the position valid, and
 * any status but Available makes it invalid again.
 */
#include "native/Positions/ExternalPosition.h"

#include <algorithm>

#include "Engine/Api/List.h"
#include "Engine/Api/QualifiedCoordinates.h"
#include "native/ApiValues.h"

using namespace z48Api;

void ExternalSatelliteInfo::Assign(const ISatelliteInfo& other) {
    inUse = other.GetInUse();
    azimuth = other.GetAzimuth();
    elevation = other.GetElevation();
    id = other.GetSatelliteId();
    signalStrength = other.GetSignalStrength();
}

ExternalPosition::ExternalPosition()
    : m_fixTime(ProduceValue<ITime>()),
      m_satelliteTime(ProduceValue<ITime>()),
      m_coordinates(ProduceValue<IQualifiedCoordinates>()),
      m_satellites(ProduceValue<IList<ISatelliteInfo>>()) {
    ExternalSatelliteInfo satellite;
    // Fills the list with the ids 1 to 32, so that the entry at index 0 has id 1 and the one at 31
    // has id 32.
    while (satellite.id < kSatellites) {
        ++satellite.id;
        if (m_satellites->Add(satellite) != KNoError) throw std::bad_alloc();
    }
}

void ExternalPosition::SetFix(const TGpsFix& fix) {
    constexpr int64_t kLatest = 253402300799999;  // the end of the year 9999
    m_fix = fix;
    ++m_fixCount;
    m_isValid = true;
    m_fixTime->SetTimeMs(std::clamp<int64_t>(fix.fixTime, 0, kLatest));
    m_satelliteTime->SetTimeMs(std::clamp<int64_t>(fix.satelliteTime, 0, kLatest));
    m_coordinates->GetCoordinates().Set(fix.latitude, fix.longitude, fix.altitude);
    m_coordinates->SetHorizontalAccuracy(fix.accuracy);
    m_coordinates->SetVerticalAccuracy(fix.accuracy);
}

void ExternalPosition::SetSatellite(int32_t index, const ExternalSatelliteInfo& satellite) {
    if (ISatelliteInfo* entry = m_satellites->Get(index)) entry->Assign(satellite);
}

const ITime& ExternalPosition::GetTime(ITime& time) const {
    // Overwrites the stored time itself, so the fix's own time is gone until the next fix sets it.
    if (m_repeats) time.SetCurrentTime();
    return time;
}

bool ExternalPositionSource::SetGpsPosition(const TGpsFix& fix) {
    if (m_isInTunnel) return false;
    m_position.SetFix(fix);
    m_status = TStatus::Available;
    return true;
}

void ExternalPositionSource::SetStatus(TStatus status) {
    m_status = status;
    if (status != TStatus::Available) m_position.SetInvalid();
}

void ExternalPositionSource::SetIntunnel(bool isInTunnel) {
    m_isInTunnel = isInTunnel;
    // Leaving the tunnel restores nothing; the next fix brings Available back.
    if (isInTunnel) SetStatus(TStatus::NoFix);
}
