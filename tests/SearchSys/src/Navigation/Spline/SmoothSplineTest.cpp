// The smooth curve along the route, and the position that moves on it.
#include "SearchSys/src/Navigation/Spline/SmoothSpline.h"

#include "SearchSys/src/Common/imc_WGS84Utils.h"
#include "tests/support/TestPlatform.h"

namespace {

// In metres, eastward and southward from somewhere on the equator.
z48std::vector<TRSPPoint> MakeChain(std::initializer_list<vec2d> metres, int32_t firstId = 100) {
    z48std::vector<TRSPPoint> points;
    for (const vec2d& point : metres) {
        // A map unit is 1.1132 metres at the equator. The added half rounds to the nearest one:
        // 100 metres are 89.8 units and become 90. The ids count on from firstId.
        points.push_back({vec2i(point / 1.1132 + vec2d(0.5, 0.5)), firstId + static_cast<int32_t>(points.size())});
    }
    return points;
}

class SmoothSpline : public PlatformTest {
protected:
    CWGS84Utils m_distances;
    CSmoothSpline m_spline;
    z48std::vector<vec2d> m_points;
};

TEST_F(SmoothSpline, TwoPointsMakeAStraightLine) {
    ASSERT_TRUE(m_spline.ComputeSpline(MakeChain({{0, 0}, {100, 0}}), m_distances));
    // A quarter of the first segment, 25 metres from the start.
    ASSERT_TRUE(m_spline.MatchPointOnSpline({0, 0.25}));
    const auto place = m_spline.MoveOnSpline(50, false);
    ASSERT_TRUE(place);
    EXPECT_NEAR(place->point.x, 75 / 1.1132, 0.5);
    EXPECT_NEAR(place->heading, 90, 0.01);
    EXPECT_FALSE(m_spline.MoveOnSpline(80, false)) << "beyond the end";
    // Both moves start from the matched 25 metres, as moving doesn't change the position: 25 + 80
    // = 105.
    EXPECT_NEAR(m_spline.MoveOnSpline(80, true)->point.x, 105 / 1.1132, 0.5) << "goes on as it ended";
}

TEST_F(SmoothSpline, RoundsCornersWithoutCuttingThem) {
    ASSERT_TRUE(m_spline.ComputeSpline(MakeChain({{0, 0}, {100, 0}, {100, 100}, {180, 160}, {300, 160}}), m_distances));
    ASSERT_TRUE(m_spline.ExportSmoothGPSPoints(m_points, 0, CSmoothSpline::kLastPoint, CSmoothSpline::kNoLimit));
    // The pieces are 100, 100, 100 and 120 metres long, which makes 421 points with both ends.
    EXPECT_NEAR(static_cast<double>(m_points.size()), 421, 3) << "one for each metre";
    double nearest = 1000, sharpest = 0;
    for (size_t i = 1; i + 1 < m_points.size(); ++i) {
        // The first corner, at 100 metres, in map units.
        nearest = std::min(nearest, m_points[i].GetDistance(vec2d(90, 0)));
        const vec2d before = m_points[i] - m_points[i - 1], after = m_points[i + 1] - m_points[i];
        // The angle between two successive steps, whichever way the curve bends.
        sharpest = std::max(sharpest, std::abs(std::atan2(before.Cross(after), before.Dot(after))));
    }
    EXPECT_LT(nearest, 3) << "of the corner";
    EXPECT_LT(sharpest, 0.8) << "radians from one metre to the next";
}

TEST_F(SmoothSpline, ThePositionSurvivesANewCurve) {
    const auto chain = MakeChain({{0, 0}, {100, 0}, {200, 30}, {300, 30}, {400, 0}});
    ASSERT_TRUE(m_spline.ComputeSpline(chain, m_distances));
    ASSERT_TRUE(m_spline.MatchPointOnSpline({2, 0.3}));
    const vec2d before = m_spline.GetCurrentPoint()->point;
    // The first point is dropped, as when a link lies behind. The others keep their ids, by which
    // the position is found again: segment 2 is now segment 1, with the same fraction.
    ASSERT_TRUE(m_spline.ComputeSpline(std::span(chain).subspan(1), m_distances));
    EXPECT_LT(m_spline.GetCurrentPoint()->point.GetDistance(before), 1);
    const auto place = m_spline.PositionToSegment();
    ASSERT_TRUE(place);
    EXPECT_EQ(place->segment, 1u);
    EXPECT_NEAR(place->fraction, 0.3, 0.01);
    // Seven tenths of this segment and three of the next, about 70 and 31 metres.
    EXPECT_NEAR(m_spline.GetDistanceTo({2, 0.3}), 100, 5);

    // Ids from 500 on share no point with the old chain, so the position can't be carried over.
    ASSERT_TRUE(m_spline.ComputeSpline(MakeChain({{0, 0}, {100, 0}}, 500), m_distances));
    EXPECT_FALSE(m_spline.HasPosition()) << "another road";
}

TEST_F(SmoothSpline, ExportsOneEndOnly) {
    ASSERT_TRUE(m_spline.ComputeSpline(MakeChain({{0, 0}, {150, 0}, {300, 5}}), m_distances));
    ASSERT_TRUE(m_spline.ExportSmoothGPSPoints(m_points, 0, 2, 100));
    EXPECT_EQ(m_points.size(), 100u);
    EXPECT_NEAR(m_points.front().x, 0, 1);
    // A negative limit counts from the end: the last hundred metres, and the end point on top.
    ASSERT_TRUE(m_spline.ExportSmoothGPSPoints(m_points, 0, 2, -100));
    EXPECT_NEAR(static_cast<double>(m_points.size()), 101, 1);
    EXPECT_NEAR(m_points.back().x, 300 / 1.1132, 1) << "with the end itself";
}

TEST_F(SmoothSpline, RefusesWhatIsNoLine) {
    EXPECT_FALSE(m_spline.ComputeSpline(MakeChain({{0, 0}}), m_distances));
    // Two points in one place have no length and no direction.
    EXPECT_FALSE(m_spline.ComputeSpline(MakeChain({{0, 0}, {0, 0}}), m_distances));
    // The refused chains leave no curve, so there is nothing to match with.
    EXPECT_FALSE(m_spline.MatchPointOnSpline({0, 0}));
    EXPECT_FALSE(m_spline.GetCurrentPoint());
}

}  // namespace
