#include "Engine/MapRes/Data/InstalledRegion.h"

#include <algorithm>

#include "Engine/MapRes/WorldMap/Data/Z48WwmReader.h"
#include "Engine/QTMap/Data/MapInfo.h"
#include "Platform/Geometry/Polygon2D.h"
#include "Platform/IO/CompactInt.h"

namespace {

void ReadHead(z48PByteCursor& from, TCountryRecord& country) {
    country.value = from.Read<uint8_t>();
    country.place.x = from.Read<int32_t>();
    country.place.y = from.Read<int32_t>();
    country.country = from.Read<uint8_t>();
    country.areaCount = DecodeCompactInt(from) + 1;
    const uint32_t second = DecodeCompactInt(from);
    if (second & 1) country.name = static_cast<int32_t>(second >> 2);
    if (second & 2) country.areaFlags = from.Read<uint8_t>();
    const uint8_t flags = from.Read<uint8_t>();
    country.level = flags & 7;
    for (size_t i = 0; i < country.values.size(); ++i) {
        if (flags >> (3 + i) & 1) country.values[i] = static_cast<int32_t>(DecodeCompactInt(from));
    }
}

}  // namespace

bool TRegion::Contains(const vec2i& position) const {
    return box.Contains(position) && std::any_of(zones.begin(), zones.end(), [&](const TZone& zone) {
               return zone.box.Contains(position) && z48PGeometry2D::IsPointInPolygon(zone.outline, position);
           });
}

bool TRegion::Load() {
    return LoadArea() && LoadRegionCountries();
}

bool TRegion::LoadArea() {
    const z48std::vector<uint8_t> bytes = file->ReadBlock(CRegionFile::EBlock::AreaInfo);
    CZ48MapInfo area;
    if (area.LoadFromBuffer(z48PByteCursor(bytes), true) != CZ48MapInfo::EResult::Success) return false;
    name = std::move(area.name);
    mapCountries = std::move(area.countries);
    for (const CMapPolygons::TMapCountry& country : area.polygons.GetCountries()) {
        for (const CMapPolygons::TPolygon& polygon : country.levels[0]) {
            if (polygon.empty()) continue;
            TZone& zone = zones.emplace_back();
            zone.country = country.id;
            zone.outline = polygon;
            zone.outline.push_back(polygon.front());
            zone.box.ExtendByPoints(zone.outline);
            box.Union(zone.box);
        }
    }
    return true;
}

bool TRegion::LoadRegionCountries() {
    const CRegionFile::TDescriptor& places = file->GetDescriptor();
    if (places.countriesEnd < places.countries) return false;
    const z48std::vector<uint8_t> bytes = file->ReadBytes(places.countries, places.countriesEnd - places.countries);
    z48PByteCursor table(bytes);
    const uint8_t count = table.Read<uint8_t>();
    const size_t records = 1 + count * 2 * sizeof(uint32_t);
    countries.resize(count);
    for (TCountryRecord& country : countries) {
        const uint64_t begin = records + uint64_t{table.Read<uint32_t>()};
        table.Skip(sizeof(uint32_t));
        z48PByteCursor from(bytes);
        from.Seek(begin);
        ReadHead(from, country);
        if (!table.Ok() || !from.Ok()) return false;
        country.begin = static_cast<uint32_t>(begin);
        country.headSize = static_cast<uint16_t>(from.Position() - begin);
        // The table of the world map knows better.
        vec2i centre;
        if (CZ48WwmReader::GetCountryCentre(country.country, centre)) country.place = centre;
    }
    // Each reaches to the next.
    for (size_t i = 0; i < countries.size(); ++i) {
        const size_t end = i + 1 < countries.size() ? countries[i + 1].begin : bytes.size();
        if (end < countries[i].begin) return false;
        countries[i].size = static_cast<uint32_t>(end - countries[i].begin);
    }
    return true;
}
