/*
 * Paints the placed labels of one layer in 2D, and makes single textures of icons on demand. Icons
 * are collected in the atlas and drawn as one batch before the glyph batch begins, so that texts
 * lie on top. The symbol table owns its textures: they are freed when an entry gives way and in
 * the destructor, but merely forgotten when the context is lost.
 */
#include "Engine/Managers/Labels/Painting/LabelPainter.h"

#include <algorithm>

#include "Engine/Graphics/Hardware/FontManagerOGL.h"
#include "Engine/Graphics/IconImage.h"
#include "Icon/Icon_Impl.h"
#include "Platform/Core/ScopeExit.h"

CLabelPainter::CLabelPainter(CRenderer& renderer) : m_renderer(renderer) {
    m_renderer.RegisterObserver(this);
}

CLabelPainter::~CLabelPainter() {
    m_renderer.UnregisterObserver(this);
    // The walk also meets free slots, which hold no texture to release.
    for (auto& entry : m_symbolTextures) {
        if (!entry.IsFree()) m_renderer.FreeTexture(entry.data);
    }
}

bool CLabelPainter::Init() {
    constexpr uint32_t kIcons = 150, kSmallIcons = 50, kSymbolTextures = 100;
    constexpr float kTableLoad = 0.8f;
    return m_atlas.Init(kIcons) && m_smallAtlas.Init(kSmallIcons) && m_symbolTextures.Init(kSymbolTextures, kTableLoad);
}

void CLabelPainter::OnResetContext() {
    m_atlas.ForgetTexture();
    m_smallAtlas.ForgetTexture();
    // The textures went with their context. They are not freed here, because the same number could
    // name another texture in the new one.
    m_symbolTextures.Clear();
}

uint32_t CLabelPainter::GetSymbolTexture(const z48Api::IIcon& icon, const TTextureParam& param) {
    const uint64_t key = MakeIconKey(icon, {param.width, param.height});
    if (const auto* known = m_symbolTextures.Find(key)) return known->data;

    // An icon without a picture leaves no entry, so the next call tries again.
    const z48POffscreen* const image = GetIconImage32(icon, {param.width, param.height});
    if (!image) return kNoDeviceObject;
    uint32_t texture = m_renderer.CreateTextureFromOffscreen(*image, ETextureOwner::LabelMgr, param);
    if (texture == kNoDeviceObject) return texture;
    // The texture exists before its entry, so a failed creation pushes no other out. When an entry
    // has to give way, its texture is freed here, which ends the life of a handle returned
    // earlier.
    auto* const entry = m_symbolTextures.Add(key, [this](auto& oldest) {
        m_renderer.FreeTexture(oldest.data);
        return true;
    });
    if (entry) return entry->data = texture;
    // Without an entry the texture would have no owner, and nothing would free it later.
    m_renderer.FreeTexture(texture);
    return kNoDeviceObject;
}

void CLabelPainter::DrawCachedLabels(const CPlacedLabels& labels, ELayer layer) {
    const recti viewport = m_renderer.GetViewportRect();
    // A label without room has empty bounds, which say nothing about where it is, so it is painted
    // in any case.
    const auto isPainted = [&](const CPlacedLabels::TLabel& label) {
        return !label.isHidden && label.isOnTop == (layer == ELayer::OnTop) &&
               (label.bounds.IsEmpty() || label.bounds.Intersects(viewport));
    };
    const auto forEach = [&](const auto& parts, auto draw) {
        for (const auto& part : parts) {
            if (isPainted(labels.GetLabels()[part.label])) draw(part);
        }
    };
    CFontManagerHW* const fonts = m_renderer.GetFontManager();
    // Leaving here spares a layer without visible labels the change of projection and the batches.
    if (!fonts || std::ranges::none_of(labels.GetLabels(), isPainted)) return;

    // Memory may run out in between.
    m_renderer.Set2DProjection(true);
    // This runs on each way out. EndAtlasBatch is then called a second time after a normal pass,
    // and EndGlyphBatch perhaps without a beginning, so both have to bear that.
    const z48PScopeExit restore([&] {
        m_atlas.EndAtlasBatch();
        fonts->EndGlyphBatch();
        m_renderer.Set2DProjection(false);
    });
    m_renderer.DisableState(RS_BLEND);
    m_renderer.DisableState(RS_TEXTURE);
    forEach(labels.GetShapes(), [this](const auto& shape) { DrawShape(shape); });
    m_atlas.BeginAtlasBatch();
    forEach(labels.GetIcons(), [this](const auto& icon) { DrawIcon(icon); });
    m_atlas.EndAtlasBatch();
    fonts->BeginGlyphBatch();
    forEach(labels.GetTexts(), [&](const auto& text) { DrawText(text, labels.GetText(text)); });
}

void CLabelPainter::DrawShape(const CPlacedLabels::TShape& shape) {
    m_renderer.SetPenWidth(1);
    m_renderer.SetColor(shape.color);
    if (shape.form == CPlacedLabels::TShape::EForm::Outline) return m_renderer.DrawRect(shape.box);
    m_renderer.FillRect(shape.box);
    if (!shape.frame) return;
    m_renderer.SetColor(*shape.frame);
    m_renderer.DrawRect(shape.box);
}

// On a dense screen a picture of the usual size would be blurred.
void CLabelPainter::DrawIcon(const CPlacedLabels::TIcon& icon) {
    constexpr int32_t kMostDoubled = 48;
    // The shorter side has to exceed the picture by more than a quarter. A picture of 40 in a box
    // of 51 gives 204 > 200 and is made with 80; in a box of 50 it stays at 40. One of 64 is over
    // the limit and is not doubled.
    const bool isStretched = std::min(icon.box.GetWidth(), icon.box.GetHeight()) * 4 > icon.textureSize * 5;
    const int32_t side = isStretched && icon.textureSize <= kMostDoubled ? 2 * icon.textureSize : icon.textureSize;
    m_renderer.SetColor(icon.tint);
    m_atlas.Draw(z48Api::IconImpl(icon.id), {side, side}, icon.box);
}

void CLabelPainter::DrawText(const CPlacedLabels::TText& style, z48PWTextRef text) {
    // The renderer keeps these settings from one text to the next, so each text sets all of them.
    m_renderer.SetFontSize(style.fontSize, true);
    m_renderer.SetColor(style.color);
    m_renderer.SetTextAlign(style.alignH, style.alignV);
    m_renderer.SetDrawOffset(style.at.x, style.at.y);
    m_renderer.DrawRotatedText(text, style.direction, style.halo, style.shaped);
}
