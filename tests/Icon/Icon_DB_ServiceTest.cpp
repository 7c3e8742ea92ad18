/*
 * Drives the icon database service against real files in a temporary folder and checks its
 * results, its log lines and the raw bytes it leaves. The fixture writes a built-in database with
 * one icon, while a user database comes into being when a test registers its path. Registering
 * gives a resource id, which AddIcon takes and puts into the icon ids it returns. The tests
 * unregister a user file before they patch, rewrite or move it. Several of them damage bytes, lose
 * a sector or refuse memory, and then look at what has become of the file and of the ids already
 * given out.
 */
#include "Icon/Icon_DB_Service.h"

#include <filesystem>

#include "Icon/Icon_Id.h"
#include "Platform/Core/System.h"
#include "sample/icons/IconSketch.h"
#include "tests/support/CardAway.h"
#include "tests/support/HeapRefusal.h"
#include "tests/support/LostSector.h"
#include "tests/support/TempFolder.h"
#include "tests/support/TestPlatform.h"
#include "tests/support/TestText.h"

using namespace z48Api;
using Icon::DB::IconFormat;

namespace {

// Where a new database has these, from the beginning of the file.
constexpr size_t kOwnHeader = 95;
// The table's own header begins with ten bytes of mark and number, so the tag is at 95 + 10 = 105,
// the next free index at 109 and the resource id at 113, four bytes each.
constexpr size_t kTag = kOwnHeader + 10;
constexpr size_t kNextIndex = kOwnHeader + 14;
constexpr size_t kResourceId = kOwnHeader + 18;

class IconDatabase : public PlatformTest {
protected:
    IconDatabase() {
        // A new table gives index 0 first, so the tests know this icon by id 0. The database and
        // the table go out of scope with the constructor, before a service opens the file.
        z48PDbDatabase database;
        Icon::DB::IconTable icons;
        EXPECT_TRUE(database.Create(Wide(m_builtIn)) && icons.Create(database, Icon::DB::gReadOnlyResId));
        const std::string picture = WritePicture("built-in.png", 8, 8);
        const std::string bytes = ReadFile(picture);
        EXPECT_EQ(icons.AddRecord({reinterpret_cast<const uint8_t*>(bytes.data()), bytes.size()}, IconFormat::Png), 0);
    }

    std::string WritePicture(const std::string& name, int32_t width, int32_t height, int32_t depth = 24) {
        z48POffscreen picture(width, height, z48POffscreen::PColorDepth(depth), z48POffscreen::typeMemory,
                              z48POffscreen::clrTypeBGR, 1);
        picture.GradientFill({0, 0, width, height}, 0x0000FF, 0xFF0000);
        EXPECT_TRUE(Save(picture, name)) << name;
        return m_folder / name;
    }
    bool Save(const z48POffscreen& picture, const std::string& name) const {
        const z48PWString path = Wide(m_folder / name);
        // The ending picks the format, and a name with none of these three becomes a BMP.
        return name.ends_with("png")   ? picture.SavePNG(path)
               : name.ends_with("gif") ? picture.SaveGIF(path, false)
               : name.ends_with("jpg") ? picture.SaveJPEG(path, 90)
                                       : picture.SaveBMP(path);
    }
    // Overwrites four bytes in place, so the file keeps its length. The offset plus four must not
    // pass the end of the file.
    void Patch(const std::string& path, size_t offset, uint32_t value) {
        std::string bytes = ReadFile(path);
        std::memcpy(bytes.data() + offset, &value, sizeof value);
        WriteFile(path, bytes);
    }

    // Has to stay the first member, because the two paths below are built from it and members are
    // initialised in the order of their declaration.
    TempFolder m_folder;
    const std::string m_builtIn = m_folder / "Icon.db";
    const std::string m_user = m_folder / "RWIcon.db";
};

TEST_F(IconDatabase, NewFileHasItsLayout) {
    Icon::DB::Service service;
    const int32_t id = service.RegisterResource(Wide(m_user));
    // A new file takes its id from the low twelve bits of the hash of its path. The id is also
    // written into the file, as the last check shows.
    EXPECT_EQ(id, Wide(m_user).Hash() & 0xFFF);
    const std::string bytes = ReadFile(m_user);
    // Stops the test if the file is short, because the memcpy below takes eight bytes from offset
    // 109 whatever the length.
    ASSERT_GE(bytes.size(), 303u);
    EXPECT_EQ(bytes.substr(0, 9), std::string("ASDB1\1\0\0\0", 9));
    EXPECT_EQ(bytes.substr(9, 12), std::string("i\0c\0o\0n\0s\0\0\0", 12));
    // The length is given because the text holds zero bytes, at which a plain C string would end.
    // These 22 bytes and 28 zeros fill the 50 from offset 45 up to kOwnHeader.
    const std::string header("ASBT2\0\x75\0\0\0\1\0\0\0\0\2\0\0\xFF\xFF\xFF\xFF", 22);
    EXPECT_EQ(bytes.substr(45, 50), header + std::string(28, '\0'));
    EXPECT_EQ(bytes.substr(kOwnHeader, 14), std::string("brisel\1\0\0\0\x1E\x16\x56\x4F", 14));
    uint32_t own[2];
    std::memcpy(own, bytes.data() + kNextIndex, sizeof own);
    EXPECT_EQ(own[0], 0u);
    EXPECT_EQ(own[1], static_cast<uint32_t>(id));
}

TEST_F(IconDatabase, KeepsTheIconsOfTheUser) {
    Icon::DB::Service service;
    ASSERT_EQ(service.OpenReadOnlyResource(Wide(m_builtIn)), KNoError);
    EXPECT_EQ(service.OpenReadOnlyResource(Wide(m_builtIn)), KInUse);
    auto resource = static_cast<uint32_t>(service.RegisterResource(Wide(m_user)));
    const auto getSize = [&](int32_t id) {
        TScreenSize size;
        EXPECT_EQ(service.GetIconSize(size, IconImpl(id)), KNoError);
        return size;
    };

    const std::string small = WritePicture("small.png", 200, 200);
    const std::string large = WritePicture("large.bmp", 300, 200);
    const int32_t first = service.AddIcon(Wide(small), resource);
    EXPECT_EQ(first, Icon::MakeId(Icon::InDatabase, resource, 0));
    EXPECT_EQ(getSize(first), (TScreenSize{200, 200}));
    const int32_t second = service.AddIcon(Wide(large), resource);
    // The longer side comes down to 256 and the other follows with its fraction cut off: 200 * 256
    // / 300 = 170.67 gives 170.
    EXPECT_EQ(getSize(second), (TScreenSize{256, 170}));
    const int32_t third = service.AddIconUnscaled(Wide(large), resource);
    EXPECT_EQ(getSize(third), (TScreenSize{300, 200}));
    // The height would come to 0.28 here, but a side never falls below 1. The tiny picture after
    // it is not enlarged.
    EXPECT_EQ(getSize(service.AddIcon(Wide(WritePicture("line.jpg", 900, 1)), resource)), (TScreenSize{256, 1}));
    EXPECT_EQ(getSize(service.AddIcon(Wide(WritePicture("tiny.gif", 5, 6, 8)), resource)), (TScreenSize{5, 6}));

    // One built-in icon and five of the user. The built-in one comes first, so position 2 is the
    // user's second icon and 6 is one past the end.
    EXPECT_EQ(service.GetIconCount(), 6);
    EXPECT_EQ(service.GetIconIdByIndex(0), 0);
    EXPECT_EQ(service.GetIconIdByIndex(2), second);
    EXPECT_EQ(service.GetIconIdByIndex(6), -1);
    EXPECT_EQ(service.RemoveIcon(second), KNoError);
    EXPECT_EQ(service.RemoveIcon(second), KNotFound);
    EXPECT_EQ(service.CheckIcon(second), KNotFound);
    EXPECT_EQ(service.RemoveIcon(0), KNotSupported);

    // All that is there the next time, and no id comes again.
    service.UnregisterResource(resource);
    // Once its resource is unregistered an icon is out of reach, and the id is no longer good for
    // adding.
    EXPECT_EQ(service.CheckIcon(third), KNotFound);
    EXPECT_EQ(service.AddIcon(Wide(small), resource), KBadArgument);
    // The id now comes from inside the file and not from the new path, so icon ids given out
    // earlier still work after a move.
    std::filesystem::rename(m_user, m_folder / "moved.db");
    EXPECT_EQ(service.RegisterResource(Wide(m_folder / "moved.db")), static_cast<int32_t>(resource));
    EXPECT_EQ(service.CheckIcon(third), KNoError);
    // Indexes 0 to 4 are used up, the removed one among them, so the next is 5. The counter is
    // kept in the file and survives the reopening.
    EXPECT_EQ(service.AddIcon(Wide(small), resource), first + 5);

    service.CloseReadOnlyResource();
    // The user's resource is still registered, but the lookup is refused without the built-in
    // database.
    EXPECT_EQ(service.CheckIcon(third), KNotAllowed);
    EXPECT_EQ(service.RemoveIcon(third), KIoError);
}

TEST_F(IconDatabase, RefusesWhatIsNoIcon) {
    Icon::DB::Service service;
    const auto resource = static_cast<uint32_t>(service.RegisterResource(Wide(m_user)));
    WriteFile(m_folder / "text.txt", "text");
    WriteFile(m_folder / "broken.png", "text");
    EXPECT_EQ(service.AddIcon(Wide(m_folder / "text.txt"), resource), KNotSupported);
    // The ending fits but the content is no picture, which gives the same result as the text file.
    EXPECT_EQ(service.AddIcon(Wide(m_folder / "broken.png"), resource), KNotSupported);
    EXPECT_EQ(service.AddIcon(Wide(m_folder / "missing.CVG"), resource), KNotFound);
    service.UnregisterResource(resource);

    // Sets the counter to the last index an id can hold, which spares adding icons up to there.
    // The first icon still gets it and the second finds none left.
    Patch(m_user, kNextIndex, Icon::kIndexCount - 1);
    ASSERT_EQ(service.RegisterResource(Wide(m_user)), static_cast<int32_t>(resource));
    const std::string picture = WritePicture("icon.png", 4, 4);
    EXPECT_EQ(Icon::GetIndex(service.AddIcon(Wide(picture), resource)), Icon::kIndexCount - 1);
    EXPECT_EQ(service.AddIcon(Wide(picture), resource), KOutOfRange);
}

TEST_F(IconDatabase, DamagedBuiltInIconsStayAsTheyAre) {
    const std::string whole = ReadFile(m_builtIn);
    // The entries hit the mark of the file, the table's name, the mark of the general table
    // header, then the mark, the number and the tag of the own header. A foreign tag rules out a
    // built-in file, though a user file with one is accepted.
    static constexpr struct {
        size_t offset;
        uint32_t value;
    } kDamages[] = {{0, 0}, {9, 0}, {45, 0}, {kOwnHeader, 0}, {kOwnHeader + 6, 2}, {kTag, 1}};
    Icon::DB::Service service;
    for (const auto& damage : kDamages) {
        // Begins again from the whole file, so that each round has a single damage.
        WriteFile(m_builtIn, whole);
        Patch(m_builtIn, damage.offset, damage.value);
        const std::string damaged = ReadFile(m_builtIn);
        EXPECT_EQ(service.OpenReadOnlyResource(Wide(m_builtIn)), KResourceMissing) << damage.offset;
        EXPECT_EQ(service.GetIconCount(), KNotAllowed);
        // A built-in file is neither repaired nor moved when opening fails.
        EXPECT_EQ(ReadFile(m_builtIn), damaged);
    }
    EXPECT_EQ(service.OpenReadOnlyResource(Wide(m_folder / "none")), KResourceMissing);
}

TEST_F(IconDatabase, DamagedIconsOfTheUserArePutAside) {
    Icon::DB::Service service;
    const int32_t resource = service.RegisterResource(Wide(m_user));
    service.UnregisterResource(static_cast<uint32_t>(resource));
    const std::string whole = ReadFile(m_user);
    const std::string aside = m_user + ".damaged";

    Patch(m_user, kTag, 1);
    EXPECT_EQ(service.RegisterResource(Wide(m_user)), resource) << "another program's tag is no damage";
    service.UnregisterResource(static_cast<uint32_t>(resource));
    EXPECT_FALSE(std::filesystem::exists(aside));

    // The last entry stores resource id 9, which is below the range for user files and counts as
    // damage just like a wiped mark.
    for (const auto& [offset, value] : {std::pair{size_t{0}, 0u}, {kOwnHeader, 0u}, {kResourceId, 9u}}) {
        WriteFile(m_user, whole);
        Patch(m_user, offset, value);
        const std::string damaged = ReadFile(m_user);
        // An empty file with a new id now stands at the old path. With the old id, an icon id from
        // before could lead to a different picture.
        const int32_t other = service.RegisterResource(Wide(m_user));
        EXPECT_TRUE(other >= 10 && other < 4096 && other != resource) << "its ids have been given out: " << other;
        service.UnregisterResource(static_cast<uint32_t>(other));
        // Each round replaces the file that the round before put aside.
        EXPECT_EQ(ReadFile(aside), damaged);
        EXPECT_EQ(ReadFile(m_user).size(), whole.size());
        EXPECT_EQ(m_log.Count("A file is damaged and goes to " + aside), 1u);
        m_log.Clear();
    }

    // The other icons and all ids stay when one is lost.
    WriteFile(m_user, whole);
    service.RegisterResource(Wide(m_user));
    const std::string picture = WritePicture("icon.png", 4, 4);
    const int32_t lost = service.AddIcon(Wide(picture), static_cast<uint32_t>(resource));
    const int32_t kept = service.AddIcon(Wide(picture), static_cast<uint32_t>(resource));
    service.UnregisterResource(static_cast<uint32_t>(resource));
    // The first PNG signature belongs to the icon added first. Changing the four bytes in front of
    // it spoils that record and leaves the headers as they were.
    Patch(m_user, ReadFile(m_user).find("\x89PNG") - sizeof(uint32_t), UINT32_MAX);
    EXPECT_EQ(service.RegisterResource(Wide(m_user)), resource);
    EXPECT_EQ(m_log.Count("A file is damaged and goes to " + aside), 1u);
    // With no built-in database open, CheckIcon would answer KNotAllowed instead of KNotFound.
    ASSERT_EQ(service.OpenReadOnlyResource(Wide(m_builtIn)), KNoError);
    EXPECT_EQ(service.CheckIcon(lost), KNotFound);
    TScreenSize size;
    EXPECT_EQ(service.GetIconSize(size, IconImpl(kept)), KNoError);
    // The counter goes on after the kept icon, so the loss has not set it back.
    EXPECT_EQ(service.AddIcon(Wide(picture), static_cast<uint32_t>(resource)), kept + 1);

    // What can't be opened at all is not judged.
    std::filesystem::create_directory(m_folder / "folder");
    EXPECT_EQ(service.RegisterResource(Wide(m_folder / "folder")), -1);
    EXPECT_TRUE(std::filesystem::is_directory(m_folder / "folder"));
    EXPECT_EQ(m_log.Count("Error open RW Icon database"), 1u);
}

TEST_F(IconDatabase, AFileThatHasLostItsHeadIsInTheWayForOneStart) {
    Icon::DB::Service service;
    const int32_t resource = service.RegisterResource(Wide(m_user));
    service.UnregisterResource(static_cast<uint32_t>(resource));
    // Lives to the end of the test, so the head is still lost when the second registration
    // succeeds.
    const LostSector lost(m_user);
    EXPECT_EQ(service.RegisterResource(Wide(m_user)), -1);
    ASSERT_TRUE(z48Platform::GetSystem()->Init()) << "the next start";
    EXPECT_GE(service.RegisterResource(Wide(m_user)), 10);
}

TEST_F(IconDatabase, NobodyWaitsForEachIconOfALostSector) {
    constexpr int32_t kIcons = 400;
    z48Platform::GetSystem()->SetAppResBasePaths(Wide(m_folder.Path()), Wide(m_folder.Path()));
    const std::string picture = ReadFile(WritePicture("icon.png", 4, 4));
    {
        z48PDbDatabase database;
        Icon::DB::IconTable icons;
        ASSERT_TRUE(database.Open(Wide(m_builtIn), false) && icons.Open(database));
        // Starts at 1 because the fixture has already added an icon, which makes 400 with indexes
        // 0 to 399.
        for (int32_t i = 1; i < kIcons; ++i) {
            icons.AddRecord({reinterpret_cast<const uint8_t*>(picture.data()), picture.size()}, IconFormat::Png);
        }
    }
    TestClock clock;
    Icon::DB::Service service;
    ASSERT_EQ(service.OpenReadOnlyResource(Wide(m_builtIn)), KNoError);
    const auto countMissing = [&] {
        int32_t missing = 0;
        for (int32_t i = 0; i < kIcons; ++i) {
            TScreenSize size;
            if (service.GetIconSize(size, IconImpl(i)) != KNoError) ++missing;
        }
        return missing;
    };
    // The number of the last sector that lies wholly inside the file: a length of 10.5 sectors
    // gives 10 - 1 = 9.
    const auto last = static_cast<int64_t>(std::filesystem::file_size(m_builtIn)) / LostSector::kSize - 1;
    {
        LostSector lost(m_builtIn, last * LostSector::kSize);
        lost.MakeSlow(clock, 1000);
        // Several icons are missing after one attempt to read, so the others were answered without
        // going back to the sector. Otherwise the slow reads would add up icon by icon.
        EXPECT_GT(countMissing(), 1);
        EXPECT_EQ(lost.CountAttempts(), 1);
    }
    clock.AdvanceMs(20'000);
    {
        const CardAway away(m_builtIn);
        EXPECT_GT(countMissing(), 1);
    }
    // The test has not moved the clock since the card came back, so a missing card must leave no
    // waiting time behind.
    EXPECT_EQ(countMissing(), 0);
}

TEST_F(IconDatabase, IconsThatThereIsNoMemoryForAreNotDamaged) {
    Icon::DB::Service service;
    const auto resource = static_cast<uint32_t>(service.RegisterResource(Wide(m_user)));
    service.AddIcon(Wide(WritePicture("icon.png", 4, 4)), resource);
    service.UnregisterResource(resource);
    const std::string icons = ReadFile(m_user);
    bool isRefused = true;
    // The count rises by one each round until a registration goes through without a refusal, so
    // the refusal moves on through the allocations.
    for (int64_t granted = 0; isRefused; ++granted) {
        isRefused = RefuseOne(granted, [&] { service.RegisterResource(Wide(m_user)); });
        service.UnregisterResource(resource);
        // Compared inside ASSERT_TRUE so that a failure prints the count and not two binary files.
        // Lack of memory must not pass for damage and get the file replaced.
        ASSERT_TRUE(ReadFile(m_user) == icons) << granted;
    }
}

// Whatever file an icon came from.
TEST_F(IconDatabase, DrawsWhatItHasTaken) {
    Icon::DB::Service service;
    ASSERT_EQ(service.OpenReadOnlyResource(Wide(m_builtIn)), KNoError);
    const auto resource = static_cast<uint32_t>(service.RegisterResource(Wide(m_user)));
    // Red is 0xFF0000 in the sketch but 0x0000FF for the offscreens below, which have it in the
    // lowest byte.
    WriteFile(m_folder / "red.CVG", IconSketch(10, 10).Fill(0xFF0000).Rect(0, 0, 10, 10).MakeCvg());
    // A header of 18 bytes and a single 24-bit pixel, stored as blue, green, red.
    const std::string tga("\0\0\2\0\0\0\0\0\0\0\0\0\1\0\1\0\x18\0\0\0\xFF", 21);
    WriteFile(m_folder / "red.tga", tga);
    for (const char* name : {"png", "bmp", "jpg", "gif"}) {
        z48POffscreen red(10, 10, z48POffscreen::PColorDepth(name[0] == 'g' ? 8 : 24), z48POffscreen::typeMemory,
                          z48POffscreen::clrTypeBGR, 1);
        // The 8-bit picture for the GIF draws through a palette, so pure red has to be in it.
        red.SetColorTableEntry(7, 0x0000FF);
        red.GradientFill({0, 0, 10, 10}, 0x0000FF, 0x0000FF);
        ASSERT_TRUE(Save(red, std::string("red.") + name)) << name;
    }
    for (const char* name : {"red.CVG", "red.tga", "red.png", "red.bmp", "red.jpg", "red.gif"}) {
        const int32_t id = service.AddIcon(Wide(m_folder / name), resource);
        ASSERT_GE(id, 0) << name;
        for (const int32_t depth : {16, 24, 32}) {
            for (const int32_t side : {10, 17}) {
                z48POffscreen target(side, side, z48POffscreen::PColorDepth(depth), z48POffscreen::typeMemory,
                                     z48POffscreen::clrTypeBGR, 1);
                ASSERT_EQ(service.LoadIcon(target, IconImpl(id)), KNoError) << name << depth;
                // The middle pixel: with side 17 and depth 24 it starts at byte 8 * 24 / 8 = 24.
                const uint8_t* pixel = target.GetRow(side / 2) + side / 2 * depth / 8;
                // At 16 bits red fills the upper five bits of the second byte, so full red reads
                // 0xF8; at 24 and 32 it is the third byte. The limits leave room for the losses of
                // JPEG.
                EXPECT_GT(pixel[depth == 16 ? 1 : 2], 0xF0) << name << ' ' << depth << ' ' << side;
                EXPECT_LT(pixel[0], 0x10) << name << ' ' << depth << ' ' << side;
            }
        }
    }
}

// Every folder can hold the user's icons.
TEST_F(IconDatabase, PathsNeverLeadToAReservedResource) {
    for (char16_t unit = 0x1000; unit < 0x2000; ++unit) {
        // Tries 4096 paths of one character each. Ids below 10 are reserved, and twelve bits end
        // at 4095.
        const uint32_t id = Icon::DB::Resource::GetUserResId({&unit, 1});
        ASSERT_TRUE(id >= 10 && id < 4096) << id;
    }
}

}  // namespace
