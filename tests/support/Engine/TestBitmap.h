// A bitmap of the host's.
#pragma once

#include <cstring>
#include <vector>

#include "Engine/Api/RenderContext.h"

// Holds the pixels of a bitmap in a vector, rows packed without padding, for the engine to draw
// into through Begin and for tests to read with Get. Each pixel starts with all its bytes set to
// fill.
class TestBitmap : public z48Api::IBitmap {
public:
    TestBitmap(int32_t width, int32_t height, EEncoding encoding, uint8_t fill = 0)
        : m_size{width, height},
          m_encoding(encoding),
          m_pixels(static_cast<size_t>(GetBytes() * width * height), fill) {}

    EEncoding Encoding() const override { return m_encoding; }
    z48Api::TRect Viewport() const override { return {0, 0, m_size.width, m_size.height}; }
    uint8_t* Begin() override { return m_pixels.empty() ? nullptr : m_pixels.data(); }
    void End() override {}
    z48Api::TScreenSize Size() const override { return m_size; }
    int32_t GetAlignment() const override { return 1; }

    // The bytes of a pixel, the first one lowest.
    uint32_t Get(int32_t x, int32_t y) const {
        // Bytes that the encoding lacks stay 0. In Rgb24 with a width of 10, pixel 2, 1 starts at
        // byte (10 + 2) * 3 = 36.
        uint32_t pixel = 0;
        std::memcpy(&pixel, &m_pixels[static_cast<size_t>((y * m_size.width + x) * GetBytes())],
                    static_cast<size_t>(GetBytes()));
        return pixel;
    }

private:
    int32_t GetBytes() const { return m_encoding == EEncoding::Rgb16 ? 2 : m_encoding == EEncoding::Rgb24 ? 3 : 4; }

    z48Api::TScreenSize m_size;
    // Must stay ahead of m_pixels: members are initialized in this order, and the size of m_pixels
    // comes from GetBytes, which reads the encoding.
    EEncoding m_encoding;
    std::vector<uint8_t> m_pixels;
};
