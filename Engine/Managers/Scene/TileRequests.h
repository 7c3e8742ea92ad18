// The tiles that open maps lack and the map server has. Whoever reads a map asks for them, on any thread and with the
// scene's lock held; the engine thread sends what has come together, once a frame and without the lock.
#pragma once

#include "Engine/QTMap/Data/MapScene.h"
#include "Engine/Utils/OffboardCommObserver.h"

class CSceneMgr;

class CTileRequests {
public:
    using ETileParts = IMapScene::ETileParts;
    using ETileUse = IMapScene::ETileUse;

    explicit CTileRequests(CSceneMgr& scene) : m_scene(scene) {}

    // Answers how many are taken. For a view those are as many as the connection can bring soon.
    size_t Add(uint32_t mapId, std::span<const TTileId> tiles, ETileParts parts, ETileUse use);
    void Send();

private:
    struct TRequest {
        uint32_t mapId = 0;
        ETileParts parts = ETileParts::All;
        ETileUse use = ETileUse::View;
        z48std::vector<TTileId> tiles;
        // Counts for the view that wants them: when they are asked for, it is the next one's turn.
        std::optional<COffboardCommObserver> transfers;
    };
    void Send(TRequest& request);
    bool IsAllowed(const TRequest& request) const;
    COffboardCommObserver* GetTransfers(TRequest& request) const;

    CSceneMgr& m_scene;
    z48std::vector<TRequest> m_requests;  // guarded by the scene's lock
};
