// A frame of the map, 50,000 triangles of roads and areas in twenty colours and 500 texts, beside the same vertices
// lying ready in a buffer of the device. The time is that of all threads, since the device of this machine is a
// program. The texts are names in three sizes, every tenth one Arabic.
#define GL_GLEXT_PROTOTYPES
#include <GLES/gl.h>
#include <GLES/glext.h>
#include <benchmark/benchmark.h>

#include <cmath>
#include <vector>

#include "Engine/Graphics/Font.h"
#include "Engine/Graphics/Hardware/FontManagerOGL.h"
#include "Engine/Graphics/Hardware/OpenGLRenderer.h"
#include "Platform/Core/System.h"
#include "tests/support/Engine/TestScene.h"
#include "tests/support/HeapRefusal.h"
#include "tests/support/card/ReadyCard.h"

namespace {

// Draws the same map in two ways and compares their times. DrawWithEngine hands every shape and
// text to the renderer in each frame, while DrawByHand collects all vertices once, puts them into
// device buffers and then only draws these. TMap makes the same shapes and texts every time, and
// TFrame owns the surface and the renderer and gives both ways the same frame: map first, then
// texts in the 2D projection. Both draw one frame ahead of the timed loop.
constexpr int32_t kColors = 20;
constexpr int32_t kRoads = 2000, kRoadPoints = 12;  // ten triangles each
// n points make n - 2 triangles: 2000 * 10 + 1000 * 30 = 50,000. DrawWithEngine tells areas from
// roads by this count and sizes its array with it, so it must differ from kRoadPoints and be the
// larger one.
constexpr int32_t kAreas = 1000, kAreaPoints = 32;  // thirty triangles each, which are given by their corners
constexpr int32_t kTexts = 500;
constexpr int32_t kSpan = 2000;  // map units across the screen
constexpr float kHeight = kSpan / 2;

// The same strip of quads, leftover corners and all, wherever it starts.
struct TStrip {
    std::vector<vec2i> points;
    std::vector<uint16_t> indices;  // of its triangles

    TStrip(int32_t count, const vec2i& step) {
        // The points go in pairs, upper and lower. A step of {8, 3} gives (0, 3), (0, 0), (8, 3),
        // (8, 0) and so on.
        for (int32_t i = 0; i < count; ++i) points.push_back({i / 2 * step.x, i % 2 ? 0 : step.y});
        for (int32_t i = 0; i + 2 < count; ++i) {
            // Odd triangles swap their first two corners, so that all turn the same way: 0, 1, 2
            // is followed by 2, 1, 3.
            for (const int32_t corner : {i + i % 2, i + 1 - i % 2, i + 2}) {
                indices.push_back(static_cast<uint16_t>(corner));
            }
        }
    }
};

struct TShape {
    // Points into the TMap that made the shape, so it must not outlive or be moved away from that
    // map.
    const TStrip* strip;
    vec2i start;
    TRgba color;
};

struct TText {
    std::u16string name;
    vec2i place;  // in parts of the screen's size
    z48PVec2<float> direction;
    int32_t size;
};

class TMap {
public:
    TMap() {
        for (int32_t color = 0; color < kColors; ++color) {
            // Runs from (80, 200, 120) to (232, 48, 120), so no channel leaves its range and no
            // two colours are equal.
            const TRgba shade = z48MakeRgba(80 + 8 * color, 200 - 8 * color, 120);
            for (int32_t i = 0; i < kAreas / kColors; ++i) shapes.push_back({&m_area, Place(), shade});
            for (int32_t i = 0; i < kRoads / kColors; ++i) shapes.push_back({&m_road, Place(), shade});
        }
        constexpr const char16_t* kStems[] = {u"Bahnhof", u"Mühlen", u"Kirch", u"Schloss", u"Garten", u"See", u"Post"};
        for (int32_t i = 0; i < kTexts; ++i) {
            std::u16string name = i % 10 == 9 ? u"شارع الملك " : kStems[i % 7] + std::u16string(u"weg ");
            // The number makes each name different, such as "Bahnhofweg 0" for the first.
            for (const char digit : std::to_string(i)) name += digit;
            // From -1 to 1 radian in steps of a quarter, so the cosine stays positive and no text
            // runs to the left.
            const float angle = static_cast<float>(i % 9 - 4) / 4;
            // Place is centred on zero; the shift brings it to 0 up to 1999, as DrawText expects.
            texts.push_back(
                {name, Place() + vec2i(kSpan / 2, kSpan / 2), {std::cos(angle), std::sin(angle)}, 12 + i % 3});
        }
    }

    std::vector<TShape> shapes;  // by colour
    std::vector<TText> texts;

private:
    vec2i Place() {
        const auto next = [this] {
            // Unsigned arithmetic wraps around without harm. The state starts at 1, so every TMap
            // is laid out alike: the first step gives 1015568748, and thus an x of 65.
            m_random = m_random * 1664525 + 1013904223;
            // The lowest bits of such a generator repeat soon, so they are dropped. The cast comes
            // before the subtraction, which can go below zero.
            return static_cast<int32_t>((m_random >> 8) % kSpan) - kSpan / 2;
        };
        const int32_t x = next();
        return {x, next()};
    }

    uint32_t m_random = 1;
    TStrip m_area{kAreaPoints, {3, 20}};
    TStrip m_road{kRoadPoints, {8, 3}};
};

class TFrame {
public:
    explicit TFrame(const benchmark::State& state)
        : m_size(static_cast<int32_t>(state.range(0))), m_halo(static_cast<int32_t>(state.range(1))) {
        const z48PWString card{z48PATextRef(GetSampleCardPath())};
        z48Platform::GetSystem()->SetAppResBasePaths(card, card);
        m_renderer.SetViewport(0, 0, {m_size, m_size}, {m_size, m_size});
        m_renderer.InitRenderingAPI();
        m_scene.Look(m_renderer, {0, 0}, kHeight);
    }

    template <class F, class G>
    void Draw(F drawMap, G drawTexts) {
        m_renderer.BeginFrame();
        drawMap();
        m_renderer.Set2DProjection(true);
        drawTexts();
        m_renderer.Set2DProjection(false);
        // Waits until the device has drawn everything, so the time covers the drawing and not just
        // the handing over of commands.
        glFinish();
        m_renderer.EndFrame();
    }

    void DrawText(const TText& text) {
        m_renderer.SetFont({.size = text.size, .alignH = TRenderAttributes::Centre});
        // Multiplied before dividing, since these are integers: 1000 on a screen of 1024 pixels
        // gives 512, where dividing first would give 0.
        m_renderer.SetDrawOffset(text.place.x * m_size / kSpan, text.place.y * m_size / kSpan);
        m_renderer.DrawRotatedText(text.name, text.direction, {m_halo, z48MakeRgba(255, 255, 255)}, true);
    }

    COpenGLRenderer& GetRenderer() { return m_renderer; }

private:
    // As the first member it starts the platform before the surface, scene and renderer are made,
    // and ends it after they are gone. These three must keep their order too, each being built on
    // the one before.
    struct TPlatform {
        TPlatform() { z48Platform::Init(); }
        ~TPlatform() { z48Platform::Done(); }
    };

    TPlatform m_platform;
    const int32_t m_size;
    const int32_t m_halo;
    GlSurface m_surface{m_size, m_size};
    TestScene m_scene{m_surface};
    COpenGLRenderer m_renderer{m_scene};
};

void DrawWithEngine(benchmark::State& state) {
    const TMap map;
    TFrame frame(state);
    COpenGLRenderer& renderer = frame.GetRenderer();
    const auto drawMap = [&] {
        vec2i points[kAreaPoints];
        TRenderPolygon3D polygon;
        polygon.vertices = points;
        COpenGLBuffer& buffer = renderer.GetBuffer();
        for (const TShape& shape : map.shapes) {
            // The shapes lie sorted by colour, so a new batch is needed only at a change of colour
            // or when none is open. The old batch ends before the colour changes, so its shapes
            // keep theirs.
            if (!buffer.IsCollecting() || shape.color != renderer.GetColor()) {
                buffer.End();
                renderer.SetColor(shape.color);
                buffer.Begin(EBatch::Triangles, false);
            }
            const std::vector<vec2i>& strip = shape.strip->points;
            polygon.vertexCount = static_cast<int32_t>(strip.size());
            for (size_t i = 0; i < strip.size(); ++i) points[i] = shape.start + strip[i];
            const bool isArea = polygon.vertexCount == kAreaPoints;
            // Both shapes are strips of points, but areas go in as 90 indices for 30 triangles,
            // and roads as a bare strip without indices.
            polygon.flags = PF_2D | PF_INT_VERTEX | PF_WORLD | (isArea ? PF_TRIANGLES : PF_STRIP);
            polygon.indices = isArea ? shape.strip->indices.data() : nullptr;
            polygon.indexCount = isArea ? static_cast<int32_t>(shape.strip->indices.size()) : 0;
            renderer.DrawPolygon3D(polygon, true);
        }
        // The loop ends a batch only when another begins, so the last one is ended here, before
        // the projection changes.
        buffer.End();
    };
    const auto drawTexts = [&] {
        renderer.GetFontManager()->BeginGlyphBatch();
        for (const TText& text : map.texts) frame.DrawText(text);
        renderer.GetFontManager()->EndGlyphBatch();
    };
    // Keeps the work of a first frame out of the times and the counts.
    frame.Draw(drawMap, drawTexts);
    const HeapRequests requests;
    for (auto _ : state) frame.Draw(drawMap, drawTexts);
    // The sum over all iterations, not the mean: one request a frame shows as 100 after 100
    // frames.
    state.counters["allocations"] = static_cast<double>(requests.GetCount());
    state.counters["vertices"] = renderer.GetFrameCounts().vertices;
    state.counters["calls"] = renderer.GetFrameCounts().drawCalls;
    state.counters["binds"] = renderer.GetFrameCounts().textureBinds;
}

// The device reads this layout straight from the buffer. Draw takes the position from offset 0 and
// the colour as four bytes, so x must stay first.
struct TVertex {
    float x, y, z;
    float u, v;
    TRgba color;
};

// Vertices and 32-bit indices in buffers of the device that never change.
class TReadyGeometry {
public:
    void Add(const TShape& shape) {
        // The indices go in before the points, while the vertex count is still the number of this
        // shape's first vertex. After an area of 32 points, index 0 becomes 32.
        for (const uint16_t index : shape.strip->indices) m_indices.push_back(GetVertexCount() + index);
        for (const vec2i& point : shape.strip->points) {
            const z48PVec2<float> place((shape.start + point) * 32);
            // The map lies in the plane of x and z, so the point's y becomes z and the height is
            // 0.
            m_vertices.push_back({place.x, 0, place.y, 0, 0, shape.color});
        }
    }
    // What the renderer has collected.
    void Add(const COpenGLBuffer& buffer) {
        for (int32_t i = 0; i < buffer.GetIndexCount(); ++i)
            m_indices.push_back(GetVertexCount() + buffer.GetIndices()[i]);
        for (int32_t i = 0; i < buffer.GetVertexCount(); ++i) {
            // Three floats of place and two of texel for each vertex: vertex 5 starts at floats 15
            // and 10.
            const float *place = buffer.GetVertices() + 3 * i, *texel = buffer.GetTexCoords() + 2 * i;
            m_vertices.push_back({place[0], place[1], place[2], texel[0], texel[1], buffer.GetColors()[i]});
        }
    }
    uint32_t GetVertexCount() const { return static_cast<uint32_t>(m_vertices.size()); }

    // Comes after the last Add and before the first Draw, which takes its index count from the
    // vector and not from the buffer.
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
        // While a buffer is bound, OpenGL takes these pointers as byte offsets into it.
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
        // With a buffer left bound, later pointers into ordinary memory would be taken as offsets.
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
    TFrame frame(state);
    COpenGLRenderer& renderer = frame.GetRenderer();
    TReadyGeometry shapes, letters;
    for (const TShape& shape : map.shapes) shapes.Add(shape);
    uint32_t glyphs = kNoDeviceObject;
    const auto collect = [&] {
        renderer.EnableState(RS_TEXTURE);
        for (const TText& text : map.texts) {
            // A batch for each text, whose vertices are read after drawing and before the batch
            // ends.
            renderer.GetFontManager()->BeginGlyphBatch();
            frame.DrawText(text);
            letters.Add(renderer.GetFirstBuffer());
            renderer.GetFontManager()->EndGlyphBatch();
        }
        // All letters are later drawn with this one texture, so the glyphs of all texts must lie
        // in it.
        glyphs = renderer.GetBoundTexture();
        renderer.DisableState(RS_TEXTURE);
        shapes.Upload();
        letters.Upload();
    };
    // Collecting needs an open frame in the 2D projection, so it takes the place of the texts in a
    // frame without a map.
    frame.Draw([] {}, collect);

    const auto drawTexts = [&] {
        glBindTexture(GL_TEXTURE_2D, glyphs);
        glEnable(GL_TEXTURE_2D);
        glEnable(GL_BLEND);
        letters.Draw(true);
        // Switched off again, since the next frame begins with the map, which has no texture.
        glDisable(GL_BLEND);
        glDisable(GL_TEXTURE_2D);
    };
    for (auto _ : state) frame.Draw([&] { shapes.Draw(false); }, drawTexts);
    state.counters["vertices"] = shapes.GetVertexCount() + letters.GetVertexCount();
}

// The side of the screen in pixels (the smaller it is, the less the device does for each vertex), and the halo.
void SetUp(benchmark::internal::Benchmark* frames) {
    // Four runs, each side with and without the halo; TFrame reads them as range 0 and range 1.
    frames->ArgsProduct({{64, 1024}, {0, 1}})->MeasureProcessCPUTime()->UseRealTime()->Unit(benchmark::kMicrosecond);
}
BENCHMARK(DrawWithEngine)->Apply(SetUp);
BENCHMARK(DrawByHand)->Apply(SetUp);

}  // namespace
