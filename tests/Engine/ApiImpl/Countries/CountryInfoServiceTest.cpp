#include <gtest/gtest.h>

#include "Engine/Api/CountryInfoService.h"
#include "Engine/ApiImpl/RunningEngine.h"
#include "Engine/ApiImpl/Values/GeographicAreaImpl.h"
#include "Engine/ApiImpl/Values/ListImpl.h"
#include "Engine/ApiImpl/Values/TimeImpl.h"
#include "Engine/Managers/Scene/SceneMaps.h"
#include "Engine/Managers/Scene/SceneMgr.h"
#include "Icon/Icon_Impl.h"
#include "tests/support/Engine/TestMap.h"

using namespace z48Api;
using namespace z48ApiImpl;

namespace {

class CountryInfo : public testing::Test {
protected:
    using enum ICountryInfoService::EMapAvailability;

    static CStringImpl Code(const char16_t* code) { return CStringImpl(z48PWString(code)); }
    // The text that an operation has just handed out, or the code of its failure.
    std::string Told(EApiResult code) const { return code ? std::to_string(code) : z48PAString(m_text.Text()).c_str(); }

    TestMap m_map;
    ICountryInfoService& m_info = *m_map.phone.GetEngine().GetCountryInfo();
    CStringImpl m_text;
};

TEST_F(CountryInfo, KnowsCountriesByTheirCode) {
    for (const auto& [number, code] :
         {std::pair(202, "GRC"), {750, "FLK"}, {340, "MTQ"}, {201, "-11"}, {203, "-11"}, {751, "-11"}}) {
        EXPECT_EQ(Told(m_info.GetCountryCodeByMcc(m_text, number)), code);
    }
    for (const auto& [code, name] : {std::pair(u"CHE", "Switzerland"), {u"CH", "-15"}, {u"QQQ", "-11"}}) {
        EXPECT_EQ(Told(m_info.GetCountryName(m_text, Code(code))), name);
    }
    for (const auto& [code, id] : {std::pair(u"FSM", 839), {u"fsm", -11}, {u"FS", -11}, {u"FSMX", -11}}) {
        IconImpl icon;
        const EApiResult result = m_info.GetCountryIcon(icon, Code(code));
        EXPECT_EQ(result ? result : icon.GetId(), id);
    }

    CCoordinatesImpl centre;
    EXPECT_EQ(m_info.GetCountryPosition(centre, Code(u"QQQ")), 3);
    EXPECT_EQ(m_info.GetCountryPosition(centre, Code(u"chn")), KNoError);
    EXPECT_EQ(centre, CCoordinatesImpl(35.1446, 100.31788));
    CRectangleGeographicArea area;
    EXPECT_EQ(m_info.GetCountryArea(area, Code(u"che")), KNoError);
    EXPECT_EQ(m_info.GetCountryArea(area, Code(u"QQQ")), KNoError);
    EXPECT_TRUE(area.Contains(TestMap::GetTown()));
    EXPECT_FALSE(area.Contains(centre));

    // Three rows have this code, and the first has no centre.
    EXPECT_EQ(m_info.GetCountryPosition(centre, Code(u"ISR")), KNoError);
    EXPECT_EQ(centre, CCoordinatesImpl(30.9491, 34.85166));
    EXPECT_EQ(m_info.GetCountryArea(area, Code(u"ISR")), KNoError);
    EXPECT_TRUE(area.Contains(centre));
}

TEST_F(CountryInfo, TellsWhatIsAtAPosition) {
    const CCoordinatesImpl ocean(30, -40);
    EXPECT_EQ(Told(m_info.GetCountryCodeAt(m_text, TestMap::GetTown())), "CHE");
    EXPECT_EQ(Told(m_info.GetCountryCodeAt(m_text, ocean)), "");
    EXPECT_EQ(Told(m_info.GetCountryNameAt(m_text, TestMap::GetTown())), "Switzerland");
    EXPECT_EQ(Told(m_info.GetCountryNameAt(m_text, CCoordinatesImpl())), "");

    EXPECT_EQ(m_info.GetMapAvailability(TestMap::GetTown()), OnDevice);
    EXPECT_EQ(m_info.GetMapAvailability(CCoordinatesImpl(46.8, 9.3)), TilesOnly);
    EXPECT_EQ(m_info.GetMapAvailability(ocean), None);

    CCoordinatesImpl town = TestMap::GetTown();
    EXPECT_EQ(m_info.ToChinaGrid(town), KNoError);
    EXPECT_EQ(town, TestMap::GetTown());

    const CTimeImpl midsummer(z48PTime::FromSeconds(1277121600));
    CTimeImpl sunrise, sunset;
    EXPECT_EQ(m_info.GetSunTimes(sunrise, sunset, town, &midsummer), KNoError);
    EXPECT_EQ(std::tuple(sunrise.GetDay(), sunrise.GetHour(), sunset.GetHour()), std::tuple(21, 3, 19));
}

TEST_F(CountryInfo, KnowsTheInstalledMaps) {
    const CInstalledMapsList::TMapEntry& map = *z48GetSceneMgr()->GetMaps().GetList()->GetEntry(0);
    CListImpl<uint32_t, uint32_t> regions;
    EXPECT_EQ(m_info.GetInstalledMapRegions(regions), KNoError);
    ASSERT_EQ(regions.GetCount(), 1);
    EXPECT_EQ(*regions.Get(0), map.kind);
    int32_t value = -1;
    EXPECT_EQ(m_info.GetMapCountryValue(value, Code(u"JPN")), KNotFound);
    EXPECT_EQ(m_info.GetMapCountryValue(value, Code(u"CHE")), KNoError);
    EXPECT_EQ(value, map.countries.at(0).value);

    EXPECT_EQ(Told(m_info.GetMapInfoText(m_text)), "Nobody's land");

    // What a place outside the outline of a region is judged by.
    CQTMapMgr& open = *z48GetCurrentMap();
    EXPECT_TRUE(open.GetMapDBReader().IsTileInstalled(open.GetTileIdAt({720000, 4686000}, open.GetDepth())));
}

TEST_F(CountryInfo, HasTextsAndIconsForTheHost) {
    EXPECT_EQ(Told(m_info.GetInfoText(m_text, 14)), "Storage");
    EXPECT_EQ(Told(m_info.GetInfoText(m_text, 15)), "-11");
    EXPECT_EQ(Told(m_info.GetInfoTextFormatted(m_text, 0)), "About: Map");
    EXPECT_EQ(Told(m_info.GetInfoTextFormatted(m_text, -1)), "-11");
    for (const auto& [kind, id] : {std::pair(3, 1152), {8, 1157}, {5, -11}, {9, -11}, {-1, -11}}) {
        IconImpl icon;
        const EApiResult result = m_info.GetStandardIcon(icon, kind);
        EXPECT_EQ(result ? result : icon.GetId(), id);
    }
}

}  // namespace
