// The language that the phone is set to, and the engine's language for it.
#pragma once

#include <jni.h>

#include <optional>
#include <string>

// Codes of three letters. Among the engine's languages an empty country stands for any.
struct TLocale {
    std::string language;
    std::string country;
    bool operator==(const TLocale&) const = default;
};

// Asks Java. Nothing when a step of that fails.
std::optional<TLocale> ReadPhoneLocale(JNIEnv* env);

// American English for a language that the engine does not speak.
TLocale getZ48LanguageValue(const TLocale& phone);
