/*
 * Checks the byte counts of the shared heap, its refusal of oversized products, and the swapping
 * of bytes. Other code may use that heap too, so counts are compared with the value at the start.
 */
#include "Platform/Core/Z48MemMgr.h"

#include <gtest/gtest.h>

#include <cstddef>
#include <thread>

#include "Platform/Core/Z48Std.h"

TEST(MemMgrConcurrent, CountsWhatIsInUse) {
    z48PMemMgr& heap = z48PMemMgr::Get();
    const size_t before = heap.GetCurrent();
    heap.ResetPeak();
    void* first = heap.Allocate(100);
    void* second = heap.AllocateZeroed(10, 20);
    ASSERT_TRUE(first && second);
    EXPECT_EQ(reinterpret_cast<uintptr_t>(first) % alignof(std::max_align_t), 0u);
    EXPECT_EQ(heap.GetCurrent(), before + 300);

    first = heap.Reallocate(first, 1000);
    EXPECT_EQ(heap.GetCurrent(), before + 1200);
    heap.AddExternal(500);
    heap.Free(first);
    // 1000 and 200 bytes plus 500 external ones make the peak of 1700; freeing both blocks leaves
    // 500.
    EXPECT_EQ(heap.GetPeak(), before + 1700);
    std::thread([&] { heap.Free(second); }).join();
    heap.Free(nullptr);
    EXPECT_EQ(heap.GetCurrent(), before + 500);
    heap.ResetPeak();
    // The peak restarts at the current use, not at zero.
    EXPECT_EQ(heap.GetPeak(), before + 500);
    heap.AddExternal(-500);
}

TEST(MemMgr, RefusesProductsThatDoNotFit) {
    EXPECT_EQ(z48PMemMgr::Get().AllocateZeroed(SIZE_MAX / 2, 3), nullptr);
}

TEST(MemMgr, SwapBytesReversesWholeElementsOnly) {
    uint8_t bytes[] = {1, 2, 3, 4, 5, 6, 7};
    // Seven bytes hold two elements of three; the seventh stays.
    z48PSwapBytes(bytes, sizeof bytes, 3);
    EXPECT_EQ(std::vector<uint8_t>(bytes, bytes + 7), (std::vector<uint8_t>{3, 2, 1, 6, 5, 4, 7}));
    z48PSwapBytes(bytes, sizeof bytes, 1);
    EXPECT_EQ(bytes[0], 3);
}
