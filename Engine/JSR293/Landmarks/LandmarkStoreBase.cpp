/*
 * Supplies what landmark stores share: an empty result source, the category ids that limit a
 * search, and the map square around a point.
 */
#include "Engine/JSR293/Landmarks/LandmarkStoreBase.h"

#include "Engine/Api/Landmark.h"
#include "Engine/Api/List.h"
#include "Engine/ApiImpl/RunningEngine.h"
#include "Engine/QTMap/QTMapMgr.h"

ISearchResultSource& CLandmarkStoreBase::GetResultSource() {
    static class CNoResults final : public ISearchResultSource {
        int32_t GetCount() const override { return 0; }
        bool FillResult(int32_t, z48ApiImpl::CLandmarkImpl&, uint32_t) override { return false; }
    } none;
    return none;
}

void CLandmarkStoreBase::SetCategoryFilter(const z48Api::IList<z48Api::ILandmarkCategory>& categories) {
    m_categoryFilter.clear();
    for (const z48Api::ILandmarkCategory& category : categories) m_categoryFilter.push_back(category.GetId());
}

z48PEnvelopei CLandmarkStoreBase::GetSquareAround(const vec2i& point) const {
    CLocalProjection projection;
    if (const CQTMapMgr* map = z48GetCurrentMap()) projection = *map;
    // The scale is worked out at the point's own latitude, on a copy, so the current map's
    // projection stays unchanged.
    projection.UpdateLongitudeScale(static_cast<float>(point.y), static_cast<float>(point.y));
    const double distance = std::trunc(m_maxDistance / projection.GetDistanceFactor());
    // The scale is applied to each axis, so the half sides may differ in map units though they
    // cover the same distance.
    const vec2d half = vec2d(distance, distance) / projection.GetScale();
    return {z48Round<int32_t>(point.x - half.x), z48Round<int32_t>(point.y - half.y),
            z48Round<int32_t>(point.x + half.x), z48Round<int32_t>(point.y + half.y)};
}
