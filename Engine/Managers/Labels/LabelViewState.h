// What the label manager keeps for each view of the map. The view owns it; CLabelMgr::SetView chooses the one in use.
#pragma once

#include "Engine/Managers/Labels/Candidates/LabelCandidates.h"
#include "Engine/Managers/Labels/Painting/LabelCache.h"
#include "Engine/Managers/Labels/Points/HeldNames.h"
#include "Platform/Text/LanguageCode.h"

struct TLabelViewState {
    // Nothing stays where the last frame has put it. Works on a view that is not active, too.
    void ClearLabelCaches() { cache.Invalidate(); }

    // In pixels of the screen.
    recti screen;     // labels stay inside it: all of the view, or what lies below the sky
    recti pointArea;  // points outside it get no label, not even one that reaches into the screen
    z48std::vector<recti> noLabelRects;

    CLabelCandidates candidates;
    // What the candidates point to may have gone. They are collected again before any of them is placed.
    bool needsCollection = true;
    bool waitsForTiles = false;              // at rest
    std::array<TLanguageCode, 2> languages;  // of their texts: that of the map, and that of the user
    CLabelCache cache;
    CHeldNames heldNames;
};
