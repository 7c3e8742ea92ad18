/*
 * Sizes two reusable vertex buffers from the patch size at construction and holds every addition
 * to their capacity, which is zero when memory ran out.
 */
#include "Engine/MapRes/WorldMap/Terrain/ElevationMeshMgr.h"

#include <bit>

#include "Platform/Core/Assert.h"
#include "Platform/Core/Log.h"

bool TElevationVertexBuffer::Allocate(uint32_t capacity) {
    const bool hasRoom =
        m_positions.Resize(capacity * sizeof(vec3i)) && m_texCoords.Resize(capacity * sizeof(z48PVec2<float>));
    m_capacity = hasRoom ? capacity : 0;
    m_count = 0;
    return hasRoom;
}

void TElevationVertexBuffer::Add(const TVertex& vertex) {
    if (m_count >= m_capacity) {
        Z48_ASSERT_AS(false, "nSizeVertex < buffVertex.size()");
        return;
    }
    Positions()[m_count] = vertex.position;
    TexCoords()[m_count++] = vertex.texCoord;
}

// With a patch size of 33, the 32 cells along a side have five trailing zero bits, which gives
// five levels.
z48PElevationMeshMgr::z48PElevationMeshMgr(uint32_t gridSize, uint32_t patchSize, bool geomorph)
    : m_gridSize(static_cast<int32_t>(gridSize)),
      m_patchSize(static_cast<int32_t>(patchSize)),
      m_levels(std::countr_zero(patchSize - 1)),
      m_geomorph(geomorph) {
    // A morph delta has three bits for its level.
    Z48_ASSERT_AS(m_levels >= 1 && m_levels <= 8, "nLessDetLevels && z48PMath<int32>::Log2( nLessDetLevels - 1 ) < 3");
    // A row in full detail has patchSize columns of two vertices each. The skirt is allocated
    // last, so its capacity alone shows that both buffers exist.
    if (!m_strip.Allocate(2 * patchSize) || !m_skirt.Allocate(2 * patchSize + 2)) {
        Z48_LOG(Error, "Failed to allocate buffer memory");
    }
}
