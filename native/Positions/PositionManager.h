// Hands the phone's positions and compass headings to the engine. In the place of the phone's own, those of a recorded
// drive may come.
#pragma once

#include "Engine/Api/Compass.h"
#include "native/Positions/ExternalPosition.h"
#include "native/Positions/PositionLogPlayer.h"
#include "native/Positions/PositionLogger.h"

class JNIEngine;

class PositionManager {
public:
    explicit PositionManager(JNIEngine& engine);
    ~PositionManager();
    PositionManager(const PositionManager&) = delete;

    // Of the phone.
    void SetGpsPosition(const TGpsFix& fix);
    ExternalPosition& GetPosition() { return m_source.GetExternalPosition(); }
    // Whether the last position had a speed above 0.
    bool IsMoving() { return GetPosition().HasSpeed() && GetPosition().GetSpeed() > 0; }
    void SetCompass(const z48Api::TCompassData& data, z48Api::TCompassState state) { m_compass.Set(data, state); }

    // If there is one, see PositionLogPlayer.
    void ReplayLog() { m_player.Start(); }

private:
    class ExternalCompassSource final : public z48Api::ICompassSource {
    public:
        void RegisterListener(z48Api::ICompassListener* listener) override;
        void UnregisterListener(z48Api::ICompassListener*) override { m_listener = nullptr; }
        void Set(const z48Api::TCompassData& data, z48Api::TCompassState state);

    private:
        z48Api::ICompassListener* m_listener = nullptr;
    };

    void TakeFix(const TGpsFix& fix);

    JNIEngine& m_engine;
    ExternalPositionSource m_source;
    ExternalCompassSource m_compass;
    z48Api::CApiPtr<z48Api::IPositionService> m_service;
    PositionLogger m_logger;
    PositionLogPlayer m_player;
};
