/*
 * Builds points from known texts and checks three ways to read them: a short label, the full name,
 * and a string that can tell the area. MakeNode turns texts into positions in the tile's string
 * section, so a node reads them through the opened map. The tests draw on the stock in kTexts,
 * which the fixture adds to the sample map before it is opened.
 */
#include "Engine/MapRes/NodData.h"

#include <gtest/gtest.h>

#include "tests/support/TestPlatform.h"
#include "tests/support/map/OpenedMap.h"

namespace {

const TTileId kTile(14, 13, 5);

class NodData : public PlatformTest {
protected:
    // A point with such texts, in the old town or nowhere.
    CNodData MakeNode(const std::vector<std::u16string>& texts, bool hasArea = false) {
        CNodData node;
        node.stringTile = kTile;
        const TTileHeader& tile = m_map.GetHeader(kTile);
        for (const std::u16string& text : texts) {
            // The text has to be in kTexts or the sample tile, since at() throws for one that was
            // not added. A node has room for three.
            node.names[node.nameCount++] = tile.strings.position + m_files.tiles.at(kTile).namePlaces.at({text});
        }
        if (hasArea) node.adminArea = tile.administrative.position + m_files.tiles.at(kTile).districtPlaces.at(3);
        return node;
    }
    std::u16string GetString(const CNodData& node, CMapDB::EMarkedPart markedPart) {
        // Filled beforehand, which shows whether GetString replaced the text or, for a node
        // without texts, left it alone.
        z48PWString text(u"before");
        node.GetString(m_map.database, text, markedPart);
        return std::u16string(text.View());
    }

    const SampleMap m_files{GetSampleRegion(), [](SampleMap& map) {
                                for (const char16_t* text : kTexts) map.AddName(map.tiles[kTile], {text});
                                map.AddDistrict(map.tiles[kTile], 3);
                            }};
    // Has to stay behind m_files, which must exist when the map is opened.
    OpenedMap m_map{m_files};

    static constexpr const char16_t* kTexts[] = {u"Café (Zentrum)", u"Alpha, Beta", u"東京 駅",     u"שלום, עולם",
                                                 u"Gasse <3>",      u"[a;b]",       u"\bAB\bAlpha", u"[שלום;עולם]"};
};

TEST_F(NodData, LabelsShowTheMainName) {
    // A label ends before a bracket or a comma, and the space before the bracket stays. The Hebrew
    // text gives the part behind the comma, and what stands between two backspaces is left out.
    static constexpr const char16_t* kNames[][2] = {{kTexts[0], u"Café "},
                                                    {kTexts[1], u"Alpha"},
                                                    {kTexts[2], u"東京"},
                                                    {kTexts[3], u"עולם"},
                                                    {kTexts[6], u"Alpha"}};
    for (const auto& [text, shown] : kNames) {
        CNodData node = MakeNode({text, u"[a;b]"});
        EXPECT_EQ(node.GetName(m_map.database).View(), shown);
    }
    EXPECT_TRUE(CNodData().GetName(m_map.database).IsEmpty());
}

TEST_F(NodData, FullNameHasAllTexts) {
    CNodData node = MakeNode({u"Alpha, Beta", u"Gasse <3>", u"[a;b]"});
    // A space joins the first two texts, but a carriage return goes before the one in square
    // brackets.
    EXPECT_EQ(node.GetFullName(m_map.database).View(), u"Alpha, Beta Gasse <3>\r[a;b]");
    EXPECT_EQ(node.GetName(m_map.database).View(), u"Alpha");
}

TEST_F(NodData, StringTellsTheArea) {
    using enum CMapDB::EMarkedPart;
    EXPECT_EQ(GetString(MakeNode({}), Drop), u"before");
    EXPECT_EQ(GetString(MakeNode({u"\bAB\bAlpha", u"Gasse <3>"}), Drop), u"Alpha Gasse <3>");
    // The area goes right behind the first text, from the district outwards to the country.
    EXPECT_EQ(GetString(MakeNode({u"Alpha, Beta", u"Gasse <3>"}, true), Only),
              u"Alpha, Beta [Altstadt; Wallern; Seebezirk; Lorngau; Schweiz; Switzerland]Gasse <3>");
    // Drop swaps the Hebrew parts around the semicolon, while Only leaves them in stored order.
    EXPECT_EQ(GetString(MakeNode({u"Alpha, Beta", u"[שלום;עולם]"}), Drop), u"Alpha, Beta [עולם ;שלום]");
    EXPECT_EQ(GetString(MakeNode({u"Alpha, Beta", u"[שלום;עולם]"}), Only), u"Alpha, Beta [שלום;עולם]");
}

}  // namespace
