#include "Engine/GoogleSearch/GoogleLocalSearch.h"

#include "Engine/Api/LandmarkStore.h"
#include "Engine/ApiImpl/Values/LandmarkCategoryImpl.h"
#include "tests/support/Engine/TestSearching.h"
#include "tests/support/Engine/TestWebServices.h"

namespace {

constexpr char kPath[] = "/gls/get.php";
constexpr char kReply[] =
    "title\tCafé Blau\nlat\t46.861\nlng\t7.201\nstreet_address\tSeegasse 1\ncity\tWallern\ncountry\tCH\nregion\tx\n\n"
    "title\tNowhere\nlat\t46.861\n\n"
    "title\tBar Rot\nlng\t7.202\nlat\t46.862\n\n"
    "title\tCut off\nlat\t46\nlng\t7\n";

class LocalSearchConcurrent : public testing::Test, protected ISearchListener {
protected:
    LocalSearchConcurrent() { m_web.server.Answer(kPath, {.body = kReply}); }

    void OnSearchableFinished(ISearchable& searchable) override {
        EXPECT_EQ(&searchable, &m_search);
        ++m_ends;
    }
    // "error count"
    std::string Wait() {
        EXPECT_TRUE(m_web.Wait([&] { return m_ends > 0; }));
        EXPECT_EQ(std::exchange(m_ends, 0), 1);
        return std::to_string(static_cast<int32_t>(m_search.GetError())) + ' ' +
               std::to_string(m_search.GetResultSource().GetCount());
    }
    std::string Search(const char16_t* text) {
        m_search.AsyncSearchText(z48ApiImpl::CStringImpl(text), this);
        return Wait();
    }
    std::string GetQuery() const { return m_web.server.Requests().back().query; }

    TestWebServices m_web;
    CGoogleLocalSearch m_search{m_web.phone.GetEngine()};
    int m_ends = 0;
};

}  // namespace

TEST_F(LocalSearchConcurrent, AsksTheServiceForPlaces) {
    m_search.SetMaxDistance(0);
    m_search.SetMaxResults(0);
    EXPECT_EQ(Search(u"café & bar=#1"), "0 2");
    EXPECT_EQ(GetQuery().find("ver=1&format=m2&devid="), 0u);
    EXPECT_NE(GetQuery().find("&q=caf%C3%A9%20%26%20bar%3D%231&radius=100&max_res=40&lang="), std::string::npos);

    z48ApiImpl::CLandmarkImpl cafe;
    ASSERT_TRUE(m_search.GetResultSource().FillResult(0, cafe, ISearchResultSource::kAllFields));
    EXPECT_EQ(cafe.GetName().Text(), u"Café Blau");
    EXPECT_EQ(cafe.GetIcon().GetId(), 105);
    EXPECT_EQ(cafe.GetMapPosition(), vec2i(720100, 4686100));
    EXPECT_EQ(cafe.GetAddressInfo().GetField(z48Api::IAddressInfo::Street).Text(), u"Seegasse 1");

    // A position holds for later searches, too.
    m_search.AsyncSearchAround({720000, 4686000}, this, nullptr);
    EXPECT_EQ(Wait(), "0 2");
    EXPECT_EQ(Search(u"x"), "0 2");
    EXPECT_NE(GetQuery().find("&max_res=40&pos=46.860000,7.200000&lang="), std::string::npos) << GetQuery();
}

TEST_F(LocalSearchConcurrent, EndsWithTheReason) {
    m_web.server.Answer(kPath, {.body = std::string(kReply) + "a\tb\tc\n"});
    EXPECT_EQ(Search(u"x"), "12 0");
    m_web.server.Answer(kPath, {.status = 404, .body = kReply});
    EXPECT_EQ(Search(u"x"), "12 0");
    m_web.server.Answer(kPath, {.body = kReply, .stopAfter = 9});
    EXPECT_EQ(Search(u"x"), "12 0");

    m_web.Trust(false);
    EXPECT_EQ(Search(u"x"), "12 0") << "nobody knows this server";
    m_web.Trust(true);

    m_web.server.Answer(kPath, {.body = kReply, .stopAfter = 9, .stop = HttpPeer::EStop::Hang});
    const z48ApiImpl::CStringImpl text(u"x");
    m_search.AsyncSearchText(text, this);
    EXPECT_FALSE(m_search.IsFinished());
    m_search.AsyncSearchText(text, this);
    EXPECT_EQ(Wait(), "12 0") << "a second search ends both";
    m_search.AsyncSearchText(text, this);
    m_search.Cancel(TAlgErrors::TimedOut);
    EXPECT_EQ(Wait(), "14 0");
    m_search.AsyncSearchText(text, this);
}  // and goes while one runs

// Who chooses its store gets the places of the service among the others.
TEST(LocalSearch, IsPartOfASearch) {
    TestWebServices web;
    web.server.Answer(kPath, {.body = kReply});
    z48Api::ILandmarkStoreManager& stores = *web.phone.GetEngine().GetLandmarkStoreManager();
    z48Api::ILandmarkStore* const store = stores.GetLandmarkStore(stores.GetLocalSearchStoreId());
    ASSERT_TRUE(store);
    z48ApiImpl::CLandmarkCategoryImpl category;
    EXPECT_EQ(store->GetCategory(category, 0), z48Api::KNoError);
    EXPECT_GT(category.GetName().GetLength(), 0);
    EXPECT_EQ(category.GetIcon()->GetId(), 105);
    stores.ReleaseLandmarkStore(store);

    TestSearching searching(web.phone);
    searching.preferences.GetStoreSelection().AddStore(stores.GetLocalSearchStoreId());
    EXPECT_EQ(searching.Find("hotel krone"), z48Api::KNoError);
    const std::vector<std::string> names = searching.GetNames();
    for (const char* name : {"Hotel Krone", "Café Blau", "Bar Rot"}) {
        EXPECT_EQ(std::ranges::count(names, name), 1) << name;
    }

    // What the map has found doesn't depend on the service.
    web.server.Answer(kPath, {.status = 404});
    EXPECT_EQ(searching.Find("hotel krone"), z48Api::KNoError);
    EXPECT_EQ(searching.GetNames(), std::vector<std::string>{"Hotel Krone"});

    web.server.Answer(kPath, {.body = "x", .stopAfter = 0, .stop = HttpPeer::EStop::Hang});
    searching.preferences.SetNumberB(2000);
    ASSERT_EQ(searching.Request("hotel krone"), z48Api::KNoError);
    EXPECT_TRUE(web.Wait([&] { return searching.GetPercent() == 100; }));
    while (searching.isRunning) {  // which leaves the map's thread half a second to end
        std::this_thread::sleep_for(std::chrono::microseconds(200));
        web.phone.Tick(1000);
    }
    EXPECT_EQ(searching.ends.back(), z48Api::KNoError);
    EXPECT_EQ(searching.GetNames(), std::vector<std::string>{"Hotel Krone"});

    // Alone it counts.
    web.server.Answer(kPath, {.status = 404});
    searching.preferences.GetStoreSelection().RemoveStore(TestSearching::kPois);
    searching.preferences.SetSwitchB(false);
    searching.preferences.SetSwitchG(false);
    EXPECT_EQ(searching.Find("hotel krone"), z48Api::KFailed);
}
