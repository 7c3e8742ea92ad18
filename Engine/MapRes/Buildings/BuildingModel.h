// A landmark: faces of any form with a photograph on them. Places are in 1/16 map units.
//
//     cs32 unused   cs32 x, y of its own origin   two corners of its box, each cs32 x, height, y from there
//     cu16 vertices, each the same
//     cu16 faces, each: corners (1)   a cu16 vertex for each   normal in hundredths (3)   cs32 u, v for each, in 1/16
//         texels   colour of 16 bits (2)   half the alpha, and a flag in the highest bit (1)
//     flags (1): bit 0 for a mask   cu16 width, height   cu32 bytes   a JPEG file   the mask, a bit for each pixel
//
// The picture stays in memory only until the device has it. Engine thread only.
#pragma once

#include "Engine/Graphics/BuildingRenderer.h"
#include "Engine/MapRes/Buildings/3DEntity.h"
#include "Platform/IO/ByteCursor.h"
#include "Platform/Image/Offscreen.h"

// The part of a tile that holds its buildings.
class IBuildingBytes {
public:
    // How many bytes were copied: fewer at the end. None when they can't be had now.
    virtual std::optional<size_t> Read(uint64_t offset, std::span<uint8_t> to) const = 0;

protected:
    ~IBuildingBytes() = default;
};

class CBuildingModel : public C3DEntity, public z48PHeapObject {
public:
    // The cursor's bytes begin at that offset in the tile's buildings.
    [[nodiscard]] EBuildingRecord Load(z48PByteCursor& from, uint64_t offset, const vec2i& origin);
    static void Skip(z48PByteCursor& from);

    void Cull(const TBuildingSight& sight);
    // With its faces' own colours as long as the texture can't be made.
    void QueueDraw(CBuildingRenderer& renderer, const IBuildingBytes& tile, uint8_t alpha);

    const C3DMesh& GetMesh() const { return m_mesh; }
    const z48POffscreen& GetPicture() const { return m_picture; }

private:
    struct TStoredPicture;

    bool LoadGeometry(z48PByteCursor& from, const vec2i& origin);
    bool LoadFace(z48PByteCursor& from, std::span<const vec3i> vertices);
    bool DecodePicture(const TStoredPicture& stored);
    bool ReloadTexture(const IBuildingBytes& tile);

    C3DMesh m_mesh;
    z48POffscreen m_picture;
    bool m_hasMask = false;
    uint64_t m_pictureOffset = 0;
    size_t m_pictureSize = 0;
    CBuildingTexture m_texture;
};
