// The glyphs that have been drawn lately, in one texture.
//
// Each is made once for each size. When the texture or the table is full, all of them are forgotten together: that is
// rare, and a frame needs few enough to make them again at once.
#pragma once

#include <array>

#include "Engine/Graphics/Hardware/TextureAtlas.h"
#include "Platform/IO/ChunkTable.h"

class z48PFontRenderer;

class CGlyphAtlas : public z48PHeapObject {
public:
    // Whoever still wants to draw from the texture as it is.
    class IUser {
    public:
        virtual void OnGlyphsExpire() = 0;

    protected:
        ~IUser() = default;
    };

    enum class ECode : uint8_t { Character, GlyphIndex };

    struct TGlyph {
        // In pixels from the pen on the base line, y growing downward. Empty for a glyph that has no picture.
        z48PEnvelope<float> box;
        std::array<float, 4> texCoords{};  // left, top, right, bottom
    };

    CGlyphAtlas(CRenderer& renderer, z48PFontRenderer& font, IUser& user);
    bool Init();

    // In the size that the font has selected. Good until the next call; null when there is nothing to draw.
    const TGlyph* GetGlyph(uint32_t code, ECode kind);
    uint32_t GetTexture() const { return m_page.GetTexture(); }

    void Clear();
    // The context was lost and the texture with it.
    void ForgetTexture();

private:
    using TGlyphCache = z48PChunkTable<uint64_t, TGlyph>;

    const TGlyph* AddGlyph(uint64_t key, uint32_t index);
    bool Rasterize(uint32_t index);
    bool Upload(TGlyph& glyph);

    CRenderer& m_renderer;
    z48PFontRenderer& m_font;
    IUser& m_user;
    CTextureAtlas m_page;
    TGlyphCache m_cache;
    uint32_t m_count = 0;              // of the glyphs in the table
    z48std::vector<uint8_t> m_texels;  // of the cell that is uploaded
};
