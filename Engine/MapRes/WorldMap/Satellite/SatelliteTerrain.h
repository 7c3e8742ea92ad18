// The ground that satellite squares lie on: where its heights come from, how high it is drawn, and which square meets
// which. All but opening and closing concerns the active view, and there must be one. Engine thread only.
#pragma once

#include <optional>

#include "Engine/MapRes/WorldMap/Satellite/SatelliteScene.h"
#include "Engine/MapRes/WorldMap/Satellite/SatelliteView.h"
#include "Engine/MapRes/WorldMap/Terrain/ElevationRelief.h"
#include "Engine/MapRes/WorldMap/Terrain/ElvOGLRenderer.h"
#include "Platform/IO/ChunkTable.h"

class CSatelliteTerrain final : public z48PElevationMeshMgr, private ITerrainScene {
public:
    struct TRange {
        int32_t lowest = 0;
        int32_t highest = 0;
    };

    explicit CSatelliteTerrain(const ISatelliteScene& scene) : z48PElevationMeshMgr(129, 33, true), m_scene(scene) {}

    bool Open();
    void Close();
    // From far above hills are drawn higher, or nobody would see them.
    void AdaptToCamera();

    // Nothing where no heights are stored: the ground is flat there.
    std::optional<TRange> GetElevationRange(TSatSquareId square);
    void ForgetElevationRange(TSatSquareId square);
    // Gives a square its mesh and, if it is to show the relief or has no picture, one of those.
    bool LoadSquareElevation(TSatSquareId square, bool showsRelief, CSatSquareData& data);
    // Null where the view has no ground.
    const z48PElevationMesh* GetMeshAtPoint(const vec2i& point) const;

    int32_t ScaleElevation(int32_t height) const { return m_scale * height >> kScaleBits; }
    bool IsBoxVisible(const recti& box, const TRange& heights) const;
    // Of x, height and y, as it is drawn.
    bool IsPointVisible(const vec3i& point) const;
    // Of the squares that were drawn last, and never below the sea.
    int32_t GetMaxElevation() const { return m_heights.highest; }

    void Render();
    CElvOGLRenderer& GetElvRenderer() { return m_renderer; }

    TElevationNeighbour GetNeighbourMesh(const z48PElevationMesh& mesh, EElevationSide side) override;

private:
    static constexpr int32_t kScaleBits = 4;

    TSatelliteView& GetView() const { return *m_scene.GetSatelliteView(); }
    const z48PElevationMesh* FindSquareMesh(TSatSquareId square) const;
    void SelectLevels();
    void UpdateEdgeLevels(const TSatSquare& coarse, TSatSquare& fine) const;
    void RenderSquareElv(const TSatSquare& square);

    bool IsPatchVisible(const recti& box, int32_t lowest, int32_t highest) const override {
        return IsBoxVisible(box, {lowest, highest});
    }
    int64_t GetDistanceSquared(const vec3i& point) const override;
    void DrawStrip(const z48PElevationMesh&, const TElevationVertexBuffer& strip, EElevationSide) override {
        m_renderer.DrawPatch(strip, CElvOGLRenderer::kStrip);
    }
    void DrawFan(const z48PElevationMesh&, const TElevationVertexBuffer& fan) override {
        m_renderer.DrawPatch(fan, CElvOGLRenderer::kFan);
    }
    bool UseSkirts() const override;
    int32_t GetSkirtBaseHeight() const override { return m_heights.lowest; }
    int32_t GetErrorScale() const override { return m_scale >> kScaleBits; }
    uint32_t GetErrorThreshold() const override { return m_threshold; }
    void ScaleVertexHeight(int32_t& height) const override { height = ScaleElevation(height); }

    CRenderer& GetRenderer() const override { return m_scene.GetRenderer(); }
    bool IsTerrainShown() const override {
        return m_scene.GetSatelliteView() && m_scene.GetSatelliteMode() & SM_TERRAIN;
    }

    const ISatelliteScene& m_scene;
    CElevationRelief m_relief{*this};
    CElvOGLRenderer m_renderer{*this};
    z48PChunkTable<uint64_t, std::optional<TRange>> m_ranges;  // has entries while it is open
    int32_t m_scale = 1 << kScaleBits;
    uint32_t m_threshold = 0;
    TRange m_heights;  // of the meshes that are being drawn
};
