// What a label may stand for, and what follows from that: its layer, and how important it is.
#pragma once

#include <cstdint>

#include "Engine/Layers/Layer.h"

// The numbers are those of the map's elements. Only kinds that someone asks for have a name.
enum class ELabelKind : uint8_t {
    None = 0,
    Land = 2,
    Island = 3,  // from here to River: the names of areas and waters
    Park = 4,
    Building = 5,
    Sand = 6,
    BuiltUp = 7,
    Green = 9,
    Parking = 17,
    DryWater = 18,
    Industry = 20,
    OtherIndustry = 21,
    Sea = 25,  // from here to River: waters, the largest first
    Lake = 27,
    Pond = 28,
    River = 29,  // a line
    Border = 34,
    UnnamedRoad = 35,
    SmallestRoad = 36,  // from here to Motorway: the classes of roads
    Motorway = 47,
    Transfer = 48,
    Ferry = 49,
    Tunnel = 50,
    Toll = 51,
    Railway = 52,
    OneWay = 53,
    FreewaySign = 56,
    EuropeanNumber = 58,
    MotorwayNumber = 59,
    NationalNumber = 60,
    CountyNumber = 61,
    HouseNumber = 62,
    Route = 63,
    Metropolis = 65,  // from here to Hamlet: places, the largest first
    LargeCity = 66,
    City = 67,
    Town = 68,
    SmallTown = 69,
    Village = 70,
    Hamlet = 71,
    Extension = 89,
    StoreLandmark = 90,
    Landmark = 91,
    Logo = 92,
    ExitName = 97,
    ImportantPoi = 98,
    Waypoint = 99,
    RoadBlock = 102,
    WorldCity = 103,
    Country = 104,
    WorldWater = 105,
    Capital = 106,  // on the globe
    Undefined = 110,
};

struct TLabelKindInfo {
    const char* code;
    uint8_t layer;            // within its group; of a road its class, of a place its size
    int8_t priority;          // the smaller, the more important
    uint8_t visibilityGroup;  // of lines: the group whose layer decides whether they are named
};

// Numbers without a kind get the row of Undefined.
const TLabelKindInfo& GetKindInfo(ELabelKind kind);
// None for a layer without labels. For road numbers the layer is the kind of number.
ELabelKind GetLabelKind(ELayerGroup group, uint32_t layer, bool isRoadNumber = false);

constexpr bool IsKindIn(ELabelKind kind, ELabelKind first, ELabelKind last) {
    return kind >= first && kind <= last;
}
constexpr bool IsAreaKind(ELabelKind kind) {
    return IsKindIn(kind, ELabelKind::Island, ELabelKind::Pond);
}
constexpr bool IsWaterKind(ELabelKind kind) {
    return IsKindIn(kind, ELabelKind::Sea, ELabelKind::River);
}
constexpr bool IsRoadClassKind(ELabelKind kind) {
    return IsKindIn(kind, ELabelKind::SmallestRoad, ELabelKind::Motorway);
}
// Ferries, too.
constexpr bool IsStreetKind(ELabelKind kind) {
    return IsKindIn(kind, ELabelKind::SmallestRoad, ELabelKind::Ferry);
}
constexpr bool IsRoadNumberKind(ELabelKind kind) {
    return IsKindIn(kind, ELabelKind::EuropeanNumber, ELabelKind::CountyNumber);
}
constexpr bool IsCityKind(ELabelKind kind) {
    return IsKindIn(kind, ELabelKind::Metropolis, ELabelKind::Hamlet);
}
constexpr bool IsPoiKind(ELabelKind kind) {
    return kind == ELabelKind::Logo || kind == ELabelKind::ImportantPoi;
}
constexpr bool IsLandmarkKind(ELabelKind kind) {
    return kind == ELabelKind::StoreLandmark || kind == ELabelKind::Landmark;
}
// Someone other than the map asks for these.
constexpr bool IsOwnedKind(ELabelKind kind) {
    return kind == ELabelKind::Extension || IsLandmarkKind(kind) || kind == ELabelKind::RoadBlock;
}
constexpr bool IsWorldKind(ELabelKind kind) {
    return IsKindIn(kind, ELabelKind::WorldCity, ELabelKind::Capital);
}
