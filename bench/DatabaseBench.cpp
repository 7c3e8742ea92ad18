// The record database beside SQLite. Both work on files, with memory for all they hold, and SQLite has one transaction
// around everything, so that neither waits for the disk or for locks.
//
// What bounds ours: a search waits for memory, a node on each level. A search of an area looks at every item of the
// cells that meet it, however small it is. Loading keys out of order spends its time on finding their places.
//
//     DatabaseBench --benchmark_filter=Find
#include <benchmark/benchmark.h>
#include <sqlite3.h>
#include <unistd.h>

#include <algorithm>
#include <cstdlib>
#include <filesystem>
#include <memory>
#include <numeric>
#include <random>
#include <string>
#include <vector>

#include "Platform/Core/Platform.h"
#include "Platform/Db/db_gtable.h"
#include "Platform/Db/db_table.h"
#include "Platform/Geometry/MapUnits.h"
#include "Platform/IO/CachedFileStream.h"
#include "Platform/Text/DString.h"

namespace {

constexpr int32_t kRecords = 1'000'000;
constexpr int32_t kPlaces = 100'000;

// Aborts in every build, unlike an assert. The calls to be measured stand inside its argument and
// must run in a release build too.
void Check(bool worked) {
    if (!worked) std::abort();
}

// The process number keeps concurrent runs apart, the counter the databases of one run: process
// 4711 gets "4711-1.db", then "4711-2.db".
std::string MakePath() {
    static int number = 0;
    const std::string name = std::to_string(getpid()) + '-' + std::to_string(++number) + ".db";
    return (std::filesystem::temp_directory_path() / name).string();
}

// The keys 0 to kRecords - 1, each once. The fixed seed gives the same shuffled order at each
// call, so look-ups ask for exactly the keys that were loaded.
std::vector<int32_t> MakeKeys(bool sorted) {
    std::vector<int32_t> keys(kRecords);
    std::iota(keys.begin(), keys.end(), 0);
    if (!sorted) std::shuffle(keys.begin(), keys.end(), std::mt19937(1));
    return keys;
}

struct TPlace {
    int32_t id, x, y;
};

// x runs from -17,000,000 to 16,999,999 and y from -8,000,000 to 7,999,999. The remainder is
// unsigned and is cast before the subtraction, which could not go below zero otherwise. With the
// fixed seed a shorter list is the beginning of a longer one, which FindPlaces makes use of.
std::vector<TPlace> MakePlaces(int32_t count) {
    std::mt19937 random(2);
    std::vector<TPlace> places;
    for (int32_t i = 0; i < count; ++i) {
        places.push_back({i, static_cast<int32_t>(random() % 34'000'000) - 17'000'000,
                          static_cast<int32_t>(random() % 16'000'000) - 8'000'000});
    }
    return places;
}

struct Record : z48PDbRecord {
    bool Load(z48PStream& stream) override { return stream.Read(bytes, sizeof bytes) == sizeof bytes; }
    bool Save(z48PStream& stream) override { return stream.Write(bytes, sizeof bytes) == sizeof bytes; }
    char bytes[40] = "";
};

// ---- The record database

class Ours {
public:
    Ours() {
        // Static, because the platform is started once for the process, while the load benchmarks
        // create a database in each iteration.
        static const bool started = z48Platform::Init();
        auto file = std::make_unique<z48PCachedFileStream>(false, 256u << 20, 4096, 0.8f);
        Check(started && file->Open(z48PWString(m_path.c_str()), z48PBinFile::CreateReadWrite));
        Check(m_database.Attach(std::move(file), 0, false));
    }
    ~Ours() {
        m_database.Close();
        std::filesystem::remove(m_path);
    }

    void Load(const std::vector<int32_t>& keys) {
        // Opened again for a cache that holds all nodes.
        Check(m_table.Create(m_database, u"Records", {.uniqueKeys = true}) && m_table.Close());
        Check(m_table.Open(m_database, u"Records", {.cacheSize = size_t{1} << 30}));
        Record record;
        for (const int32_t key : keys) Check(m_table.Insert(key, record, 0));
        // Belongs to the measured time, as the COMMIT does on the other side.
        Check(m_database.Flush());
    }
    void Load(const std::vector<TPlace>& places) {
        Check(m_places.Create(m_database, u"Places", kWorldBox, 3));
        // A place is a box without extent, its lower and upper corner being the same point.
        for (const TPlace& place : places) Check(m_places.Insert(place, {place.x, place.y, place.x, place.y}));
        Check(m_database.Flush());
    }

    bool Find(int32_t key) { return static_cast<bool>(m_table.Find(key)); }
    bool Read(int32_t key, Record& record) { return m_table.ReadRecord(m_table.Find(key), record); }
    // The query also offers places that share a cell with the area but lie outside it, so each one
    // is tested and adds 1 or 0.
    int64_t Count(const recti& area) {
        int64_t count = 0;
        Check(m_places.Query(area, [&](const TPlace& place) {
            count += area.Contains(place.x, place.y);
            return true;
        }));
        return count;
    }

private:
    std::string m_path = MakePath();
    z48PDbDatabase m_database;
    z48PDbTable<int32_t, 15> m_table;
    z48PDbGridTable<TPlace> m_places;
};

// ---- SQLite

class Lite {
public:
    Lite() {
        Check(sqlite3_open(m_path.c_str(), &m_database) == SQLITE_OK);
        // A negative cache size counts in KiB, so this is about 1 GB. The settings come before
        // BEGIN, since SQLite does not change synchronous or journal mode within a transaction.
        Run("PRAGMA cache_size=-1000000; PRAGMA synchronous=OFF; PRAGMA journal_mode=OFF");
        Run("CREATE TABLE records(key INTEGER PRIMARY KEY, record BLOB)");
        Run("CREATE VIRTUAL TABLE places USING rtree_i32(id, minX, maxX, minY, maxY)");
        Run("BEGIN");
        // Prepared only now, because SQLite resolves the table names at once and refuses a
        // statement whose table does not exist.
        m_find = Prepare("SELECT 1 FROM records WHERE key=?");
        m_read = Prepare("SELECT record FROM records WHERE key=?");
        // For points this takes in the lower edges and leaves out the upper ones: from 10 to 20, a
        // place at 10 counts and one at 20 does not. The order of the parameters is that in which
        // Count passes them.
        m_count = Prepare("SELECT count(*) FROM places WHERE maxX>=? AND minX<? AND maxY>=? AND minY<?");
    }
    ~Lite() {
        // Statements first: sqlite3_close refuses to close a connection that still has some.
        for (sqlite3_stmt* statement : {m_find, m_read, m_count}) sqlite3_finalize(statement);
        sqlite3_close(m_database);
        std::filesystem::remove(m_path);
    }

    void Load(const std::vector<int32_t>& keys) {
        const Record record;
        sqlite3_stmt* const insert = Prepare("INSERT INTO records VALUES(?,?)");
        // Bound once for all rows, since a reset keeps the bindings and Step sets only the first
        // parameter. SQLITE_STATIC makes SQLite use the bytes where they are, so the record has to
        // live until the statement is finalized.
        sqlite3_bind_blob(insert, 2, record.bytes, sizeof record.bytes, SQLITE_STATIC);
        for (const int32_t key : keys) Check(Step(insert, {key}) == SQLITE_DONE);
        sqlite3_finalize(insert);
        // Opens the next transaction at once: another Load needs one to commit, and the searches
        // run inside it instead of each taking its own lock.
        Run("COMMIT; BEGIN");
    }
    void Load(const std::vector<TPlace>& places) {
        sqlite3_stmt* const insert = Prepare("INSERT INTO places VALUES(?,?,?,?,?)");
        for (const TPlace& place : places) {
            Check(Step(insert, {place.id, place.x, place.x, place.y, place.y}) == SQLITE_DONE);
        }
        sqlite3_finalize(insert);
        Run("COMMIT; BEGIN");
    }

    bool Find(int32_t key) { return Step(m_find, {key}) == SQLITE_ROW; }
    bool Read(int32_t key, Record& record) {
        if (Step(m_read, {key}) != SQLITE_ROW) return false;
        // The blob belongs to SQLite and is valid only until the statement is stepped or reset
        // again, hence the copy. Its size is not asked for, as Load stores nothing but records of
        // this size.
        std::memcpy(record.bytes, sqlite3_column_blob(m_read, 0), sizeof record.bytes);
        return true;
    }
    int64_t Count(const recti& area) {
        // A count yields a row even when no place matches, so anything else is a failure.
        Check(Step(m_count, {area.minX, area.maxX, area.minY, area.maxY}) == SQLITE_ROW);
        return sqlite3_column_int64(m_count, 0);
    }

private:
    void Run(const char* sql) { Check(sqlite3_exec(m_database, sql, nullptr, nullptr, nullptr) == SQLITE_OK); }
    // The caller owns the statement and has to finalize it.
    sqlite3_stmt* Prepare(const char* sql) {
        sqlite3_stmt* statement = nullptr;
        Check(sqlite3_prepare_v2(m_database, sql, -1, &statement, nullptr) == SQLITE_OK);
        return statement;
    }
    // Runs a statement from its start with new values for its first parameters. The reset has to
    // come first, because SQLite refuses to bind to a statement that has been stepped and not
    // reset. Parameters count from 1, hence the increment before use. An insert ends with
    // SQLITE_DONE, a search that finds something with SQLITE_ROW.
    static int Step(sqlite3_stmt* statement, std::initializer_list<int32_t> values) {
        sqlite3_reset(statement);
        int index = 0;
        for (const int32_t value : values) sqlite3_bind_int(statement, ++index, value);
        return sqlite3_step(statement);
    }

    std::string m_path = MakePath();
    sqlite3* m_database = nullptr;
    sqlite3_stmt* m_find;
    sqlite3_stmt* m_read;
    sqlite3_stmt* m_count;
};

// ---- What is measured

template <class Database>
Database& Loaded() {
    // One filled database for each type, made at the first call and shared by all the searches.
    // They call this ahead of their timing loop, so the loading is not measured.
    static const auto database = [] {
        auto loaded = std::make_unique<Database>();
        loaded->Load(MakeKeys(false));
        loaded->Load(MakePlaces(kPlaces));
        return loaded;
    }();
    return *database;
}

template <class Database>
void FindKey(benchmark::State& state) {
    Database& database = Loaded<Database>();
    const std::vector<int32_t> keys = MakeKeys(false);
    size_t i = 0;
    // Starts with the second key and wraps around: at i = 1,000,000 the remainder is 0, the first
    // key. Each key exists, so a miss is an error and aborts.
    for (auto _ : state) Check(database.Find(keys[++i % keys.size()]));
}
BENCHMARK(FindKey<Ours>);
BENCHMARK(FindKey<Lite>);

template <class Database>
void FindAndReadRecord(benchmark::State& state) {
    Database& database = Loaded<Database>();
    const std::vector<int32_t> keys = MakeKeys(false);
    Record record;
    size_t i = 0;
    for (auto _ : state) Check(database.Read(keys[++i % keys.size()], record));
}
BENCHMARK(FindAndReadRecord<Ours>);
BENCHMARK(FindAndReadRecord<Lite>);

// Areas of so many degrees, and the places found in one.
template <class Database>
void FindPlaces(benchmark::State& state) {
    Database& database = Loaded<Database>();
    // 100,000 units make a degree, so an argument of 10 gives a side of 1,000,000.
    const auto size = static_cast<int32_t>(state.range(0) * 100'000);
    // The same seed as for the loaded places, so these are the first 1000 of them, and each area
    // starts at a place that exists.
    const std::vector<TPlace> corners = MakePlaces(1000);
    size_t i = 0;
    int64_t found = 0;
    for (auto _ : state) {
        const TPlace& corner = corners[++i % corners.size()];
        found += database.Count({corner.x, corner.y, corner.x + size, corner.y + size});
    }
    // An average for one search, which stays comparable when the two databases run different
    // numbers of iterations.
    state.counters["found"] = benchmark::Counter(static_cast<double>(found), benchmark::Counter::kAvgIterations);
}
BENCHMARK(FindPlaces<Ours>)->Arg(1)->Arg(10)->Arg(60);
BENCHMARK(FindPlaces<Lite>)->Arg(1)->Arg(10)->Arg(60);

template <class Database>
void LoadRecords(benchmark::State& state) {
    const std::vector<int32_t> keys = MakeKeys(state.range(0) != 0);
    // Each iteration creates a database, fills it and removes its file again, and all of that is
    // measured; only making the keys is not.
    for (auto _ : state) Database().Load(keys);
}
// 0 loads the keys shuffled, 1 in ascending order.
BENCHMARK(LoadRecords<Ours>)->ArgName("sorted")->Arg(0)->Arg(1)->Unit(benchmark::kMillisecond);
BENCHMARK(LoadRecords<Lite>)->ArgName("sorted")->Arg(0)->Arg(1)->Unit(benchmark::kMillisecond);

template <class Database>
void LoadPlaces(benchmark::State& state) {
    const std::vector<TPlace> places = MakePlaces(kPlaces);
    // A new database each time, as in LoadRecords, so that no iteration adds to the places of the
    // one before.
    for (auto _ : state) Database().Load(places);
}
BENCHMARK(LoadPlaces<Ours>)->Unit(benchmark::kMillisecond);
BENCHMARK(LoadPlaces<Lite>)->Unit(benchmark::kMillisecond);

}  // namespace
