/*
 * Checks that log calls format their arguments and reach standard error as level letter, tag and
 * text.
 */
#include "host/AndroidLog.h"

#include <gtest/gtest.h>

TEST(AndroidLog, WritesLinesToStandardError) {
    testing::internal::CaptureStderr();
    __android_log_print(ANDROID_LOG_INFO, "Tag", "%d%%", 100);
    __android_log_print(ANDROID_LOG_ERROR, "Tag", "%s", "gone");
    EXPECT_EQ(testing::internal::GetCapturedStderr(), "I/Tag: 100%\nE/Tag: gone\n");
}
