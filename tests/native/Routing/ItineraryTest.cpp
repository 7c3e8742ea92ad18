#include "native/Routing/Itinerary.h"

#include "Engine/Navigation/Instruction/LaneInfo.h"
#include "native/Routing/RouteDump.h"
#include "tests/support/native/JavaPhone.h"

namespace {

class LanesForJava : public JavaPhone {
protected:
    // A group of lanes as the log would tell it.
    static std::string Describe(const NativeRoutingManager::TRoutingClasses& java, jobject info, jfieldID group) {
        JNIEnv* env = GetEnv();
        const auto getArray = [env](jobject owner, jfieldID field) {
            return static_cast<jobjectArray>(env->GetObjectField(owner, field));
        };
        const auto getNumber = [&](jobject direction, const char* name) {
            return std::to_string(env->GetIntField(direction, env->GetFieldID(java.direction.type, name, "I")));
        };
        env->PushLocalFrame(64);
        const jobjectArray lanes = getArray(env->GetObjectField(info, group), java.lanes.items);
        std::string text = std::to_string(env->GetArrayLength(lanes)) + ' ';
        for (jsize i = 0; i < env->GetArrayLength(lanes); ++i) {
            const jobjectArray directions = getArray(env->GetObjectArrayElement(lanes, i), java.lane.items);
            for (jsize k = 0; k < env->GetArrayLength(directions); ++k) {
                const jobject direction = env->GetObjectArrayElement(directions, k);
                text += (k ? " " : "(") + getNumber(direction, "mSuggestion") + ',' + getNumber(direction, "mShape");
            }
            text += ") ";
        }
        env->PopLocalFrame(nullptr);
        return text;
    }
};

TEST_F(LanesForJava, ComeInTheirThreeGroups) {
    using ESuggestion = z48Api::Lane::TDirection::ESuggestion;
    struct : z48Api::Lane::IInfo {
        const CLaneList& GetLeftExtendedLanes() const override { return left; }
        const CLaneList& GetNormalLanes() const override { return normal; }
        const CLaneList& GetRightExtendedLanes() const override { return right; }
        CLaneList left, normal, right;
    } lanes;
    CLaneItem lane;
    lane.Append({ESuggestion::None, 3});
    lanes.left.Append(lane);
    lanes.normal.Append(lane);
    lane.Append({ESuggestion::StronglyRecommended, 9});
    lanes.normal.Append(lane);

    const LocalRef<jobject> info = NativeRoutingManager::NewLaneInfo(GetEnv(), lanes);
    ASSERT_TRUE(info);
    const auto& java = *NativeRoutingManager::PrepareID(GetEnv());
    EXPECT_EQ(Describe(java, info.Get(), java.laneInfo.left), "1 (0,3) ");
    EXPECT_EQ(Describe(java, info.Get(), java.laneInfo.normal), "2 (0,3) (0,3 2,9) ");
    EXPECT_EQ(Describe(java, info.Get(), java.laneInfo.right), "0 ");
    EXPECT_EQ(RouteDump::DumpLaneDetail(lanes), "1 (0,3) | 2 (0,3) (0,3 2,9) | 0 ");
}

}  // namespace
