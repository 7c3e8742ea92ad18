/*
 * Turns the location data of a fix into a position, compares positions, and adds up travel
 * statistics from one fix to the next. A position is filled either from another one through the
 * interface or from a location, and in both cases its satellite items are used again. The
 * statistics keep the time of the last fix and count the interval up to the new one. Satellites
 * and statistics also have a stream form, in which reading and writing must keep the same order of
 * fields.
 */
#include "Engine/ApiImpl/Values/PositionImpl.h"

#include <algorithm>

#include "Engine/ApiImpl/Values/AdvancedLocation.h"
#include "Platform/Core/Numbers.h"
#include "Platform/IO/StreamBase.h"

using namespace z48Api;
using Z48::TAdvancedLocation;

namespace z48ApiImpl {

namespace {

IPosition::EMethod ToMethod(TAdvancedLocation::EKind kind) {
    switch (kind) {
        case TAdvancedLocation::EKind::Satellite:
            return IPosition::EMethod::Satellite;
        case TAdvancedLocation::EKind::NetworkCell:
            return IPosition::EMethod::NetworkCell;
        case TAdvancedLocation::EKind::NetworkWifi:
            return IPosition::EMethod::NetworkWifi;
        case TAdvancedLocation::EKind::Emulator:
            return IPosition::EMethod::Emulator;
        default:
            return IPosition::EMethod::Unknown;
    }
}

bool IsSame(const ISatelliteInfo& a, const ISatelliteInfo& b) {
    return a.GetInUse() == b.GetInUse() && a.GetAzimuth() == b.GetAzimuth() && a.GetElevation() == b.GetElevation() &&
           a.GetSatelliteId() == b.GetSatelliteId() && a.GetSignalStrength() == b.GetSignalStrength();
}

bool IsSame(const IList<ISatelliteInfo>& a, const IList<ISatelliteInfo>& b) {
    if (a.GetCount() != b.GetCount()) return false;
    // Goes by place in the list, so the same satellites in another order count as different. The
    // equal counts checked above keep Get within range for both lists.
    for (int32_t i = 0; i < a.GetCount(); ++i) {
        if (!IsSame(*a.Get(i), *b.Get(i))) return false;
    }
    return true;
}

// The coordinates are compared only when both are valid; otherwise the accuracies alone decide.
bool IsSame(const IQualifiedCoordinates& a, const IQualifiedCoordinates& b) {
    const ICoordinates &place = a.GetCoordinates(), &other = b.GetCoordinates();
    return a.GetHorizontalAccuracy() == b.GetHorizontalAccuracy() &&
           a.GetVerticalAccuracy() == b.GetVerticalAccuracy() &&
           (!place.IsValid() || !other.IsValid() || place.IsEqual(other));
}

// The free text tells nothing of the place.
bool IsSame(const IAddressInfo& a, const IAddressInfo& b) {
    for (int32_t i = 0; i < IAddressInfo::FreeText; ++i) {
        if (a.GetField(i).CompareCaseInsensitive(b.GetField(i)) != 0) return false;
    }
    return true;
}

}  // namespace

// ---- Satellite

void CSatelliteInfoImpl::Assign(const ISatelliteInfo& other) {
    inUse = other.GetInUse();
    azimuth = other.GetAzimuth();
    elevation = other.GetElevation();
    signalStrength = other.GetSignalStrength();
    id = other.GetSatelliteId();
}

bool CSatelliteInfoImpl::ReadFromStream(z48PStream& stream) {
    uint8_t flag;
    if (!stream.Read(flag)) return false;
    inUse = flag != 0;
    return stream.Read(azimuth) && stream.Read(elevation) && stream.Read(signalStrength) && stream.Read(id);
}

bool CSatelliteInfoImpl::WriteToStream(z48PStream& stream) const {
    return stream.Write(uint8_t{inUse}) && stream.Write(azimuth) && stream.Write(elevation) &&
           stream.Write(signalStrength) && stream.Write(id);
}

// ---- Position

void CPositionImpl::Assign(const IPosition& other) {
    method = other.GetMethod();
    status = other.GetStatus();
    isValid = other.IsValid();
    hasCourse = other.HasCourse();
    course = other.GetCourse();
    hasSpeed = other.HasSpeed();
    speed = other.GetSpeed();
    coordinates.Assign(other.GetQualifiedCoordinates());
    fixTime.Assign(other.GetFixTime());
    satelliteTime.Assign(other.GetSatelliteTime());
    satellitesUsed = other.GetNumberOfSatellitesUsed();
    // The list reports lack of memory as a code, which has to become an exception because this
    // method returns nothing.
    ThrowIfOutOfMemory(satellites.Assign(other.GetSatellites()));
    if (const IAddressInfo* const place = other.GetAddressInfo()) {
        address.Assign(*place);
    } else {
        // The object may still hold the address of an earlier position.
        address.Clear();
    }
}

// Replaces everything but the address, which stays as it was.
void CPositionImpl::SetFromLocation(const TAdvancedLocation& location, int32_t newStatus) {
    method = ToMethod(location.kind);
    status = newStatus;
    isValid = location.isValid;
    hasCourse = location.hasCourse;
    course = location.course;
    hasSpeed = location.hasSpeed;
    speed = location.speed;
    coordinates.GetCoordinates().Set(location.latitude, location.longitude, location.altitude);
    coordinates.SetHorizontalAccuracy(location.horizontalAccuracy);
    coordinates.SetVerticalAccuracy(location.verticalAccuracy);
    fixTime.SetTime(location.fixTime);
    satelliteTime.SetTime(location.satelliteTime);
    satellitesUsed = location.satellitesUsed;
    SetSatellites(location);
}

void CPositionImpl::SetSatellites(const TAdvancedLocation& location) {
    // One byte holds strength and use: 37 is a satellite in use with strength 37, 137 one that is
    // seen but not used with the same strength, and from 200 on the channel is empty.
    constexpr uint8_t kFirstUnused = 100, kNone = 200;
    // Items of the last fix serve again, so that a fix takes no memory as a rule.
    int32_t count = 0;
    // When the fix used no satellites the loop doesn't run, and the list ends up empty.
    for (size_t i = 0; i < location.satellites.size() && location.satellitesUsed > 0; ++i) {
        const TAdvancedLocation::TSatellite& channel = location.satellites[i];
        if (channel.signal >= kNone) continue;
        CSatelliteInfoImpl satellite;
        // The id comes from the channel, not from the place in the list: with channel 1 empty,
        // channels 0 and 2 give the ids 1 and 3.
        satellite.id = static_cast<int32_t>(i) + 1;
        satellite.azimuth = channel.azimuth;
        satellite.elevation = channel.elevation;
        satellite.inUse = channel.signal < kFirstUnused;
        satellite.signalStrength = channel.signal % kFirstUnused;
        ISatelliteInfo* item = count < satellites.GetCount() ? satellites.Get(count) : satellites.AddNew();
        // AddNew gives null when memory runs out. The fix then keeps the satellites stored so far,
        // and nothing is thrown.
        if (!item) break;
        item->Assign(satellite);
        ++count;
    }
    while (satellites.GetCount() > count) satellites.Remove(count);
}

// Includes both times, so a later fix at the very same spot is not equal.
bool CPositionImpl::IsEqual(const CPositionImpl& other) const {
    return method == other.method && status == other.status && isValid == other.isValid &&
           hasCourse == other.hasCourse && course == other.course && hasSpeed == other.hasSpeed &&
           speed == other.speed && IsSame(coordinates, other.coordinates) &&
           fixTime.GetTime() == other.fixTime.GetTime() && satelliteTime.GetTime() == other.satelliteTime.GetTime() &&
           satellitesUsed == other.satellitesUsed && IsSame(satellites, other.satellites) &&
           IsSame(address, other.address);
}

// ---- Travel statistics

void CTravelStatisticsImpl::Update(const IPosition& position) {
    const z48PTime now = CTimeImpl(position.GetFixTime()).GetTime();
    const int64_t ms = (now.GetMicroseconds() - m_last.GetMicroseconds()) / z48PTime::kPerMillisecond;
    // Moves on before any of the returns below, so a clock that was set back becomes the new base:
    // fixes at 10 s, 4 s and 5 s add nothing for the second and 1 s for the third.
    m_last = now;
    // The first fix only gives a starting point; its speed doesn't count for the maximum either.
    if (!m_hasLast) {
        m_hasLast = true;
        return;
    }
    // Each frame brings the last fix again, and a clock that was set back takes nothing away.
    if (ms <= 0) return;
    const double speed = position.GetSpeed();
    m_maximumSpeed = std::max(m_maximumSpeed, speed);
    m_travelMs += ms;
    // The speed of the new fix stands for the whole interval: 20 m/s after 500 ms adds 10 m.
    m_distance += speed * static_cast<double>(ms) / 1000;
    // Weighted by time: 10 m/s for 1 s and then 20 m/s for 3 s make 70 m in 4 s, or 17.5 m/s, not
    // 15.
    m_averageSpeed = m_distance * 1000 / static_cast<double>(m_travelMs);
}

int32_t CTravelStatisticsImpl::GetTravelTime() const {
    return z48Saturate<int32_t>(m_travelMs / 1000);
}

// The time of the last fix isn't in the stream and stays untouched, so a fresh object takes its
// next fix as a starting point and adds to the totals read here.
bool CTravelStatisticsImpl::ReadFromStream(z48PStream& stream) {
    int32_t metres, ms;
    if (!stream.Read(m_averageSpeed) || !stream.Read(m_maximumSpeed) || !stream.Read(metres) || !stream.Read(ms)) {
        return false;
    }
    m_distance = metres;
    m_travelMs = ms;
    return true;
}

bool CTravelStatisticsImpl::WriteToStream(z48PStream& stream) const {
    // Distance and time shrink to 32 bits and stop at the largest value instead of wrapping, which
    // for the milliseconds comes after about 24.8 days.
    return stream.Write(m_averageSpeed) && stream.Write(m_maximumSpeed) &&
           stream.Write(z48Saturate<int32_t>(m_distance)) && stream.Write(z48Saturate<int32_t>(m_travelMs));
}

}  // namespace z48ApiImpl
