// How far the calculation that runs has come. Its thread tells, the engine thread looks now and then.
#pragma once

#include <atomic>
#include <cstdint>
#include <optional>

#include "Platform/Core/Edition.h"
#include "SearchSys/src/Routing/RouteProgress.h"

class CCalculationProgress final : public IProgress {
public:
    void NotifyStart() override {
        m_position = 0;
        m_reported = 0;
    }
    void SetRange(int32_t total, int32_t step) override {
        m_position = 0;
        m_total = total;
        m_step = step;
    }
    // It never goes back.
    void NotifyProgress(int32_t position) override {
        const int32_t before = m_position;
        if (position > before && (position - before >= m_step || position == m_total)) m_position = position;
    }
    void NotifyComplete() override {}

    // The percentage, when it has grown enough since it was last taken to be worth telling.
    std::optional<int32_t> TakeNews() {
        const int32_t total = m_total;
        const int32_t percent =
            total < 1 ? 0 : static_cast<int32_t>(static_cast<float>(m_position) / static_cast<float>(total) * 100);
        if (percent - m_reported < z48Platform::GetEdition().progressStep) return std::nullopt;
        return m_reported = percent;
    }

private:
    std::atomic<int32_t> m_total = 0;
    std::atomic<int32_t> m_position = 0;
    int32_t m_step = 0;      // the calculation's own
    int32_t m_reported = 0;  // the engine thread's own
};
