/*
 * Keeps one map open through the manager and, as its observer, notes when that map is closed from
 * elsewhere.
 */
#include "Engine/QTMap/HeldMap.h"

#include <utility>

CHeldMap::CHeldMap(CQTMultiMapMgr& maps) : m_maps(maps) {
    m_maps.AddObserver(*this);
}

CHeldMap::~CHeldMap() {
    Release();
    m_maps.RemoveObserver(*this);
}

bool CHeldMap::Open(uint32_t mapId) {
    Release();
    const bool isOpen = m_maps.CreateMap(mapId);
    (isOpen ? m_id : m_failed) = mapId;
    return isOpen;
}

// The ids are cleared before the calls, so a map that closes during its own release is not taken
// for lost.
void CHeldMap::Release() {
    if (const uint32_t id = std::exchange(m_id, 0)) m_maps.ReleaseMap(id);
    // Someone else may have opened it since.
    if (const uint32_t id = std::exchange(m_failed, 0); id && !m_maps.IsMapOpen(id)) m_maps.ReleaseMap(id);
}

void CHeldMap::OnMapClosing(uint32_t mapId) {
    if (mapId == m_id) m_lost = std::exchange(m_id, 0);
}
