// The logger of one scope: its lines begin with the scope's name and pass only at the level that the application chose.
#pragma once

#include <atomic>
#include <cstdarg>
#include <cstdint>
#include <string>

// The level that the application gave with its last start request.
class KvoLogSettings {
public:
    static void setLogLevel(int32_t level);
    static int32_t getLogLevel() { return m_logLevel; }

private:
    static inline std::atomic<int32_t> m_logLevel = 0;
};

namespace Velmor {

// Milliseconds of the steady clock, and their low 32 bits.
int64_t GetTickCount64();
int32_t GetTickCount();

#define VELMOR_PRINTF(format_index) __attribute__((format(printf, format_index, format_index + 1)))

class CLogTick {
public:
    static constexpr char DEFAULT_TAG[] = "VelmorEngine";

    // Which lines the scope writes by itself.
    enum EFlags : uint32_t { Silent = 0, Enter = 1, Leave = 2, Timed = 7 };
    enum ELevels : uint32_t { V = 1, D = 2, I = 4, W = 8, E = 16, AllLevels = 31 };

    // The texts must outlive the scope. With useGlobalLevel the application's level counts in place of the levels.
    explicit CLogTick(const char* name, uint32_t flags = Silent, uint32_t levels = AllLevels,
                      bool useGlobalLevel = true)
        : CLogTick(DEFAULT_TAG, name, flags, levels, useGlobalLevel) {}
    CLogTick(const char* tag, const char* name, uint32_t flags, uint32_t levels, bool useGlobalLevel);
    ~CLogTick() { LogLeave(); }
    CLogTick(const CLogTick&) = delete;

    void LogD(const char* format, ...) const VELMOR_PRINTF(2);
    void LogI(const char* format, ...) const VELMOR_PRINTF(2);
    void LogW(const char* format, ...) const VELMOR_PRINTF(2);
    void LogE(const char* format, ...) const VELMOR_PRINTF(2);
    // For what the log shall not show at a glance, such as the user's position.
    void LogDEncode(const char* format, ...) const VELMOR_PRINTF(2);
    void LogIEncode(const char* format, ...) const VELMOR_PRINTF(2);
    void LogWEncode(const char* format, ...) const VELMOR_PRINTF(2);
    void LogEEncode(const char* format, ...) const VELMOR_PRINTF(2);

    // The one level that is written; those above it are not.
    static uint32_t KvoLogLevelToClogTickLogLevel(int32_t level);
    static std::string Encode(const std::string& text);
    static std::string ToBString(const char* format, ...) VELMOR_PRINTF(1);
    static std::string ToBStringEncode(const char* format, ...) VELMOR_PRINTF(1);
    // As UTF-8 without the surrogates. A negative count takes the text up to its zero.
    static std::string NewBString(const char16_t* text, int32_t count = -1);
    // Null takes the default tag.
    static void DumpCallstack(const char* prefix);

private:
    enum class EForm { Plain, Encoded };

    void LogEnter() const;
    void LogLeave() const;
    void Write(ELevels level, EForm form, const char* format, va_list arguments) const;
    bool IsTimed() const { return (m_flags & Timed) == Timed; }

    uint32_t m_flags;
    uint32_t m_levels;
    const char* m_tag;
    const char* m_name;
    int64_t m_start;
};

}  // namespace Velmor
