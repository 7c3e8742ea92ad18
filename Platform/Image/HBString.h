// Shapes a text: picks and places the glyphs that a script wants for it, as Arabic letters that join or Indic clusters.
#pragma once

#include <memory>

#include "Platform/Core/Z48Std.h"
#include "Platform/Geometry/Vector2.h"
#include "Platform/Text/TextRef.h"

struct FT_FaceRec_;
struct hb_buffer_t;
struct hb_font_t;

// Keeps the glyphs of the latest text. It serves one face, which must outlive it. Engine thread only.
class CHBString : public z48PHeapObject {
public:
    // Lengths are in 1/64 pixel, y growing upward.
    struct TGlyph {
        uint32_t index;      // in the face; 0 is the picture for what the font lacks
        uint32_t character;  // where in the text its cluster begins
        int32_t advance;     // of the pen, after drawing
        vec2i offset;        // from the pen
    };

    // At the present size of the face. False when the face can't be shaped with.
    bool SetText(FT_FaceRec_* face, z48PWTextRef text);

    // In the order of drawing, from left to right.
    const z48std::vector<TGlyph>& GetGlyphs() const { return m_glyphs; }

private:
    // Part of a text in one script and one direction.
    struct TRun {
        uint32_t first;
        uint32_t end;
        uint32_t script;  // an ISO 15924 code
        bool rightToLeft;
    };
    struct TRelease {
        void operator()(hb_buffer_t* buffer) const;
        void operator()(hb_font_t* font) const;
    };

    void FindRuns(std::u16string_view text);
    bool ShapeRun(std::u16string_view text, const TRun& run);

    std::unique_ptr<hb_font_t, TRelease> m_font;
    std::unique_ptr<hb_buffer_t, TRelease> m_buffer;
    z48std::vector<TGlyph> m_glyphs;
    z48std::vector<TRun> m_runs;  // in the order of the text
    bool m_rightToLeft = false;   // whether any run is; then the whole line begins at the right
};
