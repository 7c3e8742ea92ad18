#include "Engine/ApiImpl/Values/RoutePreferencesImpl.h"

#include <gtest/gtest.h>

using namespace z48Api;
using namespace z48ApiImpl;

TEST(RoutePreferences, AreCopiedAsAWhole) {
    CRoutePreferencesImpl preferences;
    using TSetter = void (IRoutePreferences::*)(bool);
    using TGetter = bool (IRoutePreferences::*)() const;
    const std::pair<TSetter, TGetter> switches[] = {
        {&IRoutePreferences::SetAvoidMotorways, &IRoutePreferences::GetAvoidMotorways},
        {&IRoutePreferences::SetAvoidTollRoads, &IRoutePreferences::GetAvoidTollRoads},
        {&IRoutePreferences::SetAvoidFerries, &IRoutePreferences::GetAvoidFerries},
        {&IRoutePreferences::SetAvoidTurnArounds, &IRoutePreferences::GetAvoidTurnArounds},
        {&IRoutePreferences::SetUseTraffic, &IRoutePreferences::GetUseTraffic},
    };
    // Each of them alone.
    for (const auto& [set, get] : switches) {
        EXPECT_FALSE((preferences.*get)());
        (preferences.*set)(true);
        CRoutePreferencesImpl copy;
        copy.Assign(preferences);
        for (const auto& other : switches) EXPECT_EQ((copy.*other.second)(), other.second == get);
        (preferences.*set)(false);
    }

    CListImpl<uint32_t> values;
    values.Add(5);
    values.Add(7);
    preferences.SetValues(values);
    preferences.SetRouteType(IRoutePreferences::Shortest);
    preferences.SetTransportMode(IRoutePreferences::Walking);
    const CRoutePreferencesImpl copy(static_cast<const IRoutePreferences&>(preferences));
    EXPECT_EQ(copy.GetRouteType(), IRoutePreferences::Shortest);
    EXPECT_EQ(copy.GetTransportMode(), IRoutePreferences::Walking);
    copy.GetValues(values);
    ASSERT_EQ(values.GetCount(), 2);
    EXPECT_EQ(*values.Get(1), 7u);
}
