// The sounds of spoken guidance by their numbers.
#pragma once

#include <array>
#include <cstdint>
#include <span>

#include "Engine/Api/Prompt.h"
#include "SearchSys/src/Routing/PathSegment.h"
#include "SearchSys/src/Routing/Turns/Lanes.h"

namespace Sound {

inline constexpr uint16_t kNoRoute = 1;
inline constexpr uint16_t kRouteFound = 3;
inline constexpr uint16_t kDestination = 4;  // as the manoeuvre ahead
inline constexpr uint16_t kWaypointReached = 5;
inline constexpr uint16_t kDestinationReached = 6;
inline constexpr uint16_t kWait = 7;
inline constexpr uint16_t kRestricted = 8;
inline constexpr uint16_t kTrafficAvoided = 10;
inline constexpr uint16_t kTrafficRerouted = 11;
inline constexpr uint16_t kMarkedRoad = 12;
inline constexpr uint16_t kSlowTraffic = 14;
inline constexpr uint16_t kRoadBlock = 16;
inline constexpr uint16_t kTraffic = 19;
inline constexpr uint16_t kThere = 21;
inline constexpr uint16_t kThen = 22;
inline constexpr uint16_t kThenAtOnce = 23;
inline constexpr uint16_t kNow = 24;
inline constexpr uint16_t kNowNear = 26;
inline constexpr uint16_t kFollowRoad = 27;
inline constexpr uint16_t kFollowRoadLong = 28;
inline constexpr uint16_t kSecondStreet = 29;
inline constexpr uint16_t kThirdStreet = 30;
inline constexpr uint16_t kOntoMotorway = 33;
inline constexpr uint16_t kAnd = 34;
inline constexpr uint16_t kExit = 37;
inline constexpr uint16_t kFirstExit = 38;
inline constexpr uint16_t kTurnAround = 60;
inline constexpr uint16_t kUTurn = 61;
inline constexpr uint16_t kRoundabout = 62;
inline constexpr uint16_t kLeaveMotorway = 63;
inline constexpr uint16_t kChangeMotorway = 64;
inline constexpr uint16_t kAfterRight = 92;
inline constexpr uint16_t kAfterLeft = 93;
inline constexpr uint16_t kMotorwayRight = 94;
inline constexpr uint16_t kMotorwayLeft = 95;
inline constexpr uint16_t kRightThenLeft = 96;
inline constexpr uint16_t kLeftThenRight = 97;
inline constexpr uint16_t kAttention = 110;
inline constexpr uint16_t kWaypoint = 115;

}  // namespace Sound

// A few sounds in a row.
class CSounds {
public:
    void Add(uint16_t sound) {
        if (m_count < m_sounds.size()) m_sounds[m_count++] = sound;
    }
    void Set(uint16_t sound) {
        m_count = 0;
        Add(sound);
    }
    void Clear() { m_count = 0; }
    bool IsEmpty() const { return m_count == 0; }
    uint16_t GetFirst() const { return IsEmpty() ? 0 : m_sounds[0]; }
    std::span<const uint16_t> Get() const { return {m_sounds.data(), m_count}; }

private:
    std::array<uint16_t, 4> m_sounds{};
    size_t m_count = 0;
};

// A message of its own.
template <class... Sounds>
void PlaySounds(z48Api::Audio::IPrompt* prompt, Sounds... sounds) {
    if (!prompt) return;
    prompt->Clear();
    (prompt->AddSound(static_cast<uint16_t>(sounds)), ...);
    prompt->Play();
}

// "300 metres". None when it is too short or too long to be said.
CSounds GetDistanceSounds(int32_t metres, bool imperial, bool isRomanian);
// "the third exit"; 0 for numbers without a sound.
uint16_t GetExitSound(int32_t number);
// What a manoeuvre is called, wherever it stands in a prompt; 0 when that depends on its exit or its place.
uint16_t GetManoeuvreSound(EManoeuvre kind);
// "Take the second lane from the right"; 0 without an advice.
uint16_t GetLaneSound(const TEvaluatedLanes& lanes, EManoeuvre kind);
