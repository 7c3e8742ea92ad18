// What a collection looks at.
#pragma once

#include "Engine/Managers/Labels/LabelKinds.h"
#include "Engine/MapRes/Data/TileId.h"

class CLayerMgr;
class CLink;
class CMapController;
class CQTMapMgr;
class CRouteDrawingData;

struct TLabelSources {
    // Whether the names on a class of roads or on ferries, or a kind of road numbers, are shown.
    bool IsStreetNameVisible(ELabelKind kind) const;
    // While the view follows the vehicle: whether its route runs over the link, which then goes without a name.
    bool IsOnFollowedRoute(TTileId tile, const CLink& link) const;

    CQTMapMgr& map;  // culled for this view
    const CLayerMgr& layers;
    const CMapController& controller;
    int32_t scale = 1;        // the renderer's, rounded
    bool streetNames = true;  // off while the view shows more roads than can be named in the time of a frame
    const CRouteDrawingData* route = nullptr;  // that guidance has
};
