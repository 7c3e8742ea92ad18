// Turns a point of the map into a place as the API hands it out: what the user has tapped, or what an alarm tells of.
// Engine thread only.
#pragma once

#include "Engine/ApiImpl/Values/LandmarkImpl.h"
#include "Engine/MapRes/NodData.h"

class CNodTileData;
class CWeatherExtension;
class IAlarmSearch;
class IMapResExtScene;

// What the scene knows of articles and weather stations.
struct TInformationSource {
    // A setting of whoever ships the engine: the address that all articles begin with. Without one they have no link.
    static constexpr char16_t kArticleSite[] = u"";

    int32_t articleStore = -1;  // the categories that stand for their stores
    int32_t weatherStore = -1;
    z48PWTextRef articleSite = kArticleSite;
    const CWeatherExtension* weather = nullptr;  // of the map
};

// A point without texts leaves the place as it was. A weather station gets the icon of its present weather. While that
// is not known it gets the general one, or, in the maker's own applications, none and no position: the answer is false
// then.
bool FillLandmark(const CNodData& node, uint32_t type, CMapDB& map, const TInformationSource& source,
                  z48ApiImpl::CLandmarkImpl& landmark);

// Reports the points of interest of a tile that the user wants to be warned of. The supplier is that of the map's data.
void CollectAlarmItems(CNodTileData& tile, CMapDB& map, int32_t dataSupplier, const IMapResExtScene& scene,
                       IAlarmSearch& search);

// The fields that the areas give. False when they cannot be read.
bool FillAddressFromArea(CMapDB& map, uint32_t area, TTileId tile, z48Api::IAddressInfo& address);

// Out of the text that the map tells of a point: street, number and postcode on the first line, then how to reach it.
//     Marktgasse<12>(3294)
//     Tel:026 555 01 00
//     Web:wallern.example
// Where the map tells no area, the first line is the street as it stands.
void FillAddressFromText(z48PWTextRef description, bool hasArea, z48ApiImpl::CAddressInfoImpl& address,
                         z48ApiImpl::CContactInfoImpl& contact);
