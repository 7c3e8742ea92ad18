/*
 * Checks that render states reach the device only when they change, across single switches, pushes
 * and pops, and new frames. TStates takes the place of the device and notes each switch as text,
 * which Take hands out and empties, so an expected text covers just the calls since the last Take.
 */
#include "Engine/Graphics/RenderStates.h"

#include <gtest/gtest.h>

#include "tests/support/HeapRefusal.h"
#include "tests/support/TestPlatform.h"

namespace {

// Writes down what the device is told: + and - with the state's number.
class TStates : public CRenderStates {
public:
    std::string Take() { return std::exchange(m_told, ""); }
    void BeginFrame() { ForgetDeviceStates(); }

private:
    void SwitchDeviceState(ERenderState state, bool on) override { m_told += (on ? "+" : "-") + std::to_string(state); }
    std::string m_told;
};

}  // namespace

using RenderStates = PlatformTest;

TEST_F(RenderStates, TellsTheDeviceOnlyOfChanges) {
    TStates states;
    states.EnableState(RS_BLEND);
    states.EnableState(RS_BLEND);
    EXPECT_EQ(states.Take(), "+256");
    EXPECT_TRUE(states.IsStateEnabled(RS_BLEND));
    states.DisableState(RS_BLEND);
    states.DisableState(RS_BLEND);
    EXPECT_EQ(states.Take(), "-256");

    // The first question of a frame makes sure.
    states.EnableState(RS_BLEND);
    states.Take();
    states.BeginFrame();
    EXPECT_TRUE(states.IsStateEnabled(RS_BLEND));
    EXPECT_FALSE(states.IsStateEnabled(RS_FOG));
    EXPECT_FALSE(states.IsStateEnabled(RS_FOG));
    // Both states are told anew after BeginFrame although neither changed; the second question
    // about fog adds nothing.
    EXPECT_EQ(states.Take(), "+256-16384");
}

TEST_F(RenderStates, ComeBackToEarlierOnes) {
    TStates states;
    states.EnableState(RS_BLEND);
    states.EnableState(RS_TEXTURE);
    states.PushStates();
    states.PushStates();
    states.DisableState(RS_BLEND);
    states.EnableState(RS_FOG);
    states.Take();
    // The second push stored the same states as the first, so one pop undoes both changes and the
    // next has nothing to tell.
    states.PopStates();
    EXPECT_EQ(states.Take(), "+256-16384");
    states.PopStates();
    states.PopStates();  // one too many
    EXPECT_EQ(states.Take(), "");
    EXPECT_TRUE(states.IsStateEnabled(RS_TEXTURE));
}

// Whoever draws the last of a frame pushes them while memory runs out.
TEST_F(RenderStates, ArePushedWithoutMemoryAfterFramesThatWereCutShort) {
    TStates states;
    for (int32_t frame = 0; frame < 4; ++frame) {
        states.BeginFrame();
        // From the second round on, fog had been switched on after the push of the frame before.
        // It reads as off, so BeginFrame also undoes pushes that were not popped.
        EXPECT_FALSE(states.IsStateEnabled(RS_FOG));
        states.PushStates();
        states.EnableState(RS_FOG);
    }
    states.BeginFrame();
    const HeapRefusal refusal;
    EXPECT_NO_THROW(states.PushStates());
}
