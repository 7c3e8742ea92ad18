// How far a search has come. One that has several stages gives each an equal share of the scale.
#pragma once

#include <algorithm>
#include <cstdint>

#include "SearchSys/src/Routing/RouteProgress.h"

class CSearchProgress {
public:
    // The sink may be null.
    explicit CSearchProgress(IProgress* sink) : m_sink(sink) {}

    void SetStages(int32_t count) {
        m_share = kAll / std::max(count, 1);
        m_stage = -1;
    }
    void NextStage() { ++m_stage; }
    // Of the stage; before the first one, of the whole.
    void ReportProgress(int32_t percent) const {
        if (!m_sink) return;
        m_sink->NotifyProgress(m_stage < 0 ? percent : m_stage * m_share + (m_share * percent + kAll / 2) / kAll);
    }

private:
    static constexpr int32_t kAll = 100;

    IProgress* m_sink;
    int32_t m_share = kAll;
    int32_t m_stage = -1;
};
