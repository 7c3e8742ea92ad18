// Collects polygons that are drawn alike and hands them to the device together.
//
//     COpenGLBuffer& buffer = renderer.GetBuffer();
//     buffer.Begin(EBatch::Triangles, false);
//     ... renderer.DrawPolygon3D(polygon, true) for each ...
//     buffer.End();
//
// In between the colour may change from polygon to polygon when the batch has vertex colours; texture and render states
// must stay. Strips and fans become single triangles, so that all polygons of a kind fit together. A full buffer draws
// itself and goes on. Its memory stays from frame to frame.
#pragma once

#include <cstdint>

#include "Engine/Graphics/RenderTypes.h"
#include "Platform/Core/Platform.h"

class CRenderer;

enum class EBatch : int32_t {
    None,       // collects nothing
    Lines,      // single lines, line strips and closed lines
    Triangles,  // single triangles, strips and fans
    Edges,      // the same triangles, drawn as their three sides
};

class COpenGLBuffer : public z48PHeapObject {
public:
    // Called before the polygons are drawn.
    using TFlushCallback = void (*)(COpenGLBuffer& buffer);

    static constexpr int32_t kMaxVertices = 7500;

    explicit COpenGLBuffer(CRenderer& renderer) : m_renderer(renderer) {}
    COpenGLBuffer(const COpenGLBuffer&) = delete;
    COpenGLBuffer& operator=(const COpenGLBuffer&) = delete;

    // Without vertex colours everything gets the renderer's present colour. A shaded batch gets its colours from the
    // scene's shading while that is on.
    void Begin(EBatch batch, bool vertexColors, bool shaded = false, TFlushCallback callback = nullptr);
    // Draws what has been collected.
    void Flush();
    void End() {
        Flush();
        m_batch = EBatch::None;
    }
    void Discard() {
        m_indexCount = 0;
        End();
    }
    bool IsCollecting() const { return m_batch != EBatch::None; }

    // Appends a polygon whose indices are known to be good. writeVertices(float*) puts three floats for each vertex.
    // False when the polygon is of another kind or too large: it has to be drawn alone.
    template <class F>
    bool Add(const TRenderPolygon3D& polygon, EPrimitive primitive, TRgba color, F writeVertices) {
        float* place = Append(polygon, primitive, color);
        if (place) writeVertices(place);
        return place != nullptr;
    }

    static constexpr int32_t GetMaxVertices() { return kMaxVertices; }
    CRenderer& GetRenderer() const { return m_renderer; }

    // What the device needs to know. Absent attributes are null.
    EPrimitive GetPrimitive() const { return m_batch == EBatch::Triangles ? EPrimitive::Triangles : EPrimitive::Lines; }
    int32_t GetVertexCount() const { return m_vertexCount; }
    int32_t GetIndexCount() const { return m_indexCount; }
    const float* GetVertices() const { return m_vertices.Get<float>(); }
    const float* GetTexCoords() const { return m_texCoords.Get<float>(); }
    const float* GetNormals() const { return m_normals.Get<float>(); }
    const uint16_t* GetIndices() const { return m_indices.Get<uint16_t>(); }
    TRgba* GetColors() const { return m_colors.Get<TRgba>(); }
    TRgba GetColor() const { return m_color; }
    bool IsShaded() const { return m_shaded; }
    // Room for a colour a vertex in a batch that has none of its own; null when memory runs out.
    TRgba* MakeColors();

private:
    // One attribute of all vertices.
    struct TArray {
        CMemBuffer memory;
        bool used = false;

        template <class T>
        T* Get() const {
            return used ? reinterpret_cast<T*>(memory.GetData()) : nullptr;
        }
        bool Use(size_t bytes);
    };

    float* Append(const TRenderPolygon3D& polygon, EPrimitive primitive, TRgba color);
    bool Accepts(EPrimitive primitive) const;
    bool AppendFloats(TArray& array, const float* values, int32_t perVertex, int32_t count);
    void AppendIndices(const TRenderPolygon3D& polygon, EPrimitive primitive, int32_t corners);

    CRenderer& m_renderer;
    EBatch m_batch = EBatch::None;
    bool m_hasColors = false;
    bool m_shaded = false;
    TFlushCallback m_callback = nullptr;
    TRgba m_color = 0;

    int32_t m_vertexCount = 0;
    int32_t m_indexCount = 0;
    TArray m_vertices;
    TArray m_texCoords;
    TArray m_normals;
    TArray m_colors;
    TArray m_indices;
};
