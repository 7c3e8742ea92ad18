#include "Engine/ApiImpl/Values/GeographicAreaImpl.h"

#include <vector>

#include "Engine/ApiImpl/Values/ListImpl.h"
#include "tests/support/StreamForm.h"
#include "tests/support/TestApiValues.h"

using namespace z48Api;
using namespace z48ApiImpl;

namespace {

using TPlaces = CListImpl<ICoordinates, CCoordinatesImpl>;

CPolygonGeographicArea Polygon(std::initializer_list<CCoordinatesImpl> corners) {
    TPlaces list;
    for (const CCoordinatesImpl& corner : corners) list.Add(corner);
    return CPolygonGeographicArea(list);
}

const CCoordinatesImpl kA(0, 0), kB(0, 4), kC(3, 0);

}  // namespace

TEST(ApiArea, Contains) {
    const CCircleGeographicArea circle(CCoordinatesImpl(0, 0), 111258);  // a degree
    const CRectangleGeographicArea rectangle(CCoordinatesImpl(10, 20), CCoordinatesImpl(0, 30));
    const CPolygonGeographicArea triangle = Polygon({kA, kB, kC});
    const struct {
        const IGeographicArea& area;
        double latitude, longitude;
        bool expected;
    } cases[] = {
        {circle, 0.7, 0.7, true},       {circle, 0.8, 0.8, false},
        {circle, 0, 1, true},           {rectangle, 0, 20, true},
        {rectangle, 10, 30, true},      {rectangle, 5, 25, true},
        {rectangle, 5, 19.9999, false}, {triangle, 1, 1, true},
        {triangle, 2, 3, false},        {CPolygonGeographicArea(), 0, 0, false},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(c.area.Contains(TestCoordinates(c.latitude, c.longitude)), c.expected)
            << static_cast<int>(c.area.GetType()) << ": " << c.latitude << ' ' << c.longitude;
    }
}

TEST(ApiArea, BoundsAndCentre) {
    CRectangleGeographicArea bounds;
    CCoordinatesImpl center;

    CRectangleGeographicArea rectangle;
    rectangle.SetBounds(1, 2, 3, 4);
    EXPECT_EQ(rectangle.GetFirstCorner(), CCoordinatesImpl(2, 3));
    EXPECT_EQ(rectangle.GetSecondCorner(), CCoordinatesImpl(1, 4));
    rectangle.GetCenter(center);
    EXPECT_EQ(center, CCoordinatesImpl(1.5, 3.5));

    // Toward the pole a circle reaches over more degrees of longitude, but not without end.
    CCircleGeographicArea(CCoordinatesImpl(80, 10, 7), 111258).GetBoundingRectangle(bounds);
    EXPECT_EQ(bounds.GetFirstCorner(), CCoordinatesImpl(81, 10 - 1 / 0.34, 7));
    EXPECT_EQ(bounds.GetSecondCorner(), CCoordinatesImpl(79, 10 + 1 / 0.34, 7));

    const CPolygonGeographicArea triangle = Polygon({kA, kB, kC});
    triangle.GetBoundingRectangle(bounds = {});
    EXPECT_TRUE(bounds.IsEqual(CRectangleGeographicArea(CCoordinatesImpl(3, 0), CCoordinatesImpl(0, 4))));
    triangle.GetCenter(center);
    EXPECT_TRUE(center.IsEqual(CCoordinatesImpl(1, 4 / 3.0)));
    Polygon({kB, kC}).GetCenter(center);
    EXPECT_EQ(center, CCoordinatesImpl(0, 0));
}

TEST(ApiArea, Equality) {
    const CPolygonGeographicArea triangle = Polygon({kA, kB, kC});
    const CRectangleGeographicArea rectangle(kC, kB);
    const CCircleGeographicArea circle(kA, 1000);
    const struct {
        const IGeographicArea &a, &b;
        bool expected;
    } cases[] = {
        {triangle, Polygon({kB, kC, kA}), true},
        {triangle, Polygon({kC, kA, kB}), true},
        {triangle, Polygon({kA, kC, kB}), false},
        {triangle, Polygon({kA, kB}), false},
        {triangle, Polygon({kA, kB, CCoordinatesImpl(3, 0, 100)}), false},
        {CPolygonGeographicArea(), CPolygonGeographicArea(), false},
        {rectangle, CRectangleGeographicArea(kC, kB), true},
        {rectangle, CRectangleGeographicArea(kC, kA), false},
        {rectangle, triangle, false},  // though its bounds are the same
        {circle, CCircleGeographicArea(kA, 1000), true},
        {circle, CCircleGeographicArea(kA, 1001), false},
        {circle, CRectangleGeographicArea(circle), false},
    };
    for (size_t i = 0; i < std::size(cases); ++i) {
        EXPECT_EQ(cases[i].a.IsEqual(cases[i].b), cases[i].expected) << i;
        EXPECT_EQ(cases[i].b.IsEqual(cases[i].a), cases[i].expected) << i;
    }
}

TEST(ApiArea, VerticesAreAddedToTheList) {
    TPlaces list;
    list.Add(kC);
    EXPECT_EQ(CPolygonGeographicArea(Polygon({kA, kB, kC})).GetVertices(list), KNoError);
    ASSERT_EQ(list.GetCount(), 4);
    EXPECT_EQ(CCoordinatesImpl(*list.Get(2)), kB);
}

TEST(ApiArea, StreamForm) {
    const CCircleGeographicArea circle(kB, 0x12345);
    const TBytes form = {0, 0, 0, 0, 0x00, 0x5A, 0x62, 0x02, 0, 0, 0, 0, 0x45, 0x23, 0x01, 0};
    EXPECT_EQ(StreamFormOf(circle), form);
    EXPECT_TRUE(FromStreamForm<CCircleGeographicArea>(form).IsEqual(circle));

    const CRectangleGeographicArea rectangle(kC, kB);
    const TBytes corners = StreamFormOf(rectangle);
    EXPECT_EQ(corners.size(), 24u);
    EXPECT_TRUE(FromStreamForm<CRectangleGeographicArea>(corners).IsEqual(rectangle));

    const CPolygonGeographicArea triangle = Polygon({kA, kB, kC});
    TBytes points = StreamFormOf(triangle);
    EXPECT_EQ(points.size(), 52u);
    EXPECT_EQ(points[4 + 16 + 7], 0x40);  // the longitude of the second corner comes first
    EXPECT_TRUE(FromStreamForm<CPolygonGeographicArea>(points).IsEqual(triangle));

    // Counts that the data can't hold.
    for (const uint8_t top : {0x7F, 0xFF}) {
        points[3] = top;
        z48PBinMem stream(points.data(), static_cast<uint32_t>(points.size()));
        EXPECT_FALSE(CPolygonGeographicArea().ReadFromStream(stream));
    }
}
