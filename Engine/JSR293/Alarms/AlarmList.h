// What the driver is to be warned of at present, the most important first.
//
// There are only so many, and their landmarks are made once: however much a search finds, it takes no memory for it.
#pragma once

#include <array>

#include "Engine/Api/AlarmService.h"
#include "Engine/ApiImpl/Values/LandmarkImpl.h"
#include "Engine/MapRes/AlarmSearch.h"

class CAlarmList final : public z48Api::ILandmarkAlarms {
public:
    CAlarmList();

    void Clear() { m_count = 0; }
    // Behind those that matter as much. Answers the landmark to fill, or null when the list is full of others.
    z48ApiImpl::CLandmarkImpl* Add(int32_t distance, IAlarmSearch::EKind kind);

    uint32_t GetCount() const override { return m_count; }
    z48Api::EApiResult GetLandmark(z48Api::ILandmark& landmark, uint32_t index) const override;
    double GetDistance(uint32_t index) const override;

private:
    static constexpr uint32_t kCapacity = 20;

    struct TAlarm {
        z48ApiImpl::CLandmarkImpl* landmark = nullptr;
        int32_t priority = 0;
        int32_t distance = 0;
    };

    std::array<z48ApiImpl::CLandmarkImpl, kCapacity> m_landmarks;
    std::array<TAlarm, kCapacity> m_alarms;  // behind the count those whose landmarks are free
    uint32_t m_count = 0;
};
