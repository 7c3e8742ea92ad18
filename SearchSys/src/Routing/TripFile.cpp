// Trips as files: a record database with one table. Its records are the version of the format, the trip's name, its
// route preferences and then the waypoints; in files of the first versions there are only waypoints.
#include "Engine/Api/RoutePreferences.h"
#include "Platform/Core/Log.h"
#include "Platform/Core/ScopeExit.h"
#include "Platform/Db/db_table.h"
#include "Platform/IO/FileUtils.h"
#include "SearchSys/src/Routing/WayPoint.h"
#include "SearchSys/src/Routing/WaypointsEng.h"

using z48Api::IRoutePreferences;

namespace {

constexpr char16_t kTable[] = u"Trip.mainTable";
constexpr char16_t kOldTable[] = u"Trip.Table";
constexpr std::u16string_view kVersion = u"EX_WPT_1";

enum EKey : int32_t { kVersionKey = 0, kNameKey = 1, kPreferencesKey = 2, kFirstWaypointKey = 3 };

using CTripTable = z48PDbTable<int32_t, 15>;

class CTripStringRecord : public z48PDbRecord {
public:
    explicit CTripStringRecord(z48PWTextRef newText = {}) : text(newText) {}

    bool Load(z48PStream& stream) override { return stream.Read(text); }
    bool Save(z48PStream& stream) override { return stream.Write(text); }

    z48PWString text;
};

class CWaypointRecord : public z48PDbRecord {
public:
    CWaypointRecord() = default;
    explicit CWaypointRecord(const CBaseWaypoint& saved) : waypoint(saved) {}

    bool Load(z48PStream& stream) override {
        waypoint = {};
        bool read =
            stream.Read(waypoint.position.x) && stream.Read(waypoint.position.y) && stream.Read(waypoint.iconId);
        z48PWString text;
        for (uint32_t i = 0; read && i < CBaseWaypoint::kTextCount; ++i) {
            read = stream.Read(text);
            waypoint.SetText(i, text);
        }
        return read;
    }
    bool Save(z48PStream& stream) override {
        bool written =
            stream.Write(waypoint.position.x) && stream.Write(waypoint.position.y) && stream.Write(waypoint.iconId);
        for (uint32_t i = 0; written && i < CBaseWaypoint::kTextCount; ++i) written = stream.Write(waypoint.GetText(i));
        return written;
    }

    CBaseWaypoint waypoint;
};

// The choices in one byte, and a check of it.
class CPreferencesRecord : public z48PDbRecord {
public:
    explicit CPreferencesRecord(const IRoutePreferences* preferences = nullptr) {
        if (!preferences) return;
        const auto put = [this](uint32_t value, uint32_t shift) { m_flags |= static_cast<uint8_t>(value << shift); };
        put(preferences->GetAvoidMotorways(), 0);
        put(preferences->GetAvoidTollRoads(), 1);
        put(preferences->GetAvoidFerries(), 2);
        put(preferences->GetRouteType() & 1, 3);
        put(preferences->GetTransportMode() & 3, 4);
        put(preferences->GetUseTraffic(), 6);
        put(preferences->GetAvoidTurnArounds(), 7);
    }

    void ApplyTo(IRoutePreferences& preferences) const {
        preferences.SetAvoidMotorways(m_flags & 1);
        preferences.SetAvoidTollRoads(m_flags >> 1 & 1);
        preferences.SetAvoidFerries(m_flags >> 2 & 1);
        preferences.SetRouteType(m_flags >> 3 & 1);
        preferences.SetTransportMode(m_flags >> 4 & 3);
        preferences.SetUseTraffic(m_flags >> 6 & 1);
        preferences.SetAvoidTurnArounds(m_flags >> 7 & 1);
    }

    bool Load(z48PStream& stream) override {
        uint8_t coding = 0, flags = 0, check = 0;
        if (!stream.Read(coding)) return false;
        if (!Z48_LOG_UNLESS(coding == kCoding || coding == kOldCoding,
                            "CPreferencesRecord::read - unsupported preferences coding")) {
            return false;
        }
        if (!stream.Read(flags) || !stream.Read(check)) return false;
        // The old check has four bytes, of which only the lowest counts.
        uint8_t rest[3];
        if (coding == kOldCoding && stream.Read(rest, sizeof rest) != sizeof rest) return false;
        if (!Z48_LOG_UNLESS((check ^ kCheck) == flags, "CPreferencesRecord::read - bad checksum")) return false;
        m_flags = flags;
        return true;
    }
    bool Save(z48PStream& stream) override {
        return stream.Write(kCoding) && stream.Write(m_flags) && stream.Write(static_cast<uint8_t>(m_flags ^ kCheck));
    }

private:
    static constexpr uint8_t kOldCoding = 1, kCoding = 2;
    static constexpr uint8_t kCheck = 0xAA;

    uint8_t m_flags = 0;
};

// The oldest tables have no signature.
bool OpenTable(CTripTable& table, z48PDbDatabase& database, z48PWTextRef name) {
    return table.Open(database, name) || table.Open(database, name, {.hasSignature = false});
}

bool ReadNext(CTripTable& table, CTripTable::Iterator& at, z48PDbRecord& record) {
    const bool read = at && table.ReadRecord(at, record);
    at.Next();
    return read;
}

z48PWString GetTitle(z48PWTextRef path) {
    z48PWString title(path);
    z48PFileUtils::GetFileTitle(title);
    return title;
}

bool SaveRecords(const IWaypointsEng& trip, CTripTable& table) {
    CTripStringRecord version{kVersion}, name{trip.GetName()};
    CPreferencesRecord preferences(trip.GetPreferences());
    if (!Z48_LOG_UNLESS(table.Insert(kVersionKey, version), "IWaypointsEng::Save - insert version failed") ||
        !Z48_LOG_UNLESS(table.Insert(kNameKey, name), "IWaypointsEng::Save - insert name failed") ||
        !Z48_LOG_UNLESS(table.Insert(kPreferencesKey, preferences),
                        "IWaypointsEng::Save - insert preferences failed")) {
        return false;
    }
    for (int32_t i = 0; i < trip.GetCount(); ++i) {
        CWaypointRecord record(*trip.GetWaypoint(i));
        if (!Z48_LOG_UNLESS(table.Insert(kFirstWaypointKey + i, record),
                            "IWaypointsEng::Save() - mainTable.insert waypoint failed")) {
            return false;
        }
    }
    return true;
}

// Appends what the table holds from the record on. Receives the number of the one that the trip did not take.
bool LoadWaypoints(IWaypointsEng& trip, CTripTable& table, CTripTable::Iterator at, int32_t& number) {
    CWaypointRecord record;
    for (number = 0; at; ++number) {
        if (ReadNext(table, at, record) && !trip.InsertWaypoint(record.waypoint, trip.GetCount())) return false;
    }
    return true;
}

}  // namespace

// A database that goes saves what it has. So it learns whose place it takes only when the trip is whole.
IWaypointsEng::TSaveResult IWaypointsEng::Save(z48PWTextRef path, bool overwrite) const {
    if (!overwrite && z48PFileUtils::GetFileSize(path) != -1) return TSaveResult::Exists;
    z48PWString workingCopy(path);
    workingCopy.Append(u".tmp");
    bool isSaved = false;
    const z48PScopeExit cleanUp([&] {
        if (!isSaved) z48PFileUtils::DeleteFile(workingCopy);
    });
    z48PDbDatabase database;
    auto file = std::make_unique<z48PBinFile>(workingCopy, z48PBinFile::CreateReadWrite);
    if (!Z48_LOG_UNLESS(database.Attach(std::move(file), 0, false), "IWaypointsEng::Save - create database failed")) {
        return TSaveResult::Failed;
    }
    CTripTable table;
    if (!Z48_LOG_UNLESS(table.Create(database, kTable, {.uniqueKeys = true}),
                        "IWaypointsEng::Save - create table failed") ||
        !SaveRecords(*this, table)) {
        return TSaveResult::Failed;
    }
    database.SetFileName(path);
    isSaved = database.Close();
    return isSaved ? TSaveResult::Saved : TSaveResult::Failed;
}

bool IWaypointsEng::Load(z48PWTextRef path) {
    RemoveAllWaypoints();
    if (z48PFileUtils::GetFileSize(path) == -1) {
        Z48_LOGW(Error, u"IWaypointsEng::Load - file path is invalid: %s", path);
        return false;
    }
    z48PDbDatabase database;
    if (!Z48_LOG_UNLESS(database.Open(path, true), "IWaypointsEng::Load - could not open database")) return false;
    CTripTable table;
    if (!OpenTable(table, database, kTable)) return LoadAsWaypointTable(database, path);

    auto at = table.Begin();
    CTripStringRecord version, name;
    CPreferencesRecord preferences;
    if (!Z48_LOG_UNLESS(ReadNext(table, at, version), "IWaypointsEng::Load - loading version failed")) return false;
    if (version.text.View() != kVersion) {
        Z48_LOGW(Error, u"IWaypointsEng::Load - this trip file has new format, but its version is %s (expected=%s)!",
                 version.text, kVersion);
        return false;
    }
    if (!Z48_LOG_UNLESS(ReadNext(table, at, name), "IWaypointsEng::Load - loading internal name failed")) return false;
    SetName(name.text);
    if (!Z48_LOG_UNLESS(ReadNext(table, at, preferences), "IWaypointsEng::Load - loading preferences failed")) {
        return false;
    }
    if (GetPreferences()) preferences.ApplyTo(*GetPreferences());

    int32_t number = 0;
    if (LoadWaypoints(*this, table, at, number)) return true;
    Z48_LOGW(Error, u"IWaypointsEng::Load - error inserting waypoint(%i) from file %s!", number, path);
    return false;
}

bool IWaypointsEng::LoadAsWaypointTable(z48PDbDatabase& database, z48PWTextRef path) {
    CTripTable table;
    if (!OpenTable(table, database, kOldTable)) return false;
    const auto first = table.Begin();
    if (!first) return false;
    int32_t number = 0;
    if (!LoadWaypoints(*this, table, first, number)) {
        Z48_LOGW(Error, u"CSSWaypoints::LoadAsWaypointTable: Error inserting waypoint(%i) from file %s!", number, path);
        return false;
    }
    SetName(GetTitle(path));
    if (GetPreferences()) CPreferencesRecord().ApplyTo(*GetPreferences());
    return true;
}

bool IWaypointsEng::LoadNameFromTrip(z48PWTextRef path, z48PWString& name) {
    if (z48PFileUtils::GetFileSize(path) == -1) {
        Z48_LOGW(Error, u"IWaypointsEng::LoadNameFromTrip - file path is invalid: %s", path);
        return false;
    }
    z48PDbDatabase database;
    if (!Z48_LOG_UNLESS(database.Open(path, true), "IWaypointsEng::LoadNameFromTrip - opening database failed")) {
        return false;
    }
    CTripTable table;
    if (!OpenTable(table, database, kTable)) {
        name = GetTitle(path);
        return true;
    }
    auto at = table.Begin();
    CTripStringRecord version, stored;
    if (!ReadNext(table, at, version)) return false;
    if (version.text.View() != kVersion) {
        Z48_LOGW(
            Error,
            u"IWaypointsEng::LoadNameFromTrip - this trip file has new format, but its version is %s (expected=%s)!",
            version.text, kVersion);
        return false;
    }
    if (!ReadNext(table, at, stored)) return false;
    name = std::move(stored.text);
    return true;
}
