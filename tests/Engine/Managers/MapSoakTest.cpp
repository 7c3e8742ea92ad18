// Somebody plays with the map of a large country, on and on: a minute of simulated time, or see Soak.h. More than a
// minute takes a larger country, and wants the release build.
#include <gtest/gtest.h>

#include <algorithm>
#include <chrono>
#include <fstream>
#include <random>

#include "Engine/ApiImpl/RunningEngine.h"
#include "Engine/Managers/Scene/SceneMgr.h"
#include "Engine/QTMap/QTMapMgr.h"
#include "sample/map/StoredMap.h"
#include "tests/support/Engine/TestMap.h"
#include "tests/support/Soak.h"

namespace {

using TAnimation = z48Api::IMapService::TAnimation;

// How long all that this thread has read would have taken on a phone's storage: 40 MB and 5000 requests a second.
// That depends neither on this machine nor on what it has cached.
double GetMillisecondsOnCard() {
    std::ifstream counters("/proc/thread-self/io");
    std::string name;
    double milliseconds = 0;
    for (double count = 0; counters >> name >> count;) {
        if (name == "rchar:") milliseconds += count / 40000;
        if (name == "syscr:") milliseconds += count / 5;
    }
    return milliseconds;
}

class MapSoak : public testing::Test {
protected:
    static constexpr int32_t kWidth = 240, kHeight = 320;
    static constexpr int64_t kFramesAMinute = 60000 / TestMap::kFrameMs;

    void SetUp() override {
        ASSERT_TRUE(InstallRegion(m_phone / "", m_country));
        ASSERT_EQ(m_phone.Start(), z48Api::KNoError);
        m_map.emplace(m_phone, kWidth, kHeight);
    }

    int32_t Draw(int32_t from, int32_t to) { return std::uniform_int_distribution(from, to)(m_random); }
    z48Api::TScreenPoint DrawPixel() { return {Draw(0, kWidth - 1), Draw(0, kHeight - 1)}; }
    // Mostly those that show the map, and not only the world.
    int32_t DrawLevel() { return Draw(Draw(0, 9) == 0 ? 0 : 45, 90); }
    static z48ApiImpl::CCoordinatesImpl GetPlace(const SampleDistrict& district) {
        return {district.centre.y / 100000.0, district.centre.x / 100000.0};
    }

    // One thing that a user does, and the frames that it takes.
    void Play() {
        z48Api::IMapService& map = *m_map->service;
        switch (Draw(0, 7)) {
            case 0:
            case 1:
                return Drag(Draw(0, 1));
            case 2:
                map.StartZoom(static_cast<z48Api::IMapService::EZoomMotion>(Draw(0, 1)));
                ShowFrames(Draw(3, 15));
                map.StopZoom();
                break;
            case 3:
                map.SetZoomLevelAt(DrawPixel(), DrawLevel(), Draw(0, 1) * 400);
                break;
            case 4:
                map.Rotate(DrawPixel(), Draw(0, 359), 300);
                break;
            case 5:
                map.GetPreferences().Set3DMode(Draw(0, 1), Draw(0, 1), nullptr);
                break;
            default:
                map.CenterOnCoordinates(GetPlace(m_country.districts[m_random() % m_country.districts.size()]),
                                        DrawLevel(), DrawPixel(), static_cast<TAnimation>(Draw(0, 2)), nullptr);
        }
        ShowFrames(Draw(1, 25));  // what comes next may cut it short
    }

    void Drag(bool flick) {
        const int32_t dx = Draw(-30, 30), dy = Draw(-30, 30);
        (*m_map)->StartPanning(flick);
        for (int32_t steps = Draw(2, 20); steps > 0; --steps) {
            (*m_map)->Pan(dx, dy);
            ShowFrames(1);
        }
        (*m_map)->StopPanning();
        ShowFrames(Draw(1, 10));
    }

    void ShowFrames(int32_t count) {
        for (; count > 0 && !HasFailure(); --count, ++m_frames) {
            const int32_t drawn = m_map->listener.frames;
            const auto start = std::chrono::steady_clock::now();
            m_map->Tick();
            m_slowestFrame = std::max(m_slowestFrame, std::chrono::steady_clock::now() - start);
            // With what the user's step before it has read.
            const double before = std::exchange(m_onCard, GetMillisecondsOnCard());
            // The globe's first frame goes through all cities of the world for the capitals, and may take longer.
            const bool hadGlobe = std::exchange(m_hasGlobe, z48GetSceneMgr()->IsGlobeShown());
            const int32_t frames = m_hasGlobe && !hadGlobe ? 3 : 1;
            m_longestWait = std::max(m_longestWait, m_onCard - before);
            m_longWaits += m_onCard - before > frames * TestMap::kFrameMs;
            if (m_map->listener.frames != drawn) ExpectAllTiles();
            m_map->listener.Take();
        }
    }

    // Everything is on the card, so whatever the view meets is there in the same frame, or in a few when that is much.
    void ExpectAllTiles() {
        const CSceneView& view = *z48GetSceneMgr()->GetView();
        const CQTMapMgr* const map = z48GetCurrentMap();
        ASSERT_TRUE(map) << "frame " << m_frames;
        if (!view.isContentShown) return;
        m_framesLoading = map->HasMoreToLoad() && z48GetSceneMgr()->IsViewAtRest() ? m_framesLoading + 1 : 0;
        ASSERT_LT(m_framesLoading, 25) << "frame " << m_frames;
        if (map->HasMoreToLoad()) return;
        vec2i middle;
        const bool isOnMap = view.GetCursorWorldPos(middle, false) && m_country.area.Contains(middle);
        bool isCovered = false;
        for (const CQTreeNode* node : map->GetVisibleNodes()) {
            const CQTreeNode::TRole& role = node->role;
            const bool isWhole = node->HasData() && !role.isFallback && (!role.roads || node->GetRoaTileData()) &&
                                 (!role.areas || node->GetAraTileData()) && (!role.points || node->GetNodTileData());
            ASSERT_TRUE(isWhole) << "tile " << node->id.GetWord() << " in frame " << m_frames;
            isCovered |= node->rect.Contains(middle);
        }
        EXPECT_TRUE(isCovered || !isOnMap) << "frame " << m_frames;
        m_framesWithTiles += isCovered;
    }

    // Back to the first town, flat and north up.
    std::vector<uint32_t> GoHome() {
        const double north = 0;
        (*m_map)->StopAnimation();
        m_map->Settle();
        m_map->GetPreferences().Set3DMode(false, false, nullptr);
        (*m_map)->CenterOnCoordinatesOriented(GetPlace(m_country.districts[2]), &north, nullptr, TestMap::kTownLevel,
                                              m_map->GetCentre(), TAnimation::None, nullptr);
        (*m_map)->SetCursorPosition(m_map->GetCentre(), false);
        m_map->Settle();
        m_onCard = GetMillisecondsOnCard();
        return m_map->surface.Read();
    }

    const int64_t m_length = GetSoakSeconds(60) * kFramesAMinute / 60;
    const SampleRegion m_country = MakeLargeRegion(m_length > kFramesAMinute ? 100000 : 4000);
    TestPhone m_phone;
    std::optional<TestMap> m_map;
    std::mt19937 m_random{static_cast<uint32_t>(GTEST_FLAG_GET(random_seed))};

    int64_t m_frames = 0;
    bool m_hasGlobe = false;
    int64_t m_framesWithTiles = 0;
    int64_t m_framesLoading = 0;  // in a row
    double m_onCard = 0;
    double m_longestWait = 0;
    int64_t m_longWaits = 0;
    std::chrono::steady_clock::duration m_slowestFrame{};
};

TEST_F(MapSoak, MemoryStaysFlatNoTileIsLostAndNoFrameWaitsForTheCard) {
    constexpr int64_t kRounds = 6;
    const std::vector<uint32_t> home = GoHome();
    std::vector<size_t> memory;
    std::string report;
    for (int64_t round = 1; round <= kRounds && !HasFailure(); ++round) {
        while (m_frames < m_length * round / kRounds && !HasFailure()) Play();
        EXPECT_TRUE(GoHome() == home) << "the town looks different after round " << round;
        memory.push_back(z48PMemMgr::Get().GetCurrent());
        report += std::to_string(memory.back() / 1024) + ' ';
    }
    // Buffers keep the size of the fullest view, which the first rounds come close to.
    EXPECT_LE(memory.back(), memory[memory.size() / 2 - (memory.size() > 1)] * 11 / 10) << report;
    EXPECT_EQ(m_longWaits, 0) << "frames wait for the card, up to " << m_longestWait << " ms";
    EXPECT_GT(m_framesWithTiles, m_frames / 5) << "the user has hardly looked at the map";

    RecordProperty("kilobytes_after_each_round", report);
    RecordProperty("frames_with_tiles", std::to_string(m_framesWithTiles) + " of " + std::to_string(m_frames));
    RecordProperty("longest_wait_ms", std::to_string(m_longestWait));
    RecordProperty("slowest_frame_ms", std::to_string(m_slowestFrame / std::chrono::milliseconds(1)));
}

}  // namespace
