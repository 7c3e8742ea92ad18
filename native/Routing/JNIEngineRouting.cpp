// What Java hears of routes and prompts.
#include "native/JNIEngine.h"
#include "native/Log.h"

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
