// Runs the requests of the API one after the other and keeps the services that belong to them.
#pragma once

#include "Engine/JSR293/JSRClient.h"
#include "Platform/Unbuilt.h"

class CJSRServer : public z48PHeapObject {
public:
    bool Init();

    CJSRClient& GetClient() { return m_client; }

    void RenderNextMapService() { Z48_UNBUILT(); }
    int32_t GetRenderingMapServiceCount() const { Z48_UNBUILT(0); }
    int32_t GetActiveRenderingIndex() const { Z48_UNBUILT(-1); }

    // Something has changed that maps show, such as a landmark store.
    void RefreshAllMapServices(int32_t) { Z48_UNBUILT(); }

private:
    CJSRClient m_client;
};
