// Lets the compiler compare the signature of a Java method, "(ILjava/lang/String;)Z", with C++ types. The virtual
// machine can't: it would read the arguments from the wrong registers.
#pragma once

#include <jni.h>

#include <string_view>
#include <type_traits>

namespace JavaSignature {

// How the name of a type that fits begins.
template <class T>
constexpr std::string_view GetPrefix() {
    if (std::is_void_v<T>) return "V";
    if (std::is_same_v<T, jboolean> || std::is_same_v<T, bool>) return "Z";
    if (std::is_same_v<T, jint>) return "I";
    if (std::is_same_v<T, jlong>) return "J";
    if (std::is_same_v<T, jdouble>) return "D";
    if (std::is_same_v<T, jstring>) return "Ljava/lang/String;";
    if (std::is_same_v<T, jobject>) return "L";
    if (std::is_same_v<T, jbooleanArray>) return "[Z";
    if (std::is_same_v<T, jintArray>) return "[I";
    if (std::is_same_v<T, jlongArray>) return "[J";
    if (std::is_same_v<T, jdoubleArray>) return "[D";
    if (std::is_same_v<T, jobjectArray>) return "[L";
    return "?";
}

// Takes the name of one type, or a bracket, from the front.
constexpr bool Take(std::string_view& rest, std::string_view prefix) {
    if (!rest.starts_with(prefix)) return false;
    rest.remove_prefix(prefix.ends_with('L') ? rest.find(';') + 1 : prefix.size());
    return true;
}

template <class Result, class... Arguments>
constexpr bool Fits(std::string_view signature) {
    return Take(signature, "(") && (Take(signature, GetPrefix<Arguments>()) && ...) && Take(signature, ")") &&
           Take(signature, GetPrefix<Result>()) && signature.empty();
}

// Not defined: the compiler stops where a constant expression calls it.
void DoesNotFit();

}  // namespace JavaSignature
