/*
 * Checks that profiles, text files of section headers and "key = value" lines, are read and
 * written correctly. One z48PProfileFile stays bound to a path in a temporary folder: the first
 * test writes exact bytes there and queries them, the others save with Create, the Write calls and
 * Close, then look at the raw bytes or read the profile back. The last two make a save fail or
 * break off, after which the path must still lead to a complete profile.
 */
#include "Platform/IO/ProfileFile.h"

#include <gtest/gtest.h>

#include "tests/support/KilledProcess.h"
#include "tests/support/PrintText.h"
#include "tests/support/TempFolder.h"
#include "tests/support/TestPlatform.h"
#include "tests/support/TestVolume.h"

namespace {

class ProfileFile : public PlatformTest {
protected:
    TempFolder m_folder;
    const std::string m_path = m_folder / "camera.ini";
    z48PProfileFile m_profile{z48PWString(m_path)};
};

}  // namespace

TEST_F(ProfileFile, FindsKeysOfTheSelectedSection) {
    // The text mixes both kinds of line end, blanks around names and values, and a last line
    // without an end; X stands in two sections.
    WriteFile(
        m_path,
        "first=1\n\n[Camera position]\r\n X = 12.5 \r\n*note = 3\r\nno key\r\nBig =4294967295\n[Other]\nY=-7\nX=2");
    ASSERT_TRUE(m_profile.OpenRead());
    int32_t number = 99;
    EXPECT_TRUE(m_profile.GetInt("FIRST", number));
    EXPECT_EQ(number, 1);
    EXPECT_FALSE(m_profile.GetInt("x", number)) << "it stands in later sections only";
    EXPECT_EQ(number, 1);

    ASSERT_TRUE(m_profile.SetSection("CAMERA POSITION"));
    double value = 0;
    EXPECT_TRUE(m_profile.GetDouble("x", value));
    EXPECT_EQ(value, 12.5);
    EXPECT_TRUE(m_profile.GetInt("X", number));
    EXPECT_EQ(number, 12);
    uint32_t big = 0;
    EXPECT_TRUE(m_profile.GetUInt("big", big));
    EXPECT_EQ(big, 4294967295u);
    EXPECT_FALSE(m_profile.GetInt("y", number));
    // The '*' line and the one without '=' do not count, which leaves X and Big as 0 and 1, so
    // index 2 gives an empty name.
    EXPECT_EQ(m_profile.CountKeys(), 2u);
    z48PAString name;
    m_profile.GetKeyName(1, name);
    EXPECT_EQ(name, "Big");
    m_profile.GetKeyName(2, name);
    EXPECT_EQ(name, "");

    ASSERT_TRUE(m_profile.SetSection("other"));
    EXPECT_TRUE(m_profile.GetInt("Y", number));
    EXPECT_EQ(number, -7);
    // A section that is not found also drops the one selected before: the search is back above the
    // first header.
    EXPECT_FALSE(m_profile.SetSection("none"));
    EXPECT_TRUE(m_profile.GetInt("first", number)) << "back at the start";
    EXPECT_FALSE(m_profile.WriteInt("X", 1)) << "a profile that is read is not written";
}

TEST_F(ProfileFile, WritesWhatItReads) {
    for (bool scramble : {false, true}) {
        ASSERT_TRUE(m_profile.Create(scramble));
        EXPECT_TRUE(m_profile.SetSection("Dir"));
        EXPECT_TRUE(m_profile.WriteFloat("Dir X", 0.5f, 4));
        EXPECT_TRUE(m_profile.WriteComment(" a=b"));
        EXPECT_TRUE(m_profile.WriteString("Name", "Zürich"));
        EXPECT_TRUE(m_profile.SetSection("b"));
        EXPECT_TRUE(m_profile.WriteUInt("U", 4294967295u));
        EXPECT_TRUE(m_profile.WriteInt("I", -1));
        EXPECT_TRUE(m_profile.Close());

        std::string bytes = ReadFile(m_path);
        // A scrambled file starts with two fixed bytes and a mask, and what follows is XORed with
        // that mask, so a second XOR restores it. The mask's top bit keeps any ASCII byte from
        // staying ASCII.
        if (scramble) {
            ASSERT_EQ(bytes.substr(0, 2), "\xA5\xFF");
            const char mask = bytes[2];
            EXPECT_TRUE(mask & 0x80);
            bytes.erase(0, 3);
            for (char& byte : bytes) byte ^= mask;
        }
        EXPECT_EQ(bytes,
                  "\r\n[DIR]\r\nDir X = 0.5000\n* a=b\r\nName = Zürich\r\n\r\n[B]\r\nU = 4294967295\r\nI = -1\r\n");

        ASSERT_TRUE(m_profile.OpenRead());
        ASSERT_TRUE(m_profile.SetSection("dir"));
        z48PAString name;
        EXPECT_TRUE(m_profile.GetString("name", name));
        EXPECT_EQ(name, "Zürich");
        EXPECT_FALSE(m_profile.SetSection("none"));
        EXPECT_EQ(m_profile.CountKeys(), 0u) << "the mark of a masked file is no text";
    }
}

TEST_F(ProfileFile, AFullCardKeepsTheOldProfile) {
    TestVolume volume(64 * 1024);
    if (!volume) GTEST_SKIP() << volume.Reason();
    const std::string path = volume / "camera.ini";
    WriteFile(path, "old=1");
    m_profile.SetPath(z48PWString(path));
    ASSERT_TRUE(m_profile.Create(false));
    EXPECT_TRUE(m_profile.WriteString("new", std::string(5000, 'n')));
    volume.Fill();
    // The write succeeded while there was space, so Close has to report that the profile was not
    // saved.
    EXPECT_FALSE(m_profile.Close());
    EXPECT_EQ(ReadFile(path), "old=1");
}

TEST_F(ProfileFile, KilledSavingsLeaveAWholeProfile) {
    constexpr uint32_t kKeys = 500;
    const auto save = [&](uint32_t version) {
        m_profile.Create(true);
        for (uint32_t i = 0; i < kKeys; ++i) m_profile.WriteUInt("Version", version);
        return m_profile.Close();
    };
    ASSERT_TRUE(save(0));
    uint32_t last = 0;
    for (int round = 0; round < 40; ++round) {
        RepeatAndKill(round, [&] { return save(++last); });
        ASSERT_TRUE(m_profile.OpenRead());
        EXPECT_EQ(m_profile.CountKeys(), kKeys) << "round " << round;
        uint32_t version = 0;
        EXPECT_TRUE(m_profile.GetUInt("Version", version));
        // The increments of last happen in the killed process, so here it is still the version of
        // the round before; a greater one in the file proves that this round finished a save.
        EXPECT_GT(version, last);
        last = version;
        m_profile.Close();
    }
}
