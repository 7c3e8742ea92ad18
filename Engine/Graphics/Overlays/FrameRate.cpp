/*
 * Measures and writes the frame rate. Each drawing counts as a frame; after a second or more the
 * count is divided by the time, and both start anew. GetSize measures with the font and format
 * that Draw uses, so the two must stay alike.
 */
#include "Engine/Graphics/Overlays/FrameRate.h"

#include "Engine/Graphics/Font.h"
#include "Engine/Graphics/Renderer.h"
#include "Platform/Text/SString.h"

namespace {

z48PAText<32> FormatFrameRate(double rate) {
    z48PAText<32> text;
    text.Format("Frame rate %6.2lf", rate);
    return text;
}

void UseFrameRateFont(CRenderer& renderer) {
    renderer.SetFont({.size = static_cast<int32_t>(renderer.GetScale() * 11) + 2, .alignV = TRenderAttributes::Top});
}

}  // namespace

vec2i CFrameRate::GetSize(CRenderer& renderer) {
    UseFrameRateFont(renderer);
    return {renderer.MeasureTextA(FormatFrameRate(1000)), renderer.GetTextHeight()};
}

void CFrameRate::Draw(CRenderer& renderer, const vec2i& corner) {
    const double seconds = m_period.GetElapsed(z48PChronometer::Seconds);
    ++m_frames;
    // Also starts a chronometer that isn't running yet. 61 frames in 1.02 seconds give 59.80.
    if (!m_period.IsRunning() || seconds >= 1) {
        m_rate = seconds > 0 ? m_frames / seconds : 0;
        m_frames = 0;
        m_period.Start();
    }
    const TRgba color = renderer.GetColor();
    UseFrameRateFont(renderer);
    renderer.SetDrawOffset(corner.x, corner.y);
    renderer.DrawText(FormatFrameRate(m_rate), {1, 0}, {1, z48MakeRgba(255, 255, 255)});
    renderer.SetColor(color);
}
