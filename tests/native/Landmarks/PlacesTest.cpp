// What the application's pins and places offer beyond its natives.
#include <gmock/gmock.h>

#include <cmath>
#include <filesystem>
#include <set>

#include "Engine/Api/Icon.h"
#include "Engine/Api/List.h"
#include "Engine/Api/QualifiedCoordinates.h"
#include "native/ApiValues.h"
#include "native/Landmarks/LandmarkManager.h"
#include "native/Util.h"
#include "tests/support/CardAway.h"
#include "tests/support/HeapRefusal.h"
#include "tests/support/native/JavaPhone.h"

namespace fs = std::filesystem;

namespace {

using namespace z48Api;

// Places are changed through a file: AddTempLandmarkDB queues a change there, and ApplyChanges has
// the engine carry it out. The tests then compare what the landmark store and the table say, which
// ListPlaces joins.
class Places : public JavaPhone {
protected:
    static LandmarkManager& GetLandmarks() { return GetEngine()->GetLandmarkManager(); }
    static int32_t AddPin(int32_t id, double latitude) {
        TIndicatorInfo info;
        info.id = id;
        info.latitude = latitude;
        info.longitude = 7.2;
        return GetLandmarks().GetIndicatorPins().addIndicatorPinFromLandmarkInfo(info);
    }
    // Opens a store of its own for each call, so that it reads what has been stored. One that
    // can't be opened reads like an empty one.
    static std::vector<CApiPtr<ILandmark>> ReadPlaces() {
        PinStore store(*GetEngine(), "KVOWendmark", "WendmarkCategory");
        return store.Open() ? store.ReadAll() : std::vector<CApiPtr<ILandmark>>();
    }
    // "7 Home, 8 Work": the places on the map, each with the id that the table has for it.
    static std::string ListPlaces() {
        // The set sorts the places by their text, whatever their order in the store. It also
        // merges equal texts, so a place that is stored twice under one id does not show here.
        std::set<std::string> places;
        for (const CApiPtr<ILandmark>& place : ReadPlaces()) {
            places.insert(std::to_string(GetEngine()->GetWendmarkTable().GetWendmarID(place->GetId())) + ' ' +
                          ToUtf8(place->GetName()));
        }
        std::string list;
        for (const std::string& place : places) list += (list.empty() ? "" : ", ") + place;
        return list;
    }
    // The first check is made whatever the table says. The others follow until MayHaveChanges is
    // false, because a single check need not finish all that waits.
    void ApplyChanges() {
        ShowMap(320, 240);
        GetEngine()->checkPendingWendmark(true);
        while (GetEngine()->GetWendmarkTable().MayHaveChanges()) GetEngine()->checkPendingWendmark(false);
    }
};

TEST_F(Places, APinIsFoundByItsNumberAndByItsExactPlace) {
    IndicatorPins& pins = GetLandmarks().GetIndicatorPins();
    const int32_t first = AddPin(70, 46.86);
    const int32_t second = AddPin(71, 46.87);
    ASSERT_TRUE(first >= 0 && second >= 0);
    EXPECT_EQ(pins.getLandmarkID(71), second);
    EXPECT_EQ(pins.getExternalID(first), 70);
    EXPECT_EQ(pins.getLandmarkIDByCoord(46.87, 7.2), second);
    // The very next double above 46.87 is already another place, as coordinates are compared
    // exactly.
    EXPECT_EQ(pins.getLandmarkIDByCoord(std::nextafter(46.87, 47), 7.2), -1);
    ASSERT_TRUE(pins.removeIndicatorPinbyID(71));
    EXPECT_EQ(pins.getLandmarkID(71), -1);
}

TEST_F(Places, ASavedPlaceMovesAndKeepsItsIcon) {
    WendmarkPlaces& places = GetLandmarks().GetWendmarks();
    const int32_t id = places.addWendmark({.name = u"Inn", .latitude = 46.86, .longitude = 7.2});
    ASSERT_GE(id, 0);
    ILandmarkStoreManager& stores = *GetEngine()->GetServicesManager().GetLandmarkStoreManager();
    ILandmarkStore* const store = stores.GetLandmarkStore(GetLandmarks().GetWendmarkStoreId());
    const auto before = ProduceValue<ILandmark>(), after = ProduceValue<ILandmark>();
    // Read before the change, because the icon id is compared with the one afterwards.
    ASSERT_EQ(store->GetLandmark(*before, id), KNoError);

    EXPECT_TRUE(places.setWendmark(id, {.name = u"New inn", .latitude = 46.87, .longitude = 7.21}));
    // No landmark has the next id, so there is nothing to set.
    EXPECT_FALSE(places.setWendmark(id + 1, {.name = u"No inn"}));
    ASSERT_EQ(store->GetLandmark(*after, id), KNoError);
    EXPECT_EQ(ToUtf8(after->GetName()), "New inn");
    // 1e-5 of a degree of latitude is about a metre.
    EXPECT_NEAR(after->GetQualifiedCoordinates().GetCoordinates().GetLatitude(), 46.87, 1e-5);
    EXPECT_EQ(after->GetIcon().GetId(), before->GetIcon().GetId());
    // The manager hands out a plain pointer, so the store is given back to it by hand.
    stores.ReleaseLandmarkStore(store);
}

// Each step is carried out twice. After the first time the table and the waiting change are put
// back as they were, while the landmark store keeps the result. The next start must then finish
// the change without making it a second time in the store.
TEST_F(Places, AChangeThatWasCutShortIsMadeOnce) {
    const auto getFile = [](const char* name) { return Util::GetStoragePath(Util::TStoragePathType::Icons, name); };
    const std::string table = getFile("WendmarkTable.db"), changes = getFile("WendmarkTable_add.db");
    const struct {
        TWendmarkChange change;
        const char* places;
    } steps[] = {
        {{.operation = TWendmarkChange::Add, .wendmarkId = 7, .name = u"Home", .latitude = 46}, "7 Home"},
        {{.operation = TWendmarkChange::Add, .wendmarkId = 8, .name = u"Work", .latitude = 47}, "7 Home, 8 Work"},
        {{.operation = TWendmarkChange::Update, .wendmarkId = 7, .name = u"Flat", .latitude = 48}, "7 Flat, 8 Work"},
        {{.operation = TWendmarkChange::Delete, .wendmarkId = 8}, "7 Flat"},
        {{.operation = TWendmarkChange::DeleteAll}, ""},
    };
    // The first step thus starts from an empty table file, which it later puts back.
    WriteFile(table, "");
    for (const auto& step : steps) {
        const std::string before = ReadFile(table);
        ASSERT_TRUE(WendmarkTable::AddTempLandmarkDB(step.change));
        // Has to be read before ApplyChanges, which empties the file.
        const std::string waiting = ReadFile(changes);
        ApplyChanges();
        EXPECT_EQ(ListPlaces(), step.places);
        EXPECT_EQ(ReadFile(changes), "");
        // The files are put back while no engine runs, so that the next start reads them.
        Stop();
        // The process has ended when the store was written, and nothing else.
        WriteFile(table, before);
        WriteFile(changes, waiting);
        ASSERT_EQ(Start(), KEngineRunning);
        // In the first step Home is now in the store but has no row in the table, while its Add
        // waits again. The list must still come out as "7 Home".
        ApplyChanges();
        EXPECT_EQ(ListPlaces(), step.places) << "at the next start";
        EXPECT_EQ(ReadFile(changes), "");
    }
}

TEST_F(Places, StayOnTheCardThatTheyWereSavedOn) {
    const fs::path root = Util::GetStorageRoot();
    // Card B is a copy made before any place is saved, so it starts without places.
    fs::copy(root / ".data", root / "B", fs::copy_options::recursive);
    // Swaps the cards under a running engine. The card in use gets its new name first, since the
    // other one needs the path that it frees.
    const auto putIn = [&](const char* card, const char* last) {
        GetEngine()->OnCardGone();
        GetEngine()->GetServicesManager().SetSuspended(true);
        fs::rename(root / ".data", root / last);
        fs::rename(root / card, root / ".data");
        // The other card's files already lie under the usual path, but the engine still has the
        // places of the last card. This check must not mix the two.
        GetEngine()->checkPendingWendmark(true);  // before anybody has told that it is there
        GetEngine()->GetServicesManager().SetSuspended(false);
        GetEngine()->TakeCardBack();
    };
    const auto save = [&](int32_t id, const char16_t* name) {
        // A failed ASSERT leaves just the lambda, which has to return void for it.
        ASSERT_TRUE(WendmarkTable::AddTempLandmarkDB({TWendmarkChange::Add, id, 0, name, 46.86, 7.2}));
        ApplyChanges();
        // One pin goes with each place, so on either card the number of pins equals the number of
        // saves.
        EXPECT_GE(GetLandmarks().GetGreenPins().addGreenPin(46.87, 7.2), 0);
    };
    const auto list = [&] {
        return ListPlaces() + ", pins: " + std::to_string(GetLandmarks().GetGreenPins().createGreenPinArray());
    };
    save(7, u"Home");
    putIn("B", "A");
    // With no places the list is empty, and just the separator is left before the pins.
    EXPECT_EQ(list(), ", pins: 0");
    save(8, u"Work");
    save(9, u"Inn");
    putIn("A", "B");
    EXPECT_EQ(list(), "7 Home, pins: 1");
    putIn("B", "A");
    EXPECT_EQ(list(), "8 Work, 9 Inn, pins: 2");
    // A new engine knows just the files, so this shows that the places of B were written to B and
    // not merely remembered.
    Stop();
    ASSERT_EQ(Start(), KEngineRunning);
    EXPECT_EQ(list(), "8 Work, 9 Inn, pins: 2");
}

// Somebody has put a larger map on it, say.
TEST_F(Places, AreListedOnceWhenTheirCardComesBackWithAnotherFile) {
    const auto change = [&](const TWendmarkChange& place) {
        ASSERT_TRUE(WendmarkTable::AddTempLandmarkDB(place));
        ApplyChanges();
    };
    change({.operation = TWendmarkChange::Add, .wendmarkId = 7, .name = u"Home", .latitude = 46});
    GetEngine()->OnCardGone();
    GetEngine()->GetServicesManager().SetSuspended(true);
    const fs::path icons = Util::GetStoragePath(Util::TStoragePathType::Data, "Res/Icon.db");
    // One byte more is enough to make the file differ from the one that went away with the card.
    fs::resize_file(icons, fs::file_size(icons) + 1);
    GetEngine()->GetServicesManager().SetSuspended(false);
    GetEngine()->TakeCardBack();
    EXPECT_EQ(ListPlaces(), "7 Home");
    // ListPlaces would hide a place that is there twice, so the rows of the table are counted as
    // well.
    EXPECT_EQ(GetEngine()->GetWendmarkTable().GetWendmarkTableCount(), 1);
}

TEST_F(Places, PinsThatTheCardKeepsAreStillKnown) {
    GreenPins& pins = GetLandmarks().GetGreenPins();
    // The body sees the count already lowered, so add(10) sets pins from 46.89 down to 46.80.
    const auto add = [&](int count) {
        while (count-- > 0) pins.addGreenPin(46.8 + count / 100.0, 7.2);
    };
    add(10);
    {
        // The card is gone for this block only. Removing must fail then, as the pins in its file
        // can't be reached.
        const CardAway away(Util::GetStorageRoot() + "/.data");
        EXPECT_FALSE(pins.removeAllGreenPin());
    }
    // These three, at 46.82, 46.81 and 46.80, are there already. The count stays at 10 only if the
    // failed removal has not made the engine forget its pins.
    add(3);
    EXPECT_EQ(pins.GetStore().GetCount(), 10);
    EXPECT_TRUE(pins.removeAllGreenPin());
    EXPECT_EQ(pins.GetStore().GetCount(), 0);
}

TEST_F(Places, OneWithoutItsCategoryGoesWithTheOthers) {
    PinStore store(*GetEngine(), "KVOWendmark", "WendmarkCategory");
    ILandmarkStore* const file = store.Open("the test");
    ASSERT_TRUE(file);
    const auto place = ProduceValue<ILandmark>();
    DescribePin(*place, 46.86, 7.2, u"Home", u"");
    // Goes straight into the store and not through a change, so no row of the table leads to it.
    // DeleteAll has to find it in the store itself.
    ASSERT_EQ(file->AddLandmark(*place, -1), KNoError);
    ASSERT_TRUE(WendmarkTable::AddTempLandmarkDB({.operation = TWendmarkChange::DeleteAll}));
    ApplyChanges();
    EXPECT_EQ(store.GetCount(), 0);
}

TEST_F(Places, AChangeWaitsForMemoryAndIsMadeOnce) {
    const struct {
        TWendmarkChange change;
        const char* places;
    } steps[] = {
        {{.operation = TWendmarkChange::Add, .wendmarkId = 7, .name = u"Home", .latitude = 46}, "7 Home"},
        {{.operation = TWendmarkChange::Update, .wendmarkId = 7, .name = u"Flat", .latitude = 48}, "7 Flat"},
        {{.operation = TWendmarkChange::DeleteAll}, ""},
    };
    ShowMap(320, 240);
    bool isRefused = true;
    // Goes through 0, 1, 2 and so on up to 8, then 10, and on in steps that grow by about an
    // eighth, so that small amounts are all tried and large ones are soon reached. The loop ends
    // with the first round in which none of the three steps was refused anything.
    for (int64_t granted = 0; isRefused; granted += 1 + granted / 8) {
        isRefused = false;
        for (const auto& step : steps) {
            ASSERT_TRUE(WendmarkTable::AddTempLandmarkDB(step.change));
            isRefused |= RefuseOne(granted, [&] { GetEngine()->checkPendingWendmark(true); });
            // Memory is there again, so the change that was held up must now be complete, and made
            // just once. The last step empties the list for the next round.
            ApplyChanges();
            EXPECT_EQ(ListPlaces(), step.places) << granted;
        }
    }
}

TEST_F(Places, APictureThatCanNeverBeReadHoldsUpNoOther) {
    const std::string folder = Util::GetStoragePath(Util::TStoragePathType::Icons, "folder.png");
    // A folder with the name of a picture exists, but no later try can read it as a file.
    std::filesystem::create_directories(folder);
    for (const int32_t id : {1, 2, 3}) {
        // The temporary TString lives to the end of the full expression, so its characters last
        // for the whole call.
        ASSERT_TRUE(WendmarkTable::AddTempLandmarkDB({.operation = TWendmarkChange::Add,
                                                      .wendmarkId = id,
                                                      .latitude = 46,
                                                      .imagePath = TString(folder).GetData()}));
    }
    ASSERT_TRUE(WendmarkTable::AddTempLandmarkDB(
        {.operation = TWendmarkChange::Add, .wendmarkId = 8, .name = u"Work", .latitude = 47}));
    // The three places with the folder as their picture were queued first. They are given up, and
    // Work, which has no picture, still gets through.
    ApplyChanges();
    EXPECT_EQ(ListPlaces(), "8 Work");
}

TEST_F(Places, PinsGetTheirPicturesAgain) {
    const std::string icons = Util::GetStoragePath(Util::TStoragePathType::Resources, "RWIcon.db");
    // Belongs to the engine that Stop ends, so it must not be used after that.
    WendmarkPlaces& places = GetLandmarks().GetWendmarks();
    for (const char16_t* name : {u"Inn", u"Mill"}) {
        ASSERT_GT(places.addWendmark({.name = name, .latitude = 46.86, .longitude = 7.2}), 0);
    }
    Stop();
    WriteFile(icons, "damaged");
    ASSERT_EQ(Start(), KEngineRunning);
    std::set<int32_t> ids;
    for (const CApiPtr<ILandmark>& place : ReadPlaces()) {
        const int32_t id = place->GetIcon().GetId();
        ids.insert(id);
        EXPECT_EQ(GetEngine()->GetServicesManager().GetIconDatabase()->IsIconIdValid(id), KNoError);
    }
    // Valid ids alone would not do, since both pins could have got the same icon.
    EXPECT_EQ(ids.size(), 2u);
}

TEST(WendmarkTable, ALandmarkMayStandForAnotherPlace) {
    WendmarkTable table;
    table.AddWendMarkTable({.landmarkId = 2, .wendmarkId = 20, .sourceId = 0});
    table.AddWendMarkTable({.landmarkId = 4, .wendmarkId = 40, .sourceId = 0});
    // The row is found by its landmark: 4 now stands for 50 in place of 40, so a search for 40
    // gives -1.
    table.ModifyWendMarkTable({.landmarkId = 4, .wendmarkId = 50, .sourceId = 1});
    // There is no row for landmark 6, and modifying does not add one, so the count stays at 2.
    table.ModifyWendMarkTable({.landmarkId = 6, .wendmarkId = 60, .sourceId = 1});
    EXPECT_EQ(table.GetWendmarkTableCount(), 2);
    EXPECT_EQ(table.GetLandmarkID(50), 4);
    EXPECT_EQ(table.GetLandmarkID(40), -1);
    EXPECT_EQ(table.GetWendmarSourceID(4), 1);
}

}  // namespace
