#include "Engine/MapRes/WeatherExtension.h"

#include <gtest/gtest.h>

#include <filesystem>

#include "Platform/IO/FileStream.h"
#include "tests/support/TempFolder.h"
#include "tests/support/TestClock.h"
#include "tests/support/TestPlatform.h"

namespace {

// Column 128 plus row 64 times 256.
constexpr uint32_t kCell = 16512;  // that of (0, 0)

class Scene : public IWeatherScene {
public:
    z48PEnvelopei GetVisibleRect() const override { return visible; }
    bool IsConnectionAllowed() const override { return mayConnect; }
    bool IsCellVisible(const z48PEnvelopei&) const override { return true; }
    void RemoveOwnedLabels() override {}
    void RefreshLabels() override { ++refreshes; }
    bool IsPending(uint32_t key) const override { return key == pending; }
    // Each request is noted as key, @, stamp and a blank, as in "16512@5 ". A busy scene notes
    // nothing and refuses the whole batch.
    bool Download(const TRequests& requests) override {
        if (isBusy) return false;
        for (const auto& [key, stamp] : requests) {
            asked += std::to_string(key) + '@' + std::to_string(stamp.GetMicroseconds()) + ' ';
        }
        return true;
    }

    z48PEnvelopei visible{0, 0, 100, 100};
    bool mayConnect = true;
    uint32_t pending = 0;
    bool isBusy = false;
    int refreshes = 0;
    std::string asked;
};

class WeatherExtension : public PlatformTest {
protected:
    WeatherExtension() {
        m_station.category = CNodData::WeatherStation;
        m_station.position = {10, 10};
        m_station.stationCode = 77;
    }

    void WriteTile(int64_t expiry, int64_t stamp, int32_t icon) {
        TWeatherTile tile;
        tile.key = kCell;
        tile.expiry = z48PTime(expiry);
        tile.stamp = z48PTime(stamp);
        // The code 77 is that of m_station, which is how GetIcon finds this node.
        tile.nodes = {{77, false, {icon}}};
        z48PBinFile file(z48PWString(z48PATextRef(m_folder / "16512.wdr")), z48PBinFile::Create);
        EXPECT_TRUE(tile.WriteToStream(file));
    }
    // What an update asks for.
    std::string Update(bool load = true) {
        m_weather.Update({0, 0, 100, 100}, load);
        // The repetition shows that a tile already queued is not asked for twice: the tests expect
        // a single entry.
        m_weather.Update({0, 0, 100, 100}, load);
        EXPECT_TRUE(m_weather.SendRequests());
        // Empties the record, so the next call reports only its own requests.
        return std::exchange(m_scene.asked, {});
    }
    int32_t GetIcon() const {
        const TWeatherNode* node = m_weather.GetWeatherNode(m_station);
        return node ? node->GetCurrentIcon() : -1;
    }

    const TempFolder m_folder;
    TestClock m_clock;
    Scene m_scene;
    CNodData m_station;
    // Declared last because it is built from the scene and the folder, and so it is also destroyed
    // before them.
    CWeatherExtension m_weather{m_scene, z48PWString(z48PATextRef(m_folder / ""))};
};

TEST_F(WeatherExtension, AsksForWhatIsMissingOrOld) {
    EXPECT_EQ(Update(false), "");
    EXPECT_EQ(Update(), "16512@0 ");
    m_scene.pending = kCell;
    EXPECT_EQ(Update(), "");
    m_scene.pending = 0;

    // A file that can't be read counts as missing and is asked for with stamp 0.
    WriteFile(m_folder / "16512.wdr", "damaged");
    EXPECT_EQ(Update(), "16512@0 ");
    // Expired by exactly the 1000 at which a tile becomes too old. Its stamp goes into the
    // request, but its icon is not shown.
    WriteTile(TestClock::kStart - 1000, 5, 620);
    EXPECT_EQ(Update(), "16512@5 ");
    EXPECT_EQ(GetIcon(), -1);

    WriteTile(TestClock::kStart + 1000, 6, 621);
    EXPECT_EQ(Update(), "");
    EXPECT_EQ(GetIcon(), 621);
    // The tile expired at kStart + 1000 and the clock now stands at kStart + 2000. Unlike an
    // expired file, a tile already in memory keeps its icon while a newer one is asked for.
    m_clock.Advance(2000);
    EXPECT_EQ(Update(), "16512@6 ");
    EXPECT_EQ(GetIcon(), 621);

    WriteTile(TestClock::kStart + 10000, 7, 622);
    // Replaces the tile in memory by the new file and refreshes the labels.
    m_weather.OnTileDownloaded(kCell);
    EXPECT_EQ(m_scene.refreshes, 1);
    EXPECT_EQ(Update(), "");
    EXPECT_EQ(GetIcon(), 622);
}

TEST_F(WeatherExtension, RemembersWhatCouldNotBeAskedForYet) {
    const z48PEnvelopei here(0, 0, 100, 100), elsewhere(1000000, 0, 1000100, 100);
    m_scene.isBusy = true;
    m_weather.Update(here, true);
    EXPECT_FALSE(m_weather.SendRequests());
    // The file appears after the cell was queued. The queued request stands, with stamp 0, and
    // goes out once the scene is free.
    WriteTile(TestClock::kStart + 1000, 6, 621);
    m_weather.Update(here, true);
    EXPECT_EQ(GetIcon(), -1) << "nobody looks for the file again";
    m_scene.isBusy = false;
    EXPECT_TRUE(m_weather.SendRequests());
    EXPECT_EQ(std::exchange(m_scene.asked, {}), "16512@0 ");

    // Unless the view has gone on, or the user no longer wants it.
    std::filesystem::remove(m_folder / "16512.wdr");
    m_weather.Update(here, true);
    // Moving about seven cells east drops the request for the first cell, and the update without
    // loading then drops the one for the new cell.
    m_weather.Update(elsewhere, true);
    m_weather.Update(elsewhere, false);
    EXPECT_TRUE(m_weather.SendRequests());
    EXPECT_EQ(m_scene.asked, "");
}

TEST_F(WeatherExtension, IsLoadedForStationsInViewIfTheUserWantsIt) {
    WriteTile(TestClock::kStart + 1000, 6, 621);
    const auto follow = [&](bool isShown, bool mayConnect, bool showsStation) {
        m_weather.UpdateVisibility(isShown);
        m_scene.mayConnect = mayConnect;
        m_weather.FollowView(showsStation);
        return GetIcon();
    };
    // Each of the first three calls lacks one condition: being shown, a permitted connection, or a
    // station in view.
    EXPECT_EQ(follow(false, true, true), -1);
    EXPECT_EQ(follow(true, false, true), -1);
    EXPECT_EQ(follow(true, true, false), -1);
    EXPECT_EQ(follow(true, true, true), 621);
    EXPECT_EQ(follow(true, false, false), 621) << "what is there stays while its cell is in view";
    // One cell width to the east, so the view lies in cell 16513, which has no file. FollowView
    // sends the request itself.
    m_scene.visible += vec2i(140625, 0);
    EXPECT_EQ(follow(true, true, true), -1);
    EXPECT_EQ(m_scene.asked, "16513@0 ");
}

TEST_F(WeatherExtension, FreesTilesThatAreNotSeen) {
    WriteTile(TestClock::kStart + 1000, 6, 621);
    Update();
    m_weather.PruneTiles(true);
    EXPECT_EQ(GetIcon(), 621);
    // Moves the view away without loading anything, so that pruning finds the tile out of sight.
    m_weather.Update({1000000, 0, 1000100, 100}, false);
    m_weather.PruneTiles(true);
    EXPECT_EQ(GetIcon(), -1);

    Update();
    // Nothing was shown yet, so this changes nothing and the tile stays. Only the step from shown
    // to hidden frees it.
    m_weather.UpdateVisibility(false);
    EXPECT_EQ(GetIcon(), 621);
    m_weather.UpdateVisibility(true);
    m_weather.UpdateVisibility(false);
    EXPECT_EQ(GetIcon(), -1);
}

}  // namespace
