// Each rule of guidance decides something in one of the drives of the book. Whoever changes one on purpose writes the
// book anew with "./test.sh book", and reads what has become different.
#include "tests/SearchSys/src/Navigation/BookOfDrives.h"

#include <gtest/gtest.h>

#include <fstream>
#include <sstream>

#include "sample/SampleTables.h"
#include "tests/support/TestPlatform.h"

namespace {

using BookOfDrives = PlatformTest;

TEST_F(BookOfDrives, TellsWhatDriversHearAndSee) {
    const std::string path = GetSampleTablePath("../tests/SearchSys/src/Navigation/BookOfDrives.txt");
    std::ostringstream text;
    text << std::ifstream(path).rdbuf();
    TBookOfDrives book = ReadBookOfDrives(text.str());
    ASSERT_FALSE(book.drives.empty()) << path;
    const bool isWritten = std::getenv("VELMOR_WRITE_BOOK");
    for (TBookedDrive& drive : book.drives) {
        SCOPED_TRACE(drive.title);
        const std::string story = TellDrive(drive.does);
        EXPECT_FALSE(story.empty());
        EXPECT_TRUE(isWritten || drive.story == story) << story;
        drive.story = story;
    }
    if (!isWritten || HasFailure()) return;
    EXPECT_TRUE((std::ofstream(path) << WriteBookOfDrives(book)).flush()) << path;
}

}  // namespace
