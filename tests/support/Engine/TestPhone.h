// A phone with a copy of the sample storage card, on which the engine can be started.
//
//     TestPhone phone;
//     ASSERT_EQ(phone.Start(), z48Api::KNoError);
//     phone.GetEngine().Produce(...);
//
// The engine ends with the phone, if not before, and must have given back all its memory then.
#pragma once

#include <gtest/gtest.h>

#include <chrono>
#include <filesystem>
#include <mutex>
#include <string>
#include <thread>

#include "Engine/Api/ApiCallLogger.h"
#include "Engine/Api/ServicesManager.h"
#include "Platform/Text/StringImpl.h"
#include "tests/support/TempFolder.h"
#include "tests/support/TestHost.h"
#include "tests/support/TestProgress.h"
#include "tests/support/card/ReadyCard.h"

// Keeps the lines that the engine hands to its host.
class TestLogger : public z48Api::IApiCallLogger {
public:
    void Log(const z48Api::IString&) override {}
    void EngineLog(TLogLevel, const char* text, uint32_t length) override {
        std::lock_guard lock(m_lock);
        m_lines.append(text, length) += '\n';
    }
    TLogLevel GetLogLevel() const override { return ELogLevel::Verbose; }

    bool Has(const std::string& text) const {
        std::lock_guard lock(m_lock);
        return m_lines.find(text) != m_lines.npos;
    }

private:
    mutable std::mutex m_lock;
    std::string m_lines;
};

class TestPhone {
public:
    // The card comes into that folder or into one of its own.
    explicit TestPhone(const std::string& folder = {})
        : m_folder(folder.empty() ? m_temporary.Path() : folder), m_path(z48PWString(z48PATextRef(m_folder))) {
        std::filesystem::copy(GetSampleCardPath(), m_folder, std::filesystem::copy_options::recursive);
        options.timerService = &timer;
        options.logger = &log;
        options.phonePath = options.cardPath = &m_path;
        options.listener = &progress;
    }
    ~TestPhone() { Stop(); }

    z48Api::EApiResult Start() {
        m_memoryBefore = z48PMemMgr::Get().GetCurrent();
        return z48Api::IServicesManager::CreateServicesManager(options);
    }
    void Stop() {
        const bool wasRunning = z48Platform::IsInitialized();
        z48Api::IServicesManager::ReleaseServicesManager();
        const size_t memory = wasRunning ? z48PMemMgr::Get().GetCurrent() : m_memoryBefore;
        EXPECT_EQ(memory, m_memoryBefore) << "bytes of engine memory are left";
    }
    z48Api::IServicesManager& GetEngine() { return *z48Api::IServicesManager::ServicesManager(true); }
    // Lets so much time pass, then ticks once.
    void Tick(int64_t milliseconds = 20) {
        clock.AdvanceMs(milliseconds);
        timer.Tick();
    }
    // Ticks until the condition holds; false when it has not come to that after a minute.
    template <class Condition>
    bool TickUntil(Condition condition) {
        const auto deadline = std::chrono::steady_clock::now() + std::chrono::minutes(1);
        while (!condition()) {
            if (std::chrono::steady_clock::now() > deadline) return false;
            Tick();
            std::this_thread::sleep_for(std::chrono::microseconds(200));
        }
        return true;
    }

    std::string operator/(const std::string& name) const { return m_folder + '/' + name; }

    z48Api::IServicesManager::TStartOptions options;  // for the next start
    TestClock clock;
    HandTimer timer;
    TestLogger log;
    TestProgress progress;

private:
    TempFolder m_temporary;
    std::string m_folder;
    z48ApiImpl::CStringImpl m_path;
    size_t m_memoryBefore = 0;
};
