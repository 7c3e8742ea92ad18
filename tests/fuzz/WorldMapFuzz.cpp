// A world map database of any bytes: all that it holds is read, named and searched.
#include "Engine/MapRes/WorldMap/WorldCitySearch.h"
#include "Engine/MapRes/WorldMap/WwmFormat.h"
#include "Engine/MapRes/WorldMap/Z48WwmReader.h"
#include "Platform/MemStream.h"

namespace {

class CNoSearch final : public IWorldCitySearch {
public:
    TSettings GetSettings() const override { return {.radius = 1000000000}; }
    void ReleaseCityList() override {}
    void AddCity(const TWorldCityItem&) override {}
};

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    CZ48WwmReader reader;
    if (!reader.Open(std::make_unique<z48PBinMem>(data, static_cast<uint32_t>(size)))) return 0;
    z48PBinMem overlay(data, static_cast<uint32_t>(size));
    reader.OpenOverlayStream(overlay);

    z48PWString name;
    for (const auto database : {CZ48WwmReader::EDatabase::Base, CZ48WwmReader::EDatabase::Overlay}) {
        const auto visit = [&](const CZ48WWmInfo::TAreaRecord& area) {
            const size_t points = area.points.size();
            for (const uint16_t index : area.triangles) {
                if (index >= points) __builtin_trap();
            }
            reader.GetMapString(static_cast<uint32_t>(area.nameId), database, CZ48WwmReader::EMarkedPart::Keep, name);
        };
        for (uint32_t square = 0; square < 40; ++square) {
            const uint32_t level = square % kWwmLevels;
            reader.ReadLands(square, level, database, visit);
            reader.ReadWaters(square, level, database, visit);
            reader.ReadWaterNameAreas(square, level, database, visit);
            reader.ReadBorders(square, level, database, visit);
            std::span<const uint8_t> image;
            reader.GetTextureData(square, level, image);
        }
    }
    CNoSearch search;
    reader.SearchCities(u"mun", search);
    reader.FindCitiesInRadius({}, search);
    reader.ReadAllCities([](const auto&, const auto&) {});
    return 0;
}
