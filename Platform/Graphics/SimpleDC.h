// The device bitmap under a system offscreen: pixels outside the engine heap that several offscreens may share.
#pragma once

#include <cstdint>
#include <memory>
#include <vector>

class TSimpleBitmap {
public:
    enum EFormat : int32_t { Rgb32 = 0, Rgb24 = 1, Index8 = 2, Rgb565 = 4 };

    TSimpleBitmap(EFormat format, int32_t width, int32_t height);
    ~TSimpleBitmap();
    TSimpleBitmap(const TSimpleBitmap&) = delete;
    TSimpleBitmap& operator=(const TSimpleBitmap&) = delete;

    int32_t GetWidth() const { return m_width; }
    int32_t GetHeight() const { return m_height; }
    int32_t GetBitsPerPixel() const { return GetBitsPerPixel(m_format); }
    // Rows from the top, without padding.
    uint8_t* GetPixels() { return m_pixels.data(); }

    static int32_t GetBitsPerPixel(EFormat format);

private:
    EFormat m_format;
    int32_t m_width;
    int32_t m_height;
    std::vector<uint8_t> m_pixels;
};

// A white bitmap; null when memory runs out.
std::shared_ptr<TSimpleBitmap> CreateSimpleBitmap(TSimpleBitmap::EFormat format, int32_t width, int32_t height);
