// The pictures of icons in one texture, so that all symbols of a frame go to the device together.
//
// A picture is uploaded when it is first asked for. Cells can't be freed one by one: when the page or the table is full
// all are forgotten, after what has been collected from them was drawn. Engine thread only.
#pragma once

#include <optional>

#include "Engine/Api/Forward.h"
#include "Engine/Graphics/Hardware/TextureAtlas.h"
#include "Platform/Core/Retry.h"
#include "Platform/IO/ChunkTable.h"

class z48POffscreen;

class CIconAtlas {
public:
    struct TCell {
        uint32_t texture = kNoDeviceObject;
        std::array<float, 4> texCoords{};
    };

    // The format is one of the three with four channels that are not compressed.
    CIconAtlas(CRenderer& renderer, TColorFormat format, const vec2i& size)
        : m_renderer(renderer), m_format(format), m_page(renderer, format, size.x, size.y) {}

    // For about so many icons. Needs no graphics context; false without memory.
    bool Init(uint32_t capacity);
    // The context was lost.
    void ForgetTexture();

    // None for an icon without a picture, and for one that is larger than the page.
    std::optional<TCell> GetIconTexture(const z48Api::IIcon& icon, const vec2i& size);

    // In between, Draw collects in the renderer's second buffer.
    void BeginAtlasBatch();
    void EndAtlasBatch();
    // In the renderer's colour, on the screen.
    void Draw(const z48Api::IIcon& icon, const vec2i& size, const recti& box);

private:
    struct TKnown {
        std::optional<TCell> cell = {};
        z48PRetry reading = {};
    };

    void FlushAtlasBatch();
    void Restart();
    std::optional<TCell> Upload(const z48POffscreen& picture);
    void WritePixels(const z48POffscreen& picture);

    CRenderer& m_renderer;
    const TColorFormat m_format;
    CTextureAtlas m_page;
    z48PChunkTable<uint64_t, TKnown> m_cells;  // by icon and size
    z48std::vector<uint8_t> m_pixels;          // of the cell that is being uploaded
    bool m_isBatching = false;
};

// Tells the pictures of an icon apart.
uint64_t MakeIconKey(const z48Api::IIcon& icon, const vec2i& size);
