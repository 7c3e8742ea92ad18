/*
 * Builds small speech bundles in memory, writes them to a temporary folder and reads them back
 * through Bundle, whole or with one thing damaged. Read opens the file, reads its index and asks
 * for sources in that order, and stops at the first nonzero result, so that one string holds
 * either the sounds or the error. The names and language in the info block are checked in the same
 * way.
 */
#include "Sound/SoundItems.h"
#include "Sound/Sound_BundleFile.h"
#include "tests/support/TempFolder.h"
#include "tests/support/TestPlatform.h"
#include "tests/support/TestText.h"

using namespace z48Api;
using z48Api::Sound::Bundle;
using z48Api::Sound::SourceList;
using namespace std::string_literals;

namespace {

class SpeechFile : public PlatformTest {
protected:
    // The header starts at 0, the payload at 64, the index at 66 with 112 entries of four bytes,
    // the info at 514 and the sounds at 642. Offsets in the index count from kPayload, not from
    // the start of the file.
    static constexpr size_t kPayload = 64, kIndex = kPayload + 2, kInfo = kIndex + 448, kSounds = kInfo + 128;

    // Sounds 5 to 7 are "five", "" and "seven".
    static std::string MakeFile() {
        std::string file = "Z48C";
        file.resize(kSounds);
        // With the letters in front and zeros between, the 64 header bytes XOR to zero. The one
        // byte that badHeader changes breaks that.
        file[63] = 'Z' ^ '4' ^ '8' ^ 'C';
        // A sound ends where the next entry begins. Entry 5 is 0x242 (578, or 642 - 64), entries 6
        // and 7 are 0x246 and the rest 0x24B, which gives lengths of 4, 0 and 5.
        for (size_t id = 5; id < 112; ++id)
            Put(file, kIndex + 4 * id, id == 5 ? "\x42\x02" : id < 8 ? "\x46\x02" : "\x4B\x02");
        Put(file, kInfo, "deu\0AUT"s);
        Put(file, kInfo + 8, "V\0o\0x\0\0\0B\0\0\0"s);
        return file + "fiveseven";
    }
    static void Put(std::string& file, size_t at, const std::string& bytes) { file.replace(at, bytes.size(), bytes); }
    static CBundleSoundItem Say(std::vector<uint16_t> ids) {
        CBundleSoundItem prompt;
        prompt.AddSoundIds(ids);
        return prompt;
    }

    // What the first step that fails answers, or the sounds as they are read: "five,seven,".
    std::string Read(const std::string& file, const CBundleSoundItem& prompt) {
        WriteFile(m_folder / "a.speech", file);
        Bundle bundle;
        SourceList sources;
        EApiResult result = bundle.Open(Wide(m_folder / "a.speech"));
        if (!result) result = bundle.ReadIndex();
        if (!result) result = bundle.GetSourceList(sources, prompt);
        if (result) return std::to_string(result);
        const TSoundSources windows = sources.TakeAll();
        std::string text;
        for (const auto& window : windows) {
            // Shorter than either sound: "five" comes as "fiv" and "e", and a window that ran past
            // its end would bring letters of "seven".
            char buffer[3];
            // By turns, as a player does that has opened the next sound already.
            for (int32_t count; (count = window->Read(buffer, sizeof buffer)) > 0;)
                text.append(buffer, static_cast<size_t>(count));
            text += ',';
        }
        return text;
    }

    TempFolder m_folder;
};

TEST_F(SpeechFile, HoldsItsSoundsByNumber) {
    const std::string file = MakeFile();
    EXPECT_EQ(Read(file, Say({7, 5, 6, 5})), "seven,five,five,");

    std::string falling = file, tooLong = file, badHeader = file;
    // Entry 8 drops to 0x201, before sound 7 begins. In tooLong it is 0x24C, one byte past the end
    // of the file, which spoils sound 7 but not sound 5.
    Put(falling, kIndex + 4 * 8, "\1");
    Put(tooLong, kIndex + 4 * 8, "\x4C");
    badHeader[10] = 1;
    const struct {
        std::string file;
        std::vector<uint16_t> ids;
        const char* result;
    } cases[] = {
        {file, {}, "-15"},
        {file, {6}, "-15"},
        {file, {5, 111}, "-15"},
        {file, {65535}, "-15"},
        {falling, {7}, "-15"},
        {tooLong, {7}, "-15"},
        {tooLong, {5}, "five,"},
        {badHeader, {5}, "-15"},
        {file.substr(0, kPayload + 1), {5}, "-15"},
        {file.substr(0, kInfo - 1), {5}, "-6"},
        {"", {5}, "-15"},
    };
    for (const auto& one : cases) EXPECT_EQ(Read(one.file, Say(one.ids)), one.result) << &one - cases;
    EXPECT_TRUE(m_log.Count("[Sound] Cannot open bundle") > 0);
    EXPECT_EQ(Bundle().Open(u"/nowhere.speech"), KNotFound);
}

TEST_F(SpeechFile, TellsItsNamesAndLanguage) {
    const auto describe = [&](const std::string& file) {
        WriteFile(m_folder / "a.speech", file);
        Bundle bundle;
        z48PWString name;
        if (bundle.Open(Wide(m_folder / "a.speech")) || bundle.ReadInfo()) return std::string("unreadable");
        if (bundle.GetDisplayName(name)) name = u"nameless";
        name.Append(bundle.GetNames()[2]).Append(bundle.GetNames()[3]);
        z48PAString code;
        bundle.GetInfo().ToString(code);
        return std::string(z48PAString(name).c_str()) + ' ' + code.c_str();
    };
    std::string file = MakeFile();
    EXPECT_EQ(describe(file), "Vox - B deu-AUT");
    Put(file, kInfo + 4, "aut");
    // "Vox" and its zero fill the eight bytes before this one, so this empties the second name and
    // the dash goes with it.
    Put(file, kInfo + 16, "\0"s);
    EXPECT_EQ(describe(file), "Vox deu-ZZZ");
    Put(file, kInfo + 8, "V\0\0\0B\0\0\0C\0\0\0D\0\0\0"s);
    EXPECT_EQ(describe(file), "V - BCD deu-ZZZ");
    // Names that no zero ends stop with the block.
    Put(file, kInfo + 8, std::string(120, 'x'));
    // The 120 bytes make 60 units of U+7878, and each of them takes three bytes in UTF-8.
    EXPECT_EQ(describe(file).size(), 60 * 3 + std::string(" deu-ZZZ").size());
    Put(file, kInfo + 8, "\0\0"s);
    EXPECT_EQ(describe(file), "nameless deu-ZZZ");
    EXPECT_EQ(describe(file.substr(0, kSounds - 1)), "unreadable");
}

}  // namespace
