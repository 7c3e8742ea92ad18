/*
 * Checks that a range of a larger file behaves like a stream of its own, with positions counted
 * from the start of the range.
 */
#include "Platform/IO/FileWindow.h"

#include "tests/support/TempFolder.h"
#include "tests/support/TestPlatform.h"

using EKind = z48Api::ISoundSource::EKind;

class FileWindow : public PlatformTest {};

TEST_F(FileWindow, ReadsOneRangeOfTheFile) {
    TempFolder folder;
    std::string bytes(3000, '\0');
    for (size_t i = 0; i < bytes.size(); ++i) bytes[i] = static_cast<char>(i / 10);
    WriteFile(folder / "voice.OGG", bytes);
    const z48PWString path((folder / "voice.OGG").c_str());

    z48PFileWindow window(EKind::Ogg);
    char buffer[1000];
    EXPECT_EQ(window.Read(buffer, 10), z48PFileWindow::kNotOpen);
    EXPECT_FALSE(z48PFileWindow(EKind::Mp3).Open(path, 0, 10));
    ASSERT_TRUE(window.Open(path, 1000, 500));
    EXPECT_EQ(window.Tell(), 0);
    EXPECT_EQ(window.Read(buffer, 10), 10);
    EXPECT_EQ(buffer[0], bytes[1000]);
    EXPECT_EQ(window.Seek(-10, z48PStream::End), 0);
    EXPECT_EQ(window.Tell(), 490);
    // From position 490 of 500, ten bytes on is 500, which is refused just like 500 from the
    // beginning and 0 from the end; origin 3 does not exist.
    for (const auto& [offset, origin] : {std::pair(500, 0), {-1, 0}, {10, 1}, {0, 2}, {0, 3}}) {
        EXPECT_EQ(window.Seek(offset, origin), z48PFileWindow::kOutside) << offset << " from " << origin;
    }
    EXPECT_EQ(window.Seek(400, z48PStream::Begin), 0);
    // Only 100 of the 500 bytes are left after 400, although the file itself goes on.
    EXPECT_EQ(window.Read(buffer, 1000), 100);
    EXPECT_EQ(window.Read(buffer, 1000), 0);
}
