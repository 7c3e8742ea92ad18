/*
 * Checks the list of colour scheme files against a temporary folder whose files come and go.
 * Reload fills the list by reading the folder anew, so changes on the disk show up after the next
 * call. It fails and logs the reason when there is no scheme or no folder, and even then one entry
 * remains, at index 0.
 */
#include "Engine/ColorSchemeRes/ListInstalledColorSchemes.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <filesystem>

#include "tests/support/PrintText.h"
#include "tests/support/TempFolder.h"
#include "tests/support/TestPlatform.h"

using InstalledColorSchemes = PlatformTest;

TEST_F(InstalledColorSchemes, ListsTheFilesOfTheFolder) {
    const TempFolder folder;
    CInstalledColorSchemesList schemes(z48ApiImpl::CStringImpl(z48PWString(z48PATextRef(folder.Path()))));
    const auto getNames = [&] {
        std::vector<std::string> names;
        for (const z48Api::IString& path : schemes) {
            names.push_back(std::filesystem::path(path.GetData()).filename().string());
        }
        return names;
    };
    EXPECT_FALSE(schemes.Reload());
    EXPECT_EQ(m_log.Count("No color schemes found in '" + folder.Path() + "/'!"), 1u);

    for (const char* name : {"night.lgd", "Zoo.lgd", "DEFAULT.lgd", "notes.txt"}) WriteFile(folder / name, "");
    EXPECT_TRUE(schemes.Reload());
    // Capitals sort before small letters. DEFAULT.lgd is left to GetDefault, and notes.txt has the
    // wrong ending.
    EXPECT_THAT(getNames(), testing::ElementsAre("", "Zoo.lgd", "night.lgd"));
    EXPECT_EQ(z48PAString(schemes.GetDefault()), z48PAString((folder / "DEFAULT.lgd").c_str()));

    std::filesystem::remove(folder / "Zoo.lgd");
    WriteFile(folder / "day.lgd", "");
    EXPECT_TRUE(schemes.Reload());
    EXPECT_THAT(getNames(), testing::ElementsAre("", "day.lgd", "night.lgd"));

    z48ApiImpl::CStringImpl path;
    EXPECT_EQ(schemes.Get(path, 1), z48Api::KNoError);
    EXPECT_EQ(path.Text(), schemes.Get(1)->GetData());
    // The two files follow the entry at 0 and fill 1 and 2, so 3 is the first index out of range.
    EXPECT_EQ(schemes.Get(path, 3), z48Api::KOutOfRange);
    EXPECT_EQ(schemes.Add(path), z48Api::KNotSupported);
}

TEST_F(InstalledColorSchemes, TellsOfAMissingFolder) {
    CInstalledColorSchemesList schemes(z48ApiImpl::CStringImpl(u"/no/such/folder"));
    EXPECT_FALSE(schemes.Reload());
    EXPECT_EQ(schemes.GetCount(), 1);
    EXPECT_EQ(m_log.Count("Invalid path with installed color scheme='/no/such/folder/'!"), 1u);
}
