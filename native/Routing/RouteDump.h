// Routes with all their turns in the log, when the application has chosen the debug level.
#pragma once

#include <string>

#include "Engine/Api/Lane.h"
#include "Engine/Api/Route.h"

namespace RouteDump {

void DumpRoutes(const z48Api::IRoutesCollection& routes);
void DumpRoutes(const z48Api::IRouteList& routes);
void DumpRoute(const z48Api::IRoute& route);
// "0 | 2 (0,0) (1,0 1,9) | 0 ": the lanes of each group, and the directions of each lane.
std::string DumpLaneDetail(const z48Api::Lane::IInfo& lanes);

}  // namespace RouteDump
