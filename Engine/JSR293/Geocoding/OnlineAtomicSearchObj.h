// A search whose maps are those of the map server.
#pragma once

#include "Engine/JSR293/Geocoding/AtomicSearchObj.h"

class COnlineAtomicSearchObj : public virtual CAtomicSearchObj {
public:
    COnlineAtomicSearchObj(CGeocodingService& host, z48Api::TCommandPriority priority)
        : CAtomicSearchObj(host, priority) {}

    bool IsForServer() const override { return true; }

private:
    std::unique_ptr<CMapLocationsSearchModel> CreateModel() override;
    void CheckProgress() override;
};
