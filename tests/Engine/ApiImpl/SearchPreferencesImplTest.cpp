/*
 * Checks which values the search preferences start with, which changes they take or ignore, and
 * their byte form on a socket. No connection is needed: what is written is looked up in the send
 * buffer, and the receive buffer is filled by hand. Writing and reading are held to the same
 * eleven bytes.
 */
#include "Engine/ApiImpl/SearchPreferencesImpl.h"

#include <cstring>

#include "Platform/Sockets/SockManager.h"
#include "tests/support/TestPlatform.h"

using z48ApiImpl::CSearchPreferencesImpl;

namespace {

using SearchPreferences = PlatformTest;

}  // namespace

TEST_F(SearchPreferences, StartWithoutLimits) {
    CSearchPreferencesImpl preferences(nullptr);
    EXPECT_EQ(preferences.GetNumberA(), 40);
    EXPECT_EQ(preferences.GetNumberB(), INT32_MAX);
    EXPECT_EQ(preferences.GetNumberC(), INT32_MAX);
    EXPECT_FALSE(preferences.GetPosition().IsValid());

    // A negative number is ignored, so the 5000 stays.
    preferences.SetNumberC(5000);
    preferences.SetNumberC(-5);
    EXPECT_EQ(preferences.GetNumberC(), 5000);
    const z48ApiImpl::CCoordinatesImpl place(48, 11, 500);
    preferences.SetPosition(&place);
    EXPECT_TRUE(preferences.GetPosition().IsEqual(place));
    preferences.SetPosition(nullptr);
    EXPECT_EQ(preferences.GetPosition().GetAltitude(), 2147483647.0);
}

TEST_F(SearchPreferences, MessageForm) {
    CSearchPreferencesImpl preferences(nullptr);
    preferences.SetSwitchA(true);
    preferences.SetNumberA(0x01020304);
    preferences.SetNumberB(5);
    preferences.SetSwitchC(true);
    z48PSockManager socket;
    ASSERT_TRUE(socket.InitBuffers(64, 64, 0));
    ASSERT_TRUE(preferences.WriteToSocket(socket));
    // A switch takes one byte and a number four, lowest byte first: 1 is switch A, 4 3 2 1 is
    // 0x01020304, 5 0 0 0 is number B, and 0 and 1 are switches B and C. Number C is not part of
    // the form.
    const uint8_t form[] = {1, 4, 3, 2, 1, 5, 0, 0, 0, 0, 1};
    const auto sent = socket.GetSendBuffer().GetUnread();
    ASSERT_EQ(sent.size(), sizeof form);
    EXPECT_EQ(std::memcmp(sent.data(), form, sizeof form), 0);

    CSearchPreferencesImpl copy(nullptr);
    socket.GetReceiveBuffer().Write(form, 10);
    EXPECT_FALSE(copy.ReadFromSocket(socket));
    // Without this the ten bytes of the failed attempt could be read ahead of the whole form.
    socket.ClearReceiveBuffer();
    socket.GetReceiveBuffer().Write(form, sizeof form);
    EXPECT_TRUE(copy.ReadFromSocket(socket));
    EXPECT_EQ(copy.GetNumberA(), 0x01020304);
    EXPECT_EQ(copy.GetNumberB(), 5);
    EXPECT_TRUE(copy.GetSwitchA());
    EXPECT_FALSE(copy.GetSwitchB());
    EXPECT_TRUE(copy.GetSwitchC());
}
