// The map's font in a size of our own, for as long as this lives. The map finds its size again.
#pragma once

#include "Platform/Image/GlyphsEx.h"

class CSizedFont {
public:
    CSizedFont(z48PFontRenderer* font, uint32_t size) : m_font(font && font->GetFace() ? font : nullptr) {
        if (!m_font) return;
        m_previousSize = m_font->GetCurrentSizeIndex();
        m_font->SelectFont(size);
    }
    ~CSizedFont() {
        if (m_font) m_font->SetCurrentSizeIndex(m_previousSize);
    }
    CSizedFont(const CSizedFont&) = delete;
    CSizedFont& operator=(const CSizedFont&) = delete;

    explicit operator bool() const { return m_font != nullptr; }
    z48PFontRenderer* operator->() const { return m_font; }

private:
    z48PFontRenderer* m_font;
    int32_t m_previousSize = -1;
};
