/*
 * Downloads the map data of a set of rectangles as a chain of small steps, driven by the engine's
 * answers. StartDownload works out which installed maps the areas touch and joins the engine's
 * listeners. From then on the callbacks note in m_maps what has come and call Proceed, and
 * TakeNextStep reads from that state whether to ask for a package, list tiles, send a batch or
 * stop. A running download finishes through End, which clears the state before it tells the
 * listener.
 */
#include "Engine/ApiImpl/MapDownloaderServiceImpl.h"

#include <algorithm>
#include <cmath>

#include "Engine/Api/List.h"
#include "Engine/ApiImpl/Values/GeographicAreaImpl.h"
#include "Engine/ApiImpl/Values/OutOfMemory.h"
#include "Engine/Managers/Scene/SceneMaps.h"
#include "Engine/Managers/Scene/SceneMgr.h"
#include "Engine/Utils/Server/OffboardComm.h"
#include "Platform/Api/ProgressListener.h"
#include "Platform/Core/Exception.h"
#include "Platform/Core/TryStep.h"

using namespace z48Api;
using namespace z48ApiImpl;

namespace {

// A new batch goes out only while fewer than six tiles are on their way and holds at most ten, so
// no more than 5 + 10 = 15 are in flight at once.
constexpr size_t kMostAtOnce = 10, kFewInFlight = 6;

double GetSquareKilometres(const recti& area) {
    const double width = GetApproxDistanceM(area.GetMin(), area.GetMaxXMinY());
    const double height = GetApproxDistanceM(area.GetMin(), area.GetMinXMaxY());
    // The fraction is dropped: 2500 m by 1500 m is 3.75 and counts as 3, and less than one square
    // kilometre counts as 0.
    return std::trunc(std::abs(width / 1000 * height / 1000));
}

}  // namespace

EApiResult CMapDownloaderServiceImpl::StartDownload(const IList<IRectangleGeographicArea>& areas,
                                                    IProgressListener* listener, IList<IString>* fileNames) {
    if (m_isRunning) return KInUse;
    if (!m_engine.IsOnline()) return KOffline;
    double total = 0;
    const EApiResult result = CatchOutOfMemory([&] {
        for (const IRectangleGeographicArea& area : areas) {
            const CRectangleGeographicArea bounds(area);
            const recti box(GeoCoordinatesToVec2i(bounds.GetFirstCorner()),
                            GeoCoordinatesToVec2i(bounds.GetSecondCorner()));
            total += GetSquareKilometres(box);
            // The limit holds for the sum of the areas; overlapping ones count in full each time.
            if (total > m_maxArea) return KOutOfRange;
            if (!FindMaps(box)) return KFailed;
        }
        return m_engine.AddListener(*this) ? KNoError : KOutOfMemory;
    });
    if (result != KNoError) {
        // Some maps may have been found before the failure, and they must not stay for the next
        // attempt. The listener hears nothing; the caller gets the code.
        Reset();
        return result;
    }
    m_isRunning = true;
    m_isCancelled = false;
    m_listener = listener;
    m_fileNames = fileNames;
    if (listener) listener->NotifyStart(true);
    // When nothing is missing, this ends the download before StartDownload returns, so no member
    // may be used after it.
    Proceed();
    return KNoError;
}

// Those that have one of the points of a grid over the area.
bool CMapDownloaderServiceImpl::FindMaps(const recti& area) {
    constexpr int32_t kPoints = 10;
    const CSceneMgr& scene = m_engine.GetSceneMgr();
    const CInstalledMapsList* const list = scene.GetMaps().GetList();
    const vec2i step(area.GetWidth() / kPoints, area.GetHeight() / kPoints);
    for (int32_t index = 0; list && index < list->GetCount(); ++index) {
        bool isThere = false;
        for (int32_t i = 0; i < kPoints * kPoints && !isThere; ++i) {
            // The quotient counts the steps along x and the remainder those along y: with a width
            // and height of 1000, i = 37 gives the point (300, 700) from the minimum corner.
            const vec2i point = area.GetMin() + vec2i(step.x * (i / kPoints), step.y * (i % kPoints));
            isThere = list->IsMapAtPosition(point, index);
        }
        if (!isThere) continue;
        const uint32_t mapId = list->GetEntry(index)->id;
        auto map = std::ranges::find(m_maps, mapId, &TMap::id);
        if (map == m_maps.end()) {
            m_maps.emplace_back();
            map = std::prev(m_maps.end());
            map->id = mapId;
        }
        map->areas.push_back(area);
        map->isAwaited = !scene.IsMapInstalled(mapId);
    }
    return list != nullptr;
}

void CMapDownloaderServiceImpl::Proceed() {
    std::optional<EApiResult> end;
    try {
        end = TakeNextStep();
    } catch (const std::bad_alloc&) {
        end = KOutOfMemory;
    }
    // Comes last, outside the try block, because this object may be gone afterwards.
    if (end) End(*end);
}

std::optional<EApiResult> CMapDownloaderServiceImpl::TakeNextStep() {
    // Tested before m_remaining, so a download that was cancelled while its last tiles were on
    // their way still ends with KCancelled.
    if (m_isCancelled && CountInFlight() == 0) return KCancelled;
    const auto awaited = std::ranges::find(m_maps, true, &TMap::isAwaited);
    if (awaited != m_maps.end()) {
        if (m_engine.GetSceneMgr().RequestOffboardData(awaited->id, m_transfers)) return std::nullopt;
        return KSendFailed;
    }
    for (TMap& map : m_maps) {
        // A map that is held has been listed already, so its tiles are counted only once.
        if (!map.held && !ListTiles(map)) return KFailed;
    }
    if (m_remaining == 0) return KNoError;
    if (RequestTiles()) return std::nullopt;
    return KSendFailed;
}

// On all levels, but for those that are there.
bool CMapDownloaderServiceImpl::ListTiles(TMap& map) {
    CSceneMaps& maps = m_engine.GetSceneMgr().GetMaps();
    map.held = std::make_unique<CHeldMap>(maps.GetOpenMaps());
    CQTMapMgr* const open = map.held->Open(map.id) ? maps.GetOpenMaps().GetMap(map.id) : nullptr;
    if (!open) {
        Z48_RAISE(excMemory, 0);
        return false;
    }
    z48PWString path;
    if (maps.GetList()->GetMapFilePath(map.id, path)) AddFileName(path);
    for (const recti& area : map.areas) {
        for (uint32_t level = 0; level <= open->GetDepth(); ++level) {
            open->ForEachTile(area, level, [&](TTileId tile) {
                if (!open->HasTile(tile)) return;
                if (open->GetMapDBReader().IsTileCached(tile)) {
                    AddTileFile(map, tile);
                } else {
                    map.tiles.push_back(tile);
                }
            });
        }
    }
    // Lower levels come first in the queue. Sorting also brings equal tiles, which overlapping
    // areas yield, side by side as std::unique needs; the counts follow, since OnTileReceived
    // takes out a single entry.
    std::ranges::sort(map.tiles, {}, [](TTileId tile) { return std::pair(tile.GetLevel(), tile); });
    map.tiles.erase(std::unique(map.tiles.begin(), map.tiles.end()), map.tiles.end());
    m_total += map.tiles.size();
    m_remaining += map.tiles.size();
    return true;
}

size_t CMapDownloaderServiceImpl::CountInFlight() const {
    size_t count = 0;
    for (const TMap& map : m_maps) count += map.inFlight;
    return count;
}

// One map after the other.
bool CMapDownloaderServiceImpl::RequestTiles() {
    constexpr uint8_t kAllParts = 0xFF;
    if (m_isCancelled || CountInFlight() >= kFewInFlight) return true;
    const auto map = std::ranges::find_if(m_maps, [](const TMap& one) { return one.tiles.size() > one.inFlight; });
    COffboardComm* const server = m_engine.GetOffboardComm();
    if (map == m_maps.end() || !server) return server != nullptr;
    // The front of the list has been asked for already: with 7 tiles left and 5 in flight, the
    // batch is the last 2.
    const auto next = std::span(map->tiles).subspan(map->inFlight);
    const auto batch = next.first(std::min(next.size(), kMostAtOnce));
    if (!server->DrawData_Command({.mapId = map->id, .tiles = batch, .parts = kAllParts, .isCounted = false},
                                  &m_transfers)) {
        return false;
    }
    map->inFlight += batch.size();
    return true;
}

// --- What the engine tells

void CMapDownloaderServiceImpl::OnServerData(uint32_t mapId, int32_t status) {
    const auto map = std::ranges::find(m_maps, mapId, &TMap::id);
    // Ignores answers for maps that do not wait for one, and clears the mark so that the next step
    // turns to the next map.
    if (map == m_maps.end() || !std::exchange(map->isAwaited, false)) return;
    status == KNoError ? Proceed() : End(KFailed);
}

void CMapDownloaderServiceImpl::OnTileReceived(uint32_t mapId, TTileId tile, int32_t status) {
    const auto map = std::ranges::find(m_maps, mapId, &TMap::id);
    if (map == m_maps.end()) return;
    const auto found = std::ranges::find(map->tiles, tile);
    if (found == map->tiles.end()) return;
    // A tile further back was not requested here. If it comes all the same, it is one less to
    // fetch, but its failure does not end the download.
    const bool wasInFlight = static_cast<size_t>(found - map->tiles.begin()) < map->inFlight;
    if (status != KNoError) {
        if (wasInFlight) End(KIoError);
        return;
    }
    // Erasing moves the later tiles forward, so the front part shrinks only if the tile was in it:
    // with 6 in flight, index 2 leaves 5 and index 8 leaves 6.
    map->inFlight -= wasInFlight ? 1 : 0;
    map->tiles.erase(found);
    --m_remaining;
    if (!z48PTryStep([&] { AddTileFile(*map, tile); })) return End(KOutOfMemory);
    if (m_listener) {
        const auto lock = m_engine.LockUpdates();
        // The total is not zero, since a tile was found. With 2 of 3 left this gives 100 - 66 =
        // 34.
        m_listener->NotifyProgress(100 - static_cast<int32_t>(m_remaining * 100 / m_total));
    }
    if (m_isRunning) Proceed();
}

void CMapDownloaderServiceImpl::OnOnlineStateChanged(bool isLive) {
    if (!isLive) End(KOffline);
}

// --- File names

void CMapDownloaderServiceImpl::AddFileName(z48PWTextRef path) {
    if (!m_fileNames) return;
    for (const IString& name : *m_fileNames) {
        if (TextOf(name).View() == path.View()) return;
    }
    ThrowIfOutOfMemory(m_fileNames->Add(CStringImpl(path)));
}

void CMapDownloaderServiceImpl::AddTileFile(const TMap& map, TTileId tile) {
    CSceneMaps& maps = m_engine.GetSceneMgr().GetMaps();
    CQTMapMgr* const open = m_fileNames ? maps.GetOpenMaps().GetMap(map.id) : nullptr;
    if (!open) return;
    // The file is named after the tile's zone, so tiles of one zone yield the same name, which
    // AddFileName keeps once.
    const TTileId zone = open->GetMapDBReader().GetZoneLayout().GetZone(tile).zone;
    AddFileName(maps.GetTilesFolder().GetFilePath(map.id, zone.GetWord(), u"dat1"));
}

// --- The end

// The listener may delete this object.
void CMapDownloaderServiceImpl::End(EApiResult code) {
    if (!m_isRunning) return;
    // Reset clears the listener, and the call below may destroy the members, so both are copied
    // first. As m_isRunning is false by then, the listener can start another download from its
    // callback.
    IProgressListener* const listener = m_listener;
    CEngine& engine = m_engine;
    Reset();
    if (!listener) return;
    const auto lock = engine.LockUpdates();
    listener->NotifyComplete(code, nullptr);
}

void CMapDownloaderServiceImpl::Reset() {
    m_engine.RemoveListener(*this);
    m_isRunning = false;
    m_listener = nullptr;
    m_fileNames = nullptr;
    m_maps.clear();
    m_total = m_remaining = 0;
}
