/*
 * Checks the search in steps, in which a user goes from country to area, street and house, against
 * sample regions built in memory. Descend follows a path of area names, Run does one step for a
 * scenario, a chosen area or location and a typed text, and what one step finds is the choice for
 * the next. The request inside Steps persists between runs, so a limit, mask or place set in a
 * test holds for its later steps as well. Expected values come from names in the sample or are
 * worked out from its links, junctions and points.
 */
#include <gmock/gmock.h>

#include <set>

#include "SearchSys/src/Location/Steps/Places/PointSearch.h"
#include "SearchSys/src/Location/Steps/StepSearch.h"
#include "SearchSys/src/Location/Steps/Streets/CrossingStep.h"
#include "SearchSys/src/Location/Steps/Streets/HousesOfLink.h"
#include "sample/map/StoredMap.h"
#include "tests/SearchSys/src/Location/Steps/StepWalk.h"
#include "tests/support/HeapRefusal.h"
#include "tests/support/PrintText.h"
#include "tests/support/TestPlatform.h"
#include "tests/support/map/SearchOracle.h"

namespace {

using namespace StepFor;
using Names = Steps::Names;
using testing::IsEmpty;

// Wallern, with Oberlorn in France.
class StepsAtTheBorder : public PlatformTest {
protected:
    // The locations that Run returns are dropped; the areas are read from the engine afterwards
    // and belong to this same run.
    Names FindAreas(uint16_t scenario, const TAdminData& area, const std::u16string& text) {
        m_steps.Run(scenario, area, text);
        return m_steps.GetAreaNames();
    }
    // Chosen may be an area or a location found by an earlier step.
    template <class Chosen>
    Names Find(uint16_t scenario, const Chosen& chosen, const std::u16string& text = {}) {
        return Steps::GetNames(m_steps.Run(scenario, chosen, text));
    }
    // Tells of the latest run, so it has to be asked before the next one.
    TAlgErrors GetError() const { return m_steps.search.engine->GetError(); }

    // The order of these members matters: m_steps is built from m_region, and the areas below are
    // found through m_steps. If a path isn't there, value() throws and the test fails before its
    // body.
    const SampleRegion m_region = MakeBorderRegion();
    Steps m_steps{m_region};
    const TAdminData m_none = TAdminData::MakeNone();
    const TAdminData m_swiss = m_steps.Descend({u"Schweiz"}).value();
    const TAdminData m_french = m_steps.Descend({u"Frankreich"}).value();
    const TAdminData m_wallern = m_steps.Descend({u"Schweiz", u"Lorngau", u"Seebezirk", u"Wallern"}).value();
};

TEST_F(StepsAtTheBorder, EveryAreaStreetHouseAndCrossingIsFound) {
    const StepOutcome outcome = WalkAllSteps(m_steps, 23);
    for (const StepTally& tally : {outcome.areas, outcome.listedStreets, outcome.typedStreets, outcome.houses,
                                   outcome.addressStreets, outcome.listedHouses, outcome.crossings}) {
        // Without a least number of tries, a walk that found nothing to try would pass with no
        // faults.
        EXPECT_GT(tally.tried, 10);
        EXPECT_THAT(tally.faults, IsEmpty());
    }
}

TEST_F(StepsAtTheBorder, AreasAreListedByWhatIsTyped) {
    // The two scenarios list the same countries in opposite order: as parts Schweiz comes first,
    // as countries Frankreich does.
    EXPECT_EQ(FindAreas(kParts, m_none, u""), (Names{u"[CHE] Schweiz", u"[FRA] Frankreich"}));
    EXPECT_EQ(FindAreas(kCountry, m_none, u""), (Names{u"[FRA] Frankreich", u"[CHE] Schweiz"}));
    EXPECT_EQ(FindAreas(kCountry, m_none, u"suis"), Names{u"[CHE] Schweiz"});
    EXPECT_EQ(FindAreas(kPartsByText, m_wallern, u"alt"), Names{u"Altstadt"});
    EXPECT_EQ(FindAreas(kPartsByText, m_swiss, u"alt"), Names{u"Lorngau"});  // which holds it
    EXPECT_EQ(FindAreas(kPartsByText, m_french, u"alt"), Names{});
    EXPECT_EQ(FindAreas(kAreas, m_swiss, u"w"), Names{u"Wallern"});
    // The name comes first, then the chain from the area itself up to the country, each closed by
    // \a. So Rebwil stands there twice.
    EXPECT_EQ(FindAreas(kAreaPaths, m_swiss, u"reb"), Names{u"Rebwil\aRebwil\aWallern\aSeebezirk\aLorngau\aSchweiz\a"});
}

TEST_F(StepsAtTheBorder, TheTreeHasEachMatchBelowItsParents) {
    EXPECT_EQ(FindAreas(kTree, m_swiss, u"vigny"), (Names{u"Lorngau", u"Seebezirk", u"Wallern", u"Vigny"}));
    for (int32_t i = 0; i < 4; ++i) {
        const CAdminItemView area = m_steps.search.engine->GetResults().GetAdmin(i);
        // Each area refers to the one listed just before it: Lorngau has -1 for no parent,
        // Seebezirk 0, Wallern 1 and Vigny 2. Vigny alone matches the text and is marked.
        EXPECT_EQ(area.GetParentRef(), i - 1);
        EXPECT_EQ(area.IsTopMarked(), i == 3);
    }
    EXPECT_EQ(FindAreas(kTree, m_french, u"seewil"), (Names{u"Hochlorn", u"Oberlorn", u"Seewil"}));
}

TEST_F(StepsAtTheBorder, PartsStayInWhichSomethingIsFound) {
    m_steps.request.place = GetTownPlace({0, 0});
    EXPECT_EQ(Find(kPartsAndPlaces, m_wallern, u"reb"), (Names{u"Rebbergweg", u"Rebgasse"}));
    // These are the areas of the run just above, so no other search may come between. They are the
    // parts to which the two streets belong.
    EXPECT_EQ(m_steps.GetAreaNames(), (Names{u"Sonnenhalde", u"Rebwil"}));
    // By an area's word only together with one of its own.
    EXPECT_EQ(Find(kPlaces, m_swiss, u"reb sonnenhalde"), Names{u"Rebbergweg"});
    // Both words belong to areas and none to a street or place, so nothing is found.
    EXPECT_EQ(Find(kPlaces, m_swiss, u"altstadt wallern"), Names{});
    EXPECT_EQ(Find(kPlaces, m_swiss, u"dorf"), Names{u"Dorfgasse"});
    EXPECT_EQ(Find(kPlaces, m_french, u"dorf"), Names{u"Dorfstrasse"});
    EXPECT_EQ(Find(kPlaces, m_swiss, u"forgerons"), Names{u"Rue des Forgerons"});
    EXPECT_EQ(Find(kPostcodes, m_swiss), (Names{u"3294", u"3295", u"3297"}));
}

// From the tiles for somebody who stands in the area, from its lists for anybody else.
TEST_F(StepsAtTheBorder, PointsOfInterestComeNearestFirst) {
    constexpr uint8_t kHotel = 9;
    m_steps.request.resultMask = TSearchInput::Pois;
    m_steps.request.maxResults = 6;
    // The first place lies in the Swiss area and the second outside it, which makes the search
    // take its two different ways.
    for (const vec2d& metres : {vec2d(0, 0), vec2d(2600, 2240)}) {
        const vec2i place = m_steps.request.place = GetTownPlace(metres);
        const auto isSwiss = [&](const SamplePoint& poi) {
            return m_region.GetCountryOf(poi.district).id == m_region.country;
        };
        Names expected;
        for (const SamplePoint* poi : ListNearestPois(m_region, place, isSwiss)) expected.push_back(poi->name.german);
        // The sample lists all Swiss points by distance; the search stops at maxResults, which is
        // 6.
        expected.resize(6);
        EXPECT_EQ(Find(kPlaces, m_swiss), expected);
    }
    m_steps.request.place = GetTownPlace({0, 0});
    // One bit for each category, eight to a byte: 9 is bit 9 % 8 = 1 of the second byte, so that
    // byte is 2.
    m_steps.request.poiCategories = {0, 1 << kHotel % 8};
    EXPECT_EQ(Find(kPlaces, m_wallern), (Names{u"Hotel Krone", u"Seehotel", u"Hotel Terminus"}));
    EXPECT_EQ(Find(kPlaces, m_wallern, u"hotel"), (Names{u"Hotel Krone", u"Seehotel", u"Hotel Terminus"}));
}

// The nearest may lie in a cell whose centre is not.
TEST_F(StepsAtTheBorder, TheNearestOfTheChosenCategoriesAreNotMissed) {
    m_steps.request.resultMask = TSearchInput::Pois;
    m_steps.request.maxResults = 2;
    // All categories are allowed, but the filter is set, so the search has to work as for chosen
    // ones.
    m_steps.request.poiCategories.emplace().fill(0xFF);
    const auto isSwiss = [&](const SamplePoint& poi) {
        return m_region.GetCountryOf(poi.district).id == m_region.country;
    };
    // A grid of 7 by 5 places, so that the borders of cells fall differently around each of them.
    for (double east = -900; east < 900; east += 290) {
        for (double north = -500; north < 900; north += 330) {
            const vec2i place = m_steps.request.place = GetTownPlace({east, north});
            const vec2i expected = ListNearestPois(m_region, place, isSwiss).at(1)->position;
            // The second of two is compared, as it is the farthest that still has to be right.
            // Distances are compared instead of names, because two points may be equally far.
            const vec2i found = m_steps.Run(kPlaces, m_swiss, u"").at(1).position;
            EXPECT_NEAR(GetMetresBetween(place, found), GetMetresBetween(place, expected), 2) << east << " " << north;
        }
    }
}

TEST_F(StepsAtTheBorder, ATownLeadsToItsOwnStreets) {
    // Both countries have a Seewil, so the name alone can't tell which streets are meant; the
    // chosen location has to.
    const std::vector<TLocationData> swiss = m_steps.Run(kTown, m_swiss, u"seew"),
                                     french = m_steps.Run(kTown, m_french, u"seew");
    ASSERT_EQ(Steps::GetNames(swiss), Names{u"Seewil"});
    ASSERT_EQ(Steps::GetNames(french), Names{u"Seewil"});
    // The brackets hold the areas above the town, up to the country.
    EXPECT_EQ(swiss[0].name.View(), u"Seewil [;Seewil;Seebezirk;Lorngau;Schweiz]");
    EXPECT_EQ(Find(kStreet, swiss[0]), (Names{u"Hafenweg", u"Dorfgasse", u"Kapellenweg", u"Chemin du Port",
                                              u"Ruelle du Village", u"Chemin de la Chapelle"}));
    EXPECT_EQ(Find(kStreet, french[0], u"b"), Names{u"Bachweg"});
    EXPECT_EQ(Find(kTown, m_swiss, u"altstadt wallern"), Names{u"Altstadt"});

    // Set after the searches above, which would otherwise be cut to two results as well.
    m_steps.request.maxResults = 2;
    EXPECT_EQ(Find(kStreet, m_wallern, u"s").size(), 2u);
    EXPECT_EQ(m_steps.search.engine->GetHint(), TAlgErrors::TooManyFound);
}

TEST_F(StepsAtTheBorder, HousesAndCrossingsAreNarrowedByWhatIsTyped) {
    const TLocationData street = m_steps.Run(kStreet, m_wallern, u"berner str").at(0);
    // No house has the number 9999, so the last one of the street is given, which is 476.
    EXPECT_EQ(Steps::GetNames(m_steps.FindHouse(street, u"9999")), Names{u"<476>Berner Strasse"});
    // The typed number stands before \r and the street's name after it. It has to begin the house
    // number: 47 and 476 fit, 147 doesn't.
    EXPECT_THAT(Find(kHouses, street, u"47\rBerner Strasse"),
                testing::AllOf(testing::Contains(u"<47>Berner Strasse"), testing::Contains(u"<476>Berner Strasse"),
                               testing::Each(testing::Not(u"<147>Berner Strasse"))));

    // The chosen street itself comes first, with a kind of its own, and the crossing streets
    // follow.
    const std::vector<TLocationData> found = m_steps.Run(kCrossings, street, u"indus\rBerner Strasse");
    ASSERT_EQ(Steps::GetNames(found), (Names{u"Berner Strasse", u"Industriestrasse"}));
    EXPECT_EQ(found[0].kind, LocationKind::kChosenStreet);
    for (const char16_t* name : {u"Berner Strasse", u"Industriestrasse"}) {
        // A real crossing is a point on links of both streets, so its position is looked up in the
        // links of the sample under each name.
        EXPECT_TRUE(std::ranges::any_of(m_region.links, [&](const SampleLink& link) {
            return m_region.streets[link.street].name.german == name &&
                   std::ranges::count(link.points, found[1].position) > 0;
        }));
    }
}

TEST_F(StepsAtTheBorder, AStreetThatComesNearIsFollowedToItsLastHouse) {
    TLocationData street = m_steps.Run(kPlaces, m_wallern, u"Moosstrasse").at(0);
    const std::vector<TLocationData> last = m_steps.FindHouse(street, u"9999");
    // way leads from the first house to the last, and turned round it leads out of the street at
    // its beginning.
    const vec2i first = m_steps.FindHouse(street, u"1").at(0).position, way = last.at(0).position - first;
    const auto length = static_cast<int32_t>(vec2d(way).GetLength());
    // The street's position is moved 3000 map units away from the houses. Multiplying first
    // matters with whole numbers: way / length would lose nearly everything.
    street.position = first - way * 3000 / length;
    EXPECT_EQ(Steps::GetNames(m_steps.FindHouse(street, u"9999")), Steps::GetNames(last));
    // At twice that distance the street no longer counts as near, and not even its first house is
    // found.
    street.position = first - way * 6000 / length;
    EXPECT_THAT(m_steps.FindHouse(street, u"1"), IsEmpty());
}

TEST_F(StepsAtTheBorder, HousesWithLettersAreFoundAsTheMapWritesThem) {
    using enum EHouseParity;
    // Each side has a range, a parity and a pattern for its text. In letters the range runs from A
    // to D and 12 is fixed; in padded 4 is written as 104.
    const TLocAddressSide plain{{1, 9, Odd}, u""}, withA{{2, 10, Even}, u"%dA"}, withB{{2, 10, Even}, u"%dB"},
        block{{1, 20, Mixed}, u"K%d"}, letters{{'A', 'D', Mixed}, u"12%c"}, padded{{1, 9, Mixed}, u"1%02d"};
    // A bare 4 gets its neighbour 3, because the even numbers exist just with an A. 5a gets
    // nothing, as the A side is even and the plain side has no letters.
    const struct {
        TLocAddressSide left, right;
        const char16_t* typed;
        std::u16string_view expected;
    } cases[] = {
        {plain, withA, u"4a", u"4A"},   {plain, withA, u"4", u"3"},    {plain, withA, u"5a", u""},
        {withA, withB, u"4b", u"4B"},   {withA, withB, u"4c", u""},    {withA, withB, u"", u""},
        {block, plain, u"k12", u"K12"}, {block, plain, u"k", u""},     {plain, letters, u"12c", u"12C"},
        {plain, letters, u"12e", u""},  {plain, letters, u"13c", u""}, {plain, padded, u"104", u"104"},
    };
    TestSearchContext step(m_steps.search);
    // Left empty: the numbers come from the address alone.
    const TLinkAllData link;
    for (const auto& [left, right, typed, expected] : cases) {
        TLocAddressRecord address;
        address.left = left;
        address.right = right;
        const CHousesOfLink houses(step.file, link, address);
        const std::optional<THouse> house = houses.MatchHouseNumberOnLink(z48PWString(typed));
        // No house is compared as an empty text, which is what the cases without a match expect.
        EXPECT_EQ(house ? std::u16string(houses.GetText(*house).View()) : u"", expected)
            << testing::PrintToString(std::u16string(typed));
    }
}

// Steps report no progress, so the moments are told by what they ask of the heap.
TEST_F(StepsAtTheBorder, ACancelInTheMiddleOfAStepLeavesAllOrNothing) {
    // Keeps the many cancelled runs from filling the log with lesser messages.
    m_log.SetLevel(ELogLevel::Fatal);
    m_steps.request.maxDistance = 200;
    m_steps.request.maxResults = 20;
    m_steps.request.place = GetTownPlace({0, 0});
    const TLocationData street = m_steps.Run(kStreet, m_wallern, u"berner str").at(0);
    const std::function<std::vector<TLocationData>()> steps[] = {
        [&] { return m_steps.Run(kPlaces, m_french); },
        [&] { return m_steps.Run(kPlaces, m_wallern); },
        [&] { return m_steps.Run(kPartsAndPlaces, m_wallern, u"s"); },
        [&] { return m_steps.Run(kCurrentArea, m_none); },
        [&] { return m_steps.Run(kTown, m_swiss, u"seew"); },
        [&] { return m_steps.Run(kStreet, m_wallern, u"s"); },
        [&] { return m_steps.FindHouse(street, u"47"); },
        [&] { return m_steps.Run(kHouses, street, u"4\rBerner Strasse"); },
        [&] { return m_steps.Run(kCrossings, street, u"\rBerner Strasse"); },
    };
    for (const auto& run : steps) {
        // The uncancelled run gives the full result and also leaves its request in m_steps.last,
        // which the loop repeats.
        const Names all = Steps::GetNames(run());
        SCOPED_TRACE(m_steps.last.scenario);
        int32_t stopped = 0;
        bool isPast = false;
        // The moments are 0, 1, 2, 4, 7, 11, 17 and so on: close together at the beginning, wider
        // apart in long steps.
        for (int64_t moment = 0; !isPast; moment += 1 + moment / 2) {
            TestSearchContext step(m_steps.search, m_steps.last);
            // Made after the context, so what that takes from the heap isn't counted, and gone
            // before the status to which it refers.
            const HeapAlarm alarm(moment, step.status.bCancel);
            const bool isDone = CStepSearch(step.context).SearchLocationsStep();
            // A cancel may come too late to be noticed. Then the step is done and must have
            // everything; otherwise it must have nothing.
            EXPECT_EQ(Steps::GetNames(step.results.GetItems()), isDone ? all : Names()) << moment;
            EXPECT_EQ(step.status.nError, isDone ? TAlgErrors::None : TAlgErrors::SearchCancelled) << moment;
            stopped += !isDone;
            // If the flag is still unset, the moment lay behind the end of the step, and later
            // ones would tell nothing new.
            isPast = !step.status.bCancel;
        }
        EXPECT_FALSE(all.empty());
        // More than one run has to be stopped, or the step wouldn't have been tried in its middle.
        EXPECT_GT(stopped, 1);
    }
}

TEST_F(StepsAtTheBorder, TheCurrentAreaIsTheNearestHouse) {
    const TLocationData street = m_steps.Run(kPlaces, m_wallern, u"Moosstrasse").at(0);
    // One odd and one even number, for the two sides of the street.
    for (const int32_t number : {301, 302}) {
        m_steps.request.place = m_steps.FindHouse(street, number == 301 ? u"301" : u"302").at(0).position;
        const std::vector<TLocationData> found = m_steps.Run(kCurrentArea, m_none);
        ASSERT_EQ(found.size(), 1u);
        EXPECT_EQ(GetPlainName(found[0]), u"Moosstrasse");
        // Reading starts at 1 to skip the bracket before the number: "<301>" gives 301.
        const int32_t told = found[0].name.ToInt(1);
        // The number may be off by up to 4, but its parity has to be right, since that tells the
        // side of the street.
        EXPECT_EQ(told % 2, number % 2);
        EXPECT_NEAR(told, number, 4);
    }
    // There is no street here, so the text begins at once with the areas in brackets.
    m_steps.request.place = GetTownPlace({-900, -700});  // on the lake
    const std::vector<TLocationData> found = m_steps.Run(kCurrentArea, m_none);
    ASSERT_EQ(found.size(), 1u);
    EXPECT_TRUE(found[0].name.View().starts_with(u"[Neustadt; Wallern;"));
}

TEST_F(StepsAtTheBorder, AStreetAtAPointOfInterestGetsItsHouseThere) {
    // The point is simply where house 7 of Kellerweg stands, so the expected number is known.
    const vec2i poi = m_steps.FindHouse(m_steps.Run(kPlaces, m_wallern, u"Kellerweg").at(0), u"7").at(0).position;
    TestSearchContext step(m_steps.search, {.place = poi});
    TLocationData street{.position = poi, .mark = TLocationData::StreetAtPoi};
    street.SetName(u"Kellerweg [Rebwil]");
    // The marked street is put into the results by hand, in place of the search that would have
    // left it there.
    ASSERT_TRUE(step.results.AddItem(street));
    CPointSearch(step.context).CompleteMarkedResult();
    street = step.results.GetItems().at(0);
    // 5 to 9 are accepted, as the number is worked out from the position.
    EXPECT_NEAR(street.name.ToInt(1), 7, 2);
    EXPECT_EQ(GetPlainName(street), u"Kellerweg");
    EXPECT_TRUE(street.name.View().ends_with(u"\r(3295)"));
    // The result doesn't stay on the point but lies about 20 metres from it.
    EXPECT_NEAR(GetMetresBetween(street.position, poi), 20, 2);
}

// The application keeps what has been chosen, also over an update of the map.
TEST_F(StepsAtTheBorder, WhatIsNoLongerThereIsNoResult) {
    TAdminData area = m_swiss;
    // This makes a country that the map doesn't have. The step then lists both countries again and
    // sets a flag for it.
    area.country += 7;
    EXPECT_EQ(FindAreas(kParts, area, u"").size(), 2u);
    EXPECT_EQ(m_steps.search.engine->GetResults().nResultFlags, CSearchResults::kCountryIsGone);

    // Six offsets, seven scenarios and three levels give 126 searches, none of which may find
    // anything.
    for (const int32_t offset : {-1, -2, 1, m_wallern.offset + 3, 1 << 20, INT32_MIN}) {
        for (const uint16_t scenario : {kTree, kPartsAndPlaces, kHouse, kTown, kStreet, kHouses, kCrossings}) {
            for (const uint32_t level : {0, 3, 200}) {
                area = m_wallern;
                // With its name the area could be found again in spite of a wrong offset, as the
                // next test shows.
                area.name.Clear();
                area.offset = offset;
                area.level = level;
                EXPECT_EQ(Find(scenario, area, u"1\rx"), Names{}) << offset << " " << scenario;
            }
        }
    }
    // The area still has the last offset of the loops, INT32_MIN. For its parts this has to be an
    // error, not just an empty list.
    area.level = 3;
    m_steps.Run(kParts, area);
    EXPECT_EQ(GetError(), TAlgErrors::SearchFailed);
}

TEST_F(StepsAtTheBorder, AnAreaWhoseRecordHasMovedIsFoundByItsName) {
    const TAdminData seewil = m_steps.Descend({u"Schweiz", u"Lorngau", u"Seebezirk", u"Seewil"}).value();
    TAdminData area = m_wallern;
    // Moved a little, so that the position needn't agree exactly with the record.
    area.position += vec2i(10, 10);
    // The same town in German and in French; either name has to do.
    for (const char16_t* name : {u"Wallern", u"Vallorne"}) {
        area.name = name;
        // The right offset, one inside or behind the record, one of another area, and one far
        // away. With that of Seewil the name has to show that it's the wrong area.
        for (const int32_t offset : {m_wallern.offset, m_wallern.offset + 3, seewil.offset, 1 << 20}) {
            area.offset = offset;
            EXPECT_EQ(Find(kPlaces, area, u"rosenweg"), Names{u"Rosenweg"}) << offset;
        }
    }
    // The offset is still 1 << 20 from the last round, so neither it nor the name leads anywhere.
    area.name = u"Nirgendwo";
    EXPECT_EQ(Find(kPlaces, area, u"rosenweg"), Names{});
    EXPECT_EQ(GetError(), TAlgErrors::InvalidSearch);
}

// Chinese text stays whole for areas but falls into characters otherwise. "l'Église" is one word
// with a space in it, and 12-14 stays together.
TEST_F(StepsAtTheBorder, TextsAreCutIntoWords) {
    const struct {
        const char16_t* text;
        bool isForAreas;
        Names expected;
    } cases[] = {
        {u" Rue de l'Église (Nord)", true, {u"rue", u"de", u"l eglise", u"nord"}},
        {u"Haute-Lorne 12-14/a", true, {u"haute", u"lorne", u"12-14", u"a"}},
        {u"晶華 bar", true, {u"晶華", u"bar"}},
        {u"晶華 bar", false, {u"晶", u"華", u"bar"}},
        {u"., ;", true, {}},
        {u"a a a a a a a a a a a a a a a a a a a a a a a", true, Names(CStepTokens::kMost, u"a")},
    };
    for (const auto& [text, isForAreas, expected] : cases) {
        TestSearchContext step(m_steps.search, {.type = TSearchInput::Step, .text = text});
        CStepTokens tokens(step.context);
        // Succeeds for a text without words too; the list is then empty.
        ASSERT_TRUE(tokens.SplitStepTokens(isForAreas));
        Names words;
        for (const TLocationSearchToken& token : tokens.GetList()) words.emplace_back(token.text.View());
        // For the row of many a's the list has to end at kMost, and repeated words aren't dropped.
        EXPECT_EQ(words, expected);
    }
}

// No members: each test builds the region it needs and its own Steps.
class StepsAbroad : public PlatformTest {};

// Not even the farthest, behind all that have a word which begins so.
TEST_F(StepsAbroad, AStreetOfOneLetterIsFound) {
    SampleRegion region = GetSampleRegion();
    // The streets get new names below, so the points may not keep the old ones.
    for (SamplePoint& point : region.points) point.street.clear();
    const vec2i here = region.junctions[0].position;
    // Farthest from the first junction, measured to the first point of each link.
    const int32_t farthest = std::ranges::max_element(region.links, {}, [&](const SampleLink& link) {
                                 return GetMetresBetween(here, link.points[0]);
                             })->street;
    for (int32_t i = 0; i < std::ssize(region.streets); ++i) {
        // Just the farthest street is "N Street"; the others become "N0 Street", "N1 Street" and
        // so on, which begin with the same letter.
        const std::string number = i == farthest ? "" : std::to_string(i);
        region.streets[i].name = {u"N" + std::u16string(number.begin(), number.end()) + u" Street"};
    }
    Steps steps(region);
    // Far fewer than there are streets that fit, so the exact word has to win before the list is
    // cut.
    steps.request.maxResults = 10;
    const TAdminData country = steps.Descend({u"Schweiz"}).value();
    for (const uint16_t scenario : {kPlaces, kStreet}) {
        EXPECT_EQ(Steps::GetNames(steps.Run(scenario, country, u"n street")).at(0), u"N Street") << scenario;
    }
}

// However many farther ones have the letters as a word.
TEST_F(StepsAbroad, TheNearestStreetWithAWordThatBeginsSoIsFound) {
    SampleRegion region = GetSampleRegion();
    for (SamplePoint& point : region.points) point.street.clear();
    // The others have to outnumber the 10 results by far, or the one street would be among them
    // anyway.
    ASSERT_GT(region.streets.size(), 60u);
    for (int32_t i = 0; i < std::ssize(region.streets); ++i) {
        const std::string number = std::to_string(i);
        region.streets[i].name = {u"Rua San " + std::u16string(number.begin(), number.end())};
    }
    // Renamed after the loop, which would overwrite it. Santo begins with san, while all others
    // have San as a word.
    region.streets[region.links[0].street].name = {u"Rua do Santo"};
    Steps steps(region);
    steps.request.maxResults = 10;
    const TAdminData country = steps.Descend({u"Schweiz"}).value();
    // The first search just finds where the street lies; from there it is the nearest for the
    // second.
    steps.request.place = steps.Run(kPlaces, country, u"santo").at(0).position;
    EXPECT_EQ(Steps::GetNames(steps.Run(kPlaces, country, u"rua san")).at(0), u"Rua do Santo");
}

TEST_F(StepsAbroad, TaipeiKnowsItsHousesByTheirPlaces) {
    const SampleRegion region = MakeTaipei();
    Steps steps(region);
    const TAdminData country = steps.Descend({u"臺灣"}).value();
    EXPECT_EQ(Steps::GetNames(steps.Run(kPlaces, country, u"中山北路")), (Names{u"中山北路一段", u"中山北路二段"}));
    // District and street are typed without a space, and the district's name still has to be
    // recognised as such.
    EXPECT_EQ(Steps::GetNames(steps.Run(kPlaces, country, u"大同區南京")), Names{u"南京西路"});

    const TLocationData street = steps.Run(kStreet, country, u"中山北路二段").at(0);
    const std::vector<TLocationData> house = steps.FindHouse(street, u"39號");
    ASSERT_EQ(Steps::GetNames(house), Names{u"<39號> 中山北路二段"});
    const vec2i from = region.junctions[0].position, to = region.junctions[1].position;
    // Odd numbers run from 1 to 59, and 39 = 2 * 20 - 1 is the 20th. Thirty houses leave 31 gaps
    // between the junctions, hence 20 / 31 of the way.
    EXPECT_LT(GetMetresBetween(house[0].position, from + (to - from) * 20 / 31), 40);  // the 20th of 30
    // Beyond the end the last house is given, as for streets in Wallern.
    EXPECT_EQ(Steps::GetNames(steps.FindHouse(street, u"1000")), Names{u"<60號> 中山北路二段"});
    EXPECT_EQ(Steps::GetNames(steps.Run(kHouses, street, u"6\r中山北路二段")),
              (Names{u"<6號> 中山北路二段", u"<60號> 中山北路二段"}));

    // Characters that follow each other in the text do so in the name.
    steps.request.resultMask = TSearchInput::Pois;
    EXPECT_EQ(Steps::GetNames(steps.Run(kPlaces, country, u"晶華")), Names{u"晶華酒店"});
    EXPECT_EQ(Steps::GetNames(steps.Run(kPlaces, country, u"華晶")), Names{u"華晶咖啡"});
    // With a space the characters are separate words in any order, so both names fit.
    EXPECT_EQ(steps.Run(kPlaces, country, u"華 晶").size(), 2u);
}

TEST_F(StepsAbroad, AHouseInHongKongIsWrittenAsItsStreetIs) {
    const SampleRegion region = MakeHongKong();
    Steps steps(region);
    const TAdminData country = steps.Descend({u"香港"}).value();
    // Goes both steps at once: the first street found for the text, then its number 15.
    const auto find = [&](const char16_t* street) {
        return Steps::GetNames(steps.FindHouse(steps.Run(kPlaces, country, street).at(0), u"15"));
    };
    // One street under two names. The language in which it was found decides whether the number
    // gets its 號.
    EXPECT_EQ(find(u"皇后"), Names{u"<15號>皇后大道中"});
    EXPECT_EQ(find(u"queen"), Names{u"<15>Queen's Road Central"});
}

TEST_F(StepsAbroad, BritishPostcodesComeWholeOrAsSectors) {
    const SampleRegion region = MakeLondon();
    Steps steps(region);
    const TAdminData country = steps.Descend({u"United Kingdom"}).value();
    // Without the option a sector and the whole postcodes in it are listed side by side.
    EXPECT_EQ(Steps::GetNames(steps.Run(kPostcodes, country, u"sw1a 1")), (Names{u"SW1A 1", u"SW1A 1AA"}));
    EXPECT_EQ(Steps::GetNames(steps.Run(kPostcodes, country, u"sw1a 3")), Names{});
    steps.request.options = TSearchInput::PostcodeSectors;
    // With the option the whole postcode is left out, though the text fits it too.
    EXPECT_EQ(Steps::GetNames(steps.Run(kPostcodes, country, u"sw1a")), Names{u"SW1A 1"});
}

TEST_F(StepsAbroad, ACityThatFillsAStateOfItsNameIsFoundLikeTheState) {
    SampleRegion region = MakeLondon();
    // From here on two districts of different levels have the same name.
    region.districts[0].name = region.districts[1].name;
    Steps steps(region);
    steps.Run(kTree, steps.Descend({u"United Kingdom"}).value(), u"london");
    std::set<uint32_t> levels;
    for (const TAdminData& area : steps.GetAreas()) {
        // The tree also holds the parents of what was found, so just the marked areas count.
        if (area.mark == TAdminData::kMatch) levels.insert(area.level);
    }
    // Both have to be marked as matches, the one of level 1 and the one of level 3; neither may
    // hide the other.
    EXPECT_EQ(levels, (std::set<uint32_t>{1, 3}));
}

TEST_F(StepsAbroad, ACountryOfAnotherMapTellsWhichThatIs) {
    const SampleRegion london = MakeLondon(), taipei = MakeTaipei();
    // With equal ids the set below would have one entry, and the test couldn't tell the maps
    // apart.
    ASSERT_NE(london.mapId, taipei.mapId);
    TestSearch search(std::vector{MakeRegionFile(SampleMap(london)), MakeRegionFile(SampleMap(taipei))});
    search.Run({.type = TSearchInput::Step, .scenario = kCountry});
    std::set<uint32_t> maps;
    // The map's id lies above the lowest 8 bits: a country 0x201 would belong to map 2.
    for (const TAdminData& country : search.engine->GetResults().GetAdmins()) maps.insert(country.country >> 8);
    EXPECT_EQ(maps, (std::set{london.mapId, taipei.mapId}));
}

}  // namespace
