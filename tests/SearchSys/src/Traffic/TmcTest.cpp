/*
 * Drives routes over a sample map while traffic content comes and goes, and checks which links are
 * avoided, what the observer is told and how downloads end. The fixture joins a recording
 * observer, a test route and a traffic host. The tests play the server themselves: DoTMCDownload
 * starts a download, then they call the OnExtras methods of m_traffic.listener, closing with
 * OnExtrasComplete or OnExtrasError. Server content and the user's own road blocks are separate
 * sets, cleared by separate calls. Tests about routes take the undisturbed one from Drive first,
 * to compare with.
 */
#include "SearchSys/src/Traffic/Tmc.h"

#include <gmock/gmock.h>

#include "Platform/IO/MemStream.h"
#include "SearchSys/src/Common/3DFile.h"
#include "tests/support/TestHost.h"
#include "tests/support/TestPlatform.h"
#include "tests/support/TestProgress.h"
#include "tests/support/map/TestTraffic.h"

namespace {

using testing::Contains;
using testing::ElementsAre;
using testing::Not;
using TUpdateType = ITmcObserver::TUpdateType;

class Map final : public ITmcObserver {
public:
    // Items count themselves in the map that made them, so items is the number still alive and
    // shows whether drawings are let go. Each holds a reference, so the map has to outlive them.
    struct TItem final : ITmcItem {
        explicit TItem(Map& ofMap) : map(ofMap) { ++map.items; }
        ~TItem() override { --map.items; }
        void SetMessage(int32_t icon, const vec2i&, z48PWTextRef text) override {
            map.last = std::to_string(icon) + " " + z48PAString(text).c_str();
        }
        Map& map;
    };

    // The types are strung together as digits: 3 and then 5 give "35", so both order and number
    // can be checked.
    void Update(TUpdateType type) override { told += std::to_string(static_cast<int32_t>(type)); }
    std::unique_ptr<ITmcItem> CreateItem() override { return std::make_unique<TItem>(*this); }

    std::string told;
    std::string last;
    int32_t items = 0;
};

class Traffic : public PlatformTest {
protected:
    Traffic() { m_traffic.tmc.SetObserver(&m_map); }
    ~Traffic() override { m_traffic.tmc.SetObserver(nullptr); }

    // The trip is fixed, so a result that differs from an earlier one comes from the traffic set
    // in between.
    std::vector<int32_t> Drive() {
        const std::vector trip{GetTownPlace({-605, 650}), GetTownPlace({1150, -190})};
        EXPECT_EQ(m_route.Calculate(trip), TAlgErrors::None);
        return m_route.GetTravelledLinks();
    }

    // Members are destroyed in reverse order: m_traffic goes before the route it refers to, and
    // the map, which items point back to, goes last.
    Map m_map;
    TestRoute m_route;
    TestTraffic m_traffic{m_route};
};

TEST_F(Traffic, AClosureIsDrivenRoundUntilItIsGone) {
    const std::vector<int32_t> direct = Drive();
    const int32_t closed = direct[direct.size() / 2];
    ASSERT_TRUE(m_traffic.Load({.blocks = {TestTraffic::Close(m_route.GetLinkRef(closed))}}));
    EXPECT_THAT(Drive(), Not(Contains(closed)));
    m_traffic.tmc.ClearTmcData();
    EXPECT_EQ(Drive(), direct);
}

TEST_F(Traffic, TheUserBlocksTheRoadAheadUntilItIsFreedAgain) {
    const std::vector<int32_t> direct = Drive();
    // No place is set yet, so nothing is blocked or reported; changes is 1 further down from the
    // next call alone.
    EXPECT_EQ(m_traffic.tmc.AddUserRoadBlock(300, -1, nullptr), TAffectResults::NoPosition);
    const auto first = static_cast<int32_t>(direct.size()) / 2;
    m_traffic.place = {first, 20};
    ASSERT_EQ(m_traffic.tmc.AddUserRoadBlock(300, -1, nullptr), TAffectResults::Added) << "before it is drawn";
    const size_t blocks = m_traffic.tmc.GetBlocks().GetTmcBlocks().size();
    EXPECT_GT(blocks, 1u);
    EXPECT_EQ(m_map.items, 1);
    EXPECT_TRUE(m_map.last.starts_with("675 ")) << m_map.last;
    EXPECT_EQ(m_traffic.changes, 1);
    EXPECT_EQ(m_traffic.tmc.AddUserRoadBlock(300, -1, nullptr), TAffectResults::Added);
    EXPECT_EQ(m_traffic.tmc.GetBlocks().GetTmcBlocks().size(), blocks) << "each road is blocked once";

    // The server is told once.
    ITmcBlocks& told = m_traffic.tmc.GetBlocks();
    // Asking for the changes doesn't use them up; OnUserChangesSent does. After OnUserChangesLost
    // all user links come again, with cleared set, so that the other side can start afresh.
    ITmcBlocks::TUserChanges changes = told.GetUserChanges();
    EXPECT_TRUE(changes.added && !changes.links.empty());
    EXPECT_EQ(told.GetUserChanges().links.size(), changes.links.size()) << "nothing has been sent yet";
    told.OnUserChangesSent();
    changes = told.GetUserChanges();
    EXPECT_FALSE(changes.added || !changes.links.empty());
    const size_t links = m_traffic.tmc.GetStore().Get(ETmcSet::User).links.size();
    told.OnUserChangesLost();
    changes = told.GetUserChanges();
    EXPECT_TRUE(changes.cleared && changes.added && changes.links.size() == links) << "it may know some of them";

    // Saved while the links are still there. They are cleared before loading, so what is found
    // then can only come from this stream.
    z48PBinMem kept;
    kept.Create(0, true);
    ASSERT_TRUE(m_traffic.tmc.SaveUserLinks(kept));

    // The place counts links from the other end of this list: with 10 links, first is 5 and the
    // blocked link is direct[4].
    const int32_t blocked = direct[direct.size() - 1 - static_cast<size_t>(first)];
    EXPECT_THAT(Drive(), Not(Contains(blocked)));
    m_traffic.tmc.ClearTmcData();
    EXPECT_EQ(m_traffic.tmc.GetBlocks().GetTmcBlocks().size(), blocks) << "a download leaves them alone";
    m_traffic.tmc.ClearUserRoadBlocks();
    EXPECT_EQ(m_map.items, 0);
    EXPECT_EQ(Drive(), direct);

    // A reference into the store, so it shows the outcome of both loads below without being
    // fetched again.
    const auto& loaded = m_traffic.tmc.GetStore().Get(ETmcSet::User).links;
    kept.SeekToBegin();
    ASSERT_TRUE(m_traffic.tmc.LoadUserLinks(kept));
    ASSERT_EQ(loaded.size(), links);
    EXPECT_THAT(direct, Contains(m_route.GetLinkIndex(loaded.front().link)));
    kept.Seek(4, z48PStream::Begin);  // where no count is
    // A load that fails has to leave the links of the one before in place.
    EXPECT_FALSE(m_traffic.tmc.LoadUserLinks(kept));
    EXPECT_EQ(loaded.size(), links);
}

// The sample's motorway links have the numbers from 1 on, in the negative direction.
TEST_F(Traffic, MessagesAreMatchedByTheNumbersOfTheirPlaces) {
    TTrafficMessage message;
    message.country = 9;
    message.direction = -1;
    message.category = 3;
    message.speedEffect = 50;
    message.locations = {2, 3, 4};
    message.segment = u"Nord";
    message.text = u"Stau";
    TTrafficMessage elsewhere = message;
    // No link of the sample matches these numbers, so this message is received and logged but
    // doesn't become active.
    elsewhere.locations = {60000, 60001};
    m_traffic.messages = {message, elsewhere};

    TestProgress progress;
    m_traffic.tmc.SetProgressListener(&progress);
    m_traffic.tmc.DoTMCDownload(GetTownPlace({0, 0}), true);
    // Each message moves the progress on by 30, but none is shown before OnExtrasComplete.
    m_traffic.listener->OnExtrasMessage(0);
    m_traffic.listener->OnExtrasMessage(1);
    EXPECT_EQ(m_traffic.tmc.GetShownCount(ETmcSet::Server), 0) << "while it is busy";
    m_traffic.listener->OnExtrasComplete(2);
    EXPECT_EQ(progress.Take(), "start 0; progress 30; progress 60; complete 0 -; ");
    EXPECT_EQ(m_map.last, "673 Nord\nStau");

    const ITmcData::TMessage shown = m_traffic.tmc.GetShownMessage(ETmcSet::Server, 0);
    EXPECT_TRUE(shown.isActive && shown.hasLinks);
    EXPECT_FALSE(m_traffic.tmc.GetShownMessage(ETmcSet::Server, 1).isActive);
    // Only two messages came, so 2 is past the end; the answer is an inactive message, just as for
    // the unmatched one.
    EXPECT_FALSE(m_traffic.tmc.GetShownMessage(ETmcSet::Server, 2).isActive);
    EXPECT_TRUE(shown.box.Contains(m_traffic.tmc.GetStore().Find(ETmcSet::Server, 0)->message.position) ||
                shown.box.IsDegenerate());

    m_traffic.tmc.SaveToLog();
    EXPECT_EQ(m_log.Count("------------ m_dqTmcData ------------"), 1u);
    EXPECT_EQ(m_log.Count("Index\t\t : "), 2u);

    // Filled in index order, so place number n is motorways[n - 1]: places 2 and 3 are
    // motorways[1] and motorways[2].
    std::vector<int32_t> motorways, blocked;
    for (int32_t i = 0; i < std::ssize(m_route.files.region.links); ++i) {
        if (m_route.files.region.links[i].roadClass == SampleLink::Motorway) motorways.push_back(i);
    }
    for (const TTmcLink& link : m_traffic.tmc.GetStore().Get(ETmcSet::Server).links) {
        blocked.push_back(m_route.GetLinkIndex(link.link));
    }
    EXPECT_THAT(blocked, ElementsAre(motorways[1], motorways[2]));  // the last place only tells where it ends
    z48std::vector<TRoadBlockItem> links;
    EXPECT_TRUE(m_traffic.tmc.GetMessageLinks(ETmcSet::Server, 0, links));
    EXPECT_EQ(links.size(), 2u);
    const TRoadBlock* const block = m_traffic.tmc.GetBlocks().FindBlock(m_route.GetLinkRef(motorways[1]));
    ASSERT_TRUE(block);
    // The speedEffect of 50 has become a factor of 0.5.
    EXPECT_EQ(block->reduceFactor, 0.5f);
    EXPECT_EQ(m_traffic.tmc.GetBlocks().FindMessage(*block)->text.View(), u"Stau");
}

TEST_F(Traffic, EachDownloadEndsOnce) {
    TestProgress progress;
    m_traffic.tmc.SetProgressListener(&progress);
    m_map.told.clear();
    m_traffic.tmc.DoTMCDownload(GetTownPlace({0, 0}), true);
    // The first download is still running, so this call is dropped: asked and the progress each
    // show a single start.
    m_traffic.tmc.DoTMCDownload(GetTownPlace({0, 0}), true);
    EXPECT_EQ(m_traffic.asked, "radius 100000; start; ");
    const recti& box = m_traffic.area.box;
    // The sum of two edges is twice the centre, and the box is ten times finer than town places,
    // hence 20: edges 900 and 1100 give 100. The sum is taken in 64 bits because two int32_t could
    // overflow.
    EXPECT_NEAR((int64_t{box.minX} + box.maxX) / 20, GetTownPlace({0, 0}).x, 2);
    EXPECT_NEAR((int64_t{box.minY} + box.maxY) / 20, GetTownPlace({0, 0}).y, 2);
    m_traffic.tmc.CancelDownload();
    // Nothing is running any more, so no second end may be reported.
    m_traffic.tmc.CancelDownload();
    EXPECT_EQ(progress.Take(), "start 0; complete -3 -; ");
    EXPECT_EQ(m_map.told, "35");  // started, failed

    m_traffic.tmc.DoTMCDownload(GetTownPlace({0, 0}), false);
    // Emptied after the start, so that only the error is checked: the progress listener gets its
    // code, while the observer hears nothing.
    m_map.told.clear();
    m_traffic.listener->OnExtrasError(400);
    EXPECT_EQ(progress.Take(), "start 0; complete 400 -; ");
    EXPECT_EQ(m_map.told, "");
    EXPECT_FALSE(m_traffic.tmc.IsBusy());

    {
        TestProgress own;
        // A listener passed along gets the progress of this one download in place of the listener
        // set before. It is destroyed at the end of the block, so the next download must not reach
        // for it.
        m_traffic.tmc.DoTMCDownload(GetTownPlace({0, 0}), false, &own);
        m_traffic.listener->OnExtrasComplete(0);
        EXPECT_EQ(own.Take(), "start 0; complete 0 -; ");
        EXPECT_EQ(progress.Take(), "");
    }
    m_traffic.tmc.DoTMCDownload(GetTownPlace({0, 0}), false);
    m_traffic.listener->OnExtrasComplete(0);
    EXPECT_EQ(progress.Take(), "start 0; complete 0 -; ");
}

// A server that is out of reach opens no road.
TEST_F(Traffic, AClosureHoldsUntilOtherMessagesHaveCome) {
    constexpr int64_t kHour = 60 * 60 * 1000;
    TestHost host;
    const std::vector<int32_t> direct = Drive();
    const int32_t closed = direct[direct.size() / 2];
    // Starts a download and delivers its data but leaves it open; the caller decides with
    // OnExtrasComplete or OnExtrasError what becomes of it. Writing leaves the stream at its end,
    // so it is moved back to the body, which is all the listener takes.
    const auto receive = [&](const TTmcContent& content) {
        z48PBinMem data;
        data.Create(0, true);
        EXPECT_TRUE(WriteTmcContent(data, content, {}));
        constexpr uint32_t kPiece = 5;  // its length and flags
        m_traffic.tmc.DoTMCDownload(GetTownPlace({0, 0}), false);
        EXPECT_TRUE(data.Seek(kPiece, z48PStream::Begin) && m_traffic.listener->OnExtrasData(data, true));
    };
    const auto isClosed = [&] { return m_traffic.tmc.GetBlocks().FindBlock(m_route.GetLinkRef(closed)) != nullptr; };
    const TTmcContent closure{.blocks = {TestTraffic::Close(m_route.GetLinkRef(closed))}};
    receive(closure);
    EXPECT_FALSE(isClosed()) << "there may be more to come";
    m_traffic.listener->OnExtrasComplete(0);
    EXPECT_TRUE(isClosed());

    // Empty content takes the closure away only once its download is complete. Neither its data
    // alone nor a download that ends in an error opens the road.
    receive({});
    EXPECT_TRUE(isClosed());
    EXPECT_THAT(Drive(), Not(Contains(closed)));
    m_traffic.listener->OnExtrasError(-22);
    EXPECT_TRUE(isClosed());
    receive({});
    m_traffic.listener->OnExtrasComplete(0);
    EXPECT_FALSE(isClosed());

    receive(closure);
    m_traffic.listener->OnExtrasComplete(0);
    // The closure outlasts the first hour but not the second. Nothing is downloaded in between, so
    // time alone ends it, and that counts as one change.
    host.Tick(kHour);
    EXPECT_TRUE(isClosed());
    const int32_t changes = m_traffic.changes;
    host.Tick(kHour);
    EXPECT_FALSE(isClosed()) << "nobody knows by now";
    EXPECT_EQ(m_traffic.changes, changes + 1);
}

TEST_F(Traffic, WhatWasAskedForAnotherMapBlocksNoRoad) {
    z48PBinMem data;
    data.Create(0, true);
    const TTmcContent closure{.blocks = {TestTraffic::Close(m_route.GetLinkRef(1))}};
    ASSERT_TRUE(WriteTmcContent(data, closure, {}) && data.Seek(5, z48PStream::Begin));
    TestProgress progress;
    m_traffic.tmc.DoTMCDownload(GetTownPlace({0, 0}), false, &progress);
    // Comes while the download is running. Data delivered afterwards is still answered with true
    // but leaves no block, and the progress ends just once, with -1.
    ASSERT_TRUE(m_traffic.tmc.Init(&m_traffic, nullptr, nullptr));
    EXPECT_TRUE(m_traffic.listener->OnExtrasData(data, true));
    m_traffic.listener->OnExtrasComplete(0);
    EXPECT_EQ(progress.Take(), "start 0; complete -1 -; ");
    EXPECT_TRUE(m_traffic.tmc.GetBlocks().GetTmcBlocks().empty());
}

TEST_F(Traffic, TheUserBlocksARoadWhereTheTrafficIsSlow) {
    const std::vector<int32_t> direct = Drive();
    const auto first = static_cast<int32_t>(direct.size()) / 2;
    const int32_t slow = direct[direct.size() - 1 - static_cast<size_t>(first)];
    const TLinkRef link = m_route.GetLinkRef(slow);
    // message is an index into content.messages, so 0 needs the one message added below. A factor
    // of 0.9 is too mild to change the route, as the next Drive confirms.
    TTmcContent content{.blocks = {{.link = link, .reduceFactor = 0.9f, .uniqueId = 1, .message = 0}}};
    content.messages.resize(1);
    ASSERT_TRUE(m_traffic.Load(content));
    ASSERT_EQ(Drive(), direct);
    m_traffic.place = {first, 20};
    ASSERT_EQ(m_traffic.tmc.AddUserRoadBlock(300, -1, nullptr), TAffectResults::Added);
    // The server's block already covers this link. The user's has to take precedence over it, or
    // the road would only count as slow and still be driven.
    EXPECT_TRUE(m_traffic.tmc.GetBlocks().FindBlock(link)->IsOfUser());
    EXPECT_THAT(Drive(), Not(Contains(slow)));
}

TEST_F(Traffic, ConcurrentMessagesComeAndGoWhileARouteIsCalculated) {
    const std::vector<int32_t> direct = Drive();
    TTmcContent content;
    // Closing the whole direct way makes the changing content matter to the very links the
    // calculation wants.
    for (const int32_t link : direct) content.blocks.push_back(TestTraffic::Close(m_route.GetLinkRef(link)));
    content.messages.resize(3);
    for (int32_t i = 0; i < 5; ++i) {
        // Without this, a round could be answered from what the one before had cached.
        CRoutingEngine::ResetRouteCache();
        ASSERT_TRUE(m_route.engine->StartRouteComputing(nullptr, false));
        // The engine calculates while this loop swaps the content under it. Which state it meets
        // is a matter of timing, so the route isn't compared; it only has to finish without an
        // error.
        while (m_route.engine->IsComputing()) {
            m_traffic.tmc.ClearTmcData();
            ASSERT_TRUE(m_traffic.Load(content));
        }
        EXPECT_EQ(m_route.engine->GetComputeResult(), TAlgErrors::None);
    }
}

}  // namespace
