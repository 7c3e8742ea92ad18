// How the services reach the objects that exist once, from the services manager on down. Lower floors are handed what
// they need.
#pragma once

#include "Engine/ApiImpl/Values/ApiContext.h"

namespace z48Api {
class CServicesManager;
class IApiCallLogger;
}  // namespace z48Api

class CEngine;
class CJSRServer;
class CQTMapMgr;
class CRenderer;
class CSceneMgr;

// Null before the start and after the end.
z48Api::CServicesManager* z48GetServicesManager();
// These are null until the start has made them.
CJSRServer* z48GetJSRServer();
CEngine* z48GetEngine();
CSceneMgr* z48GetSceneMgr();
CRenderer* z48GetRenderer();
// Null when the view shows no map.
CQTMapMgr* z48GetCurrentMap();

namespace z48ApiImpl {

// Starts the platform and makes what is to stand between it and the services manager. True when it is there already.
bool InitPlatformForApi(z48Api::IApiCallLogger* logger);
void DonePlatformForApi();

void SetServicesManager(z48Api::CServicesManager* manager);

}  // namespace z48ApiImpl
