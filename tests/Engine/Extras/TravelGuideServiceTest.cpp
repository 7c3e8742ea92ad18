#include "Engine/Extras/TravelGuideService.h"

#include <filesystem>

#include "Platform/IO/ZLib.h"
#include "tests/Engine/Extras/Store/TestStore.h"
#include "tests/support/TestText.h"

namespace fs = std::filesystem;

namespace {

constexpr int32_t kGuide = 55, kOtherGuide = 54;

class TravelGuideConcurrent : public PlatformTest {
protected:
    TravelGuideConcurrent() { fs::create_directories(m_folder); }

    void Sell(int32_t id, const std::string& name) {
        const TempFolder pages;
        fs::create_directory(pages / "pictures");
        WriteFile(pages / "TravelGuide.swf", "Welcome");
        WriteFile(pages / "pictures/1.png", "picture");
        const z48PWString folder = Wide(pages / ""), archive = Wide(pages / "guide.zip");
        z48PZip zip;
        ASSERT_TRUE(zip.CreateArchive(archive, folder));
        for (const char* page : {"TravelGuide.swf", "pictures/1.png"})
            ASSERT_TRUE(zip.AddFile(Wide(pages / page), false));
        ASSERT_TRUE(zip.CloseWriter());
        StoreProduct guide{.id = id, .folder = 12, .type = 7, .name = name, .fileName = name + ".zip"};
        guide.bytes = StoreServer::Pack(guide, ReadFile(pages / "guide.zip"));
        m_test.server.Sell(guide);
    }
    std::string ReadDocument() {
        const std::string path = z48PAString(m_service->GetGuidePath().GetData()).c_str();
        return fs::exists(path) ? ReadFile(path) : "";
    }
    bool Shows(const std::string& text) {
        for (int32_t i = 0; i < 5000 && ReadDocument() != text; ++i) {
            z48PThread::Sleep(1);
            m_test.host.Tick(200);
        }
        return ReadDocument() == text;
    }

    TestStore m_test;
    const fs::path m_folder = m_test.owner.folder / "Data/TravelGuides";
    std::unique_ptr<CTravelGuideService> m_service = std::make_unique<CTravelGuideService>(m_test.store->GetItems());
};

TEST_F(TravelGuideConcurrent, IsUnpackedBesideItsPackage) {
    EXPECT_EQ(m_service->DeleteGuide(), z48Api::KNotFound);
    EXPECT_EQ(z48PWString(m_service->GetGuidePath().GetData()), u"TravelGuide.swf");
    Sell(kGuide, "Lorngau");
    ASSERT_EQ(m_test.Open(), 0);
    ASSERT_EQ(m_test.Download(kGuide), 0);
    m_service->AddItem(m_test.GetItem(kGuide));
    EXPECT_TRUE(Shows("Welcome"));
    m_service.reset();  // waits for the rest of it
    EXPECT_EQ(std::distance(fs::recursive_directory_iterator(m_folder), {}), 5);

    m_service = std::make_unique<CTravelGuideService>(m_test.store->GetItems());
    CContentStoreItem& item = m_test.GetItem(kGuide);
    m_service->AddItem(item);
    EXPECT_EQ(ReadDocument(), "Welcome");
    EXPECT_EQ(item.DeleteContent(), z48Api::KNoError);
    m_service->RemoveItem(item);
    EXPECT_TRUE(fs::is_empty(m_folder));
}

// The first one of the list is the one that is opened, whatever came first.
TEST_F(TravelGuideConcurrent, EachIsUnpacked) {
    Sell(kGuide, "Lorngau");
    Sell(kOtherGuide, "Wallern");
    ASSERT_EQ(m_test.Open(), 0);
    for (const int32_t id : {kOtherGuide, kGuide}) ASSERT_EQ(m_test.Download(id), 0);
    for (const int32_t id : {kOtherGuide, kGuide}) m_service->AddItem(m_test.GetItem(id));
    EXPECT_TRUE(Shows("Welcome"));
    for (const int32_t id : {kOtherGuide, kGuide}) {
        EXPECT_EQ(m_test.GetItem(id).DeleteContent(), z48Api::KNoError);
        m_service->RemoveItem(m_test.GetItem(id));
    }
    EXPECT_TRUE(fs::is_empty(m_folder));
}

}  // namespace
