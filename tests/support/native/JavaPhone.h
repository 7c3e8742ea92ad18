// The Java host inside the test's own process, for what no native reaches: a started engine on a copy of the sample
// card, with a clock that the test sets.
#pragma once

#include <gtest/gtest.h>

#include <string>

#include "native/JNIEngine.h"
#include "native/Native.h"
#include "tests/support/TempFolder.h"
#include "tests/support/TestClock.h"

class JavaPhone : public testing::Test {
    template <class Result = void, class... Arguments>
    auto Call(const char* name, const char* signature, Arguments... arguments) {
        const LocalRef<jclass> type(GetEnv(), GetEnv()->GetObjectClass(m_phone.Get()));
        const jmethodID method = FindJavaMethod(GetEnv(), type.Get(), name, signature);
        return CallJavaMethod<Result>(GetEnv(), m_phone.Get(), method, arguments...);
    }

protected:
    void SetUp() override;
    void TearDown() override { Stop(); }

    int32_t Start() { return Call<jint>("start", "()I"); }
    void Stop() { Call("close", "()V"); }
    void ShowMap(int32_t width, int32_t height) { Call("showMap", "(II)V", width, height); }
    void SetInCall(bool isInCall) { Call("setInCall", "(Z)V", static_cast<jboolean>(isInCall)); }
    void Tick(int64_t milliseconds);
    // The arguments of each call since the last question: "[[16, 78], [8, 83]]".
    std::string TakeCalls(const char16_t* callback);

    static JNIEnv* GetEnv();

    TestClock m_clock;

private:
    TempFolder m_storage;
    LocalRef<jobject> m_phone;
};
