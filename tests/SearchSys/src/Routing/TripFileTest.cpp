/*
 * Saves trips to database files and loads them back, with the expected records written down byte
 * by byte. Number, Text and Waypoint build those bytes; WriteTable puts them into a file under
 * keys 0, 1, 2 and on, which lets the tests load old, damaged and unfinished trips. The newer
 * table holds version, name and preferences ahead of the waypoints, the older one just waypoints.
 * Preferences read by m_trip end up in m_preferences, so the tests look for them there.
 */
#include <gtest/gtest.h>

#include "Engine/ApiImpl/Values/RoutePreferencesImpl.h"
#include "Platform/Core/System.h"
#include "Platform/Db/db_table.h"
#include "Platform/IO/FileUtils.h"
#include "SearchSys/src/Routing/WaypointsEng.h"
#include "tests/support/PrintText.h"
#include "tests/support/TempFolder.h"
#include "tests/support/TestPlatform.h"
#include "tests/support/TestText.h"

namespace {

using std::string;
using namespace std::string_literals;
using ESaved = IWaypointsEng::TSaveResult;

// A record as the bytes it is in the file.
struct Bytes : z48PDbRecord {
    explicit Bytes(string newBytes = {}) : bytes(std::move(newBytes)) {}
    // Reads as many bytes as the string already has, so whoever loads a record sizes it first.
    bool Load(z48PStream& stream) override { return stream.Read(bytes.data(), Size()) == Size(); }
    bool Save(z48PStream& stream) override { return stream.Write(bytes.data(), Size()) == Size(); }
    uint32_t Size() const { return static_cast<uint32_t>(bytes.size()); }

    string bytes;
};

string Number(int32_t value) {
    return {reinterpret_cast<const char*>(&value), sizeof value};
}

string Text(const string& ascii) {
    // The count is in letters while each takes two bytes, the second being zero: A becomes 1, 0,
    // 0, 0, then the letter and a 0, six bytes.
    string bytes = Number(static_cast<int32_t>(ascii.size()));
    for (const char letter : ascii) bytes += {letter, '\0'};
    return bytes;
}

const string kVersion = Text("EX_WPT_1");
// The coding, the preferences themselves and their check, in this order. They match the settings
// made in HoldsTheTripRecordByRecord.
const string kPreferences = "\x02\x65\xCF"s;

string Waypoint(int32_t x, const string& name) {
    // Eighteen texts in all: the name, 16 empty ones and the country. With the 12 bytes of x, y
    // and icon, a waypoint named A takes 94 bytes.
    string bytes = Number(x) + Number(-2) + Number(105) + Text(name);
    for (int i = 1; i < 17; ++i) bytes += Text("");
    return bytes + Text("land");
}

class TripFile : public PlatformTest {
protected:
    using Table = z48PDbTable<int32_t, 15>;

    TripFile() { m_trip->SetPreferences(&m_preferences); }

    void WriteTable(const char16_t* name, const std::vector<string>& records) {
        z48PDbDatabase database;
        Table table;
        EXPECT_TRUE(database.Create(m_path));
        EXPECT_TRUE(table.Create(database, name, {.uniqueKeys = true}));
        int32_t key = 0;
        for (const string& bytes : records) {
            Bytes record(bytes);
            EXPECT_TRUE(table.Insert(key++, record));
        }
        EXPECT_TRUE(database.Close());
    }
    string GetNames() const {
        string names;
        for (int32_t i = 0; i < m_trip->GetCount(); ++i) {
            names += z48PAString(z48PWTextRef(m_trip->GetWaypoint(i)->GetText(CBaseWaypoint::Name))).c_str();
        }
        return names;
    }
    void Insert(const char16_t* name, int32_t x) {
        CBaseWaypoint waypoint;
        // Place, icon and country repeat what Waypoint() writes, so a saved record can be compared
        // with its bytes.
        waypoint.position = {x, -2};
        waypoint.iconId = 105;
        waypoint.SetText(CBaseWaypoint::Name, name);
        waypoint.SetText(CBaseWaypoint::Country, u"land");
        EXPECT_TRUE(m_trip->InsertWaypoint(waypoint, m_trip->GetCount()));
    }

    TempFolder m_folder;
    z48PWString m_path = Wide(m_folder / "home.wpt");
    // Declared ahead of m_trip, so it outlives the trip that writes to it.
    z48ApiImpl::CRoutePreferencesImpl m_preferences;
    std::unique_ptr<IWaypointsEng> m_trip = IWaypointsEng::Create();
};

TEST_F(TripFile, HoldsTheTripRecordByRecord) {
    m_preferences.SetAvoidMotorways(true);
    m_preferences.SetAvoidFerries(true);
    m_preferences.SetTransportMode(2);
    m_preferences.SetUseTraffic(true);
    m_trip->SetName(u"Work");
    Insert(u"A", 1);
    Insert(u"B", 2);
    EXPECT_EQ(m_trip->Save(m_path, false), ESaved::Saved);

    z48PDbDatabase database;
    Table table;
    ASSERT_TRUE(database.Open(m_path, true));
    ASSERT_TRUE(table.Open(database, u"Trip.mainTable"));
    const string kRecords[] = {kVersion, Text("Work"), kPreferences, Waypoint(1, "A"), Waypoint(2, "B")};
    ASSERT_EQ(table.GetRecordCount(), std::size(kRecords));
    for (int32_t key = 0; key < 5; ++key) {
        // The spaces give the record its length for reading; a shorter record in the file fails to
        // load.
        Bytes record(string(kRecords[key].size(), ' '));
        EXPECT_TRUE(table.ReadRecord(table.Find(key), record));
        EXPECT_EQ(record.bytes, kRecords[key]);
    }
}

TEST_F(TripFile, ComesBackAsItWas) {
    for (int32_t count : {0, 1, 40}) {  // the last ones take several nodes
        m_trip->RemoveAllWaypoints();
        for (int32_t i = 0; i < count; ++i) Insert(u"Caf\u00E9 \U0001F600", i);
        m_trip->SetName(u"To \u6771\u4EAC");
        m_preferences.SetAvoidTurnArounds(true);
        m_preferences.SetRouteType(1);
        EXPECT_EQ(m_trip->Save(m_path, true), ESaved::Saved);

        const std::unique_ptr<IWaypointsEng> loaded = IWaypointsEng::Create();
        // Preferences of its own, so what is checked below can't come from those that were saved.
        z48ApiImpl::CRoutePreferencesImpl preferences;
        loaded->SetPreferences(&preferences);
        EXPECT_TRUE(loaded->Load(m_path));
        EXPECT_EQ(loaded->GetName(), m_trip->GetName());
        EXPECT_TRUE(preferences.GetAvoidTurnArounds());
        EXPECT_EQ(preferences.GetRouteType(), 1u);
        ASSERT_EQ(loaded->GetCount(), count);
        for (int32_t i = 0; i < count; ++i) EXPECT_TRUE(loaded->GetWaypoint(i)->LooksLike(*m_trip->GetWaypoint(i)));
        z48PWString name;
        EXPECT_TRUE(IWaypointsEng::LoadNameFromTrip(m_path, name));
        EXPECT_EQ(name, m_trip->GetName());
    }
}

TEST_F(TripFile, IsReplacedWholeOrNotAtAll) {
    Insert(u"A", 1);
    EXPECT_EQ(m_trip->Save(m_path, false), ESaved::Saved);
    // The three attempts below that don't succeed must leave these bytes as they are.
    const string before = ReadFile(m_folder / "home.wpt");
    Insert(u"B", 1);
    EXPECT_EQ(m_trip->Save(m_path, false), ESaved::Exists);
    z48PSystem::OverrideFreeSpace(100);
    EXPECT_EQ(m_trip->Save(m_path, true), ESaved::Failed);
    // The override is static and would make the later saves fail, so it is taken back.
    z48PSystem::OverrideFreeSpace(-1);
    EXPECT_EQ(m_log.Count("IWaypointsEng::Save - insert version failed"), 1u);
    EXPECT_EQ(m_trip->Save(Wide(m_folder / "missing/home.wpt"), true), ESaved::Failed);
    EXPECT_EQ(ReadFile(m_folder / "home.wpt"), before);
    EXPECT_EQ(m_trip->Save(m_path, true), ESaved::Saved);
    EXPECT_NE(ReadFile(m_folder / "home.wpt"), before);
    EXPECT_EQ(z48PFileUtils::GetFileSize(m_path + u".tmp"), -1);
}

TEST_F(TripFile, OfTheFirstVersionsHasOnlyWaypoints) {
    WriteTable(u"Trip.Table", {Waypoint(1, "A"), Waypoint(2, "B")});
    m_preferences.SetAvoidFerries(true);
    EXPECT_TRUE(m_trip->Load(m_path));
    EXPECT_EQ(GetNames(), "AB");
    // This table has no name record, so the file name without its ending serves. Nor has it
    // preferences, and the one set before loading doesn't stay.
    EXPECT_EQ(m_trip->GetName(), u"home");
    EXPECT_FALSE(m_preferences.GetAvoidFerries());
    z48PWString name;
    EXPECT_TRUE(IWaypointsEng::LoadNameFromTrip(m_path, name));
    EXPECT_EQ(name, u"home");

    // An old table without records is refused, whereas ComesBackAsItWas loads a new one without
    // waypoints.
    WriteTable(u"Trip.Table", {});
    EXPECT_FALSE(m_trip->Load(m_path));
    EXPECT_EQ(m_trip->GetCount(), 0);
}

TEST_F(TripFile, TellsWhatIsWrongWithIt) {
    const struct {
        const char* message;
        std::vector<string> records;
    } kCases[] = {
        {"loading version failed", {}},
        {"its version is EX_WPT_2 (expected=EX_WPT_1)!", {Text("EX_WPT_2"), Text("x"), kPreferences}},
        {"loading internal name failed", {kVersion}},
        {"unsupported preferences coding", {kVersion, Text("x"), "\x03\x65\xCF"s}},
        {"bad checksum", {kVersion, Text("x"), "\x02\x65\xCE"s}},
        {"bad checksum", {kVersion, Text("x"), "\x01\x65\xCE\0\0\0"s}},
        {"loading preferences failed", {kVersion, Text("x"), "\x02"s}},
    };
    for (const auto& at : kCases) {
        // Cleared in each round so that the count of 1 belongs to its own case. A refused trip
        // must also leave the preferences as they were.
        m_log.Clear();
        WriteTable(u"Trip.mainTable", at.records);
        m_preferences.SetAvoidTollRoads(true);
        EXPECT_FALSE(m_trip->Load(m_path)) << at.message;
        EXPECT_EQ(m_log.Count(at.message), 1u) << at.message;
        EXPECT_TRUE(m_preferences.GetAvoidTollRoads());
    }
    // The check of the old coding has four bytes. A waypoint that can't be read is left out.
    WriteTable(u"Trip.mainTable", {kVersion, Text("x"), "\x01\x65\xCF\1\2\3"s, Waypoint(1, "A"), Number(1)});
    EXPECT_TRUE(m_trip->Load(m_path));
    EXPECT_EQ(GetNames(), "A");
    EXPECT_TRUE(m_preferences.GetUseTraffic());

    WriteFile(m_folder / "home.wpt", "no database");
    // A failed load also drops the waypoints of the trip before it.
    EXPECT_FALSE(m_trip->Load(m_path));
    EXPECT_EQ(m_trip->GetCount(), 0);
    EXPECT_FALSE(m_trip->Load(Wide(m_folder / "none.wpt")));
    EXPECT_EQ(m_log.Count("file path is invalid"), 1u);
}

}  // namespace
