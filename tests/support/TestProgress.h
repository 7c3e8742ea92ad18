// Writes down what an asynchronous operation tells: "start 1; progress 20; complete 0 -; ". It must be told on the
// engine thread.
#pragma once

#include <gtest/gtest.h>

#include <functional>
#include <string>
#include <utility>

#include "Platform/Api/ProgressListener.h"
#include "Platform/Api/String.h"
#include "Platform/Core/Platform.h"
#include "Platform/Text/DString.h"

class TestProgress : public z48Api::IProgressListener {
public:
    void NotifyStart(bool determinate) override { Add("start " + std::to_string(determinate)); }
    void NotifyProgress(int32_t percent) override { Add("progress " + std::to_string(percent)); }
    void NotifyComplete(int32_t code, const z48Api::IString* text) override {
        Add("complete " + std::to_string(code) + ' ' + (text ? z48PAString(text->GetData()).c_str() : "-"));
    }

    // What was told since the last call.
    std::string Take() { return std::exchange(m_calls, ""); }

    std::function<void()> action;  // done with every call

private:
    void Add(const std::string& call) {
        EXPECT_TRUE(z48Platform::IsEngineThread());
        m_calls += call + "; ";
        const std::function<void()> next = action;  // it may delete this object
        if (next) next();
    }

    std::string m_calls;
};
