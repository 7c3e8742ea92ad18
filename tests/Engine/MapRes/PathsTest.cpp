/*
 * Checks how lines drawn on the map are listed, loaded and kept clear of labels. A CPathList holds
 * paths and asks them for their points in CullPaths, and a CPositionStreamPath fetches them piece
 * by piece from a track. TestTrack plays that track and counts the reads, so the expected numbers
 * build on each other from one step to the next. The view's visible area and altitude decide which
 * pieces are needed and how finely.
 */
#include "Engine/MapRes/Paths.h"

#include <gtest/gtest.h>

#include "Engine/ApiImpl/Values/CoordinatesImpl.h"
#include "Engine/ApiImpl/Values/LandmarkImpl.h"
#include "Engine/ApiImpl/Values/ListImpl.h"
#include "tests/support/Engine/TestMapView.h"
#include "tests/support/Engine/TestRenderer.h"

namespace {

using namespace z48ApiImpl;
using TPoints = CListImpl<z48Api::ICoordinates, CCoordinatesImpl>;

// Pieces of ten points, each 100 map units east of the one before.
class TestTrack : public ITrack {
public:
    int32_t GetChunkCount() override { return static_cast<int32_t>(boxes.size()); }
    const recti* GetChunkBox(int32_t chunk) override { return &boxes[chunk]; }
    bool GetChunkPoints(int32_t chunk, z48std::vector<vec2i>& points, bool endsOnly) override {
        ++reads;
        // Steps of 9 visit 0 and 9 only, so the ends of piece 1 are at 100 and 199.
        for (int32_t i = 0; i < 10; i += endsOnly ? 9 : 1) points.push_back({chunk * 100 + i * 11, 0});
        return !damaged;
    }
    void AddListener(ITrackListener& added) override { listener = &added; }
    void RemoveListener(ITrackListener&) override { listener = nullptr; }

    std::vector<recti> boxes = {{0, 0, 99, 1}, {100, 0, 199, 1}, {200, 0, 299, 1}};
    ITrackListener* listener = nullptr;
    int32_t reads = 0;
    bool damaged = false;
};

class Paths : public RendererTest {
protected:
    TestMapView m_view{&m_renderer};
};

TEST_F(Paths, MapPointsAreRounded) {
    // Longitude becomes x and latitude y, in steps of 0.00001 degrees. 46.8612345 is 4686123.45
    // steps and goes down, while half a step goes away from zero on either side.
    EXPECT_EQ(GeoCoordinatesToVec2i(CCoordinatesImpl(46.8612345, 0.000005)), vec2i(1, 4686123));
    EXPECT_EQ(GeoCoordinatesToVec2i(CCoordinatesImpl(-46.8612355, -0.000005)), vec2i(-1, -4686124));
}

TEST_F(Paths, ListHoldsEachOnce) {
    CPathList list;
    CCoordinatesPath path(TPoints(), nullptr), other(TPoints(), nullptr);
    EXPECT_EQ(list.Add(path, 5, 6), z48Api::KNoError);
    EXPECT_EQ(list.Add(path, 7, 8), z48Api::KAlreadyExists);
    EXPECT_EQ(list.Add(other, 0, 0), z48Api::KNoError);
    // The refused second Add has not changed the colours.
    EXPECT_EQ(list.GetOuterColour(0), 5u);
    EXPECT_EQ(list.GetInnerColour(0), 6u);
    EXPECT_EQ(list.Remove(5), z48Api::KNotFound);
    EXPECT_EQ(list.Remove(0), z48Api::KNoError);
    EXPECT_FALSE(list.Contains(path));
    // The other path has moved up into the free place.
    EXPECT_EQ(list.GetPath(0), &other);
    EXPECT_TRUE(list.CullPaths(m_view));
}

TEST_F(Paths, TracksAreLoadedWhereTheyAreSeen) {
    TestTrack track;
    CPositionStreamPath path(track);
    CPathList list;
    list.Add(path, 0, 0);
    m_view.visible = {0, 0, 150, 10};
    // The view reaches x = 150 and so touches two pieces. They are read in the first frame and
    // kept for the next two.
    for (int32_t frame = 0; frame < 3; ++frame) ASSERT_TRUE(list.CullPaths(m_view));
    EXPECT_EQ(track.reads, 2);
    // Far away the ends are enough, which are there already. Nearer, the points are needed again.
    m_view.altitude = 20000;
    ASSERT_TRUE(list.CullPaths(m_view));
    EXPECT_EQ(track.reads, 2);
    m_view.altitude = 1000;
    ASSERT_TRUE(list.CullPaths(m_view));
    EXPECT_EQ(track.reads, 4);
    // One has left the view, and one has come.
    m_view.visible = {120, 0, 250, 10};
    ASSERT_TRUE(list.CullPaths(m_view));
    EXPECT_EQ(track.reads, 5);

    const uint32_t revision = list.GetRevision();
    // Three notices before the next frame cost one read together, although two pieces are in view.
    for (int32_t position = 0; position < 3; ++position) track.listener->OnTrackChanged();
    EXPECT_GT(list.GetRevision(), revision);
    ASSERT_TRUE(list.CullPaths(m_view));
    EXPECT_EQ(track.reads, 6);

    track.damaged = true;
    // The first piece was dropped when it left the view, so it has to be read again, and now that
    // fails.
    m_view.visible = {0, 0, 250, 10};
    EXPECT_FALSE(list.CullPaths(m_view));
    EXPECT_EQ(m_log.Count("Error accessing path link"), 1u);
}

TEST_F(Paths, WaypointsKeepLabelsAway) {
    CListImpl<z48Api::ILandmark, CLandmarkImpl> waypoints;
    // Latitude comes first: 0.001 and 0.002 degrees are the map point (200, 100), with 24 kept
    // free on each side.
    waypoints.AddNew()->SetQualifiedCoordinates(CQualifiedCoordinatesImpl(CCoordinatesImpl(0.001, 0.002)));
    CCoordinatesPath path(TPoints(), &waypoints);
    path.AddWaypointRects(m_view);
    ASSERT_EQ(m_view.withoutLabels.size(), 1u);
    EXPECT_EQ(m_view.withoutLabels[0], recti(200 - 24, 100 - 24, 200 + 24, 100 + 24));
}

}  // namespace
