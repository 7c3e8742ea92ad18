/*
 * Compares table-driven trigonometry with the standard library over more than two full turns, then
 * checks the text that a destroyed emulator leaves behind. That text goes to a relative file name,
 * so the test moves into a temporary folder first and leaves it again before the folder goes.
 */
#include "Platform/Geometry/TrigEmulator.h"

#include <gtest/gtest.h>

#include <cmath>
#include <filesystem>
#include <fstream>
#include <limits>

#include "tests/support/TempFolder.h"

TEST(TrigEmulator, TablesFollowTheLibrary) {
    const TempFolder folder;
    const std::filesystem::path previous = std::filesystem::current_path();
    std::filesystem::current_path(folder.Path());
    {
        CTrigEmulator emulator(~0u, 3600);
        ASSERT_TRUE(emulator.BuildTables());
        // Starting from -7, this step comes within about 0.0007 of zero but never hits it, so the
        // division by std::tan(x) below stays defined.
        for (double x = -7; x <= 7; x += 0.0137) {
            EXPECT_NEAR(emulator.Sin(x, true), std::sin(x), 1e-5) << x;
            EXPECT_NEAR(emulator.Cos(x, true), std::cos(x), 1e-5) << x;
            EXPECT_NEAR(emulator.Sin(x, false), std::sin(x), 2e-3) << x;
            // A ratio is compared because tangents near a pole grow too large for one absolute
            // tolerance.
            EXPECT_NEAR(emulator.Tan(x, true) / std::tan(x), 1, 3e-3) << x;
            EXPECT_NEAR(emulator.ATan(x, true), std::atan(x), 1e-3) << x;
            const double s = std::sin(x), c = std::cos(x);
            EXPECT_NEAR(emulator.ATan2(s, c, true), std::atan2(s, c), 1e-2) << x;
            EXPECT_NEAR(emulator.ASin(s, true), std::asin(s), 1e-2) << x;
            EXPECT_NEAR(emulator.ACos(static_cast<float>(s), true), std::acos(s), 1e-2) << x;
        }
        EXPECT_EQ(emulator.ASin(1.5, false), 2147483647.0);
        EXPECT_EQ(emulator.ACos(-1.5f, false), 2147483648.0f);
        EXPECT_EQ(emulator.Sin(std::numeric_limits<double>::infinity(), true), 2147483647.0);
    }
    { CTrigEmulator unused(0, 360); }
    std::string written;
    // The text holds no zero character, so this delimiter reads the whole file at once.
    std::getline(std::ifstream("trigonometry_output.txt"), written, '\0');
    std::filesystem::current_path(previous);
    EXPECT_EQ(written,
              "Destroying CTrigEmulator objectNo of sinuses: 0No of cosines: 0No of arcsinuses: 0No of arccosines: 0"
              "No of tangent: 0No of arctangent: 0No of arctangent2: 0");
}
