/*
 * Checks the text search by running typed texts on sample maps and comparing what comes back with
 * the tables those maps are made from. Tests on TextSearch share the sample town and fill in the
 * market as the place when none is given; those on TextSearchAbroad and PlatformTest make a region
 * of their own, often a changed copy of the town. A region is changed before its TestSearch is
 * built, so that the search sees the changes. Many of them hand a list of texts to
 * ExpectFirstResults, which looks at how the first result begins.
 */
#include <gmock/gmock.h>

#include "SearchSys/src/Location/Text/FullTextSearch.h"
#include "tests/support/PrintText.h"
#include "tests/support/TestPlatform.h"
#include "tests/support/TestText.h"
#include "tests/support/map/SearchOracle.h"
#include "tests/support/map/TestSearch.h"

namespace {

using TNames = std::vector<std::u16string>;

// Keeps the order and any repeated names, so comparing with a list also checks ranking and
// duplicates.
TNames GetPlainNames(std::span<const TLocationData> results) {
    TNames names;
    for (const TLocationData& result : results) names.push_back(GetPlainName(result));
    return names;
}

// GoogleTest makes a new fixture for each test, so a test has an engine of its own, while the
// sample region is shared and const.
class TextSearch : public PlatformTest {
protected:
    // Takes the input by value, so the place filled in here doesn't reach the caller's request.
    // The returned list is the search's own, so it is best read before the next search.
    const z48std::vector<TLocationData>& Find(TSearchInput input) {
        if (!IsPlaceSet(input.place)) input.place = m_market;
        return m_search.Run(input);
    }

    const SampleRegion& m_town = GetSampleRegion();
    const vec2i m_market = GetTownPlace({0, 0});
    TestSearch m_search;
};

// Each place is looked for by its name alone, in lower case with its town, without accents and
// with its words cut short; being in the list is enough for these. With the full name and town it
// should mostly come first. The log is cleared at the start and must still be empty at the end, so
// an error logged by any of the searches fails the test.
TEST_F(TextSearch, EverythingWithANameIsFoundByItHoweverItIsTyped) {
    m_log.SetLevel(ELogLevel::Error);
    m_log.Clear();
    int32_t first = 0;
    const std::vector<NamedPlace> places = ListNamedPlaces(m_town);
    for (const NamedPlace& place : places) {
        const std::u16string full = place.name + u", " + place.town;
        for (const std::u16string& text :
             {place.name, ToLowerCase(full), WithoutAccents(place.name), CutWordsAfter(full, 5)}) {
            EXPECT_GE(FindRank(place, m_search.Find(text, m_market)), 0) << testing::PrintToString(text);
        }
        // Adds 1 when the place is the very first result, as rank 0 is the top.
        first += FindRank(place, m_search.Find(full, m_market)) == 0;
    }
    // At least 95 of 100 must come first, in whole numbers: of 200 places, 190 have to.
    EXPECT_GE(first * 100, 95 * std::ssize(places));
    EXPECT_TRUE(m_log.GetLines().empty());
}

TEST_F(TextSearch, HousesLieOnTheirLinksAndSides) {
    m_log.SetLevel(ELogLevel::Warning);
    int32_t tried = 0;
    for (const SampleLink& link : m_town.links) {
        for (const bool isLeft : {true, false}) {
            const std::vector<int32_t> numbers = ListHouseNumbers(isLeft ? link.left : link.right);
            // Sides without houses don't count. Of the others one in four is searched, and tried
            // has already gone up by then, so it is 1, 5, 9 and so on in the rest of the loop.
            if (numbers.empty() || tried++ % 4 != 0) continue;
            // Using tried as the index varies which house of a side is taken; the remainder keeps
            // it within the list.
            const std::u16string number = ToText(Wide(std::to_string(numbers[tried % numbers.size()])));
            const std::u16string& street = m_town.streets[link.street].name.german;
            // Of the values 1, 5 and 9 the last is divisible by 3, so every third search puts the
            // number before the street.
            const std::u16string text = tried % 3 ? street + u" " + number : number + u" " + street;
            const auto& found = Find({.text = text.c_str(), .resultMask = TSearchInput::Addresses});
            // Number and street may be borne by houses on several links, so the position decides:
            // the house must lie within 2.5 metres of this link's line.
            const auto house = std::ranges::find_if(found, [&](const TLocationData& at) {
                return at.name.View().starts_with(u"<" + number + u"> ") && GetPlainName(at).ends_with(street) &&
                       std::abs(GetMetresLeftOf(link.points, at.position)) < 2.5;
            });
            ASSERT_NE(house, found.end()) << testing::PrintToString(text);
            EXPECT_EQ(house->side, isLeft ? TLocationData::Left : TLocationData::Right);
            // Metres to the left are positive and to the right negative, so the factor makes both
            // sides positive. A house exactly on the line would fail, as its side couldn't be
            // told.
            EXPECT_GT(GetMetresLeftOf(link.points, house->position) * (isLeft ? 1 : -1), 0)
                << testing::PrintToString(text);
            vec2i position;
            // The distance from begin() serves as the index into the engine's results, so the list
            // and GetItem have to keep the same order.
            EXPECT_TRUE(m_search.engine->GetResults()
                            .GetItem(static_cast<int32_t>(house - found.begin()))
                            .GetPosition(position));
            EXPECT_EQ(position, house->position);
        }
    }
    // Counts sides that have houses and not searches; more than 200 of them means at least 51
    // searches, so a map without houses can't pass unnoticed.
    EXPECT_GT(tried, 200);
}

TEST_F(TextSearch, FindsWhatIsMeant) {
    // A mask of categories, here with one bit set in its second element; used below to let a short
    // text find hotels only.
    const TPoiFilter::TCategories hotels = {0, 1 << 1};
    const struct {
        TSearchInput input;
        TNames expected;
        // When false, only as many names as expected are compared, from the top, and what follows
        // them is free.
        bool isAll = true;
    } cases[] = {
        {{.text = u"Wallern"}, {u"Wallern"}, false},
        {{.text = u"Bahnhof"}, {u"Bahnhof Wallern"}, false},
        {{.text = u"rue des boulangers"}, {u"Rue des Boulangers"}},  // in the language that was typed
        {{.text = u"Muehleweg"}, {u"Mühleweg"}},
        {{.text = u"Kirch Oberlorn"}, {u"Kirchweg"}},
        {{.text = u"Dorf Seew"}, {u"Dorfladen Seewil", u"Dorfgasse"}},  // the shop lies in that street
        {{.text = u"Tulpenweg Schweiz"}, {u"Tulpenweg"}},
        {{.text = u"Tulpenweg<ISO>CHE<\\ISO>"}, {u"Tulpenweg"}},
        // Words that lead nowhere, or elsewhere, don't spoil it.
        {{.text = u"Tulpenweg xyzzy"}, {u"Tulpenweg"}},
        {{.text = u"Tulpenweg 999"}, {u"Tulpenweg"}},
        {{.text = u"Tulpenweg Neustadt Seewil"}, {u"Tulpenweg"}},
        // Categories.
        {{.text = u"petrol"}, {u"Tankstelle Ring", u"Tankstelle A24", u"Tankstelle Rebwil"}},
        {{.text = u"Sonnenhalde hotel"}, {u"Seehotel"}},
        {{.text = u"kr", .resultMask = TSearchInput::Pois, .poiCategories = hotels}, {u"Hotel Krone"}},
        {{.text = u"Marktplatz", .resultMask = TSearchInput::Addresses}, {u"Marktplatz"}},
        {{.text = u"Wallern", .resultMask = TSearchInput::Pois},
         {u"Schloss Wallern", u"Polizei Wallern", u"Fährhafen Wallern", u"Post Wallern", u"Bahnhof Wallern"}},
        {{.text = u"Tulpen", .options = TSearchInput::WholeWords}, {}},
        {{.text = u"Industriestrasse", .options = TSearchInput::WholeWords}, {u"Industriestrasse"}},
        {{.text = u"Tankstelle", .maxResults = 1}, {u"Tankstelle Ring"}},
        {{.type = TSearchInput::kNearestFirst << 4,
          .text = u"Tankstelle",
          .place = GetTownPlace({-3000, 0}),
          .maxDistance = 1000},
         {u"Tankstelle Rebwil"}},
    };
    for (const auto& [input, expected, isAll] : cases) {
        TNames names = GetPlainNames(Find(input));
        // Also lengthens a list that is too short, with empty names, so a missing result still
        // fails the comparison.
        if (!isAll) names.resize(expected.size());
        EXPECT_EQ(names, expected) << z48PAString(z48PWTextRef(input.text)).c_str();
        // The hint must say Found exactly when there are results, which the case with an empty
        // list of expected names checks from the other side.
        EXPECT_EQ(m_search.engine->GetResults().GetItemCount() > 0, m_search.engine->GetHint() == TAlgErrors::Found);
    }
}

// A short text that fits many things. The two leading results are chosen by kind, one point of
// interest and one street, so they may be farther away than those after them.
TEST_F(TextSearch, TheBestOfEachKindComeFirstAndTheRestByDistance) {
    const auto& found = Find({.text = u"ba", .place = GetTownPlace({0, -300})});
    // With more than three results at least two are left after the leading ones, without which the
    // check of their order would say nothing.
    ASSERT_GT(found.size(), 3u);

    EXPECT_EQ(found[0].kind, LocationKind::kImportantPoi);
    EXPECT_EQ(found[1].kind, LocationKind::kLink);
    EXPECT_TRUE(std::ranges::is_sorted(std::span(found).subspan(2), {}, &TLocationData::distance));
    for (const TLocationData& item : found) {
        // The tolerance grows with the distance: 2 metres nearby, 7 at 1000 metres.
        EXPECT_NEAR(item.distance, GetMetresBetween(GetTownPlace({0, -300}), item.position), 2 + item.distance / 200);
    }
}

// The index tells only in which cell a place lies.
TEST_F(TextSearch, AShortListOfPlacesHasTheNearest) {
    // Spreads the searches over the map without random numbers, so a failure can be repeated. For
    // i = 7 the place is (597 - 1000, 1091 - 800) times 3, that is (-1209, 873) in the town's
    // coordinates.
    for (int32_t i = 0; i < 60; ++i) {
        TSearchInput input{.text = i % 2 ? u"restaurant" : u"wallern",
                           .place = GetTownPlace(vec2d(i * 371 % 2000 - 1000, i * 613 % 1600 - 800) * (1.0 + i % 5)),
                           .resultMask = TSearchInput::Pois,
                           .maxResults = 100};
        // Two thirds of the searches ask for the nearest first; the others rank differently, but a
        // short list must still hold the nearest.
        if (i % 3) input.type = TSearchInput::kNearestFirst << 4;
        // Reads input by reference, so the changes to maxResults in the loop below take effect.
        // Sorting makes the order of the results irrelevant, and comparing distances instead of
        // names lets places equally far away stand for each other.
        const auto getDistances = [&] {
            std::vector<int32_t> distances;
            for (const TLocationData& item : Find(input)) distances.push_back(item.distance);
            std::ranges::sort(distances);
            return distances;
        };
        const std::vector<int32_t> all = getDistances();
        ASSERT_GT(all.size(), 3u);
        // Takes each length below that of the long list; a list of n must have the n smallest
        // distances of it.
        for (input.maxResults = 1; input.maxResults < all.size(); ++input.maxResults) {
            EXPECT_EQ(getDistances(), std::vector(all.begin(), all.begin() + input.maxResults)) << i;
        }
    }
}

// With room for just four results, a town has to come first, and a point of interest and a street
// must still be among them, wherever they stand.
TEST_F(TextSearch, OtherEditionsKeepTheBestPointAndStreetInSight) {
    z48Platform::SetAppVariant(TestSearch::kOtherVariant);
    const auto& found = Find({.text = u"see", .place = GetTownPlace({0, -300}), .maxResults = 4});
    ASSERT_EQ(found.size(), 4u);
    EXPECT_LE(found[0].kind, LocationKind::kLastTown);
    EXPECT_TRUE(std::ranges::any_of(found, LocationKind::IsPoi, &TLocationData::kind));
    EXPECT_THAT(found, testing::Contains(testing::Field(&TLocationData::kind, LocationKind::kLink)));
}

// A text, and how the first result begins; empty when there is to be none.
struct FirstResult {
    const char16_t* text;
    std::u16string_view expected;
    uint8_t options = 0;
};

// All cases run on the same search, one after the other, so none may depend on what an earlier one
// left behind.
void ExpectFirstResults(TestSearch& search, const vec2i& near, std::initializer_list<FirstResult> cases) {
    for (const auto& [text, expected, options] : cases) {
        const auto& found = search.Run({.text = text, .place = near, .options = options});
        const std::u16string_view first = found.empty() ? u"" : found[0].name.View();
        // Any text starts with an empty one, so the second condition is needed: it makes an empty
        // expectation demand that nothing is found, and a filled one that something is.
        EXPECT_TRUE(first.starts_with(expected) && first.empty() == expected.empty())
            << z48PAString(z48PWTextRef(text)).c_str() << ": " << z48PAString(z48PWTextRef(first)).c_str();
    }
}

// What surrounds the house number must not be taken for it: in "Rosenweg 5/3/7" the house comes
// before the first slash, in "Unit 3/5 Rosenweg" after it, and of the range 5-7 the first number
// counts.
TEST_F(TextSearch, AddressesAreFoundAsLettersBearThem) {
    ExpectFirstResults(m_search, m_market,
                       {
                           {u"Rosenweg 5/3/7, 3294 Wallern", u"<5> Rosenweg"},  // with staircase and door
                           {u"Flat 3, 5 Rosenweg, Wallern", u"<5> Rosenweg"},
                           {u"Unit 3/5 Rosenweg, Wallern", u"<5> Rosenweg"},
                           {u"5 1/2 Rosenweg, Wallern", u"<5> Rosenweg"},
                           {u"Rosenweg 5-7, 3294 Wallern", u"<5> Rosenweg"},
                           {u"5 bis Rosenweg 3294 Wallern", u"<5> Rosenweg"},
                           {u"5 Rosenweg # 301, Wallern", u"<5> Rosenweg"},
                           {u"Eichgasse 5, 3294 Wallern", u"Wallern"},  // not that house of another street
                       });
}

using TextSearchAbroad = PlatformTest;

// What a map whose names have a second form, for drawing, tells of streets, houses, places and areas.
TEST_F(TextSearchAbroad, NamesAreToldAsTheyAreRead) {
    const vec2i marketPlace = GetTownPlace({0, 0});
    // Covers typed texts, the surroundings of a point, a match of a position to the map and a
    // step, since each may read names in its own way.
    const TSearchInput requests[] = {
        {.text = u"Rosenweg 5", .place = marketPlace},
        {.text = u"Hotel Krone", .place = marketPlace},
        {.type = TSearchInput::AroundPoint, .place = marketPlace, .resultMask = TSearchInput::Pois},
        {.type = TSearchInput::AroundPoint, .place = marketPlace, .resultMask = TSearchInput::OnlyAreas},
        {.type = TSearchInput::ReverseMatch, .place = GetTownPlace({-742, 450}), .matchType = 2},
        {.type = TSearchInput::Step, .scenario = TSearchInput::TextForAreas | TSearchInput::AllNames},
    };
    // Builds the same town with or without the second form and gathers the names of locations and
    // areas from all requests. They are copied into strings, because the search ends with the
    // lambda.
    const auto tell = [&](bool hasDrawnNames) {
        SampleRegion town = MakeTownAlone();
        town.hasDrawnNames = hasDrawnNames;
        TestSearch search(town);
        TNames texts;
        for (const TSearchInput& request : requests) {
            for (const TLocationData& found : search.Run(request)) texts.emplace_back(found.name.View());
            for (const TAdminData& area : search.engine->GetResults().GetAdmins()) texts.emplace_back(area.name);
        }
        return texts;
    };
    const TNames plain = tell(false);
    // Two empty lists would be equal as well, so this makes sure that there was something to
    // compare.
    EXPECT_GT(plain.size(), 20u);
    EXPECT_EQ(tell(true), plain);
}

// The areas in brackets show which of the two places called Seewil was found. A country given as a
// code excludes the others altogether: Dorfstrasse exists, as the postcode shows, but with the
// code CHE nothing may come.
TEST_F(TextSearchAbroad, ACountryTellsNamesakesApart) {
    TestSearch search(MakeBorderRegion());
    ExpectFirstResults(search, GetTownPlace({0, 0}),
                       {
                           {u"Seewil Frankreich", u"Seewil [Seewil; Oberlorn"},
                           {u"Suisse Seewil", u"Seewil [; Seewil"},
                           {u"Seewil<ISO>FRA<\\ISO>", u"Seewil [Seewil; Oberlorn"},
                           {u"Dorfstrasse<ISO>CHE<\\ISO>", u""},
                           {u"Dorfstrasse 25960", u"Dorfstrasse"},
                       });
}

// It is a house that has both numbers, but where postcodes look like that it is one of them.
TEST_F(TextSearchAbroad, ANumberWithADashIsAHouseOrAPostcode) {
    SampleRegion region = MakeTownAlone();
    for (SampleLink& link : region.links) {
        // Gives the street a house 98, so that "98-102" can be read as a house at all.
        if (link.street == region.FindStreet(u"Rosenweg")) link.left = {98, 98};
    }
    // The pass without postcodes has to come first, as the second changes the same region and
    // nothing is undone. An expected "Rosenweg" without a number also rules out the house, since
    // its result begins with "<98>".
    for (const bool isPostcode : {false, true}) {
        if (isPostcode) {
            region.districts[0].postcode = u"98-102";
            region.districts[1].postcode = u"98-991";
        }
        TestSearch search(region);
        ExpectFirstResults(search, GetTownPlace({0, 0}),
                           {
                               {u"Rosenweg 98-102", isPostcode ? u"Rosenweg" : u"<98> Rosenweg"},
                               {u"Rosenweg 98-100", u"<98> Rosenweg"},
                               {u"Rosenweg 98-99", u"<98> Rosenweg"},  // only begins a postcode
                               {u"Rosenweg 98-099", u"Rosenweg"},
                           });
    }
}

TEST_F(TextSearchAbroad, AStreetIsNotHiddenByOthersThatHaveSomeOfItsWords) {
    SampleRegion region = MakeTownAlone();
    // A point bears its street as a text of its own, which renaming the streets leaves alone;
    // without this, points could still be found by the old names.
    for (SamplePoint& point : region.points) point.street.clear();
    const auto rename = [&](const char16_t* street, const char16_t* name) {
        for (SampleStreet& each : region.streets) {
            if (each.name.german == street) each.name = {name};
        }
    };
    rename(u"Marktgasse", u"Travessa da Bouça da Cavadinha");
    rename(u"Kirchgasse", u"Tv. da Paz");
    rename(u"Hafenweg", u"Travessa da Bouça");
    TestSearch search(region);
    const auto find = [&](const char16_t* text) { return GetPlainNames(search.Find(text, GetTownPlace({0, 0}))); };
    // Using at() makes an empty list fail the test with an exception instead of reading past its
    // end.
    EXPECT_EQ(find(u"travessa da bouca").at(0), u"Travessa da Bouça");  // farther than the longer name
    // "Tv." and "Travessa" must stand for each other: both texts find the street that is written
    // out and the one that is shortened. Further results are allowed.
    for (const char16_t* text : {u"Tv. da Bouça", u"tv bouca"}) {
        EXPECT_THAT(find(text), testing::IsSupersetOf({u"Travessa da Bouça", u"Tv. da Paz"}));
    }
    // Others have more of these words, but not the one that tells most.
    const char16_t* const text = u"Cavadinha Wallern Seebezirk Hotel";
    EXPECT_THAT(find(text), testing::Contains(u"Travessa da Bouça da Cavadinha"));
    // With a single result allowed, the street has to be the best of all and not just somewhere in
    // the list.
    const auto& only = search.Run({.text = text, .place = GetTownPlace({0, 0}), .maxResults = 1});
    EXPECT_EQ(GetPlainNames(only), TNames{u"Travessa da Bouça da Cavadinha"});
}

TEST_F(TextSearchAbroad, AHouseInAnotherTownIsNotTakenForOneThatTheMapLacks) {
    SampleRegion region = MakeTownAlone();
    // The index is taken before the renaming; afterwards two streets are called Rosenweg, and only
    // the index tells which one is to lose its houses.
    const int32_t street = region.FindStreet(u"Dorfgasse");
    region.streets[street].name = {u"Rosenweg"};
    for (SamplePoint& point : region.points) point.street.clear();
    for (SampleLink& link : region.links) {
        if (link.street == street) link.left = link.right = {};
    }
    TestSearch search(region);
    // Without a town the house 5 of the other Rosenweg is right. With Seewil the street there must
    // come, without a number, as it has no such house.
    ExpectFirstResults(search, GetTownPlace({0, 0}),
                       {{u"Rosenweg 5", u"<5> Rosenweg"}, {u"Rosenweg 5, Seewil", u"Rosenweg"}});
}

TEST_F(TextSearchAbroad, ANumberThatNoHouseHasHidesNothing) {
    SampleRegion region = MakeTownAlone();
    for (SamplePoint& point : region.points) point.street.clear();
    region.streets[region.FindStreet(u"Marktgasse")].name = {u"Weg 88"};  // a name that has the number
    region.streets[region.FindStreet(u"Dorfgasse")].name = {u"Wallerner Strasse"};
    TestSearch search(region);
    // The bracket in "Wallern [" matters: without it, "Wallerner Strasse" would pass for the town.
    ExpectFirstResults(search, GetTownPlace({0, 0}),
                       {
                           {u"Weg 88", u"Weg 88"},
                           {u"Weg 88, Seewil", u"Weg 88"},
                           {u"Wallern 88", u"Wallern ["},
                       });
}

TEST_F(TextSearchAbroad, TheDateInAStreetsNameIsNoHouse) {
    SampleRegion region = MakeTownAlone();
    for (SamplePoint& point : region.points) point.street.clear();
    region.streets[region.FindStreet(u"Marktgasse")].name = {u"Strasse des 7. Juni"};
    region.streets[region.FindStreet(u"Kirchgasse")].name = {u"7th Avenue"};
    TestSearch search(region);
    // The results for houses begin with "<", so an expected "Strasse" also says that the 7 of the
    // date wasn't taken for a house. When 7 appears twice, one is the house and the other stays in
    // the name.
    ExpectFirstResults(search, GetTownPlace({0, 0}),
                       {
                           {u"Strasse des 7. Juni", u"Strasse des 7. Juni"},
                           {u"Strasse des 7. Juni 12", u"<12> Strasse des 7. Juni"},
                           {u"Strasse des 7. Juni 7", u"<7> Strasse des 7. Juni"},
                           {u"Strasse des 7. Juni 88", u"Strasse des 7. Juni"},  // the map lacks that house
                           {u"7 7th Avenue", u"<7> 7th Avenue"},
                       });
}

TEST_F(TextSearchAbroad, APlaceWithoutAStreetHasNoneOfItsCategoriesForOne) {
    SampleRegion region = MakeTownAlone();
    for (SamplePoint& point : region.points) {
        // The phone goes too, so that neither of the two can fill the parts that are checked
        // below.
        if (point.name.german == u"Café Marktplatz") point.street = point.phone = u"";
    }
    TestSearch search(region);
    const std::u16string found{search.Find(u"Café Marktplatz").at(0).name.View()};
    // The parts after the areas are divided by \r, so two of them in a row mean that the first
    // part is empty and no category has slipped in.
    EXPECT_NE(found.find(u"]\r\r"), found.npos) << testing::PrintToString(found);
}

// The words of a name may also stand in those of its areas, here "Wallern" and "Seebezirk".
TEST_F(TextSearchAbroad, WhatBearsTheWholeNameIsFound) {
    SampleRegion region = MakeBorderRegion();
    for (const char16_t* street : {u"Rosenweg", u"Kirchweg"}) {
        region.streets[region.FindStreet(street)].name = {u"Weg am See"};
    }
    // A reference into region.points, so no point may be added while it is used. The search for it
    // isn't checked, so the sample must have a Hotel Krone.
    SamplePoint& krone =
        *std::ranges::find(region.points, u"Hotel Krone", [](const auto& at) { return at.name.german; });
    krone.name = {u"Wallern"};
    TestSearch search(region);
    int32_t tried = 0;
    for (const NamedPlace& place : ListNamedPlaces(region)) {
        // Keeps the renamed streets and the renamed hotel. The hotel is told by its position,
        // because its new name is also that of the town.
        if (place.name != u"Weg am See" && place.position != krone.position) continue;
        // Searches from the place itself, so distance can't be the reason for missing it; any rank
        // will do.
        EXPECT_GE(FindRank(place, search.Find(place.name, place.position)), 0) << ++tried;
    }
}

TEST_F(TextSearchAbroad, AddressesInHanScriptNeedNoBlanks) {
    {
        // The block ends the search in Taipei before the one in Hong Kong is built. A number the
        // street lacks may give way to a near one, as 90 does to 46, but 200 is too far off and
        // finds nothing, not even the street.
        const SampleRegion taipei = MakeTaipei();
        TestSearch search(taipei);
        ExpectFirstResults(search, taipei.points[0].position,
                           {
                               {u"臺北市", u"臺北市"},
                               {u"南京西路", u"南京西路"},
                               {u"臺北市中山區南京東路15號", u"<15號> 南京東路"},
                               {u"台灣臺北市中山區中山北路二段39號", u"<39號> 中山北路二段"},
                               {u"南京東路90號", u"<46號> 南京東路"},  // the nearest that there is
                               {u"南京東路200號", u""},
                               {u"Nanjing West 12", u"<12號> Nanjing West Road"},
                               // Points of interest by characters, in their order.
                               {u"晶華", u"晶華酒店"},
                               {u"華晶", u"華晶咖啡"},
                               {u"咖啡", u"華晶咖啡"},
                           });
    }
    const SampleRegion hongKong = MakeHongKong();
    TestSearch search(hongKong);
    // Here the number stands in the brackets without the character that follows it in Taipei.
    ExpectFirstResults(search, hongKong.points[0].position,
                       {
                           {u"香港中環皇后大道中15號", u"<15> 皇后大道中"},
                           {u"Queen's Road Central 20", u"<20> Queen's Road Central"},
                       });
}

// One pass searches only the country that the text begins with, the next one all, and both find something.
TEST_F(TextSearchAbroad, ANameThatBeginsWithACountryIsFoundOutsideItToo) {
    SampleRegion region = MakeBorderRegion();
    const SampleCountry hongKong = MakeHongKong().GetCountry(0);
    // Makes the country's name known to the map, although none of its places are in it; the text
    // then begins with a country that holds neither bank.
    region.neighbours = {hongKong};
    // The street serves only to find the district, so that the point belongs to the right areas;
    // the position is given separately.
    const auto addBank = [&](const char16_t* name, const char16_t* street, const vec2d& metres) {
        const int32_t district = region.streets[region.FindStreet(street)].district;
        region.points.push_back({SamplePoint::Simple, 55, {name}, GetTownPlace(metres), district});
    };
    addBank(u"香港銀行", u"Bahnhofstrasse", {10, 10});
    addBank(u"銀行", u"Bachweg", {2500, 2690});
    TestSearch search(region);
    std::vector<std::u16string> names;
    for (const TLocationData& found : search.Find(u"香港銀行", GetTownPlace({0, 0}))) {
        names.push_back(GetPlainName(found));
    }
    // Exactly these two, in any order: a bank that both passes find must not be listed twice.
    EXPECT_THAT(names, testing::UnorderedElementsAre(u"香港銀行", u"銀行"));
}

TEST_F(TextSearchAbroad, BritishPostcodesMayBeTypedWithoutTheirBlank) {
    const SampleRegion london = MakeLondon();
    TestSearch search(london);
    // With the option for sectors the answer ends after the sector; the blank at the end of "SW1A
    // 1 " keeps the full postcode "SW1A 1AA" from passing.
    ExpectFirstResults(search, london.points[0].position,
                       {
                           {u"SW1A2AA", u"SW1A 2AA"},
                           {u"SW1A1AA", u"SW1A 1 ", TSearchInput::PostcodeSectors},
                           {u"10 Downing Street", u"<10> Downing Street"},
                       });
}

// The index of older maps doesn't tell restaurants from airports, nor the address of a point from its areas.
TEST_F(PlatformTest, OldMapsAreReadWhereTheirIndexFallsShort) {
    SampleRegion region = MakeTownAlone();
    region.dataVersion = 760;
    TestSearch search(region);
    const vec2i market = GetTownPlace({0, 0});
    // The street itself comes although categories are asked for, as they limit points only, and
    // with it the restaurant that has its address there.
    EXPECT_THAT(GetPlainNames(search.Run({.text = u"Fischergasse", .place = market, .poiCategories = {{1 << 6}}})),
                testing::UnorderedElementsAre(u"Fischergasse", u"Zum Goldenen Hecht"));
    // The name fits, but the point has another category, so it has to be dropped by what the map
    // says of the point itself.
    EXPECT_THAT(search.Run({.text = u"Hecht", .place = market, .poiCategories = {{1}}}), testing::IsEmpty());
}

// Each of its towns has the streets of the first.
TEST_F(PlatformTest, ATextWithTooManyCandidatesKeepsToThoseNearby) {
    const SampleRegion country = MakeLargeRegion(2000);
    TestSearch search(country);
    // Taken from the middle of the table, so that candidates nearby are neither the first nor the
    // last that the search meets.
    const vec2i near = country.links[country.links.size() / 2].points[0];
    const TSearchInput input{.text = u"rue de", .place = near, .resultMask = TSearchInput::Addresses, .maxResults = 5};
    TestSearchContext roomy(search, input);
    CFullTextSearch(roomy.context).SearchLocationsMultiMap();
    ASSERT_EQ(roomy.results.GetItemCount(), 5);

    TestSearchContext tight(search, input);
    // Far fewer candidates fit than there are matching streets, yet the five results must be the
    // same and in the same order as with the usual room.
    CFullTextSearch(tight.context, 100).SearchLocationsMultiMap();
    EXPECT_EQ(GetPlainNames(tight.results.GetItems()), GetPlainNames(roomy.results.GetItems()));
    // Has to be checked before the next search, which fills its table on purpose and writes to the
    // same log.
    EXPECT_EQ(m_log.Count("Hash table is full!"), 0u);

    TestSearchContext full(search, input);
    // Room for 3 is less than the 5 results asked for: the search must still give something, and
    // log the full table once instead of for each candidate that it turns away.
    CFullTextSearch(full.context, 3).SearchLocationsMultiMap();
    EXPECT_GT(full.results.GetItemCount(), 0);
    EXPECT_EQ(m_log.Count("Locations search: Hash table is full!"), 1u);
}

}  // namespace
