/*
 * Binds the Java methods to their C++ functions when the virtual machine loads the library.
 * JNI_OnLoad walks through a list of registering functions, one for each table; these come back to
 * RegisterTable through one of the wrappers below or call it directly. RegisterTable finds the
 * class, registers the entries and reports which of the two steps failed. The wrappers differ in
 * their logging and in how they choose the class.
 */
#include "native/NativeTable.h"

#include <cstdio>
#include <string>

#include "native/Jni/JavaObjects.h"
#include "native/LogTick.h"

namespace {

// Failures are logged by index, counted from 0, so changing the order changes what the numbers in
// the log mean.
constexpr bool (*g_RegisterNativesFnTable[])(JNIEnv*) = {
    registerNativeMethods,
    registerNatives_NativeIndexer,
    registerNatives_NativeSearch,
    RegisterNatives_NativeRoutingManager,
    RegisterNatives_NativeTrafficService,
    RegisterNatives_NativeSupport,
    RegisterNatives_NativeGPS,
    RegisterNatives_Nativelandmark,
    RegisterNatives_NativeMapRender,
    RegisterNatives_NativeRecent,
    RegisterNatives_NativeMapDetails,
    RegisterNatives_NativeDebug,
};

}  // namespace

// All that the library exports. A table that fails takes nothing from the others.
extern "C" JNIEXPORT jint JNICALL JNI_OnLoad(JavaVM* vm, void*) {
    BRIDGE_LOG("z48-start-load");
    JNIEnv* env = nullptr;
    // Nothing can be registered without the JNIEnv of the loading thread, so this failure ends the
    // load.
    if (vm->GetEnv(reinterpret_cast<void**>(&env), JNI_VERSION_1_4) != JNI_OK) {
        std::fputs("GetEnv failed\n", stderr);
        return JNI_ERR;
    }
    constexpr int kCount = std::size(g_RegisterNativesFnTable);
    try {
        for (int i = 0; i < kCount; ++i) {
            if (g_RegisterNativesFnTable[i](env)) continue;
            BRIDGE_LOG("Native::JNI_OnLoad(), Failed to register native methods, table %d of %d.", i, kCount);
        }
    } catch (const std::bad_alloc&) {
        // Out of memory refuses the whole library, while a table that answers false is merely
        // logged. The exception must stop here, since the caller is the virtual machine.
        return JNI_ERR;
    }
    return JNI_VERSION_1_4;
}

TRegistration RegisterTable(JNIEnv* env, const char* className, TNativeMethods methods) {
    const LocalRef<jclass> type = FindJavaClass(env, className);
    if (!type) return {};
    const jint result = env->RegisterNatives(type.Get(), methods.data(), static_cast<jint>(methods.size()));
    // RegisterNatives leaves a Java exception pending when, for example, the class lacks a method.
    // Left pending, it would disturb the JNI calls for the next table.
    ClearJavaException(env);
    return {.hasClass = true, .result = result};
}

bool RegisterLogged(JNIEnv* env, const char* function, TNativeMethods methods) {
    BRIDGE_LOG("%s()", function);
    const TRegistration registration = RegisterTable(env, kNativeClass, methods);
    if (!registration.hasClass) {
        BRIDGE_LOG("FindClass %s failed", kNativeClass);
    } else if (!registration.IsDone()) {
        BRIDGE_LOG("%s() failed nResult = %d", function, registration.result);
    }
    return registration.IsDone();
}

bool RegisterInScope(JNIEnv* env, const char* scope, TNativeMethods methods) {
    const Velmor::CLogTick log(scope);
    const TRegistration registration = RegisterTable(env, kNativeClass, methods);
    if (!registration.hasClass) {
        log.LogE("FindClass %s failed", kNativeClass);
    } else if (!registration.IsDone()) {
        log.LogE("RegisterNatives failed nResult = %d", registration.result);
    }
    return registration.IsDone();
}

// Takes the bare class name and adds the package: "Native" becomes "com/kvo/velmor/engine/Native".
// The log tag is extended by the bare name as well.
bool RegisterOnClass(JNIEnv* env, const char* className, TNativeMethods methods) {
    const std::string tag = std::string(kLogTag).append(", ").append(className);
    const std::string path = std::string("com/kvo/velmor/engine/") + className;
    __android_log_print(ANDROID_LOG_INFO, tag.c_str(), "registerNatives() for %s", className);
    const TRegistration registration = RegisterTable(env, path.c_str(), methods);
    if (registration.IsDone()) return true;

    const std::string line = Velmor::CLogTick::ToBString(
        "%s::registerNatives(), %s '%s'", className,
        registration.hasClass ? "RegisterNatives failed for" : "registration unable to find class", path.c_str());
    // The finished line goes in as an argument, not as the format, so a percent sign in it is
    // printed as it stands.
    __android_log_print(ANDROID_LOG_INFO, tag.c_str(), "%s", line.c_str());
    std::fprintf(stderr, "%s\n", line.c_str());
    return false;
}
