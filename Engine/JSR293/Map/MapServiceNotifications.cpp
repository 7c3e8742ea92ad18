// What does a map service tell its listeners, and what is it told itself?
#include <utility>

#include "Engine/Camera/MapController.h"
#include "Engine/JSR293/JSRServer.h"
#include "Engine/JSR293/Map/MapService.h"
#include "Engine/Managers/Engine.h"
#include "Engine/Managers/Labels/LabelMgr.h"
#include "Engine/Managers/Scene/SceneMaps.h"
#include "Engine/Managers/Scene/SceneMgr.h"
#include "Engine/MapRes/WorldMap/Satellite/SatelliteData.h"
#include "Engine/MapRes/WorldMap/WorldMap.h"
#include "Engine/QTMap/QTMapMgr.h"
#include "Platform/Api/ProgressListener.h"
#include "Platform/Core/ScopeExit.h"

using namespace z48Api;
using TStatus = IMapServiceListener::TTilesInViewStatus;

// --- The host

void CMapService::Post(THostNotice::EKind kind, int32_t value, IProgressListener* progress) {
    m_server.GetHostNotices().Post({this, kind, value, progress});
}

void CMapService::TellHost(const THostNotice& notice) {
    if (notice.progress) return TellAnimationListener(notice);
    if (!m_listener) return;
    const auto status = static_cast<TStatus>(notice.value);
    switch (notice.kind) {
        case THostNotice::MapRendered: {
            m_isTellingOfFrame = true;
            const z48PScopeExit told([this, &client = m_server.GetClient()] {
                if (client.HasMapService(this)) m_isTellingOfFrame = false;
            });
            return m_listener->MapRendered(status);
        }
        case THostNotice::ContentUpdated:
            return m_listener->MapContentUpdated(status);
        case THostNotice::SelectionUpdated:
            return m_listener->MapCursorSelectionUpdated();
        default:
            return m_listener->AutomaticZoomLevelUpdate();
    }
}

void CMapService::TellAnimationListener(const THostNotice& notice) {
    const auto lock = m_engine.LockUpdates();
    switch (notice.kind) {
        case THostNotice::AnimationStarted:
            return notice.progress->NotifyStart(true);
        case THostNotice::AnimationProgressed:
            return notice.progress->NotifyProgress(notice.value);
        default:
            return notice.progress->NotifyComplete(notice.value, nullptr);
    }
}

// --- Animations

void CMapService::NotifyAnimationListener(bool start, int32_t code) {
    if (!m_animationListener) return;
    if (start) {
        Post(THostNotice::AnimationStarted, 0, m_animationListener);
    } else {
        Post(THostNotice::AnimationEnded, code, std::exchange(m_animationListener, nullptr));
    }
}

void CMapService::NotifyAnimationProgress() {
    if (!m_animationListener || !IsAttached()) return;
    Post(THostNotice::AnimationProgressed, GetController().GetAnimationPercent(), m_animationListener);
}

// --- Frames and what they show

TStatus CMapService::GetTilesInViewStatus(bool allPresent) const {
    if (IsOnline()) return allPresent ? TStatus::Complete : TStatus::Loading;
    if (!allPresent) return TStatus::Missing;
    vec2i place;
    if (!GetView().GetCursorWorldPos(place, true)) place = {};
    const CInstalledMapsList& maps = *m_scene.GetMaps().GetList();
    const CInstalledMapsList::TMapEntry* map = maps.GetEntry(maps.GetMapIndexAtPosition(place));
    return map && map->id == GetCurrentMapId() ? TStatus::Complete : TStatus::Missing;
}

// Of the frames that the listener itself asks for while it is told, it hears nothing.
void CMapService::OnFrameDrawn(bool complete) {
    if (!m_listener || m_isTellingOfFrame) return;
    Post(THostNotice::MapRendered, static_cast<int32_t>(GetTilesInViewStatus(complete)));
    if (m_contentReport == EContentReport::AfterNextFrame) NotifyMapContentUpdated(nullptr, false, false);
}

void CMapService::NotifyMapContentUpdated(const recti* area, bool onlyWhileLoading, bool afterNextFrame) {
    if (!IsAttached()) return;
    const TRenderStateSwitch active(*this);
    if (onlyWhileLoading && !ShowsSatelliteImages()) return;
    if (m_listener) {
        const bool isInView = area && GetController().IsRectVisible(*area);
        if (afterNextFrame) {
            if (isInView && m_contentReport == EContentReport::None) m_contentReport = EContentReport::AfterNextFrame;
        } else if (isInView && IsOnline() && m_contentReport == EContentReport::WhenLoaded) {
            m_contentReport = EContentReport::AfterNextFrame;  // which tells whether anything is missing yet
        } else if (!area || isInView || !IsRendering() || m_contentReport == EContentReport::WhenLoaded) {
            ReportContent(area || m_contentReport == EContentReport::AfterNextFrame);
        }
    }
    if (IsRendering()) Redraw();
}

// News of no particular place tell nothing about the map in view.
void CMapService::ReportContent(bool mayBeComplete) {
    const bool hasAllTiles = HasAllTiles();
    const bool isComplete = mayBeComplete && (hasAllTiles || m_scene.IsGlobeShown()) &&
                            (!ShowsSatelliteImages() || HasAllSatelliteImages());
    m_contentReport = IsOnline() && !hasAllTiles ? EContentReport::WhenLoaded : EContentReport::None;
    const TStatus lack = IsOnline() ? TStatus::Loading : TStatus::Missing;
    Post(THostNotice::ContentUpdated, static_cast<int32_t>(isComplete ? TStatus::Complete : lack));
}

bool CMapService::HasAllTiles() const {
    return !m_scene.GetCurrentMap() || GetView().hasAllTiles;
}

bool CMapService::ShowsSatelliteImages() const {
    constexpr int32_t kImageModes = 0x3;
    return GetView().satelliteMode & kImageModes;
}

bool CMapService::HasAllSatelliteImages() const {
    return m_scene.GetWorldMap().GetSatelliteData().AreVisibleSquaresCached();
}

// --- What has changed around the service

void CMapService::OnStoreDisplayChanged(int32_t storeId) {
    if (!GetCategoryFilter().HasStore(storeId)) return;
    InvalidateLabels();
    Redraw();
}

// The labels go first: they show the names that the tiles hold.
void CMapService::OnLanguageChanged() {
    if (!IsAttached()) return;
    const TRenderStateSwitch active(*this);
    InvalidateLabelCache();
    if (CQTMapMgr* map = m_scene.GetCurrentMap()) map->ResetTileData();
    Redraw();
}

void CMapService::Redraw() const {
    RequestUpdate(SU_ALL);
}

// The labels that have been collected are those of the active view. Any other collects its own when its turn comes.
void CMapService::InvalidateLabelCache() {
    if (!IsAttached()) return;
    GetView().labels.ClearLabelCaches();
    if (IsActive()) m_scene.GetLabelMgr()->ClearLabels();
}
