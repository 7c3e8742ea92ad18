/*
 * Turns a UTF-16 text into placed glyphs with HarfBuzz. SetText has FindRuns cut the text into
 * runs of one script and one direction, then hands them to ShapeRun in the order of drawing, and
 * each call appends its glyphs to m_glyphs. Font and buffer are made once and used again for later
 * texts. Positions in the text count UTF-16 units throughout.
 */
#include "Platform/Image/HBString.h"

#include <harfbuzz/hb-ft.h>
#include <harfbuzz/hb.h>

#include <algorithm>

#include "Platform/Core/Log.h"

namespace {

// Spaces, digits and marks are written in the script of the letters around them.
bool HasOwnScript(hb_script_t script) {
    return script != HB_SCRIPT_COMMON && script != HB_SCRIPT_INHERITED && script != HB_SCRIPT_UNKNOWN;
}

struct TCharacter {
    hb_codepoint_t code;
    uint32_t end;
};

// Joins a surrogate pair: D83D DE00 gives 0x10000 + 0xF400 + 0x200 = 0x1F600. Half a pair on its
// own comes back as it is, one unit long, so loops over the text still move on. at must lie inside
// the text.
TCharacter GetCharacter(std::u16string_view text, uint32_t at) {
    const char16_t unit = text[at];
    const bool isPair = (unit & 0xFC00) == 0xD800 && at + 1 < text.size() && (text[at + 1] & 0xFC00) == 0xDC00;
    if (!isPair) return {unit, at + 1};
    return {0x10000u + ((unit & 0x3FFu) << 10) + (text[at + 1] & 0x3FFu), at + 2};
}

hb_script_t GetScript(hb_codepoint_t code) {
    return hb_unicode_script(hb_unicode_funcs_get_default(), code);
}

// Lets spaces or digits at the beginning of a text take the script of the first letter after them.
hb_script_t GetFirstScript(std::u16string_view text) {
    for (uint32_t at = 0; at < text.size();) {
        const TCharacter character = GetCharacter(text, at);
        const hb_script_t script = GetScript(character.code);
        if (HasOwnScript(script)) return script;
        at = character.end;
    }
    return HB_SCRIPT_LATIN;
}

bool IsDigit(char16_t unit) {
    return hb_unicode_general_category(hb_unicode_funcs_get_default(), unit) ==
           HB_UNICODE_GENERAL_CATEGORY_DECIMAL_NUMBER;
}

// Numbers run from left to right in every script, with what separates their digits.
bool IsInNumber(std::u16string_view text, uint32_t at) {
    if (IsDigit(text[at])) return true;
    // In "12:30" the colon has a digit on both sides and stays in the number; the full stop that
    // ends "12." does not.
    return std::u16string_view(u".,:/").find(text[at]) != std::u16string_view::npos && at > 0 && at + 1 < text.size() &&
           IsDigit(text[at - 1]) && IsDigit(text[at + 1]);
}

}  // namespace

void CHBString::TRelease::operator()(hb_buffer_t* buffer) const {
    hb_buffer_destroy(buffer);
}
void CHBString::TRelease::operator()(hb_font_t* font) const {
    hb_font_destroy(font);
}

bool CHBString::SetText(FT_FaceRec_* face, z48PWTextRef text) {
    if (!face) return false;
    if (!m_font) {
        m_font.reset(hb_ft_font_create(face, nullptr));
        m_buffer.reset(hb_buffer_create());
        // Glyphs are drawn with hinting, which changes their advances.
        hb_ft_font_set_load_flags(m_font.get(), FT_LOAD_DEFAULT);
    }
    // A transform left on the face must not affect the shaping, and HarfBuzz has to be told that
    // the face's size may have changed.
    FT_Set_Transform(face, nullptr, nullptr);
    hb_ft_font_changed(m_font.get());

    m_glyphs.clear();
    FindRuns(text.View());
    const auto shape = [&](const TRun& run) { return ShapeRun(text.View(), run); };
    // HarfBuzz already returns the glyphs of a run from left to right, so a right-to-left line
    // only needs its runs in reverse. The first run that fails ends the loop; the glyphs before it
    // stay.
    const bool shaped = m_rightToLeft ? std::all_of(m_runs.rbegin(), m_runs.rend(), shape)
                                      : std::all_of(m_runs.begin(), m_runs.end(), shape);
    if (!shaped) Z48_LOG(Error, "HB_ShapeItem failed");
    return true;
}

void CHBString::FindRuns(std::u16string_view text) {
    m_runs.clear();
    m_rightToLeft = false;
    hb_script_t script = GetFirstScript(text);
    uint32_t wordEnd = 0;
    for (uint32_t at = 0; at < text.size();) {
        const TCharacter character = GetCharacter(text, at);
        const hb_script_t own = GetScript(character.code);
        if (HasOwnScript(own)) script = own;
        const bool isNumber = IsInNumber(text, at);
        const bool rightToLeft = hb_script_get_horizontal_direction(script) == HB_DIRECTION_RTL && !isNumber;
        if (m_runs.empty() || m_runs.back().script != script || m_runs.back().rightToLeft != rightToLeft) {
            // Spaces between words of both directions belong to the line's, which is then from right to left.
            const uint32_t first = rightToLeft ? wordEnd : at;
            if (!m_runs.empty()) m_runs.back().end = first;
            m_runs.push_back({first, first, script, rightToLeft});
            m_rightToLeft |= rightToLeft;
        }
        at = m_runs.back().end = character.end;
        if (own != HB_SCRIPT_COMMON || isNumber) wordEnd = at;
    }
}

bool CHBString::ShapeRun(std::u16string_view text, const TRun& run) {
    hb_buffer_t* buffer = m_buffer.get();
    // Clearing also forgets script and direction, so both are set anew for each run.
    hb_buffer_clear_contents(buffer);
    // With the whole text, because letters join across the ends of runs.
    hb_buffer_add_utf16(buffer, reinterpret_cast<const uint16_t*>(text.data()), static_cast<int>(text.size()),
                        run.first, static_cast<int>(run.end - run.first));
    hb_buffer_set_script(buffer, static_cast<hb_script_t>(run.script));
    hb_buffer_set_direction(buffer, run.rightToLeft ? HB_DIRECTION_RTL : HB_DIRECTION_LTR);
    hb_shape(m_font.get(), buffer, nullptr, 0);
    if (!hb_buffer_allocation_successful(buffer)) return false;

    unsigned count = 0;
    const hb_glyph_info_t* glyphs = hb_buffer_get_glyph_infos(buffer, &count);
    const hb_glyph_position_t* places = hb_buffer_get_glyph_positions(buffer, &count);
    for (unsigned i = 0; i < count; ++i) {
        // After shaping, codepoint holds a glyph index, and cluster counts from the beginning of
        // the whole text, not of the run.
        m_glyphs.push_back({glyphs[i].codepoint, glyphs[i].cluster, places[i].x_advance,
                            vec2i(places[i].x_offset, places[i].y_offset)});
    }
    return true;
}
