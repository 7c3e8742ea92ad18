#include "Engine/Graphics/Hardware/FontManagerOGL.h"

#include "Platform/Log.h"
#include "Platform/System.h"
#include "Platform/Unbuilt.h"

bool CFontManagerHW::AttachRenderer(CRenderer&) {
    // Without its font the map still shows the way. The next start of the renderer tries again.
    LoadFonts();
    return true;
}

bool CFontManagerHW::LoadFonts() {
    constexpr uint32_t kFirstSize = 14;
    z48PWString folder;
    z48PSystem::GetAppResBasePath(folder, z48PSystem::Secondary);
    folder += u"Data/Res/";
    z48PBinFile ranges(folder + u"Fonts.chf", z48PBinFile::ReadOnly);
    if (!ranges.IsOpen()) return false;
    const z48PWString path = folder + u"Font.sys";
    if (!m_font.LoadFont(ranges, path, 1)) {
        Z48_LOG(Error, "Load font %s failed!", z48PAString(path).c_str());
        return false;
    }
    return m_font.SelectFont(kFirstSize);
}

void CFontManagerHW::Release() {
    m_font.UnloadFont();
}
bool CFontManagerHW::IsReleased() const {
    return m_font.GetFace() == nullptr;
}
void CFontManagerHW::OnResetContext() {
    Z48_UNBUILT();
}

void CFontManagerHW::SelectFont(z48PWTextRef, uint32_t size) {
    if (!m_font.IsCurrentSize(size)) m_font.SelectFont(size);
}
z48PFontRenderer* CFontManagerHW::GetFontRenderer() {
    return &m_font;
}

int32_t CFontManagerHW::GetAscent() const {
    return m_font.GetAscent();
}
int32_t CFontManagerHW::GetDescent() const {
    return m_font.GetDescent();
}
int32_t CFontManagerHW::MeasureText(z48PWTextRef text, int32_t maxWidth, int32_t* fitting, int32_t* advances) {
    return m_font.MeasureText(text, maxWidth, fitting, advances);
}
int32_t CFontManagerHW::MeasureText(z48PATextRef text) {
    return m_font.MeasureText(text);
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
