/*
 * Draws two kinds of warning, each a coloured background with a picture and a text. The font is
 * set first because the box is measured with it; then the textures are fetched, and only if both
 * are there are background, picture and text drawn, in that order. The textures are kept between
 * frames and forgotten when the context is reset. While an icon can't be read its texture is
 * empty, and its retry decides when it is read again.
 */
#include "Engine/Graphics/Overlays/VisualAlarm.h"

#include <algorithm>
#include <cstring>

#include "Engine/Graphics/IconImage.h"
#include "Engine/Graphics/Renderer.h"
#include "Icon/Icon_Impl.h"
#include "Platform/Core/Log.h"
#include "Platform/Core/Numbers.h"
#include "Platform/Core/TryStep.h"
#include "Platform/Image/Offscreen.h"

namespace {

constexpr TRgba kWhite = z48MakeRgba(255, 255, 255), kBlack = z48MakeRgba(0, 0, 0);
constexpr int32_t kSide = 128;  // of a texture

int32_t GetFontSize(const CRenderer& renderer, float size) {
    // With a font scale of 2 a size of 9 gives 20.
    return z48Saturate<int32_t>(renderer.GetFontScale() * size) + 2;
}

}  // namespace

// Writes with that font, and leaves font and colours as they were, also when there is no memory for the font: from the
// private constructor on there is something to destroy.
class CVisualAlarm::TStyle {
public:
    TStyle(CRenderer& renderer, int32_t fontSize) : TStyle(renderer) {
        renderer.SetFontName(u"Arial Unicode MS");
        renderer.SetFontSize(fontSize, true);
    }
    // A destructor is noexcept by default, so the step that may fail runs inside z48PTryStep.
    ~TStyle() {
        m_renderer.SetFontName(m_before.fontName);
        // A size that no text has had yet takes memory.
        z48PTryStep([this] { m_renderer.SetFontSize(m_before.fontSize, true); });
        m_renderer.SetTextAlign(m_before.textAlignH, m_before.textAlignV);
        m_renderer.SetTextColor(m_before.textColor);
        m_renderer.SetColor(m_before.color);
    }
    TStyle(const TStyle&) = delete;
    TStyle& operator=(const TStyle&) = delete;

    void Write(const z48PWString& text, const vec2i& place, TRenderAttributes::EAlign vertical, TRgba color) {
        // The offset is the point that the alignment refers to: the text is centred across it.
        m_renderer.SetDrawOffset(place.x, place.y);
        m_renderer.SetColor(color);
        m_renderer.SetTextColor(color);
        m_renderer.SetTextAlign(TRenderAttributes::Centre, vertical);
        m_renderer.DrawRotatedText(text, {1, 0}, {}, true);
    }

private:
    explicit TStyle(CRenderer& renderer) : m_renderer(renderer), m_before(renderer.GetAttributes()) {}

    CRenderer& m_renderer;
    const TRenderAttributes m_before;
};

CVisualAlarm::CVisualAlarm(CRenderer& renderer) : m_renderer(renderer) {
    m_renderer.RegisterObserver(this);
}

CVisualAlarm::~CVisualAlarm() {
    // The renderer is still called here, so it has to outlive this object.
    for (TPicture* picture : {&m_background, &m_customIcon, &m_speedIcon}) Free(*picture);
    m_renderer.UnregisterObserver(this);
}

void CVisualAlarm::OnResetContext() {
    // The textures went with the old context, so they are forgotten and not freed. The retries
    // start afresh too, which lets the next drawing read the icons at once.
    m_background = m_customIcon = m_speedIcon = {};
}

// --- The boxes

vec2i CVisualAlarm::GetMargin() const {
    return {z48Saturate<int32_t>(m_renderer.GetScale() * 5), z48Saturate<int32_t>(m_renderer.GetScale() * 3)};
}

void CVisualAlarm::RenderCustomAlarmH(const TAlarmBox& alarm, const vec2i& symbolSize, TRgba textColor) {
    constexpr float kMostOfScreen = 0.15f;
    if (!alarm.isShown || alarm.icon == z48Api::IIcon::kNoId || !m_renderer.GetFontRenderer()) return;
    const int32_t fontSize = GetFontSize(m_renderer, 9);
    // Has to exist before the text is measured below, as it sets the font.
    TStyle style(m_renderer, fontSize);

    const auto screenWidth = static_cast<float>(m_renderer.GetViewportRect(true).GetWidth());
    // Twice the symbol's shorter side, but at most 15 percent of the screen's width: a symbol of
    // 46 by 60 on 400 pixels gets min(92, 60) = 60.
    const int32_t icon =
        std::min(2 * std::min(symbolSize.x, symbolSize.y), z48Saturate<int32_t>(screenWidth * kMostOfScreen));
    // An empty text is measured as a sample, so the box doesn't shrink to the icon.
    const int32_t text = m_renderer.MeasureText(alarm.text.IsEmpty() ? z48PWTextRef(u"1000 Km") : alarm.text);
    const vec2i margin = GetMargin();
    // The height follows from the content alone, with margins above the icon, below it and under
    // the text: margins of 6, a font of 20 and an icon of 60 make 98.
    const vec2i size(2 * margin.x + std::max({icon, text, alarm.rect.GetWidth()}), 3 * margin.y + fontSize + icon);
    recti box(alarm.rect.GetMin(), alarm.rect.GetMin() + size);
    const recti view = m_renderer.GetViewportRect();
    box.maxX = std::min(box.maxX, view.maxX);
    box.maxY = std::min(box.maxY, view.maxY);
    // Taken after the box is cut at the view's edge, so that icon and text are centred in what is
    // left.
    const int32_t centre = box.GetCenter().x;

    // Both are fetched before anything is drawn, so a failure leaves no half of a box.
    const uint32_t picture = GetCustomIconTexture(alarm.icon), background = GetAlarmBackgroundTextureID();
    const bool areLoaded = picture != kNoDeviceObject && background != kNoDeviceObject;
    if (!Z48_LOG_UNLESS(areLoaded, "CustomAlarm textures error")) return;
    DrawTexture(box, background, alarm.color);
    const vec2i corner(centre - icon / 2, box.minY + margin.y);
    DrawTexture({corner, corner + vec2i(icon, icon)}, picture, kWhite);
    style.Write(alarm.text, {centre, box.maxY - margin.y}, TRenderAttributes::Baseline, textColor);
}

void CVisualAlarm::RenderSpeedAlarmH(const TAlarmBox& alarm) {
    if (!alarm.isShown || !m_renderer.GetFontRenderer()) return;
    const int32_t fontSize = GetFontSize(m_renderer, 20);
    TStyle style(m_renderer, fontSize);

    const vec2i margin = GetMargin();
    // Room for two margins on either side of the text, but at least twice the font size: with a
    // font of 22 and margins of 5, a text of 30 pixels gives max(44, 50) = 50.
    const int32_t side = std::max(2 * fontSize, m_renderer.MeasureText(alarm.text) + 4 * margin.x);
    const vec2i sign(side, side), corner = alarm.rect.GetMin();
    const recti box(corner, corner + margin * 2 + sign);

    const uint32_t picture = GetSpeedIconTexture(), background = GetAlarmBackgroundTextureID();
    const bool areLoaded = picture != kNoDeviceObject && background != kNoDeviceObject;
    if (!Z48_LOG_UNLESS(areLoaded, "SpeedAlarm textures error")) return;
    DrawTexture(box, background, alarm.color);
    DrawTexture({corner + margin, corner + margin + sign}, picture, kWhite);
    style.Write(alarm.text, box.GetCenter(), TRenderAttributes::Middle, kBlack);
}

void CVisualAlarm::DrawTexture(const recti& rect, uint32_t texture, TRgba color) const {
    m_renderer.SetColor(color);
    m_renderer.DrawTextureScaled(rect, texture, 1, 1, false);
}

// --- Textures

uint32_t CVisualAlarm::GetAlarmBackgroundTextureID() {
    constexpr int32_t kPanel = 111;
    const uint32_t background = GetTexture(m_background, kPanel, true);
    Z48_LOG_UNLESS(background != kNoDeviceObject, "Alarm background texture loading error");
    return background;
}

uint32_t CVisualAlarm::GetCustomIconTexture(int32_t icon) {
    // Only one custom icon is kept. Freeing also renews the retry, so the wait for one icon
    // doesn't hold up another.
    if (icon != m_customIconId) Free(m_customIcon);
    m_customIconId = icon;
    return GetTexture(m_customIcon, icon, false);
}

uint32_t CVisualAlarm::GetSpeedIconTexture() {
    constexpr int32_t kSpeedSign = 696;
    return GetTexture(m_speedIcon, kSpeedSign, false);
}

void CVisualAlarm::Free(TPicture& picture) {
    m_renderer.FreeTexture(picture.texture);
    picture = {};
}

uint32_t CVisualAlarm::GetTexture(TPicture& picture, int32_t icon, bool isTinted) {
    // A texture whose reading is still pending is the empty one. It is returned as it is until the
    // next attempt is due.
    const bool isWhole = picture.texture != kNoDeviceObject && !picture.reading.IsPending();
    if (isWhole || !picture.reading.IsDue()) return picture.texture;
    const z48POffscreen* image = nullptr;
    picture.reading.Try([&] { return (image = GetIconImage32(z48Api::IconImpl(icon), {kSide, kSide})) != nullptr; });
    // After a further failure the empty texture stays. Only the first failure goes on to make it.
    if (!image && picture.texture != kNoDeviceObject) return picture.texture;
    m_renderer.FreeTexture(picture.texture);
    // The image is only lent, so it has to be used before another icon is asked for.
    return picture.texture = MakeTexture(image, isTinted);
}

// An icon without a picture gives an empty texture. What is to be tinted is black and becomes white.
uint32_t CVisualAlarm::MakeTexture(const z48POffscreen* image, bool isTinted) const {
    constexpr size_t kBytes = size_t{4} * kSide * kSide;
    z48POffscreen picture;
    if (image) {
        // A copy, because the tinting below changes pixels and the lent image is const.
        if (!picture.Copy(*image, image->GetColorType(), 1)) return kNoDeviceObject;
    } else {
        if (!picture.Create(kSide, kSide, z48POffscreen::clrDepthRGBA, z48POffscreen::clrTypeBGR, 1)) {
            return kNoDeviceObject;
        }
        std::memset(picture.GetBits(), 0, kBytes);
    }
    // White takes on the alarm's colour when DrawTexture draws it.
    if (isTinted) picture.ReplaceColor({0, 0, kSide, kSide}, kBlack, kWhite, false);
    return m_renderer.CreateTextureFromOffscreen(picture, ETextureOwner::VisualAlarm);
}
