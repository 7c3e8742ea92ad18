/*
 * Compares searches around a point, at a point, in the tiles and along a route with what a plain
 * scan of the sample town finds. The first fixture runs its requests through TestSearch, which
 * waits for the end. The second has a routing engine beside the search engine: a route must be
 * calculated before Start, and Finish waits and gives the places. Expected values come from the
 * sample data where they can, so a change to the town seldom needs new numbers here.
 */
#include <gmock/gmock.h>

#include "tests/support/PrintText.h"
#include "tests/support/TestPlatform.h"
#include "tests/support/TestText.h"
#include "tests/support/map/SearchOracle.h"
#include "tests/support/map/TestRoute.h"
#include "tests/support/map/TestSearch.h"

namespace {

class NearbySearch : public PlatformTest {
protected:
    static constexpr uint8_t kPetrol = 2, kHotel = 9;

    static std::vector<std::u16string> GetNames(std::span<const TLocationData> results) {
        std::vector<std::u16string> names;
        for (const TLocationData& result : results) names.push_back(GetPlainName(result));
        return names;
    }
    const SampleLink& GetFirstLink(const std::u16string& street) const {
        // The street must have at least one link, since the iterator is used unchecked.
        return *std::ranges::find(m_town.links, m_town.FindStreet(street), &SampleLink::street);
    }

    const SampleRegion& m_town = GetSampleRegion();
    const vec2i m_market = GetTownPlace({0, 0});
    TestSearch m_search;
};

// Also where the nearest ones lie beyond the edge of a tile, and from far outside the town.
TEST_F(NearbySearch, PointsOfInterestAreThoseOfAPlainScanNearestFirst) {
    for (int32_t i = 0; i < 40; ++i) {
        // Spreads the places over the town, and every eighth one nine times as far out: i = 0
        // gives (-9000, -7200) metres.
        const vec2i place = GetTownPlace(vec2d(i * 371 % 2000 - 1000, i * 613 % 1600 - 800) * (i % 8 == 0 ? 9.0 : 1.0));
        const auto wanted = static_cast<uint16_t>(1 + i % 5 * 4);
        TSearchInput input{.type = TSearchInput::AroundPoint, .place = place, .maxResults = wanted};
        // One bit for each category, eight to a byte: petrol, 2, is bit 2 of the first byte, and
        // hotel, 9, is bit 1 of the second.
        if (i % 3 == 0) input.poiCategories = {1 << kPetrol, 1 << kHotel % 8};
        const auto expected = ListNearestPois(m_town, place, [&](const SamplePoint& poi) {
            return i % 3 != 0 || poi.category == kPetrol || poi.category == kHotel;
        });
        const auto& found = m_search.Run(input);
        ASSERT_EQ(found.size(), std::min<size_t>(wanted, expected.size())) << i;
        for (size_t at = 0; at < found.size(); ++at) {
            const double metres = GetMetresBetween(place, expected[at]->position);
            // Compares distances and not the points themselves, so two points equally far away may
            // come in either order.
            EXPECT_NEAR(GetMetresBetween(place, found[at].position), metres, 2 + metres / 500) << i << " " << at;
            EXPECT_NEAR(found[at].distance, metres, 2 + metres / 200);
        }
        EXPECT_EQ(m_search.engine->GetHint(), TAlgErrors::Found);
    }
}

TEST_F(NearbySearch, WordsNarrowThePointsDown) {
    // A word has to match the beginning of a word, in any case and with or without accents, so
    // "Kron" finds Krone but "otel" finds no hotel. It may also name a category, as "petrol" does
    // for Tankstelle Rebwil, or an area, which narrows the result but finds nothing alone. With
    // WholeWords the beginning is no longer enough.
    const struct {
        const char16_t* text;
        uint8_t options;
        std::vector<std::u16string> expected;
    } cases[] = {
        {u"hotel", 0, {u"Hotel Krone", u"Seehotel", u"Hotel Terminus"}},  // by name or by category
        {u"HÔTEL, neustadt", 0, {u"Hotel Terminus"}},
        {u"petrol rebw", 0, {u"Tankstelle Rebwil"}},
        {u"Seebezirk", 0, {}},  // an area alone
        {u"otel", 0, {}},
        {u"Kron", TSearchInput::WholeWords, {}},
        {u"Krone", TSearchInput::WholeWords, {u"Hotel Krone"}},
    };
    for (const auto& [text, options, expected] : cases) {
        const auto& found =
            m_search.Run({.type = TSearchInput::AroundPoint, .text = text, .place = m_market, .options = options});
        EXPECT_EQ(GetNames(found), expected) << testing::PrintToString(std::u16string(text));
        EXPECT_EQ(m_search.engine->GetHint(), expected.empty() ? TAlgErrors::NoneFound : TAlgErrors::Found);
    }
    const auto& found = m_search.Run({.type = TSearchInput::AroundPoint, .text = u"Lauber", .place = m_market});
    // The name holds the whole card: the areas follow in brackets from the town up to the country,
    // and the street, telephone number and a last line are set apart by carriage returns.
    EXPECT_THAT(z48PAString(z48PWTextRef(found.at(0).name)).c_str(),
                testing::MatchesRegex(
                    "Garage Lauber \\[; Wallern; Seebezirk; Lorngau; Schweiz; Switzerland\\]\rIndustriestrasse.*"
                    "\rTel:026 555 07 12\r[A-Za-z ]+"));
}

TEST_F(NearbySearch, KeepsToTheRectangleAndTheCategoriesOfTheEngine) {
    const vec2i hotel = GetTownPlace({-190, 108});
    const auto findIn = [&](const recti& rect) {
        return GetNames(m_search.Run({.type = TSearchInput::AroundPoint, .place = m_market, .rect = rect}));
    };
    m_search.engine->SetCategoryFilter(CLocationEngine::kAllCategories, false);
    // 88 is no category, so the call is refused and everything stays switched off.
    EXPECT_FALSE(m_search.engine->SetCategoryFilter(88, true));
    EXPECT_THAT(findIn({}), testing::IsEmpty());
    m_search.engine->SetCategoryFilter(kHotel, true);
    // The left edge of a rectangle belongs to it and the right edge does not: the hotel is found
    // when it lies on the left one, but not on the right one below.
    EXPECT_THAT(findIn({hotel.x, hotel.y - 300, hotel.x + 300, hotel.y + 300}), testing::ElementsAre(u"Hotel Krone"));
    EXPECT_THAT(findIn({hotel.x - 300, hotel.y - 300, hotel.x, hotel.y + 300}), testing::IsEmpty());
}

TEST_F(NearbySearch, OtherEditionsEndTheListWithImportantPoints) {
    z48Platform::SetAppVariant(TestSearch::kOtherVariant);
    const auto& found = m_search.Run({.type = TSearchInput::AroundPoint, .place = m_market, .maxResults = 5});
    const auto important =
        ListNearestPois(m_town, m_market, [](const SamplePoint& poi) { return poi.type == SamplePoint::Important; });
    // Of the five asked for, four are the nearest points. The important ones follow them, nearest
    // first, even if the list gets longer than five.
    ASSERT_EQ(found.size(), 4 + important.size());
    for (size_t i = 0; i < important.size(); ++i) EXPECT_EQ(found[4 + i].position, important[i]->position);
}

TEST_F(NearbySearch, TheAreasAtAPointBeginWithTheCountry) {
    m_search.Run(
        {.type = TSearchInput::AroundPoint, .place = GetTownPlace({-985, 420}), .resultMask = TSearchInput::OnlyAreas});
    std::vector<std::u16string> names;
    for (const TAdminData& area : m_search.engine->GetResults().GetAdmins()) {
        // Nothing has been added for this area yet, so the size is its index: the country has
        // level 0 and Neustadt 4.
        EXPECT_EQ(area.level, names.size());
        names.emplace_back(area.name.View());
    }
    EXPECT_THAT(names, testing::ElementsAre(u"Schweiz", u"Lorngau", u"Seebezirk", u"Wallern", u"Neustadt"));
}

TEST_F(NearbySearch, TheAddressAtAPointOfAStreetIsThatStreet) {
    int32_t tried = 0;
    for (const NamedPlace& street : ListNamedPlaces(m_town)) {
        // Entries without a street of their own are no addresses and are passed over.
        if (street.street < 0) continue;
        // In the middle of its longest segment, away from junctions.
        vec2i place;
        double longest = 0;
        for (const SampleLink& link : m_town.links) {
            for (size_t i = 1; i < link.points.size() && link.street == street.street; ++i) {
                const double length = GetMetresBetween(link.points[i - 1], link.points[i]);
                // Uses the old maximum, so the place has to be taken before the next line raises
                // it.
                if (length > longest) place = (link.points[i - 1] + link.points[i]) / 2;
                longest = std::max(longest, length);
            }
        }
        const auto& found = m_search.Run({.type = TSearchInput::ReverseMatch, .place = place, .matchType = 2});
        // Rank 0 means that the street comes first in the result.
        ASSERT_EQ(FindRank(street, found), 0) << testing::PrintToString(street.name);
        EXPECT_LE(found[0].distance, 2);
        EXPECT_LE(GetMetresBetween(found[0].position, place), 3);
        ++tried;
    }
    // Guards against a loop that passes over nearly everything and so proves nothing.
    EXPECT_GT(tried, 50);
}

TEST_F(NearbySearch, AReverseMatchFindsWhatItIsAskedFor) {
    TSearchInput input{.type = TSearchInput::ReverseMatch, .place = GetTownPlace({-190, 128}), .matchType = 4};
    const auto& found = m_search.Run(input);
    ASSERT_THAT(GetNames(found), testing::ElementsAre(u"Hotel Krone"));
    // The place is 20 metres from the hotel, which lies at (-190, 108).
    EXPECT_NEAR(found[0].distance, 20, 2);
    EXPECT_EQ(found[0].category, kHotel);

    input.matchType = 1;
    EXPECT_TRUE(m_search.Run(input).empty());
    // Nothing of this kind is near, which differs from a place outside the map: there the hint
    // stays None.
    EXPECT_EQ(m_search.engine->GetHint(), TAlgErrors::NoneFound);
    input.place = m_town.area.GetMin() - 1;
    EXPECT_TRUE(m_search.Run(input).empty());
    EXPECT_EQ(m_search.engine->GetHint(), TAlgErrors::None);
}

TEST_F(NearbySearch, TheTilesAloneFindPointsStreetsAndHouses) {
    const auto find = [&](const std::u16string& text, uint32_t mask = 3) -> const auto& {
        return m_search.Run(
            {.type = TSearchInput::Proximity, .text = text.c_str(), .place = m_market, .resultMask = mask});
    };
    EXPECT_THAT(GetNames(find(u"markt")), testing::IsSupersetOf({u"Café Marktplatz", u"Marktgasse", u"Marktplatz"}));
    // The mask leaves out the streets that the same word found above.
    EXPECT_THAT(GetNames(find(u"markt", TSearchInput::Pois)), testing::ElementsAre(u"Café Marktplatz"));
    EXPECT_THAT(GetNames(find(u"seewil", TSearchInput::Addresses)), testing::Contains(u"Seewil"));
    EXPECT_THAT(GetNames(find(u"Kirchgasse")), testing::ElementsAre(u"Kirchgasse")) << "its links are merged";

    const SampleLink& link = GetFirstLink(u"Tulpenweg");
    // The number is taken from the right side of the link, which is why the house must lie about
    // one metre to the right of it below.
    const std::u16string number = ToText(Wide(std::to_string(link.right.first)));
    const auto& house = find(u"tulpenweg " + number);
    ASSERT_EQ(house.size(), 1u);
    EXPECT_TRUE(house[0].name.View().starts_with(u"<" + number + u"> Tulpenweg"));
    EXPECT_NEAR(GetMetresLeftOf(link.points, house[0].position), -1, 1);
    EXPECT_TRUE(find(u"tulpenweg 999").empty());

    // Separators alone leave no word to search for, which is an error and not just an empty
    // result.
    EXPECT_TRUE(find(u" ;-").empty());
    EXPECT_EQ(m_search.engine->GetError(), TAlgErrors::InvalidSearch);
}

// On the map of a routing engine.
class SearchAlongRoute : public PlatformTest {
protected:
    SearchAlongRoute() {
        EXPECT_TRUE(m_engine->Init(&m_route.reader, &m_strings, m_route.reader.GetMapId(), false));
        m_engine->SetCategoryFilter(CLocationEngine::kAllCategories, true);
        m_engine->SetRoutingObject(m_route.engine.get());
    }
    void Start(TSearchInput input) {
        // Set here, so the tests only give what differs from one search to another.
        input.type = TSearchInput::AlongRoute;
        ASSERT_TRUE(m_engine->StartSearch(input, nullptr));
    }
    std::vector<vec2i> Finish() {
        WaitFor(*m_engine);
        std::vector<vec2i> places;
        for (const TLocationData& item : m_engine->GetResults().GetItems()) places.push_back(item.position);
        return places;
    }
    std::vector<vec2i> Find(const TSearchInput& input) {
        Start(input);
        return Finish();
    }

    const SampleRegion& m_town = GetSampleRegion();
    const std::vector<vec2i> m_waypoints = {GetTownPlace({-985, 420}), GetTownPlace({1050, 100})};
    // The order matters: the route is built with the texts, and the engine uses both. Members are
    // destroyed in reverse, so the engine goes first.
    CardTexts m_strings;
    TestRoute m_route{OpenedMap::GetSampleMap(), &m_strings};
    const std::unique_ptr<CLocationEngine> m_engine = CLocationEngine::Create();
};
using SearchAlongRouteConcurrent = SearchAlongRoute;

TEST_F(SearchAlongRoute, FindsWhatAPlainScanFindsInTheOrderOfTravel) {
    constexpr int32_t kCorridor = 120;
    ASSERT_EQ(m_route.Calculate(m_waypoints), TAlgErrors::None);
    const std::vector<vec2i> all = Find({.maxDistance = kCorridor, .maxResults = 100});
    // A copy, because the searches at the end of this test replace the results of the engine.
    const z48std::vector<TLocationData> found = m_engine->GetResults().GetItems();
    ASSERT_GT(all.size(), 5u);
    EXPECT_TRUE(std::ranges::is_sorted(found, {}, &TLocationData::distance));

    // The first link counts from where it begins, which is behind the start.
    const CPathLinkArray& path = m_route.engine->GetPathLinks();
    // Subtracting the full lengths of the links from the length of the route gives the begin of
    // the first link. With a route of 2000 metres and links of 2050 it is -50.
    auto begin = static_cast<int32_t>(m_route.engine->GetPathSegments().back().distanceFromStart);
    for (const TLinkPathData& link : path) begin -= link.distance;
    for (const SamplePoint* poi : ListNearestPois(m_town, m_waypoints[0], [](const SamplePoint&) { return true; })) {
        // The link that comes nearest, of those in whose corridors it lies.
        double left = INFINITY;
        int32_t travelled = begin, before = 0, behind = 0;
        bool isOnEdge = false;
        // The path is stored from the destination back, so it is walked in reverse to follow the
        // travel.
        for (auto at = path.rbegin(); at != path.rend(); travelled += at++->distance) {
            const SampleLink& link = m_town.links[m_route.GetLinkIndex(at->link)];
            // The side is told in the direction of the link, so the sign turns when the route runs
            // against it.
            const double here = GetMetresLeftOf(link.points, poi->position) * (at->IsAgainstLink() ? -1 : 1);
            // Main roads and higher ones have a corridor twice as wide, 240 metres instead of 120.
            const int32_t corridor = link.roadClass <= SampleLink::MainRoad ? 2 * kCorridor : kCorridor;
            const bool isCut = at == path.rbegin() || at + 1 == path.rend();
            // Such a point is left out, as the scan cannot decide it: it is within 3 metres of the
            // border of a corridor, or beside the first or last link, of which the route may use
            // only a part.
            isOnEdge |= std::abs(here) < corridor + 3 && (isCut || std::abs(here) > corridor - 3);
            if (std::abs(here) > corridor || std::abs(here) >= std::abs(left)) continue;
            left = here;
            before = travelled;
            behind = travelled + at->distance;
        }
        if (isOnEdge) continue;
        // The comparison is with 0 or 1, so a point beside several links may be listed only once.
        ASSERT_EQ(std::ranges::count(all, poi->position), left != INFINITY) << left;
        if (left == INFINITY) continue;
        const TLocationData& listed = *std::ranges::find(found, poi->position, &TLocationData::position);
        EXPECT_THAT(listed.distance, testing::AllOf(testing::Ge(before - 15), testing::Le(behind + 15)));
        // The side is checked only away from the ends of the link, where a neighbouring link could
        // be the one that counts.
        if (listed.distance > before + 15 && listed.distance < behind - 15) {
            EXPECT_EQ(listed.name[0], left > 0 ? u'<' : u'>');
        }
    }

    EXPECT_EQ(Find({.maxDistance = kCorridor, .maxResults = 3}).size(), 3u);
    EXPECT_THAT(Find({.text = u"petrol ring"}), testing::ElementsAre(GetTownPlace({566, 60})));
    const std::vector<vec2i> rest =
        Find({.firstRouteLink = static_cast<int32_t>(path.size() / 3), .maxDistance = kCorridor});
    // Beginning at a later link drops points already passed, but the last one on the way must
    // remain.
    EXPECT_LT(rest.size(), all.size());
    EXPECT_THAT(rest, testing::Contains(all.back()));
    // A distance that is longer than the route.
    EXPECT_EQ(Find({.routeMetres = 1000000, .maxDistance = kCorridor, .maxResults = 100}).size(), all.size());
}

// Such a leg has its road twice, and the vehicle is matched to the second one.
TEST_F(SearchAlongRoute, FindsWhatLiesBetweenTwoStopsOnOneRoad) {
    ASSERT_EQ(m_route.Calculate({GetTownPlace({70, 38}), GetTownPlace({165, 17})}), TAlgErrors::None);
    ASSERT_EQ(m_route.engine->GetPathLinks().size(), 2u);
    const std::vector<vec2i> all = Find({.maxDistance = 50});
    EXPECT_THAT(all, testing::Contains(GetTownPlace({110, 30})));
    // Naming the link at index 0 must give the same list as leaving the choice to the engine, so
    // nothing between the stops is lost.
    EXPECT_EQ(Find({.firstRouteLink = 0, .maxDistance = 50}), all);
}

TEST_F(SearchAlongRouteConcurrent, IsNotDisturbedByANewCalculation) {
    ASSERT_EQ(m_route.Calculate(m_waypoints), TAlgErrors::None);
    const std::vector<int32_t> links = m_route.GetTravelledLinks();
    const std::vector<vec2i> alone = Find({});
    ASSERT_FALSE(alone.empty());
    for (int32_t round = 0; round < 5; ++round) {
        Start({});
        // The path changes twice while the search may still be running. A search that read it as
        // it changes would mix in places of the other route. The second calculation restores the
        // first route, so its links can be compared as well.
        ASSERT_EQ(m_route.Calculate({m_waypoints[1], GetTownPlace({2750, 2440})}), TAlgErrors::None);
        ASSERT_EQ(m_route.Calculate(m_waypoints), TAlgErrors::None);
        EXPECT_EQ(Finish(), alone);
        EXPECT_EQ(m_route.GetTravelledLinks(), links);
    }
}

}  // namespace
