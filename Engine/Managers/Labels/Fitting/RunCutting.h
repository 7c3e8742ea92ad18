// Along which stretches of a line can a name be written? Along runs: they go from left to right and have no sharp turn.
// One that is nearly vertical goes up the screen, or of two streets side by side one would be named upward and the
// other downward, and a name would turn over whenever the map moves a little.
#pragma once

#include "Engine/Managers/Labels/Geometry/LabelPath.h"

// Paths that keep their memory when the list is emptied.
class CLabelPathList {
public:
    void Clear() { m_count = 0; }
    // What it holds is left from its last use.
    TLabelPath& Add();
    std::span<TLabelPath> Get() { return std::span(m_paths).first(m_count); }

private:
    z48std::vector<TLabelPath> m_paths;
    size_t m_count = 0;
};

// The longest run comes first. Corners that hardly turn and steps of a few pixels are smoothed away.
void CutIntoRuns(std::span<const vec2i> polyline, CLabelPathList& runs);

// Equal pieces of about ten times the text's width, each for a name of its own. None when the text is wider than they.
void SplitLongRun(const TLabelPath& run, int32_t textWidth, CLabelPathList& pieces);
