#include "Engine/JSR293/Geocoding/SearchSite.h"

#include "Engine/ApiImpl/Search/SearchModelHelper.h"

void TStepChoice::CopyArea(TAdminData& to) const {
    to.nCountry = area->keyA;
    to.nAreaOffset = static_cast<int32_t>(area->keyB);
    to.nAreaSize = static_cast<uint32_t>(area->codeNumber);
    to.nLevel = static_cast<uint32_t>(area->level);
    to.strName.Assign(area->name.Text());
    to.ptPos = z48ApiImpl::GeoCoordinatesToVec2i(area->coordinates.GetCoordinates());
}

void TStepChoice::CopyLandmark(TAdminData& to) const {
    const TExtendedSearchData data = TExtendedSearchData::Of(*landmark);
    to.nCountry = static_cast<uint32_t>(data.country);
    to.nAreaOffset = data.area;
    to.nLevel = static_cast<uint32_t>(data.level);
}
