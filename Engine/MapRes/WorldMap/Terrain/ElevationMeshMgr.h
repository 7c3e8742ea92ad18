// The owner of the terrain's meshes. It fixes their geometry, lends them the buffers in which they build their
// triangles, and answers what they cannot know: what the camera sees and who their neighbours are.
//
// Engine thread only.
#pragma once

#include <cstdint>
#include <span>

#include "Platform/Core/Platform.h"
#include "Platform/Geometry/Envelope.h"
#include "Platform/Geometry/Vector3.h"

class z48PElevationMesh;

// A mesh's first row is its top and lies in the south.
enum EElevationSide : uint32_t { ES_NONE = 0, ES_LEFT = 1, ES_RIGHT = 2, ES_TOP = 4, ES_BOTTOM = 8 };

// One strip or fan.
class TElevationVertexBuffer {
public:
    struct TVertex {
        vec3i position;  // x, height and y in map units
        z48PVec2<float> texCoord;
    };

    // Without memory there is room for nothing.
    bool Allocate(uint32_t capacity);
    void Clear() { m_count = 0; }
    void Add(const TVertex& vertex);

    uint32_t GetCapacity() const { return m_capacity; }
    std::span<const vec3i> GetPositions() const { return {Positions(), m_count}; }
    std::span<const z48PVec2<float>> GetTexCoords() const { return {TexCoords(), m_count}; }

private:
    vec3i* Positions() const { return reinterpret_cast<vec3i*>(m_positions.GetData()); }
    z48PVec2<float>* TexCoords() const { return reinterpret_cast<z48PVec2<float>*>(m_texCoords.GetData()); }

    CMemBuffer m_positions;
    CMemBuffer m_texCoords;
    uint32_t m_capacity = 0;
    uint32_t m_count = 0;
};

struct TElevationNeighbour {
    const z48PElevationMesh* mesh = nullptr;
    int32_t levelShift = 0;  // it is 2 to this power times as large
    int32_t offset = 0;      // the first of its patches along the shared edge that touches the mesh that asks
};

class z48PElevationMeshMgr : public z48PHeapObject {
public:
    // Samples along a side of a mesh and of a patch, each one more than a power of two. With geomorph patches slide
    // from level to level.
    z48PElevationMeshMgr(uint32_t gridSize, uint32_t patchSize, bool geomorph);
    virtual ~z48PElevationMeshMgr() = default;

    int32_t GetGridSize() const { return m_gridSize; }
    int32_t GetPatchSize() const { return m_patchSize; }
    int32_t GetPatchesPerSide() const { return (m_gridSize - 1) / (m_patchSize - 1); }
    // Level L uses every 2^L-th sample. On this one a patch is a single cell.
    int32_t GetLevels() const { return m_levels; }
    int32_t GetErrorCount() const { return GetPatchesPerSide() * GetPatchesPerSide() * m_levels; }  // of a mesh
    bool IsGeomorph() const { return m_geomorph; }

    // Places are in map units, heights as they are stored.
    virtual bool IsPatchVisible(const recti& box, int32_t lowest, int32_t highest) const = 0;
    virtual int64_t GetDistanceSquared(const vec3i& point) const = 0;  // from the camera
    // One of the same size or a larger one.
    virtual TElevationNeighbour GetNeighbourMesh(const z48PElevationMesh& mesh, EElevationSide side) = 0;

    // The vertices lie where the mesh's wrap puts them. The side is that of a skirt.
    virtual void DrawStrip(const z48PElevationMesh& mesh, const TElevationVertexBuffer& strip, EElevationSide side) = 0;
    virtual void DrawFan(const z48PElevationMesh& mesh, const TElevationVertexBuffer& fan) = 0;

    // Whether borders without a neighbour hang a skirt, and down to where.
    virtual bool UseSkirts() const = 0;
    virtual int32_t GetSkirtBaseHeight() const = 0;
    // A level is good enough where (distance / (scale * its error))^2 exceeds the threshold.
    virtual int32_t GetErrorScale() const = 0;
    virtual uint32_t GetErrorThreshold() const = 0;
    virtual void ScaleVertexHeight(int32_t& height) const = 0;

private:
    friend class CElevationPatchPainter;

    int32_t m_gridSize;
    int32_t m_patchSize;
    int32_t m_levels;
    bool m_geomorph;
    TElevationVertexBuffer m_strip;
    TElevationVertexBuffer m_skirt;
};
