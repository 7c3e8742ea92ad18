/*
 * Checks that a byte buffer holds its own copy of what it is given and ends up empty when there is
 * no source or no memory.
 */
#include "Engine/ApiImpl/Values/ByteBufferImpl.h"

#include <algorithm>

#include "tests/support/HeapRefusal.h"
#include "tests/support/TestPlatform.h"

using namespace z48Api;
using z48ApiImpl::CByteBufferImpl;

namespace {

using ApiByteBuffer = PlatformTest;

}  // namespace

TEST_F(ApiByteBuffer, HoldsACopy) {
    const uint8_t bytes[] = {1, 2, 3, 4};
    CByteBufferImpl buffer, other;
    EXPECT_EQ(buffer.GetData(), nullptr);
    EXPECT_EQ(buffer.Assign(bytes, 4), KNoError);
    // The source lies in the buffer's own memory, which therefore must not be released or
    // overwritten before the bytes 2, 3 and 4 are copied.
    EXPECT_EQ(buffer.Assign(buffer.GetData() + 1, 3), KNoError);  // a part of its own
    EXPECT_EQ(other.AssignFrom(buffer), KNoError);
    ASSERT_EQ(other.GetSize(), 3u);
    EXPECT_TRUE(std::equal(bytes + 1, bytes + 4, other.GetData()));
    EXPECT_EQ(other.Assign(nullptr, 3), KNoError);
    EXPECT_EQ(other.GetData(), nullptr);
    EXPECT_EQ(other.GetSize(), 0u);
}

TEST_F(ApiByteBuffer, IsEmptyWithoutMemory) {
    const uint8_t bytes[100] = {1};
    CByteBufferImpl buffer;
    // Gives the buffer something to lose: after the refusal the old byte must be gone too.
    buffer.Assign(bytes, 1);
    const HeapRefusal refusal;
    EXPECT_EQ(buffer.Assign(bytes, 100), KOutOfMemory);
    EXPECT_EQ(buffer.GetData(), nullptr);
    EXPECT_EQ(buffer.GetSize(), 0u);
}
