/*
 * Builds a section, a tile index and building records byte by byte and checks what the dataset
 * makes of them. The fixture loads the section before each test, and its Load hands records to
 * LoadNodeData together with a quarter whose size and count it has just set. What is read stays in
 * that quarter, so a later load in the same test works on what an earlier one left. The last test
 * goes to BuildStrip directly and takes its index strip apart again.
 */
#include "Engine/MapRes/Buildings/BuildingDataset.h"

#include <gmock/gmock.h>

#include <random>

#include "sample/Bytes.h"
#include "sample/map/writers/BuildingRecords.h"
#include "tests/support/Engine/BuildingBytes.h"
#include "tests/support/HeapRefusal.h"
#include "tests/support/TestPlatform.h"

namespace {

using namespace std::string_literals;
using testing::ElementsAre;
using ELoad = CBuildingDataset::ELoad;

// The span looks into the string's own memory, so the string must outlive it. A temporary passed
// in a call lasts until the whole expression has ended, which is long enough for the call to read
// it.
std::span<const uint8_t> AsBuildingBytes(const std::string& text) {
    return {reinterpret_cast<const uint8_t*>(text.data()), text.size()};
}

class BuildingDataset : public PlatformTest {
protected:
    static constexpr vec2i kOrigin{1000, 2000};

    // Numbers stand with the lowest byte first: E8 03 00 00 is 1000 and D0 07 00 00 is 2000, the
    // same place as kOrigin, against which m_house is written. The number of languages is one
    // byte, at three letters for each code.
    static std::string MakeSection(const std::string& languages) {
        return "????\xE8\x03\0\0\xD0\x07\0\0\0\0\1\0\0\0\1\0"s + static_cast<char>(languages.size() / 3) + "???" +
               languages + std::string(27, 0) + "\x1C\x24";
    }
    BuildingDataset() { EXPECT_TRUE(m_dataset.Load(AsBuildingBytes(MakeSection("engfra")))); }

    ELoad Load(const std::string& records, uint32_t count, bool withShapes = true) {
        m_quarter.size = static_cast<uint32_t>(records.size());
        m_quarter.count = count;
        return m_dataset.LoadNodeData(BuildingBytes(AsBuildingBytes(records)), m_quarter, withShapes);
    }

    // One triangle, and a red picture of 4 by 4 pixels.
    static std::string MakeModel(char lastVertex, const std::string& mask = "", char width = 8) {
        z48POffscreen picture(4, 4, z48POffscreen::clrDepthRGB, z48POffscreen::typeMemory, z48POffscreen::clrTypeRGB,
                              1);
        for (int32_t i = 0; i < 48; ++i) picture.GetBits()[i] = i % 3 == 0 ? 255 : 0;
        uint32_t size = 2000;
        std::string file(size, 0);
        // The call takes the room in size and leaves the length used there, so the record below
        // takes just that many bytes of the file.
        EXPECT_TRUE(picture.SaveJPEGToMemory(file.data(), size, 100));
        return "\3\x24\0\x60\xC0"s + "\0\0\0\x40\x2C\x40"s + "\6\0\0\0\x40\0\0\0\x2C\xFC"s + "\2\3\0\2"s + lastVertex +
               "\x64\0\xCE"s + "\0\0\x40\0\0\x20"s + "\x1F\x08\xFF" + static_cast<char>(!mask.empty()) + width +
               "\x08" + ByteWriter().WriteCompact(size).bytes + file.substr(0, size) + mask;
    }

    const std::string m_house = WriteShapeRecord({{1010, 2010}, {1020, 2010}, {1020, 2020}}, 5, kOrigin);
    CBuildingDataset m_dataset;
    TBuildingSubtile m_quarter;
};

}  // namespace

TEST_F(BuildingDataset, ReadsItsSection) {
    EXPECT_EQ(m_dataset.GetOrigin(), recti(1000, 2000, 65536, 65536));
    EXPECT_THAT(m_dataset.GetCategories(), ElementsAre(7, 9));
    m_dataset.SelectLanguage(TLanguageCode::FromString("fra"));
    EXPECT_TRUE(m_dataset.ChooseText(u"Tower|Tour") == u"Tour");
    // The French half is empty here, so the first text is taken although French is chosen.
    EXPECT_TRUE(m_dataset.ChooseText(u"Tower|") == u"Tower");

    EXPECT_FALSE(CBuildingDataset().Load(AsBuildingBytes(MakeSection(""))));
    // With one language the section is 56 bytes long, so the first 40 end among the zeros before
    // the categories.
    EXPECT_FALSE(CBuildingDataset().Load(AsBuildingBytes(MakeSection("eng").substr(0, 40))));
}

TEST_F(BuildingDataset, FindsTheQuartersOfATile) {
    TBuildingNodeData node;
    ASSERT_TRUE(node.ReadIndex(AsBuildingBytes("\4\0\x28\x08\0\x0C\4"s), {0, 0, 100, 100}));
    EXPECT_FALSE(node.quarters[0].NeedsLoad(true));
    EXPECT_EQ(node.quarters[1].offset, 8u);
    EXPECT_EQ(node.quarters[1].count, 2u);
    EXPECT_EQ(node.quarters[1].envelope, recti(50, 0, 100, 50));
    // Quarter 1 begins at 8 and takes 10 bytes, so the next quarter that has records begins at 18.
    EXPECT_EQ(node.quarters[3].offset, 18u);
    // The index breaks off within the first quarter, which must not be left asking for a load.
    EXPECT_FALSE(node.ReadIndex(AsBuildingBytes("\0\x28"s), {0, 0, 100, 100}));
    EXPECT_FALSE(node.quarters[0].NeedsLoad(true));
}

TEST_F(BuildingDataset, ReadsAShape) {
    // Of an unknown category: a triangle, a single point far away, and a line to the south-west of the triangle.
    ASSERT_EQ(
        Load("\1\x0C\0\6"s + "\6\x28\x50\x0A\0\xFE\x08\x16"s + "\2\xFC\xFC\0"s + "\4\x20\x48\2\2\0"s + "\6\0\2\4\0\0"s,
             1),
        ELoad::Done);
    CBuildingShape& shape = m_quarter.shapes.at(0);
    // The category of the record is not in the section, and 7 is the first one that is.
    EXPECT_EQ(shape.category, 7u);
    EXPECT_EQ(shape.GetEnvelope(), recti(1008, 2018, 1015, 2024));
    const TBuildingPart& part = shape.GetParts()[0];
    EXPECT_EQ(part.height, 18);
    EXPECT_EQ(vec2i(part.points[2].x, part.points[2].y), vec2i(6, 6));
    // The second call must succeed without adding the indices again, as the list below would then
    // be twice as long.
    ASSERT_TRUE(shape.PrepareGeometry() && shape.PrepareGeometry());
    EXPECT_THAT(part.indices, ElementsAre(1, 1, 0, 3, 2, 5, 4, 1, 0, 0, 0, 1, 1, 3, 5, 5));
}

TEST_F(BuildingDataset, ReadsAModel) {
    ASSERT_EQ(Load(MakeModel(4, "\x12\0"s), 1), ELoad::Done);
    const CBuildingModel& model = *m_quarter.models.at(0);
    EXPECT_EQ(model.GetEnvelope(), recti(64, 124, 65, 125));
    const C3DMesh& mesh = model.GetMesh();
    EXPECT_EQ(mesh.positions[2], vec3i(2048, 36, 3966));
    EXPECT_FLOAT_EQ(mesh.texCoords[2].y, 0.125f);
    EXPECT_FLOAT_EQ(mesh.faces[0].normal.x, -1);
    EXPECT_FLOAT_EQ(mesh.faces[0].normal.z, 0.5f);
    EXPECT_EQ(mesh.faces[0].color, z48MakeRgba(8, 0, 248));
    EXPECT_EQ(mesh.faces[0].alpha, 255);
    const auto pixel = [&](int32_t x, int32_t y) {
        return z48LoadUnaligned<uint16_t>(model.GetPicture().GetRow(y) + 2 * x);
    };
    // Red is 0xF800 in five, six and five bits, and the mask goes into the lowest bit. The mask's
    // 0x12 has bits 1 and 4 set, which are pixels (1, 0) and (0, 1) when four pixels make a row.
    EXPECT_THAT((std::array{pixel(0, 0), pixel(1, 0), pixel(0, 1)}), ElementsAre(0xF800, 0xF801, 0xF801));
}

TEST_F(BuildingDataset, LoadsShapesOnlyWhileTheyAreShown) {
    const std::string records = m_house + MakeModel(4, "\0\0"s) + m_house;
    ASSERT_EQ(Load(records, 3, false), ELoad::Done);
    EXPECT_TRUE(m_quarter.shapes.empty());
    EXPECT_FALSE(m_quarter.NeedsLoad(false));
    ASSERT_TRUE(m_quarter.NeedsLoad(true));
    // This runs over the model's record a second time, and the model must still be there just once
    // afterwards.
    ASSERT_EQ(Load(records, 3), ELoad::Done);
    EXPECT_EQ(m_quarter.shapes.size(), 2u);
    m_quarter.UnloadShapes();
    EXPECT_EQ(m_quarter.models.size(), 1u);
    EXPECT_TRUE(m_quarter.NeedsLoad(true));
}

TEST_F(BuildingDataset, LeavesOutWhatIsDamaged) {
    std::string noPicture = MakeModel(4);
    // FF D8 opens a JPEG file, so without it the picture can't be recognised while the length of
    // the record stays right.
    noPicture[noPicture.find("\xFF\xD8") + 1] = 0;
    const struct {
        const char* name;
        std::string record;
        // Two where the end of the damaged record is still known and reading goes on behind it,
        // one where the house after it is lost as well.
        size_t housesLeft;
    } cases[] = {
        {"a roof on a point that is not there", m_house.substr(0, m_house.size() - 1) + "\6", 2},
        {"a face on such a vertex", MakeModel(6), 2},
        {"a picture of another size", MakeModel(4, "", 16), 2},
        {"no picture", noPicture, 2},
        {"beyond the pole", WriteShapeRecord({{1000, 9500000}, {1001, 9500000}, {1001, 9500001}}, 5, kOrigin), 2},
        {"an unknown type", "\2\0"s, 1},
        {"more parts than bytes", "\1\0\0\xFF\xFF"s, 1},
    };
    for (const auto& test : cases) {
        m_quarter.Release();
        EXPECT_EQ(Load(m_house + test.record + m_house, 3), ELoad::Damaged) << test.name;
        EXPECT_EQ(m_quarter.shapes.size(), test.housesLeft) << test.name;
        EXPECT_TRUE(m_quarter.models.empty()) << test.name;
        // A damaged quarter counts as loaded, or it would be read again in vain.
        EXPECT_FALSE(m_quarter.NeedsLoad(true)) << test.name;
    }
}

TEST_F(BuildingDataset, WithoutMemoryAQuarterIsLoadedLater) {
    const std::string records = m_house + MakeModel(4);
    // One more request is granted in each round until the quarter is complete. The quarter has no
    // size before the first Load, so granted == 0 lets the loop begin whatever NeedsLoad says.
    for (int64_t granted = 0; m_quarter.NeedsLoad(true) || granted == 0; ++granted) {
        const HeapRefusal refusal(granted);
        ASSERT_NE(Load(records, 2), ELoad::Damaged) << granted;
    }
    EXPECT_EQ(m_quarter.shapes.size() + m_quarter.models.size(), 2u);
}

TEST_F(BuildingDataset, AStripHoldsEachTriangleOfTheRoofItsOwnWayRound) {
    // Point i has the vertices 2i and 2i + 1, and a roof uses the odd ones. The doubled 1 at the
    // start shifts the walls by one place and so sets which way round they are.
    EXPECT_THAT(BuildStrip(4, {}), ElementsAre(1, 1, 0, 3, 2, 5, 4, 7, 6, 1, 0, 1, 1, 7, 3, 5, 5, 5));
    using TTriangle = std::array<uint16_t, 3>;
    // Turning a triangle until its smallest vertex leads keeps its direction: 5, 1, 3 becomes 1,
    // 3, 5, while 1, 5, 3 stays different.
    const auto turned = [](TTriangle t) { return std::ranges::rotate(t, std::ranges::min_element(t)), t; };
    std::vector<uint16_t> roof, vertices = {1, 3, 5, 7, 9};
    std::vector<TTriangle> wanted, found;
    for (std::minstd_rand random; wanted.size() < 200;) {
        std::ranges::shuffle(vertices, random);
        roof.insert(roof.end(), vertices.begin(), vertices.begin() + 3);
        wanted.push_back(turned({vertices[0], vertices[1], vertices[2]}));
    }
    const z48std::vector<uint16_t> strip = BuildStrip(5, roof);
    // The walls of five points take 1 + 2 * (5 + 1) = 13 indices, and the roof follows. Each
    // second triangle of a strip runs the other way round, so for an odd i the first two vertices
    // are swapped back.
    for (size_t i = 13; i + 2 < strip.size(); ++i) {
        const TTriangle t = {strip[i + i % 2], strip[i + 1 - i % 2], strip[i + 2]};
        // Triangles with a repeated vertex have no area and merely join the real ones.
        if (t[0] != t[1] && t[1] != t[2] && t[0] != t[2]) found.push_back(turned(t));
    }
    EXPECT_EQ(found, wanted);
}
