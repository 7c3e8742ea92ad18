#include "Engine/MapRes/Data/MapBaseValues.h"

#include <algorithm>

#include "Platform/Core/Log.h"
#include "Platform/Geometry/MapUnits.h"

namespace {

constexpr uint8_t kMostSigns = 30;
constexpr uint32_t kFewestShapePoints = 5;
constexpr uint32_t kMostShapePoints = 10000;
constexpr uint32_t kUsualShapePoints = 5000;

// Kinds with parameters, and the most entries that are taken from a map.
constexpr size_t kStoredKinds = 24;

// The extra values of a kind: up to five, each of which may be missing.
constexpr size_t kExtraCount = 5;
using TExtra = std::array<uint32_t, kExtraCount>;

TExtra ReadExtra(z48PByteCursor& from) {
    TExtra extra;
    extra.fill(CMapBaseValues::kNotGiven);
    const uint8_t flags = from.Read<uint8_t>();
    from.Skip((flags & 1) + (flags >> 1 & 1));
    for (size_t i = 0; i < kExtraCount; ++i) {
        if (flags >> (i + 2) & 1) extra[i] = from.Read<uint32_t>();
    }
    return extra;
}

void SetHalves(uint32_t value, uint16_t& low, uint16_t& high) {
    low = static_cast<uint16_t>(value);
    high = static_cast<uint16_t>(value >> 16);
}

void ReadBox(z48PByteCursor& from, recti& box) {
    for (int32_t* value : {&box.minX, &box.minY, &box.maxX, &box.maxY}) *value = from.Read<int32_t>();
}

// The level in the low byte, the largest section above it.
void SetLevelAndSize(uint32_t value, CMapBaseValues::TKind& kind) {
    if (value == CMapBaseValues::kNotGiven) return;
    kind.levelOffset = static_cast<uint8_t>(value);
    kind.largestSection = value >> 8;
}

}  // namespace

// The first entries only have parameters; extra values count in all of them.
void CMapBaseValues::ReadKind(z48PByteCursor& from, bool takeParameters) {
    const uint8_t index = from.Read<uint8_t>();
    const uint32_t first = from.Read<uint32_t>();
    const uint32_t second = from.Read<uint32_t>();
    const TExtra extra = ReadExtra(from);
    if (index >= kStoredKinds) return;

    TKind& kind = m_kinds[index];
    if (takeParameters) {
        kind.first = first;
        kind.second = second;
    }
    switch (static_cast<TMapDataTypes>(index)) {
        case TMapDataTypes::UpperRoads:
        case TMapDataTypes::Nodes:
            kind.largestSection = extra[0];
            break;
        case TMapDataTypes::Roads:
            kind.largestSection = extra[0];
            SetHalves(extra[3], routingPartSize, composedRecordSize);
            SetHalves(extra[4], connectionBlockSize, composedConnectionBlockSize);
            break;
        case TMapDataTypes::Areas:
            SetLevelAndSize(extra[0], kind);
            maxAreaPoints = extra[1];
            break;
        case TMapDataTypes::Locations:
            locationValue1 = extra[2];
            [[fallthrough]];
        case TMapDataTypes::ComposedLinks:
        case TMapDataTypes::Strings:
        case TMapDataTypes::Administrative:
            SetLevelAndSize(extra[0], kind);
            break;
        default:
            break;
    }
}

bool CMapBaseValues::Read(z48PByteCursor& from) {
    const uint8_t* const begin = from.Current();
    *this = {};

    constexpr double kDegree = 1e11;
    double ignored = 0;
    for (double* value : {&west, &north, &ignored, &metresPerDegree, &distanceFactor, &ignored}) {
        *value = static_cast<double>(from.Read<int64_t>()) / kDegree;
    }
    from.Skip(128);
    version = from.Read<uint16_t>();
    namePartFlag = from.Read<uint16_t>();
    coordinateSystem = from.Read<uint16_t>();
    const uint8_t kindCount = from.Read<uint8_t>();
    from.Skip(1);
    for (uint32_t i = 0; i < kindCount; ++i) ReadKind(from, i < kStoredKinds);
    if (GetKind(TMapDataTypes::TrafficPlaces).second != kNotGiven) {
        const std::span<const uint8_t> countries = from.ReadBytes(from.Read<uint8_t>());
        trafficCountryCount = static_cast<uint8_t>(std::min(countries.size(), trafficCountries.size()));
        std::copy_n(countries.begin(), trafficCountryCount, trafficCountries.begin());
    }

    ReadBox(from, mapBox);
    maxSigns = std::min(from.Read<uint8_t>(), kMostSigns);
    for (auto& scheme : roadPresets) {
        for (uint16_t& preset : scheme) preset = from.Read<uint16_t>();
    }
    maxComposedLinks = from.Read<uint32_t>();
    from.Skip(7 * sizeof(uint32_t));
    routeRecordSize = from.Read<uint16_t>();
    from.Skip(2);
    locationValue2 = from.Read<uint32_t>();
    from.Skip(4);
    indexWordSize = from.Read<uint16_t>();
    maxShapePoints = from.Read<uint32_t>();
    if (maxShapePoints < kFewestShapePoints || maxShapePoints > kMostShapePoints) maxShapePoints = kUsualShapePoints;
    from.Skip(2 * sizeof(uint32_t));
    ReadBox(from, gridBox);
    from.Skip(2);
    levelCount = from.Read<uint8_t>();
    from.Skip(4);
    topTilesAcross = from.Read<uint16_t>();
    topTilesDown = from.Read<uint16_t>();
    from.Skip(2);
    FillRecordSizes();

    uint8_t check = 0;
    for (const uint8_t* byte = begin; byte != from.Current(); ++byte) check ^= *byte;
    const uint8_t expected = from.Read<uint8_t>();
    if (!from.Ok()) return false;
    if (check == expected) return true;
    Z48_LOG(Error, "CRC check failed! Map base values section is corupted!");
    return false;
}

// Sizes that the map does not tell are those of the larger record.
void CMapBaseValues::FillRecordSizes() {
    const auto fill = [](uint16_t& size, uint16_t larger) {
        if (size == UINT16_MAX) size = larger;
    };
    fill(routingPartSize, routeRecordSize);
    fill(composedRecordSize, routeRecordSize);
    fill(connectionBlockSize, routingPartSize);
    fill(composedConnectionBlockSize, routingPartSize);
}

uint32_t CMapBaseValues::GetLargestSection() const {
    uint32_t largest = 1024;
    for (const TMapDataTypes kind : {TMapDataTypes::UpperRoads, TMapDataTypes::Roads, TMapDataTypes::Nodes,
                                     TMapDataTypes::Areas, TMapDataTypes::Administrative}) {
        const uint32_t size = GetKind(kind).largestSection;
        if (size != kNotGiven) largest = std::max(largest, size);
    }
    return largest;
}

recti CMapBaseValues::GetMapFrame() const {
    const vec2i corner(z48Convert<int32_t>(west * kMapUnitsPerDegree), z48Convert<int32_t>(north * kMapUnitsPerDegree));
    return {corner.x, corner.y - mapBox.maxY, corner.x + mapBox.maxX, corner.y};
}
