// Java's bundles, in which commands and results cross the boundary, and its strings. A bundle stays on its thread,
// which is the engine's unless a native needs no engine.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "native/Jni/JavaObjects.h"

class JNIBundle {
public:
    // At each start of the engine. Before the first, nothing is put and numbers are read as -1.
    static bool Init(JNIEnv* env);

    // A new, empty one.
    JNIBundle();
    // Null holds nothing and takes nothing.
    explicit JNIBundle(jobject bundle);

    jobject GetBundle() const { return m_pBundle.Get(); }

    using IString = z48Api::IString;
    bool ContainsKey(const IString& key) const;
    // The value stays as it was when there is no such text.
    void GetString(const IString& key, IString& value) const;
    // These answer 0, false or nothing for a missing key.
    int32_t GetInt(const IString& key) const;
    int64_t GetLong(const IString& key) const;
    double GetDouble(const IString& key) const;
    bool GetBoolean(const IString& key) const;
    std::vector<int32_t> GetIntArray(const IString& key) const;

    void SetString(const IString& key, const IString& value);
    void SetInt(const IString& key, int32_t value);
    void SetLong(const IString& key, int64_t value);
    void SetDouble(const IString& key, double value);
    void SetBoolean(const IString& key, bool value);
    void SetBundle(const IString& key, const JNIBundle& value);
    // The reference to the array stays the caller's.
    void SetIntArray(const IString& key, jintArray value);
    void SetDoubleArray(const IString& key, jdoubleArray value);
    void SetStringArray(const IString& key, jobjectArray value);
    void SetByteArray(const IString& key, std::span<const uint8_t> bytes);

private:
    template <class Result = void, class... Value>
    auto Call(jmethodID method, const IString& key, Value... value) const;
    static bool IsReady();

    GlobalRef<jobject> m_pBundle;
};

// Null is an empty text.
class JNIString {
public:
    static void Init(JNIEnv* env) { m_pEnv = env; }

    explicit JNIString(jstring string) : m_string(MakeGlobal(m_pEnv, string)) {}

    // UTF-8, as long as this object lives.
    const char* GetString();
    void GetIString(z48Api::IString& text) const;

private:
    static inline JNIEnv* m_pEnv = nullptr;

    GlobalRef<jstring> m_string;
    std::optional<std::string> m_utf8;
};
