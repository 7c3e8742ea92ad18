#include "SearchSys/src/Navigation/PromptSounds.h"

#include <algorithm>

#include "Platform/Core/Numbers.h"
#include "SearchSys/src/Common/HelperFunctions.h"

CSounds GetDistanceSounds(int32_t metres, bool imperial, bool isRomanian) {
    constexpr uint16_t kOneKilometre = 66, kOneMile = 67, kMetres = 100, kKilometres = 102, kYards = 104, kMiles = 106;
    constexpr uint16_t kOne = 66;  // two to five follow it
    constexpr int32_t kMostSmall = 950, kMostLarge = 5;
    constexpr int32_t kMostYards = 1330;  // there is no sound between nine hundred and a mile: the nearer one is told
    // The first distance that is rounded up to the next sound.
    constexpr int32_t kSteps[] = {75, 125, 175, 225, 275, 350, 450, 550, 650, 750, 850, 950};
    constexpr uint16_t kFirstStep = 73;

    CSounds sounds;
    const int32_t small = imperial ? z48Round<int32_t>(metres * CHelperFunctions::kYardsPerMetre) : metres;
    if (small > (imperial ? kMostYards : kMostSmall)) {
        const int32_t large = z48Round<int32_t>(imperial ? metres * CHelperFunctions::kMilesPerMetre : metres / 1000.0);
        if (large > kMostLarge) return sounds;
        if (large < 2) {
            sounds.Add(imperial ? kOneMile : kOneKilometre);
        } else {
            sounds.Add(static_cast<uint16_t>(kOne + large));
            sounds.Add(imperial ? kMiles : kKilometres);
        }
        return sounds;
    }
    const auto passed = std::ranges::upper_bound(kSteps, std::min(small, kMostSmall - 1)) - std::begin(kSteps);
    if (passed == 0) return sounds;
    sounds.Add(static_cast<uint16_t>(kFirstStep + passed - 1));
    // Romanian has two words for each unit.
    sounds.Add(static_cast<uint16_t>((imperial ? kYards : kMetres) + isRomanian));
    return sounds;
}

uint16_t GetExitSound(int32_t number) {
    constexpr int32_t kMostExits = 7;
    return number >= 1 && number <= kMostExits ? static_cast<uint16_t>(Sound::kFirstExit + number - 1) : 0;
}

uint16_t GetManoeuvreSound(EManoeuvre kind) {
    using enum EManoeuvre;
    struct TEntry {
        EManoeuvre kind;
        uint16_t sound;
    };
    constexpr TEntry kEntries[] = {
        {TurnRight, 92},
        {TurnLeft, 93},
        {BearLeft, 91},
        {BearRight, 90},
        {SharpRight, 88},
        {SharpLeft, 89},
        {Continue, 85},
        {Ferry, 98},
        {TrainFerry, 99},
        {KeepLeft, 87},
        {KeepRight, 86},
        {TurnAroundRight, Sound::kUTurn},
        {TurnAroundLeft, Sound::kUTurn},
        {EnterRoundabout, Sound::kRoundabout},
    };
    const auto* const entry = std::ranges::find(kEntries, kind, &TEntry::kind);
    return entry == std::end(kEntries) ? 0 : entry->sound;
}

uint16_t GetLaneSound(const TEvaluatedLanes& lanes, EManoeuvre kind) {
    struct TSounds {
        uint16_t first;  // of the four that count
        uint16_t oneFurther;
        uint16_t severalFurther;
    };
    constexpr TSounds kFromLeft{52, 46, 49}, kFromRight{56, 47, 50};
    constexpr uint16_t kMiddle = 48, kSeveralInTheMiddle = 51;
    constexpr int32_t kCounted = 4;

    const std::optional<TLaneChoice> choice = ChooseLane(lanes, kind);
    if (!choice) return 0;
    if (choice->counted == TLaneChoice::ECounted::Middle) return choice->isOneOfSeveral ? kSeveralInTheMiddle : kMiddle;
    const TSounds& sounds = choice->counted == TLaneChoice::ECounted::FromLeft ? kFromLeft : kFromRight;
    if (choice->lanesBeside < kCounted) return static_cast<uint16_t>(sounds.first + choice->lanesBeside);
    return choice->isOneOfSeveral ? sounds.severalFurther : sounds.oneFurther;
}
