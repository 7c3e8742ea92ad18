#include "native/Jni/JNIBundle.h"

#include "Platform/Core/Numbers.h"
#include "native/Jni/TString.h"
#include "native/Log.h"

namespace {

// Kept for the life of the process.
JavaVM* g_vm = nullptr;
jclass g_class = nullptr;

// Of this thread, which need not be that of the last engine. Null before the first.
JNIEnv* GetEnv() {
    void* env = nullptr;
    if (g_vm) g_vm->GetEnv(&env, JNI_VERSION_1_4);
    return static_cast<JNIEnv*>(env);
}

struct TMethods {
    jmethodID Find(const char* name, const char* signature) {
        return FindJavaMethod(GetEnv(), g_class, name, signature);
    }

    jmethodID construct = Find("<init>", "()V");
    jmethodID containsKey = Find("containsKey", "(Ljava/lang/String;)Z");
    jmethodID getString = Find("getString", "(Ljava/lang/String;)Ljava/lang/String;");
    jmethodID getInt = Find("getInt", "(Ljava/lang/String;)I");
    jmethodID getBoolean = Find("getBoolean", "(Ljava/lang/String;)Z");
    jmethodID putString = Find("putString", "(Ljava/lang/String;Ljava/lang/String;)V");
    jmethodID putInt = Find("putInt", "(Ljava/lang/String;I)V");
    jmethodID putBoolean = Find("putBoolean", "(Ljava/lang/String;Z)V");
    jmethodID putBundle = Find("putBundle", "(Ljava/lang/String;Landroid/os/Bundle;)V");
    jmethodID putLong = Find("putLong", "(Ljava/lang/String;J)V");
    jmethodID getLong = Find("getLong", "(Ljava/lang/String;)J");
    jmethodID putIntArray = Find("putIntArray", "(Ljava/lang/String;[I)V");
    jmethodID putDoubleArray = Find("putDoubleArray", "(Ljava/lang/String;[D)V");
    jmethodID putStringArray = Find("putStringArray", "(Ljava/lang/String;[Ljava/lang/String;)V");
    jmethodID putByteArray = Find("putByteArray", "(Ljava/lang/String;[B)V");
    jmethodID putDouble = Find("putDouble", "(Ljava/lang/String;D)V");
    jmethodID getDouble = Find("getDouble", "(Ljava/lang/String;)D");
    jmethodID getIntArray = Find("getIntArray", "(Ljava/lang/String;)[I");
};
std::optional<TMethods> g_methods;  // from the first start on

}  // namespace

bool JNIBundle::Init(JNIEnv* env) {
    env->GetJavaVM(&g_vm);
    if (!g_class) g_class = MakeGlobal(env, FindJavaClass(env, "android/os/Bundle").Get()).Detach();
    const TMethods& methods = g_methods.emplace();
    if (!BRIDGE_ASSERT(g_class, "pClazz") || !BRIDGE_ASSERT(methods.containsKey, "m_MethodContainsKey") ||
        !BRIDGE_ASSERT(methods.putString, "m_MethodSetString") || !BRIDGE_ASSERT(methods.putInt, "m_MethodSetInt") ||
        !BRIDGE_ASSERT(methods.getIntArray, "m_MethodGetIntArray")) {
        return false;
    }
    BRIDGE_LOG("JNIBundle::Init %p %p %p", static_cast<void*>(methods.containsKey),
               static_cast<void*>(methods.putString), static_cast<void*>(methods.putInt));
    return true;
}

bool JNIBundle::IsReady() {
    return BRIDGE_ASSERT(GetEnv(), "m_pEnv");
}

JNIBundle::JNIBundle() {
    if (!IsReady() || !BRIDGE_ASSERT(g_methods->construct, "methodCons")) return;
    JNIEnv* const env = GetEnv();
    m_pBundle = MakeGlobal(env, TakeLocal(env, env->NewObject(g_class, g_methods->construct)).Get());
    static_cast<void>(BRIDGE_ASSERT(m_pBundle, "m_pBundle"));
}

JNIBundle::JNIBundle(jobject bundle) {
    if (bundle && IsReady()) m_pBundle = MakeGlobal(GetEnv(), bundle);
}

template <class Result, class... Value>
auto JNIBundle::Call(jmethodID method, const IString& key, Value... value) const {
    JNIEnv* const env = GetEnv();
    const LocalRef<jstring> name = NewJavaString(env, key);
    const jobject bundle = BRIDGE_ASSERT(name, "jsName") ? GetBundle() : nullptr;
    return CallJavaMethod<Result>(env, bundle, method, name.Get(), value...);
}

bool JNIBundle::ContainsKey(const IString& key) const {
    return IsReady() && Call<bool>(g_methods->containsKey, key);
}

void JNIBundle::GetString(const IString& key, IString& value) const {
    if (IsReady()) ReadJavaString(GetEnv(), Call<jstring>(g_methods->getString, key).Get(), value);
}

int32_t JNIBundle::GetInt(const IString& key) const {
    return IsReady() ? Call<jint>(g_methods->getInt, key) : -1;
}

int64_t JNIBundle::GetLong(const IString& key) const {
    return IsReady() ? Call<jlong>(g_methods->getLong, key) : -1;
}

double JNIBundle::GetDouble(const IString& key) const {
    return IsReady() ? Call<jdouble>(g_methods->getDouble, key) : -1;
}

bool JNIBundle::GetBoolean(const IString& key) const {
    return IsReady() && Call<bool>(g_methods->getBoolean, key);
}

std::vector<int32_t> JNIBundle::GetIntArray(const IString& key) const {
    if (!IsReady()) return {};
    const LocalRef<jintArray> array = Call<jintArray>(g_methods->getIntArray, key);
    std::vector<int32_t> values = ReadJavaArray(GetEnv(), array.Get());
    if (array) {
        BRIDGE_LOG("JNIBundle::GetIntArray len=%d", static_cast<int>(values.size()));
    } else {
        BRIDGE_LOG("JNIBundle::GetIntArray no such key %s", z48Api::ToUtf8(key).c_str());
    }
    return values;
}

void JNIBundle::SetString(const IString& key, const IString& value) {
    if (!IsReady()) return;
    const LocalRef<jstring> text = NewJavaString(GetEnv(), value);
    if (BRIDGE_ASSERT(text, "jsValue")) Call(g_methods->putString, key, text.Get());
}

void JNIBundle::SetInt(const IString& key, int32_t value) {
    if (IsReady()) Call(g_methods->putInt, key, value);
}

void JNIBundle::SetLong(const IString& key, int64_t value) {
    if (IsReady()) Call(g_methods->putLong, key, value);
}

void JNIBundle::SetDouble(const IString& key, double value) {
    if (IsReady()) Call(g_methods->putDouble, key, value);
}

void JNIBundle::SetBoolean(const IString& key, bool value) {
    if (IsReady()) Call(g_methods->putBoolean, key, value);
}

void JNIBundle::SetBundle(const IString& key, const JNIBundle& value) {
    if (IsReady()) Call(g_methods->putBundle, key, value.GetBundle());
}

void JNIBundle::SetIntArray(const IString& key, jintArray value) {
    if (IsReady()) Call(g_methods->putIntArray, key, value);
}

void JNIBundle::SetDoubleArray(const IString& key, jdoubleArray value) {
    if (IsReady()) Call(g_methods->putDoubleArray, key, value);
}

void JNIBundle::SetStringArray(const IString& key, jobjectArray value) {
    if (IsReady()) Call(g_methods->putStringArray, key, value);
}

void JNIBundle::SetByteArray(const IString& key, std::span<const uint8_t> bytes) {
    const LogBracket bracket("SetByteArray");
    if (!IsReady()) return;
    JNIEnv* const env = GetEnv();
    const jsize count = z48Saturate<jsize>(bytes.size());
    const LocalRef<jbyteArray> array = TakeLocal(env, env->NewByteArray(count));
    if (!array) return;
    if (count > 0) env->SetByteArrayRegion(array.Get(), 0, count, reinterpret_cast<const jbyte*>(bytes.data()));
    Call(g_methods->putByteArray, key, array.Get());
}

const char* JNIString::GetString() {
    if (!m_utf8) {
        const jstring string = m_string.Get();
        m_utf8.emplace(string ? static_cast<size_t>(m_pEnv->GetStringUTFLength(string)) : 0, '\0');
        if (string) m_pEnv->GetStringUTFRegion(string, 0, m_pEnv->GetStringLength(string), m_utf8->data());
    }
    return m_utf8->c_str();
}

void JNIString::GetIString(z48Api::IString& text) const {
    if (!ReadJavaString(m_pEnv, m_string.Get(), text)) ThrowIfOutOfMemory(text.Assign(nullptr, 0));
    BRIDGE_LOG("JNIString::GetIString len:%d ", text.GetLength());
}
