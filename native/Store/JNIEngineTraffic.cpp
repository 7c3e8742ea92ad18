// How Java hears of traffic events.
#include "native/JNIEngine.h"
#include "native/Jni/JavaArrays.h"
#include "native/Log.h"

// Java gets the events as four parallel arrays: entry 2 of each belongs to the third event. Their
// order has to fit the signature of the Java method.
void JNIEngine::updateTrafficQueryResult(int32_t reason, double latitude, double longitude,
                                         std::span<const TTrafficReport> events) const {
    const LogBracket bracket("JNIEngine::updateTrafficQueryResult");
    const auto makeArray = [&](auto member) {
        return NewJavaArray(m_java.GetEnv(), events, member, [](const char* cause) { BRIDGE_LOG("%s", cause); });
    };
    const auto categories = makeArray(&TTrafficReport::category);
    const auto times = makeArray(&TTrafficReport::time);
    const auto names = makeArray(&TTrafficReport::name), descriptions = makeArray(&TTrafficReport::description);
    // If one array can't be made, Java is not called at all, rather than with an incomplete set.
    if (!categories || !times || !names || !descriptions) return;
    m_callbacks.Call("updateTrafficQueryResult", reason, latitude, longitude, categories.Get(), times.Get(),
                     names.Get(), descriptions.Get());
}

void JNIEngine::updateTrafficEvent(int32_t code, const z48Api::TString& name, const z48Api::TString& date,
                                   const z48Api::TString& description) const {
    JNIEnv* const env = m_java.GetEnv();
    // The temporary string holders live until the end of this statement, so the references from
    // Get() stay valid throughout the call.
    m_callbacks.Call("UpdateTrafficEvent", code, NewJavaString(env, name).Get(), NewJavaString(env, date).Get(),
                     NewJavaString(env, description).Get());
}
