#include "SearchSys/src/Location/Nearby/RouteAhead.h"

#include "SearchSys/src/Routing/PRRouting.h"

TRouteAhead GetRouteAhead(const CRoutingEngine& routing, int32_t fromLink, int32_t metres) {
    if (!routing.HasRoute(false)) return {};
    const CPathLinkArray& path = routing.GetPathLinks();
    if (fromLink < 0 || fromLink >= std::ssize(path)) {
        fromLink = static_cast<int32_t>(path.size()) - 1;
    } else if (!routing.GetLinkWaypoints(fromLink).IsApplicable()) {
        // A leg on one road link has it twice. The vehicle is matched to the second one, but the first tells the cuts.
        ++fromLink;
    }
    const std::optional<int32_t> toLink = routing.GetLinkIndexAfterDistance(fromLink, metres);
    if (!toLink) return {};

    TRouteAhead route;
    for (int32_t index = fromLink; index >= std::max(*toLink, 0); --index) {
        const TLinkWaypoints cuts = routing.GetLinkWaypoints(index);
        if (!cuts.IsApplicable()) continue;
        const TLinkPathData& link = path[index];
        route.push_back({link.link, link.distance, link.roadClass, link.IsAgainstLink()});
        if (cuts.start.IsSet()) route.back().start = {cuts.start.point, cuts.start.segment};
        if (cuts.end.IsSet()) route.back().end = {cuts.end.point, cuts.end.segment};
    }
    return route;
}
