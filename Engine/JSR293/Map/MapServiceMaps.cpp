// Which of the installed maps does a map service show?
#include "Engine/JSR293/Map/MapService.h"
#include "Engine/Managers/Engine.h"
#include "Engine/Managers/Scene/SceneMaps.h"
#include "Engine/Managers/Scene/SceneMgr.h"
#include "Engine/QTMap/HeldMap.h"
#include "Platform/Core/Retry.h"
#include "Platform/Core/ScopeExit.h"

uint32_t CMapService::GetCurrentMapId() const {
    return m_map->GetId();
}

bool CMapService::IsOnline() const {
    return m_engine.IsOnline();
}

bool CMapService::SetCurrentMap(uint32_t mapId) {
    const bool isOther = mapId != GetCurrentMapId();
    if (!isOther) m_pendingMap = 0;  // the view is back before the other one has come
    if (isOther && m_scene.IsMapInstalled(mapId)) {
        if (!OpenMap(mapId)) {
            m_pendingMap = mapId;  // what it lacks may come from the server
            return false;
        }
    } else if (isOther && IsOnline()) {
        m_pendingMap = mapId;
        CheckPendingMap();
    }
    m_map->ForgetLost();
    return true;
}

// The old map stays until the new one is open, and when that is out of reach, be it for want of memory. A service that
// is not active hands its map to the scene when it becomes so.
bool CMapService::OpenMap(uint32_t mapId) {
    const bool hadMap = GetCurrentMapId() != 0;
    if (!hadMap) m_map->Release();  // one that was refused may be sound by now
    const uint32_t refusals = z48PRetry::CountRefusals();
    auto next = std::make_unique<CHeldMap>(m_scene.GetMaps().GetOpenMaps());
    const bool isOpen = next->Open(mapId);
    if (!isOpen && hadMap && z48PRetry::CountRefusals() != refusals) return false;
    m_pendingMap = 0;
    DropCurrentMap();
    m_map = std::move(next);
    if (isOpen && IsActive()) Activate();
    return isOpen;
}

// Where memory runs out in it the map stays, and the next operation or frame takes it up again.
void CMapService::DropCurrentMap() {
    if (IsAttached()) m_scene.ReleaseTiles(GetView());
    if (IsActive()) {
        bool isDropped = false;
        const z48PScopeExit undo([&] {
            if (!isDropped) Deactivate();
        });
        m_scene.ResetCurrentMap(false);
        isDropped = true;
    }
    m_map->Release();
    Redraw();
}

bool CMapService::CheckPendingMap() {
    if (!IsAttached() || !HasPendingMap() || m_scene.IsMapInstalled(m_pendingMap)) return true;
    return m_scene.RequestOffboardData(m_pendingMap, m_transfers);
}

void CMapService::ReselectCurrentMap() {
    const uint32_t lost = m_map->GetLostId();
    if (lost == 0 && (GetCurrentMapId() != 0 || HasPendingMap())) return;
    if (m_scene.GetMaps().GetList()->FindMap(lost) >= 0) {
        SetCurrentMap(lost);
    } else {
        SelectMapAtCursor();
    }
    m_map->ForgetLost();
}

void CMapService::SelectMapAtCursor() {
    if (!IsAttached()) return;
    const TRenderStateSwitch active(*this);
    const CInstalledMapsList& maps = *m_scene.GetMaps().GetList();
    vec2i place;
    int32_t index = GetView().GetCursorWorldPos(place, true) ? maps.GetMapIndexAtPosition(place) : -1;
    if (index < 0) index = maps.GetCurrentMapIndex();
    if (const CInstalledMapsList::TMapEntry* map = maps.GetEntry(index)) SetCurrentMap(map->id);
}
