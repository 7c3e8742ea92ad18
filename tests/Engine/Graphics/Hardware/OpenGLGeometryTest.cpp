#include <gtest/gtest.h>

#include <cmath>
#include <numbers>

#include "Engine/Graphics/Hardware/OpenGLStatus.h"
#include "tests/support/Engine/TestRenderer.h"
#include "tests/support/HeapRefusal.h"

namespace {

constexpr TRgba kSea = z48MakeRgba(0, 0, 64);
constexpr uint32_t kScreen = PF_2D | PF_INT_VERTEX;
constexpr uint32_t kMap = kScreen | PF_WORLD;
constexpr int32_t kWidth = 320, kHeight = 240;

class OpenGLGeometry : public RendererTest {
protected:
    // Counter-clockwise, as everything that is to be seen.
    bool DrawBox(const recti& box, TRgba color, uint32_t flags = kScreen, bool batch = false) {
        vec2i corners[] = {{box.minX, box.maxY}, {box.maxX, box.maxY}, {box.minX, box.minY}, {box.maxX, box.minY}};
        if (flags & PF_WORLD) std::swap_ranges(corners, corners + 2, corners + 2);
        TRenderPolygon3D polygon;
        polygon.vertexCount = 4;
        polygon.vertices = corners;
        polygon.flags = flags | PF_STRIP;
        m_renderer.SetColor(color);
        return m_renderer.DrawPolygon3D(polygon, batch);
    }
    TRgba At(int32_t x, int32_t y) const { return m_surface.GetPixel(x, y); }
};

}  // namespace

TEST_F(OpenGLGeometry, DrawsInPixelsOfTheScreen) {
    DrawOnScreen([&] {
        EXPECT_TRUE(DrawBox({10, 20, 30, 50}, kRed));
        EXPECT_TRUE(DrawBox({-40, 200, 5, 900}, kGreen));  // cut at the edges
        EXPECT_FALSE(DrawBox({10, 20, 30, 50}, kGreen, kMap));
    });
    const struct {
        int32_t x, y;
        TRgba color;
    } pixels[] = {{10, 20, kRed}, {29, 49, kRed},   {9, 20, kSea},  {10, 19, kSea}, {30, 49, kSea},
                  {29, 50, kSea}, {0, 239, kGreen}, {5, 239, kSea}, {0, 199, kSea}, {4, 200, kGreen}};
    for (const auto& pixel : pixels) EXPECT_EQ(At(pixel.x, pixel.y), pixel.color) << pixel.x << ' ' << pixel.y;
}

TEST_F(OpenGLGeometry, MixesColorsByTheirAlpha) {
    DrawOnScreen([&] {
        const TRgba half = z48MakeRgba(255, 0, 0, 128);
        DrawBox({0, 0, 10, 10}, half);
        m_renderer.SetBlending(true);
        DrawBox({20, 0, 30, 10}, half);
        m_renderer.SetBlending(false);
    });
    EXPECT_EQ(At(5, 5), z48MakeRgba(255, 0, 0, 128));
    EXPECT_EQ(At(25, 5) & 0xFFFFFF, z48MakeRgba(128, 0, 32, 0));
}

// Wherever the camera stands and looks, a place lies where the rays of light lead.
TEST_F(OpenGLGeometry, DrawsPlacesAsTheCameraSeesThem) {
    const struct {
        vec2i camera;
        int32_t height;
        double pitch, heading;
        vec3i place;  // with its height
    } cases[] = {
        {{0, 0}, 1000, 90, 0, {300, 0, 400}},
        {{1250000, 4800000}, 1000, 90, 30, {1250300, 0, 4800400}},
        {{17999000, -4800000}, 2000, 45, 0, {17999500, 0, -4797000}},
        {{-1250000, 4800000}, 1000, 60, 200, {-1250200, 300, 4799200}},
    };
    for (const auto& test : cases) {
        Look(test.camera, static_cast<float>(test.height), test.pitch, test.heading);
        const double p = test.pitch * std::numbers::pi / 180, h = test.heading * std::numbers::pi / 180;
        const vec3d right(std::cos(h), 0, -std::sin(h));
        const vec3d up(std::sin(h) * std::sin(p), std::cos(p), std::cos(h) * std::sin(p));
        const vec3d forward(std::sin(h) * std::cos(p), -std::sin(p), std::cos(h) * std::cos(p));
        const vec3d ray(test.place.x - test.camera.x, test.place.y - test.height, test.place.z - test.camera.y);
        const double x = kWidth / 2 * (1 + right.Dot(ray) / forward.Dot(ray));
        const double y = kHeight / 2 * (1 - up.Dot(ray) / forward.Dot(ray));

        Draw([&] {
            TRenderPolygon3D point;
            point.vertexCount = 1;
            point.vertices = &test.place;
            point.flags = PF_POINTS | PF_INT_VERTEX;
            m_renderer.SetFillMode(false);
            m_renderer.SetPenWidth(4);
            m_renderer.SetColor(kRed);
            EXPECT_TRUE(m_renderer.DrawPolygon3D(point, false));
            m_renderer.SetFillMode(true);
        });
        EXPECT_EQ(At(static_cast<int32_t>(x), static_cast<int32_t>(y)), kRed) << test.pitch << ' ' << test.heading;
    }
}

TEST_F(OpenGLGeometry, DrawsAcrossTheDateLine) {
    Look({17999990, 0}, 100);
    const recti beyond(-18000000, 0, -17999950, 50);
    Draw([&] { DrawBox(beyond, kRed, kMap); });
    EXPECT_EQ(At(220, 100), kSea);
    m_scene.camera.wraps = true;
    Draw([&] { DrawBox(beyond, kRed, kMap); });
    EXPECT_EQ(At(220, 100), kRed);
    EXPECT_EQ(At(170, 100), kSea);
}

TEST_F(OpenGLGeometry, TurnsWithTheScreen) {
    // The view's first corner goes round the surface clockwise.
    const vec2i corners[] = {{5, 5}, {314, 5}, {314, 234}, {5, 234}};
    for (int32_t turns = 0; turns < 4; ++turns) {
        m_scene.orientation = turns;
        const z48Api::TScreenSize view =
            turns % 2 ? z48Api::TScreenSize{kHeight, kWidth} : z48Api::TScreenSize{kWidth, kHeight};
        m_renderer.SetViewport(0, 0, view, view);
        DrawOnScreen([&] { DrawBox({0, 0, 10, 10}, kRed); });
        for (int32_t i = 0; i < 4; ++i) {
            EXPECT_EQ(At(corners[i].x, corners[i].y), i == turns ? kRed : kSea) << turns << ' ' << i;
        }
    }
}

TEST_F(OpenGLGeometry, ChoosesThePrimitive) {
    const vec2i points[] = {{10, 40}, {70, 40}, {10, 10}, {70, 10}};
    // Inside the first and the second triangle, on the three sides of the first and at a corner.
    const struct {
        char name;
        int32_t x, y;
    } places[] = {{'1', 25, 30}, {'2', 55, 15}, {'a', 40, 40}, {'b', 41, 24}, {'c', 9, 25}, {'p', 71, 39}};
    const struct {
        bool fill;
        uint32_t flags;
        int32_t count;
        const char* drawn;
    } cases[] = {
        {true, 0, 3, "1"},
        {true, PF_LINE_LOOP, 3, "abc"},
        {true, PF_STRIP, 4, "12b"},
        {true, PF_STRIP | PF_TRIANGLES, 4, "1"},
        {false, 0, 3, "abc"},
        {false, PF_LINE_STRIP, 3, "ab"},
        {false, PF_LINES, 3, "a"},
        {false, PF_POINTS, 3, "p"},
        {false, PF_LINE_STRIP | PF_STRIP, 4, "12b"},
    };
    m_renderer.SetPenWidth(5);
    for (const auto& test : cases) {
        DrawOnScreen([&] {
            TRenderPolygon3D polygon;
            polygon.vertexCount = test.count;
            polygon.vertices = points;
            polygon.flags = kScreen | test.flags;
            m_renderer.SetColor(kRed);
            m_renderer.SetFillMode(test.fill);
            EXPECT_TRUE(m_renderer.DrawPolygon3D(polygon, false));
            m_renderer.SetFillMode(true);
        });
        std::string drawn;
        for (const auto& place : places) {
            if (At(place.x, place.y) == kRed) drawn += place.name;
        }
        EXPECT_EQ(drawn, test.drawn) << test.fill << ' ' << test.flags;
    }
}

TEST_F(OpenGLGeometry, RefusesWhatLeadsOutOfItsMemory) {
    const vec2i points[] = {{0, 50}, {50, 50}, {0, 0}};
    const uint16_t indices[] = {0, 1, 3};
    TRenderPolygon3D polygon;
    polygon.vertexCount = 3;
    polygon.vertices = points;
    polygon.indices = indices;
    polygon.indexCount = 3;
    polygon.flags = kScreen;
    m_renderer.SetColor(kRed);
    DrawOnScreen([&] {
        EXPECT_FALSE(m_renderer.DrawPolygon3D(polygon, false));
        EXPECT_FALSE(m_renderer.DrawPolygon3D(polygon, true));
        polygon.vertexCount = 8001;
        EXPECT_TRUE(m_renderer.DrawPolygon3D(polygon, false));
    });
    EXPECT_EQ(At(5, 40), kSea);
    EXPECT_EQ(m_log.Count("pol.m_nSizeVertex(8001) > 8000. Polygon skipped!"), 1u);
}

// Thousands of small polygons cost as many calls as full batches, and look as if each were drawn alone.
TEST_F(OpenGLGeometry, DrawsManyPolygonsTogether) {
    constexpr int32_t kBoxes = 4000;
    const auto drawBoxes = [&](bool batch) {
        if (batch) m_renderer.GetBuffer().Begin(EBatch::Triangles, true);
        for (int32_t i = 0; i < kBoxes; ++i) {
            const int32_t x = i * 7 % kWidth, y = i * 3 % kHeight;
            DrawBox({x, y, x + 9, y + 6}, z48MakeRgba(i & 0xFF, i >> 4 & 0xFF, 99), kScreen, batch);
        }
        if (batch) m_renderer.GetBuffer().End();
    };
    DrawOnScreen([&] { drawBoxes(false); });
    EXPECT_EQ(m_renderer.GetFrameCounts().drawCalls, static_cast<uint32_t>(kBoxes));
    const std::vector<uint32_t> alone = m_surface.Read();

    DrawOnScreen([&] { drawBoxes(true); });
    EXPECT_EQ(m_surface.Read(), alone);
    EXPECT_EQ(m_renderer.GetFrameCounts().drawCalls, 4 * kBoxes / COpenGLBuffer::kMaxVertices + 1u);

    // From then on a frame takes no memory.
    const std::function<void()> draw = [&] { drawBoxes(true); };
    m_scene.drawScene = [&] { DrawOnScreen(draw); };
    const HeapRefusal refusal;
    m_scene.drawScene();
    EXPECT_EQ(m_surface.Read(), alone);
}

TEST_F(OpenGLGeometry, DrawsInOrderWhatNoBatchTakes) {
    DrawOnScreen([&] {
        m_renderer.GetBuffer().Begin(EBatch::Triangles, true);
        DrawBox({0, 0, 40, 40}, kRed, kScreen, true);
        m_renderer.SetFillMode(false);
        m_renderer.SetPenWidth(10);
        const vec2i line[] = {{0, 20}, {40, 20}};
        TRenderPolygon3D polygon;
        polygon.vertexCount = 2;
        polygon.vertices = line;
        polygon.flags = kScreen | PF_LINES;
        m_renderer.SetColor(kGreen);
        EXPECT_TRUE(m_renderer.DrawPolygon3D(polygon, true));
        m_renderer.SetFillMode(true);
        m_renderer.GetBuffer().End();
    });
    EXPECT_EQ(At(20, 20), kGreen);
    EXPECT_EQ(At(20, 35), kRed);
}

TEST_F(OpenGLGeometry, DrawsFromDeviceBuffers) {
    const float vertices[] = {0, 50, 0, 50, 50, 0, 0, 0, 0, 50, 0, 0};
    const TRgba colors[] = {kGreen, kGreen, kGreen, kGreen};
    const uint16_t indices[] = {0, 1, 2, 2, 1, 3};
    TRenderPolygonVBO polygon;
    polygon.vertexCount = 4;
    polygon.vertices.data = vertices;
    m_renderer.SetColor(kRed);
    const auto draw = [&] {
        bool drawn = false;
        DrawOnScreen([&] { drawn = m_renderer.DrawPolygonVBO(polygon); });
        return drawn;
    };
    EXPECT_FALSE(draw());
    EXPECT_EQ(m_log.Count("DrawPolygonVBO failed! Engine ref 1"), 1u);
    polygon.flags = PF_STRIP | PF_TRIANGLES;
    EXPECT_TRUE(draw());
    EXPECT_EQ(At(40, 40), kRed);

    m_renderer.MakeCurrent();
    uint32_t vertexBuffer =
        m_renderer.CreateVertexBuffer(EVBOType::Vertex, vertices, sizeof vertices, ETextureOwner::Mesh);
    polygon.vertices = {vertexBuffer, nullptr, 0};
    polygon.colors.data = colors;
    polygon.indices.buffer =
        m_renderer.CreateVertexBuffer(EVBOType::Index, indices, sizeof indices, ETextureOwner::Mesh);
    polygon.indexCount = 6;
    polygon.flags = PF_TRIANGLES;
    EXPECT_TRUE(draw());
    EXPECT_EQ(At(40, 40), kGreen);
    EXPECT_EQ(At(40, 60), kSea);

    // A buffer that is gone: its offsets must not be taken for addresses.
    m_renderer.DeleteVertexBuffer(vertexBuffer);
    EXPECT_EQ(vertexBuffer, kNoDeviceObject);
    EXPECT_FALSE(draw());
    EXPECT_EQ(At(40, 40), kSea);
}

TEST_F(OpenGLGeometry, ShadesBatches) {
    const auto drawBatch = [&](bool vertexColors, bool shaded) {
        Draw([&] {
            m_renderer.SetColor(kRed);
            m_renderer.GetBuffer().Begin(EBatch::Triangles, vertexColors, shaded);
            DrawBox({-50, -50, 50, 50}, kRed, kMap, true);
            m_renderer.GetBuffer().End();
        });
        return At(kWidth / 2, kHeight / 2);
    };
    EXPECT_EQ(drawBatch(false, true), kRed);
    m_scene.shading = true;
    EXPECT_EQ(drawBatch(false, false), kRed);
    EXPECT_EQ(drawBatch(true, true), kRed);                                  // all at height 0
    EXPECT_EQ(drawBatch(false, true), z48MakeRgba(255, 50 * 32 & 0xFF, 0));  // by their distance
}

TEST_F(OpenGLGeometry, LightsWhatFacesTheSun) {
    const auto drawLit = [&](const auto& setLight) {
        DrawOnScreen([&] {
            m_renderer.SetAmbientLight(0);
            setLight();
            const vec2i corners[] = {{0, 50}, {50, 50}, {0, 0}, {50, 0}};
            const float normals[] = {0, 0, 1, 0, 0, 1, 0, 0, 1, 0, 0, 1};
            TRenderPolygon3D polygon;
            polygon.vertexCount = 4;
            polygon.vertices = corners;
            polygon.normals = normals;
            polygon.flags = kScreen | PF_STRIP;
            m_renderer.SetColor(z48MakeRgba(100, 200, 0));
            m_renderer.EnableState(RS_LIGHTING);
            m_renderer.DrawPolygon3D(polygon, false);
            m_renderer.DisableState(RS_LIGHTING);
        });
        return At(20, 20);
    };
    EXPECT_EQ(drawLit([&] { m_renderer.SetSunLight({0, 0, 1}, 0.2f, 0.8f, 0); }), z48MakeRgba(100, 200, 0));
    EXPECT_EQ(drawLit([&] { m_renderer.SetSunLight({0, 0, -1}, 0.2f, 0.8f, 0); }), z48MakeRgba(20, 40, 0));
    // What shines does so in a colour of its own.
    const auto shine = [&] {
        m_renderer.SetMaterial(EMaterialColor::Specular, 0, 0, 1, 1);
        m_renderer.SetMaterialShininess(0);
        m_renderer.SetSunLight({0, 0, 1}, 0, 0, 1);
    };
    EXPECT_EQ(drawLit(shine), z48MakeRgba(0, 0, 255));
    EXPECT_EQ(drawLit([&] { m_renderer.SetLightDirection(0, {0, 0, -1}); }), z48MakeRgba(0, 0, 0));
}

TEST_F(OpenGLGeometry, FogHidesWhatLiesBeyondItsEnd) {
    for (const auto& [end, seen] : {std::pair{0.0f, kGreen}, {10.0f, kRed}}) {
        DrawOnScreen([&, to = end] {
            m_renderer.SetFogParams(to - 1, to, kGreen);
            m_renderer.EnableFog();
            EXPECT_TRUE(DrawBox({10, 20, 30, 50}, kRed));
            m_renderer.DisableFog();
            EXPECT_TRUE(DrawBox({50, 20, 70, 50}, kRed));
        });
        EXPECT_EQ(At(20, 30), seen);
        EXPECT_EQ(At(60, 30), kRed);
    }
}

TEST_F(OpenGLGeometry, LosesNothingWithTheContext) {
    uint32_t texture = kNoDeviceObject;
    struct TOwner : IOpenGLStatus {
        explicit TOwner(uint32_t& newId) : id(newId) {}
        void OnResetContext() override { id = kNoDeviceObject; }
        uint32_t& id;
    } owner(texture);
    m_renderer.RegisterObserver(&owner);

    const auto draw = [&] {
        if (texture == kNoDeviceObject) {
            const TRgba pixels[] = {kRed, kGreen, kGreen, kRed};
            TTextureParam param;
            param.width = param.height = 2;
            param.magFilter = ETextureFilter::Nearest;
            texture = m_renderer.CreateTexture(param, pixels, ETextureOwner::Engine);
        }
        m_renderer.UseTexture(texture);
        m_renderer.EnableState(RS_TEXTURE);
        m_renderer.SetBlending(true);
        const vec2i corners[] = {{0, 100}, {100, 100}, {0, 0}, {100, 0}};
        const float texCoords[] = {0, 1, 1, 1, 0, 0, 1, 0};
        TRenderPolygon3D polygon;
        polygon.vertexCount = 4;
        polygon.vertices = corners;
        polygon.texCoords = texCoords;
        polygon.flags = kScreen | PF_STRIP;
        m_renderer.SetColor(z48MakeRgba(255, 255, 255, 128));
        m_renderer.DrawPolygon3D(polygon, false);
        m_renderer.DisableState(RS_TEXTURE);
    };
    DrawOnScreen(draw);
    const std::vector<uint32_t> before = m_surface.Read();
    EXPECT_EQ(At(20, 20) & 0xFF, 128u);

    m_surface.Lose();
    ASSERT_TRUE(m_surface.Initialize(nullptr));
    m_renderer.ResetContext();
    EXPECT_EQ(texture, kNoDeviceObject);
    DrawOnScreen(draw);
    EXPECT_EQ(m_surface.Read(), before);
    m_renderer.UnregisterObserver(&owner);
}
