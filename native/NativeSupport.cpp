// The natives that tell the application's support pages about the engine's memory and version.
#include "Engine/Api/DebugInfo.h"
#include "native/JNIEngine.h"
#include "native/LogTick.h"
#include "native/NativeTable.h"

using Velmor::CLogTick;

namespace Native {
namespace {

// Answers three numbers in a fixed order: index 0 the most ever used, 1 the free system memory, 2
// what is used now. Java gets null if the array cannot be made, no engine runs or the engine has
// no debugger.
jintArray native_VelmorSupportGetMemoryUsage(JNIEnv* env, jclass) {
    const CLogTick log("Native::native_VelmorSupportGetMemoryUsage", CLogTick::Timed);
    constexpr jsize kCount = 3;
    LocalRef<jintArray> array = TakeLocal(env, env->NewIntArray(kCount));
    if (!array) {
        log.LogE("NewIntArray failed");
        return nullptr;
    }
    const z48Api::IDebugInfo* debug = GetEngine() ? GetEngine()->GetDebugger() : nullptr;
    if (!debug) {
        log.LogE("pIDebug = null");
        return nullptr;
    }
    const jint bytes[kCount] = {debug->GetMaxUsedMemory(), debug->GetFreeSystemMemory(), debug->GetUsedMemory()};
    env->SetIntArrayRegion(array.Get(), 0, kCount, bytes);
    // Detach gives up the reference without deleting it. Returning Get() instead would let the
    // destructor of LocalRef delete the reference that Java is about to receive.
    return array.Detach();
}

jobjectArray native_VelmorSupportGetSummary(JNIEnv* env, jclass) {
    const CLogTick log("Native::native_VelmorSupportGetSummary", CLogTick::Timed);
    const LocalRef<jclass> stringClass = FindJavaClass(env, "java/lang/String");
    if (!stringClass) {
        log.LogE("FindClass java/lang/String failed");
        return nullptr;
    }
    LocalRef<jobjectArray> array = TakeLocal(env, env->NewObjectArray(1, stringClass.Get(), nullptr));
    if (!array) {
        log.LogE("NewObjectArray failed");
        return nullptr;
    }
    // Without an engine Java gets null, not an array with an empty place. The array made above is
    // released by its LocalRef on the way out.
    if (!GetEngine()) return nullptr;
    // The temporary string reference lasts until the end of this statement; by then the array
    // itself keeps the string alive.
    env->SetObjectArrayElement(array.Get(), 0, NewJavaString(env, z48Api::TString(GetEngine()->GetVersion())).Get());
    return array.Detach();
}

}  // namespace
}  // namespace Native

bool RegisterNatives_NativeSupport(JNIEnv* env) {
    const JNINativeMethod methods[] = {
        NATIVE_AS("VelmorSupportGetMemoryUsage", "()[I", Native::native_VelmorSupportGetMemoryUsage),
        NATIVE_AS("VelmorSupportGetSummary", "()[Ljava/lang/String;", Native::native_VelmorSupportGetSummary),
    };
    return RegisterInScope(env, "RegisterNatives_NatvieSupport", methods);
}
