#include "Engine/Graphics/Hardware/ShapedTexts.h"

#include "Platform/Core/Retry.h"
#include "Platform/Image/GlyphsEx.h"

bool CShapedTexts::Init() {
    constexpr uint32_t kTexts = 1000;
    constexpr float kTableLoad = 0.8f;
    return m_texts.Init(kTexts, kTableLoad);
}

const CShapedTexts::TGlyphs* CShapedTexts::Shape(z48PWTextRef text) {
    const int32_t size = m_font.GetCurrentSizeIndex();
    CHBString* const shaper = m_font.GetShaper();
    if (size < 0 || !shaper) return nullptr;

    const uint64_t key = (std::hash<std::u16string_view>()(text.View()) >> 1) ^ static_cast<uint32_t>(size);
    auto* entry = m_texts.Find(key);
    if (entry && entry->data.size == size && entry->data.text == text) return &entry->data.glyphs;
    if (!entry) entry = m_texts.Add(key, [](const auto&) { return true; });
    if (!entry) return nullptr;

    TShaped& shaped = entry->data;
    shaped.size = -1;
    const uint32_t refusals = z48PRetry::CountRefusals();
    if (!shaper->SetText(m_font.GetFace(), text)) return nullptr;
    shaped.text = text;
    shaped.glyphs = shaper->GetGlyphs();
    // Glyphs that can't be read have no width, and lie on one another: that is not kept.
    if (z48PRetry::CountRefusals() == refusals) shaped.size = size;
    return &shaped.glyphs;
}
