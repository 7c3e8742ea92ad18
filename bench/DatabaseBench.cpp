// The record database beside SQLite: both hold a million records of 40 bytes under 32-bit keys, in a file of their own,
// with memory for all of it.
#include <benchmark/benchmark.h>
#include <sqlite3.h>
#include <stdlib.h>

#include <cstdio>
#include <filesystem>
#include <memory>
#include <random>
#include <vector>

#include "Platform/MemStream.h"
#include "Platform/Platform.h"
#include "Platform/db_table.h"

namespace {

constexpr int kRecords = 1'000'000;
constexpr size_t kRecordSize = 40;

struct Record : z48PDbRecord {
    bool Load(z48PStream& stream) override { return stream.Read(bytes, sizeof bytes) == sizeof bytes; }
    bool Save(z48PStream& stream) override { return stream.Write(bytes, sizeof bytes) == sizeof bytes; }
    char bytes[kRecordSize] = "";
};

using Table = z48PDbTable<int32_t, 15>;

std::vector<int32_t> RandomKeys() {
    std::vector<int32_t> keys(kRecords);
    for (int32_t i = 0; i < kRecords; ++i) keys[i] = i * 3;
    std::shuffle(keys.begin(), keys.end(), std::mt19937(1));
    return keys;
}

const std::vector<int32_t>& Keys() {
    static const std::vector<int32_t> keys = RandomKeys();
    return keys;
}

struct Ours {
    z48PDbDatabase database;
    Table table;
    explicit Ours(bool memory, bool sorted) {
        static const bool started = z48Platform::Init();
        if (!started) abort();
        if (memory) {
            auto s = std::make_unique<z48PBinMem>();
            s->Create(1 << 20, true);
            database.Attach(std::move(s), 0, false);
        } else
            database.Create(u"/tmp/bench_ours.db");
        if (!table.Create(database, u"Table", {.uniqueKeys = true})) abort();
        database.Flush();
        table.Close();
        if (!table.Open(database, u"Table", {.cacheSize = size_t{1} << 30})) abort();
        Record record;
        if (sorted) {
            for (int i = 0; i < kRecords; ++i)
                if (!table.Insert(i * 3, record, 0)) abort();
        } else
            for (int32_t key : Keys())
                if (!table.Insert(key, record, 0)) abort();
        if (!database.Flush()) abort();
    }
};

struct Lite {
    sqlite3* db = nullptr;
    void Run(const char* sql) {
        if (sqlite3_exec(db, sql, nullptr, nullptr, nullptr)) {
            puts(sqlite3_errmsg(db));
            abort();
        }
    }
    Lite(bool memory, bool sorted) {
        std::remove("/tmp/bench_lite.db");
        sqlite3_open(memory ? ":memory:" : "/tmp/bench_lite.db", &db);
        Run("PRAGMA cache_size=-1000000");
        Run("PRAGMA synchronous=OFF");
        Run("PRAGMA journal_mode=OFF");
        Run("CREATE TABLE t(key INTEGER PRIMARY KEY, record BLOB)");
        Run("BEGIN");
        sqlite3_stmt* st;
        sqlite3_prepare_v2(db, "INSERT INTO t VALUES(?,?)", -1, &st, nullptr);
        char r[kRecordSize] = "";
        for (int i = 0; i < kRecords; ++i) {
            sqlite3_bind_int(st, 1, sorted ? i * 3 : Keys()[i]);
            sqlite3_bind_blob(st, 2, r, sizeof r, SQLITE_STATIC);
            sqlite3_step(st);
            sqlite3_reset(st);
        }
        sqlite3_finalize(st);
        Run("COMMIT");
    }
    ~Lite() { sqlite3_close(db); }
};

void OursLoad(benchmark::State& state) {
    for (auto _ : state) {
        Ours o(state.range(0), state.range(1));
        benchmark::DoNotOptimize(o);
    }
}
void LiteLoad(benchmark::State& state) {
    for (auto _ : state) {
        Lite o(state.range(0), state.range(1));
        benchmark::DoNotOptimize(o);
    }
}
BENCHMARK(OursLoad)->Args({1, 0})->Args({1, 1})->Args({0, 0})->Args({0, 1})->Unit(benchmark::kMillisecond);
BENCHMARK(LiteLoad)->Args({1, 0})->Args({1, 1})->Args({0, 0})->Args({0, 1})->Unit(benchmark::kMillisecond);

void OursFind(benchmark::State& state) {
    static std::unique_ptr<Ours> o[2];
    auto& p = o[state.range(0)];
    if (!p) p = std::make_unique<Ours>(state.range(0), 0);
    size_t i = 0;
    const auto& k = Keys();
    Record r;
    const bool read = state.range(1);
    for (auto _ : state) {
        auto it = p->table.Find(k[i]);
        if (!it) abort();
        if (read) p->table.ReadRecord(it, r);
        if (++i == k.size()) i = 0;
    }
}
void LiteFind(benchmark::State& state) {
    static std::unique_ptr<Lite> o[2];
    auto& p = o[state.range(0)];
    if (!p) p = std::make_unique<Lite>(state.range(0), 0);
    size_t i = 0;
    const auto& k = Keys();
    const bool read = state.range(1);
    sqlite3_stmt* st;
    sqlite3_prepare_v2(p->db, read ? "SELECT record FROM t WHERE key=?" : "SELECT 1 FROM t WHERE key=?", -1, &st,
                       nullptr);
    if (state.range(2)) p->Run("BEGIN");
    char r[kRecordSize];
    for (auto _ : state) {
        sqlite3_bind_int(st, 1, k[i]);
        if (sqlite3_step(st) != SQLITE_ROW) abort();
        if (read)
            memcpy(r, sqlite3_column_blob(st, 0), sizeof r);
        else
            sqlite3_column_int(st, 0);
        sqlite3_reset(st);
        if (++i == k.size()) i = 0;
    }
    sqlite3_finalize(st);
    if (state.range(2)) p->Run("COMMIT");
}
BENCHMARK(OursFind)->Args({1, 0})->Args({1, 1})->Args({0, 0})->Args({0, 1});
BENCHMARK(LiteFind)->Args({1, 0, 1})->Args({1, 1, 1})->Args({0, 0, 0})->Args({0, 1, 0})->Args({0, 0, 1})->Args({0, 1,
                                                                                                                1});
}  // namespace
