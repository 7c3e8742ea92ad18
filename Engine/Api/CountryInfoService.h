// Facts about countries, positions and the maps on the device. Countries are told by their three-letter codes.
#pragma once

#include <cstdint>

#include "Engine/Api/Forward.h"
#include "Platform/Api/ApiResult.h"

namespace z48Api {

class ICountryInfoService {
public:
    enum class EMapAvailability : int32_t {
        OnDevice = 0,
        TilesOnly = 1,  // from the server, for looking at but not for routes
        Online = 2,
        None = 3,
    };

    virtual ~ICountryInfoService() = default;
    virtual EMapAvailability GetMapAvailability(const ICoordinates& position) = 0;
    // The regions of all maps on the device, added to the list.
    virtual EApiResult GetInstalledMapRegions(IList<uint32_t>& regions) = 0;
    virtual EApiResult GetMapCountryValue(int32_t& value, const IString& code) = 0;
    virtual EApiResult GetMapInfoText(IString& text) = 0;

    virtual EApiResult GetCountryName(IString& name, const IString& code) = 0;
    virtual EApiResult GetCountryIcon(IIcon& icon, const IString& code) = 0;
    virtual EApiResult GetCountryPosition(ICoordinates& center, const IString& code) = 0;
    // The area stays as it was when there is no such country.
    virtual EApiResult GetCountryArea(IRectangleGeographicArea& area, const IString& code) = 0;
    // From the phone's mobile country code.
    virtual EApiResult GetCountryCodeByMcc(IString& code, int32_t mobileCountryCode) = 0;

    // Empty when the position lies in no country; the code is also found a little way off the coast.
    virtual EApiResult GetCountryNameAt(IString& name, const ICoordinates& position) = 0;
    virtual EApiResult GetCountryCodeAt(IString& code, const ICoordinates& position) = 0;
    // Null takes today.
    virtual EApiResult GetSunTimes(ITime& sunrise, ITime& sunset, const ICoordinates& position, const ITime* date) = 0;
    // Shifts a position in China to the grid of its maps; others stay.
    virtual EApiResult ToChinaGrid(ICoordinates& position) = 0;

    // Fifteen texts about the engine and six icons for the host's own use.
    virtual EApiResult GetInfoText(IString& text, int32_t index) = 0;
    virtual EApiResult GetInfoTextFormatted(IString& text, int32_t index) = 0;
    virtual EApiResult GetStandardIcon(IIcon& icon, int32_t kind) = 0;
};

}  // namespace z48Api
