// Java's arrays of one value of each item in a row.
//
//     const auto names = NewJavaArray(env, events, &TEvent::name, [](const char* cause) { BRIDGE_LOG("%s", cause); });
//
// Null when Java has no memory for it. A text that an item does not have is null in the array.
#pragma once

#include <functional>
#include <optional>
#include <ranges>

#include "native/Jni/JavaObjects.h"

template <class Element>
struct TJavaArray;

template <>
struct TJavaArray<jint> {
    static constexpr auto kMake = &JNIEnv::NewIntArray;
    static constexpr auto kFill = &JNIEnv::SetIntArrayRegion;
    static constexpr char kFailure[] = "NewIntArray failed";
};

template <>
struct TJavaArray<jlong> {
    static constexpr auto kMake = &JNIEnv::NewLongArray;
    static constexpr auto kFill = &JNIEnv::SetLongArrayRegion;
    static constexpr char kFailure[] = "NewLongArray failed";
};

template <>
struct TJavaArray<jdouble> {
    static constexpr auto kMake = &JNIEnv::NewDoubleArray;
    static constexpr auto kFill = &JNIEnv::SetDoubleArrayRegion;
    static constexpr auto& kFailure = TJavaArray<jint>::kFailure;  // the log knows one kind of numbers that short
};

inline const z48Api::TString* FindText(const z48Api::TString& text) {
    return &text;
}
inline const z48Api::TString* FindText(const std::optional<z48Api::TString>& text) {
    return text ? &*text : nullptr;
}

template <class Items, class Get, class Fail>
auto NewJavaArray(JNIEnv* env, const Items& items, Get get, Fail fail) {
    using TValue = std::decay_t<std::invoke_result_t<Get, const std::ranges::range_value_t<Items>&>>;
    const auto count = static_cast<jsize>(std::size(items));
    if constexpr (std::is_arithmetic_v<TValue>) {
        using TArray = TJavaArray<TValue>;
        std::vector<TValue> values;
        for (const auto& item : items) values.push_back(std::invoke(get, item));
        auto array = TakeLocal(env, (env->*TArray::kMake)(count));
        if (array) {
            (env->*TArray::kFill)(array.Get(), 0, count, values.data());
        } else {
            fail(TArray::kFailure);
        }
        return array;
    } else {
        LocalRef<jobjectArray> array;
        if (const auto type = FindJavaClass(env, "java/lang/String")) {
            array = TakeLocal(env, env->NewObjectArray(count, type.Get(), nullptr));
        }
        if (!array) {
            fail("NewObjectArray failed");
            return array;
        }
        for (jsize i = 0; const auto& item : items) {
            if (const z48Api::TString* text = FindText(std::invoke(get, item))) {
                const LocalRef<jstring> own = NewJavaString(env, *text);
                if (!own) {
                    fail("NewString in for loop failed");
                    return LocalRef<jobjectArray>();
                }
                env->SetObjectArrayElement(array.Get(), i, own.Get());
            }
            ++i;
        }
        return array;
    }
}
