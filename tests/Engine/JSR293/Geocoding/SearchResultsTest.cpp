/*
 * Checks how the raw results of a search become what an application sees. A result's text is taken
 * apart into address, contact and description, a landmark is filled with the fields asked for, and
 * the results of several sources are merged into one list. Scripted sources drive the merging, so
 * that each expected order can be read off a table. Cities of the world are sorted by distance on
 * their own.
 */
#include <gmock/gmock.h>

#include <random>

#include "Engine/ApiImpl/Search/PlaceText.h"
#include "Engine/ApiImpl/Search/Search.h"
#include "Engine/ApiImpl/Search/SearchModelHelper.h"
#include "Engine/ApiImpl/Search/SearchWorldData.h"
#include "SearchSys/src/Location/SearchResults.h"
#include "tests/support/Engine/TestSearching.h"
#include "tests/support/TestPlatform.h"

using namespace z48Api;
using namespace z48ApiImpl;

namespace {

using SearchResults = PlatformTest;

// "5=street 9=city Web:=address / description"
std::string DescribePlaceText(const std::u16string& text, EResultKind kind, bool readsAreaLikePlace = false) {
    z48PWString description;
    CAddressInfoImpl address;
    CContactInfoImpl contact;
    // The tables write areas from the smallest up, as in [a; b] with b for field 12; the parser is
    // given that list the other way round.
    ParsePlaceText(ReverseAreaLists(std::u16string_view(text)), kind, nullptr, {description, address, contact},
                   readsAreaLikePlace);
    std::string all;
    for (int32_t i = 0; i < IAddressInfo::FieldCount; ++i) {
        if (address.GetField(i).GetLength() > 0) all += std::to_string(i) + '=' + Narrow(address.GetField(i)) + ' ';
    }
    for (int32_t i = 0; i < contact.GetCount(); ++i) {
        all += Narrow(contact.GetLabel(i)) + '=' + Narrow(contact.GetValue(i)) + ' ';
    }
    return all + "/ " + z48PAString(description).c_str();
}

TEST_F(SearchResults, TheirTextsAreTakenApart) {
    // The kind and the number of areas decide which fields they take. For an address two fill 9
    // and 12, three 8, 9 and 12, four 9 to 12. With six or seven the last two go to 12 and 13, and
    // of seven the others are dropped. A second Nigeria becomes NGA in 13, while an f there stays
    // f.
    const struct {
        EResultKind kind;
        const char16_t* text;
        const char* parts;
    } cases[] = {
        {EResultKind::Address, u"{[x]}<12> Weg [a; b]\r(3294)", "5=Weg 6=12 7=3294 9=a 12=b / "},
        {EResultKind::Address, u"<12 Weg\rmore", "5=<12 Weg / "},
        {EResultKind::Address, u"Weg [a; b; c]", "5=Weg 8=a 9=b 12=c / "},
        {EResultKind::Address, u"Weg [a; b; c; d]", "5=Weg 9=a 10=b 11=c 12=d / "},
        {EResultKind::Address, u"Weg [; b; c; d; e; f]", "5=Weg 9=b 10=c 11=d 12=e 13=f / "},
        {EResultKind::Address, u"Weg [a; b; c; d; e; f; g]", "5=Weg 12=f 13=g / "},
        {EResultKind::Address, u"Weg [; ; ; ; Nigeria; Nigeria]", "5=Weg 12=Nigeria 13=NGA / "},
        {EResultKind::Address, u"路 [區; 市; 國]", "5=路 8=區 9=市 12=國 / "},
        {EResultKind::Area, u"Ort [a; b; c]", "9=a 10=b 12=c / "},
        {EResultKind::Area, u"{x}Ort [c]", "9=Ort 12=c / "},
        {EResultKind::Postcode, u"3294 [a; b]", "7=3294 9=a 12=b / "},
        {EResultKind::Postcode, u"3294", "7=3294 / "},
        {EResultKind::Poi, u"Krone [a; b]\rGasse<4><2>(3294)\rTel:1,2\rWeb:w\rHotel\rGarni\rmore",
         "1=2 5=Gasse 6=4 7=3294 9=a 12=b Phone nr. =1 Web:=w / Hotel Garni\rmore"},
        {EResultKind::Poi, u"Krone [a]\r<4> Gasse (Nord)\r(3294)\rHotel", "5=Gasse (Nord) 6=4 7=3294 12=a / Hotel"},
        {EResultKind::Poi, u"Krone [a]\r(3294)\rHotel", "7=3294 12=a / Hotel"},
        {EResultKind::Poi, u"Krone [a]\rHotel", "12=a / Hotel"},
        {EResultKind::Poi, u"Krone Tel:1\r[a]", "Phone nr. =1 / [a]"},
        {EResultKind::Poi, u"Tel:1 [a]", "/ "},
        {EResultKind::None, u"Weg [a]", "/ "},
    };
    // In the Poi rows the line after the areas is read as an address if it has marks such as <4>
    // or (3294); a plain Hotel goes to the description. Of "Tel:1,2" the part before the comma is
    // kept.
    for (const auto& [kind, text, parts] : cases) EXPECT_EQ(DescribePlaceText(text, kind), parts);
    EXPECT_EQ(DescribePlaceText(u"Ort [a; b]\rWeg\rTel:1", EResultKind::Area, true), "5=Weg 9=a 12=b Phone nr. =1 / ");
}

TEST_F(SearchResults, NoOrderOfMarksLeadsOutOfTheText) {
    constexpr const char16_t* kPieces[] = {u"{", u"}",  u"[",  u"]", u"<",  u">",    u"(",
                                           u")", u"\r", u"; ", u"a", u"市", u"Tel:", u"Web:"};
    // The seed is fixed, so a failing round comes again. Up to 11 pieces are joined with no regard
    // to pairs, and reversing may move areas but not change the length.
    std::mt19937 random(1);
    for (int32_t round = 0; round < 20000; ++round) {
        std::u16string text;
        for (size_t count = random() % 12; count > 0; --count) text += kPieces[random() % std::size(kPieces)];
        ASSERT_EQ(ReverseAreaLists(std::u16string_view(text)).GetLength(), std::ssize(text));
        DescribePlaceText(text, static_cast<EResultKind>(round % 4));
    }
}

TEST_F(SearchResults, ALandmarkGetsTheFieldsThatAreAskedFor) {
    TLocationData item{.position = {720000, 4686000}, .linkOrArea = -5, .distance = 0, .kind = 12, .category = 5};
    item.SetName(u"Krone [a; b]\rHotel");
    const auto fill = [&](uint32_t fields) {
        CLandmarkImpl landmark;
        CSearchModelHelper(nullptr).FillLandmarkFromPOI({item, nullptr, true}, landmark, fields);
        return landmark;
    };
    EXPECT_EQ(fill(0).GetTextList().GetCount() + fill(0).GetName().GetLength(), 0);
    const CLandmarkImpl all = fill(255);
    EXPECT_EQ(all.GetId(), 261);
    EXPECT_EQ(all.GetMapPosition(), item.position);
    ASSERT_EQ(all.GetTextList().GetCount(), 2);
    // fffffffb is linkOrArea, -5, as a 32-bit hexadecimal number.
    EXPECT_EQ(Narrow(*all.GetTextList().Get(0)), "Z48_ESD_MAfffffffb_MLff");
    EXPECT_EQ(Narrow(*all.GetTextList().Get(1)), "~~0");

    item.distance = INT32_MAX;
    EXPECT_EQ(fill(ISearchResultSource::Position).GetTextList().GetCount(), 0);
    // With no name in front of the areas, the next line is taken instead: "[a]\rHotel" gives
    // Hotel.
    for (const auto& [text, name] : {std::pair(u"[a]\rHotel", "Hotel"), {u"Krone\rHotel", "Krone"}}) {
        item.SetName(text);
        EXPECT_EQ(Narrow(fill(255).GetName()), name);
    }
}

// Its results are words such as "0Bern": a mark and a name. Those with '!' lie outside the area.
class CScriptedSearchable final : public ISearchable, private ISearchResultSource {
public:
    CScriptedSearchable(int32_t type, const std::string& results) : m_type(type) {
        std::istringstream words(results);
        for (std::string word; words >> word;) m_results.push_back(word);
    }

    int32_t GetSearchableType() const override { return m_type; }
    ISearchResultSource& GetResultSource() override { return *this; }
    void AsyncSearchAround(const vec2i&, ISearchListener*, const IString*) override {}
    void AsyncSearchText(const CStringImpl&, ISearchListener*) override {}

private:
    int32_t GetCount() const override { return static_cast<int32_t>(m_results.size()); }
    bool FillResult(int32_t index, CLandmarkImpl& landmark, uint32_t) override {
        const std::string& word = m_results.at(static_cast<size_t>(index));
        landmark.userMark = word[0] - '0';
        landmark.SetName(ApiText(word.substr(1)));
        // The bool becomes 1 for a word with '!' and 0 otherwise. The owner in the test below
        // accepts y == 0, so such words drop out of the merged list.
        landmark.GetQualifiedCoordinates().GetCoordinates().Set(word.ends_with('!'), 0, 0);
        return true;
    }

    int32_t m_type;
    std::vector<std::string> m_results;
};

TEST_F(SearchResults, AreMergedByMarkAndNameBehindAtMostTwoCities) {
    struct TOwner final : ISearchOwner {
        bool IsInSearchArea(const vec2i& point) const override { return point.y == 0; }
    } owner;
    // Each source keeps its order; the lower mark, then the name regardless of case, decides which
    // head comes next, and on a tie the store precedes the map. So Aa stays behind Ann. Cities go
    // first, two of them less one for each leading 0 of the map: "3a 0b" leaves Y and Z, "0a 3b"
    // Y, "0a 0b" none. Without map results they stand by their mark, behind 3a, and all three
    // stay.
    const struct {
        const char *world, *store, *map, *merged;
    } cases[] = {
        {"", "", "", ""},
        {"", "3abbot 3Anna 3b!", "0Zug 3Abbey 3Ann 3Aa", "Zug Abbey abbot Ann Aa Anna "},
        {"", "3ann", "3ANN", "ann ANN "},
        {"9X! 9Y 9Z 9W", "", "3a 0b", "Y Z a b "},
        {"9Y 9Z", "", "0a 3b", "Y a b "},
        {"9Y 9Z", "", "0a 0b", "a b "},
        {"9X 9Y 9Z", "3a", "", "a X Y Z "},
    };
    for (const auto& [world, store, map, merged] : cases) {
        CScriptedSearchable searchables[] = {{ISearchable::kWorldCities, world}, {5, store}, {0, map}};
        CSearch search(owner);
        for (ISearchable& searchable : searchables) search.AddSearchable(searchable);
        search.SearchText(NoText());
        // Merging is refused until Poll() has seen the search done. After that it returns whether
        // there is a result, so the empty row expects false.
        EXPECT_FALSE(search.MergeResultsIfDone());
        ASSERT_TRUE(search.Poll());
        EXPECT_EQ(search.MergeResultsIfDone(), *merged != 0);
        std::string names;
        CLandmarkImpl landmark;
        for (int32_t i = 0; search.FillResult(i, landmark); ++i) names += Narrow(landmark.GetName()) + ' ';
        EXPECT_EQ(names, merged);
    }
}

TEST_F(SearchResults, CitiesOfTheWorldStandNearestFirst) {
    CSearchWorldData cities;
    // d and D are equally far from (0, 0); D comes out first although it was added last.
    for (const auto& [name, x] : {std::pair(u"e", 5), {u"c", 3}, {u"d", 4}, {u"D", 4}}) {
        cities.AddCity({name, {x * 100000, 0}}, CCoordinatesImpl(0, 0));
    }
    std::string names;
    CLandmarkImpl city;
    for (int32_t i = 0; i < cities.GetCount(); ++i) {
        EXPECT_TRUE(cities.FillResult(i, city, ISearchResultSource::kAllFields));
        names += Narrow(city.GetName());
    }
    EXPECT_EQ(names, "cDde");
    EXPECT_EQ(city.GetIcon().GetId(), 179);
}

}  // namespace
