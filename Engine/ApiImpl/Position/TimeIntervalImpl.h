// Plays a recorded track again: a clock of its own, which runs up to 15 times as fast as the true one, tells which
// position is the present one. Engine thread only.
#pragma once

#include "Engine/ApiImpl/Position/PositionStream.h"

namespace z48ApiImpl {

class CTimeIntervalImpl final : public z48Api::ITimeInterval, public z48PHeapObject {
public:
    // The track lives longer.
    explicit CTimeIntervalImpl(CPositionStream& track) : m_track(track) {}

    z48Api::EApiResult Start(z48Api::ITimeIntervalListener* listener) override;
    z48Api::EApiResult Pause() override { return Leave(EState::Paused); }
    z48Api::EApiResult Stop() override { return Leave(EState::Stopped); }
    const z48Api::IPosition* Update() override;

    int32_t GetSpeed() const override { return m_speed; }
    z48Api::EApiResult SetSpeed(int32_t factor) override;
    int32_t GetMaxSpeed() const override { return 15; }
    int32_t GetStatus() const override { return m_index < 0 ? 2 : 0; }
    int32_t GetTimeStep() const override { return z48Saturate<int32_t>(m_track.GetTimeStep()); }

    void Release() override { delete this; }

private:
    enum class EState { Running, Paused, Stopped };

    z48Api::EApiResult Leave(EState to);

    CPositionStream& m_track;
    EState m_state = EState::Stopped;
    int32_t m_speed = 1;
    int32_t m_index = -1;      // of the present position
    z48PTime m_clock;          // of the replay
    int64_t m_lastUpdate = 0;  // microseconds of the steady clock
    z48Api::ITimeIntervalListener* m_listener = nullptr;
};

}  // namespace z48ApiImpl
