/*
 * Turns a position into a record of fixed-point numbers and back. Write and Read go through the
 * fields in the same order with no marks between them, so a change to one needs the same change in
 * the other, and in ReadPlace if it touches the first fields. Both take the version of the track,
 * which decides the unit of the time. ReadPlace fetches the place alone, without decoding the
 * rest.
 */
#include "Engine/ApiImpl/Position/PositionRecord.h"

#include <algorithm>

#include "Platform/Core/Numbers.h"
#include "Platform/IO/ByteCursor.h"
#include "Platform/IO/MemStream.h"

using namespace z48Api;

namespace {

constexpr double kPartsOfDegree = 1e7;
constexpr double kThousandths = 1000;
constexpr int32_t kUnknown = INT32_MAX;
// With 12 satellites a record takes 41 + 12 * 4 = 89 bytes, which is kUsual.
constexpr int32_t kMostSatellites = 12;
constexpr int64_t kLatestTime = INT64_MAX / 4;  // leaves room for sums

bool WriteThousandths(z48PStream& to, double value, bool isKnown = true) {
    return to.Write(isKnown ? z48Saturate<int32_t>(value * kThousandths) : kUnknown);
}

// Values are cut to their low bits, not clamped: an azimuth of -1 is stored as 511. A used
// satellite at azimuth 90 has 1 + 90 * 2 = 181 in its lowest ten bits.
uint32_t PackSatellite(const ISatelliteInfo& satellite) {
    const auto part = [](int32_t value, uint32_t mask, int shift) {
        return (static_cast<uint32_t>(value) & mask) << shift;
    };
    return part(satellite.GetInUse(), 1, 0) | part(satellite.GetAzimuth(), 0x1FF, 1) |
           part(satellite.GetElevation(), 0x7F, 10) | part(satellite.GetSignalStrength(), 0x7F, 17) |
           part(satellite.GetSatelliteId(), 0xFF, 24);
}

// Of the satellites' time.
int64_t GetTimeUnit(uint32_t version) {
    return version < PositionRecord::kVersion ? 1 : z48PTime::kPerMillisecond;
}

z48ApiImpl::CSatelliteInfoImpl UnpackSatellite(uint32_t packed) {
    z48ApiImpl::CSatelliteInfoImpl satellite;
    const auto part = [&](int shift, uint32_t mask) { return static_cast<int32_t>(packed >> shift & mask); };
    satellite.inUse = part(0, 1);
    satellite.azimuth = part(1, 0x1FF);
    satellite.elevation = part(10, 0x7F);
    satellite.signalStrength = part(17, 0x7F);
    satellite.id = part(24, 0xFF);
    return satellite;
}

void ReadSatellites(z48PByteCursor& from, IList<ISatelliteInfo>& satellites) {
    const int32_t stored = std::min<int32_t>(from.Read<uint8_t>(), kMostSatellites);
    int32_t count = 0;
    // Items already in the list are reused and the surplus is removed afterwards. Whatever the
    // count says, reading stops where the record has no room for another four bytes.
    for (; count < stored && from.Fits(1, sizeof(uint32_t)); ++count) {
        ISatelliteInfo* const item = count < satellites.GetCount() ? satellites.Get(count) : satellites.AddNew();
        if (!item) break;
        item->Assign(UnpackSatellite(from.Read<uint32_t>()));
    }
    while (satellites.GetCount() > count) satellites.Remove(count);
}

}  // namespace

void PositionRecord::Write(const IPosition& position, uint32_t version, std::span<uint8_t> record) {
    // Bytes behind the last satellite would otherwise keep what the caller's buffer held.
    std::ranges::fill(record, uint8_t{0});
    z48PBinMem to(record.data(), static_cast<uint32_t>(record.size()));
    const IQualifiedCoordinates& place = position.GetQualifiedCoordinates();
    const ICoordinates& coordinates = place.GetCoordinates();
    to.Write(uint8_t{position.IsValid()});
    to.Write(z48Saturate<int32_t>(coordinates.GetLongitude() * kPartsOfDegree));
    to.Write(z48Saturate<int32_t>(coordinates.GetLatitude() * kPartsOfDegree));
    WriteThousandths(to, coordinates.GetAltitude());
    WriteThousandths(to, place.GetHorizontalAccuracy(), place.HasHorizontalAccuracy());
    WriteThousandths(to, place.GetVerticalAccuracy(), place.HasVerticalAccuracy());
    WriteThousandths(to, position.GetCourse(), position.HasCourse());
    to.Write(static_cast<uint8_t>(position.GetMethod()));
    to.Write(static_cast<uint8_t>(position.GetStatus()));
    WriteThousandths(to, position.GetSpeed(), position.HasSpeed());
    to.Write(position.GetSatelliteTime().GetTimeMs() * (z48PTime::kPerMillisecond / GetTimeUnit(version)));
    to.Write(static_cast<uint8_t>(std::clamp(position.GetNumberOfSatellitesUsed(), 0, kMostSatellites)));

    // Refers to the byte at offset 40 that the next line writes as 0; the loop raises it in place
    // for each satellite that fits. A record of 49 bytes has room for (49 - 41) / 4 = 2.
    uint8_t& count = record[static_cast<size_t>(to.Tell())];
    to.Write(uint8_t{0});
    for (const ISatelliteInfo& satellite : position.GetSatellites()) {
        if (count == kMostSatellites || !to.Write(PackSatellite(satellite))) break;
        ++count;
    }
}

bool PositionRecord::Read(std::span<const uint8_t> record, uint32_t version, z48ApiImpl::CPositionImpl& position) {
    z48PByteCursor from(record);
    const auto readThousandths = [&](bool& isKnown) {
        const auto value = from.Read<int32_t>();
        isKnown = value != kUnknown;
        return isKnown ? value / kThousandths : 0;
    };
    const auto readAccuracy = [&] {
        bool isKnown;
        const double accuracy = readThousandths(isKnown);
        return isKnown ? accuracy : -1;
    };
    position.isValid = from.Read<uint8_t>() != 0;
    // Longitude comes first in the record, but Set takes latitude first. Reading both in one
    // declaration fixes the order of the reads, which the order of arguments in a call would not.
    const double longitude = from.Read<int32_t>() / kPartsOfDegree, latitude = from.Read<int32_t>() / kPartsOfDegree;
    position.coordinates.GetCoordinates().Set(latitude, longitude, from.Read<int32_t>() / kThousandths);
    position.coordinates.SetHorizontalAccuracy(readAccuracy());
    position.coordinates.SetVerticalAccuracy(readAccuracy());
    position.course = readThousandths(position.hasCourse);
    position.method = static_cast<IPosition::EMethod>(from.Read<uint8_t>());
    position.status = from.Read<uint8_t>();
    position.speed = readThousandths(position.hasSpeed);
    const int64_t unit = GetTimeUnit(version), latest = kLatestTime / unit;
    // Clamped before the multiplication, so the product stays within kLatestTime whatever the
    // record holds.
    position.satelliteTime.SetTime(z48PTime(std::clamp(from.Read<int64_t>(), -latest, latest) * unit));
    position.fixTime.SetCurrentTime();
    position.satellitesUsed = from.Read<uint8_t>();
    ReadSatellites(from, position.satellites);
    // By now the position has been overwritten even if the record was too short, so after false
    // its content is of no use.
    return from.Ok();
}

vec2i PositionRecord::ReadPlace(std::span<const uint8_t> record) {
    constexpr int32_t kPartsOfMapUnit = 100;
    z48PByteCursor from(record);
    from.Skip(1);
    // A map unit is 100 ten-millionths of a degree: 190402345 becomes 1904023. The division cuts
    // toward zero.
    const int32_t x = from.Read<int32_t>() / kPartsOfMapUnit;
    return {x, from.Read<int32_t>() / kPartsOfMapUnit};
}
