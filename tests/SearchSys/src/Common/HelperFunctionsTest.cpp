#include "SearchSys/src/Common/HelperFunctions.h"

#include <gtest/gtest.h>

#include <map>

#include "Engine/MapRes/Data/MapBaseValues.h"
#include "Engine/StringRes/UIString.h"
#include "Platform/Text/DString.h"
#include "SearchSys/src/Common/3DFile.h"
#include "tests/support/PrintText.h"
#include "tests/support/TestPlatform.h"
#include "tests/support/TestText.h"
#include "tests/support/map/MapReader.h"

namespace {

using Helpers = PlatformTest;

struct NameCase {
    const char16_t* before;
    const char16_t* after;
};

class TestStrings : public IUIString {
public:
    z48PWString GetText(int32_t id) const override {
        static const std::map<int32_t, const char16_t*> kTexts = {
            {71, u"Road"}, {285, u"m"}, {286, u"km"},  {287, u"yd"},  {288, u"mi"},       {289, u"ft"},  {599, u"h"},
            {600, u"min"}, {601, u"s"}, {769, u"F%s"}, {770, u"P%s"}, {771, u"X%s %s%n"}, {772, u"R%s"}, {773, u"C%s"},
        };
        return kTexts.at(id);
    }
    TLanguageCode GetLanguage() const override { return {.language = TLanguageCode::Pack(german ? "deu" : "eng")}; }

    bool german = false;
};

TEST_F(Helpers, LinkNamesWithoutTheirMarks) {
    const NameCase kCases[] = {{u"Seestrasse", u"Seestrasse"},
                               {u"1A9,Seestrasse", u"A9, Seestrasse"},
                               {u"0123,2#A1,05B", u"123, 5B"},
                               {u"#hidden", u""},
                               {u"", u""}};
    for (const NameCase& at : kCases) {
        z48PWString name(at.before);
        CHelperFunctions::_ProcessLinkName(name);
        EXPECT_EQ(ToText(name), at.after);
    }
    z48PWString numbers(u"1A9,2B5,Seestrasse");
    CHelperFunctions::TRoadNumber found[1];
    EXPECT_EQ(CHelperFunctions::_ProcessLinkName(numbers, nullptr, found), 2);
    EXPECT_EQ(found[0].kind, 1);
    EXPECT_EQ(found[0].hash, ('A' << 5 ^ 1 ^ '9') ^ 2u);
}

TEST_F(Helpers, RoadNumbersOfTaiwanAreToldInWords) {
    MapReader reader;
    TestStrings strings;
    C3DFile map(reader.GetMapId());
    map.Init(&reader, &strings);
    const SampleMap::LinkPlace& place = reader.map.files.linkPlaces[0];
    const TLinkRef road{place.record, place.tile};
    const struct {
        const char16_t* name;
        const char16_t* country;
        uint8_t roadClass;
        uint16_t traits;
        const char16_t* shown;
    } kCases[] = {
        {u"1A9,Seestrasse", u"CHE", 0, 0, u"A9, Seestrasse"},
        {u"1A9,Seestrasse", u"TWN", 0, 0, u"Seestrasse"},
        {u"11,22,#x", u"TWN", 0, 0, u"F1"},
        {u"11", u"TWN", 1, TRoadTraits::Carriageway, u"P1"},
        {u"11", u"TWN", 1, 0, u"R1"},
        {u"11", u"TWN", 1, TRoadTraits::Ramp, u"X1 %n"},  // the text is not trusted
        {u"41", u"TWN", 2, 0, u"C1"},
        {u"51", u"TWN", 2, 0, u"1"},
        {u"31", u"TWN", 3, 0, u"Road"},
    };
    for (const auto& at : kCases) {
        z48PWString name(at.name);
        const CHelperFunctions::TNamedLink source{map, road, at.roadClass, at.traits, at.country};
        EXPECT_GT(CHelperFunctions::_ProcessLinkName(name, &source), 0);
        EXPECT_EQ(ToText(name), at.shown);
    }
    EXPECT_EQ(map.GetStringUI(71), u"Road");
    z48PWString name(u"11");
    const CHelperFunctions::TNamedLink damaged{map, {1 << 30, road.tile}, 0, 0, u"TWN"};
    EXPECT_EQ(CHelperFunctions::_ProcessLinkName(name, &damaged), -1);
    EXPECT_EQ(ToText(name), u"11");
}

TEST_F(Helpers, NamesLoseTheMarkBeforeThem) {
    for (const NameCase& at :
         {NameCase{u"ab}  Name", u"Name"}, {u"a}b>Name", u"Name"}, {u">Name", u">Name"}, {u"Name", u"Name"}}) {
        z48PWString text(at.before);
        CHelperFunctions::StripNamePrefix(text);
        EXPECT_EQ(ToText(text), at.after);
    }
    z48PWString list(u"[a b; ;c;\r]");
    CHelperFunctions::ReformatList(list, u';', u',', true);
    EXPECT_EQ(ToText(list), u"a b, c");
}

TEST_F(Helpers, LongNamesEndInDots) {
    z48PWString name(128, u'x');
    CHelperFunctions::TruncateName(name);
    EXPECT_EQ(name, z48PWString(124, u'x') + u"...");
    name = z48PWString(127, u'x');
    CHelperFunctions::TruncateName(name);
    EXPECT_EQ(name, z48PWString(127, u'x'));
}

TEST_F(Helpers, HexadecimalTexts) {
    const struct {
        const char16_t* text;
        uint32_t value;
    } kCases[] = {{u"1A", 26}, {u"ff", 255}, {u"FFFFFFFF", UINT32_MAX},
                  {u"", 0},    {u"1G", 0},   {u"123456789", 0x23456789}};
    for (const auto& at : kCases) EXPECT_EQ(CHelperFunctions::HexToUInt(at.text), at.value);
    EXPECT_EQ(m_log.Count("lenStr <= 8"), 1u);
}

TEST_F(Helpers, HouseNumbersLoseTheRoadNumbersBeforeThem) {
    for (const NameCase& at : {NameCase{u"1A9,Seestrasse", u"Seestrasse"},
                               {u"1A9,0Seestrasse", u"Seestrasse"},
                               {u"1A9,2B5", u""},
                               {u"Seestrasse,1A9", u"Seestrasse,1A9"}}) {
        z48PWString text(at.before);
        CHelperFunctions::NormalizeHouseNumber(text);
        EXPECT_EQ(ToText(text), at.after);
    }
}

TEST_F(Helpers, TheNameThatIsSearchedComesFirst) {
    for (const NameCase& at : {NameCase{u"Genf; Gen\u00E8ve,Stadt; Ginevra[x]", u"Gen\u00E8ve; Genf; Ginevra[x],Stadt"},
                               {u"Gen\u00E8ve;Genf", u"Gen\u00E8ve;Genf"},
                               {u"Genf;a[Gen\u00E8ve", u"Genf;a[Gen\u00E8ve"}}) {
        z48PWString names(at.before);
        CHelperFunctions::MoveNameToFront(names, u"Gen\u00E8");
        EXPECT_EQ(ToText(names), at.after);
    }
}

TEST_F(Helpers, PlacesAlongALine) {
    CWGS84Utils distances;
    distances.Init(nullptr);
    const vec2i line[] = {{0, 0}, {1000, 0}, {1000, 3000}};
    int32_t segment = -1;
    EXPECT_EQ(CHelperFunctions::GetPointFromPercent(distances, line, 50, &segment), vec2i(1000, 1000));
    EXPECT_EQ(segment, 1);
    EXPECT_EQ(CHelperFunctions::GetPointFromPercent(distances, line, 0, &segment), line[0]);
    EXPECT_EQ(CHelperFunctions::GetPointFromPercent(distances, line, 100, &segment), line[2]);
    EXPECT_EQ(segment, 1);

    const vec2i point[] = {{7, 7}, {7, 7}};
    EXPECT_EQ(CHelperFunctions::GetPointFromPercent(distances, point, 50), point[0]);
    EXPECT_EQ(m_log.Count("_GetPointFromPercent(): Divide by 0!"), 1u);
}

// A house stands 20 metres beside its road, whichever way that runs, and as far from its ends.
TEST_F(Helpers, PlacesBesideALine) {
    CMapBaseValues map;
    map.west = 7;
    map.north = 47.5;
    map.mapBox = {0, 0, 100000, 100000};
    map.metresPerDegree = 111258;
    CWGS84Utils distances;
    distances.Init(&map);
    const vec2d begin(5000, 5000);  // metres
    for (const vec2d& way :
         {vec2d(100, 0), {0, 100}, {-100, 0}, {0, -100}, {60, 80}, {60, -80}, {-60, 80}, {-60, -80}}) {
        const auto toMap = [&](const vec2d& place) { return distances.ConvertMetersToMap(vec2i(place)); };
        const vec2i line[] = {toMap(begin), toMap(begin + way)};
        const struct {
            double percent;
            std::optional<TPlacement::ESide> side;
            double along, right;
        } kCases[] = {
            {50, TPlacement::ESide::Right, 50, 20},
            {50, TPlacement::ESide::Left, 50, -20},
            {0, TPlacement::ESide::Right, 20, 20},
            {100, TPlacement::ESide::Left, 80, -20},
            {10, {}, 20, 0},
        };
        for (const auto& at : kCases) {
            const TPlacement how{.keepsMargin = true, .side = at.side};
            const vec2i place = CHelperFunctions::GetPointFromPercent(distances, line, at.percent, nullptr, how);
            const vec2d from = distances.ConvertMapToMeters(vec2d(place)) - begin;
            EXPECT_NEAR(from.Dot(way) / 100, at.along, 1.5);
            EXPECT_NEAR((from.y * way.x - from.x * way.y) / 100, at.right, 1.5) << way.x << ", " << way.y;
        }
        const vec2i lane[] = {toMap(begin), toMap(begin + way * 0.15)};
        const vec2i middle = CHelperFunctions::GetPointFromPercent(distances, lane, 10, nullptr, {.keepsMargin = true});
        EXPECT_NEAR((distances.ConvertMapToMeters(vec2d(middle)) - begin).GetLength(), 7.5, 1.5);
    }
}

TEST_F(Helpers, DistancesAreRoundedAsGuidanceTellsThem) {
    using EUnit = CHelperFunctions::EUnit;
    TestStrings strings;
    const struct {
        uint32_t metres;
        bool imperial;
        const char16_t* text;
        EUnit unit;
    } kCases[] = {
        {0, false, u"", EUnit::Metre},
        {1, false, u"", EUnit::Metre},
        {2, false, u"", EUnit::Metres},
        {7, false, u"5 m", EUnit::Metres},
        {94, false, u"90 m", EUnit::Metres},
        {975, false, u"1000 m", EUnit::Metres},
        {1040, false, u"1 km", EUnit::Kilometre},
        {1400, false, u"1.4 km", EUnit::Kilometres},
        {1500, false, u"2 km", EUnit::Kilometres},
        {2700, false, u"3 km", EUnit::Kilometres},
        {12400, false, u"12 km", EUnit::Kilometres},
        {1, true, u"", EUnit::Yard},
        {50, true, u"60 yd", EUnit::Yards},
        {900, true, u"1 mi", EUnit::Mile},
        {2200, true, u"1.4 mi", EUnit::Miles},
    };
    z48PWString text;
    for (const auto& at : kCases) {
        EXPECT_EQ(CHelperFunctions::FormatDistanceToTurn(text, at.metres, at.imperial, &strings), at.unit) << at.metres;
        EXPECT_EQ(ToText(text), at.text);
    }
    strings.german = true;
    CHelperFunctions::FormatDistanceToTurn(text, 1400, false, &strings);
    EXPECT_EQ(ToText(text), u"1,4 km");
    CHelperFunctions::FormatDistanceToTurn(text, 1400, false, nullptr);
    EXPECT_EQ(ToText(text), u"1.4");
    CHelperFunctions::FormatDistance(text, 300, true, strings);
    EXPECT_EQ(ToText(text), u"0,19 mi");
    CHelperFunctions::FormatDistance(text, 1500, false, strings);
    EXPECT_EQ(ToText(text), u"1,50 km");
    CHelperFunctions::FormatPositionText(text, {-150000, 4850000});
    EXPECT_EQ(ToText(text), u"-1.50 W  48.50 N");
}

}  // namespace
