/*
 * Makes the services of the API when they are asked for, and passes calls on to the map services.
 * Those live as bare pointers in the walk list until RemoveMapService deletes them; the other
 * services exist once and are held by unique_ptr.
 */
#include "Engine/JSR293/JSRClient.h"

#include "Engine/ApiImpl/Position/PositionService.h"
#include "Engine/ApiImpl/Values/ApiContext.h"
#include "Engine/ApiImpl/Values/OutOfMemory.h"
#include "Engine/ApiImpl/Values/Produce.h"
#include "Engine/JSR293/Geocoding/GeocodingService.h"
#include "Engine/JSR293/JSRServer.h"
#include "Engine/JSR293/Map/MapService.h"
#include "Engine/JSR293/Navigation/NavigationService.h"
#include "Engine/Managers/Engine.h"
#include "Platform/Core/Log.h"

using namespace z48Api;

CJSRClient::CJSRClient(CJSRServer& server, CEngine& engine)
    : m_server(server), m_engine(engine), m_alarms(engine.GetSceneMgr(), m_landmarkStores) {}
// Defined here because the unique_ptr members need the complete service types, which the header
// only declares.
CJSRClient::~CJSRClient() = default;

bool CJSRClient::Init() {
    return Z48_LOG_UNLESS(m_landmarkStores.LoadLandmarkStores(), "JSR client: cannot init LandmarkStoreMgr");
}

// --- Map services

CMapService* CJSRClient::CreateMapService(IMapServiceListener* listener) {
    // Owns the service until release(), so one that fails in InitInstance or in Add is deleted on
    // return.
    std::unique_ptr<CMapService> service;
    const EApiResult result = z48ApiImpl::CatchOutOfMemory([&] {
        service.reset(new CMapService(*this, m_engine, listener));
        if (const EApiResult code = service->InitInstance()) return code;
        return m_mapServices.Add(service.get()) ? KNoError : KOutOfMemory;
    });
    if (result == KNoError) return service.release();
    z48GetEngineError().SetCode(result);
    return nullptr;
}

void CJSRClient::RemoveMapService(CMapService* service) {
    // Deletes at the end of the scope, when the service has already left the list.
    const std::unique_ptr<CMapService> removed(service);
    m_mapServices.Remove(service);
}

void CJSRClient::DeleteMapServices() {
    ForEachMapService([](CMapService& service) { service.Release(); });
}

void CJSRClient::ReselectMaps() {
    ForEachMapService([](CMapService& service) { service.ReselectCurrentMap(); });
}

void CJSRClient::SelectMapsAtCursor() {
    ForEachMapService([](CMapService& service) { service.SelectMapAtCursor(); });
}

bool CJSRClient::CheckPendingMaps() {
    bool asked = true;
    // After the first false, && keeps the remaining services from being asked, though the walk
    // goes on. Without services the result is true.
    ForEachMapService([&](CMapService& service) { asked = asked && service.CheckPendingMap(); });
    return asked;
}

bool CJSRClient::OpenPendingMap(uint32_t mapId) {
    bool opened = true;
    ForEachMapService([&](CMapService& service) {
        // Services that wait for another map, or for none, are passed over and don't count as
        // failures.
        if (opened && service.GetPendingMapId() == mapId) opened = service.SetCurrentMap(mapId);
    });
    return opened;
}

// --- Routes

CNavigationService* CJSRClient::GetNavigationService(bool create) {
    if (create) z48ApiImpl::MakeOnce<CNavigationService>(m_navigation, *this, m_engine.GetSceneMgr());
    return m_navigation.get();
}

void CJSRClient::DeleteNavigationService() {
    m_navigation.reset();
}

// --- Positions

z48ApiImpl::CPositionService* CJSRClient::GetPositionService(bool create) {
    if (create) z48ApiImpl::MakeOnce<z48ApiImpl::CPositionService>(m_positions, m_engine.GetGpsSys());
    return m_positions.get();
}

void CJSRClient::DeletePositionService() {
    m_positions.reset();
}

// --- Searches

CGeocodingService* CJSRClient::GetGeocodingService() {
    return z48ApiImpl::MakeOnce<CGeocodingService>(m_geocoding, *this, m_engine);
}
