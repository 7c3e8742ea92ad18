// Writes the name of a street or a river along its line, in the best form that finds room: with its words spread along
// a long road, in one piece, shortened, or in lines one above the other. Close up, long roads are named more than once.
//
// One object serves name after name and keeps its memory. Engine thread only.
#pragma once

#include "Engine/Managers/Labels/Fitting/RunCutting.h"
#include "Engine/Managers/Labels/Fitting/StackedName.h"

class CStreetNameFitter {
public:
    CStreetNameFitter() = default;
    CStreetNameFitter(const CStreetNameFitter&) = delete;
    CStreetNameFitter& operator=(const CStreetNameFitter&) = delete;

    // Before the streets of a frame, whose names keep off its one-way arrows where they can.
    void MarkArrows(const CLabelFrame& frame) { m_layout.MarkArrows(frame); }

    // The next road, of the frame's current kind. Its name and the shorter forms, best first, must stay until it is
    // done.
    void Begin(CLabelFrame& frame, z48PWTextRef name, std::span<const z48PWString> alternatives,
               const CLabel* source = nullptr);
    int32_t GetNameWidth() const { return m_name.width; }

    // Along a line of that road, in pixels. Only runs longer than the least length take it in one line. True when it
    // has been written; a line of two points may have been lengthened for that.
    bool PlaceOnPolyline(std::span<vec2i> polyline, int32_t leastRunLength);

private:
    // Whether words are spread over a piece of a long run, or over all of a run.
    enum class ESpread : uint8_t { OverPiece, OverRun };

    void LengthenShortLine(std::span<vec2i> polyline) const;
    bool PlaceOnRun(TLabelPath& run);
    bool PlaceOnWholeRun(TLabelPath& run);
    bool PlaceOnPieces();
    bool Write(TLabelPath& run, const TMeasuredText& text, std::optional<double> leastStart = {});
    // Answers the form that was written.
    std::optional<std::u16string_view> WriteAlternative(TLabelPath& run);

    bool MaySpread(const TLabelPath& run, ESpread spread) const;
    bool PlaceWordsApart(const TLabelPath& run, ESpread spread);
    bool SpreadAlternative(const TLabelPath& run, ESpread spread);
    bool SpreadWords(const TLabelPath& run, z48PWTextRef text, ESpread spread);
    bool SplitRunByWords(const TLabelPath& run, z48PWTextRef text, ESpread spread);

    bool PlaceStackedOnRuns();
    bool StackWaterName();
    bool StackAnyForm(TLabelPath& run, std::optional<ELineBreak> lineBreak);

    CLabelFrame& GetFrame() const { return m_layout.GetFrame(); }

    CRunLayout m_layout;
    CStackedName m_stacked{m_layout};

    TMeasuredText m_name;
    int32_t m_wordCount = 0;
    std::span<const z48PWString> m_alternatives;
    std::u16string_view m_placedText;  // the form that this line has got, if any
    // The name is on the screen already. Then it is written in full and in one line, or not at all.
    bool m_isRepeat = false;

    CLabelPathList m_runs;
    CLabelPathList m_pieces;
    CLabelPathList m_wordPieces;
    TTextList m_words;
    TMeasuredText m_other;  // an alternative, or a word
};
