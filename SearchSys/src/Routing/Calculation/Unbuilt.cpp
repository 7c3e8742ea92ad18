/*
 * Gives methods of the routing engine a body that consists of Z48_UNBUILT alone, with a value
 * where the method returns one. ComputeTraffic and GetSegmentInfo are also defined in
 * RouteTraffic.cpp, and a program can hold only one definition of each.
 */
#include "Platform/Core/Unbuilt.h"

#include "SearchSys/src/Routing/PRRouting.h"

void CRoutingEngine::Run() {
    Z48_UNBUILT();
}
bool CRoutingEngine::SetWaypointData(TWayPoint&, const TMatchWanted&) {
    Z48_UNBUILT(false);
}
bool CRoutingEngine::DoMatchForWaypoint(CBaseWaypoint&, TWaypointMatchData*) {
    Z48_UNBUILT(false);
}
bool CRoutingEngine::DoMatchForLinkDebug(const vec2i&, TLinkDebugData&) {
    Z48_UNBUILT(false);
}
// Passes true, as each path of the full method returns, where the other bool methods pass false.
bool CRoutingEngine::ComputeTraffic() {
    Z48_UNBUILT(true);
}
std::optional<TTrafficEvent> CRoutingEngine::GetSegmentInfo(int32_t) const {
    Z48_UNBUILT(std::nullopt);
}
bool CRoutingEngine::IsCachedRouteValid(bool&) const {
    Z48_UNBUILT(false);
}
void CRoutingEngine::UpdateRouteCache() {
    Z48_UNBUILT();
}
void CRoutingEngine::ResetRouteCache() {
    Z48_UNBUILT();
}
void CRoutingEngine::CutRouteBehind(bool, int32_t, int32_t) {
    Z48_UNBUILT();
}
bool CRoutingEngine::ReroutingMerge(CPathLinkArray&, CPathSegmentArray&, bool) {
    Z48_UNBUILT(false);
}
bool CRoutingEngine::DumpPathLinks(z48PWTextRef) const {
    Z48_UNBUILT(false);
}
