// The glyphs of the texts that were shaped last. Shaping is slow and takes memory, and a frame measures and draws
// nearly the same names as the one before it.
#pragma once

#include "Platform/Core/Retry.h"
#include "Platform/IO/ChunkTable.h"
#include "Platform/Image/HBString.h"
#include "Platform/Text/DString.h"

class z48PFontRenderer;

class CShapedTexts : public z48PHeapObject {
public:
    using TGlyphs = z48std::vector<CHBString::TGlyph>;

    explicit CShapedTexts(z48PFontRenderer& font) : m_font(font) {}
    bool Init();
    // To be called when the font is unloaded.
    void Clear() { m_texts.Clear(); }

    // In the size that the font has selected. Good until the next call; null when the text can't be shaped.
    const TGlyphs* Shape(z48PWTextRef text);

private:
    struct TShaped {
        z48PWString text;
        int32_t size = -1;  // the font's index
        TGlyphs glyphs;
        z48PRetry reading = {};  // of the glyphs' widths
    };

    bool ShapeAnew(z48PWTextRef text, TShaped& shaped);

    z48PFontRenderer& m_font;
    z48PChunkTable<uint64_t, TShaped> m_texts;  // by a hash of text and size
};
