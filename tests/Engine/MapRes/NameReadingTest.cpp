/*
 * Reads one name through four kinds of owner while the map's card refuses, and again once it is
 * back. The lambdas in owners share the map, the node, the area and the link, so flipping
 * isCardAway changes what the next call meets. The steps go from refusal to return and then to a
 * further call that must cost nothing, and each relies on what the one before left in the owner.
 */
#include "Engine/MapRes/NameReading.h"

#include <gtest/gtest.h>

#include "Engine/MapRes/AraTileData.h"
#include "Engine/MapRes/NodData.h"
#include "Engine/MapRes/RoaTileData.h"
#include "tests/support/HeapRefusal.h"
#include "tests/support/TestClock.h"
#include "tests/support/TestLog.h"
#include "tests/support/TestPlatform.h"
#include "tests/support/TestText.h"
#include "tests/support/map/OpenedMap.h"

namespace {

TEST_F(PlatformTest, ANameThatTheCardHasRefusedIsReadLater) {
    const TTileId tile(14, 13, 5);
    uint32_t place = 0;
    const SampleMap files(GetSampleRegion(), [&](SampleMap& map) { place = map.AddName(map.tiles[tile], {u"Alpha"}); });
    OpenedMap map(files);
    TestClock clock;
    TestLog log;
    z48Platform::GetLog()->SetSink(log.MakeSink());
    CRoaTileData roads;
    ASSERT_TRUE(roads.LoadUpperLevelsStreets(map.database, map.GetContext(tile), {}, {}));

    // Position 0 means having no name. Its read fails and is logged once too, but the label is
    // then empty and not null.
    for (const bool hasName : {true, false}) {
        const uint32_t position = hasName ? roads.GetStringPosition(place) : 0;
        CNodData node;
        node.nameCount = 1;
        node.names[0] = position;
        node.stringTile = tile;
        CSMPAraData area;
        area.nameId = position;
        area.nameTile = tile;
        CLink link;
        link.name = position;
        const std::pair<const char*, std::function<std::u16string()>> owners[] = {
            {"place",
             [&] {
                 const z48PWTextRef name = node.GetName(map.database);
                 EXPECT_EQ(name.IsNull(), hasName && map.isCardAway) << "a label would do without";
                 return ToText(name);
             }},
            {"place with all texts", [&] { return ToText(node.GetFullName(map.database)); }},
            {"area", [&] { return ToText(area.GetName(map.database)); }},
            {"road",
             [&] {
                 link.FillValidNames(map.database, roads);
                 return link.GetValidNames().empty() ? u"" : ToText(link.GetValidNames()[0].name);
             }},
        };
        for (const auto& [what, getName] : owners) {
            log.Clear();
            map.isCardAway = true;
            // The clock stands still over these three frames, and they log one failure between
            // them.
            for (int32_t frame = 0; frame < 3; ++frame) EXPECT_EQ(getName(), u"") << what;
            EXPECT_EQ(log.Count("Fail read string"), 1u) << what;
            map.isCardAway = false;
            clock.AdvanceMs(1000);
            EXPECT_EQ(getName().substr(0, 5), hasName ? u"Alpha" : u"") << what;

            log.Clear();
            clock.AdvanceMs(1000);
            // Counting starts here, after the name has been read, so a request would mean that the
            // owner had not kept it.
            const HeapRequests requests;
            getName();
            EXPECT_EQ(requests.GetCount(), 0) << what;
            EXPECT_TRUE(log.GetLines().empty()) << what;
        }
    }
}

}  // namespace
