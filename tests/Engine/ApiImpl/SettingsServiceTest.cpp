/*
 * Checks the settings service against the text of its ini file: which lines it writes, how it
 * reads the lines of others, and when it writes. Changes stay in memory until Flush, the
 * destructor or the host's timer brings them to the file. Only keys that were set here replace
 * what the file holds by then, and several tests rewrite the file behind the service's back to
 * prove it. Storage that is full, missing or late and refused memory must not cost a setting.
 */
#include "Engine/ApiImpl/SettingsService.h"

#include <gmock/gmock.h>

#include <filesystem>

#include "Platform/Core/Platform.h"
#include "Platform/Core/System.h"
#include "Platform/Text/StringImpl.h"
#include "tests/support/HeapRefusal.h"
#include "tests/support/TempFolder.h"
#include "tests/support/TestHost.h"
#include "tests/support/TestPlatform.h"
#include "tests/support/TestVolume.h"

namespace {

using TText = z48ApiImpl::CStringImpl;

class SettingsService : public PlatformTest {
protected:
    // A service that is created without a path puts its default.ini below this base path, so the
    // path has to be set before a test creates one.
    SettingsService() {
        z48Platform::GetSystem()->SetAppResBasePaths(z48PWString(z48PATextRef(m_folder.Path())), nullptr);
    }
    // The default is "-", so that a missing key can be told from one with an empty value.
    std::string GetString(CSettingsService& settings, const char16_t* key) {
        TText value;
        return z48PAString(settings.GetString(TText(key), TText(u"-"), value).GetData()).c_str();
    }

    TestHost m_host;
    TempFolder m_folder;
    const std::string m_file = m_folder / "default.ini";
};

TEST_F(SettingsService, KeepsValuesOfEveryKind) {
    {
        // Nothing calls Flush here: the file is written when the service goes out of scope at the
        // end of the block.
        CSettingsService settings;
        EXPECT_EQ(ReadFile(m_file), "");
        settings.SetInt(TText(u"maxMapTiles"), -7);
        settings.SetDouble(TText(u"scale"), 1.5);
        settings.SetSection(TText(u"Voice"));
        settings.SetBoolean(TText(u"on"), true);
        settings.SetString(TText(u"name"), TText(u"Jürgen\r\nx"));
        // A key with an equals sign or with a bracket in front could not be read back from its
        // line, so neither entry is kept. In the value above, the line break becomes two spaces
        // for the same reason.
        settings.SetString(TText(u"a=b"), TText(u"lost"));
        settings.SetString(TText(u"[c"), TText(u"lost"));
    }
    EXPECT_EQ(ReadFile(m_file),
              "[DEFAULT]\r\nMAXMAPTILES=-7\r\nSCALE=1.500000\r\n\r\n[VOICE]\r\nNAME=Jürgen  x\r\nON=true\r\n");
    CSettingsService settings;
    EXPECT_EQ(settings.GetInt(TText(u"MAXmapTILES"), 3), -7);
    EXPECT_EQ(settings.GetDouble(TText(u"scale"), 3), 1.5);
    // The name is in the section VOICE, while a new service looks in the default one, so the
    // caller's 3 comes back.
    EXPECT_EQ(settings.GetInt(TText(u"name"), 3), 3);
    settings.SetSection(TText(u"voice"));
    EXPECT_TRUE(settings.GetBoolean(TText(u"on"), false));
    EXPECT_EQ(GetString(settings, u"name"), "Jürgen  x");
    settings.SetDefaultSection();
    EXPECT_EQ(settings.GetInt(TText(u"maxMapTiles"), 3), -7);
}

// Whoever writes the file by hand may do it in many ways, and finds all lines again.
TEST_F(SettingsService, ReadsFilesOfOthers) {
    // Any kind of line end is accepted, and blanks around a section name or before a key are
    // dropped. The [DEFAULT] sections are joined and the last A wins, but [Default] remains a
    // section of its own.
    WriteFile(
        m_file,
        "first=1\n[Default]\rA=1\r\n\r\n  [DEFAULT]  \n A=2\nA=3\nKEY = 5\nabc\n;x\nOFF=0\nNO=no\n[DEFAULT]\nZ=\n");
    CSettingsService settings;
    EXPECT_EQ(GetString(settings, u"a"), "3");
    EXPECT_EQ(GetString(settings, u"key"), "-");
    // Blanks beside the equals sign belong to the key and the value, so the key here is "KEY " and
    // the value " 5".
    EXPECT_EQ(GetString(settings, u"key "), " 5");
    EXPECT_EQ(GetString(settings, u"z"), "");
    // The defaults are the opposite of the expected answers, so a value that was not found would
    // show. The text 0 is false, while the word no counts as true.
    EXPECT_FALSE(settings.GetBoolean(TText(u"off"), true));
    EXPECT_TRUE(settings.GetBoolean(TText(u"no"), false));
    settings.SetInt(TText(u"a"), 4);
    settings.Flush();
    // Sections and keys come out sorted by character code, capitals before small letters. A line
    // without an equals sign is written as both key and value, so abc becomes abc=abc.
    EXPECT_EQ(ReadFile(m_file),
              "\r\nfirst=1\r\n\r\n[DEFAULT]\r\n;x=;x\r\nA=4\r\nKEY = 5\r\nNO=no\r\nOFF=0\r\nZ=\r\nabc=abc\r\n\r\n"
              "[Default]\r\nA=1\r\n");
}

TEST_F(SettingsService, WritesTenSecondsAfterTheLastAccess) {
    CSettingsService settings;
    settings.SetInt(TText(u"a"), 1);
    m_host.Tick(9000);
    // Reading counts as an access and starts the ten seconds anew. That is why nothing is written
    // after 18 seconds in all, but only 10 seconds after this line.
    EXPECT_EQ(settings.GetInt(TText(u"a"), 0), 1);
    m_host.Tick(9000);
    EXPECT_EQ(ReadFile(m_file), "");
    m_host.Tick(1000);
    EXPECT_EQ(ReadFile(m_file), "[DEFAULT]\r\nA=1\r\n");
    // Changes by others count from the next access on.
    WriteFile(m_file, "[DEFAULT]\r\nA=2\r\n");
    EXPECT_EQ(settings.GetInt(TText(u"a"), 0), 2);
}

TEST_F(SettingsService, KeepsWhatCannotBeWritten) {
    TestVolume volume(64 * 1024);
    if (!volume) GTEST_SKIP() << volume.Reason();
    const std::string file = volume / "a.ini";
    WriteFile(file, "[DEFAULT]\r\nA=1\r\n");
    const TText path{z48PWString(z48PATextRef(file))};
    CSettingsService settings(&path);
    volume.Fill();
    settings.SetInt(TText(u"a"), 2);
    // There is no room to write, so the old file has to survive whole and the change has to wait
    // in memory.
    settings.Flush();
    EXPECT_EQ(ReadFile(file), "[DEFAULT]\r\nA=1\r\n");
    EXPECT_EQ(settings.GetInt(TText(u"a"), 0), 2);
    // Gives the space back, and the next Flush writes the change that was kept.
    std::remove((volume / "filling").c_str());
    settings.Flush();
    EXPECT_EQ(ReadFile(file), "[DEFAULT]\r\nA=2\r\n");
}

TEST_F(SettingsService, AnotherCardGetsOnlyTheChanges) {
    WriteFile(m_file, "[DEFAULT]\r\nA=1\r\nB=1\r\n");
    CSettingsService settings;
    settings.SetInt(TText(u"a"), 2);
    // The service has read B as 1 but never set it, so the other value stays. A was set and is put
    // into the new file.
    WriteFile(m_file, "[DEFAULT]\r\nB=another\r\n");
    settings.Flush();
    EXPECT_EQ(ReadFile(m_file), "[DEFAULT]\r\nA=2\r\nB=another\r\n");
}

TEST_F(SettingsService, TakesOverAFileThatAppearsLater) {
    const TText path{z48PWString(z48PATextRef(m_folder / "later/a.ini"))};
    CSettingsService settings(&path);
    EXPECT_EQ(m_log.Count("Cannot open settings file for reading!"), 1u);
    settings.SetInt(TText(u"a"), 1);
    // The folder does not exist yet, so this cannot write, and the change must outlast the
    // attempt.
    settings.Flush();
    std::filesystem::create_directory(m_folder / "later");
    WriteFile(m_folder / "later/a.ini", "[DEFAULT]\r\nA=2\r\nB=3\r\n");
    // The file is taken over with this access: its B=3 is kept, but the 2 for A gives way to the 1
    // set before.
    EXPECT_EQ(settings.GetInt(TText(u"a"), 0), 1);
    settings.Flush();
    EXPECT_EQ(ReadFile(m_folder / "later/a.ini"), "[DEFAULT]\r\nA=1\r\nB=3\r\n");
}

TEST_F(SettingsService, TellsWhenThereIsNoMemoryForAnAnswer) {
    CSettingsService settings;
    settings.SetString(TText(u"voice"), TText(u"one with a rather long name"));
    EXPECT_TRUE(TellsOfEachRefusal([&] { GetString(settings, u"voice"); }));
    EXPECT_TRUE(TellsOfEachRefusal([&] {
        TText path;
        settings.GetFilePath(path);
    }));
}

TEST_F(SettingsService, KeepsTheFileWhenThereIsNoMemoryToTakeItOver) {
    const TText path{z48PWString(z48PATextRef(m_folder / "later/a.ini"))};
    bool isRefused = true;
    // Each round refuses a later allocation, until one passes without a refusal. The folder is
    // removed first, so that the file appears late in each of them.
    for (int64_t granted = 0; isRefused; ++granted) {
        std::filesystem::remove_all(m_folder / "later");
        CSettingsService settings(&path);
        settings.SetInt(TText(u"a"), 1);
        std::filesystem::create_directory(m_folder / "later");
        WriteFile(m_folder / "later/a.ini", "[DEFAULT]\r\nB=3\r\n");
        // Made outside the lambda, so that the refusal meets the work of GetInt and not the making
        // of the key.
        const TText key(u"a");
        isRefused = RefuseOne(granted, [&] { settings.GetInt(key, 0); });
        settings.Flush();
        // If the takeover fails halfway, Flush must not replace the file with one that knows only
        // A.
        EXPECT_THAT(ReadFile(m_folder / "later/a.ini"), testing::HasSubstr("B=3")) << granted;
    }
}

}  // namespace
