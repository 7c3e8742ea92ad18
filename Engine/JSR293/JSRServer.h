// Runs the requests of the API one after the other and keeps the services that belong to them.
#pragma once

#include "Engine/JSR293/JSRClient.h"
#include "Platform/Unbuilt.h"

class CJSRServer : public z48PHeapObject {
public:
    bool Init();

    CJSRClient& GetClient() { return m_client; }

    // Something has changed that maps show, such as a landmark store.
    void RefreshAllMapServices(int32_t) { Z48_UNBUILT(); }

private:
    CJSRClient m_client;
};
