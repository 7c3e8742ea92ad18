/*
 * Copies the chosen area or landmark into admin data. Neither method checks its optional, so the
 * caller must know that the choice is there.
 */
#include "Engine/JSR293/Geocoding/SearchSite.h"

#include "Engine/ApiImpl/Search/SearchModelHelper.h"

void TStepChoice::CopyArea(TAdminData& to) const {
    to.country = area->keyA;
    to.offset = static_cast<int32_t>(area->keyB);
    to.size = static_cast<uint32_t>(area->codeNumber);
    to.level = static_cast<uint32_t>(area->level);
    to.name.Assign(area->name.Text());
    to.position = z48ApiImpl::GeoCoordinatesToVec2i(area->coordinates.GetCoordinates());
}

// Size, name and position of the target stay as they were.
void TStepChoice::CopyLandmark(TAdminData& to) const {
    const TExtendedSearchData data = TExtendedSearchData::Of(*landmark);
    to.country = static_cast<uint32_t>(data.country);
    to.offset = data.area;
    to.level = static_cast<uint32_t>(data.level);
}
