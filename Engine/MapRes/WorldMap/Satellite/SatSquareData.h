// What has been loaded for a satellite square. Views own it together: it goes when the last one lets go of it.
// Engine thread only.
#pragma once

#include <memory>

#include "Engine/Graphics/RenderTypes.h"
#include "Engine/MapRes/WorldMap/Satellite/SatSquareId.h"
#include "Engine/MapRes/WorldMap/Terrain/ElevationMesh.h"
#include "Platform/Image/Offscreen.h"

class CRenderer;

class CSatSquareData : public z48PHeapObject {
public:
    explicit CSatSquareData(z48PElevationMeshMgr& meshes) : m_mesh(meshes) {}
    ~CSatSquareData();
    CSatSquareData(const CSatSquareData&) = delete;
    CSatSquareData& operator=(const CSatSquareData&) = delete;

    // To be filled before it is drawn: 16 bits, red in the highest, rows without padding. It may stay empty.
    z48POffscreen& GetImage() { return m_image; }
    z48PElevationMesh& GetMesh() { return m_mesh; }  // empty without terrain

    bool HasImage() const { return !m_image.IsEmpty() || m_renderer; }
    // Made when it is first asked for, and the pixels go. kNoDeviceObject while the device refuses.
    uint32_t GetTexture(CRenderer& renderer);
    const vec2i& GetTextureSize() const { return m_textureSize; }
    void ForgetTexture() { m_texture = kNoDeviceObject; }
    // Its picture went with the graphics context, and it has to be loaded anew.
    bool IsLost() const { return m_renderer && m_texture == kNoDeviceObject; }
    size_t GetMemorySize() const;

private:
    z48POffscreen m_image;
    CRenderer* m_renderer = nullptr;  // once it has got the pixels
    uint32_t m_texture = kNoDeviceObject;
    vec2i m_textureSize;
    z48PElevationMesh m_mesh;
};

// Finds the squares that some view has. Views that show them in different ways share nothing.
class CSatSquarePool {
public:
    enum class EForm : uint8_t { Flat, PictureOnMesh, ReliefOnMesh };
    struct TKey {
        TSatSquareId id;
        EForm form;
        auto operator<=>(const TKey&) const = default;
    };

    std::shared_ptr<CSatSquareData> Find(const TKey& key) const;
    std::shared_ptr<CSatSquareData> Add(const TKey& key, std::unique_ptr<CSatSquareData> data);
    // Takes those that have gone off the books.
    void ReleaseUnused();
    void ForgetTextures();

private:
    z48std::map<TKey, std::weak_ptr<CSatSquareData>> m_squares;
};
