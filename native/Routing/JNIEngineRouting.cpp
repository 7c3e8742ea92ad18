// What Java hears of routes and prompts.
#include "Engine/Api/Instruction.h"
#include "Engine/Api/Position.h"
#include "native/JNIEngine.h"
#include "native/Log.h"
#include "native/Routing/Itinerary.h"

void JNIEngine::showRoutingResult(int32_t kind, int32_t result) const {
    m_callbacks.Call("ShowRoutingResult", kind, -result);
}

void JNIEngine::UpdateProgress(int32_t) const {
    BRIDGE_LOG("Update progress");
}

void JNIEngine::animationComplete(int32_t value, int32_t step) const {
    m_callbacks.Call("animationComplete", value, step);
}

bool JNIEngine::CancelAnimation() const {
    return m_callbacks.Call<bool>("CancelAnimation");
}

void JNIEngine::CallbackSoundPlayingStart() const {
    BRIDGE_LOG("JNIEngine::CallbackSoundPlayingStart called");
    m_callbacks.Call("callbackSoundPlayingStart");
}

void JNIEngine::CallbackSoundPlayingComplete() const {
    BRIDGE_LOG("JNIEngine::CallbackSoundPlayingComplete called");
    m_callbacks.Call("callbackSoundPlayingComplete");
}

bool JNIEngine::getTelephonyInUse() const {
    return m_callbacks.Call<bool>("GetTelephonyInUse");
}

// --- Guidance

void JNIEngine::updateNavigationInstruction(const z48Api::INavigationInstruction& instruction, int32_t index) const {
    JNIEnv* const env = m_callbacks.GetEnv();
    const z48Api::IPosition& position = instruction.GetPosition();
    const z48Api::ISpecialIconRef& turn = instruction.GetTurnIconRef();
    const LocalRef<jstring> nextStreet = NewJavaString(env, instruction.GetNextRoad());
    const LocalRef<jstring> currentStreet = NewJavaString(env, instruction.GetCurrentStreet());
    const LocalRef<jstring> followRoad = instruction.HasTurnIcon() ? NewJavaString(env, instruction.GetNextStreet(0))
                                                                   : NewJavaString(env, z48Api::TString());
    LocalRef<jobject> lanes;
    if (instruction.HasLaneInfo()) lanes = NativeRoutingManager::NewLaneInfo(env, instruction.GetLaneInfo());
    m_callbacks.Call(
        "updateNavigationInstruction", position.IsValid() && position.HasSpeed() ? position.GetSpeed() : 0.0, index,
        instruction.GetPositionStatus() == 0, nextStreet.Get(), followRoad.Get(), static_cast<int32_t>(turn.GetKind()),
        turn.GetIndex(), instruction.GetDistanceToTurn(), instruction.GetDistanceToDestination(),
        instruction.GetTimeToDestination(), instruction.GetTripDistance(), currentStreet.Get(), lanes.Get());
}
