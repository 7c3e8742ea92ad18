#include "Platform/Core/BuffSystem.h"

#include <gtest/gtest.h>

#include <cstring>
#include <thread>

#include "tests/support/HeapRefusal.h"
#include "tests/support/TestPlatform.h"

namespace {
using WorkBuffer = PlatformTest;
using LockedBuffers = PlatformTest;
}  // namespace

TEST_F(WorkBuffer, IsLentWholeOrByHalves) {
    EXPECT_EQ(z48PWorkBuffer::GetSize(z48PWorkBuffer::Whole), 512u * 1024);
    {
        const z48PWorkBuffer upperLater(z48PWorkBuffer::Half);
        const uint8_t* lower = upperLater.Bytes().data();
        {
            const z48PWorkBuffer upper(z48PWorkBuffer::Half);
            EXPECT_EQ(upper.Bytes().data(), lower + 256 * 1024);
            EXPECT_TRUE(z48PWorkBuffer::Contains(lower + 512 * 1024 - 1));
            EXPECT_FALSE(z48PWorkBuffer::Contains(lower + 512 * 1024));
            EXPECT_FALSE(z48PWorkBuffer(z48PWorkBuffer::Half));
        }
        EXPECT_FALSE(z48PWorkBuffer(z48PWorkBuffer::Whole));
        EXPECT_FALSE(z48PWorkBuffer::Allocate(100));
        EXPECT_TRUE(z48PWorkBuffer(z48PWorkBuffer::Half));
    }
    EXPECT_EQ(z48PWorkBuffer(z48PWorkBuffer::Whole).Bytes().size(), 512u * 1024);
}

TEST_F(WorkBuffer, OfAWorkerComesWhenItIsAskedFor) {
    std::thread([] {
        EXPECT_FALSE(z48PWorkBuffer(z48PWorkBuffer::Whole));
        ASSERT_TRUE(z48Platform::CreateThreadData());
        {
            HeapRefusal refusal;
            EXPECT_FALSE(z48PWorkBuffer(z48PWorkBuffer::Whole));
        }
        EXPECT_EQ(z48PWorkBuffer(z48PWorkBuffer::Whole).Bytes().size(), 64u * 1024);
        z48Platform::DeleteThreadData();
    }).join();
}

TEST(BuffSystem, LendsAFixedNumberOfBuffers) {
    BuffSystem pool;
    ASSERT_TRUE(pool.Init(2, 8192, 1024, false));
    void* first = pool.Alloc(10);
    void* second = pool.Alloc(10);
    EXPECT_EQ(pool.Alloc(10), nullptr);
    pool.Free(first);
    pool.Free(second);
    EXPECT_EQ(pool.GetFreeCount(), 2u);
    EXPECT_EQ(pool.Alloc(10), second);
    EXPECT_EQ(pool.Alloc(10), first);
}

TEST(BuffSystem, GrowsBuffersAndKeepsTheirContents) {
    BuffSystem pool;
    ASSERT_TRUE(pool.Init(0, 8192, 1024, true));
    char* data = static_cast<char*>(pool.Alloc(8500));
    ASSERT_TRUE(data);
    EXPECT_EQ(pool.GetCapacity(), 9216u);
    std::strcpy(data, "kept");
    {
        HeapRefusal refusal;
        EXPECT_EQ(pool.Realloc(data, 20000), nullptr);
        EXPECT_EQ(pool.Alloc(1), nullptr);
    }
    data = static_cast<char*>(pool.Realloc(data, 20000));
    EXPECT_STREQ(data, "kept");
    EXPECT_EQ(pool.GetCapacity(), 20000u);
    pool.Free(data);
    EXPECT_EQ(pool.GetCount(), 1u);
}

TEST_F(LockedBuffers, KeepTheirContentsUntilASizeChanges) {
    z48PLockedBuffers buffers;
    EXPECT_EQ(buffers.GetMutex(4), nullptr);
    EXPECT_EQ(buffers.GetMutex(-1), nullptr);
    buffers.SetSizes({100, 0, 0, 50});
    buffers.GetBuffer(3)[49] = 7;
    EXPECT_TRUE(buffers.SetUsed(3, 50));
    EXPECT_FALSE(buffers.SetUsed(3, 51));
    buffers.SetSizes({100, 0, 0, 50});
    EXPECT_EQ(buffers.GetBuffer(3)[49], 7);
    EXPECT_EQ(buffers.GetUsed(3), 50u);
    buffers.SetSizes({100, 1, 0, 50});
    EXPECT_EQ(buffers.GetUsed(3), 0u);
    EXPECT_EQ(buffers.GetBuffer(1).size(), 1u);

    const z48PScopedLock lock(buffers, 1);
    std::thread([&] {
        EXPECT_TRUE(buffers.GetMutex(1)->IsLocked());
        EXPECT_FALSE(buffers.GetMutex(0)->IsLocked());
    }).join();
}
