/*
 * Draws strokes into a sink that adds up coverage for each pixel, and checks the sums against
 * geometry. Draw feeds the points to a z48PStroke, which works through the shared rasterizer and
 * hands its spans to a TCoverage; the tests then read single pixels, the total area or the number
 * of spans. Random lines come from fixed seeds, so a failure can be repeated.
 */
#include "Platform/Image/Stroke.h"

#include <algorithm>
#include <random>
#include <vector>

#include "Platform/Geometry/Geometry3D.h"
#include "tests/support/TestPlatform.h"

namespace {

// Adds up what the spans cover, and fails on any that leaves the box.
class TCoverage : public z48PSpanSink {
public:
    // The box includes its last column and row, hence one more than its width and height: 0 to 19
    // is 20 pixels.
    explicit TCoverage(const recti& newBox) : box(newBox), m_alpha((box.GetWidth() + 1) * (box.GetHeight() + 1)) {}

    // A failed assertion returns before anything is written, so a stray span can not write outside
    // m_alpha. Coverage is added and not replaced, so a pixel that is painted twice shows up as
    // more than 256.
    void FillSpan(int32_t x, int32_t y, int32_t length, int32_t alpha) override {
        ASSERT_TRUE(y >= box.minY && y <= box.maxY && x >= box.minX && length > 0 && x + length - 1 <= box.maxX)
            << x << "," << y << " + " << length;
        ASSERT_TRUE(alpha > 0 && alpha <= kFullCoverage);
        for (int32_t i = 0; i < length; ++i) At(x + i, y) += alpha;
        ++spans;
    }
    int32_t& At(int32_t x, int32_t y) { return m_alpha[(y - box.minY) * (box.GetWidth() + 1) + x - box.minX]; }
    double Sum() const {
        double sum = 0;
        for (const int32_t alpha : m_alpha) sum += alpha;
        return sum / kFullCoverage;
    }

    recti box;
    int spans = 0;

private:
    std::vector<int32_t> m_alpha;
};

double GetDistance(const vec2d& a, const vec2d& b, const vec2d& p) {
    return z48PGeometry3D::GetDistanceToSegment(vec3d(a.x, a.y, 0), vec3d(b.x, b.y, 0), vec3d(p.x, p.y, 0));
}

class Stroke : public PlatformTest {
protected:
    Stroke() { EXPECT_TRUE(m_rasterizer.Init()); }

    // Begin and End enclose each drawing, since the tests draw several times with one rasterizer.
    // Finish has to come before End, while the rasterizer is still open for the stroke.
    TCoverage Draw(const recti& box, const std::vector<vec2d>& points, int32_t width) {
        TCoverage coverage(box);
        EXPECT_TRUE(m_rasterizer.Begin(box));
        z48PStroke stroke(m_rasterizer, coverage, width);
        for (const vec2d& point : points) stroke.AddPoint(point);
        stroke.Finish();
        m_rasterizer.End();
        return coverage;
    }

    z48PScanRasterizer m_rasterizer;
};

}  // namespace

TEST_F(Stroke, ThinLinesHaveSquareEnds) {
    // The edges fall on pixel borders, y from 4 to 6 and x from 3 to 15, so each pixel is either
    // full or empty.
    TCoverage line = Draw({0, 0, 19, 9}, {{3, 5}, {15, 5}}, 2);
    for (int32_t y = 0; y < 10; ++y)
        for (int32_t x = 0; x < 20; ++x)
            EXPECT_EQ(line.At(x, y), x >= 3 && x < 15 && (y == 4 || y == 5) ? 256 : 0) << x << "," << y;
    // One span a row for the inside, and one for each border.
    EXPECT_LE(line.spans, 6);
}

TEST_F(Stroke, AreaIsThatOfTheLine) {
    std::mt19937 random(1);
    std::uniform_real_distribution<double> part(20, 180);
    const recti box(0, 0, 199, 199);
    for (int i = 0; i < 100; ++i) {
        // Ends between 20 and 180 keep even the widest line, which reaches 10 pixels to each side,
        // clear of the box. A clipped line would lack area.
        const vec2d a(part(random), part(random)), b(part(random), part(random));
        const int32_t width = 1 + i % 20;
        const double length = a.GetDistance(b);
        // Each end has eight triangles of 22.5 degrees.
        const double caps = width > 2 ? 2 * 8 * std::sin(std::numbers::pi / 8) / 2 * width * width / 4 : 0;
        // Up to width 2 the ends are square and add nothing. At width 4 the caps add 16 * sin(22.5
        // degrees) / 2 * 4, about 12.2, where full circles would add 12.6.
        EXPECT_NEAR(Draw(box, {a, b}, width).Sum(), length * width + caps, 0.02 * length + 1) << "width " << width;
    }
}

// Far enough inside everything is covered, far enough outside nothing is, however the line turns.
TEST_F(Stroke, CoversWhatIsNear) {
    std::mt19937 random(2);
    // Points may lie outside the box, which begins at 10 and 5, so clipping is tested along with
    // the joints.
    std::uniform_real_distribution<double> part(-30, 130), turn(-1, 1);
    const recti box(10, 5, 89, 94);
    for (int i = 0; i < 100; ++i) {
        const int32_t width = 3 + i % 17;
        std::vector<vec2d> points;
        double direction = 0;
        vec2d point(50, 50);
        for (int k = 0; k < 8; ++k) {
            points.push_back(point);
            if (i % 2) {
                // A road: short pieces with bends.
                direction += turn(random) * 1.2;
                point += vec2d(std::cos(direction), std::sin(direction)) * 15;
            } else {
                point = {part(random), part(random)};
            }
        }
        TCoverage coverage = Draw(box, points, width);
        for (int32_t y = box.minY; y <= box.maxY; ++y) {
            for (int32_t x = box.minX; x <= box.maxX; ++x) {
                double nearest = 1e9;
                for (size_t k = 1; k < points.size(); ++k)
                    nearest = std::min(nearest, GetDistance(points[k - 1], points[k], {x + 0.5, y + 0.5}));
                // The pixel beyond the factor allows for partly covered edges: at width 19 all
                // within 8.12 of the line must be full, and all beyond 12.02 empty.
                if (nearest < width * 0.48 - 1) {
                    ASSERT_GE(coverage.At(x, y), 250) << "hole at " << x << "," << y << " in line " << i;
                }
                // A corner reaches out by 1 / cos(30 degrees).
                if (nearest > width * 0.58 + 1) {
                    ASSERT_EQ(coverage.At(x, y), 0) << "blot at " << x << "," << y << " in line " << i;
                }
            }
        }
    }
}

TEST_F(Stroke, RepeatedPointsChangeNothing) {
    const recti box(0, 0, 99, 99);
    const double sum = Draw(box, {{20, 20}, {70, 30}, {30, 80}}, 9).Sum();
    EXPECT_EQ(Draw(box, {{20, 20}, {20, 20}, {70, 30}, {70, 30}, {30, 80}, {30, 80}}, 9).Sum(), sum);
    // A line without any length draws nothing, not even the round caps that width 9 would have.
    EXPECT_EQ(Draw(box, {{20, 20}, {20, 20}}, 9).Sum(), 0);
    EXPECT_EQ(Draw(box, {}, 9).Sum(), 0);
}

TEST_F(Stroke, FarAndBrokenCoordinatesDrawWhatIsInTheBox) {
    // Width 4 around y = 10 fills rows 8 to 11 over 20 columns, which makes the 80 pixels.
    TCoverage line = Draw({0, 0, 19, 19}, {{-1e9, 10}, {1e9, 10}}, 4);
    EXPECT_EQ(line.Sum(), 80);
    EXPECT_EQ(line.At(19, 8), 256);
    TCoverage slope = Draw({0, 0, 19, 19}, {{0, 0}, {2e9, 1e9}}, 4);
    EXPECT_EQ(slope.At(16, 8), 256);
    EXPECT_EQ(slope.At(16, 16), 0);
    // No picture is expected of these points. The call must return, and FillSpan still checks that
    // each span stays in the box.
    Draw({0, 0, 19, 19}, {{std::nan(""), 10}, {1e300, -1e300}, {5, 5}}, 4);
}

// More cells than there is room for are drawn in parts.
TEST_F(Stroke, LongLines) {
    std::vector<vec2d> zigzag;
    // 399 pieces, each about 980 long, make some 391,000 pixels of line. At width 1 the area
    // equals the length.
    for (int i = 0; i < 400; ++i) zigzag.push_back({10.0 + i, i % 2 ? 10.0 : 990.0});
    TCoverage coverage = Draw({0, 0, 499, 999}, zigzag, 1);
    double length = 0;
    for (size_t i = 1; i < zigzag.size(); ++i) length += zigzag[i - 1].GetDistance(zigzag[i]);
    EXPECT_NEAR(coverage.Sum(), length, 0.01 * length);
}

TEST_F(Stroke, TheWorkBufferMustBeFree) {
    // Holds its half of the buffer until the end of the test, so a rasterizer that is otherwise
    // ready can not begin.
    z48PWorkBuffer half(z48PWorkBuffer::Half);
    EXPECT_FALSE(m_rasterizer.Begin({0, 0, 9, 9}));
    EXPECT_FALSE(m_rasterizer.Begin({0, 0, -1, 9}));
}
