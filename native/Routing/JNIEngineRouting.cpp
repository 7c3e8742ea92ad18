// What Java hears of routes and prompts.
#include "native/JNIEngine.h"
#include "native/Log.h"
#include "native/Routing/GuidanceValues.h"
#include "native/Routing/Itinerary.h"

// The sign is turned on the way: a result of 5 reaches Java as -5, and 0 stays 0.
void JNIEngine::showRoutingResult(int32_t kind, int32_t result) const {
    m_callbacks.Call("ShowRoutingResult", kind, -result);
}

// Java isn't told of progress; the number is dropped.
void JNIEngine::UpdateProgress(int32_t) const {
    BRIDGE_LOG("Update progress");
}

// AnimationManager sends the pair here that Java passed in when it asked for a step.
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

void JNIEngine::updateNavigationInstruction(const TGuidanceValues& values, int32_t index,
                                            const z48Api::Lane::IInfo* lanes) const {
    // Java gets the caller's index and not values.instruction, which counts only within its leg.
    JNIEnv* const env = m_callbacks.GetEnv();
    const LocalRef<jstring> nextRoad = NewJavaString(env, values.nextRoad);
    const LocalRef<jstring> turnText = NewJavaString(env, values.turnText);
    const LocalRef<jstring> currentStreet = NewJavaString(env, values.currentStreet);
    LocalRef<jobject> laneInfo;
    // Without lanes, or if they can't be made, laneInfo is null and the rest of the instruction
    // still goes over.
    if (lanes) laneInfo = NativeRoutingManager::NewLaneInfo(env, *lanes);
    // The order is that of the Java method and not of the struct: secondsToDestination comes
    // before travelled here.
    m_callbacks.Call("updateNavigationInstruction", values.speed, index, values.hasPosition, nextRoad.Get(),
                     turnText.Get(), values.turnFamily, values.turnIcon, values.toTurn, values.toDestination,
                     values.secondsToDestination, values.travelled, currentStreet.Get(), laneInfo.Get());
}
