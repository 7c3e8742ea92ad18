// A frame of the map, 50,000 triangles of roads and areas in twenty colours and 500 texts, beside the same vertices
// lying ready in a buffer of the device. The time is that of all threads, since the device of this machine is a
// program.
#define GL_GLEXT_PROTOTYPES
#include <GLES/gl.h>
#include <GLES/glext.h>
#include <benchmark/benchmark.h>

#include <numeric>
#include <vector>

#include "Engine/Graphics/Hardware/OpenGLRenderer.h"
#include "tests/support/Engine/TestScene.h"

namespace {

constexpr int32_t kColors = 20;
constexpr int32_t kRoads = 2000, kRoadPoints = 12;  // ten triangles each
constexpr int32_t kAreas = 1000, kAreaPoints = 32;  // thirty triangles each, which are given by their corners
constexpr int32_t kTexts = 500, kLetters = 12;
constexpr int32_t kSpan = 2000;  // map units across the screen
constexpr float kHeight = kSpan / 2;

// The same strip of quads, leftover corners and all, wherever it starts.
struct TStrip {
    std::vector<vec2i> points;
    std::vector<uint16_t> indices;  // of its triangles

    TStrip(int32_t count, const vec2i& step) {
        for (int32_t i = 0; i < count; ++i) points.push_back({i / 2 * step.x, i % 2 ? 0 : step.y});
        for (int32_t i = 0; i + 2 < count; ++i) {
            for (const int32_t corner : {i + i % 2, i + 1 - i % 2, i + 2}) {
                indices.push_back(static_cast<uint16_t>(corner));
            }
        }
    }
};

struct TShape {
    const TStrip* strip;
    vec2i start;
    TRgba color;
};

class TMap {
public:
    TMap() {
        for (int32_t color = 0; color < kColors; ++color) {
            const TRgba shade = z48MakeRgba(80 + 8 * color, 200 - 8 * color, 120);
            for (int32_t i = 0; i < kAreas / kColors; ++i) shapes.push_back({&m_area, Place(), shade});
            for (int32_t i = 0; i < kRoads / kColors; ++i) shapes.push_back({&m_road, Place(), shade});
        }
        for (int32_t i = 0; i < kTexts; ++i) texts.push_back(Place() + vec2i(kSpan / 2, kSpan / 2));
    }

    std::vector<TShape> shapes;  // by colour
    std::vector<vec2i> texts;    // parts of the screen's size

private:
    vec2i Place() {
        const auto next = [this] {
            m_random = m_random * 1664525 + 1013904223;
            return static_cast<int32_t>((m_random >> 8) % kSpan) - kSpan / 2;
        };
        const int32_t x = next();
        return {x, next()};
    }

    uint32_t m_random = 1;
    TStrip m_area{kAreaPoints, {3, 20}};
    TStrip m_road{kRoadPoints, {8, 3}};
};

constexpr vec2i kLetterSize(8, 12);

class TFrame {
public:
    explicit TFrame(int32_t size) : m_surface(size, size), m_scene(m_surface), m_renderer(m_scene), m_size(size) {
        z48Platform::Init();
        m_renderer.SetViewport(0, 0, {size, size}, {size, size});
        m_renderer.InitRenderingAPI();
        m_scene.Look(m_renderer, {0, 0}, kHeight);
        const std::vector<uint8_t> letters(64 * 64, 200);
        TTextureParam param;
        param.width = param.height = 64;
        param.format = TColorFormat::Alpha8;
        m_texture = m_renderer.CreateTexture(param, letters.data(), ETextureOwner::Atlas);
    }
    ~TFrame() { z48Platform::Done(); }

    template <class F, class G>
    void Draw(F drawMap, G drawTexts) {
        m_renderer.BeginFrame();
        drawMap();
        m_renderer.Set2DProjection(true);
        m_renderer.UseTexture(m_texture);
        m_renderer.EnableState(RS_TEXTURE);
        m_renderer.EnableState(RS_BLEND);
        drawTexts();
        m_renderer.DisableState(RS_BLEND);
        m_renderer.DisableState(RS_TEXTURE);
        m_renderer.Set2DProjection(false);
        glFinish();
        m_renderer.EndFrame();
    }

    vec2i ToPixels(const vec2i& text) const { return {text.x * m_size / kSpan, text.y * m_size / kSpan}; }

    GlSurface m_surface;
    TestScene m_scene;
    COpenGLRenderer m_renderer;

private:
    const int32_t m_size;
    uint32_t m_texture;
};

void DrawWithEngine(benchmark::State& state) {
    const TMap map;
    TFrame frame(static_cast<int32_t>(state.range(0)));
    COpenGLRenderer& renderer = frame.m_renderer;
    const auto drawMap = [&] {
        vec2i points[kAreaPoints];
        TRenderPolygon3D polygon;
        polygon.vertices = points;
        COpenGLBuffer& buffer = renderer.GetBuffer();
        for (const TShape& shape : map.shapes) {
            if (!buffer.IsCollecting() || shape.color != renderer.GetColor()) {
                buffer.End();
                renderer.SetColor(shape.color);
                buffer.Begin(EBatch::Triangles, false);
            }
            const std::vector<vec2i>& strip = shape.strip->points;
            polygon.vertexCount = static_cast<int32_t>(strip.size());
            for (size_t i = 0; i < strip.size(); ++i) points[i] = shape.start + strip[i];
            const bool isArea = polygon.vertexCount == kAreaPoints;
            polygon.flags = PF_2D | PF_INT_VERTEX | PF_WORLD | (isArea ? PF_TRIANGLES : PF_STRIP);
            polygon.indices = isArea ? shape.strip->indices.data() : nullptr;
            polygon.indexCount = isArea ? static_cast<int32_t>(shape.strip->indices.size()) : 0;
            renderer.DrawPolygon3D(polygon, true);
        }
        buffer.End();
    };
    const auto drawTexts = [&] {
        const float texCoords[] = {0, 1, 1, 1, 0, 0, 1, 0};
        vec2i corners[4];
        TRenderPolygon3D polygon;
        polygon.vertexCount = 4;
        polygon.vertices = corners;
        polygon.texCoords = texCoords;
        polygon.flags = PF_2D | PF_INT_VERTEX | PF_STRIP;
        renderer.GetBuffer().Begin(EBatch::Triangles, true);
        for (const vec2i& text : map.texts) {
            renderer.SetColor(z48MakeRgba(0, 0, 0));
            const vec2i start = frame.ToPixels(text);
            for (int32_t i = 0; i < kLetters; ++i) {
                const int32_t left = start.x + i * kLetterSize.x, right = left + kLetterSize.x;
                const int32_t top = start.y, bottom = top + kLetterSize.y;
                corners[0] = {left, bottom};
                corners[1] = {right, bottom};
                corners[2] = {left, top};
                corners[3] = {right, top};
                renderer.DrawPolygon3D(polygon, true);
            }
        }
        renderer.GetBuffer().End();
    };
    for (auto _ : state) frame.Draw(drawMap, drawTexts);
    state.counters["calls"] = renderer.GetFrameCounts().drawCalls;
    state.counters["binds"] = renderer.GetFrameCounts().textureBinds;
}

struct TVertex {
    float x, y, z;
    float u, v;
    TRgba color;
};

// Vertices and 32-bit indices in buffers of the device that never change.
class TReadyGeometry {
public:
    void Add(const TStrip& strip, const vec2i& start, float unit, bool onMap, TRgba color) {
        for (const uint16_t index : strip.indices) {
            m_indices.push_back(static_cast<uint32_t>(m_vertices.size()) + index);
        }
        for (size_t i = 0; i < strip.points.size(); ++i) {
            const vec2i p = start + strip.points[i];
            const float x = static_cast<float>(p.x) * unit, y = static_cast<float>(p.y) * unit;
            m_vertices.push_back({x, onMap ? 0 : y, onMap ? y : 0, i % 2 ? 1.0f : 0.0f, i < 2 ? 0.0f : 1.0f, color});
        }
    }
    void Upload() {
        glGenBuffers(2, m_buffers);
        glBindBuffer(GL_ARRAY_BUFFER, m_buffers[0]);
        glBufferData(GL_ARRAY_BUFFER, static_cast<GLsizeiptr>(m_vertices.size() * sizeof(TVertex)), m_vertices.data(),
                     GL_STATIC_DRAW);
        glBindBuffer(GL_ELEMENT_ARRAY_BUFFER, m_buffers[1]);
        glBufferData(GL_ELEMENT_ARRAY_BUFFER, static_cast<GLsizeiptr>(m_indices.size() * sizeof(uint32_t)),
                     m_indices.data(), GL_STATIC_DRAW);
    }
    void Draw(bool textured) const {
        const auto offset = [](size_t bytes) { return reinterpret_cast<const void*>(bytes); };
        glBindBuffer(GL_ARRAY_BUFFER, m_buffers[0]);
        glBindBuffer(GL_ELEMENT_ARRAY_BUFFER, m_buffers[1]);
        glEnableClientState(GL_VERTEX_ARRAY);
        glEnableClientState(GL_COLOR_ARRAY);
        if (textured) glEnableClientState(GL_TEXTURE_COORD_ARRAY);
        glVertexPointer(3, GL_FLOAT, sizeof(TVertex), offset(0));
        glTexCoordPointer(2, GL_FLOAT, sizeof(TVertex), offset(offsetof(TVertex, u)));
        glColorPointer(4, GL_UNSIGNED_BYTE, sizeof(TVertex), offset(offsetof(TVertex, color)));
        glDrawElements(GL_TRIANGLES, static_cast<GLsizei>(m_indices.size()), GL_UNSIGNED_INT, nullptr);
        glDisableClientState(GL_TEXTURE_COORD_ARRAY);
        glDisableClientState(GL_COLOR_ARRAY);
        glDisableClientState(GL_VERTEX_ARRAY);
        glBindBuffer(GL_ARRAY_BUFFER, 0);
        glBindBuffer(GL_ELEMENT_ARRAY_BUFFER, 0);
    }

private:
    std::vector<TVertex> m_vertices;
    std::vector<uint32_t> m_indices;
    GLuint m_buffers[2] = {};
};

void DrawByHand(benchmark::State& state) {
    const TMap map;
    TFrame frame(static_cast<int32_t>(state.range(0)));
    TReadyGeometry shapes, letters;
    for (const TShape& shape : map.shapes) shapes.Add(*shape.strip, shape.start, 32, true, shape.color);
    const TStrip letter(4, {kLetterSize.x, -kLetterSize.y});
    for (const vec2i& text : map.texts) {
        for (int32_t i = 0; i < kLetters; ++i) {
            letters.Add(letter, frame.ToPixels(text) + vec2i(i * kLetterSize.x, kLetterSize.y), 1, false, z48MakeRgba(0, 0, 0));
        }
    }
    shapes.Upload();
    letters.Upload();
    for (auto _ : state) frame.Draw([&] { shapes.Draw(false); }, [&] { letters.Draw(true); });
}

// The side of the screen in pixels: the smaller it is, the less the device does for each vertex.
BENCHMARK(DrawWithEngine)->Arg(64)->Arg(1024)->MeasureProcessCPUTime()->UseRealTime()->Unit(benchmark::kMicrosecond);
BENCHMARK(DrawByHand)->Arg(64)->Arg(1024)->MeasureProcessCPUTime()->UseRealTime()->Unit(benchmark::kMicrosecond);

}  // namespace
