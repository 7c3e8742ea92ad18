// Satellite pictures in place of the map's ground, flat or on hills. They come from the map server square by square and
// are kept on the card.
//
// Operations concern the active view (see SatelliteView.h) and do nothing without one. Engine thread only.
#pragma once

#include "Engine/Graphics/Hardware/OpenGLStatus.h"
#include "Engine/MapRes/WorldMap/Satellite/SatRequests.h"
#include "Engine/MapRes/WorldMap/Satellite/SatSquareCache.h"
#include "Engine/MapRes/WorldMap/Satellite/SatSquareData.h"
#include "Engine/MapRes/WorldMap/Satellite/SatelliteTerrain.h"

class CSatelliteData final : public z48PHeapObject, public IOpenGLStatus {
public:
    explicit CSatelliteData(ISatelliteScene& scene) : m_scene(scene), m_terrain(scene) {}

    // --- Views

    // The view begins or ceases to use it. Files are open, and memory is held, only while some view does.
    bool Init(bool start);
    // For any view, when it goes.
    void ReleaseView(TSatelliteView& view);
    // Chooses the level. False when there is none.
    bool Update();
    // The next culling reads them anew, as the mode wants them by then.
    void ReloadSquares(bool updateFirst);
    // What could not be found while it was away is looked for again.
    void OnCardReturned() { m_cache.OnCardReturned(); }
    // Levels and squares stay as they are, for whoever wants to look at them from elsewhere.
    void ToggleFrozen();

    // --- The frame

    // Finds and loads the squares for that part of the ground; `complete` tells whether all of them are there.
    // SatelliteLoading.cpp
    void Culling(const recti& bounds, bool& complete);
    // Whether they stand in for lands and waters.
    bool IsShown() const;
    void Render();

    bool AreVisibleSquaresCached();
    int32_t GetMemoryUsage() const;
    CSatelliteTerrain& GetTerrain() { return m_terrain; }

    // --- The map server

    static constexpr int32_t GetRequestImageSize() { return CSatSquareCache::kImageSize; }
    static constexpr uint8_t GetRequestFormat() { return 3; }
    void PrefetchBaseSquares() { m_requests.PrefetchBaseSquares(); }
    // What has been asked for will not come.
    void CancelRequests();
    // The server has said all that it has to say about a square.
    void OnRequestEnded(TSatSquareId square) { m_requests.OnRequestEnded(square); }
    // Whether views should ask again for squares that the server has failed to send. True once for each of them.
    bool HasPauseEnded() { return m_requests.HasPauseEnded(); }
    bool CanStoreSquares() const { return m_cache.IsOpen(); }
    // With the last piece `changed` becomes the square's part of the map.
    bool AddSquareData(const TSatSquarePiece& piece, recti& changed);
    bool HasSquare(TSatSquareId square) { return m_cache.HasSquare(square); }

private:
    // Null also when it is no user.
    TSatelliteView* GetView() const;
    bool HasTerrain() const { return m_scene.GetSatelliteMode() & SM_TERRAIN; }
    bool Start();
    void Stop();
    void ReleaseSquares();

    bool LoadSquares(TSatelliteView& view);
    ESatRead Acquire(const TSatelliteView& view, TSatSquareId square, std::shared_ptr<CSatSquareData>& data);
    CSatSquarePool::EForm ChooseForm(const TSatelliteView& view, TSatSquareId square);
    bool AddParentSquare(TSatelliteView& view, TSatSquareId square, int32_t shift);
    bool HasContent(const TSatelliteView& view) const;

    void RenderSquare(const TSatSquare& square) const;
    void OnResetContext() override { m_pool.ForgetTextures(); }

    ISatelliteScene& m_scene;
    CSatelliteTerrain m_terrain;
    CSatSquareCache m_cache;
    CSatSquarePool m_pool;
    CSatRequests m_requests{m_scene, m_cache};
    uint32_t m_userCount = 0;
    bool m_isFrozen = false;
};
