// The client of the map server: one connection, over which everyone in the engine asks for tiles, routes, searches and
// traffic. The engine has one of it and lets it work in every frame.
//
// Engine thread only. Nothing here waits for the network.
#pragma once

#include "Engine/Utils/OffboardCommObserver.h"
#include "Engine/Utils/Server/OffboardCommands.h"
#include "Platform/Core/Z48MemMgr.h"

struct TSearchInput;

class COffboardComm final : public z48PHeapObject {
public:
    // --- What others ask for. False when the request could not be sent: nothing is heard of it. The observer counts
    // what goes to and fro; it may go at any time.

    // One search a requester.
    bool Search_Command(const TSearchInput& input, IOffboardRequester& requester, COffboardCommObserver& observer);
    bool Route_Command(const TRouteParam& route, IOffboardRequester& requester, COffboardCommObserver& observer);
    // The request's id is that of the parameters.
    bool Tmc_Command(const TTmcParam& area, IOffboardRequester& requester, COffboardCommObserver& observer);

    // False when there is no such request, or no room to tell the server; the request is forgotten all the same.
    bool SearchCancel_Command(const IOffboardRequester& requester, COffboardCommObserver& observer);
    bool RouteCancel_Command(uint32_t routeId, const IOffboardRequester& requester, COffboardCommObserver& observer);
    bool TmcCancel_Command(int32_t requestId, const IOffboardRequester& requester, COffboardCommObserver& observer);
    // For a requester that goes: its requests run on, and their answers are dropped.
    void Forget(const IOffboardRequester& requester);
};
