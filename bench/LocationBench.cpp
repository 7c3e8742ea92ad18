// Searches on a map with a hundred thousand links. A free text stands beside the same query for the beginnings of words
// in SQLite's full-text index, with its rows fetched; the search nearby beside the same on a map a tenth of the size.
#include <benchmark/benchmark.h>
#include <sqlite3.h>

#include "SearchSys/src/Location/Nearby/AroundPointSearch.h"
#include "SearchSys/src/Location/Text/FullTextSearch.h"
#include "sample/map/StoredMap.h"
#include "tests/support/TestPlatform.h"
#include "tests/support/map/SearchOracle.h"
#include "tests/support/map/TestSearch.h"

namespace {

// Times text searches and searches nearby on generated regions, and runs the same texts through an
// SQLite table filled with the names of the same region. A region is built once for each number of
// links and then shared by the benchmarks that ask for that size. Searching joins such a region
// with a platform and a search over its file; FreeText and Nearby reuse one context and replace
// its place and results for each search, while FreeTextWithEngine replaces the engine as well.
// Every pass takes the next place, scattered over the region.
constexpr int64_t kLinks = 100000;

// The members are initialised in the order of their declaration, and both the places and the file
// are made from the region, so the region must stay first.
struct Country {
    explicit Country(int64_t links) : region(MakeLargeRegion(links)), places(ListNamedPlaces(region)) {}

    SampleRegion region;
    std::vector<NamedPlace> places;
    std::string file = MakeRegionFile(SampleMap(region));

    // Multiplying by a prime scatters neighbouring numbers: of 1,000 places, i = 1, 2, 3 pick 919,
    // 838 and 757. Unless the number of places is a multiple of 7919, each of them has its turn.
    const NamedPlace& GetPlace(size_t i) const { return places[i * 7919 % places.size()]; }
};

// The platform must run.
const Country& GetCountry(int64_t links) {
    // A country is built only if its number of links is new. Entries of a std::map stay where they
    // are when others are added, so references given out earlier remain valid.
    static std::map<int64_t, Country> countries;
    return countries.try_emplace(links, links).first->second;
}

// The order matters: DenseRange runs from the first to the last of these, as 0, 1 and 2, and a new
// form is measured only if it stands between them.
enum EText { NameAndTown, Name, Beginning };

// A beginning is the first four UTF-16 units, or the whole name if it is shorter.
std::u16string GetText(const NamedPlace& place, int64_t form) {
    return form == NameAndTown ? place.name + u" " + place.town : form == Name ? place.name : place.name.substr(0, 4);
}

class Searching {
public:
    explicit Searching(int64_t links) : country(GetCountry(links)), search(std::vector{country.file}) {
        m_platform.log.SetLevel(ELogLevel::Warning);
    }

private:
    // Declared before country and search, so that it is constructed before GetCountry runs and
    // destroyed after the search.
    TestPlatform m_platform;

public:
    const Country& country;
    TestSearch search;
};

void FreeText(benchmark::State& state) {
    Searching map(kLinks);
    map.search.map.reader.AttachThread(200, 100, true);
    TestSearchContext run(map.search);
    size_t i = 0;
    for (auto _ : state) {
        const NamedPlace& place = map.country.GetPlace(++i);
        run.input = {.text = GetText(place, state.range()).c_str(),
                     .place = run.file.ToMapRelative(place.position),
                     .absolutePlace = place.position};
        // Without this, the check below could pass on the results of an earlier search.
        run.results.Clear();
        CFullTextSearch(run.context).SearchLocationsMultiMap();
        // Only a beginning may find nothing; a full name has to bring at least one result.
        if (run.results.GetItemCount() == 0 && state.range() != Beginning) return state.SkipWithError("not found");
    }
}

// As the API has it: a new engine, its thread and its caches for each search.
void FreeTextWithEngine(benchmark::State& state) {
    Searching map(kLinks);
    z48PMemMgr& heap = *z48Platform::GetMemMgr();
    size_t i = 0, peak = 0;
    for (auto _ : state) {
        const NamedPlace& place = map.country.GetPlace(++i);
        // The peak counts from the level at the start of this pass, and the largest growth of all
        // passes is reported.
        const size_t before = heap.GetCurrent();
        heap.ResetPeak();
        // The right side is evaluated first, so the engine of the previous pass is replaced only
        // once the new one exists.
        map.search.engine = map.search.MakeEngine();
        benchmark::DoNotOptimize(map.search.Find(GetText(place, state.range()), place.position).size());
        peak = std::max(peak, heap.GetPeak() - before);
    }
    state.counters["peak KB"] = static_cast<double>(peak) / 1024;
}

std::string ToUtf8(const std::u16string& text) {
    // The returned string copies the characters before the temporary ends. It stops at the first
    // null character.
    return z48PAString(z48PWTextRef(text)).c_str();
}

// The same names, in both languages and with those of their districts.
void FillTable(sqlite3* database, const SampleRegion& region) {
    // One transaction spans all rows; otherwise each INSERT would be committed on its own. The
    // coordinates are stored but left out of the index.
    sqlite3_exec(database, "CREATE VIRTUAL TABLE places USING fts5(name, areas, x UNINDEXED, y UNINDEXED); BEGIN",
                 nullptr, nullptr, nullptr);
    sqlite3_stmt* insert = nullptr;
    sqlite3_prepare_v2(database, "INSERT INTO places VALUES(?, ?, ?, ?)", -1, &insert, nullptr);
    const auto add = [&](const SampleName& name, int32_t district, const vec2i& position) {
        std::u16string areas;
        // Climbs from the district through its parents until a negative index, so a row is also
        // found by the names of the larger areas around it.
        for (; district >= 0; district = region.districts[district].parent) {
            areas += region.districts[district].name.german + u" " + region.districts[district].name.french + u"; ";
        }
        // SQLITE_TRANSIENT makes SQLite take its own copy, as the converted string is gone after
        // this statement.
        sqlite3_bind_text(insert, 1, ToUtf8(name.german + u" " + name.french).c_str(), -1, SQLITE_TRANSIENT);
        sqlite3_bind_text(insert, 2, ToUtf8(areas).c_str(), -1, SQLITE_TRANSIENT);
        sqlite3_bind_int(insert, 3, position.x);
        sqlite3_bind_int(insert, 4, position.y);
        sqlite3_step(insert);
        // A statement that has been stepped must be reset before new values can be bound to it.
        sqlite3_reset(insert);
    };
    // A street is entered with the centre of its district as its position, a point with its own.
    for (const SampleStreet& street : region.streets)
        add(street.name, street.district, region.districts[street.district].centre);
    for (const SamplePoint& point : region.points) add(point.name, point.district, point.position);
    sqlite3_finalize(insert);
    // Merges the index into a single structure, so that the queries do not pay for pieces left
    // over from filling it.
    sqlite3_exec(database, "COMMIT; INSERT INTO places(places) VALUES('optimize')", nullptr, nullptr, nullptr);
}

void FreeTextInSqlite(benchmark::State& state) {
    TestPlatform platform;
    const Country& country = GetCountry(kLinks);
    sqlite3* database = nullptr;
    sqlite3_open(":memory:", &database);
    FillTable(database, country.region);
    sqlite3_stmt* select = nullptr;
    sqlite3_prepare_v2(database, "SELECT name, areas, x, y FROM places WHERE places MATCH ?", -1, &select, nullptr);
    size_t i = 0, rows = 0;
    for (auto _ : state) {
        // Each word becomes a quoted prefix, and all of them must match: Bad Town turns into
        // "Bad"* "Town"*. A space closes one word and opens the next; the quote here and the one
        // added at the binding enclose the whole.
        std::string query = "\"";
        for (const char byte : ToUtf8(GetText(country.GetPlace(++i), state.range()))) {
            query += byte == ' ' ? "\"* \"" : std::string(1, byte);
        }
        sqlite3_bind_text(select, 1, (query + "\"*").c_str(), -1, SQLITE_TRANSIENT);
        for (; sqlite3_step(select) == SQLITE_ROW; ++rows) {
            // Reading the columns belongs to the measured work; the names are asked for in UTF-16,
            // the form our own texts have.
            for (int column : {0, 1}) benchmark::DoNotOptimize(sqlite3_column_text16(select, column));
            for (int column : {2, 3}) benchmark::DoNotOptimize(sqlite3_column_int(select, column));
        }
        sqlite3_reset(select);
    }
    state.counters["rows"] = static_cast<double>(rows) / static_cast<double>(i);
    sqlite3_finalize(select);
    sqlite3_close(database);
}

void Nearby(benchmark::State& state) {
    Searching map(state.range());
    map.search.map.reader.AttachThread(200, 100, true);
    TestSearchContext run(map.search);
    TPoiFilter::TCategories all;
    all.fill(UINT8_MAX);
    size_t i = 0;
    for (auto _ : state) {
        run.input.place = run.file.ToMapRelative(map.country.GetPlace(++i).position);
        run.results.Clear();
        CAroundPointSearch(run.context, all).SearchPOIAroundPoint();
        // Demands a full list, so that both sizes of map deliver equally many results and their
        // times can be compared.
        if (run.results.GetItemCount() != run.input.maxResults) return state.SkipWithError("not found");
    }
}

BENCHMARK(FreeText)->DenseRange(NameAndTown, Beginning)->Unit(benchmark::kMicrosecond);
BENCHMARK(FreeTextInSqlite)->DenseRange(NameAndTown, Beginning)->Unit(benchmark::kMicrosecond);
// The engine searches on its own thread, whose work the CPU time of the benchmark's thread alone
// would leave out.
BENCHMARK(FreeTextWithEngine)
    ->DenseRange(NameAndTown, Beginning)
    ->MeasureProcessCPUTime()
    ->Unit(benchmark::kMicrosecond);
BENCHMARK(Nearby)->Arg(kLinks / 10)->Arg(kLinks)->Unit(benchmark::kMicrosecond);

}  // namespace
