// A user's share in one of the open maps.
#pragma once

#include "Engine/QTMap/QTMultiMapMgr.h"

class CHeldMap final : public z48PHeapObject, private IMapObserver {
public:
    explicit CHeldMap(CQTMultiMapMgr& maps);
    ~CHeldMap() override;
    CHeldMap(const CHeldMap&) = delete;
    CHeldMap& operator=(const CHeldMap&) = delete;

    // In place of the one that is held. After a failure there is none.
    bool Open(uint32_t mapId);
    void Release();
    // 0 for none.
    uint32_t GetId() const { return m_id; }
    // The map that was closed while it was held, or 0.
    uint32_t GetLostId() const { return m_lost; }
    void ForgetLost() { m_lost = 0; }

private:
    void OnMapClosing(uint32_t mapId) override;

    CQTMultiMapMgr& m_maps;
    uint32_t m_id = 0;
    uint32_t m_lost = 0;
    uint32_t m_failed = 0;  // a map that is refused stops all frames until it is released
};
