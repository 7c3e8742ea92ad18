// How Java hears of traffic events.
#include "native/JNIEngine.h"
#include "native/Log.h"

namespace {

// Null, after a line in the log, when Java has no memory for it.
template <class Array, class Fill>
LocalRef<Array> NewArray(JNIEnv* env, Array array, const char* maker, Fill fill) {
    LocalRef<Array> result = TakeLocal(env, array);
    if (!result) {
        BRIDGE_LOG("%s failed", maker);
    } else if (!fill(result.Get())) {
        BRIDGE_LOG("NewString in for loop failed");
        return {};
    }
    return result;
}

}  // namespace

void JNIEngine::updateTrafficQueryResult(int32_t reason, double latitude, double longitude,
                                         std::span<const TTrafficReport> events) const {
    const LogBracket bracket("JNIEngine::updateTrafficQueryResult");
    JNIEnv* const env = m_java.GetEnv();
    const auto count = static_cast<jsize>(events.size());
    const auto categories = NewArray(env, env->NewIntArray(count), "NewIntArray", [&](jintArray array) {
        for (jsize i = 0; i < count; ++i) env->SetIntArrayRegion(array, i, 1, &events[static_cast<size_t>(i)].category);
        return true;
    });
    const auto times = NewArray(env, env->NewLongArray(count), "NewLongArray", [&](jlongArray array) {
        for (jsize i = 0; i < count; ++i) {
            const jlong time = events[static_cast<size_t>(i)].time;
            env->SetLongArrayRegion(array, i, 1, &time);
        }
        return true;
    });
    const LocalRef<jclass> string = FindJavaClass(env, "java/lang/String");
    if (!categories || !times || !string) return;
    const auto newTexts = [&](z48Api::TString TTrafficReport::*text) {
        return NewArray(env, env->NewObjectArray(count, string.Get(), nullptr), "NewObjectArray",
                        [&](jobjectArray array) {
                            for (jsize i = 0; i < count; ++i) {
                                const auto own = NewJavaString(env, events[static_cast<size_t>(i)].*text);
                                if (!own) return false;
                                env->SetObjectArrayElement(array, i, own.Get());
                            }
                            return true;
                        });
    };
    const auto names = newTexts(&TTrafficReport::name), descriptions = newTexts(&TTrafficReport::description);
    if (!names || !descriptions) return;
    m_callbacks.Call("updateTrafficQueryResult", reason, latitude, longitude, categories.Get(), times.Get(),
                     names.Get(), descriptions.Get());
}

void JNIEngine::updateTrafficEvent(int32_t code, const z48Api::TString& name, const z48Api::TString& date,
                                   const z48Api::TString& description) const {
    JNIEnv* const env = m_java.GetEnv();
    m_callbacks.Call("UpdateTrafficEvent", code, NewJavaString(env, name).Get(), NewJavaString(env, date).Get(),
                     NewJavaString(env, description).Get());
}
