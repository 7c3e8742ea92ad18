/*
 * Starts the engine twice on one phone and checks that the sample town is listed, found by
 * position and opened with data in its tiles.
 */
#include "Engine/Managers/SceneMaps.h"

#include <gtest/gtest.h>

#include "Engine/ApiImpl/ApiContext.h"
#include "Engine/Managers/SceneMgr.h"
#include "SearchSys/src/Common/3DFile.h"
#include "tests/support/Engine/TestPhone.h"
#include "tests/support/map/OpenedMap.h"
#include "tests/support/map/StoredMap.h"

namespace {

class InstalledMaps : public testing::Test {
protected:
    static CSceneMaps& GetMaps() { return z48GetSceneMgr()->GetMaps(); }
    // Null if the map cannot be created; creating has to come before asking for it.
    static CQTMapMgr* Open(uint32_t mapId) {
        return GetMaps().GetOpenMaps().CreateMap(mapId) ? GetMaps().GetOpenMaps().GetMap(mapId) : nullptr;
    }

    TestPhone m_phone;
    const SampleRegion& m_town = GetSampleRegion();
};

TEST_F(InstalledMaps, TheTownOfTheCardIsFoundAndOpensWithoutANetwork) {
    // The phone outlives both rounds, so the second start meets whatever the first has stored on
    // it.
    for (const char* start : {"first start", "second start"}) {
        SCOPED_TRACE(start);
        ASSERT_EQ(m_phone.Start(), z48Api::KNoError);
        EXPECT_EQ(GetMaps().GetList()->GetRegions().size(), 1u);
        ASSERT_EQ(GetMaps().GetList()->GetMapIdAtPosition(m_town.districts[2].centre), m_town.mapId);
        CQTMapMgr* const map = Open(m_town.mapId);
        ASSERT_TRUE(map);
        for (const auto& [id, tile] : OpenedMap::GetSampleMap().tiles) EXPECT_TRUE(map->GetTile(id).HasData());
        m_phone.Stop();
    }
}

}  // namespace
