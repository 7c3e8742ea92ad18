#include "Platform/Z48MemMgr.h"

#include <gtest/gtest.h>

#include "Platform/Z48Std.h"

TEST(MemMgr, CountsWhatIsInUse) {
    z48PMemMgr heap;
    void* first = heap.Allocate(100);
    void* second = heap.AllocateZeroed(10, 20);
    ASSERT_TRUE(first && second);
    EXPECT_EQ(reinterpret_cast<uintptr_t>(first) % 16, 0u);
    EXPECT_EQ(heap.GetCurrent(), 300u);

    first = heap.Reallocate(first, 1000);
    EXPECT_EQ(heap.GetCurrent(), 1200u);
    heap.AddExternal(500);
    heap.Free(first);
    heap.Free(second);
    heap.Free(nullptr);
    EXPECT_EQ(heap.GetCurrent(), 500u);
    EXPECT_EQ(heap.GetPeak(), 1700u);
    heap.ResetPeak();
    EXPECT_EQ(heap.GetPeak(), 500u);
}

TEST(MemMgr, RefusesProductsThatDoNotFit) {
    EXPECT_EQ(z48PMemMgr::Get().AllocateZeroed(SIZE_MAX / 2, 3), nullptr);
}

TEST(MemMgr, SwapBytesReversesWholeElementsOnly) {
    uint8_t bytes[] = {1, 2, 3, 4, 5, 6, 7};
    z48PSwapBytes(bytes, sizeof bytes, 3);
    EXPECT_EQ(std::vector<uint8_t>(bytes, bytes + 7), (std::vector<uint8_t>{3, 2, 1, 6, 5, 4, 7}));
    z48PSwapBytes(bytes, sizeof bytes, 1);
    EXPECT_EQ(bytes[0], 3);
}
