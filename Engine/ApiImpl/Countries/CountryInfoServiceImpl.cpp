#include "Engine/ApiImpl/Countries/CountryInfoServiceImpl.h"

#include <bitset>

#include "Engine/Api/List.h"
#include "Engine/ApiImpl/Countries/CountryCodes.h"
#include "Engine/ApiImpl/RunningEngine.h"
#include "Engine/ApiImpl/Values/GeographicAreaImpl.h"
#include "Engine/ApiImpl/Values/OutOfMemory.h"
#include "Engine/ApiImpl/Values/TimeImpl.h"
#include "Engine/Gps/GpsSys.h"
#include "Engine/Managers/Engine.h"
#include "Engine/Managers/Scene/SceneMaps.h"
#include "Engine/Managers/Scene/SceneMgr.h"
#include "Engine/MapRes/WorldMap/Data/Z48WwmReader.h"
#include "Engine/MapRes/WorldMap/WorldData.h"
#include "Engine/MapRes/WorldMap/WorldMap.h"
#include "Icon/Icon_Impl.h"
#include "Platform/Geometry/SunInfo.h"
#include "Platform/Text/StrOps.h"

using namespace z48Api;

namespace z48ApiImpl {

namespace {

constexpr int32_t kCodeLength = 3;
constexpr int32_t kFirstInfoText = 840, kInfoTexts = 15, kInfoFormat = 855;

EApiResult HandOut(IString& to, const z48PWString& text) {
    return to.Assign(text.c_str(), text.GetLength());
}

bool RowHasCode(uint32_t row, const z48PAString& code) {
    return row < CZ48WWmInfo::eID_LastCountry && !code.IsEmpty() &&
           z48CompareNoCase(code.View(), CZ48WWmInfo::GetCountry(static_cast<uint8_t>(row)).iso3) == 0;
}

// Null when there is no such country. Several rows may share a code: the host means the largest, and not the first.
const CZ48WWmInfo::TCountryRecord* FindCountryRow(const IString& code) {
    const z48PAString letters(TextOf(code));
    const CZ48WWmInfo::TCountryRecord* largest = nullptr;
    for (uint8_t row = 0; row < CZ48WWmInfo::eID_LastCountry; ++row) {
        const CZ48WWmInfo::TCountryRecord& country = CZ48WWmInfo::GetCountry(row);
        if (RowHasCode(row, letters) && (!largest || country.box.GetHeight() > largest->box.GetHeight()))
            largest = &country;
    }
    return largest;
}

// Null before the engine has started.
CWorldData* FindWorld() {
    CSceneMgr* scene = z48GetSceneMgr();
    return scene ? &scene->GetWorldMap().GetWorldData() : nullptr;
}

// The outline of a region is coarse: its file has tiles beyond it.
bool HasInstalledTile(CQTMultiMapMgr& maps, uint32_t mapId, const vec2i& place) {
    if (!maps.CreateMap(mapId)) return false;
    CQTMapMgr& map = *maps.GetMap(mapId);
    const TTileId tile = map.GetTileIdAt(place, map.GetDepth());
    const bool isThere = map.HasTile(tile) && map.GetMapDBReader().IsTileInstalled(tile);
    maps.ReleaseMap(mapId);
    return isThere;
}

EApiResult ShiftToChinaGrid(ICoordinates& position) {
    CEngine* engine = z48GetEngine();
    if (!engine) return KNotAvailable;
    Z48::TAdvancedLocation location;
    location.latitude = position.GetLatitude();
    location.longitude = position.GetLongitude();
    location.altitude = static_cast<float>(position.GetAltitude());
    engine->GetGpsSys().ApplyChinaOffset(location);
    position.SetLatitude(location.latitude);
    position.SetLongitude(location.longitude);
    return KNoError;
}

}  // namespace

// --- The maps

ICountryInfoService::EMapAvailability CCountryInfoServiceImpl::GetMapAvailability(const ICoordinates& position) {
    CSceneMgr* scene = z48GetSceneMgr();
    if (!scene) return EMapAvailability::None;
    const CInstalledMapsList& list = *scene->GetMaps().GetList();
    const vec2i place = GeoCoordinatesToVec2i(position);
    if (list.GetRegionAtPosition(place)) return EMapAvailability::OnDevice;
    const CInstalledMapsList::TMapEntry* map = list.GetEntry(list.GetMapIndexAtPosition(place));
    if (!map) return EMapAvailability::None;
    if (!map->isPresent) return EMapAvailability::Online;
    return HasInstalledTile(scene->GetMaps().GetOpenMaps(), map->id, place) ? EMapAvailability::OnDevice
                                                                            : EMapAvailability::TilesOnly;
}

EApiResult CCountryInfoServiceImpl::GetInstalledMapRegions(IList<uint32_t>& regions) {
    CSceneMgr* scene = z48GetSceneMgr();
    if (!scene) return KFailed;
    const CInstalledMapsList& list = *scene->GetMaps().GetList();
    std::bitset<UINT8_MAX + 1> added;
    for (int32_t i = 0; i < list.GetCount(); ++i) {
        const CInstalledMapsList::TMapEntry& map = *list.GetEntry(i);
        if (!map.isPresent || added[map.kind]) continue;
        added.set(map.kind);
        if (const EApiResult code = regions.Add(map.kind)) return code;
    }
    return KNoError;
}

EApiResult CCountryInfoServiceImpl::GetMapCountryValue(int32_t& value, const IString& code) {
    CSceneMgr* scene = z48GetSceneMgr();
    if (!scene) return KFailed;
    return CatchOutOfMemory([&] {
        const CInstalledMapsList& list = *scene->GetMaps().GetList();
        const z48PAString letters(TextOf(code));
        for (int32_t i = 0; i < list.GetCount(); ++i) {
            for (const auto& country : list.GetEntry(i)->countries) {
                if (!RowHasCode(country.country, letters)) continue;
                value = country.value;
                return KNoError;
            }
        }
        return KNotFound;
    });
}

EApiResult CCountryInfoServiceImpl::GetMapInfoText(IString& text) {
    const CQTMapMgr* map = z48GetCurrentMap();
    return map ? HandOut(text, map->GetMapInfo().copyright) : KNotFound;
}

// --- Countries by their code

EApiResult CCountryInfoServiceImpl::GetCountryName(IString& name, const IString& code) {
    if (code.GetLength() < kCodeLength) return KBadArgument;
    const char16_t* letters = code.GetData();
    const auto key = static_cast<int32_t>(letters[0] + (uint32_t{letters[1]} << 8) + (uint32_t{letters[2]} << 16));
    const CStringResourceManager* texts = z48GetStringResourceManager();
    const char16_t* found = texts ? texts->GetCountryName(key) : nullptr;
    return found ? name.Assign(found, static_cast<int32_t>(std::u16string_view(found).size())) : KNotFound;
}

EApiResult CCountryInfoServiceImpl::GetCountryIcon(IIcon& icon, const IString& code) {
    return CatchOutOfMemory([&] {
        const std::optional<int32_t> flag = FindFlagIcon(z48PAString(TextOf(code)).View());
        if (flag) icon.Assign(IconImpl(*flag));
        return flag ? KNoError : KNotFound;
    });
}

EApiResult CCountryInfoServiceImpl::GetCountryPosition(ICoordinates& center, const IString& code) {
    constexpr auto kNoSuchCountry = static_cast<EApiResult>(3);  // hosts know this number
    return CatchOutOfMemory([&] {
        const auto* row = FindCountryRow(code);
        if (!row) return kNoSuchCountry;
        center.Assign(Vec2iToGeoCoordinates(row->centre));
        return KNoError;
    });
}

EApiResult CCountryInfoServiceImpl::GetCountryArea(IRectangleGeographicArea& area, const IString& code) {
    return CatchOutOfMemory([&] {
        if (const auto* row = FindCountryRow(code)) SetMapBounds(area, row->box);
        return KNoError;
    });
}

EApiResult CCountryInfoServiceImpl::GetCountryCodeByMcc(IString& code, int32_t mobileCountryCode) {
    const std::string_view found = FindCountryOfNetwork(mobileCountryCode);
    if (found.empty()) return KNotFound;
    char16_t letters[kCodeLength + 1] = {};
    std::ranges::copy(found, letters);
    return code.Assign(letters, kCodeLength);
}

// --- Positions

EApiResult CCountryInfoServiceImpl::GetCountryNameAt(IString& name, const ICoordinates& position) {
    return CatchOutOfMemory([&] {
        z48PWString found;
        if (CWorldData* world = FindWorld()) world->GetCountryNameAt(GeoCoordinatesToVec2i(position), found);
        return HandOut(name, found);
    });
}

EApiResult CCountryInfoServiceImpl::GetCountryCodeAt(IString& code, const ICoordinates& position) {
    constexpr int32_t kStep = 1000, kFarthest = 4000;  // map units
    return CatchOutOfMemory([&] {
        CWorldData* world = FindWorld();
        z48PWString found;
        for (int32_t radius = 0; world && radius <= kFarthest; radius += kStep) {
            if (world->GetCountryIso3At(GeoCoordinatesToVec2i(position), found, radius)) break;
        }
        return HandOut(code, found);
    });
}

EApiResult CCountryInfoServiceImpl::GetSunTimes(ITime& sunrise, ITime& sunset, const ICoordinates& position,
                                                const ITime* date) {
    // A copy, since the host may give the same time for the date and for an answer.
    const CTimeImpl day = date ? CTimeImpl(*date) : CTimeImpl(z48PTime::GetCurrentLocalTime());
    return GetSunriseSunset(sunrise, sunset, position, day) ? KNoError : KFailed;
}

EApiResult CCountryInfoServiceImpl::ToChinaGrid(ICoordinates& position) {
    constexpr int32_t kChina = 44, kFarthest = 60000;
    return CatchOutOfMemory([&] {
        CWorldData* world = FindWorld();
        int32_t distance = 0;
        const bool isInChina = world && world->GetNearestCountry(GeoCoordinatesToVec2i(position), distance) == kChina;
        return isInChina && distance <= kFarthest ? ShiftToChinaGrid(position) : KNoError;
    });
}

// --- For the host's own use

EApiResult CCountryInfoServiceImpl::GetInfoText(IString& text, int32_t index) {
    const CSceneMgr* scene = z48GetSceneMgr();
    if (!scene) return KFailed;
    if (index < 0 || index >= kInfoTexts) return KNotFound;
    return CatchOutOfMemory([&] { return HandOut(text, z48PWString(scene->GetString(kFirstInfoText + index))); });
}

EApiResult CCountryInfoServiceImpl::GetInfoTextFormatted(IString& text, int32_t index) {
    if (const EApiResult code = GetInfoText(text, index)) return code;
    return CatchOutOfMemory([&] {
        z48PWString filled;
        z48FillPlaceholders(filled, z48GetSceneMgr()->GetString(kInfoFormat), text.GetData());
        return HandOut(text, filled);
    });
}

EApiResult CCountryInfoServiceImpl::GetStandardIcon(IIcon& icon, int32_t kind) {
    constexpr int32_t kNone = IIcon::kNoId, kIcons[] = {1155, 1153, 1156, 1152, 1154, kNone, kNone, kNone, 1157};
    if (kind < 0 || kind >= std::ssize(kIcons) || kIcons[kind] == kNone) return KNotFound;
    return CatchOutOfMemory([&] {
        icon.Assign(IconImpl(kIcons[kind]));
        return KNoError;
    });
}

}  // namespace z48ApiImpl
