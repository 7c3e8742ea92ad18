// What a collection looks at.
#pragma once

#include "Engine/Managers/Labels/LabelKinds.h"

class CLayerMgr;
class CMapController;
class CQTMapMgr;

struct TLabelSources {
    // Whether the names on a class of roads or on ferries, or a kind of road numbers, are shown.
    bool IsStreetNameVisible(ELabelKind kind) const;

    CQTMapMgr& map;  // culled for this view
    const CLayerMgr& layers;
    const CMapController& controller;
    int32_t scale = 1;        // the renderer's, rounded
    bool streetNames = true;  // off while the view shows more roads than can be named in the time of a frame
};
