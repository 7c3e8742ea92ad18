// Java's objects as the bridge holds and calls them.
//
// Nothing here leaves a Java exception pending: what a lookup or a called method throws is logged and cleared, and the
// result is then null, 0 or false. An environment serves one thread only, and so does whatever was made with it.
#pragma once

#include <jni.h>

#include <type_traits>
#include <utility>
#include <vector>

#include "native/Jni/TString.h"

// Answers whether there was one.
bool ClearJavaException(JNIEnv* env);

// Owns a reference; may be null.
template <class T, void (JNIEnv::*Delete)(jobject)>
class JavaRef {
public:
    JavaRef() = default;
    JavaRef(JNIEnv* env, jobject object) : m_env(env), m_object(static_cast<T>(object)) {}
    JavaRef(JavaRef&& other) noexcept : m_env(other.m_env), m_object(other.Detach()) {}
    JavaRef& operator=(JavaRef other) noexcept {
        std::swap(m_env, other.m_env);
        std::swap(m_object, other.m_object);
        return *this;
    }
    ~JavaRef() {
        if (m_object) (m_env->*Delete)(m_object);
    }

    T Get() const { return m_object; }
    explicit operator bool() const { return m_object; }
    // To return it to Java.
    T Detach() { return std::exchange(m_object, nullptr); }

private:
    JNIEnv* m_env = nullptr;
    T m_object = nullptr;
};

// Good until the running native returns. A tick may call Java any number of times, so none is left to pile up.
template <class T>
using LocalRef = JavaRef<T, &JNIEnv::DeleteLocalRef>;
template <class T>
using GlobalRef = JavaRef<T, &JNIEnv::DeleteGlobalRef>;

// Takes what an operation of the environment has just answered.
template <class T>
LocalRef<T> TakeLocal(JNIEnv* env, T object) {
    if (!object) ClearJavaException(env);
    return {env, object};
}

template <class T>
GlobalRef<T> MakeGlobal(JNIEnv* env, T object) {
    return {env, object ? env->NewGlobalRef(object) : nullptr};
}

LocalRef<jclass> FindJavaClass(JNIEnv* env, const char* name);
jmethodID FindJavaMethod(JNIEnv* env, jclass type, const char* name, const char* signature);

LocalRef<jstring> NewJavaString(JNIEnv* env, const z48Api::IString& text);
// False for null, which leaves the text as it was.
bool ReadJavaString(JNIEnv* env, jstring string, z48Api::IString& text);
// Null is empty.
z48Api::TString ReadJavaString(JNIEnv* env, jstring string);

// Null is empty.
std::vector<jint> ReadJavaArray(JNIEnv* env, jintArray array);
std::vector<jboolean> ReadJavaArray(JNIEnv* env, jbooleanArray array);
std::vector<jdouble> ReadJavaArray(JNIEnv* env, jdoubleArray array);

// Makes the call of a Java method and looks at its outcome. Objects come back as a LocalRef.
template <class Result, class Call>
auto CallJava(JNIEnv* env, bool isPossible, Call call) {
    if constexpr (std::is_void_v<Result>) {
        if (!isPossible) return;
        call();
        ClearJavaException(env);
    } else {
        auto result = isPossible ? call() : decltype(call()){};
        if (isPossible && ClearJavaException(env)) result = {};
        if constexpr (std::is_pointer_v<Result>) {
            return LocalRef<Result>(env, result);
        } else {
            return result;
        }
    }
}

// Does nothing without the object or the method.
template <class Result = void, class... Arguments>
auto CallJavaMethod(JNIEnv* env, jobject object, jmethodID method, Arguments... arguments) {
    return CallJava<Result>(env, object && method, [&] {
        if constexpr (std::is_void_v<Result>) {
            env->CallVoidMethod(object, method, arguments...);
        } else if constexpr (std::is_same_v<Result, bool>) {
            return env->CallBooleanMethod(object, method, arguments...) != JNI_FALSE;
        } else if constexpr (std::is_same_v<Result, jint>) {
            return env->CallIntMethod(object, method, arguments...);
        } else if constexpr (std::is_same_v<Result, jlong>) {
            return env->CallLongMethod(object, method, arguments...);
        } else if constexpr (std::is_same_v<Result, jdouble>) {
            return env->CallDoubleMethod(object, method, arguments...);
        } else {
            return env->CallObjectMethod(object, method, arguments...);
        }
    });
}

// A class and its static members. Without the class it has no members.
class JavaClass {
public:
    JavaClass(JNIEnv* env, jclass type) : m_env(env), m_class(MakeGlobal(env, type)) {}
    JavaClass(JNIEnv* env, const char* name) : JavaClass(env, FindJavaClass(env, name).Get()) {}

    JNIEnv* GetEnv() const { return m_env; }
    jclass Get() const { return m_class.Get(); }

    jmethodID FindMethod(const char* name, const char* signature) const;
    jfieldID FindField(const char* name, const char* signature) const;

    // Does nothing without the method.
    template <class Result = void, class... Arguments>
    auto Call(jmethodID method, Arguments... arguments) const {
        return CallJava<Result>(m_env, method != nullptr, [&] {
            if constexpr (std::is_void_v<Result>) {
                m_env->CallStaticVoidMethod(Get(), method, arguments...);
            } else if constexpr (std::is_same_v<Result, bool>) {
                return m_env->CallStaticBooleanMethod(Get(), method, arguments...) != JNI_FALSE;
            } else if constexpr (std::is_same_v<Result, jint>) {
                return m_env->CallStaticIntMethod(Get(), method, arguments...);
            } else {
                return m_env->CallStaticObjectMethod(Get(), method, arguments...);
            }
        });
    }

private:
    JNIEnv* m_env;
    GlobalRef<jclass> m_class;
};
