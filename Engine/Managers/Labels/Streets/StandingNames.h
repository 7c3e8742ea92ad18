// Names that stand upright above a street or a river, on one line or two, with a small foot on it.
//
// A new name looks for a place outward from the middle of what is in view of its line, and needs much room. Then it
// stays on that place of the ground for as long as nothing is in its way. Engine thread only.
#pragma once

#include "Engine/Graphics/TextList.h"
#include "Engine/Managers/Labels/Geometry/ViewClipper.h"
#include "Engine/Managers/Labels/LabelFrame.h"

class CStandingNames {
public:
    // The line is on the map.
    EPlacement DrawStreetName3D(CLabelFrame& frame, CLabel& label, std::span<const vec2i> line);

private:
    // Around a foot at (0, 0).
    struct TLayout {
        recti text;
        recti stem;
        std::array<int32_t, 2> rows;  // of the middle of each line
    };

    bool TryKeptPlace(CLabelFrame& frame, const CLabel& label);
    bool SearchRun(CLabelFrame& frame, CLabel& label, std::span<const vec2i> run, const recti& area);
    bool TryNewPlace(CLabelFrame& frame, CLabel& label, const vec2i& foot, const recti& area);
    bool HasRoom(const CLabelFrame& frame, const CLabel& label, const vec2i& foot, const recti& area, int32_t margin);
    void LayOut(const CLabelFrame& frame, const CLabel& label);
    void Draw(CLabelFrame& frame, const CLabel& label, const vec2i& foot) const;

    // Of the present name. It is laid out once a place is worth a try.
    uint32_t m_hash = 0;
    std::optional<TLayout> m_layout;
    z48PWString m_name;
    TTextList m_lines;

    CViewClipper m_clipper;
    TLabelPath m_run;
};
