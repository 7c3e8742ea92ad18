#include "native/Jni/JavaObjects.h"

#include <string>

static_assert(sizeof(jchar) == sizeof(char16_t));

namespace {

template <class Array, class Element>
std::vector<Element> ReadArray(JNIEnv* env, Array array, void (JNIEnv::*read)(Array, jsize, jsize, Element*)) {
    const jsize length = array ? env->GetArrayLength(array) : 0;
    std::vector<Element> elements(static_cast<size_t>(length));
    if (length > 0) (env->*read)(array, 0, length, elements.data());
    return elements;
}

}  // namespace

bool ClearJavaException(JNIEnv* env) {
    if (!env->ExceptionCheck()) return false;
    env->ExceptionDescribe();
    env->ExceptionClear();
    return true;
}

LocalRef<jclass> FindJavaClass(JNIEnv* env, const char* name) {
    return TakeLocal(env, env->FindClass(name));
}

jmethodID FindJavaMethod(JNIEnv* env, jclass type, const char* name, const char* signature) {
    const jmethodID method = type ? env->GetMethodID(type, name, signature) : nullptr;
    ClearJavaException(env);
    return method;
}

LocalRef<jstring> NewJavaString(JNIEnv* env, const z48Api::IString& text) {
    return TakeLocal(env, env->NewString(reinterpret_cast<const jchar*>(text.GetData()), text.GetLength()));
}

bool ReadJavaString(JNIEnv* env, jstring string, z48Api::IString& text) {
    if (!string) return false;
    // Java's own characters do not end in a zero.
    const jsize length = env->GetStringLength(string);
    std::u16string units(static_cast<size_t>(length), u'\0');
    env->GetStringRegion(string, 0, length, reinterpret_cast<jchar*>(units.data()));
    if (ClearJavaException(env)) return false;
    ThrowIfOutOfMemory(text.Assign(units.c_str(), length));
    return true;
}

z48Api::TString ReadJavaString(JNIEnv* env, jstring string) {
    z48Api::TString text;
    ReadJavaString(env, string, text);
    return text;
}

std::vector<jint> ReadJavaArray(JNIEnv* env, jintArray array) {
    return ReadArray(env, array, &JNIEnv::GetIntArrayRegion);
}

std::vector<jboolean> ReadJavaArray(JNIEnv* env, jbooleanArray array) {
    return ReadArray(env, array, &JNIEnv::GetBooleanArrayRegion);
}

std::vector<jdouble> ReadJavaArray(JNIEnv* env, jdoubleArray array) {
    return ReadArray(env, array, &JNIEnv::GetDoubleArrayRegion);
}

jmethodID JavaClass::FindMethod(const char* name, const char* signature) const {
    const jmethodID method = m_class ? m_env->GetStaticMethodID(Get(), name, signature) : nullptr;
    ClearJavaException(m_env);
    return method;
}

jfieldID JavaClass::FindField(const char* name, const char* signature) const {
    const jfieldID field = m_class ? m_env->GetStaticFieldID(Get(), name, signature) : nullptr;
    ClearJavaException(m_env);
    return field;
}
