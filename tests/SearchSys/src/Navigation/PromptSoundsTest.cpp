/*
 * Checks which sounds announce a distance and a lane. A distance gives a number and a unit, one
 * sound for both, or nothing where it is out of range; a lane sound depends on which lanes are
 * chosen and on the manoeuvre.
 */
#include "SearchSys/src/Navigation/PromptSounds.h"

#include <gmock/gmock.h>

namespace {

TEST(PromptSounds, TellDistances) {
    struct TCase {
        int32_t metres;
        bool imperial;
        std::vector<uint16_t> sounds;
    };
    // Many rows lie on both sides of a limit: 74 metres are silent and 75 are not, 124 still give
    // 73 while 125 give 74, and the unit changes between 950 and 951.
    const TCase kCases[] = {{74, false, {}},          {75, false, {73, 100}},  {124, false, {73, 100}},
                            {125, false, {74, 100}},  {300, false, {77, 100}}, {949, false, {83, 100}},
                            {950, false, {83, 100}},  {951, false, {66}},      {1600, false, {68, 102}},
                            {5400, false, {71, 102}}, {5600, false, {}},       {100, true, {73, 104}},
                            {1200, true, {83, 104}},  {1220, true, {67}},      {3300, true, {68, 106}}};
    for (const TCase& test : kCases) {
        const CSounds sounds = GetDistanceSounds(test.metres, test.imperial, false);
        EXPECT_THAT(sounds.Get(), testing::ElementsAreArray(test.sounds)) << test.metres;
    }
    EXPECT_THAT(GetDistanceSounds(300, false, true).Get(), testing::ElementsAre(77, 101));
}

TEST(PromptSounds, TellLanes) {
    constexpr uint16_t kChosen = TEvaluatedLanes::kChosen;
    const auto tell = [](std::initializer_list<uint16_t> advice, EManoeuvre kind) {
        TEvaluatedLanes lanes;
        lanes.count = static_cast<int32_t>(advice.size());
        std::ranges::copy(advice, lanes.advice.begin());
        return GetLaneSound(lanes, kind);
    };
    EXPECT_EQ(tell({0, kChosen, kChosen, 0}, EManoeuvre::TurnLeft), 57);
    EXPECT_EQ(tell({0, 0, 0, kChosen}, EManoeuvre::TurnRight), 56);
    EXPECT_EQ(tell({kChosen, 0, 0, 0}, EManoeuvre::TurnRight), 52);
    // No lane is chosen, so there is nothing to say.
    EXPECT_EQ(tell({0, 0}, EManoeuvre::TurnRight), 0);
}

}  // namespace
