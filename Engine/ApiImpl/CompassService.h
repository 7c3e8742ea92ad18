// Hands the compass of the phone to everyone who wants to know, calmed by a heading smoother.
#pragma once

#include "Engine/Api/Compass.h"
#include "Engine/Gps/HeadingSmoother.h"

namespace z48ApiImpl {

class CCompassService final : public z48Api::ICompassService,
                              public z48PHeapObject,
                              private z48Api::ICompassListener,
                              private IHeadingObserver {
public:
    CCompassService() = default;
    // Tells the listeners that the compass is off.
    ~CCompassService() override;

    z48Api::EApiResult SetCompassSource(z48Api::ICompassSource* source) override;
    z48Api::EApiResult ResetCompassSource(z48Api::ICompassSource* source) override;

    void AddListener(z48Api::ICompassListener* listener) override;
    void RemoveListener(z48Api::ICompassListener* listener) override { m_listeners.Remove(listener); }

    const z48Api::TCompassData& GetData() const override { return m_data; }
    z48Api::TCompassState GetState() const override { return m_state; }
    int32_t GetUpdateInterval() const override { return 50; }

private:
    void OnData(const z48Api::TCompassData& data) override;
    void OnState(z48Api::TCompassState state) override;
    void OnHeading(int32_t heading) override;
    void TellState();
    void TellData();

    z48Api::ICompassSource* m_source = nullptr;
    z48Api::TCompassState m_state = z48Api::TCompassState::Inactive;
    z48Api::TCompassData m_received;
    z48Api::TCompassData m_data;  // with the calm heading
    z48PWalkList<z48Api::ICompassListener> m_listeners;
    CHeadingSmoother m_smoother{*this};
};

}  // namespace z48ApiImpl
