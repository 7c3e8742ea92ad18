/*
 * Runs a search on the map server: CreateModel builds the model that asks it, and CheckProgress
 * cancels when the engine is offline or time runs out, with being offline reported first if both
 * are true.
 */
#include "Engine/JSR293/Geocoding/OnlineAtomicSearchObj.h"

#include "Engine/ApiImpl/Search/OnlineMapLocationsSearchModel.h"
#include "Engine/JSR293/Geocoding/GeocodingService.h"
#include "Engine/Managers/Engine.h"
#include "Engine/Managers/Scene/SceneMgr.h"

std::unique_ptr<CMapLocationsSearchModel> COnlineAtomicSearchObj::CreateModel() {
    return std::unique_ptr<CMapLocationsSearchModel>(new COnlineMapLocationsSearchModel(
        m_engine.GetSceneMgr().GetStringResources(), m_engine.GetOffboardComm(), m_host.GetTransfers(), m_SearchInput));
}

void COnlineAtomicSearchObj::CheckProgress() {
    if (!m_engine.IsOnline()) {
        CancelWithError(TAlgErrors::NoTiles);
    } else if (IsTimedOut()) {
        CancelWithError(TAlgErrors::TimedOut);
    }
}
