/*
 * Turns points of the map into landmarks and checks what an outside caller gets to see: address,
 * contacts, ids, icon and position. FillAddressFromText is tried alone on a table of descriptions,
 * then FillLandmark on a point found in the sample map. CollectAlarmItems runs over the same
 * loaded nodes with two searches that differ in category. The last part changes that one node in
 * place, first to an article and then to a weather station, so its steps depend on their order.
 */
#include "Engine/MapRes/NodeLandmark.h"

#include <gtest/gtest.h>

#include "Engine/MapRes/NodTileData.h"
#include "tests/support/Engine/TestAlarmSearch.h"
#include "tests/support/Engine/TestExtensionScene.h"
#include "tests/support/TestPlatform.h"
#include "tests/support/map/OpenedMap.h"

namespace {

using z48Api::IAddressInfo;

class NodeLandmark : public PlatformTest {};

TEST_F(NodeLandmark, ReadsAddressesOutOfDescriptions) {
    // With an area, <12> gives the house number and (10115) the postcode, and the street ends
    // before them. If the number leads, the rest is the street as it stands, so "<7>Main Street
    // (12345)" keeps its bracket there and still yields the postcode. Brackets that are empty or
    // not closed belong to the street. Without an area, brackets are not taken apart at all, but
    // the lines for phone and web still are.
    static constexpr struct {
        const char16_t* description;
        const char16_t* street;
        const char16_t* number;
        const char16_t* postcode;
        const char16_t* phone;
        const char16_t* web;
        bool hasArea = true;
    } kCases[] = {
        {u"Hauptstraße<12>(10115)\rTel:030 1234\rWeb:example", u"Hauptstraße", u"12", u"10115", u"030 1234",
         u"example"},
        {u"<12>Hauptstraße", u"Hauptstraße", u"12", u"", u"", u""},
        {u"Main Street (12345)", u"Main Street", u"", u"12345", u"", u""},
        {u"<7>Main Street (12345)", u"Main Street (12345)", u"7", u"12345", u"", u""},
        {u"Main Street\r(12345)Tel:1", u"Main Street", u"", u"12345", u"1", u""},
        {u"<Main Street(12345)", u"<Main Street", u"", u"12345", u"", u""},
        {u"<>()", u"<>()", u"", u"", u"", u""},
        {u"", u"", u"", u"", u"", u""},
        {u"Main Street<7>", u"Main Street<7>", u"", u"", u"", u"", false},
        {u"Main Street\rWeb:example\r", u"Main Street", u"", u"", u"", u"example", false},
    };
    for (const auto& expected : kCases) {
        // Made anew for each case, so that no field is left from the one before.
        z48ApiImpl::CAddressInfoImpl address;
        z48ApiImpl::CContactInfoImpl contact;
        FillAddressFromText(expected.description, expected.hasArea, address, contact);
        const auto getField = [&](int32_t field) { return address.GetField(field).Text().View(); };
        EXPECT_EQ(getField(IAddressInfo::Street), expected.street);
        EXPECT_EQ(getField(IAddressInfo::HouseNumber), expected.number);
        EXPECT_EQ(getField(IAddressInfo::PostalCode), expected.postcode);
        // Both stay empty if the contact is missing, which matches the empty strings in the table.
        // A contact that is not of type Web is taken for the phone.
        std::u16string_view phone, web;
        for (int32_t i = 0; i < contact.GetCount(); ++i) {
            (contact.GetType(i) == z48Api::IContactInfo::Web ? web : phone) = contact.GetValue(i).Text().View();
        }
        EXPECT_EQ(phone, expected.phone);
        EXPECT_EQ(web, expected.web);
    }
}

TEST_F(NodeLandmark, TellsWhatTheMapTells) {
    OpenedMap map;
    const SampleRegion& region = map.files.region;
    const auto point = std::find_if(region.points.begin(), region.points.end(),
                                    [](const SamplePoint& of) { return of.name.german == u"Hotel Krone"; });
    const TTileId id = map.files.GetTileAt(point->position, SampleMap::kFinestLevel);
    CNodTileData nodes;
    ASSERT_TRUE(nodes.Load(map.GetContext(id), z48PByteCursor(map.database.ReadSection(id, map.GetHeader(id).nodes))));
    const std::span<CNodData> pois = nodes.GetNodes(point->type);
    // The position must match exactly, which works because the tile is of the finest level.
    const auto node = std::ranges::find(pois, point->position, &CNodData::position);
    ASSERT_NE(node, pois.end());

    z48ApiImpl::CLandmarkImpl place;
    FillLandmark(*node, point->type, map.database, {}, place);
    EXPECT_EQ(place.GetName().Text().View(), u"Hotel Krone");
    // The id is 256 plus the number of the icon. The searches further down use the same form for
    // their category.
    EXPECT_EQ(place.GetId(), 256 + 9);
    EXPECT_EQ(place.GetStoreId(), 0x6000000);
    EXPECT_EQ(place.GetIcon().GetId(), 9);
    EXPECT_EQ(place.GetMapPosition(), point->position);
    const auto getField = [&](int32_t field) {
        return std::u16string(place.GetAddressInfo().GetField(field).Text().View());
    };
    EXPECT_EQ(getField(IAddressInfo::Street), u"Marktgasse");
    EXPECT_EQ(getField(IAddressInfo::PostalCode), u"3294");
    EXPECT_EQ(getField(IAddressInfo::Settlement), u"Altstadt");
    EXPECT_EQ(getField(IAddressInfo::City), u"Wallern");
    EXPECT_EQ(getField(IAddressInfo::State), u"Lorngau");
    EXPECT_EQ(getField(IAddressInfo::Country), u"Schweiz");
    EXPECT_EQ(getField(IAddressInfo::CountryCode), u"CHE");
    EXPECT_EQ(place.GetContactInfo().GetCount(), 2);

    // A driver who looks out for hotels is told of it, one who needs petrol is not.
    const vec2i vehicle = point->position - vec2i(200, 0);
    // Both searches name the same store and differ in the category alone: 256 + 9 is the id of the
    // hotel, 256 + 2 is not.
    TestAlarmSearch hotels(vehicle, 0x6000000, 256 + 9), petrol(vehicle, 0x6000000, 256 + 2);
    for (IAlarmSearch* search : {&hotels, &petrol}) {
        CollectAlarmItems(nodes, map.database, 0, TestExtensionScene(), *search);
    }
    // The list has one entry, so the hotel was reported once and no other point of the tile was.
    EXPECT_EQ(hotels.distances, std::vector{200});
    EXPECT_EQ(hotels.last.GetName().Text().View(), u"Hotel Krone");
    EXPECT_EQ(hotels.last.GetMapPosition(), point->position);
    EXPECT_TRUE(petrol.distances.empty());

    // An article and a weather station of that name.
    node->category = CNodData::Article;
    // Comes out as the text "Scale:3" of the article.
    node->subCategory = 3;
    // Store and site are given by the caller. The article must end up in store 5 and the station
    // in store 6, each with an icon of its own.
    const TInformationSource source = {.articleStore = 5, .weatherStore = 6, .articleSite = u"https://example/"};
    z48ApiImpl::CLandmarkImpl article;
    FillLandmark(*node, CNodTileData::Information, map.database, source, article);
    // The link is the site with the name behind it, where the space has become an underscore.
    EXPECT_EQ(article.GetContactInfo().GetValue(0).Text().View(), u"https://example/Hotel_Krone");
    EXPECT_EQ(article.GetTextList().Get(0)->GetData(), std::u16string(u"Scale:3"));
    EXPECT_EQ(std::tuple(article.GetStoreId(), article.GetIcon().GetId()), std::tuple(5, 117));
    node->category = CNodData::WeatherStation;
    // 65 is 1 * 64 + 1, and written with two digits to base 64 that gives the expected 11.
    node->stationCode = 65;
    z48ApiImpl::CLandmarkImpl station;
    FillLandmark(*node, CNodTileData::Information, map.database, source, station);
    EXPECT_EQ(station.GetContactInfo().GetValue(0).Text().View(), u"11");
    EXPECT_EQ(std::tuple(station.GetStoreId(), station.GetIcon().GetId()), std::tuple(6, 118));
    z48Platform::SetAppVariant(16);
    // Without this the coordinates from the call above would still be there, and the last check
    // could not tell that nothing was filled in.
    station.Clear();
    EXPECT_FALSE(FillLandmark(*node, CNodTileData::Information, map.database, source, station));
    EXPECT_FALSE(station.GetQualifiedCoordinates().GetCoordinates().IsValid());
}

}  // namespace
