// What the names of streets and rivers have in common, however they are laid out. All is for the frame's current kind.
#pragma once

#include "Engine/Managers/Labels/LabelFrame.h"

ENameStore GetLineNameStore(const CLabelFrame& frame);
// That of the kind's layer, if it has one.
TTextHalo GetLineNameHalo(const CLabelFrame& frame);
// The same, but over imagery a white one when it has none.
TTextHalo GetReadableHalo(const CLabelFrame& frame);

// Along a line, words need more room between them.
void DoubleBlanks(z48PWString& name);
// The two ends of a ferry, or the parts of a double name, become words.
void SpaceHyphens(z48PWString& name);

// The line runs through the middle of the letters.
void AddTextOnLine(CLabelFrame& frame, z48PWTextRef text, const TSegment& line, const TTextHalo& halo, bool shaped);

// Whether the map's scale is smaller than 1:10000.
bool IsSmallScale(const CLabelFrame& frame);
// While the vehicle is followed, new names appear in the middle half of the screen.
bool IsInFollowWindow(const CLabelFrame& frame, const vec2i& pixel);

// Labels on lines keep their places in 1/32 map units: close up, a whole unit is wider than a letter. There is no pixel
// for a place behind the camera, and no place for a pixel when the camera is under the ground.
std::optional<vec2i> GetPixelOfFine(const CLabelFrame& frame, const vec2i& place);
std::optional<vec2i> GetFineOfPixel(const CLabelFrame& frame, const vec2i& pixel);

// Texts are centred on their places while it lives.
class TCentredTexts {
public:
    explicit TCentredTexts(CRenderer& renderer)
        : m_renderer(renderer),
          m_horizontal(renderer.GetAttributes().textAlignH),
          m_vertical(renderer.GetAttributes().textAlignV) {
        renderer.SetTextAlign(TRenderAttributes::Centre, TRenderAttributes::Middle);
    }
    ~TCentredTexts() { m_renderer.SetTextAlign(m_horizontal, m_vertical); }
    TCentredTexts(const TCentredTexts&) = delete;
    TCentredTexts& operator=(const TCentredTexts&) = delete;

private:
    CRenderer& m_renderer;
    int32_t m_horizontal;
    int32_t m_vertical;
};
