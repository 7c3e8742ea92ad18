#include "Engine/JSR293/JSRClient.h"

#include "Platform/Log.h"

bool CJSRClient::Init() {
    if (m_landmarkStores.LoadLandmarkStores()) return true;
    Z48_LOG(Error, "JSR client: cannot init LandmarkStoreMgr");
    return false;
}
