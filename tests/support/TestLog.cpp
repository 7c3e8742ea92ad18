/*
 * Collects log lines in a state block that TestLog and each sink it makes hold together through a
 * shared_ptr. A sink appends under the block's mutex, and the test reads, clears or changes the
 * level under the same one, so both may run on different threads. The block lives as long as its
 * last holder.
 */
#include "tests/support/TestLog.h"

#include <algorithm>

class TestLog::TSink : public z48PLogSink {
public:
    explicit TSink(std::shared_ptr<TState> state) : m_state(std::move(state)) {}

    void Write(ELogLevel level, const char* text, uint32_t length) override {
        std::lock_guard lock(m_state->lock);
        m_state->lines.push_back({level, std::string(text, length)});
    }
    // Both arguments are ignored: one lowest level holds for whatever is asked.
    ELogLevel GetLevel(ELogLevel, std::string_view) override {
        std::lock_guard lock(m_state->lock);
        return m_state->lowest;
    }

private:
    std::shared_ptr<TState> m_state;
};

std::unique_ptr<z48PLogSink> TestLog::MakeSink() {
    return std::make_unique<TSink>(m_state);
}

std::vector<TestLog::TLine> TestLog::GetLines() const {
    std::lock_guard lock(m_state->lock);
    return m_state->lines;
}

size_t TestLog::Count(const std::string& text) const {
    std::lock_guard lock(m_state->lock);
    return std::count_if(m_state->lines.begin(), m_state->lines.end(),
                         [&](const TLine& line) { return line.text.find(text) != std::string::npos; });
}

void TestLog::Clear() {
    std::lock_guard lock(m_state->lock);
    m_state->lines.clear();
}

void TestLog::SetLevel(ELogLevel lowest) {
    std::lock_guard lock(m_state->lock);
    m_state->lowest = lowest;
}
