// A search whose maps are those on the device.
#pragma once

#include "Engine/JSR293/Geocoding/AtomicSearchObj.h"

class COfflineAtomicSearchObj : public virtual CAtomicSearchObj {
public:
    COfflineAtomicSearchObj(CGeocodingService& host, z48Api::TCommandPriority priority)
        : CAtomicSearchObj(host, priority) {}

private:
    void ChooseMap() override;
    int32_t FindNearestMap() const;
    void CheckInstalledMaps() const;
    std::unique_ptr<CMapLocationsSearchModel> CreateModel() override;
    void CheckProgress() override;

    // The percentage told last. From -1, a step of 1 already lets 0 through, while a step of 10
    // waits for 9, as 9 - (-1) is 10.
    int32_t m_nLastProgress = -1;
};
