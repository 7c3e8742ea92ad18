/*
 * Tests CSafetyCamera with files written to a temporary folder, from their bytes to what the map,
 * the driver and the landmark store get of them. Init or RefreshDatasets reads the files and
 * registers stores with the fixture, which switches their kinds on in m_shown; Show then runs a
 * frame and gives each visible camera as its sort and its text. Marks set by FindAlarms outlive
 * the search and turn up in the next Show. The fixture is the scene as well, so language, filter
 * and visible area come from it.
 */
#include "Engine/MapResExt/SafetyCameras/SafetyCamera.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <filesystem>

#include "Engine/ApiImpl/Values/LandmarkCategoryImpl.h"
#include "Engine/JSR293/Map/CategoryFilterSet.h"
#include "Engine/MapResExt/SafetyCameras/SafetyCameraDataset.h"
#include "sample/datasets/CameraFile.h"
#include "tests/support/Engine/TestAlarmSearch.h"
#include "tests/support/Engine/TestExtensionScene.h"
#include "tests/support/PrintText.h"
#include "tests/support/TempFolder.h"
#include "tests/support/TestPlatform.h"

namespace {

using testing::ElementsAre;
using testing::IsEmpty;

constexpr uint32_t kRedLight = 23, kSpeed50 = 45;

// Files of cameras near a place, and a view that shows all of them.
class SafetyCameras : public PlatformTest, ISafetyCameraScene {
protected:
    static constexpr vec2i kHere{720000, 4686000};
    static constexpr int32_t kStore = 0x8000001;

    void Write(const std::string& name, const std::string& bytes) { WriteFile(m_folder / name, bytes); }
    static CameraFile MakeFile() {
        CameraFile file;
        // A text has two languages, kept apart by a bar: English, then German. The third camera
        // has no text, and the last is far outside the view but still counts in the store.
        file.cameras = {
            {.place = kHere + vec2i(100, 0), .kind = kSpeed50, .text = "Post office|Post"},
            {.place = kHere + vec2i(300, 0), .kind = kRedLight, .text = "Town hall|Rathaus "},
            {.place = kHere + vec2i(200, 0), .kind = kSpeed50},
            {.place = kHere + vec2i(40000, 40000), .kind = kSpeed50, .text = "Far away"},
        };
        return file;
    }

    // What the map shows: sorts of cameras with their texts.
    std::vector<std::string> Show() {
        TOwnedLabels labels;
        EXPECT_TRUE(m_cameras.UpdateVisibility(100) && m_cameras.Update(recti(kHere, 1000, 1000)) &&
                    m_cameras.AddLabelObjects(labels));
        std::vector<std::string> shown;
        for (const TOwnedLabel& label : labels) {
            const auto& camera = static_cast<const CSafetyCameraItem&>(*label.owner);
            const std::string mark = camera.GetPoi().alarm == TOwnedPoi::EAlarm::Nearest         ? "!"
                                     : camera.GetPoi().alarm == TOwnedPoi::EAlarm::SecondNearest ? "?"
                                                                                                 : "";
            shown.push_back(ToUtf8(camera.GetDisplayName()) + ":" + ToUtf8(camera.GetName()) + mark);
            label.owner->ClearLabelled();
        }
        return shown;
    }
    static std::string ToUtf8(const z48PWString& text) { return z48PAString(text).c_str(); }

    TempFolder m_folder;
    TestExtensionScene m_scene;
    CCategoryFilterSet m_shown{nullptr};
    std::vector<z48Api::ILandmarkStore*> m_stores;
    TLanguageCode m_language{TLanguageCode::Pack("eng"), 0, 0, 0};
    CSafetyCamera m_cameras{m_scene, *this};

private:
    z48PWString GetExtrasFolder() const override { return z48PWString(z48PATextRef(m_folder / "")); }
    const char16_t* FindString(int32_t id) const override {
        // Two strings are known and the rest give null, so "Red light" and "Mph" in the expected
        // texts don't come from here.
        return id == 639 ? u"Speed %d km/h" : id == 839 ? u"km/h" : nullptr;
    }
    TLanguageCode GetTextLanguage() const override { return m_language; }
    bool RegisterLandmarkStore(z48Api::ILandmarkStore& store) override {
        m_stores.push_back(&store);
        // A camera is shown only if the filter has its store and kind, so both kinds are added as
        // soon as a store registers.
        for (const int32_t kind : {kRedLight, kSpeed50}) m_shown.Add(store.GetId(), kind);
        return true;
    }
    bool IsCameraLayerVisible() const override { return true; }
    const z48Api::ICategoryFilter* GetShownCategories() const override { return &m_shown; }
    bool IsPlaceVisible(const vec2i& place) const override { return recti(kHere, 1000, 1000).Contains(place); }
    bool IsCellVisible(const z48PEnvelopei&) const override { return true; }
};

std::string FromHex(std::string_view text) {
    std::string bytes;
    for (size_t i = 0; i + 1 < text.size(); ++i) {
        if (text[i] == ' ' || text[i] == '\n') continue;
        // The i++ here and the ++i of the loop together move past both digits. Blanks may stand
        // between bytes but not within one, or the pairs after it would be shifted.
        bytes += static_cast<char>(std::stoi(std::string(text.substr(i++, 2)), nullptr, 16));
    }
    return bytes;
}

std::string ToName(std::u16string_view name, size_t size) {
    std::string bytes(reinterpret_cast<const char*>(name.data()), name.size() * 2);
    // Names take two bytes a character and a fixed room, filled up with zeros: the 11 characters
    // of DatasetData are 22 bytes of 32. A longer name would be cut.
    bytes.resize(size);
    return bytes;
}

}  // namespace

TEST_F(SafetyCameras, ReadsAFileByTheByte) {
    // Two cameras of one kind. The first looks east and west; neither has a text.
    const std::string table = FromHex(
        "20000000 31000000"       // where items and texts begin
        "0100 2D000000 2B000000"  // the list of one kind
        "02000000 01"             // items, texts of bytes
        "00000000 00000000 00"    // no outlines, no languages
        "40 14 FC B504 B4  00 00 FC 00 B4"
        "02000000 00 18"  // the list
        "00000000 00000000 0000 00 00000000 00000000 00000000 00000000");
    const std::string index = FromHex(
        "1D000000 80FC0A00 B0804700 E4FC0A00 14814700 01 00000000 00000000"  // root, area, levels
        "0000 08 00");                                                       // no children, two items
    const std::string database = FromHex("4153444231 02000000") + ToName(u"DatasetData", 32) + FromHex("79000000") +
                                 table + ToName(u"DatasetData_SPI", 36) + index;
    // 0x79 is counted from the start of database and has to point just behind the table. Before
    // the table stand 5 + 4 bytes of head and 32 + 4 of name and offset, so it must have 121 - 45
    // = 76 bytes; whoever changes its length has to change the offset too.
    ASSERT_EQ(table.size(), 0x79u - 9 - 36);
    Write("a.safety", FromHex("01000000 0000 0700 02000000") + ToName(u"By hand", 184) +
                          FromHex("01000000 2D000000 02000000") + database);

    ASSERT_TRUE(m_cameras.Init());
    ASSERT_EQ(m_stores.size(), 1u);
    EXPECT_EQ(m_stores[0]->GetId(), kStore);
    z48ApiImpl::CLandmarkList cameras;
    EXPECT_EQ(m_stores[0]->FillLandmarks(cameras, kSpeed50), z48Api::KNoError);
    ASSERT_EQ(cameras.GetCount(), 2);
    EXPECT_EQ(z48ApiImpl::GeoCoordinatesToVec2i(cameras.Get(0)->GetQualifiedCoordinates().GetCoordinates()),
              kHere + vec2i(16, 5));
    EXPECT_THAT(Show(), ElementsAre("Speed 50 km/h:", "Speed 50 km/h:"));
}

TEST_F(SafetyCameras, ShowsWhatTheViewHolds) {
    for (const uint16_t version : {6, 7}) {
        for (const bool hasWideTexts : {false, true}) {
            CameraFile file = MakeFile();
            file.version = version;
            file.hasWideTexts = hasWideTexts;
            Write("a.safety", file.Make());
            // One file name gets new contents four times, hence true; with false, FollowsTheFiles
            // expects an unchanged dataset to be kept.
            EXPECT_TRUE(m_cameras.RefreshDatasets(true));
            // They come by kind, 23 before 45, not as in the file, and the far camera is missing
            // in all four rounds.
            EXPECT_THAT(Show(), ElementsAre("Red light:Town hall", "Speed 50 km/h:Post office", "Speed 50 km/h:"))
                << version << hasWideTexts;
        }
    }
    // Without a view or with another filter there are none.
    m_shown.RemoveStore(kStore);
    EXPECT_THAT(Show(), IsEmpty());
}

TEST_F(SafetyCameras, FollowsTheUsersLanguage) {
    Write("a.safety", MakeFile().Make());
    ASSERT_TRUE(m_cameras.Init());
    // Draws once in English, so that UpdateStrings has texts already in use to replace.
    Show();
    m_language.language = TLanguageCode::Pack("deu");
    EXPECT_TRUE(m_cameras.UpdateStrings());
    EXPECT_THAT(Show(), ElementsAre("Red light:Rathaus ", "Speed 50 km/h:Post", "Speed 50 km/h:"));
    // The blank at the end of its texts says that the camera reckons in miles.
    m_scene.metric = false;
    // A change of units needs no UpdateStrings. 50 km/h become 31, and the name without a speed
    // stays as it is.
    EXPECT_THAT(Show(),
                ElementsAre("Red light:Rathaus ", "Speed 50 km/h ( 31 Mph ):Post", "Speed 50 km/h ( 31 Mph ):"));
}

TEST_F(SafetyCameras, FollowsTheFiles) {
    ASSERT_TRUE(m_cameras.Init());
    EXPECT_EQ(m_cameras.GetDatasetCount(), 0u) << "no files";

    const std::string bytes = MakeFile().Make();
    Write("good.safety", bytes);
    Write("copy.safety", bytes);
    Write("cut.safety", bytes.substr(0, bytes.size() / 2));
    Write("empty.safety", "");
    CameraFile other = MakeFile();
    other.name = u"Other";  // of the same id
    Write("other.safety", other.Make());
    other.version = 8;
    Write("new.safety", other.Make());
    // Six files give two datasets: good and copy count as one, and other is kept for its different
    // name despite the same id. The cut one, the empty one and the one of version 8 are refused,
    // each with a line in the log.
    EXPECT_TRUE(m_cameras.RefreshDatasets(false));
    EXPECT_EQ(m_cameras.GetDatasetCount(), 2u);
    EXPECT_EQ(m_log.Count("Invalid safety camera content"), 3u);
    EXPECT_EQ(m_cameras.GetCategoryCount(), 2u) << "one for each sort";
    EXPECT_TRUE(m_cameras.RefreshDatasets(false));
    EXPECT_EQ(m_cameras.GetDatasetCount(), 2u) << "a copy is one also of a file that has got a name for the user";

    // The address tells a dataset that was kept from an equal one read again.
    const IMapResExtDataset* const kept = m_cameras.GetDataset(1);
    std::filesystem::remove(z48PAString(m_cameras.GetDataset(0)->GetPath()).c_str());
    EXPECT_TRUE(m_cameras.RefreshDatasets(false));
    EXPECT_EQ(m_cameras.GetDataset(0), kept) << "what has not changed is not read again";
    EXPECT_EQ(m_cameras.GetCategoryCount(), 2u);
}

TEST_F(SafetyCameras, SurvivesDamage) {
    const std::string sound = MakeFile().Make();
    // The first 196 bytes, 12 of head and 184 of name as written in ReadsAFileByTheByte, are left
    // as they are. From there on each byte in turn has all its bits flipped in a fresh copy, so
    // just one byte is wrong at a time.
    for (size_t at = 196; at < sound.size(); ++at) {
        std::string damaged = sound;
        damaged[at] = static_cast<char>(damaged[at] ^ 0xFF);
        Write("a.safety", damaged);
        // Only the refresh has to report success. What the later calls return is left open, since
        // damage may leave them nothing to work on; they are here to be run through.
        ASSERT_TRUE(m_cameras.RefreshDatasets(true)) << at;
        TOwnedLabels labels;
        m_cameras.UpdateVisibility(100);
        m_cameras.Update(recti(kHere, 1000, 1000));
        TestAlarmSearch search(kHere, kStore, kSpeed50);
        m_cameras.FindAlarms(search);
    }
}

TEST_F(SafetyCameras, WarnsOfThoseAhead) {
    CameraFile file = MakeFile();
    // The vehicle is west of this camera, at a bearing of 270, while a direction of 90 covers 45
    // to 135.
    file.cameras.push_back({.place = kHere + vec2i(50, 0), .kind = kSpeed50, .direction = 90});  // looks away
    file.cameras.push_back({.place = kHere + vec2i(-50, 0), .kind = kSpeed50});                  // behind
    Write("a.safety", file.Make());
    ASSERT_TRUE(m_cameras.Init());

    TestAlarmSearch search(kHere, kStore, kSpeed50);
    m_cameras.FindAlarms(search);
    // These are the two of the wanted kind ahead; the one at 300 is a red light. The order in
    // which they are found is left open.
    EXPECT_THAT(search.distances, testing::UnorderedElementsAre(100, 200));
    EXPECT_EQ(search.last.GetStoreId(), kStore);
    EXPECT_EQ(search.last.GetId(), int32_t{kSpeed50});
    EXPECT_EQ(search.last.GetName().Text(), u"Speed 50 km/h");
    EXPECT_THAT(Show(), testing::Contains("Speed 50 km/h:Post office!"));

    // Whoever looks for something else takes nothing away.
    TestAlarmSearch elsewhere(kHere, 0x6000000, 256);
    m_cameras.FindAlarms(elsewhere);
    EXPECT_THAT(Show(), testing::Contains("Speed 50 km/h:Post office!"));
    // From 150 on, the camera at 100 lies behind and the one at 200 is the nearest, so the mark
    // moves to it.
    TestAlarmSearch later(kHere + vec2i(150, 0), kStore, kSpeed50);
    m_cameras.FindAlarms(later);
    EXPECT_THAT(Show(), testing::AllOf(testing::Contains("Speed 50 km/h:!"),
                                       testing::Not(testing::Contains("Speed 50 km/h:Post office!"))));
}

TEST_F(SafetyCameras, IsALandmarkStore) {
    Write("a.safety", MakeFile().Make());
    ASSERT_TRUE(m_cameras.Init());
    z48Api::ILandmarkStore& store = *m_stores.at(0);

    z48ApiImpl::CLandmarkCategoryList categories;
    EXPECT_EQ(store.EnumerateCategories(categories), z48Api::KNoError);
    ASSERT_EQ(categories.GetCount(), 2);
    EXPECT_EQ(categories.Get(1)->GetId(), int32_t{kSpeed50});
    EXPECT_EQ(categories.Get(1)->GetIcon()->GetId(), 463 + 71);

    int32_t count = 0;
    EXPECT_EQ(store.GetCount(count, -1), z48Api::KNoError);
    // -1 counts all kinds, though FillLandmarks below refuses it. The far camera is included, as
    // the store doesn't depend on the view.
    EXPECT_EQ(count, 4);
    EXPECT_EQ(store.GetCount(count, kRedLight), z48Api::KNoError);
    EXPECT_EQ(count, 1);

    z48ApiImpl::CLandmarkList cameras;
    EXPECT_EQ(store.FillLandmarks(cameras, -1), z48Api::KNotSupported);
    EXPECT_EQ(store.FillLandmarks(cameras, kSpeed50), z48Api::KNoError);
    ASSERT_EQ(cameras.GetCount(), 3);
    EXPECT_EQ(z48PWString(z48ApiImpl::TextOf(cameras.Get(2)->GetDescription())), u"Post office");
    EXPECT_EQ(store.DeleteLandmark(1), z48Api::KNotSupported);
}

TEST_F(SafetyCameras, KnowsWhichFileCoversAPlace) {
    for (const uint16_t version : {6, 7}) {
        CameraFile file = MakeFile();
        file.version = version;
        // A triangle, in which x + y may be at most 1000: 100 + 100 is inside, while 900 + 900 is
        // outside although the triangle's box holds that point.
        file.coverage = {{kHere, kHere + vec2i(1000, 0), kHere + vec2i(0, 1000)}};
        Write("a.safety", file.Make());
        ASSERT_TRUE(m_cameras.RefreshDatasets(true));
        EXPECT_EQ(m_cameras.FindDatasetAt(kHere + vec2i(100, 100)), m_cameras.GetDataset(0));
        EXPECT_EQ(m_cameras.FindDatasetAt(kHere + vec2i(900, 900)), nullptr);

        z48std::vector<vec2i> outline;
        recti box;
        // Index 1 has no file and must leave the outline and box of index 0 untouched.
        for (const uint32_t index : {0, 1}) m_cameras.GetDatasetCoverage(index, outline, box);
        EXPECT_THAT(outline, testing::ElementsAreArray(file.coverage[0])) << "there is no other file";
        EXPECT_EQ(box, recti(kHere, kHere + vec2i(1000, 1000)));
    }
}
