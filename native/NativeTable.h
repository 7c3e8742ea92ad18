// The tables through which Java finds the natives. Each lies in the source of its domain:
//
//     const JNINativeMethod methods[] = {NATIVE(VelmorPanMap, "(II)V")};  // the function jni_VelmorPanMap
//
// A signature that does not fit its function does not compile.
#pragma once

#include <jni.h>

#include <new>
#include <span>

#include "Platform/Api/ApiResult.h"
#include "native/Jni/JavaSignature.h"
#include "native/Log.h"
#include "native/Native.h"

#define NATIVE(name, signature) NATIVE_AS(#name, signature, jni_##name)
#define NATIVE_AS(name, signature, function) TNativeEntry<function>::Describe(name, signature)

// What Java calls in place of the native itself: no C++ exception may fly into the virtual machine.
template <auto Function>
struct TNativeEntry;

template <class Result, class... Arguments, Result (*Function)(JNIEnv*, jclass, Arguments...)>
struct TNativeEntry<Function> {
    struct TSignature {
        consteval TSignature(const char* signature) : text(signature) {
            if (!JavaSignature::Fits<Result, Arguments...>(text)) JavaSignature::DoesNotFit();
        }
        const char* text;
    };

    static JNINativeMethod Describe(const char* name, TSignature signature) {
        return {const_cast<char*>(name), const_cast<char*>(signature.text), reinterpret_cast<void*>(&Call)};
    }

    static Result JNICALL Call(JNIEnv* env, jclass type, Arguments... arguments) {
        const NativeCall call;
        try {
            return Function(env, type, arguments...);
        } catch (const std::bad_alloc&) {
            BRIDGE_LOG("Out of memory");
        }
        if constexpr (std::is_same_v<Result, jint>) {
            return z48Api::KOutOfMemory;
        } else {
            return Result();
        }
    }
};

using TNativeMethods = std::span<const JNINativeMethod>;

// These register a table and answer whether that worked. They differ in what they log.
// On the class Native: with the name of the table's function, or in a scope of that name.
bool RegisterLogged(JNIEnv* env, const char* function, TNativeMethods methods);
bool RegisterInScope(JNIEnv* env, const char* scope, TNativeMethods methods);
// On another class of its package.
bool RegisterOnClass(JNIEnv* env, const char* className, TNativeMethods methods);

struct TRegistration {
    bool hasClass = false;
    jint result = JNI_ERR;

    bool IsDone() const { return result >= 0; }
};
// Logs nothing.
TRegistration RegisterTable(JNIEnv* env, const char* className, TNativeMethods methods);

// The twelve tables, in the order of their registration.
bool registerNativeMethods(JNIEnv* env);
bool registerNatives_NativeIndexer(JNIEnv* env);
bool registerNatives_NativeSearch(JNIEnv* env);
bool RegisterNatives_NativeRoutingManager(JNIEnv* env);
bool RegisterNatives_NativeTrafficService(JNIEnv* env);
bool RegisterNatives_NativeSupport(JNIEnv* env);
bool RegisterNatives_NativeGPS(JNIEnv* env);
bool RegisterNatives_Nativelandmark(JNIEnv* env);
bool RegisterNatives_NativeMapRender(JNIEnv* env);
bool RegisterNatives_NativeRecent(JNIEnv* env);
bool RegisterNatives_NativeMapDetails(JNIEnv* env);
bool RegisterNatives_NativeDebug(JNIEnv* env);

// These go into the first table, behind the natives of the engine itself.
TNativeMethods GetSettingsNatives();
TNativeMethods GetStoreNatives();
