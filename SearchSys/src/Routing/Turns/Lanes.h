// The lanes before a manoeuvre: how the map tells them, which of them to take, and how that is put in words.
#pragma once

#include <array>
#include <cstdint>
#include <optional>

#include "Platform/Text/DString.h"
#include "SearchSys/src/Routing/PathSegment.h"

class IUIString;

// The map keeps lanes as the text of a sign: the character 7, one with their number and flags, four hexadecimal digits
// for each lane, and perhaps two for the distance at which they begin.
bool IsLaneArrangement(z48PWTextRef signText);
// None when they are those of the link's other direction, or when the text holds fewer than it says.
std::optional<TLaneInfo> ReadLaneArrangement(z48PWTextRef signText, bool againstLink, bool leftHandTraffic);

struct TEvaluatedLanes : TLaneInfo {
    static constexpr uint16_t kChosen = 0x8000;

    // For each lane that the route may use its arrows, with kUsable when the manoeuvre after this one is near enough to
    // matter, and with kChosen when it is one to take. 0 for the others.
    std::array<uint16_t, kMostLanes> advice{};
    // Lanes that only begin before the junction.
    int32_t openingLeft = 0;
    int32_t openingRight = 0;

    bool operator==(const TEvaluatedLanes&) const = default;
};

// Of several usable lanes the one is chosen that suits the following manoeuvre, when that comes within a kilometre.
TEvaluatedLanes EvaluateLanes(const TLaneInfo& lanes, EManoeuvre following, uint32_t metresToFollowing);
// Those of a segment of a route, which must exist.
TEvaluatedLanes EvaluateLanes(const CPathSegmentArray& segments, size_t index);

// The lane that a driver is told.
struct TLaneChoice {
    enum class ECounted : uint8_t { FromLeft, FromRight, Middle };

    ECounted counted = ECounted::FromLeft;
    int32_t lanesBeside = 0;  // between it and the edge from which it is counted
    bool isOneOfSeveral = false;
};
std::optional<TLaneChoice> ChooseLane(const TEvaluatedLanes& lanes, EManoeuvre kind);

// Empty when no lane is chosen.
z48PWString GetLaneText(const TEvaluatedLanes& lanes, EManoeuvre kind, const IUIString& strings);
