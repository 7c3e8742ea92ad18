// Draws the strips and fans of the terrain, a batch for each square.
//
//     Begin();
//     for each square: RenderStart(texture); DrawPatch(...) for what its mesh emits; RenderEnd();
//     End();
//
// What a square without its RenderEnd has added is dropped. Engine thread only.
#pragma once

#include "Engine/Graphics/RenderTypes.h"
#include "Engine/MapRes/WorldMap/Terrain/ElevationMeshMgr.h"

class CRenderer;

class ITerrainScene {
public:
    virtual CRenderer& GetRenderer() const = 0;
    virtual bool IsTerrainShown() const = 0;

protected:
    ~ITerrainScene() = default;
};

class CElvOGLRenderer {
public:
    static constexpr uint32_t kStrip = PF_STRIP | PF_INT_VERTEX;
    static constexpr uint32_t kFan = PF_FAN | PF_INT_VERTEX;

    explicit CElvOGLRenderer(const ITerrainScene& scene) : m_scene(scene) {}

    CRenderer& GetRenderer() const { return m_scene.GetRenderer(); }
    void Begin();
    void End();
    // False without a texture.
    [[nodiscard]] bool RenderStart(uint32_t texture);
    void RenderEnd();
    // False for less than a triangle.
    bool DrawPatch(const TElevationVertexBuffer& patch, uint32_t flags);

    // Between filled triangles and their edges, to see the levels. Only while the terrain is shown.
    void ToggleTexturing();
    bool IsTextured() const { return m_isTextured; }

private:
    void DropOpenSquare();

    const ITerrainScene& m_scene;
    bool m_isTextured = true;
    bool m_isSquareOpen = false;
};
