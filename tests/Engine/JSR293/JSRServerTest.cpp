/*
 * Drives the server's command queue and its render turns through a test phone, whose ticks move
 * the engine on. A fake command appends what is called on it to a log that the fixture owns; Tick
 * hands this log out and empties it, so an expectation covers just what happened since the last
 * one. The tests without the fixture put three maps on one phone to see who gets a frame, and
 * import a dataset twice to see that the category filter keeps its choice.
 */
#include "Engine/JSR293/JSRServer.h"

#include <gtest/gtest.h>

#include "Engine/Api/CategoryFilter.h"
#include "Engine/ApiImpl/RunningEngine.h"
#include "Engine/Managers/Engine.h"
#include "Engine/Managers/Scene/SceneMgr.h"
#include "tests/support/Engine/TestMap.h"

namespace {

// Needs so many steps after its start, and writes all of them down: "a start; a step; ".
class Search : public TQueuedCommand {
public:
    Search(std::string& log, char name, int32_t priority, int32_t steps)
        : m_log(log), m_name(name), m_priority(priority), m_steps(steps) {}

    TQOfflineCommandStatus Start() override { return Do("start"); }
    // Counts down before Do looks at what is left: with steps = 1 the start still reports Running
    // and the first step Finished, with 0 the start itself finishes.
    TQOfflineCommandStatus Step() override { return --m_steps, Do("step"); }
    void Cancel() override { Do("cancel"); }
    z48Api::TCommandPriority GetPriority() const override { return m_priority; }
    bool IsForServer() const override { return isForServer; }
    TQCommandType GetType() const override { return TQCommandType::Search; }

private:
    TQOfflineCommandStatus Do(const char* step) {
        // The brackets make a string of the blank first, as a char plus a char would be a number.
        // The text is written before the action runs, so a command whose action throws has still
        // left its mark.
        m_log += m_name + (' ' + std::string(step)) + "; ";
        if (action) action();
        return m_steps > 0 ? TQOfflineCommandStatus::Running : TQOfflineCommandStatus::Finished;
    }

    std::string& m_log;
    char m_name;
    int32_t m_priority;
    int32_t m_steps;

public:
    std::function<void()> action;  // done with every step
    bool isForServer = false;
};

class JSRServerCommands : public testing::Test {
protected:
    void SetUp() override { ASSERT_EQ(phone.Start(), z48Api::KNoError); }

    // Ownership goes to the server; the reference is for setting up the command before the next
    // tick starts it.
    Search& Queue(char name, int32_t priority, int32_t stepCount) {
        auto search = std::make_unique<Search>(steps, name, priority, stepCount);
        Search& queued = *search;
        EXPECT_TRUE(z48GetJSRServer()->QueueCommand(std::move(search)));
        return queued;
    }
    std::string Tick(int32_t ticks) {
        while (ticks-- > 0) phone.Tick();
        return std::exchange(steps, "");
    }

    // Declared before the phone and so destroyed after it, because commands cancelled while the
    // phone goes down still write here.
    std::string steps;
    TestPhone phone;
};

TEST_F(JSRServerCommands, RunOneStepATickByPriority) {
    Queue('a', 1, 2);
    EXPECT_EQ(Tick(1), "a start; ");
    Queue('b', -1, 0);
    Queue('c', 1, 0);
    Queue('d', 5, 0);
    Queue('e', 1, 0);
    EXPECT_EQ(Tick(2), "a step; a step; ");
    // The running a was not pushed aside by d with its 5. After it the higher number goes first,
    // and c comes before e because it was queued earlier. Five of the nine ticks find nothing to
    // do.
    EXPECT_EQ(Tick(9), "d start; c start; e start; b start; ");
}

TEST_F(JSRServerCommands, WaitWhileAListenerRuns) {
    Queue('a', 1, 0);
    z48GetEngine()->SetUpdateLock(true);
    EXPECT_EQ(Tick(2), "");
    EXPECT_FALSE(z48GetJSRServer()->DrainCommands());
    z48GetEngine()->SetUpdateLock(false);
    EXPECT_EQ(Tick(1), "a start; ");
}

TEST_F(JSRServerCommands, AreDrainedWithTheRunningOne) {
    // Runs inside a's own start and step, where draining has to be refused.
    Queue('a', 1, 1).action = [] { EXPECT_FALSE(z48GetJSRServer()->DrainCommands()); };
    Queue('b', 1, 0);
    Tick(1);
    EXPECT_TRUE(z48GetJSRServer()->DrainCommands());
    EXPECT_EQ(steps, "a step; b start; ");
}

TEST_F(JSRServerCommands, ThatWaitForTheServerAreNotWaitedFor) {
    Queue('a', 1, 1000).isForServer = true;
    EXPECT_EQ(Tick(1), "a start; ");
    EXPECT_TRUE(z48GetJSRServer()->DrainCommands());
    EXPECT_EQ(steps, "");
}

TEST_F(JSRServerCommands, OneThatFailsIsDropped) {
    Queue('a', 1, 1).action = [] { throw std::bad_alloc(); };
    Queue('b', 1, 0);
    EXPECT_EQ(Tick(3), "a start; b start; ");
    EXPECT_TRUE(phone.log.Has("CJSRServer::TimerEvent - failed to process command type= 0"));
}

TEST_F(JSRServerCommands, AreCancelledWhenTheEngineEnds) {
    Queue('a', 1, 5);
    Queue('b', 1, 5);
    Tick(1);
    phone.Stop();
    // b has never been started, but is told as well.
    EXPECT_EQ(steps, "a cancel; b cancel; ");
}

TEST(JSRServer, ServicesThatRenderGetTheFramesInTurn) {
    TestMap a(32, 32), b(a.phone, 32, 32, &a), c(a.phone, 32, 32, &a);
    std::string order;
    a.listener.action = [&] { order += 'a'; };
    b.listener.action = [&] { order += 'b'; };
    c.listener.action = [&] { order += 'c'; };
    a.Tick(9);
    EXPECT_EQ(order.size(), 9u);
    // Whichever map begins, "abcabc" starts at the third letter at the latest and so fits into
    // nine.
    EXPECT_NE(order.find("abcabc"), order.npos) << order;

    b->StopRendering();
    order.clear();
    a.Tick(4);
    EXPECT_TRUE(order == "acac" || order == "caca") << order;
}

TEST(JSRServer, ANewVersionOfADatasetIsShownLikeTheLast) {
    TestMap map(64, 64);
    int32_t cameras = -1;
    z48Api::ILandmarkStoreManager& stores = *map.phone.GetEngine().GetLandmarkStoreManager();
    for (int32_t i = 0; i < stores.GetLandmarkStores(-1).GetCount(); ++i) {
        const int32_t id = stores.GetLandmarkStores(-1).GetAt(i);
        if (stores.GetLandmarkStoreType(id) == z48Api::ILandmarkStoreManager::ESafetyCameras) cameras = id;
    }
    ASSERT_GE(cameras, 0);
    z48Api::ICategoryFilter& shown = map.GetPreferences().GetCategoryFilter();
    for (const bool isShown : {true, false}) {
        EXPECT_EQ(isShown ? shown.AddStore(cameras) : shown.RemoveStore(cameras), z48Api::KNoError);
        // Without options copy throws if the target exists, so the second round also needs the
        // first import to have taken the file away.
        std::filesystem::copy(map.phone / "Data/Res/Extras/Wallern.safety", map.phone / "Wallern.safety");
        EXPECT_TRUE(z48GetSceneMgr()->ImportExtRes(z48PWString((map.phone / "Wallern.safety").c_str())));
        EXPECT_EQ(shown.HasStore(cameras), isShown);
    }
}

}  // namespace
