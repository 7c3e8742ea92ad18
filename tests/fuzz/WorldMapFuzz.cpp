// A world map database of any bytes: all that it holds is read, named, searched and made ready for drawing.
#include "Engine/MapRes/WorldMap/CountryFinder.h"
#include "Engine/MapRes/WorldMap/Data/WorldCitySearch.h"
#include "Engine/MapRes/WorldMap/Data/WwmFormat.h"
#include "Engine/MapRes/WorldMap/Data/Z48WwmReader.h"
#include "Engine/MapRes/WorldMap/WorldGrid.h"
#include "Platform/IO/MemStream.h"

namespace {

// Opens the input as a world map database and uses the same bytes as its overlay. Areas, names and
// textures are read directly from both, cities are searched, and some squares are loaded with
// their pictures. Last, a country finder on a stream of its own is asked about a grid of points.
// Along the way, triangle indices, country numbers and distances that are out of range trap.
class CNoSearch final : public IWorldCitySearch {
public:
    TSettings GetSettings() const override { return {.radius = 1000000000}; }
    void ReleaseCityList() override {}
    void AddCity(const TWorldCityItem&) override {}
};

// Loads a square as the map would, checks its land and draws its texture.
void LoadSquare(CZ48WwmReader& reader, const TSquareKey& key) {
    CSquareData square(key, CWorldGrid(reader.GetSquareSize(key.level)).GetSquareEnvelope(key.index));
    square.Load(reader, {});
    for (const CSquareData::TLandArea& land : square.GetLands()) {
        for (const uint16_t index : land.triangles) {
            // The triangles refer to points by index, so an index at or past the number of points
            // would make drawing read outside the list.
            if (index >= land.points.size()) __builtin_trap();
        }
    }
    // High resolution is tried on the first square of a level only, and only if the reader allows
    // it there.
    if (key.index == 0 && CSquareTexture::CanUseHighResolution(reader, key.level))
        square.GetTexture().UseHighResolution();
    z48POffscreen image;
    square.GetTexture().LoadTexture({reader, key.index, key.level, 0}, z48POffscreen::clrDepth64k, image);
}

void LoadSquares(CZ48WwmReader& reader) {
    for (uint32_t level = 0; level < kWwmLevels; ++level) {
        // The sizes come from the database, so each level is checked before a grid is built from
        // any of them. One unusable size rules out all squares.
        if (!CWorldGrid::IsSideUsable(reader.GetSquareSize(level))) return;
    }
    for (uint32_t index = 0; index < 32; ++index) LoadSquare(reader, {index, 0, index % 2 ? 1 : -1});
    // The four rounds give squares 0 and 1 of level 1, then 0 and 1 of level 2.
    for (uint32_t index = 0; index < 4; ++index) LoadSquare(reader, {index % 2, 1 + index / 2});
}

// Takes over the stream and passes it on to the finder.
void FindCountries(std::unique_ptr<z48PStream> stream) {
    CCountryFinder finder;
    finder.Open(std::move(stream));
    for (int32_t x = kWorldBox.minX; x <= kWorldBox.maxX; x += kWorldWidth / 9) {
        for (int32_t y = kWorldBox.minY; y <= kWorldBox.maxY; y += kWorldWidth / 10) {
            int32_t distance = 0;
            const int32_t country = finder.GetCountryAtPoint({x, y}, INT32_MAX);
            // A negative answer passes, but one at or above the last id would not be a country.
            if (country >= CZ48WWmInfo::eID_LastCountry) __builtin_trap();
            // The call fills in the distance before it is compared, and the distance counts only
            // if a country was found.
            if (finder.GetNearestCountry({x, y}, distance, country) >= 0 && distance < 0) __builtin_trap();
        }
    }
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    CZ48WwmReader reader;
    if (!reader.Open(std::make_unique<z48PBinMem>(data, static_cast<uint32_t>(size)))) return 0;
    // A stream of its own, because the reader has taken the first one. What opening the overlay
    // returns is not looked at, so the reads below also run when it was refused.
    z48PBinMem overlay(data, static_cast<uint32_t>(size));
    reader.OpenOverlayStream(overlay);

    z48PWString name;
    for (const auto database : {CZ48WwmReader::EDatabase::Base, CZ48WwmReader::EDatabase::Overlay}) {
        // Shared by the four kinds of area below: checks that the triangles stay within the points
        // and looks up the name in the database that the area came from.
        const auto visit = [&](const CZ48WWmInfo::TAreaRecord& area) {
            const size_t points = area.points.size();
            for (const uint16_t index : area.triangles) {
                if (index >= points) __builtin_trap();
            }
            reader.GetMapString(static_cast<uint32_t>(area.nameId), database, CZ48WwmReader::EMarkedPart::Keep, name);
        };
        for (uint32_t square = 0; square < 40; ++square) {
            // Goes through the levels in turn as the square number rises, so that each level is
            // tried with low and high numbers.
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
    LoadSquares(reader);
    FindCountries(std::make_unique<z48PBinMem>(data, static_cast<uint32_t>(size)));
    return 0;
}
