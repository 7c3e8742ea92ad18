// Where does a text stand, and in which font?
#include "Engine/Graphics/Hardware/FontManagerOGL.h"
#include "Engine/Graphics/Renderer.h"
#include "Platform/Unbuilt.h"

void CRenderer::SetFont(const z48Api::TFont&) {
    Z48_UNBUILT();
}
void CRenderer::SetFontName(z48PWTextRef) {
    Z48_UNBUILT();
}
void CRenderer::SetFontSize(int32_t, bool) {
    Z48_UNBUILT();
}
void CRenderer::SetFontStyle(int32_t) {
    Z48_UNBUILT();
}
void CRenderer::SetTextAlign(int32_t, int32_t) {
    Z48_UNBUILT();
}
void CRenderer::ApplyFont() {
    Z48_UNBUILT();
}
z48PFontRenderer* CRenderer::GetFontRenderer() const {
    return m_fonts ? m_fonts->GetFontRenderer() : nullptr;
}

int32_t CRenderer::GetFontAscent() const {
    Z48_UNBUILT(0);
}
int32_t CRenderer::GetFontDescent() const {
    Z48_UNBUILT(0);
}
int32_t CRenderer::GetTextHeight() const {
    Z48_UNBUILT(0);
}
int32_t CRenderer::MeasureText(z48PWTextRef, int32_t, int32_t*, int32_t*) const {
    Z48_UNBUILT(0);
}
int32_t CRenderer::MeasureTextA(z48PATextRef) const {
    Z48_UNBUILT(0);
}

void CRenderer::DrawText(z48PATextRef, const z48PVec2<float>&, const TTextHalo&) {
    Z48_UNBUILT();
}
void CRenderer::DrawRotatedText(z48PWTextRef, const z48PVec2<float>&, const TTextHalo&, bool) {
    Z48_UNBUILT();
}
