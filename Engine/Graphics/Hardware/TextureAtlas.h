// One texture that many small images share: labels, icons, glyphs.
//
// Cells are placed row by row. When the page is full it begins again at the top: from then on every earlier cell is
// lost, and whoever keeps cells has to forget them when WasRestarted says so.
#pragma once

#include <array>
#include <cstdint>

#include "Engine/Graphics/RenderTypes.h"
#include "Platform/Geometry/Envelope.h"

class CRenderer;

class CTextureAtlas : public z48PHeapObject {
public:
    static constexpr int32_t kDefaultSize = 512;

    // No texture is made before the first cell is asked for. The renderer must live longer.
    CTextureAtlas(CRenderer& renderer, TColorFormat format, int32_t width = kDefaultSize, int32_t height = kDefaultSize)
        : m_renderer(renderer), m_format(format), m_width(width), m_height(height) {}
    ~CTextureAtlas();
    CTextureAtlas(const CTextureAtlas&) = delete;
    CTextureAtlas& operator=(const CTextureAtlas&) = delete;

    // A place of that size, in texels. False when it can never fit or there is no texture.
    bool AllocRect(int32_t width, int32_t height, recti& cell);
    // Whether the last AllocRect began at the top again.
    bool WasRestarted() const { return m_restarted; }
    bool IsEmpty() const { return m_cellCount == 0; }
    // All cells are free again. The texture stays.
    void Reset();
    // The context was lost and the texture with it.
    void ForgetTexture();

    uint32_t GetTexture() const { return m_texture; }  // kNoDeviceObject before the first cell
    int32_t GetWidth() const { return m_width; }
    int32_t GetHeight() const { return m_height; }
    // The texture coordinates of the cell without its border: left, top, right, bottom.
    std::array<float, 4> ComputeAtlasTexCoords(const recti& cell, int32_t border) const;

private:
    bool CreatePageTexture();

    CRenderer& m_renderer;
    TColorFormat m_format;
    int32_t m_width;
    int32_t m_height;
    uint32_t m_texture = kNoDeviceObject;
    // Where the next cell of the current row goes.
    int32_t m_x = 0;
    int32_t m_rowTop = 0;
    int32_t m_rowHeight = 0;
    int32_t m_cellCount = 0;
    bool m_restarted = false;
};
