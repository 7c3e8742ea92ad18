/*
 * Defines two methods of the routing engine whose whole body is Z48_UNBUILT.
 */
#include "Platform/Core/Unbuilt.h"

#include "SearchSys/src/Routing/PRRouting.h"

bool CRoutingEngine::BuildPathSegments(CPathLinkArray&, CPathSegmentArray&) {
    Z48_UNBUILT(true);
}
void CRoutingEngine::DumpSearchFiles(int32_t) const {
    Z48_UNBUILT();
}
