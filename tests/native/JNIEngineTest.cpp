/*
 * Tests the native side of the engine against a simulated phone: values cross into Java objects
 * and back, the engine's calls to Java are recorded, and a native entry point is called from the
 * Java class. TakeCalls hands over the calls recorded under a name and forgets them, so a test
 * takes them right after the step that it checks. Stop and Start replace the engine, after which
 * GetEngine has to be asked again.
 */
#include <gmock/gmock.h>

#include <filesystem>

#include "Engine/Api/CommonSettings.h"
#include "Platform/Core/ScopeExit.h"
#include "Platform/Core/System.h"
#include "native/Jni/JNIBundle.h"
#include "native/NetworkService.h"
#include "native/Positions/PositionManager.h"
#include "native/Routing/AnimationManager.h"
#include "native/Timer.h"
#include "native/Util.h"
#include "tests/support/TestText.h"
#include "tests/support/TestVolume.h"
#include "tests/support/native/JavaPhone.h"

using z48Api::TString;
using JNIEngineTest = JavaPhone;

TEST_F(JNIEngineTest, BundlesKeepTheirValues) {
    JNIEnv* env = GetEnv();
    const jint numbers[] = {3, -4};
    const LocalRef<jintArray> array = TakeLocal(env, env->NewIntArray(2));
    env->SetIntArrayRegion(array.Get(), 0, 2, numbers);
    JNIBundle written;
    // Local references live until the native frame ends, so a leak of one for each call would pile
    // up over the hundred rounds.
    for (int i = 0; i < 100; ++i)
        written.SetString(TString(u"text"), TString(u"Süd \U0001F600"));  // leaves no reference
    written.SetString(TString(u"empty"), TString());
    written.SetInt(TString(u"int"), -7);
    // Bit 40 is lost in a 32-bit integer, so a long that was passed on as an int would come back
    // as 0.
    written.SetLong(TString(u"long"), int64_t{1} << 40);
    written.SetDouble(TString(u"double"), 0.25);
    written.SetBoolean(TString(u"bool"), true);
    written.SetIntArray(TString(u"ints"), array.Get());
    written.SetByteArray(TString(u"bytes"), {});
    written.SetBundle(TString(u"bundle"), JNIBundle());

    // The reader is a second object around the same Java bundle, so the values must have reached
    // Java and not just the writer.
    const JNIBundle bundle(written.GetBundle());
    // The text starts as "before" because GetString leaves it alone for a missing key. A stored
    // empty text overwrites it, and so the two can be told apart.
    const auto getText = [&](const TString& key) {
        TString text(u"before");
        bundle.GetString(key, text);
        return text;
    };
    EXPECT_TRUE(getText(u"text") == TString(u"Süd \U0001F600"));
    EXPECT_TRUE(getText(u"empty") == TString());
    EXPECT_TRUE(getText(u"missing") == TString(u"before"));
    EXPECT_EQ(bundle.GetInt(TString(u"int")), -7);
    EXPECT_EQ(bundle.GetInt(TString(u"missing")), 0);
    EXPECT_EQ(bundle.GetLong(TString(u"long")), int64_t{1} << 40);
    EXPECT_EQ(bundle.GetDouble(TString(u"double")), 0.25);
    EXPECT_TRUE(bundle.GetBoolean(TString(u"bool")));
    EXPECT_THAT(bundle.GetIntArray(TString(u"ints")), testing::ElementsAre(3, -4));
    EXPECT_THAT(bundle.GetIntArray(TString(u"missing")), testing::IsEmpty());
    EXPECT_TRUE(bundle.ContainsKey(TString(u"bytes")) && bundle.ContainsKey(TString(u"bundle")));
    EXPECT_FALSE(JNIBundle(nullptr).ContainsKey(TString(u"int")));

    EXPECT_STREQ(JNIString(NewJavaString(env, TString(u"Süd")).Get()).GetString(), "Süd");
    EXPECT_STREQ(JNIString(nullptr).GetString(), "");
}

TEST_F(JNIEngineTest, APostedCallRunsOnceAndNotInALaterEngine) {
    JNIBundle bundle;
    bundle.SetInt(TString(u"answer"), 42);
    // Returns the handle of the posted call. The record reads like "[[5, ..., 250]]": substr skips
    // the two brackets and stoi stops at the comma, which gives 5.
    const auto post = [&] {
        GetEngine()->PostDelay([](JNIBundle& arguments) { return arguments.GetInt(TString(u"answer")); }, bundle, 250);
        const std::string call = TakeCalls(u"postDelay");
        EXPECT_THAT(call, testing::EndsWith(", 250]]"));
        return std::stoi(call.substr(2));
    };
    const JavaClass natives(GetEnv(), kNativeClass);
    const auto run = [&](jint handle) {
        return natives.Call<jint>(natives.FindMethod("VelmorRunPostCmd", "(ILandroid/os/Bundle;)I"), handle,
                                  bundle.GetBundle());
    };
    const int32_t first = post(), second = post();
    EXPECT_EQ(run(first), 42);
    // The first run has used the call up, so its handle finds nothing.
    EXPECT_EQ(run(first), z48Api::KNotFound);

    Stop();
    ASSERT_EQ(Start(), KEngineRunning);
    // The new engine gets a waiting call of its own, so that the old handle has something to hit
    // by mistake. The call behind it was never run and must have gone with its engine.
    post();
    EXPECT_EQ(run(second), z48Api::KNotFound);
}

TEST_F(JNIEngineTest, ATimerFiresOnceForEachStart) {
    // Declared outside the block, the observer outlives the timer and can be asked when the timer
    // is gone.
    struct : Observer {
        void Update() override { ++count; }
        int count = 0;
    } observer;
    {
        Timer timer(*GetEngine());
        GetEngine()->AddTimer(timer);
        timer.AddObserver(&observer);
        timer.Start(100);
        // 99 of 100 is too early and one more is the moment. The 100 after that show that the
        // timer does not repeat.
        Tick(99);
        EXPECT_EQ(observer.count, 0);
        Tick(1);
        Tick(100);
        // Started again but destroyed before the next tick, the timer must not be fired by the
        // engine any more, which leaves the count at 1.
        timer.Start(0);
    }
    Tick(100);
    EXPECT_EQ(observer.count, 1);
}

TEST_F(JNIEngineTest, AResetLeavesTheVolumeAlone) {
    TMapSettings& settings = GetEngine()->GetSettings();
    // Latitude and units differ from what a reset gives, so a reset that did nothing would be
    // noticed. Fields not named here take their defaults.
    settings = {.latitude = 46.86, .isMetric = false, .volume = 4};
    GetEngine()->resetMapSettings();
    EXPECT_EQ(settings.volume, 4);
    EXPECT_EQ(settings.latitude, 0);
    EXPECT_TRUE(settings.hasCompass && settings.isMetric && !settings.followsGps);
}

TEST_F(JNIEngineTest, AsksThePhoneForItsServices) {
    // 1 << 33 is 8589934592, which needs a Java long.
    GetEngine()->EnableTimerForPeriod(int64_t{1} << 33);
    EXPECT_EQ(TakeCalls(u"enableTimerForPeriod"), "[[8589934592]]");
    Util::LockWifiPower(true);
    EXPECT_EQ(TakeCalls(u"lockWifiPower"), "[[true]]");
    EXPECT_FALSE(Util::IsConnectionAvailable());
    EXPECT_EQ(TakeCalls(u"isConnectionAvailable"), "[[]]");
    EXPECT_FALSE(GetEngine()->GetAnimationManager().StopRoutingAnimation());
    EXPECT_EQ(TakeCalls(u"CancelAnimation"), "[[]]");
    // The second part is empty and must keep its place, or the parts after it would move up by
    // one.
    GetEngine()->updateAddress(std::array<TString, 6>{u"CHE", u"", u"See", u"Wallern", u"Rosenweg", u"5"});
    EXPECT_EQ(TakeCalls(u"UpdateAddress"), "[[CHE, , See, Wallern, Rosenweg, 5]]");
}

// Of a full storage the old tiles go before the engine refuses to start.
TEST_F(JNIEngineTest, AStartMakesRoomForItself) {
    Stop();
    TestVolume volume(100 << 20);
    if (!volume) GTEST_SKIP() << volume.Reason();
    std::filesystem::copy(Util::GetStorageRoot(), volume / "", std::filesystem::copy_options::recursive);
    const JavaClass natives(GetEnv(), kNativeClass);
    GetEnv()->SetStaticObjectField(natives.Get(), natives.FindField("StoragePath", "Ljava/lang/String;"),
                                   NewJavaString(GetEnv(), TString(volume / "")).Get());

    const std::string folder = volume / ".data/navigator/Data/Temporary/Tiles/";
    const auto now = std::filesystem::file_time_type::clock::now();
    // The files get older in the order of this list: 0, 1, 2 and 3 hours. Together they take 40
    // MiB of the 100.
    for (int age = 0; const char* name : {"7_300000000.dat1", "3.sat", "7_200000000.dat1", "7_1.dat1"}) {
        WriteFile(folder + name, std::string(10 << 20, 'x'));
        std::filesystem::last_write_time(folder + name, now - std::chrono::hours(age++));
    }
    // Leaves 12 MiB free, too little for a start, as the end of the test shows. The start can thus
    // succeed only with room taken from the tiles.
    volume.Fill(12 << 20);
    ASSERT_EQ(Start(), KEngineRunning);
    // The map's overview is the oldest, and the other tiles are of no use without it.
    for (const char* name : {"7_300000000.dat1", "7_1.dat1"}) {
        EXPECT_TRUE(std::filesystem::exists(folder + name)) << name;
    }

    Stop();
    std::filesystem::remove_all(folder);
    // The removal has freed space, so the volume is filled anew. With no tiles left to give up,
    // the same 12 MiB make the start fail.
    volume.Fill(12 << 20);
    EXPECT_EQ(Start(), KEngineStorageFull);
}

TEST_F(JNIEngineTest, GoesOnlineAgainWhenTheFullCardHasRoom) {
    z48Api::ICommonSettings& settings = *GetEngine()->GetServicesManager().GetCommonSettings();
    // The override is static and would outlast this test, so -1 takes it back on any way out.
    const z48PScopeExit restore([] { z48PSystem::OverrideFreeSpace(-1); });
    settings.SetAllowConnection(false);
    // Throws away the call for switching off, so that the list below holds just the refusal.
    TakeCalls(u"NetworkConnectionStatusUpdate");
    z48PSystem::OverrideFreeSpace(0);
    settings.SetAllowConnection(true);
    EXPECT_FALSE(settings.GetAllowConnection());
    EXPECT_EQ(TakeCalls(u"NetworkConnectionStatusUpdate"), "[[false]]");
    // Nobody asks for the connection again here: checkDownloadStatus alone must bring it back, not
    // while there is no room but as soon as there is 1 GiB.
    for (const int64_t space : {0, 1 << 30}) {
        z48PSystem::OverrideFreeSpace(space);
        m_clock.AdvanceMs(10'000);
        GetEngine()->GetNetworkService().checkDownloadStatus();
        EXPECT_EQ(settings.GetAllowConnection(), space > 0);
    }
}

TEST_F(JNIEngineTest, SwitchesTheConnectionAtOnce) {
    // Each state is set twice, since setting what is already set must not toggle it.
    for (const bool isWanted : {true, true, false, false}) {
        GetEngine()->GetNetworkService().setConnectionStatus1(isWanted);
        EXPECT_EQ(GetEngine()->GetServicesManager().GetCommonSettings()->GetAllowConnection(), isWanted);
    }
}

TEST_F(JNIEngineTest, NoFixCountsInATunnel) {
    PositionManager& positions = GetEngine()->GetPositionManager();
    // The same empty fix is given before, in and after the tunnel, so the difference comes from
    // the tunnel alone, and the last round shows that the position returns.
    for (const bool isInTunnel : {false, true, false}) {
        positions.GetPositionSource().SetIntunnel(isInTunnel);
        positions.SetGpsPosition({});
        const auto status = positions.GetPositionSource().GetStatus();
        EXPECT_EQ(status == z48Api::IPositionSource::TStatus::Available, !isInTunnel);
        EXPECT_EQ(positions.GetPosition().IsValid(), !isInTunnel);
    }
}
