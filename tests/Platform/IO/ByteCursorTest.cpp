/*
 * Checks that a cursor over bytes refuses to pass their end and that its failure is permanent.
 */
#include "Platform/IO/ByteCursor.h"

#include <gtest/gtest.h>

TEST(ByteCursor, ReadsUnalignedValuesAndStopsAtTheEnd) {
    const uint8_t bytes[] = {1, 2, 0, 0, 0, 9, 8, 7};
    z48PByteCursor cursor(bytes);
    EXPECT_EQ(cursor.Read<uint8_t>(), 1);
    EXPECT_EQ(cursor.Read<uint32_t>(), 2u);
    EXPECT_TRUE(cursor.Fits(3));
    EXPECT_FALSE(cursor.Fits(UINT64_MAX, 8));
    EXPECT_EQ(cursor.Read<uint32_t>(), 0u) << "only three bytes remain";
    EXPECT_FALSE(cursor.Ok());
    EXPECT_EQ(cursor.Read<uint8_t>(), 0) << "a failed cursor stays failed";
    EXPECT_FALSE(cursor.Seek(0));
}

TEST(ByteCursor, HugeSkipsDoNotWrap) {
    const uint8_t bytes[4] = {};
    z48PByteCursor cursor(bytes);
    cursor.Skip(2);
    // Added to position 2 without a check, this would wrap round to 1 and look valid; the cursor
    // must fail and stand at the end.
    EXPECT_FALSE(cursor.Skip(UINT64_MAX));
    EXPECT_TRUE(cursor.AtEnd());
}
