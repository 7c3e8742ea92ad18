/*
 * Checks the binary format of landmark lists byte by byte, and the list of recent places that is
 * kept in such a file. Tests write m_file by hand or through the converter, then read it back into
 * m_list as a string of names, each followed by a bar. A missing file counts as an empty list,
 * whereas one that is cut short or can't be opened is an error.
 */
#include <sys/resource.h>

#include "Engine/JSR293/Landmarks/LMX/LmxConverter.h"
#include "Engine/JSR293/Landmarks/RecentLandmarkList.h"
#include "tests/support/Engine/TestLandmarks.h"
#include "tests/support/TempFolder.h"
#include "tests/support/TestPlatform.h"

using namespace z48Api;
using namespace z48ApiImpl;
using namespace std::string_literals;

namespace {

class LandmarkListFile : public PlatformTest {
protected:
    std::u16string ReadNames(EApiResult expected = KNoError) {
        m_list.Clear();
        EXPECT_EQ(CLmxConverter::ReadListFile(m_list, m_path), expected);
        return NamesOf(m_list);
    }
    // Copies the raw bytes in the byte order of the machine, which has to be little-endian to
    // match the integers spelled out in the record.
    static std::string Doubles(std::initializer_list<double> values) {
        return {reinterpret_cast<const char*>(values.begin()), values.size() * sizeof(double)};
    }

    // The members below are made from one another, so their order matters: folder, file, path.
    TempFolder m_folder;
    const std::string m_file = m_folder / "list";
    const z48PWString m_path = Wide(m_file);
    CLandmarkList m_list;
};

TEST_F(LandmarkListFile, ReadsAndWritesItsFormat) {
    // Id 4 and store 0x1000000 come first, low byte first. The doubles are the position with its
    // altitude, the two accuracies and the two corners of the area. A text has a 16-bit length in
    // bytes before it, so "\2\0C\0" is one letter and two zero bytes are an empty text; nine of
    // these stand before the city and eight after it.
    const std::string record = "\4\0\0\0\0\0\0\1"s + Doubles({48, 11, 500, 3, 4, 49, 10, 1, 47, 12, 2}) + "\7\0\0\0"s +
                               std::string(2 * 9, '\0') + "\2\0C\0"s + std::string(2 * 8, '\0') +  // the city
                               "\2\0N\0\2\0D\0\2\0P\0"s + "\x40\x42\x0F\0\0\0\0\0"s +              // one second
                               "\1\0\0\0\2\2\0v\0\2\0l\0"s + "\1\0\0\0\2\0t\0"s;
    const std::string file = "\2\0\0\0"s + record + record;
    WriteFile(m_file, file);
    ASSERT_EQ(ReadNames(), u"N|N|");
    const CLandmarkImpl place(*m_list.Get(1));
    EXPECT_TRUE(place.GetId() == 4 && place.GetStoreId() == 0x1000000 && place.GetIcon().GetId() == 7);
    EXPECT_TRUE(place.GetQualifiedCoordinates().GetCoordinates() == CCoordinatesImpl(48, 11, 500));
    EXPECT_EQ(place.GetQualifiedCoordinates().GetHorizontalAccuracy(), 3);
    EXPECT_TRUE(place.GetArea().GetSecondCorner() == CCoordinatesImpl(47, 12, 2));
    EXPECT_TRUE(place.GetAddressInfo().GetField(IAddressInfo::City).Text() == u"C");
    EXPECT_TRUE(place.GetDescription().Text() == u"D" && place.GetContactInfo().GetValue(0).Text() == u"v");
    EXPECT_EQ(place.GetTimestamp().GetTimeMs(), 1000);

    WriteFile(m_file, "old");
    EXPECT_EQ(CLmxConverter::WriteListFile(m_path, m_list, false), KAlreadyExists);
    EXPECT_EQ(ReadFile(m_file), "old");
    EXPECT_EQ(CLmxConverter::WriteListFile(m_path, m_list, true), KNoError);
    EXPECT_EQ(ReadFile(m_file), file);

    for (size_t size = 0; size < file.size(); ++size) {
        WriteFile(m_file, file.substr(0, size));
        // What was read before the cut stays in the list: from 4 + record.size() bytes on the
        // first place is whole and is kept, though the result is still an error.
        EXPECT_EQ(ReadNames(KIoError), size < 4 + record.size() ? u"" : u"N|") << size;
    }
}

TEST_F(LandmarkListFile, CutsATextThatIsTooLong) {
    m_list.Add(MakePlace(std::u16string(40'000, u'n')));
    ASSERT_EQ(CLmxConverter::WriteListFile(m_path, m_list, false), KNoError);
    // 32,767 letters take 65,534 bytes, the most whole letters that a 16-bit length can tell.
    EXPECT_TRUE(ReadNames() == std::u16string(32'767, u'n') + u'|');
}

TEST_F(LandmarkListFile, AFileThatDoesNotOpenIsNoEmptyList) {
    EXPECT_EQ(ReadNames(), u"");
    WriteFile(m_file, "\0\0\0\0"s);
    rlimit usual;
    ASSERT_EQ(getrlimit(RLIMIT_NOFILE, &usual), 0);
    // With no descriptor to be had, opening fails although the file is there. The hard limit stays
    // as it is, or an ordinary process could not raise the soft one again.
    const rlimit noFiles = {0, usual.rlim_max};
    ASSERT_EQ(setrlimit(RLIMIT_NOFILE, &noFiles), 0);
    const EApiResult code = CLmxConverter::ReadListFile(m_list, m_path);
    // Put back before anything is checked, since reporting a failure may need files too.
    setrlimit(RLIMIT_NOFILE, &usual);
    EXPECT_EQ(code, KIoError);
}

TEST_F(LandmarkListFile, KeepsTheTenRecentPlaces) {
    CRecentLandmarkList recent(m_path);
    ASSERT_EQ(recent.Load(), KNoError);
    for (char16_t name = u'a'; name <= u'k'; ++name) EXPECT_EQ(recent.Add(MakePlace({&name, 1})), KNoError);
    EXPECT_EQ(ReadNames(), u"k|j|i|h|g|f|e|d|c|b|");
    EXPECT_EQ(recent.Add(MakePlace(u"H")), KNoError);
    EXPECT_EQ(recent.Add(*recent.Get(9)), KNoError);
    EXPECT_EQ(recent.Add(MakePlace(u"b", 49)), KNoError);
    EXPECT_EQ(recent.Remove(3), KNoError);
    EXPECT_EQ(recent.Remove(9), KBadArgument);
    // H finds h in spite of its case and moves it to the front, keeping the old spelling. Get(9)
    // is then b, which moves up as well. The b at latitude 49 is another place and pushes out c.
    // Remove(3) takes k, which leaves nine, so index 9 is out of range.
    EXPECT_EQ(ReadNames(), u"b|b|h|j|i|g|f|e|d|");

    CRecentLandmarkList restarted(m_path);
    ASSERT_EQ(restarted.Load(), KNoError);
    EXPECT_EQ(restarted.GetCount(), 9);
    EXPECT_EQ(restarted.Clear(), KNoError);
    EXPECT_EQ(ReadFile(m_file), "\0\0\0\0"s);
}

}  // namespace
