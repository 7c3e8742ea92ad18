// The pixels of a host's bitmap as an offscreen, for as long as something is drawn there.
#pragma once

#include "Engine/Api/RenderContext.h"
#include "Platform/Image/Offscreen.h"

class CBitmapPixels {
public:
    explicit CBitmapPixels(z48Api::IBitmap& bitmap) : m_bitmap(bitmap) {
        const z48Api::TScreenSize size = bitmap.Size();
        if (uint8_t* pixels = bitmap.Begin()) {
            m_offscreen.Attach(pixels, {size.width, size.height, GetDepth(bitmap.Encoding()), z48POffscreen::clrTypeBGR,
                                        bitmap.GetAlignment()});
        }
    }
    ~CBitmapPixels() { m_bitmap.End(); }
    CBitmapPixels(const CBitmapPixels&) = delete;
    CBitmapPixels& operator=(const CBitmapPixels&) = delete;

    // Empty when the bitmap has no pixels.
    z48POffscreen& Get() { return m_offscreen; }

private:
    static z48POffscreen::PColorDepth GetDepth(z48Api::IRenderContext::EEncoding encoding) {
        using EEncoding = z48Api::IRenderContext::EEncoding;
        if (encoding == EEncoding::Rgb24) return z48POffscreen::clrDepthRGB;
        return encoding == EEncoding::Rgba32 ? z48POffscreen::clrDepthRGBA : z48POffscreen::clrDepth64k;
    }

    z48Api::IBitmap& m_bitmap;
    z48POffscreen m_offscreen;
};
