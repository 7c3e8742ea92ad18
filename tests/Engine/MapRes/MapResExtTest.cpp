/*
 * Checks map extensions from single items up to the manager that holds them. An Extension owns
 * categories, which list items for an area, and datasets, which are read from small files written
 * by MakeFile. The doubles count the calls they get or fail on demand, so tests can see what the
 * base classes ask of them. Visibility must be updated before Update, since a category lists
 * nothing until the camera's altitude has been told. The later tests put extensions into
 * CMapResExtMgr and observe its changes.
 */
#include "Engine/MapRes/MapResExt.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <filesystem>

#include "Engine/Managers/MapResExtMgr.h"
#include "Engine/MapRes/MapResExtAccess.h"
#include "Platform/IO/MemStream.h"
#include "tests/support/Engine/TestExtensionScene.h"
#include "tests/support/TempFolder.h"
#include "tests/support/TestPlatform.h"

namespace {

using testing::ElementsAre;
using testing::IsEmpty;

struct Item : CMapResExtItem {
    TOwnedPoi GetPoi() const override { return {}; }
};

class Category : public CMapResExtCategory {
public:
    using CMapResExtCategory::CMapResExtCategory;

    bool LoadItemsInEnvelope(const z48PEnvelopei& area) override {
        for (CMapResExtItem* item : known) {
            if (item->IsInEnvelope(area)) AddItem(*item);
        }
        return true;
    }
    bool AddLabelObjects(TOwnedLabels&) override { return true; }

    // These pointers do not own the items, which must stay alive as long as the category may list
    // them.
    std::vector<CMapResExtItem*> known;
};

// A file whose database is one letter for each item, all of category 5.
class Dataset : public IMapResExtDataset {
public:
    using IMapResExtDataset::IMapResExtDataset;
    // Closes while the overrides of this class can still be reached; in the base destructor they
    // would be gone.
    ~Dataset() override { Close(); }

    TItems FetchItems(uint32_t first, uint32_t count, uint32_t) override {
        TItems items;
        // The count may run past the end, as substr cuts it, but a first index beyond the size
        // would throw. The items differ in their letter alone and share one place.
        for (const char letter : m_letters.substr(first, count)) {
            items.push_back(std::make_unique<Item>());
            items.back()->Set(1, {1300000, 5200000}, z48PWString(1, static_cast<char16_t>(letter)), nullptr);
        }
        return items;
    }
    bool GetBounds(z48PEnvelopei&) const override { return false; }
    void ReleaseVisibleNodes() override { ++releases; }
    // Looking up with [] also creates the entry, and this entry is what RestoreViewNodes looks for
    // later. Saving therefore has to come before restoring, and ReleaseViewNodes removes the entry
    // again.
    bool SaveViewNodes(TMapResExtState& state) override { return state.loaded[this].empty(); }
    bool RestoreViewNodes(const TMapResExtState& state) override { return state.loaded.contains(this); }
    void ReleaseViewNodes(TMapResExtState& state) override { state.loaded.erase(this); }
    int32_t GetId() const override { return static_cast<int32_t>(GetHeader().contentId); }
    int32_t GetStoreClass() const override { return 8; }

    int releases = 0;

protected:
    bool IsVersionSupported(uint16_t major, uint16_t) const override { return major == 6; }
    bool LoadDatabase(z48PStream& stream) override {
        // What remains of the stream after the header is the list of letters, so the number of
        // items is the size of the file less 196 bytes.
        m_letters.resize(stream.GetRemaining());
        stream.Read(m_letters.data(), static_cast<uint32_t>(m_letters.size()));
        m_categoryIndex = {{9, 1}, {5, static_cast<uint32_t>(m_letters.size())}};
        return m_database.Attach(std::make_unique<z48PBinMem>(0u), 0, false);
    }

private:
    std::string m_letters;
};

class Extension : public CMapResExt, public IMapResExt {
public:
    explicit Extension(TestExtensionScene& scene, EKind kind = SafetyCameras) : CMapResExt(scene, kind, u"Test") {}

    Category& Add(int32_t id, z48PWTextRef name, float maxAltitude) {
        auto category = std::make_unique<Category>(*this, id, name, maxAltitude);
        // The reference is taken before the move and stays valid, because the category does not
        // change its place when its owner does.
        Category& added = *category;
        AddCategory(std::move(category));
        return added;
    }
    bool AddFile(const std::string& path) {
        auto dataset = std::make_unique<Dataset>(*this);
        const bool loaded = dataset->Load(z48PWString(z48PATextRef(path)));
        // A dataset that fails to load is not added and is destroyed at the end of this method.
        if (loaded) AddDataset(std::move(dataset));
        return loaded;
    }

    bool Init() override { return true; }
    void Reset(bool) override { ++resets; }
    IMapResExt* GetDatasets() override { return this; }
    // Counts the call and reads no files, so the list of datasets stays as AddFile and the base
    // class leave it.
    bool RefreshDatasets(bool) override {
        ++refreshes;
        return true;
    }
    bool Update(const z48PEnvelopei& area) override { return !fails && CMapResExt::Update(area); }
    // The counter goes up first, so calls that fail are counted too.
    bool UpdateStrings() override { return ++translations > 0 && !fails; }
    using CMapResExt::SortCategories;

    bool fails = false;
    int translations = 0;
    int resets = 0;
    int refreshes = 0;
};

class MapResExt : public PlatformTest {
protected:
    // As the header of the files tells it.
    static std::string MakeFile(uint16_t majorVersion, const std::string& letters) {
        // The length is given because the text contains zero bytes, at which a plain C string
        // would end. The numbers are little-endian: the content id is 0x1234, and the name EU has
        // two bytes per letter. Zeros fill the header up to 196 bytes.
        std::string bytes("\x34\x12\0\0", 4);
        bytes += {2, 0, static_cast<char>(majorVersion), 0, 3, 0, 0, 0, 'E', 0, 'U', 0};
        bytes.resize(196);
        return bytes + letters;
    }

    TestExtensionScene m_scene;
};

TEST_F(MapResExt, ListsItemsWhileTheCameraIsLowEnough) {
    Extension extension(m_scene);
    Category& category = extension.Add(5, u"Cameras", 1000);
    Item corner, opposite;
    corner.Set(1, {100, 200}, u"", &category);
    opposite.Set(2, {300, 400}, u"", &category);
    category.known = {&corner, &opposite};
    const z48PEnvelopei area(100, 200, 300, 400);

    // Before the first UpdateVisibility the category is not active, so the update succeeds but
    // lists nothing.
    EXPECT_TRUE(extension.Update(area));
    EXPECT_THAT(category.GetItems(), IsEmpty());
    EXPECT_TRUE(extension.UpdateVisibility(1000));
    EXPECT_TRUE(extension.Update(area));
    // The area includes its lower edges but not its upper ones: the item at (100, 200) is listed
    // and the one at (300, 400) is not.
    EXPECT_THAT(category.GetItems(), ElementsAre(&corner));
    EXPECT_TRUE(corner.IsLoaded());
    EXPECT_EQ(m_scene.labelRemovals, 0);

    // Too high: nothing points to the items any more.
    EXPECT_TRUE(extension.UpdateVisibility(1000.5f));
    EXPECT_FALSE(corner.IsLoaded() || extension.IsActive());
    EXPECT_TRUE(extension.UpdateVisibility(2000));
    EXPECT_EQ(m_scene.labelRemovals, 1);
    EXPECT_EQ(extension.resets, 1);

    EXPECT_TRUE(extension.UpdateVisibility(10));
    // Disabling its one category makes the extension inactive. The next update still succeeds and
    // leaves the list empty.
    category.SetEnabled(false);
    EXPECT_FALSE(extension.IsActive());
    EXPECT_TRUE(extension.Update(area));
    EXPECT_THAT(category.GetItems(), IsEmpty());
}

TEST_F(MapResExt, FindsCategories) {
    Extension extension(m_scene);
    for (const auto& [id, name] : {std::pair(3, u"b"), {1, u"C"}, {2, u"A"}}) extension.Add(id, name, 0);
    extension.SortCategories();
    // Sorting ignores case and gives A, b, C, while the search by name does respect it and does
    // not find c.
    EXPECT_EQ(extension.IndexOfCategory(2), 0);
    EXPECT_EQ(extension.IndexOfCategory(3), 1);
    EXPECT_EQ(extension.IndexOfCategory(4), -1);
    EXPECT_EQ(extension.FindCategory(u"C"), extension.GetCategory(1));
    EXPECT_EQ(extension.FindCategory(u"c"), nullptr);
}

TEST_F(MapResExt, HandsItemsOutAsPlaces) {
    Extension extension(m_scene);
    Category& category = extension.Add(5, u"Cameras", 1000);
    category.SetIcon(463);
    Item coarse, fine, outside;
    // In fine units the area runs from 3200 up to but not including 3232. The coarse 100 becomes
    // 3200 and lies inside, as does the fine 3231, but 101 becomes 3232 and falls just outside.
    coarse.Set(11, {100, 200}, u"coarse", &category);
    fine.Set(12, {3231, 6431}, u"fine", &category, EPointUnits::Fine);
    outside.Set(13, {101, 200}, u"outside", &category);
    for (CMapResExtItem* item : {&coarse, &fine, &outside}) category.AddItem(*item);

    z48ApiImpl::CLandmarkList places;
    EXPECT_TRUE(extension.GetItemsInEnvelope({3200, 6400, 3232, 6432}, places));
    ASSERT_EQ(places.GetCount(), 2);
    const z48Api::ILandmark& place = *places.Get(0);
    // Name, icon and id of a place come from the category, while the description and the store id
    // come from the item.
    EXPECT_EQ(z48ApiImpl::TextOf(place.GetName()).View(), u"Cameras");
    EXPECT_EQ(z48ApiImpl::TextOf(place.GetDescription()).View(), u"coarse");
    EXPECT_EQ(place.GetIcon().GetId(), 463);
    EXPECT_EQ(place.GetId(), 5);
    EXPECT_EQ(place.GetStoreId(), 11);
    EXPECT_DOUBLE_EQ(place.GetQualifiedCoordinates().GetCoordinates().GetLatitude(), 0.002);
    EXPECT_NEAR(places.Get(1)->GetQualifiedCoordinates().GetCoordinates().GetLongitude(), 0.00101, 1e-6);
    EXPECT_EQ(coarse.GetMapId(), 7);
    // An item that was not handed out has no map id.
    EXPECT_EQ(outside.GetMapId(), -1);
}

TEST_F(MapResExt, KeepsItsStateForAView) {
    const TempFolder folder;
    WriteFile(folder / "a", MakeFile(6, "x"));
    Extension cameras(m_scene), landmarks(m_scene, CMapResExt::Landmarks);
    ASSERT_TRUE(cameras.AddFile(folder / "a"));
    TMapResExtState state;
    cameras.SetActive(false);
    landmarks.SetActive(false);
    // With true the state takes the switches alone and no data of the datasets. Neither extension
    // is of the kinds buildings or roadBlocks, so those two stay on.
    EXPECT_TRUE(cameras.SaveState(state, true));
    EXPECT_TRUE(landmarks.SaveState(state, true));
    EXPECT_FALSE(state.safetyCameras);
    EXPECT_TRUE(state.buildings && state.roadBlocks);
    EXPECT_TRUE(state.loaded.empty());

    cameras.SetActive(true);
    EXPECT_FALSE(cameras.RestoreState(state));  // nothing was kept of the dataset
    // The switch is restored even though the call reports that the dataset's part is missing.
    EXPECT_FALSE(cameras.IsActive());
    EXPECT_TRUE(cameras.SaveState(state, false));
    EXPECT_TRUE(cameras.RestoreState(state));
    cameras.ReleaseState(state);
    EXPECT_TRUE(state.loaded.empty());
}

TEST_F(MapResExt, ReadsDatasets) {
    const TempFolder folder;
    WriteFile(folder / "good", MakeFile(6, "bCa"));
    WriteFile(folder / "future", MakeFile(8, ""));
    // One byte less than the header needs, so the load must fail, while 196 bytes would do.
    WriteFile(folder / "short", MakeFile(6, "").substr(0, 195));
    Extension extension(m_scene);
    extension.Add(5, u"Cameras", 1000);
    EXPECT_FALSE(extension.AddFile(folder / "missing"));
    EXPECT_FALSE(extension.AddFile(folder / "future"));
    EXPECT_FALSE(extension.AddFile(folder / "short"));
    ASSERT_TRUE(extension.AddFile(folder / "good"));

    IMapResExtDataset* dataset = extension.FindDataset(z48PWString(z48PATextRef(folder / "good")));
    ASSERT_TRUE(dataset);
    EXPECT_EQ(z48ApiImpl::TextOf(dataset->GetName()).View(), u"EU");
    // The key is put together from three parts: the 3 from the header in the upper half, the store
    // class 8 from bit 24 on, and the content id 0x1234 below.
    EXPECT_EQ(dataset->GetContentKey(), 0x00000003'08001234u);
    EXPECT_EQ(dataset->GetItemCount(5), 3u);
    EXPECT_EQ(dataset->GetItemCount(6), 0u);

    extension.SetCurrentDataset(0);
    EXPECT_EQ(extension.GetCurrentDataset(), dataset);
    // An index that is out of range on either side clears the choice instead of keeping the old
    // one.
    for (const int32_t index : {1, -5}) {
        extension.SetCurrentDataset(index);
        EXPECT_EQ(extension.GetCurrentDataset(), nullptr);
    }

    CMapResExtAccess access;
    for (int round = 0; round < 2; ++round) {
        access.SetDataset(dataset, 5);
        std::u16string names;
        for (uint32_t i = 0; i < 3; ++i) names += access.GetLandmark(i).GetDescription().Text().View();
        // The file holds bCa, and the access sorts by name without regard to case. The second
        // round checks that setting the same dataset again gives the same order.
        EXPECT_EQ(names, u"abC");
    }
    // Past the last item the landmark stands for the dataset itself: the items have the id 1, and
    // 0x1234 is the id of the dataset.
    EXPECT_EQ(access.GetLandmark(3).GetStoreId(), 0x1234);

    dataset->Close();
    EXPECT_EQ(dataset->GetItemCount(5), 0u);
}

TEST_F(MapResExt, InstallsANewFileOverTheOldOne) {
    const TempFolder folder;
    std::filesystem::create_directory(folder / "new");
    WriteFile(folder / "eu.safety", MakeFile(6, "old"));
    WriteFile(folder / "new/EU.safety", MakeFile(6, "new"));
    WriteFile(folder / "new/us.safety", MakeFile(6, "new"));
    const auto install = [&](Extension& extension, const char* name) {
        return extension.InstallDataset(z48PWString(z48PATextRef(folder / name)));
    };
    Extension extension(m_scene);
    ASSERT_TRUE(extension.AddFile(folder / "eu.safety"));
    extension.SetCurrentDataset(0);

    // No dataset has this file name, so the loaded one stays.
    EXPECT_TRUE(install(extension, "new/us.safety"));
    EXPECT_EQ(extension.GetDatasetCount(), 1u);
    EXPECT_TRUE(install(extension, "new/EU.safety"));
    // EU.safety matches eu.safety without regard to case. The new content goes to the old path,
    // and the old dataset is taken out first, which also clears the current choice. The list stays
    // empty because RefreshDatasets merely counts here.
    EXPECT_EQ(ReadFile(folder / "eu.safety"), MakeFile(6, "new"));
    EXPECT_EQ(extension.GetDatasetCount(), 0u);
    EXPECT_EQ(extension.GetCurrentDataset(), nullptr);
    EXPECT_EQ(extension.refreshes, 2);
    EXPECT_EQ(m_scene.unregistered, 1);
    EXPECT_EQ(m_scene.labelRemovals, 1);
}

class MapResExtMgr : public MapResExt, protected IMapResExtObserver {
protected:
    MapResExtMgr() { m_manager.AddObserver(*this); }

    Extension& Add(CMapResExt::EKind kind) {
        EXPECT_TRUE(m_manager.AddExtension(std::make_unique<Extension>(m_scene, kind)));
        // The cast is valid because this method puts nothing but Extension objects into the
        // manager, which owns them from then on.
        return *static_cast<Extension*>(m_manager.GetDataset(kind));
    }
    void DatasetsChanged() override { ++m_changes; }

    // Declared before the manager and so destroyed after it, since categories in the manager may
    // point to this item.
    Item m_item;
    CMapResExtMgr m_manager{m_scene};
    int m_changes = 0;
};

TEST_F(MapResExtMgr, FindsExtensionsByTheirKind) {
    Add(CMapResExt::Buildings);
    Add(CMapResExt::SafetyCameras);
    EXPECT_EQ(m_manager.GetExtensionCount(), 2);
    EXPECT_EQ(m_manager.FindExtensionIndex(CMapResExt::SafetyCameras), 1);
    EXPECT_EQ(m_manager.FindExtensionIndex(CMapResExt::Landmarks), -1);
}

TEST_F(MapResExtMgr, AsksExtensionsThatAreActiveUntilOneFails) {
    Extension &low = Add(CMapResExt::SafetyCameras), &high = Add(CMapResExt::Landmarks);
    low.Add(1, u"", 100);
    high.Add(2, u"", 1000).known = {&m_item};
    low.fails = true;

    // At an altitude of 50 both extensions are active, and the failure of the first keeps the
    // second from loading. At 500 the first is too high and is passed over, so its failure no
    // longer matters.
    EXPECT_TRUE(m_manager.UpdateDatasets(50));
    EXPECT_FALSE(m_manager.LoadVisibleItems());
    EXPECT_FALSE(m_item.IsLoaded());
    EXPECT_TRUE(m_manager.UpdateDatasets(500));
    EXPECT_TRUE(m_manager.LoadVisibleItems());
    m_manager.Purge(false);
    EXPECT_TRUE(m_item.IsLoaded());
    m_manager.Purge(true);
    EXPECT_FALSE(m_item.IsLoaded());

    EXPECT_FALSE(m_manager.UpdateStrings());
    // Unlike loading, new strings reach the second extension although the first one fails, and the
    // observer is told of the change as well.
    EXPECT_EQ(high.translations, 1);
    EXPECT_EQ(m_changes, 1);
}

TEST_F(MapResExtMgr, ImportsAndRemovesDatasets) {
    const TempFolder folder;
    // Without an extension for safety cameras the file has no taker, so the import fails and the
    // observer hears nothing.
    EXPECT_FALSE(m_manager.ImportExtras(u"/new/cams.SAFETY"));
    EXPECT_EQ(m_changes, 0);

    Extension& cameras = Add(CMapResExt::SafetyCameras);
    WriteFile(folder / "eu.safety", MakeFile(6, "ab"));
    ASSERT_TRUE(cameras.AddFile(folder / "eu.safety"));
    EXPECT_TRUE(m_manager.ImportExtras(u"/new/cams.dat"));
    EXPECT_EQ(cameras.refreshes, 0);
    EXPECT_TRUE(m_manager.ImportExtras(u"/new/cams.SAFETY"));
    EXPECT_EQ(cameras.refreshes, 1);
    // Both accepted imports are reported, even the one that refreshed nothing. The file ending is
    // compared without regard to case.
    EXPECT_EQ(m_changes, 2);
    EXPECT_GT(static_cast<Dataset*>(cameras.GetDataset(0))->releases, 0);
    EXPECT_EQ(cameras.GetDataset(0)->GetItemCount(5), 2u) << "what was there stays";

    const z48PWString path{z48PATextRef(folder / "eu.safety")};
    // The number and the whole path must both match, and a refused call must leave the file on the
    // disk.
    EXPECT_FALSE(m_manager.RemoveDataset(7, path));
    EXPECT_FALSE(m_manager.RemoveDataset(22, path));
    EXPECT_FALSE(m_manager.RemoveDataset(5, path + u"2"));
    EXPECT_TRUE(std::filesystem::exists(folder / "eu.safety"));
    EXPECT_TRUE(m_manager.RemoveDataset(5, path));
    EXPECT_FALSE(std::filesystem::exists(folder / "eu.safety"));
    // The dataset is closed but still in the list, so it can be asked and reports no items.
    EXPECT_EQ(cameras.GetDataset(0)->GetItemCount(5), 0u);
}

}  // namespace
