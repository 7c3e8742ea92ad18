#include "Engine/JSR293/Geocoding/OnlineAtomicSearchObj.h"

#include "Engine/ApiImpl/Search/MapLocationsSearchModel.h"
#include "Engine/Managers/Engine.h"
#include "Platform/Core/Unbuilt.h"

// These three wait for COnlineMapLocationsSearchModel, which is a CMapLocationsSearchModel.

std::unique_ptr<CMapLocationsSearchModel> COnlineAtomicSearchObj::CreateModel() {
    Z48_UNBUILT(nullptr);
}

void COnlineAtomicSearchObj::SetRequestSequence(uint32_t) {
    Z48_UNBUILT();
}

bool COnlineAtomicSearchObj::OnSearchResponse() {
    Z48_UNBUILT(true);
}

void COnlineAtomicSearchObj::CheckProgress() {
    if (m_engine.GetOnlineState() != CEngine::EOnlineState::Online) {
        CancelWithError(TAlgErrors::NoTiles);
    } else if (IsTimedOut()) {
        CancelWithError(TAlgErrors::TimedOut);
    }
}
