#include "Platform/Core/Log.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <cstring>

#include "Platform/Core/Platform.h"
#include "Platform/Core/System.h"
#include "Platform/Core/TryStep.h"
#include "Platform/Text/CLocale.h"
#include "Platform/Time/Time.h"

namespace {

// A text that takes memory only when it is long. What there is no memory for stays out: the log also tells about a heap
// that is used up.
class TText {
public:
    TText() = default;
    ~TText() {
        if (m_text != m_short) z48PHeapFree(m_text);
    }
    TText(const TText&) = delete;
    TText& operator=(const TText&) = delete;

    std::string_view View() const { return {m_text, m_length}; }
    const char* c_str() const { return m_text; }

    void Append(std::string_view text) {
        const size_t count = std::min(text.size(), Room(text.size()));
        std::memcpy(m_text + m_length, text.data(), count);
        SetLength(m_length + count);
    }

    void Append(const char* format, ...) __attribute__((format(printf, 2, 3))) {
        va_list args;
        va_start(args, format);
        AppendV(format, args);
        va_end(args);
    }

    void AppendV(const char* format, va_list args) __attribute__((format(printf, 2, 0))) {
        const z48PCLocaleScope locale;
        va_list measured;
        va_copy(measured, args);
        const int length = std::vsnprintf(nullptr, 0, format, measured);
        va_end(measured);
        if (length <= 0) return;
        const size_t count = std::min<size_t>(length, Room(length));
        std::vsnprintf(m_text + m_length, count + 1, format, args);
        SetLength(m_length + count);
    }

private:
    // Makes room for that many bytes and the terminator; answers the room there is.
    size_t Room(size_t count) {
        if (m_length + count >= m_capacity) {
            const size_t capacity = (m_length + count) * 2;
            char* text = static_cast<char*>(z48PHeapAllocate(capacity));
            if (!text) return m_capacity - m_length - 1;
            std::memcpy(text, m_text, m_length + 1);
            if (m_text != m_short) z48PHeapFree(m_text);
            m_text = text;
            m_capacity = capacity;
        }
        return m_capacity - m_length - 1;
    }

    void SetLength(size_t length) {
        m_length = length;
        m_text[length] = 0;
    }

    char m_short[1024] = {};
    char* m_text = m_short;
    size_t m_length = 0;
    size_t m_capacity = sizeof m_short;
};

constexpr std::string_view kBlanks = "\r \n\t";

// A piece of nothing but blanks keeps its place as an empty line.
std::string_view Trim(std::string_view piece) {
    const size_t first = piece.find_first_not_of(kBlanks);
    if (first == std::string_view::npos) return piece.substr(0, 0);
    return piece.substr(first, piece.find_last_not_of(kBlanks) - first + 1);
}

int Length(std::string_view text) {
    return static_cast<int>(text.size());
}

constexpr const char* kRule = "##############################################################################";
constexpr const char* kSeparator = "++++++++++++++++++++++++++++++++++++++++++++++++++++++++++++++++++++++++++++++";
static_assert(std::string_view(kRule).size() == 78 && std::string_view(kSeparator).size() == 78);

}  // namespace

z48PLog::z48PLog() = default;

z48PLog::~z48PLog() {
    z48PMutexLock lock(m_lock);
    WriteSeparator();
}

void z48PLog::Write(const z48PLogRecord& record, const char* format, ...) {
    z48PLog* log = z48Platform::GetLog();
    if (!log) return;
    va_list args;
    va_start(args, format);
    log->VWrite(record, format, args);
    va_end(args);
}

void z48PLog::WriteArgs(const z48PLogRecord& record, const char16_t* format, std::span<const z48PFormatArg> args) {
    if (z48PLog* log = z48Platform::GetLog()) log->VWriteW(record, format, args);
}

bool z48PLog::IsPrinted(const z48PLogRecord& record) const {
    z48PLogSink* sink = m_sink.load(std::memory_order_acquire);
    return sink && record.level >= sink->GetLevel(record.level, record.function);
}

void z48PLog::VWrite(const z48PLogRecord& record, const char* format, va_list args) {
    if (!IsPrinted(record)) return;

    z48PMutexLock lock(m_lock);
    TText message;
    message.AppendV(format, args);
    WriteLines(record, message.View());
}

void z48PLog::VWriteW(const z48PLogRecord& record, const char16_t* format, std::span<const z48PFormatArg> args) {
    if (!IsPrinted(record)) return;
    z48PAString bytes;
    z48PTryStep([&] {
        z48PWString message;
        message.FormatV(format, args);
        bytes.AssignW(message);
    });
    z48PMutexLock lock(m_lock);
    WriteLines(record, bytes.View());
}

void z48PLog::WriteLines(const z48PLogRecord& record, std::string_view message) {
    TText prefix;
    TText suffix;
    if (record.line != 0 && !record.file.empty()) {
        const z48PSystemTime now = z48PTime::GetCurrentLocalTime().GetSystemTime();
        prefix.Append("%c/%.*s %02d:%02d:%02d.%03d ", "VDPIWEF"[static_cast<int32_t>(record.level)], Length(record.tag),
                      record.tag.data(), now.hour, now.minute, now.second, now.millisecond);
        suffix.Append(" [%.*s:%u %.*s]", Length(record.file), record.file.data(), record.line, Length(record.function),
                      record.function.data());
    } else {
        prefix.Append("%16s ", "");
    }
    while (!message.empty()) {
        const size_t end = std::min(message.find('\n'), message.size());
        if (end > 0) {
            TText line;
            line.Append(prefix.View());
            line.Append(Trim(message.substr(0, end)));
            line.Append(suffix.View());
            WriteRaw(record.level, line.View());
        }
        message.remove_prefix(std::min(end + 1, message.size()));
    }
}

void z48PLog::WriteRaw(ELogLevel level, std::string_view text) {
    if (z48PLogSink* sink = m_sink.load(std::memory_order_relaxed)) {
        sink->Write(level, text.data(), static_cast<uint32_t>(text.size()));
    }
}

void z48PLog::SetSink(std::unique_ptr<z48PLogSink> sink) {
    z48PMutexLock lock(m_lock);
    z48PLogSink* const current = sink.get();
    if (current) m_sinks.push_back(std::move(sink));
    m_sink.store(current, std::memory_order_release);
    if (current) WriteBanner();
}

void z48PLog::WriteBanner() {
    const z48PSystemTime now = z48PTime::GetCurrentLocalTime().GetSystemTime();
    const int offset = GetTimeZoneOffsetMinutes();
    TText text;
    text.Append("%s\n##################              Zorva 48 log              ####################\n", kRule);
    text.Append("################## Date %04d-%02d-%02d %02d:%02d:%02d.%03d UTC%c%02d:%02d ####################\n",
                now.year, now.month, now.day, now.hour, now.minute, now.second, now.millisecond, offset < 0 ? '-' : '+',
                std::abs(offset) / 60, std::abs(offset) % 60);
    if (z48Platform::IsInitialized()) {
        text.Append("##################   Engine version %02d.%02d.%02d.%s.%d    ####################\n",
                    z48GetVersionMajor(), z48GetVersionMinor(), z48GetVersionBuild(), z48PSystem::GetBuildTag(),
                    z48GetVersionVariant());
    }
    text.Append("%s\n\n", kRule);
    WriteRaw(ELogLevel::Info, text.View());
}

void z48PLog::WriteSeparator() {
    WriteRaw(ELogLevel::Info, kSeparator);
}
