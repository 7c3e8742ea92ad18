/*
 * Route preferences are written to a binary record and read back, and the bytes are compared with
 * fixed ones. The choices of the user and the settings live in objects of their own, which
 * SetSources ties to the preferences: Write collects from them and Read puts the values back. A
 * record has 2 bytes of flags, 12 speeds of 2 bytes and 2 factors of 1 byte, 28 in all.
 */
#include "SearchSys/inc/Common/Preferences.h"

#include <gtest/gtest.h>

#include "Engine/ApiImpl/Values/RoutePreferencesImpl.h"
#include "Platform/IO/MemStream.h"
#include "tests/support/Engine/TestSettings.h"
#include "tests/support/TestPlatform.h"

using namespace std::string_literals;

namespace {

class RoutePreferences : public PlatformTest {
protected:
    RoutePreferences() { m_preferences.SetSources(&m_choices, &m_settings); }

    std::string Write() {
        z48PBinMem stream;
        EXPECT_TRUE(m_preferences.Write(stream));
        return {reinterpret_cast<const char*>(stream.GetData()), static_cast<size_t>(stream.GetSize())};
    }
    bool Read(const std::string& record) {
        z48PBinMem stream(reinterpret_cast<const uint8_t*>(record.data()), static_cast<uint32_t>(record.size()));
        return m_preferences.Read(stream);
    }

    z48ApiImpl::CRoutePreferencesImpl m_choices;
    TestSettings m_settings;
    TRoutePreferences m_preferences;
};

// The speeds in centimetres per second, and both factors cut to 0.
const std::string kSpeeds =
    "\xEF\x0B\xC4\x09\xAE\x08\x82\x06\x57\x04\x41\x03\x2B\x02\xDE\x00\x8A\x00\x8A\x00\x2B\x02\x41\x03"s
    "\x00\x00"s;

TEST_F(RoutePreferences, AreARecordOfTheMapServer) {
    m_choices.SetUseTraffic(true);
    // The suffix s keeps the zero bytes; a plain literal would end at the first of them.
    EXPECT_EQ(Write(), "\x00\x80"s + kSpeeds);

    m_choices.SetUseTraffic(false);
    m_choices.SetAvoidMotorways(true);
    m_choices.SetAvoidFerries(true);
    m_choices.SetAvoidTurnArounds(true);
    m_choices.SetRouteType(z48Api::IRoutePreferences::Shortest);
    m_choices.SetTransportMode(z48Api::IRoutePreferences::Walking);
    m_settings.imperial = true;
    // 5 is 101 in binary, so 01 goes into the record, while the log tells the full 5.
    m_preferences.SetNavOperationMode(TOperationMode(5));  // of which two bits are kept
    EXPECT_EQ(Write(), "\x75\x50"s + kSpeeds);
    EXPECT_EQ(m_log.Count("New navigation operation mode is 5"), 1u);
}

TEST_F(RoutePreferences, ComeBackFromTheRecord) {
    ASSERT_TRUE(Read("\xD2\x30"s + kSpeeds));
    EXPECT_EQ(m_preferences.GetNavOperationMode(), TOperationMode(3));
    EXPECT_EQ(m_choices.GetRouteType(), 0u);
    EXPECT_EQ(m_choices.GetTransportMode(), 2u);
    EXPECT_FALSE(m_choices.GetAvoidMotorways());
    EXPECT_TRUE(m_choices.GetAvoidTollRoads());
    EXPECT_FALSE(m_choices.GetAvoidFerries());
    EXPECT_FALSE(m_choices.GetAvoidTurnArounds());
    EXPECT_FALSE(m_choices.GetUseTraffic());
    EXPECT_TRUE(m_settings.imperial);
    EXPECT_EQ(Write(), "\xD2\x30"s + kSpeeds);

    m_preferences.SetSpeed(3, 33.3);
    m_preferences.SetFactor(1, 7.9);
    // Write runs before Read replaces the values, so the checks below see what the record kept:
    // 33.3 comes back as 33 and 7.9 as 7.
    ASSERT_TRUE(Read(Write()));
    EXPECT_NEAR(m_preferences.GetSpeed(3), 33, 1e-9);
    EXPECT_EQ(m_preferences.GetFactor(1), 7);

    // One byte less than the 28 of a whole record must be refused.
    EXPECT_FALSE(Read(Write().substr(0, 27)));
    m_preferences.SetSources(nullptr, nullptr);
    EXPECT_FALSE(Read(kSpeeds)) << "nobody to keep the choices";
}

TEST_F(RoutePreferences, RefuseFlagsAndClassesThatDoNotExist) {
    m_preferences.SetFlag(31);
    m_preferences.SetFlag(32);
    // Flags are the bits 0 to 31, so 31 gives 0x80000000 and 32 changes nothing.
    EXPECT_EQ(m_preferences.GetFlags(), 0x80000000);
    EXPECT_TRUE(m_preferences.TestFlag(31));
    EXPECT_FALSE(m_preferences.TestFlag(32));
    m_preferences.SetSpeed(12, 50);
    EXPECT_EQ(m_preferences.GetSpeed(12), 0);
    // Road classes go from 0 to 11. Setting and getting class 12 each log the broken condition,
    // which makes 2.
    EXPECT_EQ(m_log.Count("roadClass < kRoadClasses"), 2u);
}

}  // namespace
