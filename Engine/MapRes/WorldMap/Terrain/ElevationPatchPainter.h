// Turns one patch of a mesh into triangles.
//
// Where the neighbour is coarser, the cells along that edge give way to fans that touch the edge only at the
// neighbour's vertices. Where the terrain ends, a skirt hides the gap below it.
#pragma once

#include "Engine/MapRes/WorldMap/Terrain/ElevationMesh.h"

class CElevationPatchPainter {
public:
    static bool HasBuffers(const z48PElevationMeshMgr& manager) { return manager.m_skirt.GetCapacity() > 0; }

    CElevationPatchPainter(const z48PElevationMesh& mesh, const TElevationPatch& patch)
        : m_mesh(mesh), m_manager(mesh.m_manager), m_patch(patch), m_span(m_manager.GetPatchSize() - 1) {}

    void Draw();
    // The whole mesh, by its four corners.
    void DrawFlatMesh();

private:
    using TVertex = TElevationVertexBuffer::TVertex;
    // An edge of the patch, and the two that meet it at its start and at its end.
    struct TEdge {
        EElevationSide side, start, end;
        bool isColumn;
        bool isFar;  // from the patch's first sample
    };
    static const std::array<TEdge, 4> kEdges;

    int32_t LookAcross(const TEdge& edge);
    void EmitEdgeFans(const TEdge& edge, int32_t neighbourLevel);
    void EmitInterior();
    void EmitSkirt(const TEdge& edge);
    void AddSkirtVertices(const TVertex& source, uint32_t sides);

    // Samples are counted from the patch's first one. One on a stitched edge slides as on the neighbour's level.
    TVertex MakeVertex(const vec2i& sample, int32_t edgeLevel) const;
    int32_t GetMorphFactor(const vec2i& sample) const;
    vec2i GetSample(const TEdge& edge, int32_t along, int32_t inward) const;
    int32_t GetStep() const { return 1 << m_patch.level; }
    int32_t GetInset(EElevationSide side) const { return m_stitched & side ? GetStep() : 0; }

    const z48PElevationMesh& m_mesh;
    z48PElevationMeshMgr& m_manager;
    const TElevationPatch& m_patch;
    int32_t m_span;           // cells along a side
    uint32_t m_stitched = 0;  // sides
    uint32_t m_skirted = 0;
};
