// The world map of the sample card, as the engine reads it.
#include "Engine/MapRes/WorldMap/Data/WwmFormat.h"
#include "Engine/MapRes/WorldMap/Data/Z48WwmReader.h"
#include "Platform/Geometry/Polyline2D.h"
#include "Platform/Image/Offscreen.h"
#include "tests/support/PrintText.h"
#include "tests/support/TestPlatform.h"
#include "tests/support/card/ReadyCard.h"

namespace {

using EDatabase = CZ48WwmReader::EDatabase;

class SampleWorldMap : public PlatformTest {
protected:
    // A failed ASSERT here keeps the test body from running, so the tests can rely on an open
    // reader.
    void SetUp() override {
        ASSERT_TRUE(m_reader.Open(z48PWString(z48PATextRef(GetSampleCardPath("Data/Res/WWM.mmd")))));
    }

    // The smallest land at the point, or the first one within a tolerance; 255 at sea.
    uint8_t GetCountryAt(const vec2i& point, int32_t tolerance = 0) {
        const int32_t side = m_reader.GetSquareSize(0);
        // Counts squares from the corner of the map, not from the zero point of the coordinates.
        const vec2i square = (point - vec2i(m_reader.GetHeader().minX, m_reader.GetHeader().minY)) / side;
        uint8_t country = 255, near = 255;
        const auto visit = [&](const CZ48WWmInfo::TAreaRecord& land) {
            // The first land that holds the point is kept. Lesotho is found within South Africa
            // only because the reader hands out the enclosed land before the one around it.
            if (country == 255 && z48PGeometry2D::IsPointInPolygon(land.points, point)) country = land.country;
            if (near == 255 && z48PGeometry2D::IsPointNearPolyline(land.points, point, tolerance)) near = land.country;
        };
        // The coarsest level has eight squares in a row: column 3 in row 2 is square 19.
        EXPECT_TRUE(m_reader.ReadLands(static_cast<uint32_t>(square.y * 8 + square.x), 0, EDatabase::Base, visit));
        // A land that holds the point goes before one that is merely near, even if the near one
        // was visited earlier.
        return country != 255 ? country : near;
    }

    CZ48WwmReader m_reader;
};

}  // namespace

TEST_F(SampleWorldMap, TellsTheCountryOfAPoint) {
    const struct {
        vec2i point;
        const char* country;
    } cases[] = {
        {{1000000, 5100000}, "DEU"},  {{-17700000, 6700000}, "RUS"},  // beyond the 180th meridian
        {{2850000, -2950000}, "LSO"},                                 // within South Africa
        {{2500000, -3000000}, "ZAF"}, {{100000, -8900000}, "ATA"},   {{-3000000, 3000000}, ""},
    };
    // At sea the number is 255, for which the reader must give an empty code.
    for (const auto& test : cases) EXPECT_STREQ(m_reader.GetCountryIso3(GetCountryAt(test.point)), test.country);

    // Every city lies in its country, as far as the map knows the coast.
    int cities = 0, strays = 0;
    for (uint32_t square = 0; square < m_reader.GetHeader().squareCount[0]; ++square) {
        std::vector<CZ48WWmInfo::TNodeRecord> nodes;
        // The nodes are gathered first; GetCountryAt starts its own reading with the same reader
        // only after this one has ended.
        EXPECT_TRUE(m_reader.ReadSquareNodes(square, [&](const auto& node) { nodes.push_back(node); }));
        for (const auto& node : nodes) {
            ++cities;
            // A tolerance of 20000 is a fifth of a degree, for harbours that the simplified coast
            // leaves in the water.
            if (GetCountryAt(node.position, 20000) != node.country) ++strays;
        }
    }
    EXPECT_EQ(cities, 243);
    EXPECT_LT(strays, 15);
}

TEST_F(SampleWorldMap, HoldsAllLevelsWithTheirNames) {
    TLanguageCode german = TLanguageCode::FromString("deu");
    german.Normalize(0);
    // The language must be set before the names are read, as the checks below look for German
    // ones.
    m_reader.SetLanguage(german);
    for (uint32_t level = 0; level < kWwmLevels; ++level) {
        // Sets, because a country or a sea can turn up in several squares and should count once.
        // Borders are counted piece by piece.
        std::set<uint8_t> countries;
        std::set<std::u16string> waters;
        size_t borders = 0;
        for (uint32_t square = 0; square < m_reader.GetHeader().squareCount[level]; ++square) {
            // Serves both the waters and the areas that only carry names, so each record of either
            // kind must lead to a readable name.
            const auto addName = [&](const CZ48WWmInfo::TAreaRecord& water) {
                z48PWString name;
                EXPECT_TRUE(m_reader.GetMapString(static_cast<uint32_t>(water.nameId), EDatabase::Base,
                                                  CZ48WwmReader::EMarkedPart::Remove, name));
                waters.emplace(name.View());
            };
            const auto base = EDatabase::Base;
            EXPECT_TRUE(m_reader.ReadLands(square, level, base, [&](auto& land) { countries.insert(land.country); }));
            EXPECT_TRUE(m_reader.ReadBorders(square, level, base, [&](auto&) { ++borders; }));
            EXPECT_TRUE(m_reader.ReadWaters(square, level, base, addName));
            EXPECT_TRUE(m_reader.ReadWaterNameAreas(square, level, base, addName));
        }
        EXPECT_GT(countries.size(), 200u) << level;
        EXPECT_GT(borders, 300u) << level;
        EXPECT_TRUE(waters.count(u"Ostsee") && waters.count(u"Kaspisches Meer"));
    }
    z48PWString names;
    // The bar closes each name, so a search for "Wien|" does not match a longer name that merely
    // starts that way. Find gives a negative number for what is absent.
    EXPECT_TRUE(m_reader.ReadAllCities([&](const auto&, const z48PWString& name) { names.Append(name).Append(u"|"); }));
    EXPECT_GE(names.Find(u"Wien|"), 0);
    EXPECT_LT(names.Find(u"Sydney|"), 0) << "no capital";
}

TEST_F(SampleWorldMap, HasPicturesInTheColoursOfTheCountries) {
    // The eastern half of the earth is one square on the second level: there lie a sea, Australia and Antarctica.
    const struct {
        double longitude, latitude;
        uint32_t colour;
    } cases[] = {{150, 25, 0xFFA9CBEA}, {135, -25, CZ48WwmReader::GetCountryColor(13)}, {20, -80, 0xFFFFFFFF}};
    std::span<const uint8_t> file;
    // Level 1 is the second level and square 1 its eastern half.
    ASSERT_TRUE(m_reader.GetTextureData(1, 1, file));
    z48POffscreen image;
    ASSERT_TRUE(image.LoadJpegFromBuffer(file, z48POffscreen::typeMemory, z48POffscreen::clrDepthRGB,
                                         z48POffscreen::clrTypeRGB, 1));
    const auto side = static_cast<double>(m_reader.GetHeader().textureSide);
    EXPECT_EQ(image.GetWidth(), side);
    for (const auto& test : cases) {
        // The square spans longitudes 0 to 180 and latitudes 90 to -90, with north at the top.
        // With a side of 512, the point at 150, 25 would fall on column 426 and row 184.
        const auto x = static_cast<int32_t>(test.longitude / 180 * side);
        const auto y = static_cast<int32_t>((90 - test.latitude) / 180 * side);
        const uint8_t* pixel = image.GetRow(y) + 3 * x;
        for (int channel = 0; channel < 3; ++channel) {
            // Takes red, green and blue in turn from the colour: 0xFFA9CBEA gives A9, CB and EA.
            // The leading byte is left out.
            const int expected = test.colour >> (16 - 8 * channel) & 0xFF;
            // JPEG does not keep colours exactly, hence the margin of 8.
            EXPECT_NEAR(pixel[channel], expected, 8) << test.latitude;
        }
    }
}
