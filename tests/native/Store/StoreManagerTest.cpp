// How requests to the store go on, and what Java hears of them, whatever the store answers.
#include "native/Store/StoreManager.h"

#include <functional>
#include <regex>

#include "native/Store/InstalledContent.h"
#include "native/Store/Kinds/CatalogListeners.h"
#include "native/Store/Kinds/ItemListeners.h"
#include "tests/native/Store/FakeStore.h"
#include "tests/support/native/JavaPhone.h"

namespace {

using namespace z48Api;

// The manager works on the fake store instead of the engine's. A test sends commands as Java
// would, moves the store on with Tick or EndDownload and then reads which calls Java got.
class StoreBridge : public JavaPhone {
protected:
    // The command numbers that Act puts into the bundle.
    static constexpr int32_t kDownload = 101, kCancel = 102, kGetRelated = 108, kPreview = 109, kPause = 110,
                             kDelete = 201;

    // The base comes first, because the manager needs its engine and the task its Java
    // environment.
    void SetUp() override {
        JavaPhone::SetUp();
        manager.emplace(*GetEngine(), &store);
        const auto type = FindJavaClass(GetEnv(), "com/kvo/velmor/engine/service/DataTask");
        // Makes the object without running a constructor.
        task = TakeLocal(GetEnv(), GetEnv()->AllocObject(type.Get()));
    }
    void TearDown() override {
        // In the reverse order of SetUp: the manager was built on the engine and goes before it.
        manager.reset();
        JavaPhone::TearDown();
    }

    // The option is the name of a flag that is set to true, such as "downloadlatest". Without an
    // id, 0 is sent, and a pause or a cancel then means the download of the current task.
    void Act(int32_t type, int64_t id = 0, const char16_t* option = u"") {
        JNIBundle action;
        action.SetBoolean(TString(option), true);
        action.SetInt(TString(u"ContentStoreCommandType"), type);
        action.SetLong(TString(u"id"), id);
        manager->ItemAction(action.GetBundle(), task.Get());
    }
    void CloseStore() {
        constexpr int32_t kClose = 2;
        JNIBundle command;
        command.SetInt(TString(u"ContentStoreContentTypeParam"), kClose);
        manager->DoCommand(command.GetBundle(), task.Get());
    }
    void Ticks(int32_t count) {
        for (int32_t i = 0; i < count; ++i) store.Tick();
    }

    // The values of one key in the bundles that have come since the last question.
    std::string Take(const char* key) { return Get(key, TakeCalls(u"callbackAddBundle")); }
    // A brace or a blank must stand before the key, so that "id" is not found at the end of a
    // longer one. Each value gets a blank behind it, and without a match the result is empty.
    static std::string Get(const char* key, const std::string& calls) {
        const std::regex pattern(std::string("[{ ]") + key + "=([^,}]*)");
        std::string values;
        for (std::sregex_iterator i(calls.begin(), calls.end(), pattern), end; i != end; ++i) values += i->str(1) + ' ';
        return values;
    }
    // Uses the calls up as well, so some tests call it just to start again from zero.
    int32_t CountEnds() { return CountCalls(TakeCalls(u"callbackStoreOpenCatalogFinal")); }
    // Each call has a bracket of its own and the whole list one more: "[[1], [2]]" has three and
    // makes 2, "[]" makes 0. A bracket within an argument would be counted too.
    static int32_t CountCalls(const std::string& calls) {
        return static_cast<int32_t>(std::count(calls.begin(), calls.end(), '[')) - 1;
    }
    // Cuts the Java object off the end of each call, from ", com" up to the bracket, so that the
    // id and the progress remain.
    std::string TakeProgress() {
        return std::regex_replace(TakeCalls(u"callbackContentStoreUpdateProgress"), std::regex(", com[^\\]]*"), "");
    }

    // Stands before the manager, so it would outlive it even without TearDown.
    FakeStore store;
    std::optional<StoreManager> manager;
    LocalRef<jobject> task;
};

// A folder's content comes right behind the folder and before its next neighbour: Alps and Tyrol
// stand before Malta, and World comes last. Malta is an empty folder, yet it counts among the
// three that are left.
TEST_F(StoreBridge, ACatalogueComesFolderByFolder) {
    FakeStore::Item& europe = store.Add(store.root, 1, "Europe");
    FakeStore::Item& alps = store.Add(europe, 2, "Alps");
    store.Add(alps, 3, "Tyrol");
    store.Add(europe, 4, "Malta").isFolder = true;
    store.Add(store.root, 5, "World");

    manager->OpenCatalog(ERoadMap, task.Get());
    Ticks(10);
    EXPECT_EQ(Take("name"), "Europe Alps Tyrol Malta World ");
    EXPECT_EQ(CountCalls(TakeCalls(u"callbackStoreOpenCatalogResult")), 3) << "one for each folder that is left";
    EXPECT_EQ(CountEnds(), 1);

    manager->OpenCatalog(ETraffic, task.Get());
    Ticks(10);
    const std::string calls = TakeCalls(u"callbackAddBundle");
    EXPECT_EQ(Get("name", calls), "Europe World Europe Alps Tyrol Malta World ") << "the first level comes ahead";
    EXPECT_EQ(Get("totalsize", calls).find("-1073741824 "), 0u) << "Java gets the low half";
}

// Europe is named again as part of Alps but not opened from there. Without that rule the walk
// would go round for ever, and neither the names nor the single end would fit after twenty Ticks.
TEST_F(StoreBridge, AFolderThatLiesInItselfIsEnteredOnce) {
    FakeStore::Item& europe = store.Add(store.root, 1, "Europe");
    FakeStore::Item& alps = store.Add(europe, 2, "Alps");
    store.Add(alps, 3, "Tyrol");
    alps.content.push_back(&europe);
    manager->OpenCatalog(ERoadMap, task.Get());
    Ticks(20);
    EXPECT_EQ(Take("name"), "Europe Alps Tyrol Europe ");
    EXPECT_EQ(CountEnds(), 1);
}

// The refused request leaves no word, so "open level " means that the manager opened a session and
// then sent the request again.
TEST_F(StoreBridge, AClosedStoreIsOpenedOnce) {
    store.Add(store.root, 7, "Tyrol");
    store.isOpen = false;
    manager->OpenCatalog(ERoadMap, task.Get());
    Ticks(5);
    EXPECT_EQ(store.TakeLog(), "open level ");
    EXPECT_EQ(Take("name"), "Tyrol ");
    CountEnds();

    const std::pair<EApiResult, const char*> cases[] = {
        {KNoConnectivity, "-2 "}, {KCouldNotStart, "-28 "}, {KSessionClosed, "-28 "}, {KFailed, "-1 "}};
    for (const auto& [result, told] : cases) {
        store.isOpen = false;
        store.openResult = result;
        Act(kGetRelated, 7);
        Ticks(20);
        // One try and no more, although twenty Ticks would leave time for others. The error of the
        // opening is what Java is told.
        EXPECT_EQ(store.TakeLog(), "open ") << result;
        EXPECT_EQ(Take("errorcode"), told);
        EXPECT_EQ(CountEnds(), 1);
    }
}

TEST_F(StoreBridge, ABusyStoreIsOpenedAnewUnlessThatEndsADownload) {
    store.Add(store.root, 7, "Tyrol");
    FakeStore::Item& map = store.Add(store.root, 8, "Malta");
    store.isBusy = true;
    Act(kDownload, 8);
    Ticks(3);
    // The store refuses with KInUse. Closing it gets rid of the foreign request, and the download
    // is looked up in the new session.
    EXPECT_EQ(store.TakeLog(), "close open item download ");

    // Now Malta is being downloaded, and closing the store would end that. So the new request is
    // given up at once, with no word to the store.
    store.isBusy = true;
    Act(kGetRelated, 7);
    EXPECT_EQ(store.TakeLog(), "");
    EXPECT_EQ(Take("errorcode"), "-1 ");

    store.isBusy = false;
    store.EndDownload(map, KSessionClosed);
    Ticks(3);
    EXPECT_EQ(store.TakeLog(), "") << "it had its second chance";
    EXPECT_EQ(Take("errorcode"), "-28 ");
}

// The lost session costs the download its first attempt, and the item is looked up anew in the
// second. Java hears neither progress nor error of it.
TEST_F(StoreBridge, ADownloadGoesOnInANewSession) {
    FakeStore::Item& map = store.Add(store.root, 8, "Malta");
    Act(kDownload, 8);
    store.Tick();
    store.EndDownload(map, KSessionClosed);
    Ticks(3);
    EXPECT_EQ(store.TakeLog(), "item download open item download ");
    EXPECT_EQ(TakeProgress() + Take("errorcode"), "[]");
}

// Java hears a download's end by the item's id, and in a result of its own.
TEST_F(StoreBridge, EveryEndOfADownload) {
    // Stands for no command at all, so the download ends by itself.
    constexpr int32_t kNothing = 0;
    constexpr char kComplete[] = "downloadcomplete=true";
    const struct {
        int32_t action;
        EApiResult end;
        const char* progress;
        const char* result;
    } cases[] = {
        {kNothing, KNoError, "[[7, 99], [7, 100]]", kComplete},
        {kNothing, KStorageFull, "[[7, 99], [7, -7]]", "errorcode=-1, id=7"},
        {kNothing, KReceiveFailed, "[[7, 99], [7, -1]]", "errorcode=-2, id=7"},
        {kNothing, KPaused, "[[7, 99]]", ""},  // someone has closed the store
        {kPause, KPaused, "[[7, 99]]", "id=0"},
        {kCancel, KCancelled, "[[7, 99]]", "id=0"},
        {kPause, KNoError, "[[7, 99], [7, 100]]", kComplete},  // it came too late
        {kPause, KStorageFull, "[[7, 99], [7, -7]]", "errorcode=-1, id=7"},
    };
    FakeStore::Item& item = store.Add(store.root, 7, "Tyrol");
    for (const auto& [action, end, progress, result] : cases) {
        Act(kDownload, 7);
        store.Tick();
        ASSERT_TRUE(item.downloader);
        item.downloader->NotifyStart(true);
        // Java gets 99 for this. 100 is kept for the end, when the store has confirmed that all
        // went well.
        item.downloader->NotifyProgress(100);
        // Sent without an id, so it concerns the download that the task waits for.
        if (action != kNothing) Act(action);
        // The lock is still held after a pause or a cancel. It is released when the store reports
        // the end, not when Java asks for it.
        EXPECT_EQ(TakeCalls(u"lockWifiPower"), "[[true]]");
        store.EndDownload(item, end);
        EXPECT_EQ(TakeProgress(), progress) << action << ' ' << end;
        EXPECT_NE(TakeCalls(u"callbackAddBundle").find(result), std::string::npos) << action << ' ' << end;
        // A pause or a cancel has an end of its own besides that of the download.
        EXPECT_EQ(CountEnds(), action == kNothing ? 1 : 2) << action << ' ' << end;
        EXPECT_EQ(TakeCalls(u"lockWifiPower"), "[[false]]");
    }
}

// The store is asked anew what goes with it. That may fail: the new version is there.
TEST_F(StoreBridge, TheLatestVersionEndsWithANewSession) {
    FakeStore::Item& map = store.Add(store.root, 7, "Tyrol");
    for (const EApiResult opening : {KNoError, KNoConnectivity, KCouldNotStart}) {
        Act(kDownload, 7, u"downloadlatest");
        store.Tick();
        // In time, since the fake store looks at it when the opening ends.
        store.openResult = opening;
        store.EndDownload(map, KNoError);
        // The file is there, but Java has to wait until the new session has been tried.
        EXPECT_EQ(TakeProgress(), "[]");
        Ticks(3);
        EXPECT_EQ(store.TakeLog(), "item download close open ");
        // 100 comes even if no session could be opened, and no error with it.
        EXPECT_EQ(TakeProgress() + Take("errorcode"), "[[7, 100]]") << opening;
        // A failed opening leaves the store closed, and the next round needs it open.
        store.isOpen = true;
    }
}

// No Tick comes between the two commands, so the item is still being looked up. It is found later,
// but "download " never follows. Both the download and the command that stopped it get their end.
TEST_F(StoreBridge, ADownloadCanBeStoppedBeforeItBegins) {
    store.Add(store.root, 7, "Tyrol");
    for (const int32_t action : {kPause, kCancel}) {
        Act(kDownload, 7);
        Act(action);
        Ticks(3);
        EXPECT_EQ(store.TakeLog(), "item ");
        EXPECT_EQ(Take("errorcode"), "");
        EXPECT_EQ(CountEnds(), 2);
    }
    // Java's task waits for an answer even then, so it gets its end.
    Act(kPause);
    EXPECT_EQ(CountEnds(), 1) << "there is nothing to pause";
}

// The first goes on by itself, and its end is not taken for that of the second.
TEST_F(StoreBridge, ASecondDownloadTakesOverTheTask) {
    FakeStore::Item& first = store.Add(store.root, 7, "Tyrol");
    FakeStore::Item& second = store.Add(store.root, 8, "Malta");
    // The Tick lets each download begin before the next is asked for, so both run at once.
    for (const int64_t id : {7, 8}) {
        Act(kDownload, id);
        store.Tick();
    }
    store.EndDownload(first, KNoError);
    EXPECT_EQ(TakeProgress(), "[[7, 100]]");
    // Its progress went out by id, but the task now belongs to Malta and must not end yet.
    EXPECT_EQ(CountEnds(), 0);
    store.EndDownload(second, KNoError);
    EXPECT_EQ(TakeProgress(), "[[8, 100]]");
    EXPECT_EQ(CountEnds(), 1);
}

// Whatever Java asks for while the store looks for the item, it gets both.
TEST_F(StoreBridge, ADownloadOutlivesTheNextCommand) {
    FakeStore::Item& map = store.Add(store.root, 7, "Tyrol");
    FakeStore::Item& other = store.Add(store.root, 8, "Malta");
    const std::function<void()> commands[] = {
        [&] { Act(kGetRelated, 8); },
        [&] { Act(kDownload, 8); },
        [&] { manager->OpenCatalog(ERoadMap, task.Get()); },
    };
    // In a closed store the download still has to wait for the opening when the next command
    // comes, in an open one for the item.
    for (const bool isOpen : {true, false}) {
        for (const auto& command : commands) {
            store.isOpen = isOpen;
            Act(kDownload, 7);
            command();
            Ticks(10);
            // Shows that the second command has not pushed the download out.
            ASSERT_TRUE(map.downloader);
            store.EndDownload(map, KNoError);
            EXPECT_EQ(TakeProgress(), "[[7, 100]]");
            // Only one of the commands starts this one. Its progress is thrown away next, as the
            // test is about the first.
            if (other.downloader) store.EndDownload(other, KNoError);
            TakeProgress();
            EXPECT_EQ(Take("errorcode"), "");
            // How many ends there are depends on the command, so it is enough that Java is not
            // left waiting.
            EXPECT_GT(CountEnds(), 0);
        }
    }
}

// Three catalogues are asked for before the first Tick. The names come once and there is one end,
// so the earlier two are dropped without a word.
TEST_F(StoreBridge, ABrowseTakesThePlaceOfTheLast) {
    constexpr int32_t kCancelBrowse = 11;
    store.Add(store.root, 7, "Tyrol");
    for (const EExtrasType type : {ERoadMap, EHumanVoice, EColorScheme}) manager->OpenCatalog(type, task.Get());
    Ticks(5);
    EXPECT_EQ(Take("name"), "Tyrol ");
    EXPECT_EQ(CountEnds(), 1);

    // Cancelled while it waits, and when there is nothing left of it to cancel.
    for (const EExtrasType type : {ERoadMap, EHumanVoice}) manager->OpenCatalog(type, task.Get());
    // A cancel comes the same way as a browse, with this number in place of a type.
    manager->OpenCatalog(kCancelBrowse, task.Get());
    EXPECT_EQ(Take("errorcode"), "-4 ");
    manager->OpenCatalog(ERoadMap, task.Get());
    Act(kGetRelated, 7);
    manager->OpenCatalog(kCancelBrowse, task.Get());
    EXPECT_EQ(Take("errorcode"), "-1 ");
}

// Uses the listeners directly, on a session of its own over the same fake store, without the
// manager. The session needs the task set by hand.
TEST_F(StoreBridge, SearchesAndPicturesCanBeCancelled) {
    store.Add(store.root, 7, "Tyrol");
    StoreSession session(*GetEngine(), store);
    session.GetTasks().SetCurrentDataTask(task.Get());
    const auto search = std::make_shared<OpenSearchCatalogProgressListener>(session, TString(u"AUT"));
    search->Start();
    search->Cancel();
    store.Tick();
    EXPECT_EQ(Take("errorcode"), "-4 ");

    const auto picture = std::make_shared<DownloadImagePreviewProgressListener>(session, 7);
    for (const bool isWaiting : {false, true}) {
        // The search takes the store's one place, so the picture has to wait its turn. Cancelled
        // then, it fails at once. Without the search its request is already with the store, and
        // the error comes with the Tick that ends it.
        if (isWaiting) search->Start();
        picture->Start();
        picture->Cancel();
        EXPECT_EQ(Take("errorcode"), isWaiting ? "-1 " : "");
        store.Tick();
        EXPECT_EQ(Take("errorcode"), isWaiting ? "" : "-1 ");
    }
}

// At first the item is still being looked up. The request ends as cancelled, and Java hears -1
// both as progress and as error.
TEST_F(StoreBridge, ClosingTheStoreEndsWhatIsUnderWay) {
    FakeStore::Item& map = store.Add(store.root, 7, "Tyrol");
    Act(kDownload, 7);
    CloseStore();
    Ticks(2);
    EXPECT_EQ(TakeProgress() + Take("errorcode"), "[[7, -1]]-1 ");

    store.isOpen = true;
    Act(kDownload, 7, u"downloadlatest");
    store.Tick();
    store.EndDownload(map, KNoError);
    // The download is complete and just waits for its new session. Closing the store ends that
    // wait with success, and no Tick is needed.
    CloseStore();
    EXPECT_EQ(TakeProgress() + Take("downloadcomplete"), "[[7, 100]]true ") << "it had all arrived";
}

// Both downloads run and the task belongs to the later one, Malta. So a pause of Tyrol must go by
// the id and leave the task alone.
TEST_F(StoreBridge, EachDownloadIsPausedByItsId) {
    FakeStore::Item& first = store.Add(store.root, 7, "Tyrol");
    FakeStore::Item& second = store.Add(store.root, 8, "Malta");
    for (const int64_t id : {7, 8}) {
        Act(kDownload, id, u"downloadlatest");
        store.Tick();
    }
    store.TakeLog();
    Act(kPause, 9);
    EXPECT_EQ(CountEnds(), 1) << "there is no such one";
    Act(kPause, 7);
    EXPECT_EQ(store.TakeLog(), "pause ");
    store.EndDownload(first, KPaused);
    EXPECT_EQ(CountEnds(), 1) << "the task of the other one still waits";
    EXPECT_EQ(TakeProgress(), "[]");

    // Nobody's download ends for a new session.
    Act(kDownload, 7);
    // Tyrol now has the task, so Malta runs on with none. Although its latest version was asked
    // for, the store is not closed and opened, and 100 comes at once.
    store.Tick();
    store.TakeLog();
    store.EndDownload(second, KNoError);
    EXPECT_EQ(store.TakeLog(), "");
    EXPECT_EQ(TakeProgress(), "[[8, 100]]");
    store.EndDownload(first, KNoError);
}

// A server or a file may claim any size.
TEST_F(StoreBridge, OnlyPicturesOfSensibleSizeAreSent) {
    // Just the first is sent, with two bytes for each pixel. -5 by -5 would give a positive
    // product, and 65536 by 65536 is 2 to the power of 32, which is 0 in 32 bits, so each side has
    // to be checked and not the product alone.
    const std::pair<TScreenSize, const char*> cases[] = {
        {{20, 10}, "400 "}, {{0, 10}, ""}, {{-5, -5}, ""}, {{1, 1 << 30}, ""}, {{65536, 65536}, ""}};
    FakeStore::Item& item = store.Add(store.root, 7, "Tyrol");
    for (const auto& [size, length] : cases) {
        item.picture = size;
        Act(kPreview, 7);
        store.Tick();
        const std::string calls = TakeCalls(u"callbackAddBundle");
        EXPECT_EQ(Get("length", calls), length) << size.width;
        EXPECT_EQ(Get("errorcode", calls), *length ? "" : "-1 ") << size.width;
    }
}

TEST_F(StoreBridge, WhatIsInstalledHasItsPlaceInAList) {
    constexpr int32_t kVoices = 4;
    // The engine's own store this time, since the fake one has nothing installed. At least two
    // voices must be there.
    StoreSession session(*GetEngine(), *GetEngine()->GetServicesManager().GetOnlineServicesManager());
    const InstalledContent content(session);
    IExtrasItem* const second = content.GetExtrasItem(kVoices, 1);
    ASSERT_TRUE(second);
    // The same parameter takes a place in the list or an item's id, and both lead to the same
    // item. A number that is neither gives null.
    EXPECT_EQ(content.GetExtrasItem(kVoices, second->GetId()), second);
    EXPECT_NE(content.GetExtrasItem(kVoices, 0), second);
    for (const int32_t index : {-1, 1000}) EXPECT_EQ(content.GetExtrasItem(kVoices, index), nullptr);
}

// The store reports no error for an unknown id but hands over a null item, and the manager has to
// make an error of that. The delete is answered without a Tick.
TEST_F(StoreBridge, AnUnknownItemIsAnError) {
    Act(kDownload, 99);
    Ticks(3);
    EXPECT_EQ(Take("errorcode"), "-1 ");
    Act(kDelete, 99);
    EXPECT_EQ(Take("errorcode"), "-1 ") << "it is not installed";
}

}  // namespace
