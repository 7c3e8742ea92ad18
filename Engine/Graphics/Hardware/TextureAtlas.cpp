#include "Engine/Graphics/Hardware/TextureAtlas.h"

#include <algorithm>
#include <cstring>

#include "Engine/Graphics/Renderer.h"
#include "Platform/Time/Clock.h"

CTextureAtlas::~CTextureAtlas() {
    m_renderer.FreeTexture(m_texture);
}

bool CTextureAtlas::AllocRect(int32_t width, int32_t height, recti& cell) {
    m_restarted = false;
    const auto fits = [&](const vec2i& page) { return width <= page.x && height <= page.y; };
    if (width < 0 || height < 0 || !fits(m_largest)) return false;
    if (m_texture == kNoDeviceObject && !CreatePageTexture()) return false;
    if (!fits(m_size)) return false;
    if (m_x + width > m_size.x) {
        m_x = 0;
        m_rowTop += m_rowHeight;
        m_rowHeight = 0;
    }
    if (m_rowTop + height > m_size.y) {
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
    m_size = m_largest;
    m_nextAttempt = 0;
    Reset();
}

// Transparent, so that nothing strange shows between the cells.
bool CTextureAtlas::CreatePageTexture() {
    constexpr int32_t kLeastSide = 128;
    constexpr int64_t kPause = 1'000'000;  // microseconds: a frame asks for hundreds of cells
    CMemBuffer pixels;
    if (z48PClock::Steady() < m_nextAttempt) return false;
    if (!pixels.Resize(size_t{BytesPerPixel(m_format)} * m_largest.x * m_largest.y)) return false;
    std::memset(pixels.GetData(), 0, pixels.GetSize());
    TTextureParam param;
    param.format = m_format;
    for (m_size = m_largest;; m_size = m_size / 2) {
        param.width = m_size.x;
        param.height = m_size.y;
        m_texture = m_renderer.CreateTexture(param, pixels.GetData(), ETextureOwner::Atlas);
        if (m_texture != kNoDeviceObject) return true;
        if (std::min(m_size.x, m_size.y) < 2 * kLeastSide) break;
    }
    m_size = m_largest;  // or what a small page has no room for would be given up
    m_nextAttempt = z48PClock::Steady() + kPause;
    return false;
}

std::array<float, 4> CTextureAtlas::ComputeAtlasTexCoords(const recti& cell, int32_t border) const {
    const auto part = [](int32_t texel, int32_t size) { return static_cast<float>(texel) / static_cast<float>(size); };
    return {part(cell.minX + border, m_size.x), part(cell.minY + border, m_size.y), part(cell.maxX - border, m_size.x),
            part(cell.maxY - border, m_size.y)};
}
