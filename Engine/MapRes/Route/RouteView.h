// What one view of the map shows of a route. Links are built when they come into view and go when they leave it, so
// that a view at rest builds nothing. Engine thread only.
#pragma once

#include <array>

#include "Engine/MapRes/Route/RouteLink.h"
#include "Engine/MapRes/Route/RouteTurnArrow.h"

// What all views of a route share when they choose their links.
struct TRouteCulling {
    CRouteGeometry& route;
    const CMapController& controller;
    TUsedLine& line;         // for anybody's use
    IRouteGuidance* spline;  // from which the links come; null: from the map
    // While the route grows from its start: how far it has got, in metres.
    std::optional<int32_t> reach;
};

class CRouteView {
public:
    struct TArrow {
        static constexpr int32_t kNone = -1;
        static constexpr int32_t kStale = -2;  // it stands, but the segments have other indices by now

        CRouteTurnArrow shape;
        int32_t segment = kNone;
    };

    // False when a link can't be built. The next call tries again.
    bool CullLinks(const TRouteCulling& culling);
    void CullArrows(const IRouteScene& scene);
    bool RenderArrows(const IRouteScene& scene) const;
    // Links and arrows go.
    void Release();

    TArrow& GetArrow(ETurnArrow which) { return m_arrows[static_cast<size_t>(which)]; }
    const TArrow& GetArrow(ETurnArrow which) const { return m_arrows[static_cast<size_t>(which)]; }

    TRouteLinks links;
    bool isVisible = false;               // the box of the route is
    std::optional<uint32_t> splineState;  // of which the links were made
    std::optional<int32_t> segmentCount;  // that the route had when the description got its arrow

private:
    bool UpdateLinks(const TRouteCulling& culling);
    bool AddLinks(const TRouteCulling& culling);

    std::array<TArrow, 2> m_arrows;
};
