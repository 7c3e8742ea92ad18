// How do polygons get to OpenGL?
#include <GLES/gl.h>

#include <algorithm>

#include "Engine/Graphics/Hardware/OpenGLErrors.h"
#include "Engine/Graphics/Hardware/OpenGLRenderer.h"
#include "Platform/Core/Exception.h"
#include "Platform/Core/Log.h"

namespace {

// Exactly 8000 vertices are still drawn, 8001 are logged and skipped. The warning in DrawPolygon3D
// repeats the number in its text.
constexpr int32_t kMaxPolygonVertices = 8000;

// Indices come from map files, and OpenGL would read wherever they lead.
bool HasGoodIndices(const uint16_t* indices, int32_t indexCount, int32_t vertexCount) {
    if (!indices) return true;
    uint16_t largest = 0;
    for (int32_t i = 0; i < indexCount; ++i) largest = std::max(largest, indices[i]);
    // The largest index decides for them all: with 4 vertices 3 passes and 4 does not. An empty
    // list leaves 0 here, which passes as soon as there is one vertex.
    return largest < vertexCount;
}

// A vertex attribute that is on while it is in scope.
class TClientArray {
public:
    TClientArray(GLenum array, bool used) : m_array(used ? array : 0) {
        if (m_array) glEnableClientState(m_array);
    }
    ~TClientArray() {
        if (m_array) glDisableClientState(m_array);
    }
    TClientArray(const TClientArray&) = delete;
    TClientArray& operator=(const TClientArray&) = delete;

private:
    GLenum m_array;
};

// All attributes of packed vertices in memory. Absent ones are null.
class TClientArrays {
public:
    // The pointers turn into the bool that TClientArray takes, so null leaves that attribute off.
    // OpenGL notes only the addresses and reads through them at the draw call, so the arrays have
    // to live until then.
    TClientArrays(const float* vertices, const TRgba* colors, const float* texCoords, const float* normals)
        : m_vertices(GL_VERTEX_ARRAY, true),
          m_colors(GL_COLOR_ARRAY, colors),
          m_texCoords(GL_TEXTURE_COORD_ARRAY, texCoords),
          m_normals(GL_NORMAL_ARRAY, normals) {
        glVertexPointer(3, GL_FLOAT, 0, vertices);
        if (colors) glColorPointer(4, GL_UNSIGNED_BYTE, 0, colors);
        if (texCoords) glTexCoordPointer(2, GL_FLOAT, 0, texCoords);
        if (normals) glNormalPointer(GL_FLOAT, 0, normals);
    }

private:
    TClientArray m_vertices, m_colors, m_texCoords, m_normals;
};

GLenum TargetOf(EVBOType type) {
    return type == EVBOType::Vertex ? GL_ARRAY_BUFFER : GL_ELEMENT_ARRAY_BUFFER;
}

}  // namespace

// The first match wins, so a polygon with both PF_FAN and PF_STRIP is a fan. The three triangle
// kinds come before m_outline is looked at and are the same with and without it.
EPrimitive COpenGLRenderer::ChoosePrimitive(uint32_t flags) const {
    if (flags & PF_FAN) return EPrimitive::TriangleFan;
    if (flags & PF_TRIANGLES) return EPrimitive::Triangles;
    if (flags & PF_STRIP) return EPrimitive::TriangleStrip;
    // Without m_outline only PF_LINE_LOOP gives lines; the flags tested below and no flag at all
    // end as triangles. With it, a polygon that has none of the flags is drawn as its closed
    // border.
    if (!m_outline) return flags & PF_LINE_LOOP ? EPrimitive::LineLoop : EPrimitive::Triangles;
    if (flags & PF_LINE_STRIP) return EPrimitive::LineStrip;
    if (flags & PF_LINES) return EPrimitive::Lines;
    return flags & PF_POINTS ? EPrimitive::Points : EPrimitive::LineLoop;
}

void COpenGLRenderer::PrepareDraw(EPrimitive primitive, TRgba color, int32_t vertexCount) {
    if (m_deviceColor.Update(color)) {
        // Red lies in the lowest byte: 0x80FF0040 gives red 0x40, green 0, blue 0xFF and alpha
        // 0x80.
        glColor4ub(color & 0xFF, color >> 8 & 0xFF, color >> 16 & 0xFF, color >> 24);
    }
    // Relies on the order of EPrimitive: points and lines come up to LineStrip, triangles after
    // it. For triangles the width is not even compared, so that m_devicePenWidth does not claim a
    // width that was never sent.
    if (primitive <= EPrimitive::LineStrip && m_devicePenWidth.Update(GetPenWidth())) {
        glLineWidth(static_cast<GLfloat>(GetPenWidth()));
        glPointSize(static_cast<GLfloat>(GetPenWidth()));
    }
    ++m_counts.drawCalls;
    m_counts.vertices += vertexCount;
}

// Checks the polygon, lets PrepareVertices provide the positions and draws straight from memory.
// True means that it is dealt with, also when it is empty or too large; false comes from bad
// indices or from PrepareVertices.
bool COpenGLRenderer::DrawPolygon3D(const TRenderPolygon3D& polygon, bool batch) {
    if (polygon.vertexCount > kMaxPolygonVertices) {
        Z48_LOG(Warning, "COpenGLRenderer::DrawPolygon3D pol.m_nSizeVertex(%i) > 8000. Polygon skipped!",
                polygon.vertexCount);
        return true;
    }
    if (polygon.vertexCount <= 0 || !polygon.vertices) return true;
    if (!HasGoodIndices(polygon.indices, polygon.indexCount, polygon.vertexCount)) return false;

    const EPrimitive primitive = ChoosePrimitive(polygon.flags);
    const float* vertices = nullptr;
    if (!PrepareVertices(polygon, primitive, batch, vertices)) return false;
    if (!vertices) return true;

    const TClientArrays arrays(vertices, polygon.colors, polygon.texCoords, polygon.normals);
    PrepareDraw(primitive, GetColor(), polygon.vertexCount);
    if (polygon.indices) {
        // The cast needs EPrimitive to have the values of OpenGL's own constants.
        glDrawElements(static_cast<GLenum>(primitive), polygon.indexCount, GL_UNSIGNED_SHORT, polygon.indices);
    } else {
        glDrawArrays(static_cast<GLenum>(primitive), 0, polygon.vertexCount);
    }
    // Colours of vertices leave the device's own colour undefined.
    if (polygon.colors) m_deviceColor.isKnown = false;

    if (polygon.flags & PF_BLACK_OUTLINE) {
        glDisableClientState(GL_COLOR_ARRAY);
        // Counts as a second draw call. The border follows the vertices in the order they lie in
        // memory, not the indices.
        PrepareDraw(EPrimitive::LineLoop, z48MakeRgba(0, 0, 0), polygon.vertexCount);
        glDrawArrays(GL_LINE_LOOP, 0, polygon.vertexCount);
    }
    return true;
}

void COpenGLRenderer::DrawPolygon(COpenGLBuffer& buffer) {
    TRgba color = buffer.GetColor();
    TRgba* colors = buffer.GetColors();
    const bool textured = buffer.GetTexCoords();
    const bool shaded = buffer.IsShaded() && !textured && m_scene.IsScreenShadingOn();
    if (shaded) {
        // Null when memory runs out; the batch is then drawn in the buffer's single colour.
        colors = ShadeColors(buffer);
        SetShadeModel(true);
    } else if (textured && !colors) {
        // Textured batches without vertex colours take the colour that the renderer has at the
        // time of drawing, not the one kept in the buffer.
        color = GetColor();
    }

    const TClientArrays arrays(buffer.GetVertices(), colors, buffer.GetTexCoords(), buffer.GetNormals());
    PrepareDraw(buffer.GetPrimitive(), color, buffer.GetVertexCount());
    glDrawElements(static_cast<GLenum>(buffer.GetPrimitive()), buffer.GetIndexCount(), GL_UNSIGNED_SHORT,
                   buffer.GetIndices());
    if (colors) m_deviceColor.isKnown = false;
    if (shaded) SetShadeModel(false);
}

// Each run of vertices of one colour gets its shades. Without colours of their own all vertices lie on the ground and
// have the buffer's.
TRgba* COpenGLRenderer::ShadeColors(COpenGLBuffer& buffer) const {
    const int32_t count = buffer.GetVertexCount();
    // Has to be asked before MakeColors, which provides an array where there was none.
    const bool onGround = !buffer.GetColors();
    TRgba* colors = buffer.MakeColors();
    if (!colors) return nullptr;
    if (onGround) std::fill_n(colors, count, buffer.GetColor());
    for (int32_t first = 0, end = 0; first < count; first = end) {
        const TRgba color = colors[first];
        // The end is found before ShadeVertices overwrites the run. Colours A A B B B A give the
        // runs 0 to 2, 2 to 5 and 5 to 6, whose positions start at floats 0, 6 and 15.
        end = static_cast<int32_t>(
            std::find_if(colors + first, colors + count, [color](TRgba other) { return other != color; }) - colors);
        m_scene.ShadeVertices(color, onGround, buffer.GetVertices() + 3 * first, end - first, colors + first);
    }
    return colors;
}

// --- Device buffers

bool COpenGLRenderer::DrawPolygonVBO(const TRenderPolygonVBO& polygon) {
    if (!(polygon.flags & (PF_STRIP | PF_TRIANGLES))) {
        Z48_RAISE(excExternal, 0);
        HandleHWError("DrawPolygonVBO failed!", 1);
        return false;
    }
    const bool inMemory = polygon.indices.buffer == kNoDeviceObject;
    // An address when the indices lie in memory, otherwise an offset in the index buffer.
    const auto* indices = static_cast<const uint16_t*>(polygon.indices.data);
    if (inMemory ? !HasGoodIndices(indices, polygon.indexCount, polygon.vertexCount)
                 : !m_textures.HasGoodIndices(polygon.indices.buffer, polygon.vertexCount)) {
        return false;
    }
    if (inMemory) UnbindIndexBuffer();  // or the pointer is taken for a place in that

    const TClientArray vertices(GL_VERTEX_ARRAY, polygon.vertices.IsPresent());
    const TClientArray normals(GL_NORMAL_ARRAY, polygon.normals.IsPresent());
    const TClientArray colors(GL_COLOR_ARRAY, polygon.colors.IsPresent());
    const TClientArray texCoords(GL_TEXTURE_COORD_ARRAY, polygon.texCoords.IsPresent());
    // OpenGL takes an attribute from the buffer that is bound when it is told where the attribute lies.
    bool found = UseSource(polygon.vertices);
    glVertexPointer(3, GL_FLOAT, polygon.vertices.stride, polygon.vertices.data);
    // The right side of &= runs even after a failure, so only the draw is left out. Absent
    // attributes get a pointer too, which has no effect while their array is off.
    found &= UseSource(polygon.normals);
    glNormalPointer(GL_FLOAT, polygon.normals.stride, polygon.normals.data);
    found &= UseSource(polygon.colors);
    glColorPointer(4, GL_UNSIGNED_BYTE, polygon.colors.stride, polygon.colors.data);
    found &= UseSource(polygon.texCoords);
    glTexCoordPointer(2, GL_FLOAT, polygon.texCoords.stride, polygon.texCoords.data);
    if (!inMemory) found &= m_textures.SetActiveIndexBuffer(polygon.indices.buffer);

    if (found) {
        const EPrimitive primitive = polygon.flags & PF_STRIP ? EPrimitive::TriangleStrip : EPrimitive::Triangles;
        PrepareDraw(primitive, GetColor(), polygon.vertexCount);
        if (polygon.indices.IsPresent()) {
            glDrawElements(static_cast<GLenum>(primitive), polygon.indexCount, GL_UNSIGNED_SHORT, indices);
        } else {
            glDrawArrays(static_cast<GLenum>(primitive), 0, polygon.vertexCount);
        }
        if (polygon.colors.IsPresent()) m_deviceColor.isKnown = false;
    }
    // Drawing from memory counts on no buffer being bound: a leftover one would turn the addresses
    // in DrawPolygon3D and DrawPolygon into offsets.
    UnbindVertexBuffer();
    UnbindIndexBuffer();
    return found;
}

// False for a buffer that does not exist: an offset in it would be taken for an address.
bool COpenGLRenderer::UseSource(const TVertexSource& source) {
    if (source.buffer != kNoDeviceObject) return m_textures.SetActiveVertexBuffer(source.buffer);
    UnbindVertexBuffer();
    return true;
}

// Leaves nothing bound to the target, whether it works or not. Old errors are dropped first, so
// that the one asked for at the end comes from these calls.
uint32_t COpenGLRenderer::CreateVBO(EVBOType type, const void* data, uint32_t size) {
    const GLenum target = TargetOf(type);
    GLuint name = 0;
    DropErrors();
    glGenBuffers(1, &name);
    glBindBuffer(target, name);
    glBufferData(target, size, data, GL_STATIC_DRAW);
    glBindBuffer(target, 0);
    if (name != 0 && glGetError() == GL_NO_ERROR) return name;
    // OpenGL ignores the name 0, so this holds also when no name was given out.
    glDeleteBuffers(1, &name);
    Z48_RAISE(excExternal, 0);
    HandleHWError("CreateVBO failed.", 1);
    return kNoDeviceObject;
}

void COpenGLRenderer::BindVBO(EVBOType type, uint32_t name) {
    glBindBuffer(TargetOf(type), name == kNoDeviceObject ? 0 : name);
}

void COpenGLRenderer::ReleaseVBO(uint32_t name) {
    glDeleteBuffers(1, &name);
}
