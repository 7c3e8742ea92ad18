// Draws texts into images of the host with the map's font.
#pragma once

#include "Engine/Api/TextImageRenderer.h"
#include "Platform/Core/Z48MemMgr.h"

class z48PFontRenderer;

namespace z48ApiImpl {

class CTextImageRenderer final : public z48PHeapObject, public z48Api::ITextImageRenderer {
public:
    // Answers null while there is no font.
    using TFindFont = z48PFontRenderer* (*)();

    explicit CTextImageRenderer(TFindFont findFont) : m_findFont(findFont) {}

    z48Api::EApiResult GetTextExtent(const z48Api::IString& text, uint32_t size, z48Api::TScreenSize& extent) override;
    z48Api::EApiResult DrawText(z48Api::IBitmap& image, const z48Api::IString& text,
                                const z48Api::TScreenPoint& position, const TStyle& style) override;

private:
    const TFindFont m_findFont;
};

}  // namespace z48ApiImpl
