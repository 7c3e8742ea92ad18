#include "Platform/Core/BlockAlloc.h"

#include <gtest/gtest.h>

#include <array>

#include "Platform/Core/Platform.h"
#include "tests/support/TestPlatform.h"

namespace {

constexpr size_t kBlock = 65536;

using BlockAlloc = PlatformTest;
using PAllocator = z48PBlockAllocMgr::PAllocator;
using TCurrentAllocator = z48PBlockAllocMgr::TCurrentAllocator;

size_t GetUse() {
    return z48PMemMgr::Get().GetCurrent();
}

}  // namespace

TEST_F(BlockAlloc, CarvesPiecesOutOfBlocks) {
    PAllocator allocator;
    uint8_t* first = static_cast<uint8_t*>(allocator.Alloc(3));
    EXPECT_EQ(allocator.Alloc(3), first + 16);
    EXPECT_EQ(allocator.GetFreeSpace(), kBlock - 32);
    EXPECT_TRUE(allocator.Alloc(kBlock));
    EXPECT_EQ(allocator.GetFreeSpace(), kBlock - 32);
    // The first block still has room and is found behind the full one.
    EXPECT_EQ(allocator.Alloc(kBlock - 32), first + 32);
    EXPECT_EQ(allocator.GetFreeSpace(), 0u);
    EXPECT_EQ(allocator.Alloc(SIZE_MAX), nullptr);
}

TEST_F(BlockAlloc, ReusesTheSmallestBlockThatFits) {
    PAllocator first;
    const void* small = first.Alloc(kBlock);
    const void* middle = first.Alloc(2 * kBlock);
    const void* large = first.Alloc(3 * kBlock);
    first.FreeAll();
    PAllocator second;
    EXPECT_EQ(second.Alloc(kBlock + 1), middle);
    EXPECT_EQ(second.Alloc(2 * kBlock + 1), large);
    EXPECT_EQ(second.Alloc(kBlock), small);
}

TEST_F(BlockAlloc, TrimGivesFreeBlocksBack) {
    z48PBlockAllocMgr& manager = *z48Platform::GetBlockAllocMgr();
    PAllocator used;
    used.Reserve(4 * kBlock);
    {
        PAllocator gone;
        EXPECT_EQ(gone.Reserve(10 * kBlock - 5), 10 * kBlock);
    }
    const size_t before = GetUse();
    manager.Trim(3.0f, 0);
    EXPECT_EQ(GetUse(), before);
    manager.Trim(0.3f, 13 * kBlock);
    EXPECT_EQ((before - GetUse()) / kBlock, 1u);
    manager.Trim(0.3f, 0);  // a free share of 1.2 blocks may stay
    EXPECT_EQ((before - GetUse()) / kBlock, 9u);
    manager.ReleaseFreeBlocks();
    EXPECT_EQ((before - GetUse()) / kBlock, 10u);
}

TEST_F(BlockAlloc, ABufferComesBeforeTheHeap) {
    alignas(16) std::array<uint8_t, 400> buffer;
    z48PBlockAllocMgr manager(buffer, 100);
    const auto isInBuffer = [&](const void* piece) { return piece >= buffer.begin() && piece < buffer.end(); };
    PAllocator first(&manager, false), second(&manager, false);
    EXPECT_TRUE(isInBuffer(first.Alloc(100)));
    const void* const place = second.Alloc(100);
    EXPECT_TRUE(isInBuffer(place));
    EXPECT_FALSE(isInBuffer(first.Alloc(120)));
    second.FreeAll();
    manager.Trim(0, 0);
    EXPECT_EQ(second.Alloc(100), place) << "it stays";
    second.FreeAll();
    EXPECT_LT(manager.GetBufferRest().size(), 130u);
    manager.ReleaseFreeBlocks();
    EXPECT_EQ(second.Alloc(130), place) << "a larger one";
}

TEST_F(BlockAlloc, ScopesNest) {
    PAllocator outer(true);
    PAllocator inner(false);
    EXPECT_EQ(z48Platform::BlockAlloc(1), nullptr);
    {
        const TCurrentAllocator outerScope(outer);
        {
            const TCurrentAllocator innerScope(inner);
            EXPECT_TRUE(z48Platform::BlockAlloc(1));
        }
        EXPECT_EQ(inner.GetFreeSpace(), kBlock - 16);
        EXPECT_TRUE(z48Platform::BlockAlloc(1));
        EXPECT_EQ(outer.GetFreeSpace(), kBlock - 16);
    }
    EXPECT_EQ(outer.GetFreeSpace(), 0u);
    EXPECT_EQ(z48Platform::BlockAlloc(1), nullptr);
}

TEST_F(BlockAlloc, StopsAtTheLimitAndReportsLeaks) {
    auto manager = std::make_unique<z48PBlockAllocMgr>(100, 250);
    PAllocator allocator(manager.get(), false);
    EXPECT_TRUE(allocator.Alloc(96));
    EXPECT_TRUE(allocator.Alloc(96));
    EXPECT_EQ(allocator.Alloc(96), nullptr);
    manager->ReportAllocStatus();
    EXPECT_EQ(m_log.Count("Total allocated chunks: 2 Size: 200"), 1u);
    manager.reset();
    EXPECT_EQ(m_log.Count("Block allocator leaks detected"), 1u);
}
