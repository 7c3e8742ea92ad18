/*
 * Saves one map package in several versions and checks that loading by map number finds the newest
 * and gives its blocks back in order.
 */
#include "Engine/QTMap/Data/InitMapData.h"

#include <gtest/gtest.h>

#include "Platform/IO/MemStream.h"
#include "Platform/Text/DString.h"
#include "tests/support/TempFolder.h"
#include "tests/support/TestPlatform.h"

namespace {

using MapPackage = PlatformTest;

TEST_F(MapPackage, OpensTheNewestVersion) {
    const TempFolder folder;
    const z48PWString path((folder / "").c_str());
    // The newest is neither first nor last, and 99 would beat 105 if the versions were compared as
    // text.
    for (const uint32_t version : {99u, 105u, 104u}) {
        z48PBinMem blocks;
        // A block is its length followed by its bytes: one of 4 bytes that holds the version, then
        // an empty one.
        blocks.Write(uint32_t{4});
        blocks.Write(version);
        blocks.Write(uint32_t{0});
        blocks.SeekToBegin();
        CInitMapData package;
        ASSERT_TRUE(package.Load(CInitMapData::Info | CInitMapData::DataBlock, blocks));
        ASSERT_TRUE(package.Save(path, 12, version));
    }
    // A higher version of map 112, whose name also contains "12_", must not be taken for map 12.
    WriteFile(folder / "112_200.map", "another map");

    CInitMapData package;
    ASSERT_TRUE(package.Load(path, 12));
    EXPECT_TRUE(package.Has(CInitMapData::Info));
    EXPECT_FALSE(package.Has(CInitMapData::BaseValues));
    std::span<const uint8_t> block;
    ASSERT_TRUE(package.GetNextData(block));
    EXPECT_EQ(z48LoadUnaligned<uint32_t>(block.data()), 105u);
    // An empty block still counts as a block; only the call after it tells of the end.
    EXPECT_TRUE(package.GetNextData(block));
    EXPECT_TRUE(block.empty());
    EXPECT_FALSE(package.GetNextData(block));

    EXPECT_FALSE(package.Load(path, 13));
    EXPECT_FALSE(package.Load(u"/nowhere/", 12));
    // A map that isn't there is refused silently, a folder that isn't there is logged.
    EXPECT_EQ(m_log.Count("Invalid path for tiles cache!"), 1u);
}

}  // namespace
