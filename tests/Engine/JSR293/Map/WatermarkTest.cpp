/*
 * Builds a new watermark for each row of a table of variants and ages, then compares its alpha and
 * visibility once the clock has moved on.
 */
#include "Engine/JSR293/Map/Watermark.h"

#include <gtest/gtest.h>

#include "Platform/Core/Platform.h"
#include "tests/support/TestClock.h"
#include "tests/support/TestPlatform.h"

namespace {

TEST(Watermark, FadesOrStaysByTheEdition) {
    // At 3500 ms half of the second from 3000 to 4000 is left, so 255 / 2 gives 127.
    const struct {
        uint32_t variant;
        int64_t ms;
        int alpha;
        // Compared with IsVisible(), which is false also for marks that stay at 255.
        bool isFading;
    } cases[] = {
        {0, 3000, 255, true},         {0, 3500, 127, true},         {0, 4000, 0, false},
        {0x100020, 9000, 255, false}, {0x400010, 9000, 255, false}, {0x100010, 9000, 0, false},
    };
    TestPlatform platform;
    TestClock clock;
    for (const auto& c : cases) {
        SCOPED_TRACE(testing::Message() << std::hex << c.variant << std::dec << " after " << c.ms);
        z48Platform::SetAppVariant(c.variant);
        CWatermark watermark;
        clock.AdvanceMs(c.ms);
        EXPECT_EQ(watermark.GetAlpha(), c.alpha);
        EXPECT_EQ(watermark.IsVisible(), c.isFading);
        watermark.SetEnabled(false);
        EXPECT_EQ(watermark.GetAlpha(), 0);
    }
}

}  // namespace
