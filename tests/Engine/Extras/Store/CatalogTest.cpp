// Browsing the store.
#include <filesystem>

#include "Engine/ApiImpl/Values/ListImpl.h"
#include "Platform/Internet/HttpEngine.h"
#include "tests/Engine/Extras/Store/TestStore.h"
#include "tests/support/HeapRefusal.h"

namespace {

using namespace z48Api;
using z48ApiImpl::CStringImpl;

class CatalogConcurrent : public PlatformTest {
protected:
    TestStore m_test;
    // Asks the store each time instead of keeping a reference, because tests destroy the store
    // while the fixture lives on.
    CContentStoreCatalog& GetCatalog() { return m_test.store->GetCatalog(); }
};

}  // namespace

TEST_F(CatalogConcurrent, IsWalkedLevelByLevel) {
    EXPECT_EQ(m_test.OpenType(ERoadMap), KSessionClosed);
    EXPECT_EQ(m_test.Open(), 0);
    EXPECT_EQ(m_test.OpenType(ERoadMap), 0);
    EXPECT_EQ(m_test.GetLevel(), "Schweiz; ");
    EXPECT_TRUE(GetCatalog().IsRootCatalog());
    // The level has one entry, so 1 is the first index beyond it.
    EXPECT_EQ(m_test.OpenFolder(1), KOutOfRange);
    EXPECT_EQ(m_test.OpenFolder(0), 0);
    EXPECT_EQ(m_test.GetLevel(), "Wallern; ");
    EXPECT_FALSE(GetCatalog().IsRootCatalog());
    EXPECT_EQ(m_test.OpenFolder(0), KBadArgument) << "no folder";
    // Empties the list, so that the check below sees only what going back has asked for.
    m_test.server.TakeRequests();

    // What was seen once is known.
    EXPECT_EQ(m_test.Wait(GetCatalog().AsyncOpenParentCatalog(&m_test.progress)), 0);
    EXPECT_EQ(m_test.GetLevel(), "Schweiz; ");
    // The root has no parent, and the failed call must not change the level.
    EXPECT_EQ(GetCatalog().AsyncOpenParentCatalog(&m_test.progress), KBadArgument);
    EXPECT_EQ(m_test.server.TakeRequests(), "");

    m_test.store->CloseContentStore();
    EXPECT_EQ(GetCatalog().GetCount(), 0);
    EXPECT_FALSE(GetCatalog().IsCatalogOpen());
    // A map's key has its id in the upper half and here zone 0 in the lower. The braces make the
    // id 64 bits wide before it is shifted.
    EXPECT_EQ(m_test.store->GetDetailedItem(int64_t{StoreServer::kMap} << 32), nullptr);
}

TEST_F(CatalogConcurrent, WithoutMemoryForARequestTheLevelStays) {
    ASSERT_EQ(m_test.Open(), 0);
    ASSERT_EQ(m_test.OpenType(ERoadMap), 0);
    // Starts to open the first folder with only so many allocations granted. Lack of memory may
    // show as a code or as an exception, and both come out as KOutOfMemory. The refusal ends with
    // the try block, so the checks outside have memory again.
    const auto open = [&](int64_t granted) {
        try {
            const HeapRefusal refusal(granted);
            return GetCatalog().AsyncOpenCatalog(0, &m_test.progress);
        } catch (const std::bad_alloc&) {
            return KOutOfMemory;
        }
    };
    EApiResult code = KOutOfMemory;
    // One more allocation is granted each time, so every allocation on the way is once the one
    // that fails, until the request gets through. After each failure the catalog must be as
    // before, or the next try would start from another level.
    for (int64_t granted = 0; (code = open(granted)) == KOutOfMemory; ++granted) {
        ASSERT_TRUE(GetCatalog().IsRootCatalog()) << granted;
        ASSERT_EQ(m_test.GetLevel(), "Schweiz; ") << granted;
    }
    EXPECT_EQ(m_test.Wait(code), 0);
    EXPECT_FALSE(GetCatalog().IsRootCatalog());
}

TEST_F(CatalogConcurrent, AfterARequestThatHasFailedTheUserIsWhereHeWas) {
    ASSERT_EQ(m_test.Open(), 0);
    ASSERT_EQ(m_test.OpenType(ERoadMap), 0);
    // Without memory for what the store has answered.
    int32_t code = KOutOfMemory;
    for (int64_t granted = 0; code == KOutOfMemory; ++granted) {
        // Keeps the loop from running for ever if the request never succeeds.
        ASSERT_LT(granted, 10'000);
        ASSERT_EQ(GetCatalog().AsyncOpenCatalog(0, &m_test.progress), KNoError);
        // While a request is under way no level is shown; the old one comes back if it fails.
        EXPECT_EQ(m_test.GetLevel(), "");
        {
            // Set up only after the request has begun, so the shortage hits the handling of the
            // reply.
            const HeapRefusal refusal(granted);
            code = m_test.Wait(KNoError);
        }
        ASSERT_EQ(m_test.GetLevel(), code ? "Schweiz; " : "Wallern; ") << granted;
        ASSERT_EQ(GetCatalog().IsRootCatalog(), code != KNoError) << granted;
    }
    EXPECT_EQ(code, KNoError);

    m_test.server.GetPeer().Answer("/zv48_services/rsrv.php", {.status = 500});
    EXPECT_EQ(m_test.OpenType(EHumanVoice), KNotAvailable);
    EXPECT_EQ(m_test.GetLevel(), "Wallern; ");
    // The script still answers with 500, so the way back can only come from the levels already
    // seen.
    EXPECT_EQ(m_test.Wait(GetCatalog().AsyncOpenParentCatalog(&m_test.progress)), 0);
    EXPECT_EQ(m_test.GetLevel(), "Schweiz; ");
}

TEST_F(CatalogConcurrent, IsSearched) {
    ASSERT_EQ(m_test.Open(), 0);
    ASSERT_EQ(m_test.OpenType(EHumanVoice), 0);
    m_test.server.TakeRequests();
    // An empty country is left out of the request, as the first of the recorded searches shows.
    const auto search = [&](const char16_t* country, const char16_t* word) {
        return m_test.Wait(
            GetCatalog().AsyncSearchCatalog(EHumanVoice, CStringImpl(country), CStringImpl(word), &m_test.progress));
    };
    // The word holds a blank, = and &, which would add fields to the request if it were not sent
    // as hex.
    EXPECT_EQ(search(u"", u"Mü sid=1&x"), 0);
    EXPECT_EQ(m_test.GetLevel(), "");
    EXPECT_EQ(search(u"AUT", u"Deu"), 0);
    EXPECT_EQ(m_test.GetLevel(), "Deutsch; ");
    // The country is sent as plain text, so one with a blank in it is refused and no request goes
    // out: the list below has none for it.
    EXPECT_EQ(search(u"AUT parent=1", u""), KBadArgument);
    EXPECT_EQ(m_test.Wait(GetCatalog().AsyncSearchRelatedProducts(*GetCatalog().GetItem(0), &m_test.progress)), 0);
    EXPECT_EQ(m_test.server.TakeRequests(),
              "SEARCH service_type=9 word_search=0x4dc3bc207369643d312678; "
              "SEARCH service_type=9 iso3=AUT word_search=0x446575; "
              "SEARCH service_type=9 zone_id=0; ");
    // The search is one level, and back leads to where it began.
    EXPECT_EQ(m_test.Wait(GetCatalog().AsyncOpenParentCatalog(&m_test.progress)), 0);
    EXPECT_EQ(m_test.GetLevel(), "Deutsch; ");
    // The search for AUT had listed the same name, so only this tells that the level is the root
    // again and not a result.
    EXPECT_TRUE(GetCatalog().IsRootCatalog());

    z48ApiImpl::CListImpl<IString, CStringImpl> zones;
    zones.Add(CStringImpl(u"a"));
    zones.Add(CStringImpl(u"b"));
    EXPECT_EQ(m_test.Wait(GetCatalog().AsyncOpenTravelGuideCatalog(zones, &m_test.progress)), 0);
    EXPECT_EQ(m_test.Wait(GetCatalog().AsyncOpenTrafficCatalog(zones, &m_test.progress)), 0);
    // The zones are joined by a semicolon and sent as hex: 61 3b 62 is a;b.
    EXPECT_EQ(m_test.server.TakeRequests(), "GL parent=12 map_zones=0x613b62; GL parent=4 map_zones=0x613b62; ");
}

TEST_F(CatalogConcurrent, TheShopMayTellItsCustomersApart) {
    EXPECT_EQ(m_test.store->SetCustom(7), 0);
    EXPECT_EQ(m_test.Open(), 0);
    // The value goes out with SETUP when the session begins, so it cannot change while one is
    // open.
    EXPECT_EQ(m_test.store->SetCustom(0), KInUse);
    EXPECT_EQ(m_test.server.TakeRequests(), "SETUP custom=7; ");
    m_test.store->CloseContentStore();
    EXPECT_EQ(m_test.store->SetCustom(0), 0);
}

TEST_F(CatalogConcurrent, LevelsAreKeptUntilTheStoreHasOtherOnes) {
    ASSERT_EQ(m_test.Open(), 0);
    ASSERT_EQ(m_test.OpenType(ERoadMap), 0);
    ASSERT_EQ(m_test.OpenType(EHumanVoice), 0);
    // Adds a folder to one of the two levels that are kept; the other stays right.
    m_test.server.Sell({.id = 5, .folder = StoreServer::kVoiceRoot, .name = "More"});
    m_test.Restart();
    m_test.server.TakeRequests();
    ASSERT_EQ(m_test.Open(), 0);
    ASSERT_EQ(m_test.OpenType(ERoadMap), 0);
    EXPECT_EQ(m_test.GetLevel(), "Schweiz; ");
    ASSERT_EQ(m_test.OpenType(EHumanVoice), 0);
    EXPECT_EQ(m_test.GetLevel(), "More; Deutsch; ");
    const std::string requests = m_test.server.TakeRequests();
    // SETUP names the levels kept from before, in no fixed order. Afterwards only level 8 is
    // listed again, while level 1 comes from its file.
    EXPECT_TRUE(requests == "SETUP catalog_shop_ids=1;8; GL parent=8; " ||
                requests == "SETUP catalog_shop_ids=8;1; GL parent=8; ")
        << requests;
}

TEST_F(CatalogConcurrent, ADamagedLevelIsListedAgain) {
    ASSERT_EQ(m_test.Open(), 0);
    ASSERT_EQ(m_test.OpenType(ERoadMap), 0);
    const std::string file = m_test.owner.folder / "Data/Temporary/1.cat";
    const std::string whole = ReadFile(file);
    const size_t record = whole.find("id=");
    // The whole file comes first and must lead to no request, which proves that the others are
    // listed again because of their damage. They are a cut end, 20 zeros over the start of a
    // record, four bytes of 0xFF within it, and a field name that is wrong although the length is
    // right.
    const std::string cases[] = {
        whole, whole.substr(0, whole.size() - 5), std::string(whole).replace(record, 20, 20, '\0'),
        std::string(whole).replace(record + 30, 4, 4, '\xFF'), std::string(whole).replace(record, 3, "iq=")};
    for (const std::string& bytes : cases) {
        WriteFile(file, bytes);
        // The restart comes after the file is changed, so that the level is read from the disk and
        // not from memory.
        m_test.Restart();
        ASSERT_EQ(m_test.Open(), 0);
        // Drops the SETUP request, which is sent whether the file is good or not.
        m_test.server.TakeRequests();
        ASSERT_EQ(m_test.OpenType(ERoadMap), 0);
        EXPECT_EQ(m_test.GetLevel(), "Schweiz; ");
        EXPECT_EQ(m_test.server.TakeRequests(), bytes == whole ? "" : "GL parent=1; ");
    }
}

TEST_F(CatalogConcurrent, ALevelThatThereIsNoMemoryForStays) {
    ASSERT_EQ(m_test.Open(), 0);
    ASSERT_EQ(m_test.OpenType(ERoadMap), 0);
    const std::string folder = m_test.owner.folder / "Data/Temporary/";
    // Made before any allocation is refused, so that only the two calls in the loop are put to the
    // test.
    const CLevelFiles files(z48PWString(z48PATextRef(folder)), "");
    bool isRefused = true;
    for (int64_t granted = 0; isRefused; ++granted) {
        // Refuses one allocation after the granted ones and tells whether it came to that. Once
        // granted exceeds what the two calls need, nothing is refused and the loop ends.
        isRefused = RefuseOne(granted, [&] {
            z48PAString request;
            files.AppendCatalogParams(request);
            files.LoadAllLevels();
        });
        // A damaged file may be given up, but running out of memory says nothing about the file,
        // so it must not be deleted for that.
        ASSERT_TRUE(std::filesystem::exists(folder + "1.cat")) << granted;
    }
}

// The user need not wait for it.
TEST_F(CatalogConcurrent, AServerThatDoesNotAnswerHoldsNobodyUp) {
    ASSERT_EQ(m_test.Open(), 0);
    HttpPeer& peer = m_test.server.GetPeer();
    // Stopping after 0 bytes and then hanging leaves the client with an open connection and no
    // answer.
    HttpPeer::Response level{.body = "ok\nid=1 type=0 zone_id=0 drm_type=0 name=x", .stopAfter = 0};
    level.stop = HttpPeer::EStop::Hang;
    peer.Answer("/zv48_services/rsrv.php", level);
    const size_t asked = peer.Requests().size();
    EXPECT_EQ(GetCatalog().CancelOpenCatalog(&m_test.progress), KNotFound);
    ASSERT_EQ(GetCatalog().AsyncOpenCatalogType(ERoadMap, &m_test.progress, nullptr), KNoError);
    // The number counts all requests since the peer began. Waiting for one more makes sure that
    // the cancel meets a request that has reached the server.
    EXPECT_TRUE(peer.WaitForRequests(asked + 1));
    TestProgress other;
    // A request can be cancelled only with the progress object it was started with.
    EXPECT_EQ(GetCatalog().CancelOpenCatalog(&other), KBadArgument);
    EXPECT_EQ(GetCatalog().CancelOpenCatalog(&m_test.progress), KNoError);
    // Cancel itself succeeds; that the request has ended is told separately, by a completion with
    // KCancelled.
    EXPECT_EQ(m_test.Wait(KNoError), KCancelled);
    // The reply is now sent whole, so the hanging no longer takes effect.
    level.stopAfter = std::string::npos;
    peer.Answer("/zv48_services/rsrv.php", level);
    EXPECT_EQ(m_test.OpenType(ERoadMap), 0);
    EXPECT_EQ(m_test.GetLevel(), "x; ");
}

TEST_F(CatalogConcurrent, AReplyThatIsNoneIsAFailure) {
    HttpPeer& peer = m_test.server.GetPeer();
    constexpr char kScript[] = "/zv48_services/rsrv.php";
    ASSERT_EQ(m_test.Open(), 0);
    const struct {
        HttpPeer::Response response;
        int32_t code;
    } cases[] = {
        {{.status = 500, .body = "ok\n"}, KNotAvailable},
        {{.body = "<html>Log in to the hotel's network</html>"}, KNotAvailable},
        {{.body = ""}, KNotAvailable},
        {{.body = "ok\nid=1 type=0 zone_id=0 drm_type=0 name=x\n", .stopAfter = 20}, KFailed},
    };
    for (const auto& [response, code] : cases) {
        peer.Answer(kScript, response);
        EXPECT_EQ(m_test.OpenType(ERoadMap), code) << response.body;
        EXPECT_FALSE(GetCatalog().IsCatalogOpen());
        EXPECT_EQ(m_test.GetLevel(), "");
    }
    // Nothing of it was kept for later.
    peer.Answer(kScript, {.body = "ok\nid=1 type=0 zone_id=0 drm_type=0 name=x"});
    // Had a failed reply been stored as an empty level, this would show nothing instead of x.
    EXPECT_EQ(m_test.OpenType(ERoadMap), 0);
    EXPECT_EQ(m_test.GetLevel(), "x; ");

    m_test.store->CloseContentStore();
    // The script now answers SETUP with a list of entries too, so the store stays closed.
    EXPECT_EQ(m_test.Open(), KNotAvailable) << "no session";
    EXPECT_FALSE(m_test.store->IsOpen());
}

TEST_F(CatalogConcurrent, ServersAreKnownByTheirCertificate) {
    TestStore secure(HttpPeer::EKind::Tls);
    EXPECT_EQ(secure.Open(), KFailed);
    secure.server.WriteCertificate(secure.owner.folder / "trusted.pem");
    // Called on the engine and not on this store, so it holds for connections made from here on.
    // The same store then opens without being made anew.
    HttpEngine::SetCertificateBundle(secure.owner.folder / "trusted.pem");
    EXPECT_EQ(secure.Open(), 0);
}

TEST_F(CatalogConcurrent, EndsAtAnyMomentAndFromInsideACallback) {
    TestProgress browsing;
    const auto act = [&](int what) {
        if (what == 0) m_test.store->CloseContentStore();
        if (what == 1) GetCatalog().CancelOpenCatalog(&browsing);
        if (what == 2) m_test.store->AsyncOpenContentStore(&browsing);
        if (what == 3) GetCatalog().AsyncOpenCatalogType(EHumanVoice, &browsing, nullptr);
    };
    // The wait grows from 0 to 3.1 ms, so the action meets the request at different stages. Odd
    // rounds act from outside, even ones from inside a callback, and round / 2 % 4 chooses what is
    // done: rounds 6 and 7 open another type, 8 and 9 close the store. Codes are not checked, as
    // they depend on how far the request has come.
    for (int round = 0; round < 32; ++round) {
        m_test.store->CloseContentStore();
        ASSERT_EQ(m_test.Open(), 0);
        GetCatalog().AsyncOpenCatalogType(ERoadMap, &browsing, nullptr);
        std::this_thread::sleep_for(std::chrono::microseconds(100 * round));
        if (round % 2) {
            act(round / 2 % 4);
        } else {
            browsing.action = [&] { act(round / 2 % 4); };
        }
        for (int i = 0; i < 20; ++i) {
            std::this_thread::sleep_for(std::chrono::microseconds(200));
            m_test.host.Tick(200);
        }
        // The action reads round by reference, and closing the store at the top of the next round
        // must not set it off again.
        browsing.action = nullptr;
    }
    GetCatalog().AsyncOpenCatalogType(ERoadMap, &browsing, nullptr);
    // The store is destroyed with a request under way. It has to go here, because browsing is
    // local and would otherwise be gone before the store that reports to it.
    m_test.store.reset();
}

TEST_F(CatalogConcurrent, CountsWhatIsNewer) {
    ASSERT_EQ(m_test.Open(), 0);
    EXPECT_EQ(m_test.Wait(m_test.store->AsyncCheckUpdates(&m_test.progress)), 0) << "nothing is installed";
    ASSERT_EQ(m_test.Download(StoreServer::kVoice), 0);
    ASSERT_EQ(m_test.Download(StoreServer::kColors), 0);
    StoreProduct voice = m_test.server.Get(StoreServer::kVoice);
    ++voice.minor;
    // Only the version on offer is raised. The bytes need no new header, since nothing is
    // downloaded afterwards.
    m_test.server.Sell(voice);
    m_test.server.TakeRequests();
    EXPECT_EQ(m_test.Wait(m_test.store->AsyncCheckUpdates(&m_test.progress)), 0);
    // One request asks about all that is installed.
    EXPECT_EQ(m_test.server.TakeRequests(), "GUIDS ids=22;31; ");
    const auto count = [&](int32_t id) { return m_test.store->GetItems().Find(id)->GetFirstCount(); };
    EXPECT_EQ(count(StoreServer::kVoice), 1);
    // The folder counts what is newer inside it, so the voice shows up there as well.
    EXPECT_EQ(count(StoreServer::kVoiceRoot), 1);
    EXPECT_EQ(count(StoreServer::kColors), 0);
}
