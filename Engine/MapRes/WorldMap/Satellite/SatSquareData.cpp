/*
 * Turns the pixels of a loaded square into a texture on first use, and lets views find squares
 * that others hold. The pool has only weak pointers, so an entry outlives its data until
 * ReleaseUnused. After ForgetTextures, squares that had a texture count as lost: Find passes them
 * over and Add replaces their entry.
 */
#include "Engine/MapRes/WorldMap/Satellite/SatSquareData.h"

#include "Engine/Graphics/Renderer.h"

CSatSquareData::~CSatSquareData() {
    if (m_renderer) m_renderer->FreeTexture(m_texture);
}

uint32_t CSatSquareData::GetTexture(CRenderer& renderer) {
    if (m_image.IsEmpty()) return m_texture;
    m_textureSize = {m_image.GetWidth(), m_image.GetHeight()};
    m_texture = renderer.CreateTexture({m_textureSize.x, m_textureSize.y, TColorFormat::Rgb565}, m_image.GetBits(),
                                       ETextureOwner::Satellite);
    // The pixels are kept on failure, so that the next call can try again.
    if (m_texture == kNoDeviceObject) return m_texture;
    m_renderer = &renderer;
    m_image.Destroy();
    return m_texture;
}

size_t CSatSquareData::GetMemorySize() const {
    const vec2i size = m_image.IsEmpty() ? m_textureSize : vec2i(m_image.GetWidth(), m_image.GetHeight());
    return size_t{BytesPerPixel(TColorFormat::Rgb565)} * size.x * size.y + m_mesh.GetMemorySize();
}

std::shared_ptr<CSatSquareData> CSatSquarePool::Find(const TKey& key) const {
    const auto known = m_squares.find(key);
    const std::shared_ptr<CSatSquareData> data = known == m_squares.end() ? nullptr : known->second.lock();
    return data && !data->IsLost() ? data : nullptr;
}

std::shared_ptr<CSatSquareData> CSatSquarePool::Add(const TKey& key, std::unique_ptr<CSatSquareData> data) {
    // The deleter frees the data even if there is no memory for the control block, which comes
    // from the allocator given here.
    const std::shared_ptr<CSatSquareData> shared(data.release(), std::default_delete<CSatSquareData>(),
                                                 z48std::allocator<char>());
    m_squares[key] = shared;
    return shared;
}

void CSatSquarePool::ReleaseUnused() {
    std::erase_if(m_squares, [](const auto& entry) { return entry.second.expired(); });
}

void CSatSquarePool::ForgetTextures() {
    for (const auto& [key, entry] : m_squares) {
        if (const std::shared_ptr<CSatSquareData> data = entry.lock()) data->ForgetTexture();
    }
}
