// Bitmaps in memory for the engine to draw into: 16 bits a pixel, an even number of pixels a row.
#pragma once

#include <memory>

#include "Engine/Api/RenderContext.h"

// Without memory, and with a size that is negative or takes more than 2 GB, a bitmap has its size but no pixels.
class Bitmap16 : public z48Api::IBitmap {
public:
    EEncoding Encoding() const override { return EEncoding::Rgb16; }
    z48Api::TRect Viewport() const override { return {0, 0, m_size.width, m_size.height}; }
    uint8_t* Begin() override { return m_pixels.get(); }
    void End() override {}
    z48Api::TScreenSize Size() const override { return m_size; }

    virtual uint8_t* GetData() { return m_pixels.get(); }
    int32_t GetBufferSize() const { return m_bufferSize; }
    // The old pixels are lost.
    virtual void Resize(int32_t width, int32_t height);

private:
    std::unique_ptr<uint8_t[]> m_pixels;
    z48Api::TScreenSize m_size;
    int32_t m_bufferSize = 0;
};

// The map's surface while the application is in the background.
class OffscreenBitmap final : public Bitmap16 {
public:
    OffscreenBitmap() = default;
    OffscreenBitmap(int32_t width, int32_t height);

    int32_t GetAlignment() const override { return 1; }
};

// The preview of an item of the content store. It logs all that is done with it.
class TBitmap final : public Bitmap16 {
public:
    TBitmap();
    TBitmap(int32_t width, int32_t height);
    ~TBitmap() override;

    EEncoding Encoding() const override;
    uint8_t* Begin() override;
    void End() override;
    z48Api::TScreenSize Size() const override;
    int32_t GetAlignment() const override;
    uint8_t* GetData() override;
    void Resize(int32_t width, int32_t height) override;
};
