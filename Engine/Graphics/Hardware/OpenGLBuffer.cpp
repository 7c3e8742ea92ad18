/*
 * Joins many polygons into one indexed list of triangles or lines, which the renderer draws in one
 * call. Begin sets the kind of batch, Append copies a polygon's attributes and indices behind
 * those already there, and Flush draws and empties the lists. Append doesn't write the positions:
 * it returns the place for them, to be filled before the next flush. The arrays get their memory
 * at first use and keep it from batch to batch.
 */
#include "Engine/Graphics/Hardware/OpenGLBuffer.h"

#include <algorithm>
#include <cstring>

#include "Engine/Graphics/Renderer.h"

namespace {

// Enough for the sides of every triangle of the longest strip.
constexpr int32_t kMaxIndices = 6 * COpenGLBuffer::kMaxVertices;

// Calls triangle(a, b, c) for each triangle of the primitive, with places in the list of its corners. The last corner
// is the one that gives the colour in flat shading.
template <class F>
void ForEachTriangle(EPrimitive primitive, int32_t corners, F triangle) {
    switch (primitive) {
        case EPrimitive::TriangleStrip:
            // Odd triangles swap their first two corners, so that all turn the same way: 0, 1, 2
            // is followed by 2, 1, 3.
            for (int32_t i = 0; i + 2 < corners; ++i) triangle(i + i % 2, i + 1 - i % 2, i + 2);
            break;
        case EPrimitive::TriangleFan:
            for (int32_t i = 0; i + 2 < corners; ++i) triangle(0, i + 1, i + 2);
            break;
        default:
            // One or two corners left over at the end make no triangle.
            for (int32_t i = 0; i + 2 < corners; i += 3) triangle(i, i + 1, i + 2);
            break;
    }
}

template <class F>
void ForEachLine(EPrimitive primitive, int32_t corners, F line) {
    const int32_t step = primitive == EPrimitive::Lines ? 2 : 1;
    for (int32_t i = 0; i + 1 < corners; i += step) line(i, i + 1);
    // With two corners the closing line would only repeat the first.
    if (primitive == EPrimitive::LineLoop && corners > 2) line(corners - 1, 0);
}

// At most.
int64_t CountIndices(EBatch batch, EPrimitive primitive, int32_t corners) {
    // A loop has as many lines as corners, which is the most; a strip has one fewer. The sum is
    // made in 64 bits so that a huge count can't overflow before Append refuses it.
    if (batch == EBatch::Lines) return 2 * int64_t{corners};
    const int64_t triangles = primitive == EPrimitive::Triangles ? corners / 3 : std::max(corners - 2, 0);
    // As edges, a triangle has three sides of two indices. A strip of 4 corners thus needs 6
    // indices filled and 12 as edges.
    return triangles * (batch == EBatch::Edges ? 6 : 3);
}

}  // namespace

bool COpenGLBuffer::TArray::Use(size_t bytes) {
    // The memory doesn't grow later, so an array must ask for the same size each time.
    if (memory.GetSize() == 0 && !memory.Resize(bytes)) return false;
    used = true;
    return true;
}

void COpenGLBuffer::Begin(EBatch batch, bool vertexColors, bool shaded, TFlushCallback callback) {
    // What is collected still belongs to the old batch and must go out with its settings and
    // callback.
    Flush();
    m_batch = batch;
    m_hasColors = vertexColors;
    m_shaded = shaded;
    m_callback = callback;
    m_color = m_renderer.GetColor();
}

void COpenGLBuffer::Flush() {
    if (m_indexCount > 0) {
        // It runs before the drawing, so it can still bind a texture or set states.
        if (m_callback) m_callback(*this);
        m_renderer.DrawPolygon(*this);
    }
    m_vertexCount = m_indexCount = 0;
    // Unmarked arrays count as absent for the next polygons, though their memory stays.
    for (TArray* array : {&m_vertices, &m_texCoords, &m_normals, &m_colors, &m_indices}) array->used = false;
}

bool COpenGLBuffer::Accepts(EPrimitive primitive) const {
    switch (primitive) {
        case EPrimitive::Points:
            return false;
        case EPrimitive::Lines:
        case EPrimitive::LineLoop:
        case EPrimitive::LineStrip:
            return m_batch == EBatch::Lines;
        default:
            // A batch of edges takes triangles too and turns them into lines.
            return m_batch == EBatch::Triangles || m_batch == EBatch::Edges;
    }
}

float* COpenGLBuffer::Append(const TRenderPolygon3D& polygon, EPrimitive primitive, TRgba color) {
    const int32_t corners = polygon.indices ? polygon.indexCount : polygon.vertexCount;
    const int64_t indexCount = CountIndices(m_batch, primitive, corners);
    // A polygon that even an empty buffer couldn't hold is refused before anything is flushed.
    if (!Accepts(primitive) || polygon.vertexCount > kMaxVertices || indexCount > kMaxIndices) return nullptr;
    if (m_vertexCount + polygon.vertexCount > kMaxVertices || m_indexCount + indexCount > kMaxIndices) Flush();

    // The counts rise only at the end, so after a failure the next polygon writes over the same
    // places.
    if (!m_vertices.Use(kMaxVertices * 3 * sizeof(float)) || !m_indices.Use(kMaxIndices * sizeof(uint16_t)) ||
        !AppendFloats(m_texCoords, polygon.texCoords, 2, polygon.vertexCount) ||
        !AppendFloats(m_normals, polygon.normals, 3, polygon.vertexCount) || (m_hasColors && !MakeColors())) {
        return nullptr;
    }
    if (m_hasColors) {
        TRgba* colors = GetColors() + m_vertexCount;
        if (polygon.colors) {
            std::copy_n(polygon.colors, polygon.vertexCount, colors);
        } else {
            std::fill_n(colors, polygon.vertexCount, color);
        }
    }
    // The indices start from the old vertex count, so this must come before the count is raised.
    AppendIndices(polygon, primitive, corners);
    float* place = m_vertices.Get<float>() + 3 * m_vertexCount;
    m_vertexCount += polygon.vertexCount;
    return place;
}

// An attribute that only some polygons bring is zero for the others.
bool COpenGLBuffer::AppendFloats(TArray& array, const float* values, int32_t perVertex, int32_t count) {
    // As long as no polygon of the batch brings the attribute, its array stays out of use.
    if (!values && !array.used) return true;
    // Read before Use, which sets the mark.
    const bool isFirst = !array.used;
    if (!array.Use(static_cast<size_t>(kMaxVertices) * perVertex * sizeof(float))) return false;
    float* floats = array.Get<float>();
    float* place = floats + m_vertexCount * perVertex;
    // If 8 vertices came before without texture coordinates, their 16 floats are made zero now;
    // otherwise they would hold values of an earlier batch.
    if (isFirst) std::fill(floats, place, 0.0f);
    if (values) {
        std::copy_n(values, count * perVertex, place);
    } else {
        std::fill_n(place, count * perVertex, 0.0f);
    }
    return true;
}

void COpenGLBuffer::AppendIndices(const TRenderPolygon3D& polygon, EPrimitive primitive, int32_t corners) {
    uint16_t* next = m_indices.Get<uint16_t>() + m_indexCount;
    // The polygon counts its vertices from 0: behind 100 others, its corner 3 becomes 103.
    const auto add = [&, base = m_vertexCount](auto... corner) {
        ((*next++ = static_cast<uint16_t>(base + (polygon.indices ? polygon.indices[corner] : corner))), ...);
    };
    if (m_batch == EBatch::Lines) {
        ForEachLine(primitive, corners, add);
    } else if (m_batch == EBatch::Triangles) {
        ForEachTriangle(primitive, corners, add);
    } else {
        // The three sides as lines: ab, bc and ca. A side that two triangles share is added twice.
        ForEachTriangle(primitive, corners, [&](int32_t a, int32_t b, int32_t c) { add(a, b, b, c, c, a); });
    }
    // Counted from what was written, since CountIndices gives only an upper limit.
    m_indexCount = static_cast<int32_t>(next - m_indices.Get<uint16_t>());
}

TRgba* COpenGLBuffer::MakeColors() {
    return m_colors.Use(kMaxVertices * sizeof(TRgba)) ? GetColors() : nullptr;
}
