#include "native/Map/OffscreenBitmap.h"

#include <gtest/gtest.h>

#include <algorithm>

TEST(OffscreenBitmap, HasRowsOfAnEvenWidthOrNoPixelsAtAll) {
    const struct {
        int32_t width, height, bytes;
    } kCases[] = {{5, 3, 36}, {4, 3, 24}, {-4, -3, 0}, {65536, 65536, 0}, {INT32_MAX, INT32_MAX, 0}};
    TBitmap bitmap(1, 1);
    for (const auto& [width, height, bytes] : kCases) {
        bitmap.Resize(width, height);
        EXPECT_EQ(bitmap.GetBufferSize(), bytes) << width;
        EXPECT_EQ(bitmap.Begin() != nullptr, bytes > 0) << width;
        std::fill_n(bitmap.Begin(), bytes, uint8_t{0});
    }
}
