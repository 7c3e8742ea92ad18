// How a route is to be drawn in a frame.
#pragma once

#include "Engine/Graphics/RenderTypes.h"
#include "Engine/MapRes/Route/RouteScene.h"

class CRenderer;

// 0 stands for the colour of the colour scheme.
struct TRouteColors {
    TRgba outline = 0;
    TRgba ahead = 0;
    TRgba passed = 0;
    TRgba other = 0;  // of paths and restricted roads
};

// Where the way that has been driven ends.
struct TRouteVehicle {
    IRouteGuidance::TMatch match;
    vec2i position;
};

// Until the stencil test is switched off, no pixel is drawn twice: what shines through is as clear where it overlaps.
void CoverOnlyOnce(CRenderer& renderer);
