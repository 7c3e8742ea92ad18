#include "Engine/Graphics/Hardware/TextureAtlas.h"

#include <algorithm>
#include <cstring>

#include "Engine/Graphics/Renderer.h"

CTextureAtlas::~CTextureAtlas() {
    m_renderer.FreeTexture(m_texture);
}

bool CTextureAtlas::AllocRect(int32_t width, int32_t height, recti& cell) {
    m_restarted = false;
    if (width < 0 || height < 0 || width > m_width || height > m_height) return false;
    if (m_texture == kNoDeviceObject && !CreatePageTexture()) return false;
    if (m_x + width > m_width) {
        m_x = 0;
        m_rowTop += m_rowHeight;
        m_rowHeight = 0;
    }
    if (m_rowTop + height > m_height) {
        Reset();
        m_restarted = true;
    }
    m_rowHeight = std::max(m_rowHeight, height);
    cell = {m_x, m_rowTop, m_x + width, m_rowTop + height};
    m_x += width;
    ++m_cellCount;
    return true;
}

void CTextureAtlas::Reset() {
    m_x = m_rowTop = m_rowHeight = m_cellCount = 0;
    m_restarted = false;
}

void CTextureAtlas::ForgetTexture() {
    m_texture = kNoDeviceObject;
    Reset();
}

// Transparent, so that nothing strange shows between the cells.
bool CTextureAtlas::CreatePageTexture() {
    const size_t size = static_cast<size_t>(m_width) * m_height * BytesPerPixel(m_format);
    CMemBuffer pixels;
    if (size == 0 || !pixels.Resize(size)) return false;
    std::memset(pixels.GetData(), 0, size);
    TTextureParam param;
    param.width = m_width;
    param.height = m_height;
    param.format = m_format;
    m_texture = m_renderer.CreateTexture(param, pixels.GetData(), ETextureOwner::Atlas);
    return m_texture != kNoDeviceObject;
}

std::array<float, 4> CTextureAtlas::ComputeAtlasTexCoords(const recti& cell, int32_t border) const {
    const auto part = [](int32_t texel, int32_t size) { return static_cast<float>(texel) / static_cast<float>(size); };
    return {part(cell.minX + border, m_width), part(cell.minY + border, m_height), part(cell.maxX - border, m_width),
            part(cell.maxY - border, m_height)};
}
