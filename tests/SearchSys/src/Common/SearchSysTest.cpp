/*
 * Checks what the one CSearchSys instance keeps between searches: work buffers for each map id,
 * and the last route. Create has to come before GetInstance can give an object, and after Destroy
 * it gives null again. The tests hold references into the instance, so they also show that its
 * parts stay where they are while it is used.
 */
#include "SearchSys/src/Common/SearchSys.h"

#include <gtest/gtest.h>

#include "SearchSys/src/Routing/StoredRoute.h"
#include "tests/support/HeapRefusal.h"
#include "tests/support/TestPlatform.h"

namespace {

class SearchSys : public PlatformTest {};

TEST_F(SearchSys, KeepsBuffersForEachMap) {
    CSearchSys::Create();
    CSearchSys& search = *CSearchSys::GetInstance();
    CSearchSys::TWorkBuffers& buffers = search.GetWorkBuffers(7);
    EXPECT_NE(&search.GetWorkBuffers(8), &buffers);
    // Asking for map 8 in between must not have moved or replaced the buffers of map 7.
    EXPECT_EQ(&search.GetWorkBuffers(7), &buffers);

    CAlgorithmsBuffer& work = buffers.search;
    work.InitBuffer(CAlgorithmsBuffer::EBUF_DATA, 1000);
    const std::span<uint8_t> data = work.GetBuffer(CAlgorithmsBuffer::EBUF_DATA);
    EXPECT_EQ(data.size(), 1024u);
    // The 1024 bytes there already are enough for 1000, so the same storage stays.
    work.InitBuffer(CAlgorithmsBuffer::EBUF_DATA, 1000);
    EXPECT_EQ(work.GetBuffer(CAlgorithmsBuffer::EBUF_DATA).data(), data.data());
    work.InitBuffer(CAlgorithmsBuffer::EBUF_AUX, 1000);
    EXPECT_EQ(work.GetBuffer(CAlgorithmsBuffer::EBUF_AUX).size(), 1000u);
    {
        HeapRefusal refusal;
        // 5000 bytes need new storage. When that is refused, the old buffer is gone too and an
        // empty one remains, with no exception.
        work.InitBuffer(CAlgorithmsBuffer::EBUF_DATA, 5000);
    }
    EXPECT_TRUE(work.GetBuffer(CAlgorithmsBuffer::EBUF_DATA).empty());
    CSearchSys::Destroy();
    EXPECT_EQ(CSearchSys::GetInstance(), nullptr);
}

TEST_F(SearchSys, KeepsTheLastRoute) {
    for (int64_t granted = 0; granted < 2; ++granted) {
        HeapRefusal refusal(granted);
        // With either budget Create has to fail as a whole: it throws, and no half-made instance
        // stays behind.
        EXPECT_THROW(CSearchSys::Create(), std::bad_alloc);
    }
    EXPECT_EQ(CSearchSys::GetInstance(), nullptr);
    CSearchSys::Create();
    CSearchSys& search = *CSearchSys::GetInstance();
    TStoredRoute& route = search.GetStoredRoute();
    // These values differ from those of a fresh route, so the checks after the reset can tell that
    // each was put back.
    route.key = 12;
    route.links.resize(3);
    route.result.currentTurn = 1;
    route.info.usesTraffic = false;
    EXPECT_TRUE(route.waypoints.InsertWaypoint(CBaseWaypoint(), 0));
    search.ResetSharedRoute();
    EXPECT_EQ(route.key, 0u);
    EXPECT_TRUE(route.links.empty());
    EXPECT_EQ(route.result.currentTurn, -1);
    EXPECT_TRUE(route.info.usesTraffic);
    EXPECT_EQ(route.waypoints.GetCount(), 0);
    CSearchSys::Destroy();
}

}  // namespace
