/*
 * Saves trips into a folder of files and checks what a newly opened folder makes of them. A trip
 * consists of a name, its places and, if given, route preferences; the tests refer to it by its
 * index in the current order. That order matters: List switches to file names, while Open starts
 * again with the newest first. Further tests cut a file in half, let memory run out during an
 * update, and save a single trip without a folder.
 */
#include <gmock/gmock.h>

#include "Engine/Api/RoutesFolder.h"
#include "Engine/Api/TypeImplementation.h"
#include "Engine/Navigation/Instruction/TurnIcons.h"
#include "tests/support/Engine/TestRouting.h"
#include "tests/support/HeapRefusal.h"

using namespace z48Api;
using namespace z48ApiImpl;

namespace {

class SavedRoutes : public testing::Test {
protected:
    void SetUp() override {
        ASSERT_EQ(m_phone.Start(), KNoError);
        Open();
    }
    // Puts a new folder object in place of the old one. What the tests read after it comes from
    // the files and not from the memory of the object that wrote them.
    void Open() { ASSERT_EQ(m_phone.GetEngine().Produce(m_folder.Out(), ToText(m_phone / "Routes"), true), KNoError); }

    static CStringImpl ToText(const std::string& text) { return CStringImpl(z48PWString(z48PATextRef(text))); }
    // A null text becomes "?", so an entry that cannot be read shows up as "?:?" in List.
    static std::string FromText(const IString* text) { return text ? z48PAString(text->GetData()).c_str() : "?"; }
    static CLandmarkList GetPlaces() { return TestRouting::ToLandmarks({TestRouting::kStation, TestRouting::kSeewil}); }
    EApiResult Add(const std::string& name, bool overwrite = false) {
        return m_folder->Add(ToText(name), GetPlaces(), nullptr, overwrite);
    }
    // "0:Work 1:Home ": the number in each file's name, and the trip's name.
    std::string List() {
        // The new order stays in force after the call, so indices used later count by file name.
        m_folder->SetSortOrder(IRoutesFolder::ESortOrder::FileName);
        std::string list;
        for (int32_t i = 0; i < m_folder->GetCount(); ++i) {
            const std::string path = FromText(m_folder->GetFilePath(i));
            // The number is the fifth character from the end, just before ".wpt": "_1.wpt" gives
            // "1". This works for one digit. A short path, such as the "?" for null, is taken
            // whole.
            list +=
                (path.size() > 5 ? path.substr(path.size() - 5, 1) : path) + ':' + FromText(m_folder->GetName(i)) + ' ';
        }
        return list;
    }

    TestPhone m_phone;
    CApiPtr<IRoutesFolder> m_folder;
};

TEST_F(SavedRoutes, ComeBackEqualAndGiveTheSameRoute) {
    CLandmarkList places = GetPlaces();
    ASSERT_EQ(places.Get(0)->SetName(ToText("Büro")), KNoError);
    ASSERT_EQ(places.Get(0)->SetDescription(ToText("back door")), KNoError);
    places.Get(0)->SetIcon(IconImpl(TurnIcon::kWaypoint));
    // The second place gets address fields but no name, so the test can see which name it comes
    // back with.
    for (const int32_t field : {5, 6, 7, 8, 9, 10, 11, 12, 14, 17}) {
        for (ILandmark& place : places) place.GetAddressInfo().SetField(ToText("f" + std::to_string(field)), field);
    }
    TestRouting routing(m_phone);
    routing.preferences.SetAvoidFerries(true);
    routing.preferences.SetRouteType(IRoutePreferences::Shortest);
    ASSERT_EQ(m_folder->Add(ToText("To the lake"), places, &routing.preferences, false), KNoError);
    // Calculated with the same preferences that were saved; its length is what the saved trip has
    // to reach again.
    ASSERT_EQ(routing.Calculate({TestRouting::kStation, TestRouting::kSeewil}), KNoError);
    const uint32_t length = routing.GetRoute().GetLength();

    Open();
    EXPECT_EQ(FromText(m_folder->GetName(0)), "To the lake");
    const ILandmarkList& saved = *m_folder->GetWaypoints(0);
    ASSERT_EQ(saved.GetCount(), 2);
    EXPECT_EQ(FromText(&saved.Get(0)->GetName()), "Büro");
    EXPECT_EQ(FromText(&saved.Get(0)->GetDescription()), "back door");
    EXPECT_EQ(saved.Get(0)->GetIcon().GetId(), TurnIcon::kWaypoint);
    // The missing name is put together from address fields 5 and 9.
    EXPECT_EQ(FromText(&saved.Get(1)->GetName()), "f5; f9");
    // Compares all fields, including those that were not set above.
    for (int32_t field = 0; field < IAddressInfo::FieldCount; ++field) {
        EXPECT_EQ(FromText(&saved.Get(1)->GetAddressInfo().GetField(field)),
                  FromText(&places.Get(1)->GetAddressInfo().GetField(field)));
    }
    // Both the places and the preferences come from the reopened folder. The call only starts the
    // work, so its result must be waited for.
    ASSERT_EQ(routing.service->CalculateRoute(routing.routes, saved, *m_folder->GetPreferences(0), &routing, 1), 0);
    ASSERT_EQ(routing.Wait(), KNoError);
    EXPECT_EQ(routing.GetRoute().GetLength(), length);
}

TEST_F(SavedRoutes, EachNameHasOneFile) {
    EXPECT_EQ(m_folder->GetName(0), nullptr);
    ASSERT_EQ(Add("Work"), KNoError);
    ASSERT_EQ(Add("Home"), KNoError);
    EXPECT_EQ(Add("Work"), KFailed);
    // Overwriting keeps the file's number: Work stays 0.
    EXPECT_EQ(Add("Work", true), KNoError);
    EXPECT_EQ(List(), "0:Work 1:Home ");
    EXPECT_THAT(FromText(m_folder->GetFilePath(1)), testing::ContainsRegex("/Routes/[12][0-9]{7}_1\\.wpt$"));

    const CStringImpl otherCase = ToText("work");
    // Names differ by case, so "work" counts as a new name. It gets a new file while 0 and 1 are
    // still taken, hence number 2, and file 0 goes away. The null arguments leave the places as
    // they were.
    EXPECT_EQ(m_folder->Update(0, &otherCase, nullptr, nullptr), KNoError);
    EXPECT_EQ(List(), "1:Home 2:work ");
    EXPECT_EQ(m_folder->GetWaypoints(1)->GetCount(), 2);
    // The lowest free number is used, which is 0 again.
    ASSERT_EQ(Add("Lake"), KNoError);
    EXPECT_EQ(List(), "0:Lake 1:Home 2:work ");
    // Lake takes the name Home, which already has a file. That file is replaced, Lake's own
    // disappears, and one Home is left. The name passed in belongs to the folder that is being
    // changed.
    EXPECT_EQ(m_folder->Update(0, m_folder->GetName(1), nullptr, nullptr), KNoError);
    EXPECT_EQ(List(), "1:Home 2:work ");

    // Two trips are left, so index 2 is just past the end.
    EXPECT_EQ(m_folder->Update(2, nullptr, nullptr, nullptr), KIoError);
    EXPECT_EQ(m_folder->RemoveItem(-1), KFailed);
    EXPECT_EQ(m_folder->RemoveItem(0), KNoError);
    EXPECT_EQ(List(), "2:work ");
    m_folder->RemoveAll();
    EXPECT_TRUE(std::filesystem::is_empty(m_phone / "Routes"));
}

TEST_F(SavedRoutes, TheNewestComesFirst) {
    for (const char* name : {"Old", "New"}) ASSERT_EQ(Add(name), KNoError);
    // Called for its order: by file name, index 0 is the trip added first.
    List();
    const std::string old = FromText(m_folder->GetFilePath(0));
    // Both files were written moments apart, so one is set back by 48 hours to make the order
    // certain.
    std::filesystem::last_write_time(old, std::filesystem::last_write_time(old) - std::chrono::hours(48));
    Open();
    EXPECT_EQ(FromText(m_folder->GetName(0)), "New");
    const int64_t newest = m_folder->GetTimestamp(0)->GetTimeMs();
    // Milliseconds are turned into hours; the tolerance of 1.1 leaves room for a shift of one
    // hour.
    EXPECT_NEAR(static_cast<double>(newest - m_folder->GetTimestamp(1)->GetTimeMs()) / 3600000, 48, 1.1);
}

TEST_F(SavedRoutes, AreTheOldOnesOrTheNewWhenMemoryRunsOut) {
    ASSERT_EQ(Add("Work"), KNoError);
    const CLandmarkList two = GetPlaces();
    CLandmarkList three = two;
    ASSERT_EQ(three.Add(*two.Get(0)), KNoError);
    bool isRefused = true;
    // Each round lets one more request through before a single one is refused, so the failure
    // moves step by step through the whole update. The loop ends once the update needs no more
    // requests than were granted.
    for (int64_t granted = 0; isRefused; ++granted) {
        int32_t count = m_folder->GetWaypoints(0)->GetCount();
        // Offers the list that is not stored at the moment, so the number of places shows whether
        // the old or the new trip is there.
        const CLandmarkList& places = count == 2 ? three : two;
        EApiResult code;
        {
            // The block ends the refusal before the checks, which need memory themselves.
            const HeapRequests requests;
            const HeapRefusal refusal(granted, 1);
            code = m_folder->Update(0, nullptr, &places, nullptr);
            isRefused = requests.GetCount() > granted;
        }
        // The new number is expected only if the update reported success. After a failure the old
        // trip must be there in full.
        if (!code) count = places.GetCount();
        // The first pass asks the folder that was just updated, the second a reopened one, so
        // memory and file have to agree with the code returned.
        for (const char* when : {"at once", "later"}) {
            ASSERT_TRUE(m_folder->GetWaypoints(0)) << granted << ' ' << when;
            EXPECT_EQ(m_folder->GetWaypoints(0)->GetCount(), count) << granted << ' ' << when;
            Open();
        }
    }
}

TEST_F(SavedRoutes, ADamagedFileIsRefusedAndStays) {
    for (const char* name : {"Whole", "Cut"}) ASSERT_EQ(Add(name), KNoError);
    List();
    // Taken while the file is whole, because the folder gives no path for a damaged one.
    const std::string path = FromText(m_folder->GetFilePath(1));
    const uintmax_t size = std::filesystem::file_size(path) / 2;
    std::filesystem::resize_file(path, size);

    // The damaged trip keeps its place in the list but has neither name nor path.
    EXPECT_EQ(List(), "0:Whole ?:? ");
    EXPECT_EQ(m_folder->GetWaypoints(1), nullptr);
    EXPECT_EQ(m_folder->Update(1, nullptr, nullptr, nullptr), KIoError);
    CLandmarkList places;
    EXPECT_EQ(m_phone.GetEngine().GetTripFileService()->Load(places, ToText(path)), KBadArgument);
    // The damaged file still holds number 1, so the new trip gets 2 and does not overwrite it.
    ASSERT_EQ(Add("Next"), KNoError);
    EXPECT_EQ(List(), "0:Whole ?:? 2:Next ");
    EXPECT_EQ(std::filesystem::file_size(path), size);
}

TEST_F(SavedRoutes, ASingleFileIsReplacedOnlyWhenItMayBe) {
    ITripFileService& files = *m_phone.GetEngine().GetTripFileService();
    const CStringImpl path = ToText(m_phone / "trip.wpt");
    ASSERT_EQ(files.Save(path, GetPlaces(), false), KNoError);
    const CLandmarkList other = TestRouting::ToLandmarks({TestRouting::kOberlorn});
    EXPECT_EQ(files.Save(path, other, false), KAlreadyExists);
    // Permission to overwrite does not help here: the directory is missing and is not created.
    EXPECT_EQ(files.Save(ToText(m_phone / "none/trip.wpt"), other, true), KIoError);
    CApiPtr<ILandmarkList> places;
    ASSERT_EQ(files.Load(places.Out(), path), KNoError);
    ASSERT_EQ(files.Save(path, other, true), KNoError);
    ASSERT_EQ(files.Load(*places, path), KNoError);
    // Loading into an existing list adds to it: two places from the first load and one from the
    // replaced file make three.
    EXPECT_EQ(places->GetCount(), 3);
}

}  // namespace
