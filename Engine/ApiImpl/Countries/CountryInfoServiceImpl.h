// Answers from the table of countries, the world map and the list of installed maps. It keeps nothing itself.
// Engine thread only.
#pragma once

#include "Engine/Api/CountryInfoService.h"
#include "Platform/Core/Z48MemMgr.h"

namespace z48ApiImpl {

// Answers go into objects the caller passes first, and the EApiResult tells how the call went.
// Countries are reached by their code, by a mobile country code or by a position. GetCountryCodeAt
// and GetCountryCodeByMcc yield the code that the name, icon, position and area calls take, so a
// host can chain them.
class CCountryInfoServiceImpl final : public z48Api::ICountryInfoService, public z48PHeapObject {
public:
    // The answer is the return value itself, with no EApiResult beside it.
    EMapAvailability GetMapAvailability(const z48Api::ICoordinates& position) override;
    z48Api::EApiResult GetInstalledMapRegions(z48Api::IList<uint32_t>& regions) override;
    z48Api::EApiResult GetMapCountryValue(int32_t& value, const z48Api::IString& code) override;
    z48Api::EApiResult GetMapInfoText(z48Api::IString& text) override;
    z48Api::EApiResult GetCountryName(z48Api::IString& name, const z48Api::IString& code) override;
    z48Api::EApiResult GetCountryIcon(z48Api::IIcon& icon, const z48Api::IString& code) override;
    z48Api::EApiResult GetCountryPosition(z48Api::ICoordinates& center, const z48Api::IString& code) override;
    z48Api::EApiResult GetCountryArea(z48Api::IRectangleGeographicArea& area, const z48Api::IString& code) override;
    z48Api::EApiResult GetCountryCodeByMcc(z48Api::IString& code, int32_t mobileCountryCode) override;
    z48Api::EApiResult GetCountryNameAt(z48Api::IString& name, const z48Api::ICoordinates& position) override;
    z48Api::EApiResult GetCountryCodeAt(z48Api::IString& code, const z48Api::ICoordinates& position) override;
    // The date is the one argument taken by pointer, so a caller without a date can pass null.
    z48Api::EApiResult GetSunTimes(z48Api::ITime& sunrise, z48Api::ITime& sunset, const z48Api::ICoordinates& position,
                                   const z48Api::ITime* date) override;
    // The position is input and result at once, so a caller that still needs the old coordinates
    // has to copy them first.
    z48Api::EApiResult ToChinaGrid(z48Api::ICoordinates& position) override;
    z48Api::EApiResult GetInfoText(z48Api::IString& text, int32_t index) override;
    z48Api::EApiResult GetInfoTextFormatted(z48Api::IString& text, int32_t index) override;
    z48Api::EApiResult GetStandardIcon(z48Api::IIcon& icon, int32_t kind) override;
};

}  // namespace z48ApiImpl
