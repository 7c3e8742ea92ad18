// Which points and areas of the visible tiles may be named?
#pragma once

#include "Engine/Managers/Labels/Candidates/LabelCandidates.h"
#include "Engine/Managers/Labels/Candidates/LabelSources.h"

// Of the points of interest, by the categories that the user has chosen.
struct TShownPoints {
    bool mapPois = true;
    bool articles = true;
    bool weather = true;
};

void CollectNodesLabels(const TLabelSources& sources, const TShownPoints& shown, CLabelCandidates& candidates);
void CollectAreaLabels(const TLabelSources& sources, CLabelCandidates& candidates);
