// The engine's one trace log. Every message goes through the platform's z48PLog, which cuts it into lines, stamps
// each with level, time and source position and hands it to the sink. Any thread may log; before the platform runs
// and after it has stopped, messages are dropped.
#pragma once

#include <atomic>
#include <cstdarg>
#include <cstdint>
#include <memory>
#include <span>
#include <string_view>

#include "Platform/Core/Annotations.h"
#include "Platform/Core/SourceName.h"
#include "Platform/Core/ThreadSync.h"
#include "Platform/Core/Z48Std.h"
#include "Platform/Text/FormatArg.h"

enum class ELogLevel : int32_t { Verbose, Debug, P, Info, Warning, Error, Fatal };

struct z48PLogRecord {
    ELogLevel level;
    std::string_view function;  // the full signature
    std::string_view file;
    uint32_t line;
    std::string_view tag = "E";
};

// Where finished lines go.
class z48PLogSink {
public:
    virtual ~z48PLogSink() = default;
    // One finished line, or the banner, as UTF-8 that ends in a zero. Runs under the log's lock; may log again.
    virtual void Write(ELogLevel level, const char* text, uint32_t length) = 0;
    // The lowest level that is printed.
    virtual ELogLevel GetLevel(ELogLevel level, std::string_view function) = 0;
};

class z48PLog : public z48PHeapObject {
public:
    z48PLog();
    ~z48PLog();

    // The logging entry of the whole engine, reached through Z48_LOG.
    static void Write(const z48PLogRecord& record, const char* format, ...) __attribute__((format(printf, 2, 3)));

    // The same with a wide format, reached through Z48_LOGW.
    template <class... Args>
    static void WriteW(const z48PLogRecord& record, const char16_t* format, const Args&... args) {
        const z48PFormatArg list[] = {args..., z48PFormatArg()};
        WriteArgs(record, format, {list, sizeof...(args)});
    }

    void VWrite(const z48PLogRecord& record, const char* format, va_list args) __attribute__((format(printf, 3, 0)));
    void VWriteW(const z48PLogRecord& record, const char16_t* format, std::span<const z48PFormatArg> args);

    // Takes over the sink and writes the banner to it. The sinks before it are told nothing more but live as long as
    // the log, since other threads may be asking them for their level.
    void SetSink(std::unique_ptr<z48PLogSink> sink);

private:
    static void WriteArgs(const z48PLogRecord& record, const char16_t* format, std::span<const z48PFormatArg> args);
    bool IsPrinted(const z48PLogRecord& record) const;
    void WriteLines(const z48PLogRecord& record, std::string_view message) Z48_REQUIRES(m_lock);
    void WriteBanner() Z48_REQUIRES(m_lock);
    void WriteSeparator() Z48_REQUIRES(m_lock);
    void WriteRaw(ELogLevel level, std::string_view text) Z48_REQUIRES(m_lock);

    // Taken last of all locks: a message may be logged while any other is held.
    z48PMutex m_lock;
    std::atomic<z48PLogSink*> m_sink = nullptr;
    z48std::vector<std::unique_ptr<z48PLogSink>> m_sinks Z48_GUARDED_BY(m_lock);
};

#define Z48_LOG(level, ...) \
    z48PLog::Write(z48PLogRecord{ELogLevel::level, __PRETTY_FUNCTION__, Z48_SOURCE, __LINE__}, __VA_ARGS__)
#define Z48_LOGW(level, ...) \
    z48PLog::WriteW(z48PLogRecord{ELogLevel::level, __PRETTY_FUNCTION__, Z48_SOURCE, __LINE__}, __VA_ARGS__)
// Answers the condition, and logs the message as an error when it does not hold:
//     if (!Z48_LOG_UNLESS(OpenMaps(), "No maps")) return false;
#define Z48_LOG_UNLESS(condition, ...) ((condition) || (Z48_LOG(Error, __VA_ARGS__), false))
