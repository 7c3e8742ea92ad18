/*
 * Live fixes and replayed ones meet in TakeFix, which feeds the position source and, if that
 * answers true, sets the map's GPS icon. A live fix is dropped while the player runs. The compass
 * has a way of its own, to whichever listener is registered at the moment.
 */
#include "native/Positions/PositionManager.h"

#include "native/JNIEngine.h"
#include "native/Log.h"
#include "native/Map/MapRenderManager.h"

using namespace z48Api;

PositionManager::PositionManager(JNIEngine& engine)
    : m_engine(engine), m_player(engine, [this](const TGpsFix& fix) { TakeFix(fix); }) {
    IServicesManager& services = engine.GetServicesManager();
    BRIDGE_ASSERT(services.Produce(m_service.Out(), &m_source) == KNoError, "m_positionService");
    if (ICompassService* compass = services.GetCompassService()) compass->SetCompassSource(&m_compass);
}

// The engine lives on for a moment.
PositionManager::~PositionManager() {
    if (m_service) m_service->Stop();
    // The service was given a pointer to a member, so it has to let go of it before the member is
    // gone.
    if (ICompassService* compass = m_engine.GetServicesManager().GetCompassService()) {
        compass->ResetCompassSource(&m_compass);
    }
}

void PositionManager::SetGpsPosition(const TGpsFix& fix) {
    if (m_player.IsPlaying()) return;
    // Replayed fixes enter at TakeFix, so a replay isn't written down again.
    if (m_hasLogs) m_logger.LogGpsPosition(fix);
    TakeFix(fix);
}

void PositionManager::TakeFix(const TGpsFix& fix) {
    if (m_source.SetGpsPosition(fix)) m_engine.GetMapRenderManager().SetGPSIconBySpeed(fix.hasSpeed, fix.speed);
}

// --- The compass

void PositionManager::ExternalCompassSource::RegisterListener(ICompassListener* listener) {
    m_listener = listener;
    if (listener) listener->OnState(TCompassState::Inactive);
}

void PositionManager::ExternalCompassSource::Set(const TCompassData& data, TCompassState state) {
    if (m_listener) m_listener->OnData(data);
    if (m_listener) m_listener->OnState(state);
}
