// The 88 types of the map's points of interest, as the categories of a store without landmarks of its own.
#pragma once

#include "Engine/Api/CategoryFilter.h"
#include "Engine/JSR293/Landmarks/LandmarkStoreBase.h"

class CMapPoiLandmarkStore final : public CLandmarkStoreBase {
public:
    static constexpr int32_t kFirstCategory = z48Api::MapPoi::kFirst, kLastCategory = z48Api::MapPoi::kLast;

    explicit CMapPoiLandmarkStore(int32_t id) : CLandmarkStoreBase(u"MapPoi", -1) { m_id = id; }

    z48Api::EApiResult MakePublic() override { return z48Api::KNoError; }

    z48Api::EApiResult GetCategory(z48Api::ILandmarkCategory& category, int32_t categoryId) override;
    z48Api::EApiResult EnumerateCategories(z48Api::IList<z48Api::ILandmarkCategory>& categories) override;
    // Of a point of interest, whose id is its type.
    z48Api::EApiResult GetCategories(z48Api::IList<z48Api::ILandmarkCategory>& categories, int32_t landmarkId) override;
};
