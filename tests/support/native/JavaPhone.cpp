/*
 * Runs the engine behind Java's Phone class for a test. SetUp copies the sample card, builds a
 * Phone on it and starts it. The wrappers then call the object's methods by name and JNI
 * signature, and TearDown closes it. One Java machine serves all tests of the process, while
 * storage and phone belong to a single test.
 */
#include "tests/support/native/JavaPhone.h"

#include <filesystem>

#include "tests/support/card/ReadyCard.h"

// Java handles segmentation faults of its own, and does not free what it keeps until the end.
extern "C" JNIEXPORT const char* __asan_default_options() {
    return "detect_leaks=0:handle_segv=0";
}

// Under this name Java finds the library in the program itself.
extern "C" JNIEXPORT jint JNI_OnLoad_VelmorEngine(JavaVM* vm, void* reserved) {
    // A library linked into the program must report at least version 1.8, or Java refuses it. So
    // the 1.4 that JNI_OnLoad gives on success is exchanged, and any other result counts as a
    // failure.
    return JNI_OnLoad(vm, reserved) == JNI_VERSION_1_4 ? JNI_VERSION_1_8 : JNI_ERR;
}

JNIEnv* JavaPhone::GetEnv() {
    // Made at the first call and kept, since a process can't create a second Java machine. The
    // environment is valid only on the thread that made that first call.
    static JNIEnv* const env = [] {
        std::string texts[] = {"-Xcheck:jni",
                               "-Xint",
                               "-XX:+UseSerialGC",
                               "-XX:-UsePerfData",
                               "-Djava.class.path=" JAVA_HOST "/velmor_host.jar",
                               "-Djava.library.path=" JAVA_HOST};
        std::vector<JavaVMOption> options;
        // The options point into the texts, which therefore have to outlive JNI_CreateJavaVM.
        for (std::string& text : texts) options.push_back({text.data(), nullptr});
        JavaVMInitArgs arguments{JNI_VERSION_1_8, static_cast<jint>(options.size()), options.data(), JNI_FALSE};
        JavaVM* vm = nullptr;
        void* created = nullptr;
        if (JNI_CreateJavaVM(&vm, &created, &arguments) != JNI_OK) std::abort();
        return static_cast<JNIEnv*>(created);
    }();
    return env;
}

void JavaPhone::SetUp() {
    // The recursive copy makes only the last folder of its target, so the parent must exist
    // before.
    std::filesystem::create_directories(m_storage / ".data");
    std::filesystem::copy(GetSampleCardPath(), m_storage / ".data/navigator", std::filesystem::copy_options::recursive);

    JNIEnv* env = GetEnv();
    const JavaClass paths(env, "java/nio/file/Path"), phones(env, "com/kvo/velmor/host/Phone");
    // Path.of takes variable arguments, which JNI passes as an array, here an empty one.
    const auto path = paths.Call<jobject>(
        paths.FindMethod("of", "(Ljava/lang/String;[Ljava/lang/String;)Ljava/nio/file/Path;"),
        NewJavaString(env, z48Api::TString(m_storage.Path())).Get(),
        TakeLocal(env, env->NewObjectArray(0, FindJavaClass(env, "java/lang/String").Get(), nullptr)).Get());
    const jmethodID construct = FindJavaMethod(env, phones.Get(), "<init>", "(Ljava/nio/file/Path;)V");
    m_phone = TakeLocal(env, env->NewObject(phones.Get(), construct, path.Get()));
    // If this fails, the test's body is skipped but TearDown still runs, so m_phone must be set by
    // now.
    ASSERT_EQ(Start(), KEngineRunning);
}

void JavaPhone::Tick(int64_t milliseconds) {
    m_clock.AdvanceMs(milliseconds);
    GetEngine()->NotifyListener();
}

std::string JavaPhone::TakeCalls(const char16_t* callback) {
    JNIEnv* env = GetEnv();
    const auto calls = Call<jobject>("takeCalls", "(Ljava/lang/String;)Ljava/util/List;",
                                     NewJavaString(env, z48Api::TString(callback)).Get());
    const jmethodID toArray =
        FindJavaMethod(env, FindJavaClass(env, "java/util/List").Get(), "toArray", "()[Ljava/lang/Object;");
    // deepToString also writes out arrays within the array, where a plain toString would show only
    // their type and hash.
    const JavaClass arrays(env, "java/util/Arrays");
    const auto text = arrays.Call<jstring>(arrays.FindMethod("deepToString", "([Ljava/lang/Object;)Ljava/lang/String;"),
                                           CallJavaMethod<jobject>(env, calls.Get(), toArray).Get());
    z48Api::TString result;
    ReadJavaString(env, text.Get(), result);
    return ToUtf8(result);
}
