// Keeps what the engine logs, line by line.
#pragma once

#include <memory>
#include <mutex>
#include <string>
#include <vector>

#include "Platform/Core/Log.h"

class TestLog {
public:
    struct TLine {
        ELogLevel level;
        std::string text;
    };

    // The sink that collects; it may outlive this object.
    std::unique_ptr<z48PLogSink> MakeSink();

    std::vector<TLine> GetLines() const;
    // The lines that hold the text.
    size_t Count(const std::string& text) const;
    void Clear();
    // Lines below it are not printed.
    void SetLevel(ELogLevel lowest);

private:
    struct TState {
        std::mutex lock;
        std::vector<TLine> lines;
        ELogLevel lowest = ELogLevel::Verbose;
    };
    class TSink;

    std::shared_ptr<TState> m_state = std::make_shared<TState>();
};
