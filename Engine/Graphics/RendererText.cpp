// Where does a text stand, and in which font?
#include <cmath>

#include "Engine/Graphics/Font.h"
#include "Engine/Graphics/Hardware/FontManagerOGL.h"
#include "Engine/Graphics/Renderer.h"
#include "Platform/Core/Numbers.h"
#include "Platform/Text/Script.h"

namespace {

// Around its anchor, x along the base line and y downward. The base line is its lower edge.
recti AlignText(const TRenderAttributes& attributes, int32_t width, int32_t ascent) {
    // A text 40 wide with an ascent of 10, centred and in the middle, gets the box from -20, -5 to
    // 20, 5. Values not named here mean left and on the base line.
    const int32_t horizontal = attributes.textAlignH, vertical = attributes.textAlignV;
    const int32_t left = horizontal == TRenderAttributes::Right    ? -width
                         : horizontal == TRenderAttributes::Centre ? -width / 2
                                                                   : 0;
    const int32_t base = vertical == TRenderAttributes::Top      ? ascent
                         : vertical == TRenderAttributes::Middle ? ascent / 2
                                                                 : 0;
    return {left, base - ascent, left + width, base};
}

// On the screen.
vec2i Place(const vec2i& point, const z48PVec2<float>& direction, const vec2i& anchor) {
    // Turns the point about the anchor, with y downward: the direction (0, 1) takes (10, 0) to 10
    // pixels below it. The direction must have length 1, or the box would change its size.
    const double x = point.x, y = point.y;
    return {z48Saturate<int32_t>(anchor.x + std::round(x * direction.x - y * direction.y)),
            z48Saturate<int32_t>(anchor.y + std::round(x * direction.y + y * direction.x))};
}

bool NeedsShaping(z48PWTextRef text) {
    return !text.IsEmpty() && StrOps::HasComplexScript(text);
}

}  // namespace

void CRenderer::SetFont(const z48Api::TFont& font) {
    SetFontName(font.face);
    // Has to follow SetFontName, which only stores the name; the font is selected through
    // SetFontSize.
    SetFontSize(font.size, true);
    SetFontStyle(font.style);
    SetColor(font.color);
    SetTextColor(font.textColor);
    SetTextAlign(font.alignH, font.alignV);
}

void CRenderer::SetFontName(z48PWTextRef name) {
    if (name.View() != m_view.attributes.fontName.View()) m_view.attributes.fontName = name;
}

void CRenderer::SetFontSize(int32_t size, bool exact) {
    // A size that is not exact follows the font scale and gains 2: 10 at a scale of 1.5 becomes
    // 17.
    m_view.attributes.fontSize = exact ? size : z48Saturate<int32_t>(static_cast<float>(size) * m_fontScale) + 2;
    ApplyFont();
}

void CRenderer::SetFontStyle(int32_t style) {
    m_view.attributes.fontStyle = style;
}

void CRenderer::SetTextAlign(int32_t horizontal, int32_t vertical) {
    m_view.attributes.textAlignH = horizontal;
    m_view.attributes.textAlignV = vertical;
}

void CRenderer::ApplyFont() {
    if (m_fonts) m_fonts->SelectFont(m_view.attributes.fontName, z48Saturate<uint32_t>(m_view.attributes.fontSize));
}

z48PFontRenderer* CRenderer::GetFontRenderer() const {
    return m_fonts ? m_fonts->GetFontRenderer() : nullptr;
}

int32_t CRenderer::GetFontAscent() const {
    return m_fonts ? m_fonts->GetAscent() : 0;
}

int32_t CRenderer::GetFontDescent() const {
    // One less than the font manager's own descent, and 0 once the fonts are released.
    return m_fonts && !m_fonts->IsReleased() ? m_fonts->GetDescent() - 1 : 0;
}

int32_t CRenderer::GetTextHeight() const {
    return GetFontAscent() + GetFontDescent();
}

int32_t CRenderer::MeasureText(z48PWTextRef text, int32_t maxWidth, int32_t* fitting, int32_t* advances) const {
    // Without fonts neither fitting nor advances is written, so a caller that reads them must set
    // them beforehand.
    if (!m_fonts) return 0;
    return NeedsShaping(text) ? m_fonts->MeasureShapedText(text, maxWidth, fitting, advances)
                              : m_fonts->MeasureText(text, maxWidth, fitting, advances);
}

int32_t CRenderer::MeasureTextA(z48PATextRef text) const {
    return m_fonts ? m_fonts->MeasureText(m_fonts->Widen(text)) : 0;
}

void CRenderer::DrawText(z48PATextRef text, const z48PVec2<float>& direction, const TTextHalo& halo) {
    if (m_fonts) DrawRotatedText(m_fonts->Widen(text), direction, halo, false);
}

void CRenderer::DrawRotatedText(z48PWTextRef text, const z48PVec2<float>& direction, const TTextHalo& halo,
                                bool shaped) {
    if (!m_fonts) return;
    // Shaping is used only if it is both asked for and needed. The same choice must serve
    // measuring and drawing, or the text would not fit the box it is aligned by.
    const bool shape = shaped && NeedsShaping(text);
    const int32_t width = shape ? m_fonts->MeasureShapedText(text) : m_fonts->MeasureText(text);
    const recti box = AlignText(m_view.attributes, width, m_fonts->GetAscent());

    std::array<vec2i, 4> corners;
    for (int32_t i = 0; i < 4; ++i) corners[i] = Place(box.GetCorner(i), direction, m_drawOffset);
    recti bounds;
    bounds.SetFromPoints(corners);
    // The bounds enclose the turned box and are larger than it when the text is slanted. A text
    // near a corner of the screen may thus be drawn without being seen, which costs time but loses
    // nothing.
    if (!bounds.Intersects(GetViewportRect())) return;

    // The lower left corner of the box before the turn, which is where the base line begins.
    const vec2i start = Place(box.GetMinXMaxY(), direction, m_drawOffset);
    // The font manager takes its direction with y upward, so the sign changes: (0, 1), down the
    // screen, becomes (0, -1).
    const z48PVec2<float> upward(direction.x, -direction.y);
    shape ? m_fonts->DrawShapedText(text, start, upward, halo) : m_fonts->DrawText(text, start, upward, halo);
}
