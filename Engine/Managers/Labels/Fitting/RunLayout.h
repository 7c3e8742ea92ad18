// Where on a run does a text find room, and how do its letters lie there?
//
// What has been laid out gathers in a list until it is drawn as one label or taken back, so that a name in several
// parts appears whole or not at all. One object serves name after name and keeps its memory. Engine thread only.
#pragma once

#include <optional>

#include "Engine/Managers/Labels/Fitting/Bends.h"
#include "Engine/Managers/Labels/Geometry/GlyphRun.h"
#include "Engine/Managers/Labels/LabelFrame.h"

// A text as wide as the renderer's font makes it. It looks on the letters.
struct TMeasuredText {
    std::u16string_view text;
    int32_t width = 0;
    z48std::vector<int32_t> advances;
    bool isShaped = false;
};

class CRunLayout {
public:
    // A place is good when no word is kinked at a sharp corner there and no arrow is covered.
    enum class EPlace : uint8_t { Good, Any };

    // Learns where the frame's one-way arrows are.
    void MarkArrows(const CLabelFrame& frame);

    // For a name of the frame's current kind. It keeps away from its like in that store, in whichever form it is
    // written.
    void Begin(CLabelFrame& frame, z48PWTextRef name, ENameStore store, const CLabel* source);
    // The name, another form or a part of it.
    void Measure(z48PWTextRef text, TMeasuredText& measured) const;
    CLabelFrame& GetFrame() const { return *m_frame; }
    const TTextBand& GetBand() const { return m_band; }
    double GetLineHeight() const { return m_lineHeight; }
    bool IsNameNear(const vec2i& pixel, CLabelNameStore::EReach reach) const;

    // Both add to the list when they succeed, and may cut corners of the run that are too close for a letter.

    // As near to the middle as there is room. A good place comes before a nearer one.
    bool FitOnRun(TLabelPath& run, const TMeasuredText& text, std::optional<double> leastStart = {},
                  EPlace accepted = EPlace::Any);
    // At that distance from the run's start, or in its middle.
    bool LayoutAlongRun(TLabelPath& run, const TMeasuredText& text, std::optional<double> start = {});
    // Where on its run the last text begins.
    double GetStart() const { return m_start; }

    std::span<const TGlyphRun> GetGlyphRuns() const { return m_glyphRuns; }
    void TakeBack(size_t keptRuns = 0);
    // Makes a label of the list and empties it. The name counts as standing at its first letter, and at the other
    // place.
    bool DrawGlyphRuns(const std::optional<vec2i>& otherPlace = {});

private:
    // How far a text has got along its run.
    struct TPen {
        size_t step = 0;
        vec2d corner;       // where that step begins
        double offset = 0;  // from there
        size_t letter = 0;
    };

    bool IsGoodPlace(const TLabelPath& run, double start, int32_t width);
    bool PrepareLabelPath(const TLabelPath& run, const TMeasuredText& text);
    bool TestSegmentBox(const TSegment& segment) const;
    bool IsOnScreen(const vec2d& place) const { return m_frame->screen.Contains(ToPixel(place)); }

    bool LayoutWhole(const TLabelPath& run, const TMeasuredText& text);
    bool LayoutLetters(TLabelPath& run, const TMeasuredText& text);
    bool LayoutStep(TLabelPath& run, const TMeasuredText& text, TPen& pen);
    void LayoutStraightPiece(const TSegmentDir& step, double usable, const TMeasuredText& text, TPen& pen);
    TBendFit TurnCorner(TLabelPath& run, size_t step, const vec2d& corner, const TCharAtBend& letter) const;
    TBendFit CutNextCorner(TLabelPath& run, size_t step, const vec2d& corner, const TCharAtBend& letter) const;
    double GetUsableLength(const TLabelPath& run, size_t step) const;
    void AddGlyphRun(const TMeasuredText& text, size_t first, size_t count, const TSegment& line);

    TTextHalo GetHalo() const;
    void DrawGlyphRun(const TGlyphRun& run, const TTextHalo& halo);
    void MarkGlyphRun(const TGlyphRun& run) { m_frame->Occupy(GetBandCorners(run.line, m_band.GetHalfAscent())); }

    CLabelRaster m_arrows;

    CLabelFrame* m_frame = nullptr;
    const CLabel* m_source = nullptr;
    ENameStore m_store = ENameStore::Streets;
    z48PWTextRef m_name;
    uint32_t m_hash = 0;
    TTextBand m_band;
    double m_lineHeight = 0;

    double m_start = 0;
    TLabelPath m_stretch;  // under the text
    z48std::vector<TGlyphRun> m_glyphRuns;
    z48std::vector<char16_t> m_letters;  // of all of them
};
