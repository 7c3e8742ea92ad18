#include "SearchSys/src/Location/Nearby/RouteAhead.h"

#include "SearchSys/src/Routing/PRRouting.h"

namespace {

// Not behind where the route leaves the link.
void BeginAt(const TLinkAhead::TCut& place, TLinkAhead& link) {
    const std::optional<TLinkAhead::TCut>& leaves = link.isAgainstLink ? link.start : link.end;
    const int32_t left = leaves ? leaves->segment - place.segment : 0;
    if (link.isAgainstLink ? left <= 0 : left >= 0) (link.isAgainstLink ? link.end : link.start) = place;
}

}  // namespace

TRouteAhead GetRouteAhead(const CRoutingEngine& routing, const TSearchInput& input) {
    if (!routing.HasRoute(false)) return {};
    const CPathLinkArray& path = routing.GetPathLinks();
    const std::optional<TSearchInput::TPlaceOnLink>& place = input.firstPlace;
    int32_t fromLink = input.firstRouteLink;
    const bool isFromStart =
        fromLink < 0 || fromLink >= std::ssize(path) || (place && path[fromLink].link != place->link);
    if (isFromStart) fromLink = static_cast<int32_t>(path.size()) - 1;
    // A leg on one road link has it twice. The vehicle is matched to the second one, but the first one tells the cuts.
    if (!isFromStart && !routing.GetLinkWaypoints(fromLink).IsApplicable()) ++fromLink;
    const std::optional<int32_t> toLink = routing.GetLinkIndexAfterDistance(fromLink, input.routeMetres);
    if (!toLink) return {};

    TRouteAhead route;
    for (int32_t index = fromLink; index >= std::max(*toLink, 0); --index) {
        const TLinkWaypoints cuts = routing.GetLinkWaypoints(index);
        if (!cuts.IsApplicable()) continue;
        const TLinkPathData& link = path[index];
        route.push_back({link.link, link.distance, link.roadClass, link.IsAgainstLink()});
        if (cuts.start.IsSet()) route.back().start = {cuts.start.point, cuts.start.segment};
        if (cuts.end.IsSet()) route.back().end = {cuts.end.point, cuts.end.segment};
        if (index == fromLink && !isFromStart && place) BeginAt({place->place, place->segment}, route.back());
    }
    return route;
}
