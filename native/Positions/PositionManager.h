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
    ExternalPositionSource& GetPositionSource() { return m_source; }
    ExternalPosition& GetPosition() { return m_source.GetExternalPosition(); }
    // Whether the last position had a speed above 0.
    bool IsMoving() { return GetPosition().HasSpeed() && GetPosition().GetSpeed() > 0; }
    void SetCompass(const z48Api::TCompassData& data, z48Api::TCompassState state) { m_compass.Set(data, state); }

    // Whether fixes are written down and played again, see PositionLogger and PositionLogPlayer. Their files lie on the
    // card, where any application may make or read them, so the user's own settings have to allow it.
    void SetHasLogs(bool hasLogs) { m_hasLogs = hasLogs; }
    // If there is one.
    void ReplayLog() {
        if (m_hasLogs) m_player.Start();
    }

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
    bool m_hasLogs = false;
};
