// The manoeuvres of a route, with all that guidance tells about them.
#pragma once

#include <algorithm>
#include <array>
#include <cstdint>
#include <span>

#include "Platform/Core/Z48Std.h"
#include "Platform/Geometry/Vector2.h"
#include "Platform/Text/DString.h"

// The lanes before a junction, from left to right.
struct TLaneInfo {
    static constexpr int32_t kMostLanes = 15;
    static constexpr uint16_t kArrows = 0x0FFF;     // a bit for each shape of z48Api::Lane::TDirection
    static constexpr uint16_t kOpensLeft = 0x1000;  // the lane only begins before the junction
    static constexpr uint16_t kOpensRight = 0x2000;
    static constexpr uint16_t kUsable = 0x4000;  // the route may use the lane

    int32_t count = 0;     // 0: the map tells none
    int32_t distance = 0;  // metres before the junction where they begin
    bool firstFlag = false;
    bool secondFlag = false;
    bool isTargeted = false;  // a signpost tells them for one way out of the junction only
    bool leftHandTraffic = false;
    std::array<uint16_t, kMostLanes> lanes{};  // arrows and states as the map has them

    std::span<const uint16_t> Get() const {
        return {lanes.data(), static_cast<size_t>(std::clamp(count, 0, kMostLanes))};
    }
    bool operator==(const TLaneInfo&) const = default;
};

// The numbers are also those of their texts.
enum class EManoeuvre : int32_t {
    None = 20,
    Start = 21,    // of the way from a waypoint to the next
    Arrival = 22,  // at a waypoint
    Unset = 23,
    TurnRight = 24,
    TurnLeft = 25,
    BearLeft = 26,
    BearRight = 27,
    SharpRight = 28,
    SharpLeft = 29,
    LeaveRoundabout = 30,
    Silent = 31,
    TurnAroundRight = 32,
    TurnAroundLeft = 33,
    ExitRight = 34,
    ExitLeft = 38,
    LeaveRoundaboutLeftHand = 39,
    EnterRoundabout = 40,
    Continue = 41,
    Ferry = 42,
    TrainFerry = 43,
    LeftThenRight = 46,
    RightThenLeft = 47,
    KeepLeft = 48,
    KeepRight = 49,
};

constexpr bool IsExit(EManoeuvre kind) {
    return kind == EManoeuvre::ExitRight || kind == EManoeuvre::ExitLeft;
}
constexpr bool IsFork(EManoeuvre kind) {
    return kind == EManoeuvre::KeepLeft || kind == EManoeuvre::KeepRight;
}
constexpr bool IsRoundaboutExit(EManoeuvre kind) {
    return kind == EManoeuvre::LeaveRoundabout || kind == EManoeuvre::LeaveRoundaboutLeftHand;
}
constexpr bool IsTurningAround(EManoeuvre kind) {
    return kind == EManoeuvre::TurnAroundLeft || kind == EManoeuvre::TurnAroundRight;
}

enum class ETurnSide : uint8_t { Neither, Left, Right };

constexpr ETurnSide ClassifyTurnSide(EManoeuvre kind) {
    using enum EManoeuvre;
    constexpr EManoeuvre kLeft[] = {
        TurnLeft, BearLeft, SharpLeft, TurnAroundLeft, ExitLeft, LeaveRoundaboutLeftHand, LeftThenRight, KeepLeft};
    constexpr EManoeuvre kRight[] = {TurnRight, BearRight,       SharpRight,    TurnAroundRight,
                                     ExitRight, LeaveRoundabout, RightThenLeft, KeepRight};
    if (std::ranges::count(kLeft, kind)) return ETurnSide::Left;
    return std::ranges::count(kRight, kind) ? ETurnSide::Right : ETurnSide::Neither;
}

struct TPathSegment {
    static constexpr double kUnknownAngle = INT32_MAX;
    static constexpr uint8_t kNoClass = 0xFF;

    enum EFlags : uint8_t { OntoRestrictedLink = 0x01, OntoMarkedLink = 0x02, TurnOff = 0x04 };

    EManoeuvre kind = EManoeuvre::Unset;
    vec2i position{-1, -1};  // map-relative
    double angle = 0;        // the bearing with which the route arrives
    int32_t link = -1;       // of the path, where the manoeuvre begins
    uint8_t flags = 0;
    uint8_t roadClassBefore = kNoClass;
    uint8_t roadClassAfter = kNoClass;
    int32_t exitNumber = -1;    // of a roundabout, from 1 on
    z48PWString exitSign;       // the numbers of a motorway's exit
    int32_t nextWaypoint = -1;  // the segment that arrives there
    TLaneInfo lanes;

    z48PWString text;
    bool isNamedHere = false;  // the text follows from the rest, in any language
    z48PWString road;          // taken afterwards
    z48PWString roadVoice;
    z48PWString sign;
    z48PWString signVoice;
    z48PWString country;  // ISO 3166, three letters

    // In metres and seconds.
    uint32_t distance = 0;  // to the next manoeuvre
    uint32_t time = 0;
    uint32_t distanceFromStart = 0;
    uint32_t timeFromStart = 0;

    // What hinders the traffic on the way to the next manoeuvre.
    int32_t trafficClass = -1;       // none
    uint8_t trafficPercent = 0;      // of the speed that is lost
    vec2i trafficPosition{-1, -1};   // in absolute map units
    uint32_t distanceToTraffic = 0;  // from this manoeuvre
    z48PWString trafficText;

    // Such a one is no turn: whoever looks for the next turn passes over it.
    bool IsAtWaypoint() const { return kind == EManoeuvre::Start || kind == EManoeuvre::Arrival; }
};

// In the order of travel.
using CPathSegmentArray = z48std::vector<TPathSegment>;
