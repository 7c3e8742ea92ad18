// The earth as a ball in the sunlight, with its atmosphere and the names of its capitals.
//
// All views share it. Each has its own word on whether it is shown, and the camera is that of the view which was last
// updated or drawn. Engine thread only.
#pragma once

#include "Engine/Graphics/Hardware/OpenGLStatus.h"
#include "Engine/MapRes/WorldMap/Globe/GlobeCamera.h"
#include "Engine/MapRes/WorldMap/Globe/GlobeMesh.h"

class CWorldSphere final : public z48PHeapObject, public IOpenGLStatus {
public:
    explicit CWorldSphere(IWorldMapScene& scene) : m_scene(scene) {}

    // Only looks whether there is a picture of the earth: that is loaded when it is first drawn.
    bool Init();
    // After another file has come.
    bool ReloadTextures();
    // The smaller picture stands in for the full one.
    bool IsLowQuality() const { return m_isLowQuality; }

    // For the active view. The capitals go when the last view has left the globe.
    void SetActive(bool on);
    bool IsActive() const;
    // For any view, when it goes.
    void ReleaseUse(TWorldView& view);

    // False while the camera is too low for a globe.
    bool Update();
    bool Render();
    void ToggleBuffers() { m_mesh.ToggleBuffers(); }

    // What a pixel of the active view would show with that place in the middle.
    std::optional<vec2i> FindPlace(const vec2i& pixel, const vec2i& centre) const;
    std::optional<vec2i> ProjectPoint(const vec2i& place) const { return m_camera.ProjectPoint(place); }
    bool IsInsideGlobeDisc(const vec2i& pixel) const { return m_camera.IsInsideGlobeDisc(pixel); }

    // --- Names

    // The labels keep their order, and are told apart by it.
    void SetCapitals(z48std::vector<TWorldLabel> capitals);
    void ClearLabelList() { m_capitals = z48std::vector<TGlobeLabel>(); }
    // A small globe has none at all.
    bool AreLabelsShown() const;
    // Those that face the viewer, at their pixels.
    void AddLabels();

private:
    struct TGlobeLabel {
        vec2i place;
        TWorldLabel label;
    };

    bool LoadTextures(CRenderer& renderer);
    bool DrawEarth(CRenderer& renderer, const vec3& sunlight);
    void DrawHalo(CRenderer& renderer) const;
    void OnResetContext() override;

    IWorldMapScene& m_scene;
    CGlobeMesh m_mesh;
    CGlobeCamera m_camera;
    z48std::vector<TGlobeLabel> m_capitals;
    uint32_t m_useCount = 0;
    bool m_isLowQuality = false;
    uint32_t m_earth = kNoDeviceObject;
    uint32_t m_atmosphere = kNoDeviceObject;
};
