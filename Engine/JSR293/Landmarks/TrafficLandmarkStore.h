// Traffic messages as landmarks, and the sorts of events as their categories. Nobody can change them.
#pragma once

#include "Engine/JSR293/Landmarks/LandmarkStoreBase.h"
#include "SearchSys/src/Traffic/TmcStore.h"

class CTrafficLandmarkStore final : public CLandmarkStoreBase {
public:
    explicit CTrafficLandmarkStore(const CTmcStore& traffic);

    z48Api::EApiResult MakePublic() override { return z48Api::KNoError; }

    z48Api::EApiResult GetCategory(z48Api::ILandmarkCategory& category, int32_t categoryId) override;
    z48Api::EApiResult EnumerateCategories(z48Api::IList<z48Api::ILandmarkCategory>& categories) override;
    // Of a message of the server or a road block of the user.
    z48Api::EApiResult GetCategories(z48Api::IList<z48Api::ILandmarkCategory>& categories, int32_t landmarkId) override;

    // The messages of the server. Their ids are their places in the list.
    z48Api::EApiResult GetLandmark(z48Api::ILandmark& landmark, int32_t landmarkId) override;
    z48Api::EApiResult GetCount(int32_t& count, int32_t categoryId) override;
    z48Api::EApiResult FillLandmarks(z48Api::ILandmarkList& landmarks, int32_t categoryId) override;

private:
    const CTmcStore& m_traffic;
};
