/*
 * Checks the custom and the speed warnings that are drawn over a map by reading pixels back from
 * its surface. A test shows or hides an alarm, lets the map settle, and then counts the pixels
 * that differ from an earlier reading or looks at the tint of a single one. The earlier reading
 * has to be taken at the right moment, since it is the measure for all later counts.
 */
#include "Engine/Graphics/Overlays/VisualAlarm.h"
#include "Icon/Icon_Impl.h"
#include "tests/support/CardAway.h"
#include "tests/support/Engine/TestMap.h"

using namespace z48Api;
using z48ApiImpl::CStringImpl;

namespace {

constexpr TRgba kRed = 0xFF0000FF, kGreen = 0xFF00FF00;

class MapAlarms : public testing::Test {
protected:
    bool IsTinted(const vec2i& pixel, TRgba color) const {
        const uint32_t found = m_map.surface.GetPixel(pixel.x, pixel.y);
        // The top byte is left out, so only the three colour channels have to match.
        return (found & 0xFFFFFF) == (color & 0xFFFFFF);
    }

    TestMap m_map;
};

}  // namespace

TEST_F(MapAlarms, StandOverTheMapUntilTheyAreHidden) {
    const std::vector<uint32_t> without = m_map.surface.Read();
    // The call succeeds even without an icon, so only the pixels can tell that nothing is drawn.
    EXPECT_EQ(m_map->ShowCustomAlarmAt({10, 10, 100, 0}, nullptr, CStringImpl(u"Nothing"), kRed), KNoError);
    m_map.Settle();
    EXPECT_EQ(m_map.CountChangedPixels(without), 0) << "a warning without an icon is none";

    const IconImpl camera(530);
    EXPECT_EQ(m_map->ShowCustomAlarm(&camera, CStringImpl(u"200 m"), kRed), KNoError);
    // Width and height are 0 here, and still pixel (209, 17) must be tinted: the alarm does not
    // need a size from the caller.
    EXPECT_EQ(m_map->ShowSpeedAlarmAt({200, 10, 0, 0}, 50, kGreen), KNoError);
    m_map.Settle();
    EXPECT_GT(m_map.CountChangedPixels(without), 1000);
    EXPECT_TRUE(IsTinted({20, 30}, kRed));
    EXPECT_TRUE(IsTinted({209, 17}, kGreen));

    m_map->HideCustomAlarm();
    m_map->HideSpeedAlarm();
    m_map.Settle();
    EXPECT_EQ(m_map.CountChangedPixels(without), 0);
    // In the place of before, and after the context was lost.
    m_map->ResetRenderingArea();
    m_map->ShowSpeedAlarm(50, kGreen);
    m_map.Settle();
    EXPECT_TRUE(IsTinted({209, 17}, kGreen));
}

TEST_F(MapAlarms, HaveTheirPicturesOnceTheCardIsBack) {
    const IconImpl camera(530);
    {
        // Ends with the block, so the alarm is requested while the card is away and must outlive
        // that.
        const CardAway away(m_map.phone / "Data");
        EXPECT_EQ(m_map->ShowCustomAlarmAt({10, 10, 100, 0}, &camera, CStringImpl(u"200 m"), kRed), KNoError);
        m_map.Settle();
        EXPECT_FALSE(IsTinted({20, 30}, kRed));
    }
    // One frame has to be enough, and nobody asks for the alarm a second time.
    m_map->RenderFrame();
    const std::vector<uint32_t> back = m_map.surface.Read();
    EXPECT_TRUE(IsTinted({20, 30}, kRed));
    m_map->ResetRenderingArea();  // everything is loaded anew
    m_map.Settle();
    // A picture that came late must equal, pixel for pixel, the one drawn after loading afresh.
    EXPECT_EQ(m_map.CountChangedPixels(back), 0);
}

TEST_F(MapAlarms, NeedASurface) {
    m_map->DetachRenderingArea();
    // With a surface a null icon gives KNoError, so the missing surface is looked at first.
    EXPECT_EQ(m_map->ShowCustomAlarm(nullptr, CStringImpl(u""), 0), KNotAttached);
    EXPECT_EQ(m_map->ShowSpeedAlarmAt({0, 0, 10, 10}, 50, 0), KNotAttached);
    m_map->HideCustomAlarm();
    m_map->HideSpeedAlarm();
}

TEST_F(MapAlarms, MayLieAnywhere) {
    const IconImpl camera(530);
    // There is nothing to compare here; the calls and the drawing only have to get through.
    // INT32_MAX + 10 does not fit into 32 bits, nor does the negated INT32_MIN that is passed as
    // the speed.
    for (const TRect& rect : {TRect{INT32_MAX, INT32_MAX, 10, 10}, TRect{INT32_MIN, INT32_MIN, INT32_MAX, INT32_MAX},
                              TRect{-50, -50, 5, 5}, TRect{310, 230, 5, 5}}) {
        m_map->ShowCustomAlarmAt(rect, &camera, CStringImpl(u"a"), kRed);
        m_map->ShowSpeedAlarmAt(rect, INT32_MIN, kRed);
        m_map.Settle();
    }
}
