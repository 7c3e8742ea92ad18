// How the engine's parts reach each other: the objects that exist once, from the services manager on down.
//
// They are there from the start of the services manager to its end. While a start goes on in the background they belong
// to the thread that starts.
#pragma once

#include "Engine/ApiImpl/Values/EngineError.h"
#include "Engine/ApiImpl/Values/ObjectPool.h"
#include "Platform/Text/DString.h"

namespace z48Api {
class CServicesManager;
class IApiCallLogger;
namespace Icon {
class Service;
}
}  // namespace z48Api

class CEngine;
class CJSRServer;
class CLabelMgr;
class CMapService;
class CQTMapMgr;
class CRenderer;
class CSceneMgr;
class CStringResourceManager;

bool z48IsApiContextReady();
// Null before the start and after the end.
z48Api::CServicesManager* z48GetServicesManager();
// These are null until the start has made them.
z48Api::Icon::Service* z48GetIconService();
CJSRServer* z48GetJSRServer();
CEngine* z48GetEngine();
CSceneMgr* z48GetSceneMgr();
CRenderer* z48GetRenderer();
CLabelMgr* z48GetLabelMgr();
CStringResourceManager* z48GetStringResourceManager();
// Null when the view shows no map.
CQTMapMgr* z48GetCurrentMap();
// The one whose view the engine works for at present, or null.
CMapService* z48GetActiveMapService();

z48EngineError& z48GetEngineError();
// For an operation on a file that has just failed: storage full, or an input or output error.
z48Api::EApiResult z48GetLastErrorCode();

// Set while a landmark store reads its places once more and needs only the first fields of each.
bool z48GetLandmarkLoadFlag();
void z48SetLandmarkLoadFlag(bool set);

z48ObjectPool<z48PWString>& z48GetWStringPool();

namespace z48ApiImpl {

// Starts the platform and makes what is to stand between it and the services manager. True when it is there already.
bool InitPlatformForApi(z48Api::IApiCallLogger* logger);
void DonePlatformForApi();

void SetServicesManager(z48Api::CServicesManager* manager);

}  // namespace z48ApiImpl
