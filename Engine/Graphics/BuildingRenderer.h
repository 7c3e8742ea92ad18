// Draws buildings and their shadows.
//
// Whoever hands it buildings has set the render states and begun the batch. Shadows and loose faces are collected, and
// drawn in their order by DrawShadows and Render when the buildings stand. Engine thread only.
#pragma once

#include <memory>

#include "Engine/Graphics/BuildingGeometry.h"
#include "Engine/Graphics/Hardware/OpenGLBuffer.h"
#include "Engine/Graphics/SceneLight.h"

class CBuildingRenderer;

// A texture that is gone with the context that it was made in, wherever it lies then. It goes before its renderer.
class CBuildingTexture {
public:
    CBuildingTexture() = default;
    CBuildingTexture(const CBuildingTexture&) = delete;
    CBuildingTexture& operator=(const CBuildingTexture&) = delete;
    ~CBuildingTexture() { Release(); }

    bool Create(CBuildingRenderer& owner, const TTextureParam& param, const void* pixels);
    void Release();
    uint32_t GetId() const;  // kNoDeviceObject for none
    bool Exists() const { return GetId() != kNoDeviceObject; }

private:
    CBuildingRenderer* m_owner = nullptr;
    uint32_t m_context = 0;
    uint32_t m_id = kNoDeviceObject;
};

// Its pointers must be good until Render.
struct TBuildingFace {
    TRenderPolygon3D polygon;
    TRgba color = 0;
    uint32_t texture = kNoDeviceObject;
    int32_t depth = 0;     // larger is further away
    bool isFilled = true;  // otherwise an edge
};

// The same. A strip or, with indices, single triangles.
struct TShadowStrip {
    std::span<const vec2i> vertices;  // 1/32 map units
    std::span<const uint16_t> indices{};
    uint8_t darkness = 0;
};

class CBuildingRenderer final : public CSceneLight {
public:
    using TParts = std::span<const TBuildingPart>;

    explicit CBuildingRenderer(IRenderScene& scene) : CSceneLight(scene) {}

    // Before the first frame.
    void SetRenderer(CRenderer& renderer) {
        m_strips = std::make_unique<COpenGLBuffer>(renderer);
        m_renderer = &renderer;
    }
    CRenderer& GetRenderer() const { return *m_renderer; }
    // The context is lost, and with it every CBuildingTexture.
    void ForgetTextures() { ++m_context; }

    // While the sun is on the light is that of the place; by day it shades the walls and casts shadows.
    void UpdateLight(const vec2i& place);
    bool IsSunDown() const { return GetLight().y > 0; }

    // --- Ground plans, whose strips have been built

    // These bind the textures that let walls and their edges fade towards the ground. False when one can't be made.
    bool UseWallTexture(TRgba color);
    bool UseShadeTexture();
    // In between, walls get the renderer's colour.
    void BeginStrips();
    void EndStrips() { m_strips->End(); }
    void AddBuilding(TParts parts, const vec2i& corner);
    // To the renderer's batch, one of lines.
    void AddBuildingEdges(TParts parts, const vec2i& corner);

    // --- Models. Without a texture the faces have their own colours.

    void AddBuilding(const C3DMesh& mesh, uint32_t texture, uint8_t alpha);

    // --- What is collected

    // Nothing unless the sun shines.
    void CastShadow(TParts parts, const vec2i& corner);
    void CastShadow(const C3DMesh& mesh);
    void AddShadows(std::span<const TShadowStrip> strips, uint8_t darkness);
    void AddFace(const TBuildingFace& face) { m_faces.push_back(face); }
    // No pixel is darkened twice.
    void DrawShadows();
    // The faces from far to near, their edges only in a still view. Ends the frame: all that was collected goes.
    void Render(bool isStill);
    void DiscardCollected();

private:
    friend CBuildingTexture;

    // Of no vertices for a part that can't be drawn.
    TRenderPolygon3D MakeWalls(const TBuildingPart& part, const vec2i& corner);
    void EnsureTexCoords(size_t count);
    void AddSunlitPart(const TBuildingPart& part, TRenderPolygon3D polygon);
    bool IsSunShining() const { return IsSunOn() && !IsSunDown(); }
    vec2i GetShadowPlace(const vec3i& finePoint) const;
    std::span<vec2i> AllocateShadow(size_t vertexCount);
    void DrawEdgeFaces();
    void DrawFilledFaces();

    CRenderer* m_renderer = nullptr;
    uint32_t m_context = 0;  // counts those that were lost
    const vec3 m_lightWithoutSun = GetLight();

    CBuildingTexture m_wallTexture;
    TRgba m_wallColor = 0;
    CBuildingTexture m_shadeTexture;
    std::unique_ptr<COpenGLBuffer> m_strips;

    z48std::vector<TBuildingFace> m_faces;
    z48std::vector<TShadowStrip> m_shadows;
    // Of one polygon; their memory stays.
    z48std::vector<vec3i> m_vertices;
    z48std::vector<vec3> m_normals;
    z48std::vector<TRgba> m_colors;
    z48std::vector<z48PVec2<float>> m_texCoords;
    z48std::vector<uint16_t> m_lines;
};
