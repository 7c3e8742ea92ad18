/*
 * Runs the search engine through refused requests, odd input, cancelling, parallel use, lack of
 * memory and damaged map files, and checks that a search still ends in a known state. Most tests
 * go through TestSearch, which starts a search and waits for its end, while the concurrent ones
 * call StartSearch themselves. GetOneOfEachKind supplies the requests, ListResults turns a result
 * into one text, and a run without disturbance gives the text to compare with. Progress objects
 * serve as hooks into the search, since their methods are called while it runs.
 */
#include <gmock/gmock.h>

#include <random>
#include <thread>

#include "tests/support/HeapRefusal.h"
#include "tests/support/TestPlatform.h"
#include "tests/support/map/OpenedMap.h"
#include "tests/support/map/SearchOracle.h"
#include "tests/support/map/TestSearch.h"

namespace {

// Read when the search has ended.
struct RecordedProgress final : IProgress {
    void NotifyStart() override { ++starts; }
    void SetRange(int32_t, int32_t) override {}
    void NotifyProgress(int32_t percent) override {
        // The value is stored before the hook is called, so inside the hook the size of the list
        // is the number of the current report, counted from 1.
        values.push_back(percent);
        if (onProgress) onProgress();
    }
    void NotifyComplete() override { ++completions; }

    int32_t starts = 0, completions = 0;
    std::vector<int32_t> values;
    std::function<void()> onProgress;
};

std::vector<TSearchInput> GetOneOfEachKind() {
    const vec2i market = GetTownPlace({0, 0});
    return {
        {.text = u"Bahnhofstrasse 3 Wallern", .place = market},
        {.text = u"hotel", .place = market},
        {.type = TSearchInput::AroundPoint, .place = market},
        {.type = TSearchInput::Proximity, .text = u"see", .place = market},
        {.type = TSearchInput::AroundPoint, .place = market, .resultMask = TSearchInput::OnlyAreas},
        {.type = TSearchInput::ReverseMatch, .place = market, .matchType = 2},
        {.type = TSearchInput::Step, .scenario = TSearchInput::CurrentArea, .place = market},
    };
}

// Names the items first and then the areas, so a search that finds only areas gives a text too.
// Two results count as equal when they have the same names in the same order.
std::u16string ListResults(CSearchResults& results) {
    std::u16string text;
    for (const TLocationData& item : results.GetItems()) text.append(item.name.View()).append(u"\n");
    for (const TAdminData& area : results.GetAdmins()) text.append(area.name.View()).append(u"\n");
    return text;
}

class LocationEngine : public PlatformTest {
protected:
    const vec2i m_market = GetTownPlace({0, 0});
    TestSearch m_search;
    // Bound once to the engine that m_search has at the start. A test that replaces that engine
    // must not use this fixture, as the reference would dangle.
    CLocationEngine& m_engine = *m_search.engine;
};
using LocationEngineConcurrent = LocationEngine;

TEST_F(LocationEngine, RefusesWhatIsNoSearch) {
    using enum TAlgErrors;
    const struct {
        TSearchInput input;
        TAlgErrors error;
        const char* message;
    } cases[] = {
        {{.type = 4}, None, "Invalid search option!"},
        {{.type = TSearchInput::AroundPoint, .resultMask = TSearchInput::Addresses}, InvalidSearch, "POI not selected"},
        {{.type = TSearchInput::AroundPoint}, None, "GetVisibleTiles(Rect(0,0,0,0)) failed!"},
        {{.type = TSearchInput::AlongRoute}, InvalidSearch, "started along route"},
        {{.type = TSearchInput::Proximity, .text = u"x"}, InvalidSearch, "outside map's boundaries!"},
        {{.type = TSearchInput::Step, .scenario = TSearchInput::WorldCities}, InvalidSearch, "World city search"},
        {{.text = u"  "}, InvalidSearch, "Hint: No locations found."},
    };
    for (const auto& [input, error, message] : cases) {
        // Without this the line about 0 locations, which each case writes, would be counted more
        // than once.
        m_log.Clear();
        EXPECT_TRUE(m_search.Run(input).empty());
        EXPECT_EQ(m_engine.GetError(), error) << message;
        EXPECT_EQ(m_log.Count(message), 1u) << message;
        EXPECT_EQ(m_log.Count("Found 0 locations with memory 0"), 1u);
    }
    const std::unique_ptr<CLocationEngine> store = CLocationEngine::Create();
    // An engine can be initialised without a reader and texts, but then it refuses to start a
    // search.
    EXPECT_TRUE(store->Init(nullptr, nullptr, 1, true));
    EXPECT_FALSE(store->StartSearch({}, nullptr));
}

// A route of the map server has it then.
TEST_F(PlatformTest, SearchesAMapThatWasAskedForBeforeItWasOpen) {
    TestSearch search;
    search.engine.reset();
    const uint32_t mapId = search.map.reader.GetMapId();
    C3DFile* const file = C3DFile::GetInstance(mapId);
    // The instance for this map id now exists without a reader. The engine made next finds it
    // already there and must still be able to search.
    ASSERT_TRUE(file->Init(nullptr, nullptr));
    search.engine = search.MakeEngine();
    EXPECT_FALSE(search.Find(u"Seestrasse 12").empty());
    // The engine goes before the file instance, so that nothing of it can still refer to the map.
    search.engine.reset();
    C3DFile::DeleteInstance(file, mapId);
}

TEST_F(LocationEngine, HostileRequestsEndLikeAnyOther) {
    const std::u16string texts[] = {
        u"",
        std::u16string(1000, u'e'),
        std::u16string(1000, u'中'),
        u";;[](),--<>",
        u"%s%n%d%ls%",
        u"\\p{Han}(?<!.*[",
        u"\xD800",
        u"see \xDC00\xD800",
        u"\b\b\a\b",
        u"中\b\b-\b|",
        u"1-2-3-4-5 99999999999999999999999 -2147483648",
        u"a b c d e f g h i j k l m n o p q r s t u v",
        u"<ISO>ZZZ<\\ISO>",
        u"<ISO>CHE<\\ISO>",
        u"香港號之-|5號之之3段段",
        u"中1-|-2中\b中",
        u"\u200F \u200E",
    };
    const vec2i places[] = {m_market,           kNoPlace,       {INT32_MIN, INT32_MIN},
                            {INT32_MAX - 1, 0}, {0, INT32_MAX}, {-18000000, 9000000}};
    const recti rects[] = {{}, {INT32_MIN, INT32_MIN, INT32_MAX, INT32_MAX}, {m_market, 500, 500}, {5, 5, -5, -5}, {}};
    constexpr uint32_t kTypes[] = {0, 0x10, 1, 3, 5};
    m_log.SetLevel(ELogLevel::Fatal);
    // Counts on from text to text, 204 rounds in all, so that a text meets other places,
    // rectangles and limits than the one before. In round 7, for example, the type is kTypes[2],
    // the place kNoPlace, the rectangle rects[2] and the most results 0.
    size_t round = 0;
    for (const std::u16string& text : texts) {
        for (size_t i = 0; i < 12; ++i, ++round) {
            RecordedProgress progress;
            const auto most = static_cast<uint16_t>(round % 7 == 0 ? 0 : round % 7 == 1 ? UINT16_MAX : 15);
            m_search.Run({.type = kTypes[i % 5],
                          .text = text.c_str(),
                          .place = i < 5 ? m_market : places[round % 6],
                          .maxDistance = round % 11 == 0 ? INT32_MIN : INT32_MAX - 1,
                          .rect = i < 5 ? recti() : rects[round / 3 % 5],
                          .matchType = 2,
                          .maxResults = most},
                         &progress);
            EXPECT_THAT(m_engine.GetError(), testing::AnyOf(TAlgErrors::None, TAlgErrors::InvalidSearch)) << round;
            // A refused request has to report like one that ran: one start, one completion, and
            // 100 as the last value.
            EXPECT_EQ(progress.starts, 1);
            EXPECT_EQ(progress.completions, 1);
            EXPECT_EQ(progress.values.back(), 100);
            EXPECT_THAT(progress.values, testing::Each(testing::AllOf(testing::Ge(0), testing::Le(100))));
        }
    }
}

// The search is held at each report of its progress in turn, until it has been told to stop.
TEST_F(LocationEngineConcurrent, ACancelAtAnyMomentLeavesAllOrNothing) {
    m_log.SetLevel(ELogLevel::Fatal);
    for (const TSearchInput& input : GetOneOfEachKind()) {
        RecordedProgress whole;
        // The undisturbed run gives the full result and the number of reports. Later runs must
        // make as many reports, or the wait for isHeld below would never end.
        m_search.Run(input, &whole);
        const std::u16string all = ListResults(m_engine.GetResults());
        ASSERT_FALSE(all.empty());
        for (size_t moment = 1; moment <= whole.values.size(); ++moment) {
            std::atomic<bool> isHeld = false;
            RecordedProgress progress;
            progress.onProgress = [&] {
                // Holds the search at exactly one report until Cancel has set the error. Without
                // this the search could be over before it is told to stop.
                if (progress.values.size() != moment) return;
                isHeld = true;
                while (m_engine.GetError() != TAlgErrors::SearchCancelled) std::this_thread::yield();
            };
            ASSERT_TRUE(m_engine.StartSearch(input, &progress));
            while (!isHeld) std::this_thread::yield();
            // A second search is refused while the first is held.
            EXPECT_FALSE(m_engine.StartSearch(input, nullptr));
            // Returns only when the search has ended. The checks below need that, and so do
            // progress and isHeld, which the search uses until then.
            m_engine.Cancel();
            EXPECT_FALSE(m_engine.IsBusy());
            EXPECT_EQ(progress.completions, 1);
            EXPECT_THAT(ListResults(m_engine.GetResults()), testing::AnyOf(all, u""));
            if (input.type == TSearchInput::ReverseMatch) continue;  // it runs to its end
            EXPECT_EQ(m_engine.GetError(), TAlgErrors::SearchCancelled);
            // At the first report nothing can have been found yet. At later ones the result may
            // already be complete.
            EXPECT_TRUE(moment > 1 || ListResults(m_engine.GetResults()).empty());
        }
        // An engine that goes away stops its search.
        EXPECT_TRUE(m_search.MakeEngine()->StartSearch(input, nullptr));
    }
}

// The fixture is the same as that of LocationEngine under another name, so a filter can pick the
// tests with threads by their suite.
TEST_F(LocationEngineConcurrent, SearchesOnOneMapFindWhatTheyFindAlone) {
    m_log.SetLevel(ELogLevel::Fatal);
    const std::vector<TSearchInput> inputs = GetOneOfEachKind();
    std::vector<std::u16string> alone;
    std::vector<std::unique_ptr<CLocationEngine>> engines;
    for (const TSearchInput& input : inputs) {
        m_search.Run(input);
        alone.push_back(ListResults(m_engine.GetResults()));
        // One engine for each kind of search, all on the map of m_search. They are started
        // together below and must not mix their results.
        engines.push_back(m_search.MakeEngine());
    }
    for (int32_t round = 0; round < 10; ++round) {
        for (size_t i = 0; i < inputs.size(); ++i) ASSERT_TRUE(engines[i]->StartSearch(inputs[i], nullptr));
        for (size_t i = 0; i < inputs.size(); ++i) {
            WaitFor(*engines[i]);
            EXPECT_EQ(ListResults(engines[i]->GetResults()), alone[i]);
        }
    }
}

TEST_F(LocationEngine, RunsOutOfMemoryAtAnyMomentAndGoesOnAfterwards) {
    m_log.SetLevel(ELogLevel::Fatal);
    for (const TSearchInput& input : GetOneOfEachKind()) {
        m_search.Run(input);
        const std::u16string all = ListResults(m_engine.GetResults());
        int32_t failures = 0;
        // The steps grow with the budget: 0 to 8 one by one, then 10, 12, 14, 16, 19 and so on.
        // This tries the early failures closely and reaches 400 in few runs.
        for (int64_t granted = 0; granted < 400; granted += 1 + granted / 8) {
            // On the thread of the search, from its first report to its last.
            struct Refusing final : IProgress {
                void NotifyStart() override { refusal.emplace(granted); }
                void SetRange(int32_t, int32_t) override {}
                void NotifyProgress(int32_t) override {}
                void NotifyComplete() override { refusal.reset(); }
                int64_t granted;
                std::optional<HeapRefusal> refusal;
            } progress;
            progress.granted = granted;
            m_search.Run(input, &progress);
            failures += m_engine.GetError() == TAlgErrors::NoMemoryForSearch;
            // A reverse match reports no lack of memory.
            if (m_engine.GetError() != TAlgErrors::None || input.type == TSearchInput::ReverseMatch) continue;
            // A search without an error must have found everything. A lack of memory may not
            // quietly shorten the list.
            EXPECT_EQ(ListResults(m_engine.GetResults()), all) << input.type << " " << granted;
        }
        // Shows that some budgets were too small, as otherwise nothing would have been tested.
        EXPECT_GT(failures, 0);
        // The same engine finds everything again once memory is no longer refused.
        m_search.Run(input);
        EXPECT_EQ(ListResults(m_engine.GetResults()), all);
    }
}

TEST_F(LocationEngine, AMapThatIsCutShortFailsTheSearch) {
    const TSearchInput reverse{.type = TSearchInput::ReverseMatch, .place = m_market, .matchType = 2};
    EXPECT_EQ(m_search.Run(reverse).size(), 1u);  // so its tiles are known to be there
    // The map was opened while the file was whole, so the cut shows only when a search reads
    // beyond byte 100.
    std::filesystem::resize_file(m_search.map.GetPath(0), 100);
    EXPECT_TRUE(m_search.Find(u"Tulpenweg").empty());
    EXPECT_EQ(m_engine.GetError(), TAlgErrors::SearchFailed);
    EXPECT_EQ(m_log.Count("SearchLocationsMultiMap failed!"), 1u);
    EXPECT_TRUE(m_search.Run(reverse).empty());
    EXPECT_EQ(m_engine.GetError(), TAlgErrors::SearchFailed);
}

TEST_F(PlatformTest, SearchesOfADamagedMapEnd) {
    m_log.SetLevel(ELogLevel::Fatal);
    std::mt19937 random(14);
    int32_t failures = 0;
    for (int32_t round = 0; round < 30; ++round) {
        TestSearch search;
        std::string file = TestSearch::GetTownFile();
        // The division comes before the shift, so the damage goes from one byte in 40 down to one
        // in 640. In a file of 40000 bytes that is 1000 in the first round and 62 in the fifth.
        for (size_t i = 0; i < file.size() / 40 >> round % 5; ++i)
            file[random() % file.size()] = static_cast<char>(random());
        // Opening for reading and writing does not cut the file, so the map that is already open
        // gets the damaged bytes in place. The stream closes at the end of this line, before the
        // first search.
        std::fstream(search.map.GetPath(0), std::ios::in | std::ios::out | std::ios::binary) << file;
        for (const TSearchInput& input : GetOneOfEachKind()) {
            const size_t count = search.Run(input).size();
            // Damage may go unnoticed or only change the result. What must hold is that a search
            // which reports failure gives no items.
            if (search.engine->GetError() != TAlgErrors::SearchFailed) continue;
            ++failures;
            EXPECT_EQ(count, 0u);
        }
    }
    EXPECT_GT(failures, 10);
}

}  // namespace
