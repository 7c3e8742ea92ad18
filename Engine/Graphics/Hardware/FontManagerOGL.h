// Draws texts: glyphs are made once, kept in one texture and drawn from it as small pictures. Engine thread only.
#pragma once

#include "Engine/Graphics/Hardware/GlyphAtlas.h"
#include "Engine/Graphics/Hardware/OpenGLStatus.h"
#include "Engine/Graphics/Hardware/ShapedTexts.h"
#include "Engine/Graphics/Renderer.h"
#include "Platform/Image/GlyphsEx.h"

class CFontManagerHW final : public z48PHeapObject, private IOpenGLStatus, private CGlyphAtlas::IUser {
public:
    explicit CFontManagerHW(CRenderer& renderer);
    ~CFontManagerHW() override;
    CFontManagerHW(const CFontManagerHW&) = delete;
    CFontManagerHW& operator=(const CFontManagerHW&) = delete;

    // Loads the engine's font, in the size that the renderer has. False without memory; a missing font only leaves the
    // texts out.
    bool AttachRenderer();
    // Gives up the glyphs and closes the font file, until the next AttachRenderer.
    void Release();
    bool IsReleased() const { return m_font.GetFace() == nullptr; }

    // There is one font, whatever the name.
    void SelectFont(z48PWTextRef name, uint32_t size);
    z48PFontRenderer* GetFontRenderer() { return &m_font; }

    // Of the selected size, in pixels.
    int32_t GetAscent() const { return m_font.GetAscent(); }
    int32_t GetDescent() const { return m_font.GetDescent(); }
    // As DrawText and as DrawShapedText draw it; see CRenderer::MeasureText. Of characters that are shaped together,
    // the first has the advance of all.
    int32_t MeasureText(z48PWTextRef text, int32_t maxWidth = 0, int32_t* fitting = nullptr,
                        int32_t* advances = nullptr) {
        return m_font.MeasureText(text, maxWidth, fitting, advances);
    }
    int32_t MeasureShapedText(z48PWTextRef text, int32_t maxWidth = 0, int32_t* fitting = nullptr,
                              int32_t* advances = nullptr);
    // Each byte is a character. Good until the next one.
    z48PWTextRef Widen(z48PATextRef text);

    // From the base line's beginning, in the present colour. The direction is (cosine, sine), y growing upward.
    // Without shaping, right-to-left texts come in the order of drawing, marks before their letter.
    bool DrawText(z48PWTextRef text, const vec2i& start, const z48PVec2<float>& direction, const TTextHalo& halo);
    bool DrawShapedText(z48PWTextRef text, const vec2i& start, const z48PVec2<float>& direction, const TTextHalo& halo);

    // All glyphs drawn in between go to the device together, through the renderer's first buffer, which nobody else
    // may use meanwhile. Icons that the second one has collected are drawn before them; its flush callback has to bind
    // their texture.
    void BeginGlyphBatch();
    void EndGlyphBatch();

private:
    using TPoint = z48PVec2<float>;

    // The text that is being drawn.
    struct TLine {
        TPoint start;
        TPoint along;  // a pixel on the base line, and one below it
        TPoint down;
        TTextHalo halo;
    };

    void OnResetContext() override;
    void OnGlyphsExpire() override;

    bool LoadFonts();

    void BeginLine(const vec2i& start, const TPoint& direction, const TTextHalo& halo);
    void AddGlyph(uint32_t code, CGlyphAtlas::ECode kind, const vec2i& pen);
    void DrawGlyphs();
    void DrawQuads(const TPoint& shift);

    bool IsBatching() const { return m_isBatching && m_renderer.GetFirstBuffer().IsCollecting(); }
    void FlushBatch();

    CRenderer& m_renderer;
    z48PFontRenderer m_font;
    CGlyphAtlas m_atlas{m_renderer, m_font, *this};
    CShapedTexts m_shapedTexts{m_font};
    bool m_isBatching = false;

    TLine m_line;
    // Four of each for a glyph of the line that waits to be drawn.
    z48std::vector<TPoint> m_corners;
    z48std::vector<TPoint> m_texCoords;

    // Their memory stays from one text to the next.
    z48std::vector<TPoint> m_shiftedCorners;
    z48std::vector<int32_t> m_advances;
    z48std::vector<char16_t> m_wideText;
};
