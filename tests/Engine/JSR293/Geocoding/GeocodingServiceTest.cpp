/*
 * Searches the sample map by text, around a point and along a route, with the whole engine running
 * on a test phone. TestSearching sends a request, hears how it goes and gathers its results and
 * the codes it ended with, while Wait ticks the phone until the end. The first tests check what is
 * found, limited or refused. Those of the second fixture disturb a search that waits or runs in
 * its thread: they cancel it, close or damage its map, stop the engine or keep it busy with routes
 * and frames. Most of these finish with a plain search, to show that nothing stays broken.
 */
#include "Engine/JSR293/Geocoding/GeocodingService.h"

#include <gmock/gmock.h>

#include <fstream>
#include <random>

#include "Engine/ApiImpl/RunningEngine.h"
#include "Engine/JSR293/Geocoding/AtomicSearchObj.h"
#include "Engine/JSR293/JSRServer.h"
#include "Engine/Managers/Scene/SceneMaps.h"
#include "Engine/Managers/Scene/SceneMgr.h"
#include "sample/map/StoredMap.h"
#include "tests/support/Engine/TestMap.h"
#include "tests/support/Engine/TestSearching.h"
#include "tests/support/HeapRefusal.h"

using namespace z48Api;
using namespace z48ApiImpl;
using testing::AnyOf;
using testing::Contains;
using testing::ElementsAre;
using testing::IsEmpty;

namespace {

constexpr int32_t kPetrolStations = 256 + 2, kHotels = 256 + 9;

// Closing a map here takes it away from a search that is using it.
CQTMultiMapMgr& GetMapsInUse() {
    return z48GetSceneMgr()->GetMaps().GetOpenMaps();
}

uint32_t GetSearchedMapId() {
    return z48GetSceneMgr()->GetMaps().GetList()->GetEntry(0)->id;
}

CCoordinatesImpl InTown(double east, double north) {
    return TestRouting::TPlace{east, north}.ToCoordinates();
}

class GeocodingService : public testing::Test {
protected:
    // Also called by a test that has stopped the engine. The search is made only after the phone
    // has started, as it belongs to the running engine.
    void SetUp() override {
        ASSERT_EQ(m_phone.Start(), KNoError);
        m_search.emplace(m_phone);
    }

    // With category 0 no place of the map is selected, and a search around a point answers with
    // the address instead.
    void SelectOnly(int32_t category) {
        m_search->preferences.GetStoreSelection().RemoveStore(TestSearching::kPois);
        if (category) m_search->preferences.GetStoreSelection().Add(TestSearching::kPois, category);
    }
    int32_t SearchAround(const ICoordinates& position) {
        m_search->results.Clear();
        // Wait passes on the code of a request that was refused, so one result covers both a
        // refusal and an end.
        return m_search->Wait(
            m_search->service->SearchAround(m_search->results, &*m_search, position, &m_search->preferences, 1));
    }
    // A store with one place near the market, which is selected. Answers the place's category.
    int32_t SavePlace(int32_t& storeId, const std::string& name) {
        ILandmarkStoreManager& stores = *m_phone.GetEngine().GetLandmarkStoreManager();
        // The new id goes back to the caller, so that a second call with it adds to the same
        // store.
        if (storeId < 0) storeId = stores.CreateLandmarkStore(ApiText(name), false, 0, nullptr);
        ILandmarkStore* const store = stores.GetLandmarkStore(storeId);
        CLandmarkCategoryImpl category(-1, Wide(name), 1);
        CLandmarkImpl place;
        place.SetName(ApiText(name));
        place.SetQualifiedCoordinates(CQualifiedCoordinatesImpl(InTown(10, 10)));
        // The category has the id -1 until the store gives it one, so it has to be added before
        // the landmark that refers to it.
        EXPECT_EQ(store->AddCategory(category), KNoError);
        EXPECT_EQ(store->AddLandmark(place, category.GetId()), KNoError);
        stores.ReleaseLandmarkStore(store);
        return category.GetId();
    }
    void ExpectThatTheNextSearchWorks() {
        ASSERT_EQ(m_search->Find("hotel krone"), KNoError);
        EXPECT_THAT(m_search->GetNames(), Contains("Hotel Krone"));
        // The search must also have closed the map after itself; one still open would mean that an
        // earlier search has never let go of it.
        EXPECT_FALSE(GetMapsInUse().IsMapOpen(GetSearchedMapId()));
    }

    TestPhone m_phone;
    std::optional<TestSearching> m_search;
};

TEST_F(GeocodingService, APlaceComesWithAllThatTheMapKnowsOfIt) {
    // Given a null pointer instead of a list, the search makes the list itself, and the caller has
    // to free it.
    ILandmarkList* list = nullptr;
    ASSERT_EQ(m_search->Wait(m_search->service->FreeTextSearch(list, &*m_search, ApiText("hotel krone"), nullptr,
                                                               &m_search->preferences, 1)),
              KNoError);
    const std::unique_ptr<ILandmarkList> owned(list);
    ASSERT_THAT(NamesOf(list), ElementsAre("Hotel Krone"));
    const ILandmark& hotel = *list->Get(0);
    EXPECT_LT(hotel.GetQualifiedCoordinates().GetCoordinates().Distance(InTown(-190, 108)), 5);
    EXPECT_EQ(hotel.GetStoreId(), TestSearching::kPois);
    // A place from the map carries its category as its id, unlike a saved one with an id of its
    // own.
    EXPECT_EQ(hotel.GetId(), kHotels);
    EXPECT_EQ(Narrow(hotel.GetAddressInfo().GetField(IAddressInfo::Street)), "Marktgasse");
    EXPECT_EQ(Narrow(hotel.GetAddressInfo().GetField(IAddressInfo::PostalCode)), "3294");
    EXPECT_EQ(Narrow(hotel.GetAddressInfo().GetField(IAddressInfo::City)), "Wallern");
    ASSERT_EQ(hotel.GetContactInfo().GetCount(), 2);
    EXPECT_EQ(Narrow(hotel.GetContactInfo().GetValue(0)), "026 555 06 01");
    EXPECT_EQ(Narrow(hotel.GetContactInfo().GetValue(1)), "krone.example");
}

TEST_F(GeocodingService, AreaCountryAndNumberLimitWhatIsFound) {
    ASSERT_EQ(m_search->Find("tankstelle"), KNoError);
    EXPECT_EQ(m_search->results.GetCount(), 3);

    m_search->preferences.SetNumberA(2);
    // With two wanted of three, it may end either as a success or with word that there were more.
    EXPECT_THAT(m_search->Find("tankstelle"), AnyOf(KNoError, KTooManyResults));
    EXPECT_EQ(m_search->results.GetCount(), 2);
    m_search->preferences.SetNumberA(40);

    m_search->preferences.SetName(ApiText("CHE"));
    ASSERT_EQ(m_search->Find("tankstelle"), KNoError);
    EXPECT_EQ(m_search->results.GetCount(), 3);
    // The country is passed to the search as a tag behind the text, which the log shows.
    EXPECT_TRUE(m_phone.log.Has("tankstelle<ISO>CHE<\\ISO>"));

    // The station at the motorway lies within its bounds, in a corner.
    const CCircleGeographicArea circle(InTown(300, 100), 1800);
    // The area alone now says where to search; with neither an area nor a position the request
    // would be refused.
    m_search->preferences.SetPosition(nullptr);
    ASSERT_EQ(m_search->Find("tankstelle", &circle), KNoError);
    EXPECT_THAT(m_search->GetNames(), ElementsAre("Tankstelle Ring"));
}

TEST_F(GeocodingService, TheNearestComeFirstWhenTheyAreWanted) {
    const CCoordinatesImpl oberlorn = InTown(2560, 2222);
    m_search->preferences.SetPosition(&oberlorn);
    m_search->preferences.SetSwitchE(true);
    ASSERT_EQ(m_search->Find("tankstelle"), KNoError);
    EXPECT_THAT(m_search->GetNames(), ElementsAre("Tankstelle A24", "Tankstelle Ring", "Tankstelle Rebwil"));
    // Limited to one, it has to be the nearest, so the limit must not cut the list before it is
    // sorted.
    m_search->preferences.SetNumberA(1);
    m_search->Find("tankstelle");
    EXPECT_THAT(m_search->GetNames(), ElementsAre("Tankstelle A24"));
}

TEST_F(GeocodingService, AroundAPointItFindsTheSelectedPlacesOrTheAddress) {
    SelectOnly(kHotels);
    m_search->preferences.SetNumberC(2000);
    ASSERT_EQ(SearchAround(InTown(-400, 600)), KNoError);
    EXPECT_THAT(m_search->GetNames(), ElementsAre("Hotel Terminus", "Hotel Krone", "Seehotel"));

    // Nothing is selected any more, so the answer is the street at that point.
    SelectOnly(0);
    ASSERT_EQ(SearchAround(InTown(-742, 470)), KNoError);
    ASSERT_GT(m_search->results.GetCount(), 0);
    EXPECT_EQ(Narrow(m_search->results.Get(0)->GetAddressInfo().GetField(IAddressInfo::Street)), "Rosenweg");
}

TEST_F(GeocodingService, ARouteIsKeptUntilItHasBeenSearched) {
    TestRouting routing(m_phone);
    ASSERT_EQ(routing.Calculate({TestRouting::kStation, TestRouting::kOberlorn}), KNoError);
    SelectOnly(kPetrolStations);
    m_search->preferences.SetNumberC(150);
    const auto request = [&](const IRoute& route) {
        m_search->results.Clear();
        return m_search->service->SearchAlongRoute(m_search->results, &*m_search, route, nullptr, m_search->preferences,
                                                   1);
    };
    // A route that was never calculated is refused at once.
    EXPECT_EQ(request(CRouteImpl()), KBadArgument);
    ASSERT_EQ(request(routing.GetRoute()), KNoError);
    // The caller drops its route while the search still waits, so the request has to hold on to
    // the route itself.
    routing.routes.Clear();
    ASSERT_EQ(m_search->Wait(), KNoError);
    EXPECT_THAT(m_search->GetNames(), ElementsAre("<< Tankstelle A24")) << "on the left";

    ASSERT_EQ(routing.Calculate({TestRouting::kStation, TestRouting::kOberlorn}), KNoError);
    ASSERT_EQ(request(routing.GetRoute()), KNoError);
    // The map goes before the search has begun. A search by text would open it again, but one
    // along a route ends as failed.
    GetMapsInUse().CloseMap(GetSearchedMapId());
    EXPECT_EQ(m_search->Wait(), KFailed);
}

TEST_F(GeocodingService, EachSearchHasItsOwnSelectionOfSavedPlaces) {
    int32_t first = -1, second = -1;
    // Anna and Carl share the first store and Bert has the second, so a search must respect the
    // category and not just the store.
    const int32_t ofAnna = SavePlace(first, "Krone Anna"), ofCarl = SavePlace(first, "Krone Carl");
    const int32_t ofBert = SavePlace(second, "Krone Bert");
    TestSearching other(m_phone);
    m_search->preferences.GetStoreSelection().Add(first, ofCarl);
    m_search->preferences.GetStoreSelection().Add(second, ofBert);
    other.preferences.GetStoreSelection().Add(first, ofAnna);

    // This one is left waiting while the other is requested and run to its end, so both selections
    // exist at the same time. Commands run in order, so the first has ended as well when the other
    // has.
    ASSERT_EQ(m_search->Request("krone"), KNoError);
    ASSERT_EQ(other.Find("krone"), KNoError);
    EXPECT_THAT(m_search->GetNames(), ElementsAre("Hotel Krone", "Krone Bert", "Krone Carl"));
    EXPECT_THAT(other.GetNames(), ElementsAre("Hotel Krone", "Krone Anna"));
}

TEST_F(GeocodingService, CitiesOfTheWorldNeedNoMap) {
    m_search->preferences.SetSwitchB(false);
    m_search->preferences.SetSwitchG(false);
    // With both switches off there is nothing left to search, which is an error and not an empty
    // result.
    EXPECT_EQ(m_search->Find("paris"), KBadArgument) << "nothing to search in";
    m_search->preferences.SetSwitchD(true);
    ASSERT_EQ(m_search->Find("paris"), KNoError);
    EXPECT_THAT(m_search->GetNames(), ElementsAre("Paris [FRA]"));
    // No search of a map was logged, so the city came from elsewhere.
    EXPECT_FALSE(m_phone.log.Has("Search type"));
}

TEST_F(GeocodingService, ARequestThatIsRefusedIsNeverHeardOf) {
    const CCircleGeographicArea nowhere;
    EXPECT_EQ(m_search->Request(""), KBadArgument);
    // A circle without a centre gives KFailed, unlike the empty text and missing positions, which
    // are bad arguments.
    EXPECT_EQ(m_search->Request("krone", &nowhere), KFailed);
    EXPECT_EQ(SearchAround(CCoordinatesImpl()), KBadArgument);
    m_search->preferences.SetPosition(nullptr);
    EXPECT_EQ(m_search->Request("krone"), KBadArgument);
    // A tick gives a late call the chance to arrive; the listener must have heard neither a start
    // nor an end.
    m_phone.Tick();
    EXPECT_FALSE(m_search->isRunning);
    EXPECT_THAT(m_search->ends, IsEmpty());
}

TEST_F(GeocodingService, ItEndsWhenItsTimeIsUp) {
    m_search->preferences.SetNumberB(60);
    // An ordinary search fits into the limit of 60 seconds. The next one is then left waiting for
    // 60001 ms, just beyond it.
    ExpectThatTheNextSearchWorks();
    ASSERT_EQ(m_search->Request("krone"), KNoError);
    m_phone.Tick(60001);
    EXPECT_EQ(m_search->Wait(), KSearchTimedOut);
}

TEST_F(GeocodingService, AListenerMayCancelCloseTheMapOrSearchAgain) {
    TestSearching next(m_phone);
    for (std::function<void()>* moment : {&m_search->onStart, &m_search->onProgress, &m_search->onEnd}) {
        m_search->ends.clear();
        *moment = [&] {
            // All of this happens inside the listener's call: the search is cancelled, its map is
            // closed, the engine ticks once more and another search is requested.
            m_search->service->Cancel();
            GetMapsInUse().CloseMap(GetSearchedMapId());
            m_phone.Tick();
            EXPECT_EQ(next.Request("seehotel"), KNoError);
        };
        m_search->Find("krone");
        // It ends exactly once. At the end itself the result already stands, so the cancel comes
        // too late and the code is KNoError.
        EXPECT_THAT(m_search->ends, ElementsAre(moment == &m_search->onEnd ? KNoError : KCancelled));
        EXPECT_EQ(next.Wait(), KNoError);
        EXPECT_THAT(next.GetNames(), ElementsAre("Seehotel"));
    }
    // The same search is requested again from its own end. Find waits for that one too, so only
    // its result is left.
    m_search->onEnd = [&] { EXPECT_EQ(m_search->Request("seehotel"), KNoError); };
    EXPECT_EQ(m_search->Find("krone"), KNoError);
    EXPECT_THAT(m_search->GetNames(), ElementsAre("Seehotel"));
}

TEST_F(GeocodingService, WithoutMemoryItEndsOnceAndInACode) {
    // Made before memory is refused, so that only the search itself has to cope with the shortage.
    const CStringImpl text = ApiText("hotel krone");
    int32_t refusals = 0, code = KFailed;
    // The route keeps the map in use during the refusals. It has to be cleared before the last
    // check, which expects the map to be closed.
    TestRouting holdsTheMap(m_phone);
    ASSERT_EQ(holdsTheMap.Calculate({TestRouting::kStation, TestRouting::kOberlorn}), KNoError);
    // Each round grants a little more until the search succeeds: one byte more at a time up to 30,
    // then steps that grow by about a thirtieth, so many points of failure are met in few rounds.
    for (int64_t granted = 0; code != KNoError; granted += 1 + granted / 30, ++refusals) {
        ASSERT_LT(granted, 100000);
        const HeapRefusal refusal(granted);
        code = m_search->Wait(
            m_search->service->FreeTextSearch(m_search->results, &*m_search, text, nullptr, &m_search->preferences, 1));
        ASSERT_THAT(code, AnyOf(KNoError, KOutOfMemory, KFailed)) << granted;
    }
    // If hardly a round had failed, the refusals wouldn't have reached the search.
    EXPECT_GT(refusals, 5);
    // The rounds that failed must not have left results of their own in the list.
    EXPECT_EQ(m_search->results.GetCount(), 1);
    holdsTheMap.routes.Clear();
    ExpectThatTheNextSearchWorks();
}

class GeocodingServiceConcurrent : public GeocodingService {
protected:
    // While it waits, as its thread begins, and ever later.
    void LetItSearch(int32_t moment) {
        // Without a tick the search isn't started at all. With one it runs in its thread, and the
        // wait doubles with each moment: none for 1, 20 << 2 = 80 microseconds for 2 and about 20
        // ms for 10.
        if (moment == 0) return;
        m_phone.Tick();
        std::this_thread::sleep_for(std::chrono::microseconds(moment == 1 ? 0 : 20 << moment));
    }
};

TEST_F(GeocodingServiceConcurrent, ACancelOrAClosedMapEndsItAtAnyMoment) {
    // Each of the moments 0 to 10 comes twice, first with a cancel and then with a closed map.
    for (int32_t round = 0; round < 22; ++round) {
        const bool closesMap = round % 2;
        const int32_t moment = round / 2;
        m_search->ends.clear();
        ASSERT_EQ(m_search->Request("wallern"), KNoError);
        LetItSearch(moment);
        closesMap ? GetMapsInUse().CloseMap(GetSearchedMapId()) : m_search->service->Cancel();
        m_search->Wait();
        // Exactly one end, whichever of the two threads is first.
        ASSERT_EQ(m_search->ends.size(), 1u);
        // One that has not begun opens the map again.
        if (closesMap && moment == 0) continue;
        EXPECT_EQ(m_search->ends[0], closesMap ? KFailed : KCancelled) << round;
        // A search that was broken off leaves no partial results behind.
        EXPECT_THAT(m_search->GetNames(), IsEmpty());
        ExpectThatTheNextSearchWorks();
    }
}

TEST_F(GeocodingServiceConcurrent, AMapThatIsDamagedMeanwhileEndsItInACodeOrInResults) {
    const std::string path = m_phone / kInstalledRegion;
    std::string whole(std::filesystem::file_size(path), '\0');
    std::ifstream(path, std::ios::binary).read(whole.data(), std::ssize(whole));
    const auto write = [&path](const std::string& bytes) {
        // Opened for reading too, the file isn't cut to nothing first: the bytes are overwritten
        // in place, under a map that may be open.
        std::fstream(path, std::ios::in | std::ios::out | std::ios::binary) << bytes;
    };
    // A fixed seed gives the same damage in every run, so a failure can be repeated.
    std::mt19937 random(1);
    int32_t failures = 0;
    for (int32_t round = 0; round < 30; ++round) {
        std::string damaged = whole;
        // From 400 bytes in the first round to 12000 in the last.
        for (int32_t i = 0; i < 400 * (round + 1); ++i) damaged[random() % whole.size()] = static_cast<char>(random());
        m_search->ends.clear();
        ASSERT_EQ(m_search->Request(round % 2 ? "markt" : "rosenweg 5"), KNoError);
        LetItSearch(round % 3);
        write(damaged);
        const int32_t code = m_search->Wait();
        // Which code it ends with depends on what was hit and when; that it ends once, and without
        // a crash, does not.
        EXPECT_THAT(m_search->ends, ElementsAre(AnyOf(KNoError, KTooManyResults, KFailed, KNotFound, KOutOfMemory)));
        failures += code != KNoError;
        write(whole);
        // The file is whole again, but blocks read meanwhile may still be cached with the damage,
        // so the caches are opened anew.
        GetMapsInUse().ReopenDiskCaches();
    }
    // Fewer failures would mean that the damage hardly ever met what a search reads.
    EXPECT_GT(failures, 3);
    ExpectThatTheNextSearchWorks();
}

TEST_F(GeocodingServiceConcurrent, OneThatHasEndedCanBeginAgain) {
    int32_t saved = -1;
    const int32_t category = SavePlace(saved, "Krone Anna");
    m_search->preferences.GetStoreSelection().Add(saved, category);
    CGeocodingService& service = *z48GetJSRServer()->GetClient().GetGeocodingService();
    // Steps one search by hand, as the service would: set the list, announce, start, tick until it
    // is done and then complete it. SearchAgain is refused before there is a search and while one
    // runs.
    CAtomicSearchObj search(service, service.GetDevice(), 1);
    EXPECT_FALSE(search.SearchAgain()) << "there was none";
    ASSERT_TRUE(search.SetPreferences(m_search->preferences) && search.SearchText(ApiText("krone")));
    for (int32_t round = 0; round < 2; ++round) {
        // The list lives for one round only, so the search has to be given a new one before each
        // start.
        CLandmarkList found;
        search.SetResultList(found);
        search.Announce();
        search.Start();
        EXPECT_FALSE(search.SearchAgain()) << "it runs";
        while (!search.IsDone()) m_phone.Tick();
        search.OnComplete();
        EXPECT_THAT(NamesOf(&found), ElementsAre("Hotel Krone", "Krone Anna"));
        // Makes the search ready for the next round, which has to find the same with the text and
        // selection given once.
        EXPECT_TRUE(search.SearchAgain());
    }
}

TEST_F(GeocodingServiceConcurrent, TheEngineMayStopMeanwhile) {
    for (const int32_t moment : {0, 1, 6}) {
        TestProgress listener;
        ILandmarkList* results = nullptr;
        // Two requests, so that while one may be running the other still waits when the engine
        // stops.
        for (const char* text : {"wallern", "krone"}) {
            ASSERT_EQ(m_search->service->FreeTextSearch(results, &listener, ApiText(text), nullptr,
                                                        &m_search->preferences, 1),
                      KNoError);
        }
        // The preferences go with it while both searches are pending, so those can't rely on them
        // any longer. SetUp makes a new one after the restart.
        m_search.reset();
        LetItSearch(moment);
        m_phone.Stop();
        // Both were announced, but a stopping engine reports no end and hands out no list.
        EXPECT_EQ(listener.Take(), "start 0; start 0; ");
        EXPECT_EQ(results, nullptr);
        SetUp();
    }
    ExpectThatTheNextSearchWorks();
}

// The server runs its commands one after the other, so the search that runs beside the route is stepped by hand.
TEST_F(GeocodingServiceConcurrent, ASearchARouteAndFramesGiveWhatTheyGiveAlone) {
    TestMap map(m_phone);
    TestRouting routing(m_phone);
    TestSearching queued(m_phone);
    // The start moves by 10 metres each round, so no round asks for the route of an earlier one.
    const auto getWay = [](int32_t round) -> std::vector<TestRouting::TPlace> {
        return {{-605, 600.0 + round * 10}, TestRouting::kSeewil, TestRouting::kOberlorn};
    };
    // It takes the place of the last one in the cache.
    const std::vector<TestRouting::TPlace> otherWay = {TestRouting::kOberlorn, TestRouting::kStation};
    const auto getText = [](int32_t round) { return std::array{"wallern", "markt", "rosenweg 5"}[round % 3]; };
    const std::vector<uint32_t> picture = map.surface.Read();

    for (int32_t round = 0; round < 6; ++round) {
        CGeocodingService& service = *z48GetJSRServer()->GetClient().GetGeocodingService();
        CAtomicSearchObj search(service, service.GetDevice(), 1);
        CLandmarkList found;
        search.SetResultList(found);
        ASSERT_TRUE(search.SetPreferences(m_search->preferences) && search.SearchText(ApiText(getText(round))));
        // With the other way calculated last, the route requested next has to be worked out while
        // the searches run.
        ASSERT_EQ(routing.Calculate(otherWay), KNoError);
        ASSERT_EQ(routing.Request(getWay(round)), KNoError);
        ASSERT_EQ(queued.Request(getText(round)), KNoError);
        search.Announce();
        search.Start();
        // Goes on until the queued search and the one stepped by hand are both done. Each step
        // moves the view, so that frames load other parts of the map meanwhile.
        for (int32_t step = 0; queued.isRunning || !search.IsDone(); ++step) {
            // The centre wanders from -2000 to 2000 east and from -2000 to 1200 north, and the
            // zoom goes from 70 to 88 in steps of 6.
            map->CenterOnCoordinates(InTown((round * 7 + step) % 9 * 500.0 - 2000, step % 5 * 800.0 - 2000),
                                     70 + (round + step) % 4 * 6, map.GetCentre(), IMapService::TAnimation::None,
                                     nullptr);
            map.Tick();
        }
        search.OnComplete();
        ASSERT_EQ(routing.Wait(), KNoError);
        const uint32_t length = routing.GetRoute().GetLength();

        // Now the same route and the same search once more, each by itself, to compare with what
        // came out of the crowd.
        routing.routes.Clear();
        ASSERT_EQ(routing.Calculate(otherWay), KNoError);
        ASSERT_EQ(routing.Calculate(getWay(round)), KNoError);
        EXPECT_EQ(routing.GetRoute().GetLength(), length);
        EXPECT_EQ(m_search->Find(getText(round)), search.GetResult());
        // Without this, two empty lists would pass as equal.
        EXPECT_GT(found.GetCount(), 0);
        EXPECT_EQ(NamesOf(&found), m_search->GetNames());
        EXPECT_EQ(queued.GetNames(), m_search->GetNames());
    }
    routing.routes.Clear();
    map.ShowTown();
    map.Tick(40);
    // Names that stand keep their places, so those depend on the way that the view has come.
    EXPECT_LT(map.CountChangedPixels(picture), std::ssize(picture) / 10);
}

}  // namespace
