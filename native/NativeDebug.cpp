// The natives that count the bytes of the engine's heap. Without an engine they answer -1.
#include "Engine/Api/DebugInfo.h"
#include "native/JNIEngine.h"
#include "native/NativeTable.h"

namespace NativeDebug {
namespace {

// Two cases end in null: no engine runs, which is logged here, or the engine has no debugger to
// give, which is not. The callers test only the pointer, so both reach Java as the same -1.
z48Api::IDebugInfo* _getDebugInfo() {
    if (const JNIEngine* engine = GetEngine()) return engine->GetDebugger();
    BRIDGE_LOG("Engine is null");
    return nullptr;
}

jint DebugGetMaxUsedMemory(JNIEnv*, jclass) {
    const z48Api::IDebugInfo* debug = _getDebugInfo();
    return debug ? debug->GetMaxUsedMemory() : -1;
}

jint DebugGetUsedMemory(JNIEnv*, jclass) {
    const z48Api::IDebugInfo* debug = _getDebugInfo();
    return debug ? debug->GetUsedMemory() : -1;
}

// Answers 1 for a reset that was done, not a number of bytes. The pointer is not const here,
// unlike in the two getters, because the reset changes the counter.
jint DebugResetMaxUsedMemory(JNIEnv*, jclass) {
    z48Api::IDebugInfo* debug = _getDebugInfo();
    if (!debug) return -1;
    debug->ResetMaxUsedMemory();
    return 1;
}

}  // namespace
}  // namespace NativeDebug

bool RegisterNatives_NativeDebug(JNIEnv* env) {
    const JNINativeMethod methods[] = {
        NATIVE_AS("DebugGetMaxUsedMemory", "()I", NativeDebug::DebugGetMaxUsedMemory),
        NATIVE_AS("DebugGetUsedMemory", "()I", NativeDebug::DebugGetUsedMemory),
        NATIVE_AS("DebugResetMaxUsedMemory", "()I", NativeDebug::DebugResetMaxUsedMemory),
    };
    const TRegistration registration = RegisterTable(env, kNativeClass, methods);
    // The class is asked about first: without it the result keeps its default JNI_ERR, so IsDone()
    // would be false as well and the log would blame the wrong step.
    if (!registration.hasClass) {
        BRIDGE_LOG("FindClass %s failed", kNativeClass);
    } else if (!registration.IsDone()) {
        BRIDGE_LOG("FAILURE to RegisterNatives(clazz, g_method_NativeDebug, nCount)");
    }
    return registration.IsDone();
}
