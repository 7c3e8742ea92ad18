// A landmark store of a hundred thousand places: searches by area and by text, each beside a scan of the same places in
// memory.
//
// What bounds ours: each place found is read from the file, and each change writes the headers of four tables.
//
//     LandmarkBench --benchmark_filter=Area
#include <benchmark/benchmark.h>
#include <unistd.h>

#include <cstdlib>
#include <filesystem>
#include <random>
#include <string>

#include "Engine/JSR293/Landmarks/LandmarkStore.h"
#include "Engine/JSR293/Landmarks/LandmarkStoreMgr.h"
#include "Platform/Core/Platform.h"

using namespace z48Api;
using namespace z48ApiImpl;

namespace {

constexpr int32_t kPlaces = 100'000;

// Unlike assert, this evaluates its argument in every build, so calls with effects may stand in
// it. A failed step ends the run, as later times would mean nothing.
void Check(bool worked) {
    if (!worked) std::abort();
}

std::string MakeWord(std::mt19937& random) {
    std::string word;
    for (int i = 0; i < 8; ++i) word += static_cast<char>('a' + random() % 26);
    return word;
}

class Places {
public:
    // Built by the first benchmark that needs it and shared by all. The benchmarks that write to
    // the store are registered last, after the searches.
    static Places& Get() {
        static Places places;
        return places;
    }

    CLandmarkStore& GetStore() { return *m_store; }
    const std::vector<CLandmarkImpl>& GetList() const { return m_list; }

private:
    Places() {
        Check(z48Platform::Init());
        const z48PWString path(m_path.c_str());
        // The file has to be created before the store can open it.
        m_store = std::make_unique<CLandmarkStore>(m_manager, path);
        Check(CLandmarkStore::Create(path, {0x1000000}) == KNoError && m_store->Open() == KNoError);
        std::mt19937 random(1);
        // A third of them in one town.
        for (int32_t i = 0; i < kPlaces; ++i) {
            const auto near = [&](double middle, double reach) {
                // Gives a value from middle - reach up to just below middle + reach: a remainder
                // of 500000 gives -0.5, so near(48, 0.1) is 47.95.
                return middle + reach * (random() % 2'000'000 / 1e6 - 1);
            };
            CLandmarkImpl place;
            place.SetName(CStringImpl(z48PWString((MakeWord(random) + ' ' + MakeWord(random)).c_str())));
            place.GetAddressInfo().SetField(z48PWString(MakeWord(random).c_str()), CAddressInfoImpl::Street);
            place.GetAddressInfo().SetField(u"Springfield", CAddressInfoImpl::City);
            // Every third place, 33334 in all, falls within 0.1 degrees of latitude 48 and
            // longitude 11. The others spread over nearly the whole world.
            place.SetQualifiedCoordinates(CQualifiedCoordinatesImpl(
                i % 3 ? CCoordinatesImpl(near(0, 80), near(0, 170)) : CCoordinatesImpl(near(48, 0.1), near(11, 0.1))));
            // Every tenth place goes into category 3. OneOfMany_File relies on this when it picks
            // its places.
            Check(m_store->AddLandmark(place, i % 10 ? -1 : 3) == KNoError);
            m_list.push_back(place);
        }
        z48std::vector<int32_t> ids;
        // The first text search reads all places, so it is done here and Text_Store measures only
        // later ones. Text_First times that first search by itself.
        benchmark::DoNotOptimize(m_store->GetDatabase().GetLandmarks().FindText(u"a", ids));
    }
    // The store is still open here, as members are destroyed after this body. On POSIX systems an
    // open file can be removed and lasts until it is closed.
    ~Places() { std::filesystem::remove(m_path); }

    const std::string m_path = (std::filesystem::temp_directory_path() / (std::to_string(getpid()) + ".lmk")).string();
    // Declared before the store that is built with it, so that it outlives the store.
    CLandmarkStoreMgr m_manager;
    std::unique_ptr<CLandmarkStore> m_store;
    std::vector<CLandmarkImpl> m_list;
};

// Searches that make a list of what they find.
void Search(benchmark::State& state, const ILandmarkStore::TSearch& search) {
    CLandmarkStore& store = Places::Get().GetStore();
    int32_t count = 0;
    for (auto _ : state) {
        ILandmarkList* found = nullptr;
        Check(store.Search(found, search) == KNoError);
        count = found->GetCount();
        // The caller owns the list and has to release it in each round. Making it is part of the
        // time, as it is in Scan.
        found->Release();
    }
    state.counters["found"] = count;
}

template <class Filter>
void Scan(benchmark::State& state, Filter filter) {
    int32_t count = 0;
    for (auto _ : state) {
        CLandmarkList found;
        for (const CLandmarkImpl& place : Places::Get().GetList()) {
            if (filter(place)) found.Add(place);
        }
        count = found.GetCount();
    }
    state.counters["found"] = count;
}

const CRectangleGeographicArea kArea(CCoordinatesImpl(48.01, 11), CCoordinatesImpl(48, 11.01));
// The same square as kArea in map units, 100000 to a degree with longitude first: 48.01 becomes
// 4801000. It covers 1/400 of the town, so about 83 places are expected, and both must change
// together.
const recti kMapArea(1100000, 4800000, 1101000, 4801000);

void Area_Store(benchmark::State& state) {
    Search(state, {.area = &kArea});
}
void Area_Scan(benchmark::State& state) {
    Scan(state, [](const CLandmarkImpl& place) { return kMapArea.Contains(place.GetMapPosition()); });
}
// As the map asks in every frame.
void Area_Ids(benchmark::State& state) {
    z48std::vector<int32_t> ids;
    for (auto _ : state) {
        ids.clear();
        // Yields ids alone, without building a list of landmarks as Area_Store does.
        Places::Get().GetStore().GetDatabase().GetPlaces().FindInEnvelope(kMapArea, ids);
    }
    state.counters["found"] = static_cast<double>(ids.size());
}
BENCHMARK(Area_Store)->Unit(benchmark::kMicrosecond);
BENCHMARK(Area_Scan)->Unit(benchmark::kMicrosecond);
BENCHMARK(Area_Ids)->Unit(benchmark::kMicrosecond);

void Text_Store(benchmark::State& state) {
    // Stored names are lower case, so this matches only if case is ignored. Two words of eight
    // letters offer 12 positions for three letters, so about 100000 * 12 / 17576 = 68 names should
    // match.
    const CStringImpl name(u"QuA");
    Search(state, {.name = &name});
}
void Text_Scan(benchmark::State& state) {
    Scan(state, [](const CLandmarkImpl& place) { return place.GetName().Text().FindNoCase(u"QuA") >= 0; });
}
// Opens the store and searches: that reads all its places.
void Text_First(benchmark::State& state) {
    z48std::vector<int32_t> ids;
    for (auto _ : state) {
        // Opened anew in each round, because a database that has been searched before would no
        // longer show the cost of the first search.
        CLandmarksDatabase file;
        Check(file.Open(Places::Get().GetStore().GetPath()));
        benchmark::DoNotOptimize(file.GetLandmarks().FindText(u"QuA", ids));
    }
}
BENCHMARK(Text_First)->Unit(benchmark::kMicrosecond);
BENCHMARK(Text_Store)->Unit(benchmark::kMicrosecond);
BENCHMARK(Text_Scan)->Unit(benchmark::kMicrosecond);

// Single places, far from each other.
void OneOfMany_Read(benchmark::State& state) {
    CLandmarkStore& store = Places::Get().GetStore();
    CLandmarkImpl place;
    int32_t id = 0;
    for (auto _ : state) {
        // The ids in the store are even and start at 2. Step and modulus are even too, so each id
        // exists: 77772, 155542, 33312 and so on. It takes 20000 rounds until one returns.
        id = (id + 77770) % (2 * kPlaces);
        Check(store.GetLandmark(place, id + 2) == KNoError);
    }
}
BENCHMARK(OneOfMany_Read)->Unit(benchmark::kMicrosecond);

// Out of a category of ten thousand and into it again.
void OneOfMany_File(benchmark::State& state) {
    CLandmarkStore& store = Places::Get().GetStore();
    CLandmarkImpl place;
    int32_t number = 0;
    for (auto _ : state) {
        // Step and modulus are multiples of ten, so the number stays one, and those are the places
        // in category 3. The first is 7770, with id 15542.
        number = (number + 7770) % kPlaces;
        const int32_t id = 2 * number + 2;
        // The place is read first because AddLandmark needs it to file it again. Each round leaves
        // the category as it was, so the next ones find the same state.
        Check(store.GetLandmark(place, id) == KNoError && store.RemoveLandmarkFromCategory(id, 3) == KNoError &&
              store.AddLandmark(place, 3) == KNoError);
    }
}
BENCHMARK(OneOfMany_File)->Unit(benchmark::kMicrosecond);

void OneOfMany_Change(benchmark::State& state) {
    CLandmarkStore& store = Places::Get().GetStore();
    CLandmarkImpl place;
    int32_t id = 0;
    for (auto _ : state) {
        id = (id + 77770) % (2 * kPlaces);
        // Writes back what was just read, so the store keeps its contents however many rounds are
        // run.
        Check(store.GetLandmark(place, id + 2) == KNoError && store.UpdateLandmark(place) == KNoError);
    }
}
BENCHMARK(OneOfMany_Change)->Unit(benchmark::kMicrosecond);

}  // namespace
