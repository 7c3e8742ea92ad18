// What the readers of the image formats have in common: each takes a file's bytes apart into rows of pixels, and
// z48POffscreen::Load brings those into an offscreen.
#pragma once

#include <array>
#include <cstdint>

#include "Platform/Image/Offscreen.h"

class z48PStream;

class z48PImageReader : public z48PHeapObject {
public:
    struct TImage {
        int32_t width = 0;
        int32_t height = 0;
        int32_t depth = 0;  // of the rows, as TImportContext takes it
        z48POffscreen::PColorTypes type = z48POffscreen::clrTypeRGB;
        bool bottomUp = false;  // the last row comes first
    };

    virtual ~z48PImageReader() = default;

    // Each step answers false, or null, when the bytes are damaged, and has recorded the cause.

    // Up to the pixels: the image is known afterwards.
    virtual bool ReadHeader() = 0;
    // Gets ready to deliver rows: the palette is known afterwards.
    virtual bool Start() { return true; }
    // The next row, which stays until the one after it is read.
    virtual const uint8_t* ReadRow() = 0;

    const TImage& GetImage() const { return m_image; }
    bool HasPalette() const { return m_image.depth <= 8; }
    // As many entries as an index can reach. Red comes first, as it has to in an image with a palette.
    const std::array<uint32_t, 256>& GetPalette() const { return m_palette; }

protected:
    TImage m_image;
    std::array<uint32_t, 256> m_palette{};
};

// Resizes it, and records the cause when memory runs out.
bool z48PMakeRoom(CMemBuffer& buffer, size_t size);
// All that the stream holds, from its beginning.
bool z48PReadAll(z48PStream& stream, CMemBuffer& bytes);
