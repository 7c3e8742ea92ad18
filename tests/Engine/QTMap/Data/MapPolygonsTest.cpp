/*
 * Decodes one handwritten byte string and compares the polygons with the expected ones, then cuts
 * that string at each shorter length and expects a refusal.
 */
#include "Engine/QTMap/Data/MapPolygons.h"

#include <gtest/gtest.h>

#include "tests/support/TestPlatform.h"

namespace {

class MapPolygons : public PlatformTest {};

// In a coordinate the bit worth 4 is the sign and the value lies above it: 0x41, 0x1F is 8001 =
// 1000 * 8 + 1, the 1 telling of one further byte. Later points are differences, so 3 and -2 lead
// to 1003, 1998.
TEST_F(MapPolygons, ReadsBothLevelsOfEachCountry) {
    // One polygon on the first level, an empty one and a point on the second.
    static constexpr uint8_t kBytes[] = {207,    2 << 2,     2 << 2, 0x41, 0x1F,   0x81,       0x3E,
                                         3 << 3, 2 << 3 | 4, 5 << 2, 0,    1 << 2, 1 << 3 | 4, 1 << 3,  //
                                         9,      1 << 2,     0};
    z48PByteCursor from(kBytes);
    CMapPolygons polygons;
    ASSERT_TRUE(polygons.LoadPolygons(from, 2));
    EXPECT_TRUE(from.AtEnd());
    const std::span countries = polygons.GetCountries();
    using TPolygon = CMapPolygons::TPolygon;
    EXPECT_EQ(countries[0].id, 207);
    EXPECT_TRUE(countries[0].flag);
    EXPECT_EQ(countries[0].levels[0], CMapPolygons::TPolygonSet{(TPolygon{{1000, 2000}, {1003, 1998}})});
    EXPECT_EQ(countries[0].levels[1], (CMapPolygons::TPolygonSet{{}, TPolygon{{-1, 1}}}));
    EXPECT_EQ(countries[1].id, 9);
    EXPECT_FALSE(countries[1].flag);
    EXPECT_EQ(polygons.GetMaxPointCount(), 2u);

    // Fourteen bytes end right after the first country and are still too few.
    for (size_t size = 0; size < sizeof kBytes; ++size) {
        z48PByteCursor cut(kBytes, size);
        EXPECT_FALSE(polygons.LoadPolygons(cut, 2)) << size;
    }
}

}  // namespace
