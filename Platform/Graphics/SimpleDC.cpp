/*
 * Keeps the pixels of a bitmap in a vector and reports their size to the memory manager while the
 * bitmap lives.
 */
#include "Platform/Graphics/SimpleDC.h"

#include <exception>

#include "Platform/Core/Z48MemMgr.h"

TSimpleBitmap::TSimpleBitmap(EFormat format, int32_t width, int32_t height)
    : m_format(format),
      m_width(width),
      m_height(height),
      m_pixels(static_cast<size_t>(GetBitsPerPixel(format) / 8) * width * height, 0xFF) {
    // Reached only when the pixels were allocated, so each amount added here is taken back by the
    // destructor.
    z48PMemMgr::Get().AddExternal(static_cast<int64_t>(m_pixels.size()));
}

TSimpleBitmap::~TSimpleBitmap() {
    z48PMemMgr::Get().AddExternal(-static_cast<int64_t>(m_pixels.size()));
}

int32_t TSimpleBitmap::GetBitsPerPixel(EFormat format) {
    switch (format) {
        case Rgb32:
            return 32;
        case Rgb24:
            return 24;
        case Index8:
            return 8;
        default:
            return 16;
    }
}

std::shared_ptr<TSimpleBitmap> CreateSimpleBitmap(TSimpleBitmap::EFormat format, int32_t width, int32_t height) {
    // The vector throws when memory runs out or the size is beyond its limit.
    try {
        return std::make_shared<TSimpleBitmap>(format, width, height);
    } catch (const std::exception&) {
        return nullptr;
    }
}
