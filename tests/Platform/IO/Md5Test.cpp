/*
 * Checks that z48PMD5 arrives at the known digest whether a text comes in one piece, byte by byte
 * or from a file.
 */
#include <gtest/gtest.h>

#include "Platform/IO/md5.h"
#include "tests/support/PrintText.h"
#include "tests/support/TempFolder.h"
#include "tests/support/TestPlatform.h"

namespace {

void Feed(z48PMD5& digest, const std::string& text) {
    digest.Update(reinterpret_cast<const uint8_t*>(text.data()), static_cast<uint32_t>(text.size()));
}

using MD5 = PlatformTest;

}  // namespace

TEST_F(MD5, AnswersTheDigestOfTheStandard) {
    const std::string digits = "1234567890";
    // The lengths lie around the 64-byte block of MD5. After 55 bytes the padding mark and the
    // 8-byte length just fit (55 + 1 + 8 = 64), while 56 bytes need a further block for them.
    const struct {
        std::string text;
        const char* digest;
    } cases[] = {
        {"", "d41d8cd98f00b204e9800998ecf8427e"},
        {"abc", "900150983cd24fb0d6963f7d28e17f72"},
        {digits + digits + digits + digits + digits + digits + digits + digits, "57edf4a22be3c955ac49da2e2107b67a"},
        {std::string(55, 'a'), "ef1772b6dff9a122358552954ad0df65"},
        {std::string(56, 'a'), "3b0c8ac703f828b04c6c197006d17218"},
        {std::string(64, 'a'), "014842d480b571495a4a0363793f7367"},
        {std::string(3000, 'a'), "6ca003d00c9bb4569a4a27d751db7a89"},
    };
    TempFolder folder;
    for (const auto& c : cases) {
        z48PMD5 whole;
        Feed(whole, c.text);
        // The digest stays empty until Finalize(), and input after that no longer changes it.
        EXPECT_EQ(whole.GetHexDigest(), "");
        whole.Finalize();
        Feed(whole, "ignored");
        EXPECT_EQ(whole.GetHexDigest(), c.digest);

        z48PMD5 bytes;
        for (char byte : c.text) Feed(bytes, {byte});
        bytes.Finalize();
        EXPECT_EQ(bytes.GetHexDigest(), c.digest);

        WriteFile(folder / "file", c.text);
        z48PMD5 file;
        file.UpdateFile(z48PWString(folder / "file"));
        file.Finalize();
        EXPECT_EQ(file.GetHexDigest(), c.digest);
        // Constructed from an open FILE, the digest is complete without a call of Finalize().
        EXPECT_EQ(z48PMD5(fopen((folder / "file").c_str(), "rb")).GetHexDigest(), c.digest);
    }
}
