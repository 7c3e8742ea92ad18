// Draws texts: glyphs are made once, kept in one texture and drawn from it as small pictures.
#pragma once

#include "Engine/Graphics/Hardware/OpenGLStatus.h"
#include "Engine/Graphics/Renderer.h"
#include "Platform/GlyphsEx.h"

class CFontManagerHW : public z48PHeapObject, public IOpenGLStatus {
public:
    // Loads the engine's font and draws through that renderer from now on.
    bool AttachRenderer(CRenderer& renderer);
    // Gives up the glyphs and closes the font file, until the next AttachRenderer.
    void Release();
    bool IsReleased() const;
    void OnResetContext() override;

    // There is one font, whatever the name.
    void SelectFont(z48PWTextRef name, uint32_t size);
    z48PFontRenderer* GetFontRenderer();

    // Of the selected size, in pixels.
    int32_t GetAscent() const;
    int32_t GetDescent() const;
    // See CRenderer::MeasureText.
    int32_t MeasureText(z48PWTextRef text, int32_t maxWidth, int32_t* fitting, int32_t* advances);
    int32_t MeasureText(z48PATextRef text);

    // From the base line's beginning, in the present colour. The direction is (cosine, sine), y growing upward.
    bool DrawText(z48PWTextRef text, const vec2i& start, const z48PVec2<float>& direction, const TTextHalo& halo);
    bool DrawText(z48PATextRef text, const vec2i& start, const z48PVec2<float>& direction, const TTextHalo& halo);
    bool DrawShapedText(z48PWTextRef text, const vec2i& start, const z48PVec2<float>& direction, const TTextHalo& halo);

    // All glyphs drawn in between go to the device together.
    void BeginGlyphBatch();
    void EndGlyphBatch();

private:
    bool LoadFonts();

    z48PFontRenderer m_font;
};
