// Owns the services of the API, and the landmark stores that they show and search. Engine thread only.
#pragma once

#include "Engine/JSR293/Alarms/AlarmServices.h"
#include "Engine/JSR293/Landmarks/LandmarkStoreMgr.h"
#include "Platform/Core/WalkList.h"

class CEngine;
class CGeocodingService;
class CJSRServer;
class CMapService;
class CNavigationService;

namespace z48Api {
class IMapServiceListener;
}
namespace z48ApiImpl {
class CPositionService;
}

class CJSRClient : public z48PHeapObject {
public:
    CJSRClient(CJSRServer& server, CEngine& engine);
    ~CJSRClient();
    CJSRClient(const CJSRClient&) = delete;
    CJSRClient& operator=(const CJSRClient&) = delete;

    bool Init();

    CJSRServer& GetServer() const { return m_server; }
    CLandmarkStoreMgr& GetLandmarkStoreMgr() { return m_landmarkStores; }

    // --- Map services

    // Null, with the cause in the engine's error record, when it fails.
    CMapService* CreateMapService(z48Api::IMapServiceListener* listener);
    // Deletes it.
    void RemoveMapService(CMapService* service);
    // Those that the host has not released. To be called while there is an engine.
    void DeleteMapServices();
    bool HasMapService(const CMapService* service) const { return m_mapServices.Contains(service); }

    // In the order of their making. Services may come and go meanwhile.
    template <class Visit>
    void ForEachMapService(Visit visit) {
        z48PWalkList<CMapService>::CCursor cursor(m_mapServices);
        while (CMapService* service = cursor.Next()) visit(*service);
    }

    // After a new list of maps has come: whoever has lost his map takes it again, or another, and whoever had
    // none may find his.
    void ReselectMaps();
    void SelectMapsAtCursor();
    // What concerns pending maps stops at the first service that fails.
    bool CheckPendingMaps();
    bool OpenPendingMap(uint32_t mapId);

    // --- Alarms

    CAlarmServices& GetAlarmServices() { return m_alarms; }

    // --- Routes

    // Null until somebody has it created, and when memory runs out.
    CNavigationService* GetNavigationService(bool create);
    // With all routes, after the map services that show them.
    void DeleteNavigationService();

    // --- Positions

    // Null until somebody has it created, and when memory runs out.
    z48ApiImpl::CPositionService* GetPositionService(bool create);
    void DeletePositionService();

    // --- Searches

    // Made when it is first asked for. Null when memory runs out.
    CGeocodingService* GetGeocodingService();

private:
    CJSRServer& m_server;
    CEngine& m_engine;
    CLandmarkStoreMgr m_landmarkStores;
    z48PWalkList<CMapService> m_mapServices;  // owned
    CAlarmServices m_alarms;
    std::unique_ptr<CNavigationService> m_navigation;
    std::unique_ptr<z48ApiImpl::CPositionService> m_positions;
    std::unique_ptr<CGeocodingService> m_geocoding;
};
