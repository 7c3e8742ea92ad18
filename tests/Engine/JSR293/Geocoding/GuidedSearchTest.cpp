/*
 * Runs three ways of finding a place on a phone started with sample maps: step by step, field by
 * field in a form, and by a whole address at once. A request returns a code, Wait() carries the
 * search to its end, and the out lists then hold the results. Step searches read their lists as
 * input too, so what one step found, or a test put in, narrows the next. One test changes the map
 * files between searches, another cancels a running one, and the last two check scenario masks and
 * the parsing of area names.
 */
#include <gmock/gmock.h>

#include "Engine/ApiImpl/RunningEngine.h"
#include "Engine/JSR293/Geocoding/GeocodingService.h"
#include "Engine/JSR293/Geocoding/GuidedSearchObj.h"
#include "Engine/Managers/Scene/SceneMaps.h"
#include "Engine/Managers/Scene/SceneMgr.h"
#include "Engine/MapRes/Data/ListInstalledMaps.h"
#include "SearchSys/src/Location/SearchResults.h"
#include "sample/map/StoredMap.h"
#include "tests/support/Engine/TestSearching.h"

using namespace z48Api;
using namespace z48ApiImpl;
using testing::Contains;
using testing::ElementsAre;
using testing::IsEmpty;

namespace {

std::string FieldOf(const ILandmark& place, int32_t field) {
    return Narrow(place.GetAddressInfo().GetField(field));
}

// The pointer that a search is to put its list into.
template <class Item>
struct TOutList {
    ~TOutList() {
        if (list) list->Release();
    }
    const Item& operator[](int32_t index) const { return *list->Get(index); }

    IList<Item>* list = nullptr;
};

class GuidedSearch : public testing::Test {
protected:
    // The region is written before the phone starts, and the engine is asked for its interfaces
    // after that. A failed ASSERT leaves just this function, not the test that called it.
    void Start(const SampleRegion& region = MakeBorderRegion()) {
        InstallRegion(m_phone / "", region);
        ASSERT_EQ(m_phone.Start(), KNoError);
        m_search.emplace(m_phone);
        m_search->preferences.SetSwitchG(false);
        m_steps = m_phone.GetEngine().GetExtension<IStepSearch>();
        ASSERT_EQ(m_phone.GetEngine().Produce(m_form), KNoError);
    }
    // "country|code|city|street|house"
    EApiResult RequestAddress(const std::string& fields, ILandmarkList*& results) {
        // part is new in each pass, so a field behind the last bar is set to an empty text:
        // "Schweiz||Wallern" puts Schweiz into 12 and Wallern into 9 and leaves 13, 5 and 6 empty.
        // The address dies on return, while the search may still be running.
        CAddressInfoImpl address;
        std::istringstream parts(fields);
        for (const int32_t field : {12, 13, 9, 5, 6}) {
            std::string part;
            std::getline(parts, part, '|');
            address.SetField(ApiText(part), field);
        }
        return m_search->service->SearchAddress(results, &*m_search, address, nullptr, nullptr, 1);
    }

    // Declared before m_search and so destroyed after it: the search must not outlive its phone.
    TestPhone m_phone;
    std::optional<TestSearching> m_search;
    IStepSearch* m_steps = nullptr;
    IAddressSearch* m_form = nullptr;
};

TEST_F(GuidedSearch, LeadsFromAPositionOverAStreetToAHouse) {
    Start();
    TOutList<ILandmark> places;
    TOutList<IAdminArea> areas, within;
    // The lists are input as well as output: within names the area to stay in, places the street
    // whose houses are wanted.
    const auto step = [&](const std::string& text, int32_t scenario) {
        return m_search->Wait(m_steps->StepSearch(places.list, areas.list, within.list, &*m_search, ApiText(text),
                                                  &m_search->preferences, scenario, 1));
    };
    const CCoordinatesImpl rosenweg = TestRouting::TPlace{-742, 470}.ToCoordinates();
    ASSERT_EQ(m_search->Wait(m_steps->SearchAdminAreasAt(within.list, rosenweg, &*m_search, true)), KNoError);
    ASSERT_THAT(NamesOf(within.list), ElementsAre("Schweiz", "Lorngau", "Seebezirk", "Wallern", "Neustadt"));
    // A copy, because the next step empties within, and a reference would point at an area the
    // list has let go.
    const CAdminAreaImpl swiss = static_cast<const CAdminAreaImpl&>(within[0]);

    ASSERT_EQ(step("wallern", IStepSearch::EAreas), KNoError);
    ASSERT_THAT(NamesOf(areas.list), Contains("Wallern"));
    EXPECT_THAT(NamesOf(within.list), IsEmpty());
    EXPECT_EQ(step("", IStepSearch::EStreets | IStepSearch::EHouseNumbers), KBadArgument) << "without a street";

    within.list->Add(swiss);
    ASSERT_EQ(step("rosenw", IStepSearch::EKeyword | IStepSearch::EStreets), KNoError);
    ASSERT_THAT(NamesOf(places.list), ElementsAre("Rosenweg"));
    EXPECT_THAT(NamesOf(areas.list), IsEmpty());

    ASSERT_EQ(step("5", IStepSearch::EStreets | IStepSearch::EHouseNumbers), KNoError);
    ASSERT_GT(places.list->GetCount(), 0);
    EXPECT_EQ(FieldOf(places[0], IAddressInfo::HouseNumber), "5");
    EXPECT_EQ(FieldOf(places[0], IAddressInfo::Street), "Rosenweg");
    EXPECT_EQ(FieldOf(places[0], IAddressInfo::City), "Wallern");
    const ICoordinates& house = places[0].GetQualifiedCoordinates().GetCoordinates();
    EXPECT_LT(house.Distance(rosenweg), 400);
    // The last text is a distance behind two marks: from "~~250", substr(2) leaves "250" for stoi.
    // It counts from the position in the preferences, not from the point where the search for
    // areas began.
    const IList<IString>& texts = places[0].GetTextList();
    EXPECT_NEAR(std::stoi(Narrow(*texts.Get(texts.GetCount() - 1)).substr(2)),
                house.Distance(m_search->preferences.GetPosition()), 30);
}

// As an application does that remembers somebody's town for as long as it runs.
TEST_F(GuidedSearch, AChosenTownOutlivesTheMapsThatWereThere) {
    Start();
    CInstalledMapsList& maps = *z48GetSceneMgr()->GetMaps().GetList();
    TOutList<ILandmark> places;
    TOutList<IAdminArea> areas, within;
    const CCoordinatesImpl here = TestRouting::TPlace{0, 0}.ToCoordinates();
    ASSERT_EQ(m_search->Wait(m_steps->SearchAdminAreasAt(within.list, here, &*m_search, true)), KNoError);
    const CAdminAreaImpl town = static_cast<const CAdminAreaImpl&>(within[3]);
    ASSERT_EQ(Narrow(town.name), "Wallern");
    // Puts the same copy of the town in before each search, whatever the last one left there. The
    // code from Wait is dropped; the names alone tell how it went.
    const auto find = [&] {
        within.list->Clear();
        within.list->Add(town);
        m_search->Wait(m_steps->StepSearch(places.list, areas.list, within.list, &*m_search, ApiText("rosenw"),
                                           &m_search->preferences, IStepSearch::EKeyword | IStepSearch::EStreets, 1));
        return NamesOf(places.list);
    };
    ASSERT_THAT(find(), ElementsAre("Rosenweg"));
    const CLandmarkImpl street(places[0]);

    // One more map, whose countries come first.
    const std::string abroad = m_phone / "Data/Maps/Abroad.cmap";
    WriteFile(abroad, MakeRegionFile(SampleMap(MakeLondon())));
    ASSERT_TRUE(maps.Reload(false));
    // Two countries of the border region and the new one. A town remembered by the index of its
    // country would now be sought in another.
    ASSERT_EQ(maps.GetCountryRegions().size(), 3u);
    EXPECT_THAT(find(), ElementsAre("Rosenweg"));

    // Another edition: the records of areas lie elsewhere.
    SampleRegion edition = MakeBorderRegion();
    // Each call lengthens the first district's name once more and writes over the installed file.
    // edition is captured by reference, so a change made to it between two calls goes into the
    // next file.
    const auto publish = [&](uint32_t version) {
        edition.districts[0].name.german += u" mit allen seinen Gemeinden";
        WriteFile(m_phone / kInstalledRegion, MakeRegionFile(SampleMap(edition), {.mapVersion = version}));
        return maps.Reload(false);
    };
    std::filesystem::remove(abroad);
    ASSERT_TRUE(publish(2));
    EXPECT_THAT(find(), ElementsAre("Rosenweg"));
    places.list->Clear();
    places.list->Add(street);
    m_search->Wait(m_steps->StepSearch(places.list, areas.list, within.list, &*m_search, ApiText("5"),
                                       &m_search->preferences, IStepSearch::EStreets | IStepSearch::EHouseNumbers, 1));
    ASSERT_GT(places.list->GetCount(), 0);
    EXPECT_EQ(FieldOf(places[0], IAddressInfo::HouseNumber), "5");

    // The country is sold with another map now.
    edition.mapId += 1;
    ASSERT_TRUE(publish(1));
    EXPECT_THAT(find(), ElementsAre("Rosenweg"));

    EXPECT_EQ(m_search->Wait(m_steps->SearchAdminAreasAt(within.list, here, &*m_search, true)), KNoError);
    EXPECT_THAT(NamesOf(within.list), Contains("Wallern"));

    WriteFile(abroad, MakeRegionFile(SampleMap(MakeLondon())));
    // The reload comes first, so that both maps are listed. The index is that of the border map: 0
    // if region 0 has its id, otherwise 1. London is then the one map left.
    ASSERT_TRUE(maps.Reload(false) && maps.DeleteRegion(maps.GetRegions()[0]->GetMapId() == edition.mapId ? 0 : 1));
    EXPECT_THAT(find(), IsEmpty());
    TOutList<IAdminArea> countries;
    m_search->preferences.SetPosition(&here);
    within.list->Clear();
    m_search->Wait(m_steps->StepSearch(places.list, countries.list, within.list, &*m_search, ApiText(""),
                                       &m_search->preferences, IStepSearch::EAreas, 1));
    EXPECT_THAT(NamesOf(countries.list), ElementsAre("United Kingdom")) << "also where its map is not";
}

TEST_F(GuidedSearch, AFormIsFilledFieldByField) {
    Start();
    TOutList<IAdminArea> countries;
    TOutList<ILandmark> cities, streets, houses, crossings;
    TestSearching& search = *m_search;
    ASSERT_EQ(search.Wait(m_form->SearchCountry(countries.list, ApiText(""), &search, nullptr)), KNoError);
    ASSERT_THAT(NamesOf(countries.list), ElementsAre("Frankreich", "Schweiz"));
    EXPECT_EQ(Narrow(countries[1].GetCountryCode().GetText()), "CHE");
    // The same call as above, but countries.list is set by now, and the form refuses a pointer
    // that is already set. Hence a list of its own for each field.
    EXPECT_EQ(m_form->SearchCountry(countries.list, ApiText(""), &search, nullptr), KBadArgument);

    ASSERT_EQ(search.Wait(m_form->SearchCity(cities.list, countries[1], ApiText("wall"), &search, nullptr)), KNoError);
    ASSERT_THAT(NamesOf(cities.list), ElementsAre("Wallern"));
    ASSERT_EQ(search.Wait(m_form->SearchStreet(streets.list, cities[0], ApiText("ros"), &search, nullptr)), KNoError);
    ASSERT_THAT(NamesOf(streets.list), ElementsAre("Rosenweg", "Chemin des Roses"));
    ASSERT_EQ(search.Wait(m_form->SearchHouseNumber(houses.list, streets[0], ApiText("5"), &search, nullptr)), 0);
    ASSERT_TRUE(houses.list);
    EXPECT_EQ(FieldOf(houses[0], IAddressInfo::HouseNumber), "5");

    ASSERT_EQ(search.Wait(m_form->SearchCrossing(crossings.list, streets[0], ApiText("schul"), &search, nullptr)), 0);
    ASSERT_THAT(NamesOf(crossings.list), ElementsAre("Rosenweg"));
    EXPECT_EQ(FieldOf(crossings[0], IAddressInfo::Crossing1), "Schulstrasse");

    TOutList<ILandmark> french;
    // An area made of nothing but a country code is enough here; no list of countries has to be
    // fetched first.
    const CAdminAreaImpl france(CLanguageCodeImpl(TLanguageCode::Pack("FRA")));
    ASSERT_EQ(search.Wait(m_form->SearchCity(french.list, france, ApiText("oberl"), &search, nullptr)), KNoError);
    EXPECT_THAT(NamesOf(french.list), ElementsAre("Oberlorn"));
}

TEST_F(GuidedSearch, AnAddressIsResolvedAsFarAsItGoes) {
    Start();
    // An address needs a country, by name or code, and a city or street beside it, or it is
    // refused. An unknown country or city is no error but gives no result. An unknown street falls
    // back to the city and drops the house: "Schweiz||Wallern|Nirgendwo|5" gives "Wallern||". The
    // beginning of a city's name will do, so Wall leads to Wallern.
    const struct {
        const char* address;
        int32_t code;
        const char* found;  // of the first result
    } cases[] = {
        {"Schweiz||Wallern|Rosenweg|5", KNoError, "Wallern|Rosenweg|5"},
        {"suisse||wallern|rosenweg|5", KNoError, "Wallern|Rosenweg|5"},
        {"Schweiz||Wall|Rosenweg", KNoError, "Wallern|Rosenweg|"},
        {"Schweiz|||Rosenweg|5", KNoError, "Wallern|Rosenweg|5"},
        {"Schweiz||Wallern", KNoError, "Wallern||"},
        {"Schweiz||Wallern|Nirgendwo|5", KNoError, "Wallern||"},
        {"Schweiz||Nirgendwo|Rosenweg", KNoError, ""},
        {"Atlantis||Wallern", KNoError, ""},
        {"|XX|Wallern", KNoError, ""},
        {"||Wallern|Rosenweg", KBadArgument, ""},
        {"Schweiz", KBadArgument, ""},
    };
    for (const auto& [address, code, found] : cases) {
        TOutList<ILandmark> places;
        EXPECT_EQ(m_search->Wait(RequestAddress(address, places.list)), code) << address;
        const auto field = [&places](int32_t index) { return FieldOf(places[0], index); };
        // A list that is set must hold a place, because field() reads places[0]. When nothing is
        // found the pointer stays null and the text is empty.
        EXPECT_EQ(places.list ? field(9) + '|' + field(5) + '|' + field(6) : "", found) << address;
    }
    TOutList<ILandmark> places;
    m_search->Wait(RequestAddress("|che|Wallern", places.list));
    EXPECT_TRUE(m_phone.log.Has("Search string = Switzerland"));
}

TEST_F(GuidedSearch, AnAddressIsFoundWhereTheMapNamesItsCountryOtherwise) {
    SampleRegion region = MakeTownAlone();
    region.countryNames[1] = u"Helvetien";
    region.countryNames[2] = u"Nigeria";
    Start(region);
    // Each entry brings the bar between name and code with it: "|CHE" fills the code, "CHE|" the
    // name. The country must be found even by a name that the map doesn't use.
    for (const std::string country : {"|CHE", "CHE|", "switzerland|", "Helvetien|"}) {
        TOutList<ILandmark> places;
        ASSERT_EQ(m_search->Wait(RequestAddress(country + "|Wallern|Rosenweg", places.list)), KNoError);
        EXPECT_THAT(NamesOf(places.list), ElementsAre("Rosenweg")) << country;
    }
    // Niger is the beginning of Nigeria, one of the map's names here, and must not be taken for
    // it, though a city may be shortened.
    for (const std::string country : {"Austria", "Niger"}) {
        TOutList<ILandmark> places;
        ASSERT_EQ(m_search->Wait(RequestAddress(country + "||Wallern|Rosenweg", places.list)), KNoError);
        EXPECT_THAT(NamesOf(places.list), ElementsAre()) << country;
    }
}

TEST_F(GuidedSearch, AnAddressIsSoughtInEachCityOfItsName) {
    SampleRegion region = MakeTownAlone();
    const auto rename = [](auto& place) {
        if (place.name.german == u"Seewil") place.name = {u"Oberlorn"};
    };
    std::ranges::for_each(region.districts, rename);
    std::ranges::for_each(region.points, rename);
    Start(region);
    for (const std::string street : {"Kapellenweg", "Bachweg"}) {
        TOutList<ILandmark> places;
        ASSERT_EQ(m_search->Wait(RequestAddress("Schweiz||Oberlorn|" + street, places.list)), KNoError);
        EXPECT_THAT(NamesOf(places.list), ElementsAre(street));
    }
}

// Only the city is told: who types in a form sees what he has chosen, an address book doesn't.
TEST_F(GuidedSearch, AnAddressIsNotTakenForOneThatIsNearlyTheSame) {
    Start();
    TOutList<ILandmark> places;
    ASSERT_EQ(m_search->Wait(RequestAddress("Schweiz||Wallern|Rosenwerg", places.list)), KNoError);
    EXPECT_THAT(NamesOf(places.list), ElementsAre("Wallern"));
}

TEST_F(GuidedSearch, AreasInHanScriptStandInTheSameFields) {
    const SampleRegion taipei = MakeTaipei();
    Start(taipei);
    // Map points count in steps of 1/100000, and the coordinates take y first: an x of 12150000
    // becomes 121.5 as the second argument.
    const vec2i point = taipei.links[0].points[0];
    m_search->preferences.GetStoreSelection().RemoveStore(TestSearching::kPois);
    ASSERT_EQ(
        m_search->Wait(m_search->service->SearchAround(
            m_search->results, &*m_search, CCoordinatesImpl(point.y / 1e5, point.x / 1e5), &m_search->preferences, 1)),
        KNoError);
    ASSERT_GT(m_search->results.GetCount(), 0);
    EXPECT_EQ(FieldOf(*m_search->results.Get(0), IAddressInfo::CountryCode), "TWN");
}

using GuidedSearchConcurrent = GuidedSearch;

TEST_F(GuidedSearchConcurrent, AnAddressIsCancelledInAnyOfItsSteps) {
    Start();
    // Each round starts afresh and cancels a tick later: round 0 right after the request, round 3
    // after three ticks at most. Once a search ends by itself there is nothing left to cancel, and
    // the loop stops.
    for (int32_t ticks = 0; ticks < 6; ++ticks) {
        TOutList<ILandmark> places;
        m_search->ends.clear();
        ASSERT_EQ(RequestAddress("Schweiz||Wallern|Rosenweg|5", places.list), KNoError);
        for (int32_t i = 0; i < ticks && m_search->isRunning; ++i) {
            std::this_thread::sleep_for(std::chrono::milliseconds(20));
            m_phone.Tick();
        }
        if (!m_search->isRunning) break;
        m_search->service->Cancel();
        m_search->Wait();
        EXPECT_THAT(m_search->ends, ElementsAre(KCancelled)) << ticks;
        EXPECT_EQ(places.list, nullptr);
    }
}

TEST(Scenarios, KeepWhatIsKnownAndGetWhatItImplies) {
    TestPhone phone;
    ASSERT_EQ(phone.Start(), KNoError);
    // Given bits stay and those they imply are added: 16384 becomes 24836, which is 16384 + 8192 +
    // 256 + 4, and 32768 gets all of these as well, which makes 57604. The first three are
    // complete already.
    const std::pair<int32_t, int32_t> known[] = {{50, 50}, {4130, 4130}, {2080, 2080}, {16384, 24836}, {32768, 57604}};
    for (const auto& [given, adjusted] : known) EXPECT_EQ(CAPISearchImpl::AdjustScenarioMasks(given), adjusted);
    EXPECT_FALSE(phone.log.Has("new masks"));
    EXPECT_EQ(CAPISearchImpl::AdjustScenarioMasks(4 | 512 | 65536 | 2), 2);
    EXPECT_TRUE(phone.log.Has("new masks"));
}

TEST(FoundAreas, TakeTheirCodeAndTheirParentsOutOfTheName) {
    // A code in closed brackets moves from the name to countryCode; otherwise the code set
    // beforehand stays. Parents follow, each ended by \a, nearest first, and fill the five levels
    // from the back: Seebezirk gets index 4, Lorngau 3. "open" lacks its end mark and is left out,
    // as is "too many", for which no level is left.
    const std::pair<const char16_t*, const char*> cases[] = {
        {u"[FRA] Frankreich", "Frankreich FRA |||||"},
        {u"[Seewil", "[Seewil CHE |||||"},
        {u"Seewil\aSeebezirk\aLorngau\aopen", "Seewil CHE |||Lorngau|Seebezirk|"},
        {u"a\a4\a3\a2\a1\a0\atoo many\a", "a CHE 0|1|2|3|4|"},
    };
    for (const auto& [name, expected] : cases) {
        TAdminData found;
        found.name = name;
        found.countryCode = TLanguageCode::Pack("CHE");
        CAdminAreaImpl area;
        FillAdminArea(CAdminItemView(found), area);
        std::string text = Narrow(area.name) + ' ' + area.countryCode.GetTextA() + ' ';
        for (const CStringImpl& parent : area.levelNames) text += Narrow(parent) + '|';
        EXPECT_EQ(text, expected);
    }
}

}  // namespace
