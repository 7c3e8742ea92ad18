/*
 * Checks elevation meshes by collecting the triangles they draw instead of putting them on a
 * screen. The manager supplies camera, visibility and neighbour, and receives the strips, fans and
 * skirts that Render produces. A mesh is filled from a height function, SelectLevels picks a level
 * for its patches, and Render then hands the geometry back to be counted, so this order matters.
 * The last test loads real squares from the sample card through the relief instead.
 */
#include "Engine/MapRes/WorldMap/Terrain/ElevationMesh.h"

#include <cmath>
#include <map>

#include "Engine/MapRes/WorldMap/Terrain/ElevationRelief.h"
#include "Platform/IO/ByteCursor.h"
#include "Platform/Image/Offscreen.h"
#include "sample/map/SampleTerrain.h"
#include "tests/support/TestPlatform.h"
#include "tests/support/card/ReadyCard.h"

namespace {

// Notes the edges of the triangles that it is handed.
struct TestMeshMgr : z48PElevationMeshMgr {
    // With 129 samples a side and 33 in a patch there are 4 by 4 patches of 32 cells, as adjoining
    // patches share a row of samples.
    TestMeshMgr() : z48PElevationMeshMgr(129, 33, true) {}

    bool IsPatchVisible(const recti& box, int32_t, int32_t) const override { return box.minY < visibleBelow; }
    int64_t GetDistanceSquared(const vec3i& point) const override { return point.SquaredDistance(camera); }
    // The eastern mesh must not be given itself as its own neighbour, hence the comparison.
    TElevationNeighbour GetNeighbourMesh(const z48PElevationMesh& mesh, EElevationSide side) override {
        return side == ES_RIGHT && &mesh != east.mesh ? east : TElevationNeighbour();
    }
    void DrawStrip(const z48PElevationMesh&, const TElevationVertexBuffer& strip, EElevationSide side) override {
        const auto v = strip.GetPositions();
        // Skirts hang below the outline, so they are kept apart: counted as triangles they would
        // spoil the edge counts. A later strip for the same side replaces the earlier one.
        if (side != ES_NONE) return void(skirts[side].assign(v.begin(), v.end()));
        for (size_t i = 2; i < v.size(); ++i) AddTriangle({v[i - 2], v[i - 1], v[i]});
    }
    void DrawFan(const z48PElevationMesh&, const TElevationVertexBuffer& fan) override {
        const auto v = fan.GetPositions();
        for (size_t i = 2; i < v.size(); ++i) AddTriangle({v[0], v[i - 1], v[i]});
        ++fans;
    }
    bool UseSkirts() const override { return true; }
    int32_t GetSkirtBaseHeight() const override { return -100; }
    int32_t GetErrorScale() const override { return 1; }
    uint32_t GetErrorThreshold() const override { return 2000; }
    void ScaleVertexHeight(int32_t& height) const override { height *= 2; }

    void AddTriangle(const std::array<vec3i, 3>& t) {
        // Sorting the two ends makes the edge the same key whichever way round a triangle runs.
        // The height is part of the key, so edges that meet on the ground but not in height count
        // separately.
        for (size_t i = 0; i < 3; ++i) ++edges[std::minmax({t[i].ToArray(), t[(i + 1) % 3].ToArray()})];
        // The vertical part of the cross product is twice the area on the ground, whatever the
        // heights are.
        doubleArea += std::abs((t[1] - t[0]).Cross(t[2] - t[0]).y);
    }

    vec3i camera;
    int32_t visibleBelow = INT32_MAX;
    TElevationNeighbour east;
    std::map<std::pair<std::array<int32_t, 3>, std::array<int32_t, 3>>, int32_t> edges;
    std::map<EElevationSide, std::vector<vec3i>> skirts;
    int64_t doubleArea = 0;
    int32_t fans = 0;
};

class Terrain : public PlatformTest {
protected:
    static int16_t GetHill(int32_t x, int32_t y) {
        return static_cast<int16_t>(300 * std::sin(x / 170.0) * std::cos(y / 230.0) +
                                    9 * std::sin(x / 19.0 + y / 13.0));
    }
    static int16_t GetSlope(int32_t x, int32_t y) { return static_cast<int16_t>(x + 2 * y); }

    // With a data shift it gets only the samples that are stored then.
    void Fill(z48PElevationMesh& mesh, const vec2i& corner, int32_t cell, int16_t (*height)(int32_t, int32_t),
              int32_t shift = 0) {
        // The 80 errors are five for each of the 16 patches.
        z48std::vector<int16_t> heights(129 * 129), errors(80);
        for (int32_t i = 0; i < 129 * 129; ++i) {
            const int32_t column = i % 129, row = i / 129;
            const bool isStored = column % 128 == 0 || row % 128 == 0 || (column | row) % (1 << shift) == 0;
            if (isStored) heights[i] = height(corner.x + column * cell, corner.y + row * cell);
        }
        ComputeLevelErrors({heights, 129}, 5, errors);
        // The box is passed in units 32 times finer than those of the heights, the camera and
        // GetHeight.
        ASSERT_TRUE(mesh.Init(1, heights, {corner * 32, (corner + vec2i(128, 128) * cell) * 32}, errors, shift));
    }

    TestMeshMgr m_manager;
    z48PElevationMesh m_mesh{m_manager};
};

}  // namespace

TEST_F(Terrain, HasNoCracksWhereLevelsMeet) {
    // Twice as large, and the smaller one lies beside its northern half.
    z48PElevationMesh large(m_manager);
    Fill(m_mesh, {0, 1280}, 10, GetHill);
    Fill(large, {1280, 0}, 20, GetHill);
    m_manager.east = {&large, 1, 2};
    for (const vec3i& camera : {vec3i(100, 50, 1400), {1250, 100, 2000}, {3000, 400, 500}, {-2000, 900, 4000}}) {
        m_manager.camera = camera;
        m_manager.edges.clear();
        m_manager.doubleArea = 0;
        large.SelectLevels(0, 4);
        // A step of the large mesh is twice as long, so its level 1 (20 * 2 = 40) matches level 2
        // of the small one (10 * 4 = 40). Its western patches in rows 2 and 3 are those that touch
        // the small mesh, and their levels must be chosen first.
        const int32_t limit = std::min(large.GetPatch(0, 2).level, large.GetPatch(0, 3).level) + 1;
        // Four bits limit each side, and bits 4 to 7 are the right one: a limit of 3 gives 0xFF3F,
        // which leaves the other sides free.
        m_mesh.SelectLevels(0, UINT32_MAX, static_cast<uint16_t>(0xFF0F | limit << 4));
        ASSERT_TRUE(m_mesh.Render() && large.Render());

        EXPECT_EQ(m_manager.doubleArea, 2 * (1280 * 1280 + 2560 * 2560));
        // Edges on the outline of the two meshes together belong to one triangle only. The last
        // condition covers the notch south of the small mesh.
        const auto isOutside = [](const std::array<int32_t, 3>& point) {
            const auto [x, height, y] = point;
            return x == 0 || x == 3840 || y == 0 || y == 2560 || (x <= 1280 && y <= 1280);
        };
        for (const auto& [edge, triangles] : m_manager.edges) {
            if (isOutside(edge.first) && isOutside(edge.second)) continue;
            ASSERT_EQ(triangles, 2) << "at " << edge.first[0] << ", " << edge.first[2] << " from " << camera.x;
        }
    }
    EXPECT_GT(m_manager.fans, 50);
}

TEST_F(Terrain, ChoosesLevelsByDistanceAndLimits) {
    Fill(m_mesh, {0, 0}, 10, GetHill);
    m_mesh.SelectLevels(0, 5);
    EXPECT_LT(m_mesh.GetPatch(0, 0).level, m_mesh.GetPatch(3, 3).level);

    Fill(m_mesh, {0, 0}, 10, GetSlope);  // which every level shows without an error
    // From the lowest four bits up, the limits are 0 for the left, 1 for the right, 2 for the
    // first row and 3 for the last. A corner patch takes the smaller of its two.
    m_mesh.SelectLevels(0, 5, 0x3210);
    const int32_t levels[4][4] = {{0, 2, 2, 1}, {0, 5, 5, 1}, {0, 5, 5, 1}, {0, 3, 3, 1}};
    for (int32_t i = 0; i < 16; ++i) EXPECT_EQ(m_mesh.GetPatch(i % 4, i / 4).level, levels[i / 4][i % 4]) << i;
    EXPECT_EQ(m_mesh.GetLowestLevel(), 0);
    EXPECT_EQ(m_mesh.GetHighestLevel(), 5);

    m_manager.visibleBelow = 320;
    m_mesh.SetWrap(z48PElevationMesh::EWrap::West);
    m_mesh.SelectLevels(0, 5);
    EXPECT_EQ(m_mesh.GetLowestLevel(), 5);
    EXPECT_EQ(m_mesh.GetHighestLevel(), 5);
    ASSERT_TRUE(m_mesh.Render());
    EXPECT_EQ(m_manager.doubleArea, 2 * 1280 * 320);
    const std::vector<vec3i>& skirt = m_manager.skirts[ES_RIGHT];
    ASSERT_EQ(skirt.size(), 4u);
    // The slope gives 1280 + 2 * 320 = 1920, doubled by ScaleVertexHeight to 3840. The foot stands
    // at the base height and leans outwards by half the drop: (3840 + 100) / 2 = 1970.
    EXPECT_EQ(skirt[2], vec3i(1280 - 36000000, 3840, 320));
    EXPECT_EQ(skirt[3], vec3i(1280 - 36000000 + 1970, -100, 320));
}

TEST_F(Terrain, FillsInHeightsAndTellsThem) {
    // A shift of 3 leaves every eighth sample and the border. On a plane the gaps can be filled
    // exactly, so equality may be asked for.
    Fill(m_mesh, {0, 0}, 10, GetSlope, 3);
    for (int32_t i = 0; i < 129 * 129; ++i)
        ASSERT_EQ(m_mesh.GetHeights()[i], GetSlope(i % 129 * 10, i / 129 * 10)) << i;
    EXPECT_EQ(m_mesh.GetHeight({333, 777}, false, true), GetSlope(333, 777));
    // Without interpolation the nearest sample counts: 33.4 cells become 33, and 77.5 become 78.
    EXPECT_EQ(m_mesh.GetHeight({334, 775}, false, false), GetSlope(330, 780));
    EXPECT_EQ(m_mesh.GetHeight({5000, -5000}, false, true), GetSlope(1280, 0));
    m_mesh.SelectLevels(5, 5);
    // At level 5 the samples are 320 apart, so 333 goes to 320 and 777 to 640.
    EXPECT_EQ(m_mesh.GetHeight({333, 777}, true, false), GetSlope(320, 640));

    // A failed Init also takes away what the mesh could render before.
    EXPECT_FALSE(m_mesh.Init(1, z48std::vector<int16_t>(5), {}, z48std::vector<int16_t>(80), 0));
    EXPECT_FALSE(m_mesh.Render());
}

TEST_F(Terrain, ShowsTheHillsOfTheSampleCard) {
    CElevationRelief relief(m_manager);
    z48POffscreen image;
    EXPECT_FALSE(relief.RenderSquare(z48std::vector<int16_t>(129 * 129), 0, image));
    relief.Open(z48PWString((GetSampleCardPath() + std::string("/Data/Res")).c_str()));

    constexpr uint64_t kSquare = 2129 | uint64_t{1557} << 29 | uint64_t{11} << 58;
    // In 32nds of a unit this side is exactly 281250, so the corners passed to LoadMesh are whole
    // numbers.
    constexpr double kSide = 36000000.0 / 4096;
    const z48PEnvelope<double> square(vec2d(2129, 1557) * kSide, vec2d(2130, 1558) * kSide);
    const vec2d corner = square.GetMin() - vec2d(18000000, 9000000);
    ASSERT_TRUE(relief.HasSquare(kSquare));
    ASSERT_TRUE(relief.LoadMesh(kSquare, {vec2i(corner * 32), vec2i((corner + square.GetSize()) * 32)}, m_mesh));
    const vec2i hill(720000, 4689500);
    EXPECT_GT(GetSampleHeight(vec2d(hill)), 100);
    EXPECT_NEAR(m_mesh.GetHeight(hill, false, true), GetSampleHeight(vec2d(hill)), 5);

    // Sea in the north, and land of 300 m in the south.
    z48std::vector<int16_t> coast(129 * 129);
    // The first 64 rows of samples are the southern ones, whereas the image starts in the north.
    std::fill_n(coast.begin(), 129 * 64, 300);
    ASSERT_TRUE(relief.RenderSquare(coast, 1, image));
    EXPECT_EQ(z48LoadUnaligned<uint16_t>(image.GetRow(0)), 31 << 5 | 31);
    EXPECT_EQ(z48LoadUnaligned<uint16_t>(image.GetRow(127) + 254), 30 << 11 | 61 << 5);

    EXPECT_FALSE(relief.HasSquare(kSquare + 9));
    EXPECT_TRUE(relief.LoadMesh(kSquare + 9, {0, 0, 32, 32}, m_mesh) && m_mesh.IsFlat());
}
