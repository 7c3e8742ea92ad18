#include "native/Routing/NavigationListener.h"

#include "Engine/Navigation/Instruction/NavigationInstruction.h"
#include "native/Positions/PositionManager.h"
#include "tests/support/native/JavaPhone.h"

namespace {

using InstructionsForJava = JavaPhone;

}  // namespace

TEST_F(InstructionsForJava, ComeWithEachFixAndInBetweenWhenTheyTellSomethingNew) {
    CNavigationListener listener(*GetEngine());
    CNavigationInstruction instruction;
    TEvaluatedLanes lanes;
    lanes.count = 1;
    lanes.lanes[0] = 1;
    struct TCase {
        const char* event;
        std::function<void()> happen;
        bool isTold;
    };
    const TCase cases[] = {
        {"the first", [] {}, true},
        {"another frame", [&] { instruction.SetCompassAngle(5); }, false},
        {"a fix", [] { GetEngine()->GetPositionManager().SetGpsPosition({}); }, true},
        {"another frame after it", [&] { instruction.SetTripTime(7); }, false},
        {"a distance", [&] { instruction.SetDistanceToTurn(70); }, true},
        {"a street", [&] { instruction.SetCurrentStreet(u"Torgasse"); }, true},
        {"a lane", [&] { instruction.BuildLaneInfo(lanes); }, true},
        {"no news", [] {}, false},
        {"a new route", [&] { listener.RouteUpdated(); }, true},
    };
    for (const auto& [event, happen, isTold] : cases) {
        happen();
        listener.NavigationInstructionUpdated(instruction);
        EXPECT_EQ(TakeCalls(u"updateNavigationInstruction") != "[]", isTold) << event;
    }
}
