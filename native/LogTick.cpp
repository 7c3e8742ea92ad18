/*
 * Formats the lines of a scope and sends them to Android's log under the scope's tag and name. The
 * constructor fixes the level mask and, for a timed scope, the start time, and the destructor
 * writes the closing line. The application's level passes through two tables, first in setLogLevel
 * and then in KvoLogLevelToClogTickLogLevel. Since it is read at construction, a change reaches
 * only scopes that begin later.
 */
#include "native/LogTick.h"

#include <algorithm>
#include <cstdio>

#include "Platform/Time/Clock.h"
#include "host/CallStack.h"
#include "host/LogEncoder.h"
#include "native/Jni/TString.h"
#include "native/Log.h"

void KvoLogSettings::setLogLevel(int32_t level) {
    static constexpr int32_t kLevels[] = {0, 2, 2, 3, 4};
    constexpr int32_t kErrors = 6;
    m_logLevel = level >= 0 && level < std::ssize(kLevels) ? kLevels[level] : kErrors;
}

namespace Velmor {
namespace {

// The first pass only measures and uses up its argument list, hence the copy. A format that fails
// counts as length 0 and gives an empty text. The extra byte in the second pass is the string's
// own terminator.
__attribute__((format(printf, 1, 0))) std::string Format(const char* format, va_list arguments) {
    va_list copy;
    va_copy(copy, arguments);
    std::string text(static_cast<size_t>(std::max(std::vsnprintf(nullptr, 0, format, copy), 0)), '\0');
    va_end(copy);
    std::vsnprintf(text.data(), text.size() + 1, format, arguments);
    return text;
}

android_LogPriority GetPriority(CLogTick::ELevels level) {
    switch (level) {
        case CLogTick::I:
            return ANDROID_LOG_INFO;
        case CLogTick::W:
            return ANDROID_LOG_WARN;
        case CLogTick::E:
            return ANDROID_LOG_ERROR;
        default:
            return ANDROID_LOG_DEBUG;
    }
}

}  // namespace

int64_t GetTickCount64() {
    return z48PClock::Steady() / 1000;
}

// Turns negative after 2^31 milliseconds, just under 25 days, and wraps, so it suits short
// differences rather than absolute times.
int32_t GetTickCount() {
    return static_cast<int32_t>(GetTickCount64());
}

// IsTimed reads m_flags, so that member must stay declared before m_start.
CLogTick::CLogTick(const char* tag, const char* name, uint32_t flags, uint32_t levels, bool useGlobalLevel)
    : m_flags(flags),
      m_levels(useGlobalLevel ? KvoLogLevelToClogTickLogLevel(KvoLogSettings::getLogLevel()) : levels),
      m_tag(tag),
      m_name(name),
      m_start(IsTimed() ? GetTickCount64() : 0) {
    LogEnter();
}

// Enter and leave lines follow the flags alone; the level mask doesn't hold them back.
void CLogTick::LogEnter() const {
    if (m_flags & Enter) __android_log_print(ANDROID_LOG_DEBUG, m_tag, "%s%s", m_name, m_flags & Leave ? " +\n" : "");
}

// Timed is 7 and includes the Enter and Leave bits, so all three must be set for a duration. Flags
// of 3 give the bare name here.
void CLogTick::LogLeave() const {
    if (IsTimed()) {
        const long long duration = GetTickCount64() - m_start;
        __android_log_print(ANDROID_LOG_DEBUG, m_tag, "%s - %lld ms\n", m_name, duration);
    } else if (m_flags & Leave) {
        __android_log_print(ANDROID_LOG_DEBUG, m_tag, "%s", m_name);
    }
}

// The mask is tested first, so a line that is held back costs no formatting. If encoding fails,
// only the name is written, never the plain text.
__attribute__((format(printf, 4, 0))) void CLogTick::Write(ELevels level, EForm form, const char* format,
                                                           va_list arguments) const {
    if (!(m_levels & level)) return;
    const std::string text = Format(format, arguments);
    __android_log_print(GetPriority(level), m_tag, "%s %s", m_name,
                        (form == EForm::Encoded ? Encode(text) : text).c_str());
}

// Variable arguments can only be taken in the function that got them.
#define DEFINE_LOG(function, level, form)                    \
    void CLogTick::function(const char* format, ...) const { \
        va_list arguments;                                   \
        va_start(arguments, format);                         \
        Write(level, EForm::form, format, arguments);        \
        va_end(arguments);                                   \
    }
DEFINE_LOG(LogD, D, Plain)
DEFINE_LOG(LogI, I, Plain)
DEFINE_LOG(LogW, W, Plain)
DEFINE_LOG(LogE, E, Plain)
DEFINE_LOG(LogDEncode, D, Encoded)
DEFINE_LOG(LogIEncode, I, Encoded)
DEFINE_LOG(LogWEncode, W, Encoded)
DEFINE_LOG(LogEEncode, E, Encoded)
#undef DEFINE_LOG

uint32_t CLogTick::KvoLogLevelToClogTickLogLevel(int32_t level) {
    static constexpr ELevels kLevels[] = {V, E, D, I, W};
    return level >= 0 && level < std::ssize(kLevels) ? kLevels[level] : E;
}

// The answer is empty both for an empty text and after a failure; only the failure is logged.
std::string CLogTick::Encode(const std::string& text) {
    if (text.empty()) return {};
    std::string encoded(encode_length(text.size()), '\0');
    if (encode(text.data(), text.size(), encoded.data(), encoded.size()) >= 0) return encoded;
    BRIDGE_LOG("encode return failed");
    return {};
}

std::string CLogTick::ToBString(const char* format, ...) {
    va_list arguments;
    va_start(arguments, format);
    std::string text = Format(format, arguments);
    va_end(arguments);
    return text;
}

std::string CLogTick::ToBStringEncode(const char* format, ...) {
    va_list arguments;
    va_start(arguments, format);
    const std::string text = Format(format, arguments);
    va_end(arguments);
    return Encode(text);
}

// Null gives an empty text. Both halves of a surrogate pair go, so an emoji between A and B leaves
// "AB". With a count of 0 or more, that many units must be readable, since a zero among them
// doesn't end the text.
std::string CLogTick::NewBString(const char16_t* text, int32_t count) {
    if (!text) return {};
    std::u16string units = count < 0 ? std::u16string(text) : std::u16string(text, static_cast<size_t>(count));
    std::erase_if(units, [](char16_t unit) { return unit >= 0xD800 && unit <= 0xDFFF; });
    return z48Api::ToUtf8(units);
}

void CLogTick::DumpCallstack(const char* prefix) {
    constexpr int32_t kOwnFrames = 2, kMaxFrames = 31;
    android::CallStack stack;
    stack.update(kOwnFrames, kMaxFrames);
    stack.dump(prefix ? prefix : DEFAULT_TAG);
}

}  // namespace Velmor
