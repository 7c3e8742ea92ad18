#include <gmock/gmock.h>

#include "SearchSys/src/Location/Nearby/AlongRouteSearch.h"
#include "tests/support/PrintText.h"
#include "tests/support/TestPlatform.h"
#include "tests/support/map/OpenedMap.h"
#include "tests/support/map/SearchOracle.h"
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
        return *std::ranges::find(m_town.links, m_town.FindStreet(street), &SampleLink::street);
    }

    const SampleRegion& m_town = GetSampleRegion();
    const vec2i m_market = GetTownPlace({0, 0});
    TestSearch m_search;
};

// Also where the nearest ones lie beyond the edge of a tile, and from far outside the town.
TEST_F(NearbySearch, PointsOfInterestAreThoseOfAPlainScanNearestFirst) {
    for (int32_t i = 0; i < 40; ++i) {
        const vec2i place = GetTownPlace(vec2d(i * 371 % 2000 - 1000, i * 613 % 1600 - 800) * (i % 8 == 0 ? 9.0 : 1.0));
        const auto wanted = static_cast<uint16_t>(1 + i % 5 * 4);
        TSearchInput input{.nSearchType = TSearchInput::AroundPoint, .ptRef = place, .nMaxResults = wanted};
        if (i % 3 == 0) input.pPoiKindFilter = {1 << kPetrol, 1 << kHotel % 8};
        const auto expected = ListNearestPois(m_town, place, [&](const SamplePoint& poi) {
            return i % 3 != 0 || poi.category == kPetrol || poi.category == kHotel;
        });
        const auto& found = m_search.Run(input);
        ASSERT_EQ(found.size(), std::min<size_t>(wanted, expected.size())) << i;
        for (size_t at = 0; at < found.size(); ++at) {
            const double metres = GetMetresBetween(place, expected[at]->position);
            EXPECT_NEAR(GetMetresBetween(place, found[at].ptPos), metres, 2 + metres / 500) << i << " " << at;
            EXPECT_NEAR(found[at].nDistance, metres, 2 + metres / 200);
        }
        EXPECT_EQ(m_search.engine->GetHint(), TAlgErrors::Found);
    }
}

TEST_F(NearbySearch, WordsNarrowThePointsDown) {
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
        const auto& found = m_search.Run(
            {.nSearchType = TSearchInput::AroundPoint, .strSearch = text, .ptRef = m_market, .nOptionFlags = options});
        EXPECT_EQ(GetNames(found), expected) << testing::PrintToString(std::u16string(text));
        EXPECT_EQ(m_search.engine->GetHint(), expected.empty() ? TAlgErrors::NoneFound : TAlgErrors::Found);
    }
    const auto& found =
        m_search.Run({.nSearchType = TSearchInput::AroundPoint, .strSearch = u"Lauber", .ptRef = m_market});
    EXPECT_THAT(z48PAString(z48PWTextRef(found.at(0).strName)).c_str(),
                testing::MatchesRegex(
                    "Garage Lauber \\[; Wallern; Seebezirk; Lorngau; Schweiz; Switzerland\\]\rIndustriestrasse.*"
                    "\rTel:026 555 07 12\r[A-Za-z ]+"));
}

TEST_F(NearbySearch, KeepsToTheRectangleAndTheCategoriesOfTheEngine) {
    const vec2i hotel = GetTownPlace({-190, 108});
    const auto findIn = [&](const recti& rect) {
        return GetNames(m_search.Run({.nSearchType = TSearchInput::AroundPoint, .ptRef = m_market, .rcSearch = rect}));
    };
    m_search.engine->SetCategoryFilter(CLocationEngine::kAllCategories, false);
    EXPECT_FALSE(m_search.engine->SetCategoryFilter(88, true));
    EXPECT_THAT(findIn({}), testing::IsEmpty());
    m_search.engine->SetCategoryFilter(kHotel, true);
    EXPECT_THAT(findIn({hotel.x, hotel.y - 300, hotel.x + 300, hotel.y + 300}), testing::ElementsAre(u"Hotel Krone"));
    EXPECT_THAT(findIn({hotel.x - 300, hotel.y - 300, hotel.x, hotel.y + 300}), testing::IsEmpty());
}

TEST_F(NearbySearch, OtherEditionsEndTheListWithImportantPoints) {
    z48Platform::SetAppVariant(TestSearch::kOtherVariant);
    const auto& found = m_search.Run({.nSearchType = TSearchInput::AroundPoint, .ptRef = m_market, .nMaxResults = 5});
    const auto important =
        ListNearestPois(m_town, m_market, [](const SamplePoint& poi) { return poi.type == SamplePoint::Important; });
    ASSERT_EQ(found.size(), 4 + important.size());
    for (size_t i = 0; i < important.size(); ++i) EXPECT_EQ(found[4 + i].ptPos, important[i]->position);
}

TEST_F(NearbySearch, TheAreasAtAPointBeginWithTheCountry) {
    m_search.Run({.nSearchType = TSearchInput::AroundPoint,
                  .ptRef = GetTownPlace({-985, 420}),
                  .nResultMask = TSearchInput::OnlyAreas});
    std::vector<std::u16string> names;
    for (const TAdminData& area : m_search.engine->GetResults().GetAdmins()) {
        EXPECT_EQ(area.nLevel, names.size());
        names.emplace_back(area.strName.View());
    }
    EXPECT_THAT(names, testing::ElementsAre(u"Schweiz", u"Lorngau", u"Seebezirk", u"Wallern", u"Neustadt"));
}

TEST_F(NearbySearch, TheAddressAtAPointOfAStreetIsThatStreet) {
    int32_t tried = 0;
    for (const NamedPlace& street : ListNamedPlaces(m_town)) {
        if (street.street < 0) continue;
        // In the middle of its longest segment, away from junctions.
        vec2i place;
        double longest = 0;
        for (const SampleLink& link : m_town.links) {
            for (size_t i = 1; i < link.points.size() && link.street == street.street; ++i) {
                const double length = GetMetresBetween(link.points[i - 1], link.points[i]);
                if (length > longest) place = (link.points[i - 1] + link.points[i]) / 2;
                longest = std::max(longest, length);
            }
        }
        const auto& found = m_search.Run({.nSearchType = TSearchInput::ReverseMatch, .ptRef = place, .nReverseRef = 2});
        ASSERT_EQ(FindRank(street, found), 0) << testing::PrintToString(street.name);
        EXPECT_LE(found[0].nDistance, 2);
        EXPECT_LE(GetMetresBetween(found[0].ptPos, place), 3);
        ++tried;
    }
    EXPECT_GT(tried, 50);
}

TEST_F(NearbySearch, AReverseMatchFindsWhatItIsAskedFor) {
    TSearchInput input{.nSearchType = TSearchInput::ReverseMatch, .ptRef = GetTownPlace({-190, 128}), .nReverseRef = 4};
    const auto& found = m_search.Run(input);
    ASSERT_THAT(GetNames(found), testing::ElementsAre(u"Hotel Krone"));
    EXPECT_NEAR(found[0].nDistance, 20, 2);
    EXPECT_EQ(found[0].nCategory, kHotel);

    input.nReverseRef = 1;
    EXPECT_TRUE(m_search.Run(input).empty());
    EXPECT_EQ(m_search.engine->GetHint(), TAlgErrors::NoneFound);
    input.ptRef = m_town.area.GetMin() - 1;
    EXPECT_TRUE(m_search.Run(input).empty());
    EXPECT_EQ(m_search.engine->GetHint(), TAlgErrors::None);
}

TEST_F(NearbySearch, TheTilesAloneFindPointsStreetsAndHouses) {
    const auto find = [&](const std::u16string& text, uint32_t mask = 3) -> const auto& {
        return m_search.Run({.nSearchType = TSearchInput::Proximity,
                             .strSearch = text.c_str(),
                             .ptRef = m_market,
                             .nResultMask = mask});
    };
    EXPECT_THAT(GetNames(find(u"markt")), testing::IsSupersetOf({u"Café Marktplatz", u"Marktgasse", u"Marktplatz"}));
    EXPECT_THAT(GetNames(find(u"markt", TSearchInput::Pois)), testing::ElementsAre(u"Café Marktplatz"));
    EXPECT_THAT(GetNames(find(u"seewil", TSearchInput::Addresses)), testing::Contains(u"Seewil"));
    EXPECT_THAT(GetNames(find(u"Kirchgasse")), testing::ElementsAre(u"Kirchgasse")) << "its links are merged";

    const SampleLink& link = GetFirstLink(u"Tulpenweg");
    const z48PWString number(z48PATextRef(std::to_string(link.right.first)));
    const auto& house = find(u"tulpenweg " + std::u16string(number.View()));
    ASSERT_EQ(house.size(), 1u);
    EXPECT_TRUE(house[0].strName.View().starts_with((z48PWString(u"<") + number + u"> Tulpenweg").View()));
    EXPECT_NEAR(GetMetresLeftOf(link.points, house[0].ptPos), -1, 1);
    EXPECT_TRUE(find(u"tulpenweg 999").empty());

    EXPECT_TRUE(find(u" ;-").empty());
    EXPECT_EQ(m_search.engine->GetError(), TAlgErrors::InvalidSearch);
}

// Round the old town: each point once, where the road comes nearest.
TEST_F(NearbySearch, PointsAlongARouteAreThoseOfAPlainScanInTheOrderOfTravel) {
    TRouteAhead route;
    std::vector<vec2i> line;
    int32_t junction = GetFirstLink(u"Grabenstrasse").from;
    for (std::set<size_t> used;;) {
        const auto next = std::ranges::find_if(m_town.junctions[junction].links, [&](int32_t link) {
            return m_town.links[link].street == m_town.FindStreet(u"Grabenstrasse") && used.insert(link).second;
        });
        if (next == m_town.junctions[junction].links.end()) break;
        const SampleLink& link = m_town.links[*next];
        const SampleMap::LinkPlace& place = OpenedMap::GetSampleMap().linkPlaces[*next];
        route.push_back({{place.record, place.tile}, 0, link.roadClass, link.to == junction});
        const auto added = line.insert(line.end(), link.points.begin(), link.points.end());
        if (link.to == junction) std::reverse(added, line.end());
        junction = link.GetOtherEnd(junction);
    }
    ASSERT_GT(route.size(), 4u);

    TestSearchContext search(m_search, {.nMaxDistance = 150, .nMaxResults = 100});
    TPoiFilter::TCategories all;
    all.fill(0xFF);
    CAlongRouteSearch(search.context, route, all).SearchPOIAlongRoute();
    const auto& found = search.results.GetItems();
    EXPECT_TRUE(std::ranges::is_sorted(found, {}, &TLocationData::nDistance));
    EXPECT_GT(found.size(), 4u);
    for (const SamplePoint* poi : ListNearestPois(m_town, m_market, [](const SamplePoint&) { return true; })) {
        const double left = GetMetresLeftOf(line, poi->position);
        if (std::abs(std::abs(left) - 150) < 3 || GetMetresBetween(poi->position, line[0]) < std::abs(left) + 2)
            continue;
        ASSERT_EQ(std::ranges::count(found, poi->position, &TLocationData::ptPos), std::abs(left) < 150) << left;
        const auto listed = std::ranges::find(found, poi->position, &TLocationData::ptPos);
        if (listed != found.end()) {
            EXPECT_EQ(listed->strName[0], left > 0 ? u'<' : u'>');
        }
    }
}

}  // namespace
