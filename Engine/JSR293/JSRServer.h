// Runs the requests of the API one after the other and keeps the services that belong to them.
#pragma once

#include "Platform/Unbuilt.h"
#include "Platform/Z48MemMgr.h"

class CJSRServer : public z48PHeapObject {
public:
    bool Init() { Z48_UNBUILT(true); }
};
