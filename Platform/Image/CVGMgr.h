// Turns vector icons into bitmaps: finds an image, makes the offscreen for it and has it drawn.
//
//     CCVGMgr icons;
//     if (!icons.LoadCvgStream(stream) || !icons.RenderFitted(offscreen, z48POffscreen::typeMemory, {48, 48})) ...
//
// Draws with the platform's renderer, which keeps the image that was loaded last. Engine thread only.
#pragma once

#include "Platform/Image/CVGRenderer.h"
#include "Platform/Text/TextRef.h"

class z48PStream;

class CCVGMgr {
public:
    CCVGMgr();

    // A CVG image: the whole of a stream or file.
    bool LoadCvgStream(z48PStream& stream);
    bool LoadCvgFile(z48PWTextRef path);
    // One of the images of an MVG file, which may be compressed with zlib.
    bool LoadMvgImage(z48PStream& stream, uint32_t index);
    bool LoadMvgImage(std::span<const uint8_t> compressed, uint32_t index);
    static bool GetMvgImageCount(z48PStream& stream, uint16_t& count);

    // One colour is drawn as another from now on.
    void ReplaceColor(uint32_t from, uint32_t to) { m_replacement = {from & 0xFFFFFF, to & 0xFFFFFF}; }

    // The image that was loaded, over the whole of an offscreen that is made for it: 32 bits, transparent around the
    // picture. One that has this format already keeps its pixels' place, so that pixels attached to it are drawn into.
    bool RenderFitted(z48POffscreen& target, z48POffscreen::PTypes kind, const z48PVec2<float>& size) const;
    // Turned clockwise, the offscreen as large as that takes.
    bool RenderRotated(z48POffscreen& target, z48POffscreen::PTypes kind, const z48PVec2<float>& scale,
                       double radians) const;

    // Writes the image that was loaded to a CVG file of its own.
    bool ExtractImage(z48PWTextRef path) const;

private:
    bool Render(z48POffscreen& target, z48POffscreen::PTypes kind, const z48PVec2<float>& size,
                const CCVGRenderer::TPlacement& placement) const;

    CCVGRenderer& m_renderer;
    std::optional<TColorReplacement> m_replacement;
};
