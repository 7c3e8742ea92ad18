/*
 * Checks that a level outside 0 to 10 changes nothing: 11 and -1 leave the 10 set before them.
 */
#include "Sound/VolumeSettingsImpl.h"

#include <gtest/gtest.h>

TEST(VolumeSettings, IgnoresLevelsOutside) {
    z48ApiImpl::CVolumeSettingsImpl volume;
    EXPECT_EQ(volume.GetLevel(), 5);
    for (const int32_t level : {10, 11, -1}) volume.SetLevel(level);
    EXPECT_EQ(volume.GetLevel(), 10);
    volume.SetLevel(0);
    EXPECT_EQ(volume.GetLevel(), 0);
}
