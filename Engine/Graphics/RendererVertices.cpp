// Where are the vertices of a polygon, for the device?
#include <algorithm>
#include <type_traits>

#include "Engine/Graphics/Renderer.h"
#include "Platform/Geometry/MapUnits.h"

namespace {

// In fine units, like the distances in MakeRelative that are compared with half of it.
constexpr int32_t kFineWorldWidth = kWorldWidth * kFineUnits;

// Three floats from two or three coordinates.
template <size_t kSize, class T>
void CopyVertices(const void* vertices, int32_t count, float* out) {
    const T* in = static_cast<const T*>(vertices);
    for (int32_t i = 0; i < count; ++i, in += kSize, out += 3) {
        out[0] = static_cast<float>(in[0]);
        out[1] = static_cast<float>(in[1]);
        out[2] = kSize == 3 ? static_cast<float>(in[kSize - 1]) : 0.0f;
    }
}

// Two coordinates lie on the ground, three have the height in the middle.
template <size_t kSize, class T>
void MakeRelative(const void* vertices, int32_t count, const TCameraOrigin& origin, bool fineUnits, float* out) {
    // Integers are exact; floats that are far from the camera would lose the difference.
    using Wide = std::conditional_t<std::is_integral_v<T>, T, double>;
    const T* in = static_cast<const T*>(vertices);
    // Map units are multiplied up to the fine units in which the origin is given; fine vertices
    // are taken as they are.
    const Wide unit = fineUnits ? 1 : kFineUnits;
    const float offsetX = std::is_integral_v<T> ? origin.offsetX : 0.0f;
    const float offsetZ = std::is_integral_v<T> ? origin.offsetZ : 0.0f;

    Wide x = origin.x;
    // The first vertex decides for the whole polygon, which therefore is not torn apart. Say the
    // world is W wide, the camera at 0.49 W and the first vertex at -0.49 W: the distance is -0.98
    // W, x becomes -0.51 W, and the vertex ends up 0.02 W to the right of the camera. An empty
    // polygon has no first vertex to read, hence the test of count.
    if (kSize == 2 && origin.wraps && count > 0) {
        // What begins beyond the date line is drawn on this side of it.
        const Wide distance = in[0] * unit - x;
        if (distance > kFineWorldWidth / 2) x += kFineWorldWidth;
        if (distance < -kFineWorldWidth / 2) x -= kFineWorldWidth;
    }
    for (int32_t i = 0; i < count; ++i, in += kSize, out += 3) {
        // The subtraction comes before the conversion to float; the other way round, large
        // coordinates would be rounded before they cancel out.
        out[0] = (static_cast<float>(in[0] * unit - x) - offsetX) * origin.scale;
        // Heights are scaled but not taken relative to the camera.
        out[1] = kSize == 3 ? static_cast<float>(in[1] * unit) * origin.scale : 0.0f;
        out[2] = (static_cast<float>(in[kSize - 1] * unit - origin.z) - offsetZ) * origin.scale;
    }
}

// A copy of the world may lie further from the camera than 32 bits reach.
void MakeRelativeShifted(const TRenderPolygon3D& polygon, const TCameraOrigin& origin, float* out) {
    const int64_t unit = polygon.flags & PF_FINE_UNITS ? 1 : kFineUnits;
    // Moving the origin back by the shift moves the polygon forward by it. The shift counts in map
    // units even where the vertices are fine.
    const int64_t x = origin.x - int64_t{polygon.shift} * kFineUnits;
    for (const vec2i& place : std::span(static_cast<const vec2i*>(polygon.vertices), polygon.vertexCount)) {
        *out++ = (static_cast<float>(place.x * unit - x) - origin.offsetX) * origin.scale;
        *out++ = 0;
        *out++ = (static_cast<float>(place.y * unit - origin.z) - origin.offsetZ) * origin.scale;
    }
}

}  // namespace

// True with vertices still null means that the buffer has taken the polygon and nothing is left to
// draw. True with a pointer means that the caller draws from it; it may point into the scratch
// memory, which the next polygon overwrites. False means that the flags do not fit the current
// space or that memory ran out.
bool CRenderer::PrepareVertices(const TRenderPolygon3D& polygon, EPrimitive primitive, bool batch,
                                const float*& vertices) {
    const bool flat = polygon.flags & PF_2D, integer = polygon.flags & PF_INT_VERTEX;
    // Screen space takes flat vertices without PF_WORLD, or three floats; the world takes flat
    // vertices with PF_WORLD, or three coordinates of either type.
    if (m_screenSpace ? (flat ? polygon.flags & PF_WORLD : integer) : flat && !(polygon.flags & PF_WORLD)) return false;

    vertices = nullptr;
    if (batch) {
        const auto write = [&](float* place) { WriteVertices(polygon, place); };
        if (!(polygon.flags & PF_BLACK_OUTLINE) && m_buffer->Add(polygon, primitive, GetColor(), write)) return true;
        m_buffer->Flush();  // what was collected so far lies below
    }
    // Three floats per vertex are already the layout of the result, so the polygon's own array
    // serves without a copy.
    if (m_screenSpace && !flat) {
        vertices = static_cast<const float*>(polygon.vertices);
        return true;
    }
    float* scratch = ReserveVertexScratch(polygon.vertexCount);
    if (!scratch) return false;
    WriteVertices(polygon, scratch);
    vertices = scratch;
    return true;
}

// Needs room for three floats per vertex at out. It relies on the check in PrepareVertices: in
// screen space, vertices that are not flat are read as floats without looking at PF_INT_VERTEX.
void CRenderer::WriteVertices(const TRenderPolygon3D& polygon, float* out) const {
    const void* in = polygon.vertices;
    const int32_t count = polygon.vertexCount;
    const bool flat = polygon.flags & PF_2D, integer = polygon.flags & PF_INT_VERTEX;
    if (m_screenSpace) {
        if (!flat) {
            CopyVertices<3, float>(in, count, out);
        } else if (integer) {
            CopyVertices<2, int32_t>(in, count, out);
        } else {
            CopyVertices<2, float>(in, count, out);
        }
        return;
    }
    const TCameraOrigin& origin = m_scene.GetCameraOrigin();
    const bool fineUnits = polygon.flags & PF_FINE_UNITS;
    if (flat && integer && polygon.flags & PF_SHIFTED) {
        MakeRelativeShifted(polygon, origin, out);
    } else if (flat && integer) {
        MakeRelative<2, int32_t>(in, count, origin, fineUnits, out);
    } else if (flat) {
        MakeRelative<2, float>(in, count, origin, fineUnits, out);
    } else if (integer) {
        MakeRelative<3, int32_t>(in, count, origin, fineUnits, out);
    } else {
        MakeRelative<3, float>(in, count, origin, fineUnits, out);
    }
}

float* CRenderer::ReserveVertexScratch(int32_t vertexCount) {
    // Counting at least one vertex keeps the size above zero. The memory grows when needed and is
    // otherwise reused, so a pointer from an earlier call must not be kept.
    const size_t size = std::max(vertexCount, 1) * 3 * sizeof(float);
    if (m_vertexScratch.GetSize() < size && !m_vertexScratch.Resize(size)) return nullptr;
    return reinterpret_cast<float*>(m_vertexScratch.GetData());
}

bool CRenderer::DrawInBuffer(COpenGLBuffer& buffer, const TRenderPolygon3D& polygon) {
    // PrepareVertices adds to and flushes whatever m_buffer points to, so exchanging the pointer
    // redirects the batch for this one call.
    COpenGLBuffer* const previous = m_buffer;
    m_buffer = &buffer;
    const bool drawn = DrawPolygon3D(polygon, true);
    m_buffer = previous;
    return drawn;
}
