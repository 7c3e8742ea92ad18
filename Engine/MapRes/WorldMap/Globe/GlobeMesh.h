// The sphere as one strip of triangles, with a picture of the earth wrapped round it: north at its top, the date line
// at both sides. Normals point to the centre.
#pragma once

#include <array>

#include "Engine/Graphics/RenderTypes.h"
#include "Platform/Core/Z48Std.h"
#include "Platform/Geometry/Vector3.h"

class CRenderer;

class CGlobeMesh {
public:
    static constexpr int32_t kSteps = 30;  // from pole to pole; twice as many go round
    static constexpr int32_t kVertexCount = kSteps * (2 * (2 * kSteps + 1) + 2);

    // False without memory.
    bool Init() { return m_usesBuffers || Build(); }
    // Between drawing it from memory, as at first, and from buffers of the device.
    void ToggleBuffers() { m_usesBuffers = !m_usesBuffers; }
    // With the texture, light and matrices that the renderer has.
    bool Draw(CRenderer& renderer);
    void ForgetBuffers() { m_buffers.fill(kNoDeviceObject); }

private:
    bool Build();
    bool GenerateVBO(CRenderer& renderer);
    // 0, or the number of the step that has failed.
    int32_t Upload(CRenderer& renderer);

    bool m_usesBuffers = false;
    z48std::vector<vec3> m_positions;
    z48std::vector<vec3> m_normals;
    z48std::vector<std::array<float, 2>> m_texCoords;
    // Of positions, normals and texture coordinates.
    std::array<uint32_t, 3> m_buffers = {kNoDeviceObject, kNoDeviceObject, kNoDeviceObject};
};
