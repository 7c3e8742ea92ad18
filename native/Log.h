// The bridge's own log lines. They go straight to the phone's log, also while no engine runs.
#pragma once

#include <string_view>

#include "Platform/Core/SourceName.h"
#include "host/AndroidLog.h"

inline constexpr char kLogTag[] = "VelmorEngineCpp";

#define BRIDGE_LOG(...) __android_log_print(ANDROID_LOG_INFO, kLogTag, __VA_ARGS__)

// Answers the condition, and logs the name of what is missing when it does not hold:
//     if (!BRIDGE_ASSERT(method, "method_getFileDir")) return;
#define BRIDGE_ASSERT(condition, name) ((condition) || (LogFailedAssertion(Z48_SOURCE, __LINE__, name), false))

inline void LogFailedAssertion(std::string_view source, int line, const char* name) {
    BRIDGE_LOG("ASSERT FAILED at %.*s:%d(%s)", static_cast<int>(source.size()), source.data(), line, name);
}

// Logs where a scope begins and where it ends.
class LogBracket {
public:
    explicit LogBracket(const char* name) : m_name(name) { BRIDGE_LOG("++%s", m_name); }
    ~LogBracket() { BRIDGE_LOG("--%s", m_name); }
    LogBracket(const LogBracket&) = delete;

private:
    const char* m_name;
};
