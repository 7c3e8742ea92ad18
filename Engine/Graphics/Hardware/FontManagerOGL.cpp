#include "Engine/Graphics/Hardware/FontManagerOGL.h"

#include "Platform/Unbuilt.h"

bool CFontManagerHW::AttachRenderer(CRenderer&) {
    Z48_UNBUILT(true);
}
void CFontManagerHW::Release() {
    Z48_UNBUILT();
}
bool CFontManagerHW::IsReleased() const {
    Z48_UNBUILT(false);
}
void CFontManagerHW::OnResetContext() {
    Z48_UNBUILT();
}

void CFontManagerHW::SelectFont(z48PWTextRef, uint32_t) {
    Z48_UNBUILT();
}
z48PFontRenderer* CFontManagerHW::GetFontRenderer() {
    Z48_UNBUILT(nullptr);
}

int32_t CFontManagerHW::GetAscent() const {
    Z48_UNBUILT(0);
}
int32_t CFontManagerHW::GetDescent() const {
    Z48_UNBUILT(0);
}
int32_t CFontManagerHW::MeasureText(z48PWTextRef, int32_t, int32_t*, int32_t*) {
    Z48_UNBUILT(0);
}
int32_t CFontManagerHW::MeasureText(z48PATextRef) {
    Z48_UNBUILT(0);
}

bool CFontManagerHW::DrawText(z48PWTextRef, const vec2i&, const z48PVec2<float>&, const TTextHalo&) {
    Z48_UNBUILT(false);
}
bool CFontManagerHW::DrawText(z48PATextRef, const vec2i&, const z48PVec2<float>&, const TTextHalo&) {
    Z48_UNBUILT(false);
}
bool CFontManagerHW::DrawShapedText(z48PWTextRef, const vec2i&, const z48PVec2<float>&, const TTextHalo&) {
    Z48_UNBUILT(false);
}

void CFontManagerHW::BeginGlyphBatch() {
    Z48_UNBUILT();
}
void CFontManagerHW::EndGlyphBatch() {
    Z48_UNBUILT();
}
