// What the label manager keeps for each view of the map. The view owns it; CLabelMgr::SetView chooses the one in use.
#pragma once

#include "Platform/Core/Z48Std.h"
#include "Platform/Geometry/Envelope.h"

struct TLabelViewState {
    // Nothing stays where the last frame has put it. Works on a view that is not active, too.
    void ClearLabelCaches() {
        cacheBox.Reset();
        isCacheInvalid = true;
    }

    // In pixels of the screen.
    recti screen;       // labels stay inside it: all of the view, or what lies below the sky
    recti innerScreen;  // the same without a narrow margin
    recti pointArea;    // points outside it get no label, not even one that reaches into the screen
    z48std::vector<recti> noLabelRects;

    // While the flat map is only moved, labels keep their places from frame to frame.
    recti cacheBox;  // the part of the map whose points of interest are kept; empty when there are none
    bool isCacheInvalid = true;
};
