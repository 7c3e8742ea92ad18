/*
 * Checks how a point on the world map is matched to a country. A grid numbers the squares of the
 * map, the finder reads lands square by square from a packed world map, and the tests compare its
 * answers with a plain scan or with small maps they write themselves. Tolerance, nearest country,
 * use from several threads and the memory kept for squares are covered as well.
 */
#include "Engine/MapRes/WorldMap/CountryFinder.h"

#include <random>

#include "Engine/MapRes/WorldMap/WorldGrid.h"
#include "Platform/Geometry/Polygon2D.h"
#include "Platform/IO/MemStream.h"
#include "sample/card/WorldMapWriter.h"
#include "tests/support/RunTogether.h"
#include "tests/support/TempFolder.h"
#include "tests/support/TestPlatform.h"
#include "tests/support/card/ReadyCard.h"

namespace {

// The first corner is repeated at the end to close the ring.
std::vector<vec2i> Box(int32_t minX, int32_t minY, int32_t maxX, int32_t maxY) {
    return {{minX, minY}, {maxX, minY}, {maxX, maxY}, {minX, maxY}, {minX, minY}};
}

// Tests named after the alias below use the same fixture but form a suite of their own, apart from
// the one that runs threads.
class CountryFinderConcurrent : public PlatformTest {
protected:
    std::unique_ptr<z48PStream> MakeStream() const {
        return std::make_unique<z48PBinMem>(reinterpret_cast<const uint8_t*>(m_file.data()),
                                            static_cast<uint32_t>(m_file.size()));
    }
    void Open(std::string file) {
        // Has to come first, since MakeStream reads from m_file.
        m_file = std::move(file);
        ASSERT_TRUE(m_finder.Open(MakeStream()));
    }

    std::string m_file;
    CCountryFinder m_finder;
};
using CountryFinder = CountryFinderConcurrent;

}  // namespace

TEST(WorldGrid, NumbersSquaresFromTheSouthWest) {
    const CWorldGrid grid(4500000);
    // Squares of 4500000 make 8 columns and 4 rows. (-1, -1) is in column 3 of row 1, so 1 * 8 + 3
    // = 11. Beyond the east or west end the column wraps round, while a y that is too large stays
    // in the top row.
    const std::pair<vec2i, uint32_t> cases[] = {
        {{-18000000, -9000000}, 0}, {{18000000, 9000000}, 31}, {{-1, -1}, 11},       {{0, 0}, 20},
        {{18000001, 0}, 16},        {{-18000001, 0}, 23},      {{0, INT32_MAX}, 28},
    };
    for (const auto& [point, index] : cases) EXPECT_EQ(grid.GetSquareIndex(point), index) << point.x << ' ' << point.y;
    EXPECT_EQ(grid.GetSquareEnvelope(11), recti(-4500000, -4500000, 0, 0));
}

TEST_F(CountryFinderConcurrent, AgreesWithAScanOfAllLands) {
    Open(ReadFile(GetSampleCardPath("Data/Res/WWM.mmd")));
    CZ48WwmReader reader;
    ASSERT_TRUE(reader.Open(MakeStream()));
    std::vector<std::pair<std::vector<vec2i>, int32_t>> lands;
    for (uint32_t square = 0; square < reader.GetHeader().squareCount[0]; ++square) {
        reader.ReadLands(square, 0, CZ48WwmReader::EDatabase::Base, [&](const CZ48WWmInfo::TAreaRecord& land) {
            lands.push_back({{land.points.begin(), land.points.end()}, land.country});
        });
    }

    // The fixed seed gives the same points on each run, so a failure can be repeated.
    std::mt19937 random(1);
    std::vector<std::pair<vec2i, int32_t>> cases;
    for (int i = 0; i < 600; ++i) {
        // Anywhere, and on the corners of the lands, where the rules for edges decide.
        const std::vector<vec2i>& ring = lands[random() % lands.size()].first;
        const vec2i anywhere(static_cast<int32_t>(random() % 36000000), static_cast<int32_t>(random() % 18000000));
        const vec2i point = i % 2 ? kWorldBox.GetMin() + anywhere : ring[random() % ring.size()];
        // The first match wins, so the order in which the lands were read decides where they
        // touch.
        const auto land = std::find_if(lands.begin(), lands.end(), [&](const auto& candidate) {
            return z48PGeometry2D::IsPointInPolygon(candidate.first, point);
        });
        if (kWorldBox.Contains(point)) cases.emplace_back(point, land == lands.end() ? -1 : land->second);
    }
    // The expected answers are complete before the threads start; these only read them and share
    // one finder.
    RunTogether(3, [&] {
        for (const auto& [point, country] : cases) {
            EXPECT_EQ(m_finder.GetCountryAtPoint(point, 0), country) << point.x << ' ' << point.y;
        }
    });
}

TEST_F(CountryFinder, KnowsCoastsNeighboursAndTheEndsOfTheEarth) {
    WorldMapWriter map;
    map.AddArea(WorldMapWriter::Lands, 0, 20, {.country = 250, .points = Box(0, 500, 100, 600)});  // nobody's
    map.AddArea(WorldMapWriter::Lands, 0, 20, {.country = 5, .points = Box(100, 100, 200, 200)});
    map.AddArea(WorldMapWriter::Lands, 0, 20, {.country = 6, .points = Box(300, 100, 400, 200)});
    // Without points the area covers its whole square, here the one in the north-east corner.
    map.AddArea(WorldMapWriter::Lands, 0, 31, {.country = 7});
    Open(map.Pack());

    // (280, 150) lies 80 from country 5 and 20 from country 6. A tolerance of 25 reaches only 6;
    // 90 reaches both, and then 5 wins because it comes first, not because it is nearer. Outside
    // the world no tolerance helps.
    const struct {
        vec2i point;
        int32_t tolerance, country;
    } cases[] = {
        {{150, 150}, 0, 5},        {{280, 150}, 0, -1}, {{280, 150}, 25, 6},         {{280, 150}, 90, 5},
        {{9000, 0}, INT32_MAX, 5}, {{50, 550}, 0, -1},  {{18000000, 9000000}, 0, 7}, {{18000001, 8000000}, 5000, -1},
    };
    for (const auto& test : cases) {
        EXPECT_EQ(m_finder.GetCountryAtPoint(test.point, test.tolerance), test.country) << &test - cases;
    }

    // Here the nearer land does win. (430, 240) is 30 and 40 away from the corner of country 6, so
    // 50 in all. (-10, 150) finds nothing although country 5 is 110 away, because that lies in the
    // next square.
    const struct {
        vec2i point;
        int32_t skipped, country, distance;
    } nearest[] = {
        {{150, 150}, -1, 5, 0},  {{150, 150}, 5, 6, 150},         {{280, 150}, -1, 6, 20},
        {{430, 240}, -1, 6, 50}, {{-10, 150}, -1, -1, INT32_MAX}, {{0, 9000001}, -1, -1, INT32_MAX},
    };
    for (const auto& test : nearest) {
        int32_t distance = -1;
        EXPECT_EQ(m_finder.GetNearestCountry(test.point, distance, test.skipped), test.country) << &test - nearest;
        EXPECT_EQ(distance, test.distance) << &test - nearest;
    }
}

TEST_F(CountryFinder, KeepsOnlySoManySquares) {
    WorldMapWriter map;
    for (uint32_t square = 0; square < 32; ++square) {
        const vec2i corner = map.GetCorner(0, square);
        std::vector<vec2i> ring = {corner + vec2i(1, 1)};
        // Thousands of corners make each square costly to keep: about 7000 points of 8 bytes are
        // 56 KB, and 32 squares come to 1.8 MB.
        for (int32_t i = 0; i < 7000; ++i) ring.push_back(corner + vec2i(9000 + i % 2, 1 + i));
        ring.push_back(ring.front());
        map.AddArea(WorldMapWriter::Lands, 0, square, {.country = static_cast<uint8_t>(square), .points = ring});
    }
    Open(map.Pack());
    // Measured after opening, so the difference covers what the lookups leave in memory.
    const size_t before = z48PMemMgr::Get().GetCurrent();
    // Goes round twice, so squares that were dropped must be read again and still give the right
    // country.
    for (uint32_t i = 0; i < 64; ++i) {
        EXPECT_EQ(m_finder.GetCountryAtPoint(map.GetCorner(0, i % 32) + vec2i(8000, 100), 0), i % 32);
    }
    EXPECT_LT(z48PMemMgr::Get().GetCurrent() - before, 700000u) << "all of them take 1.8 MB";
}
