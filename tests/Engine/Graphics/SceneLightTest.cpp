/*
 * Checks when the light of a scene changes, when it counts as old and when it asks for a new
 * frame. The fixture's clock is moved by hand, and its scene notes the updates that the light
 * requests, so neither real time nor drawing is involved. A generation number tells whether a call
 * to SetLight really changed anything. The last test follows the sun by date and place.
 */
#include "Engine/Graphics/SceneLight.h"

#include <gtest/gtest.h>

#include "Platform/Geometry/SolarPosition.h"
#include "tests/support/Engine/TestScene.h"
#include "tests/support/TestClock.h"
#include "tests/support/TestPlatform.h"

namespace {

class SceneLight : public PlatformTest {
protected:
    static void ExpectNear(const vec3& a, const vec3& b, float tolerance = 0.001f) {
        EXPECT_LT(a.Distance(b), tolerance) << a.x << ' ' << a.y << ' ' << a.z;
    }

    TestClock m_clock;
    GlSurface m_surface;
    TestScene m_scene{m_surface};
    CSceneLight m_light{m_scene};
};

}  // namespace

TEST_F(SceneLight, GrowsOldWithinAMinute) {
    EXPECT_TRUE(m_light.NeedsRefresh());
    m_light.SetLight({0.5f, -0.1f, 0.5f});  // grazes the ground
    // A light this flat is made steeper: its y becomes -0.2 and its level part gets the length 1 -
    // 0.2 = 0.8, shared by x and z as 0.8 * 0.7071 = 0.5657.
    ExpectNear(m_light.GetLight(), {0.5657f, -0.2f, 0.5657f});
    EXPECT_FALSE(m_light.NeedsRefresh());
    const uint32_t generation = m_light.GetGeneration();

    // One millisecond short of a minute the same light changes nothing; once the minute is full it
    // is taken again and the generation goes up.
    m_clock.AdvanceMs(59999);
    m_light.SetLight({0.5f, -0.1f, 0.5f});
    EXPECT_FALSE(m_light.IsLightOld());
    EXPECT_EQ(m_light.GetGeneration(), generation);
    m_clock.AdvanceMs(1);
    EXPECT_TRUE(m_light.NeedsRefresh());
    m_light.SetLight({0.5f, -0.1f, 0.5f});
    EXPECT_EQ(m_light.GetGeneration(), generation + 1);
    // Another direction counts at once, without waiting for the minute. One that points upwards is
    // kept as it is.
    m_light.SetLight({0, 0.3f, 0});
    EXPECT_EQ(m_light.GetGeneration(), generation + 2);
    ExpectNear(m_light.GetLight(), {0, 0.3f, 0});
}

TEST_F(SceneLight, AsksForAnUpdateOnlyWhenSomethingChanges) {
    const auto asks = [&](auto change) {
        m_scene.requestedUpdates = 0;
        change();
        return m_scene.requestedUpdates != 0;
    };
    // The sun is off to begin with, so turning it off is no change.
    EXPECT_FALSE(asks([&] { m_light.DisableSun(); }));
    EXPECT_TRUE(asks([&] { m_light.EnableSun(); }));
    EXPECT_FALSE(asks([&] { m_light.EnableSun(); }));
    EXPECT_TRUE(asks([&] { m_light.SetSunMode(2); }));
    EXPECT_FALSE(asks([&] { m_light.SetSunMode(2); }));
    // A light is set first, so that the need for a refresh at the end comes from the new date and
    // not from a light that was never set.
    m_light.SetLight({0, -1, 0});
    EXPECT_TRUE(asks([&] { m_light.SetDateTime(z48PTime::FromSeconds(5)); }));
    EXPECT_TRUE(m_light.NeedsRefresh());
}

TEST_F(SceneLight, FollowsTheSun) {
    // With the sun at the zenith, an angle of 0, the azimuth of 77 makes no difference.
    ExpectNear(CSceneLight::SunDirection(0, 77), {0, -1, 0});
    ExpectNear(CSceneLight::SunDirection(90, 90), {-1, 0, 0});  // from the east to the west

    ASSERT_TRUE(SpaLoadTables());
    m_light.SetDateTime(z48PTime::FromFields(2010, 3, 21, 12, 0, 0, 0));
    m_light.UpdateSun({0, 0});  // noon of an equinox on the equator
    ExpectNear(m_light.GetSun(), {0, -1, 0}, 0.05f);
    // Places are in 1e-5 degrees, so this is 45 degrees north. The sun stands 45 degrees high and
    // its light goes down and to the north by the same amount, 0.707.
    m_light.UpdateSun({0, 4500000});  // stands in the south there
    ExpectNear(m_light.GetSun(), {0, -0.707f, 0.707f}, 0.05f);
    SpaUnloadTables();
}
