/*
 * Builds a sphere as a single triangle strip and draws it either from arrays in memory or from
 * three vertex buffers. Both ways start with Build; the buffers are filled at the first draw that
 * wants them, after which the arrays are released. Switching back to memory therefore builds them
 * again.
 */
#include "Engine/MapRes/WorldMap/Globe/GlobeMesh.h"

#include "Engine/Graphics/Renderer.h"
#include "Engine/MapRes/WorldMap/Globe/GlobeCamera.h"
#include "Platform/Core/Exception.h"
#include "Platform/Core/Log.h"
#include "Platform/Geometry/MapUnits.h"

// Band by band from the north, each westward from the date line. Two more vertices lead to the next band unseen.
bool CGlobeMesh::Build() {
    if (!z48std::TryResize(m_positions, kVertexCount) || !z48std::TryResize(m_normals, kVertexCount) ||
        !z48std::TryResize(m_texCoords, kVertexCount)) {
        return false;
    }
    size_t count = 0;
    const auto add = [&](int32_t column, int32_t row) {
        // Column 0 has u = 1 and column 60 has u = 0: the same meridian, but opposite edges of the
        // picture, hence 61 columns. Column 30 in row 15 is longitude 0 on the equator.
        const double u = 1 - column / (2.0 * kSteps), v = static_cast<double>(row) / kSteps;
        const vec3d outward = CGlobeCamera::GetDirection({(u - 0.5) * kWorldWidth, (0.5 - v) * kWorldWidth / 2});
        m_positions[count] = vec3(outward * CGlobeCamera::kRadius);
        m_normals[count] = vec3(-outward);
        m_texCoords[count++] = {static_cast<float>(u), static_cast<float>(v)};
    };
    for (int32_t row = 1; row <= kSteps; ++row) {
        for (int32_t column = 0; column <= 2 * kSteps; ++column) {
            // Lower vertex first, going west: this makes the triangles counter-clockwise seen from
            // outside, which back face culling depends on.
            add(column, row);
            add(column, row - 1);
        }
        // Repeated vertices give triangles without area. Two of them keep the band's count even,
        // at 124, so the next band starts with the same winding.
        add(2 * kSteps, row);
        add(2 * kSteps, row);
    }
    return true;
}

bool CGlobeMesh::Draw(CRenderer& renderer) {
    if (!m_usesBuffers) {
        // Build resizes m_texCoords last, so if it has elements the other two arrays have theirs
        // as well.
        if (m_texCoords.empty() && !Build()) return false;
        return renderer.DrawPolygon3D({.vertexCount = kVertexCount,
                                       .vertices = m_positions.data(),
                                       .texCoords = m_texCoords[0].data(),
                                       .normals = &m_normals[0].x,
                                       .flags = PF_STRIP},
                                      false);
    }
    if (!GenerateVBO(renderer)) return false;
    TRenderPolygonVBO strip;
    strip.flags = PF_STRIP;
    strip.vertexCount = kVertexCount;
    strip.vertices.buffer = m_buffers[0];
    strip.normals.buffer = m_buffers[1];
    strip.texCoords.buffer = m_buffers[2];
    return renderer.DrawPolygonVBO(strip);
}

bool CGlobeMesh::GenerateVBO(CRenderer& renderer) {
    // The last buffer is created only after the others have succeeded, so it speaks for all three.
    if (m_buffers.back() != kNoDeviceObject) return true;
    const int32_t failed = Upload(renderer);
    // Reached after success and failure alike. New vectors are assigned because clearing would
    // keep the storage.
    m_positions = z48std::vector<vec3>();
    m_normals = z48std::vector<vec3>();
    m_texCoords = z48std::vector<std::array<float, 2>>();
    if (failed == 0) return true;
    // After a failure in step 3, for instance, the positions already have a buffer, which has to
    // be given back.
    for (uint32_t& buffer : m_buffers) renderer.DeleteVertexBuffer(buffer);
    Z48_RAISE(excExternal, 0);
    Z48_LOG(Error, "GenerateVBO failed! Error %i", failed);
    return false;
}

int32_t CGlobeMesh::Upload(CRenderer& renderer) {
    const auto upload = [&](uint32_t& buffer, const auto& values) {
        buffer = renderer.CreateVertexBuffer(EVBOType::Vertex, values.data(), kVertexCount * sizeof values[0],
                                             ETextureOwner::Planet);
        return buffer != kNoDeviceObject;
    };
    if (!Build()) return 1;
    if (!upload(m_buffers[0], m_positions)) return 2;
    if (!upload(m_buffers[1], m_normals)) return 3;
    return upload(m_buffers[2], m_texCoords) ? 0 : 4;
}
