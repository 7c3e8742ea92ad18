// Owns the services of the API.
#pragma once

#include "Engine/JSR293/Landmarks/LandmarkStoreMgr.h"

class CJSRClient : public z48PHeapObject {
public:
    bool Init();

    CLandmarkStoreMgr& GetLandmarkStoreMgr() { return m_landmarkStores; }

private:
    CLandmarkStoreMgr m_landmarkStores;
};
