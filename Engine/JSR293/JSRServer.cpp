#include "Engine/JSR293/JSRServer.h"

#include "Platform/Log.h"

bool CJSRServer::Init() {
    if (!m_client.Init()) {
        Z48_LOG(Error, "JSR server: error init API client");
        return false;
    }
    Z48_UNBUILT(true);
}
