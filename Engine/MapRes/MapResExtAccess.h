// The items of one category of a dataset as places, by name.
#pragma once

#include "Engine/ApiImpl/Values/LandmarkImpl.h"
#include "Engine/MapRes/MapResExtDataset.h"

class CMapResExtAccess {
public:
    void SetDataset(IMapResExtDataset* dataset, int32_t categoryId);
    void Reset();
    int32_t GetCategoryId() const { return m_categoryId; }  // -1 for none

    // Reads the items unless that has been done. False when it fails.
    [[nodiscard]] bool Fetch();
    // There is one place: the next call changes it. It stays as it was when the item can't be had.
    const z48ApiImpl::CLandmarkImpl& GetLandmark(uint32_t index);

private:
    IMapResExtDataset* m_dataset = nullptr;
    int32_t m_categoryId = -1;
    IMapResExtDataset::TItems m_items;  // none before the first question
    z48ApiImpl::CLandmarkImpl m_landmark;
};
