/*
 * Checks how the alarm list sorts and what it drops. The kind of an alarm counts before its
 * distance, and a full list gives up its last entry for a better one. Add answers with the
 * landmark to fill in, or null when there is no room for it, so the tests give each landmark an id
 * and read the order back from those.
 */
#include "Engine/JSR293/Alarms/AlarmList.h"

#include "tests/support/TestPlatform.h"

namespace {

using EKind = IAlarmSearch::EKind;

class AlarmList : public PlatformTest {
protected:
    void Add(int32_t distance, EKind kind, int32_t id) {
        if (z48ApiImpl::CLandmarkImpl* const landmark = m_alarms.Add(distance, kind)) landmark->SetId(id);
    }
    std::string GetIds() const {
        std::string ids;
        z48ApiImpl::CLandmarkImpl landmark;
        // There is no count to ask for; the end is the first index that gives an error.
        for (uint32_t i = 0; m_alarms.GetLandmark(landmark, i) == z48Api::KNoError; ++i) {
            ids += std::to_string(landmark.GetId()) + ' ';
        }
        return ids;
    }

    CAlarmList m_alarms;
};

}  // namespace

TEST_F(AlarmList, PutsWhatMattersMostFirst) {
    Add(1, EKind::PointOfInterest, 1);
    Add(5, EKind::Landmark, 2);
    Add(900, EKind::SafetyCamera, 3);
    Add(5, EKind::Landmark, 4);  // behind its equal
    Add(100, EKind::RoadBlock, 5);
    Add(0, static_cast<EKind>(77), 6);
    // The camera at 900 comes before the road block at 100, and that before the landmarks at 5. A
    // kind that isn't known goes last, even at distance 0.
    EXPECT_EQ(GetIds(), "3 5 2 4 1 6 ");
    EXPECT_EQ(m_alarms.GetDistance(0), 900);
    EXPECT_EQ(m_alarms.GetDistance(6), z48Api::KOutOfRange);
}

TEST_F(AlarmList, KeepsTheNearestTwenty) {
    // They come farthest first, so the twenty-first, at distance 1, pushes out the one at 21.
    for (int32_t i = 21; i > 0; --i) Add(i, EKind::SafetyCamera, i);
    EXPECT_EQ(GetIds(), "1 2 3 4 5 6 7 8 9 10 11 12 13 14 15 16 17 18 19 20 ");
    // Nearer than nearly all of them, but of a lesser kind than the twenty cameras, so it finds no
    // place.
    EXPECT_EQ(m_alarms.Add(1, EKind::PointOfInterest), nullptr);
    m_alarms.Clear();
    Add(1, EKind::PointOfInterest, 22);
    EXPECT_EQ(GetIds(), "22 ");
}
