/*
 * Checks that the looks of the map layers survive being saved and loaded. The tests change layers
 * through the layer manager, write them with its colour scheme and compare a dump of all default
 * and current values before and after. Older and rearranged forms of the file have to give the
 * same values, and damaged ones must leave the layers as they were. The last test reaches single
 * layers through the groups that the scheme offers to editors.
 */
#include "Engine/Layers/ColorScheme.h"

#include <cstring>

#include "Engine/Layers/LayerMgr.h"
#include "Platform/Db/db_table.h"
#include "Platform/IO/MemStream.h"
#include "tests/support/Engine/TestLayerView.h"
#include "tests/support/TempFolder.h"
#include "tests/support/TestPlatform.h"

using namespace z48Api;
using z48ApiImpl::CStringImpl;
using enum ILayerManager::EGroup;

namespace {

class ColorScheme : public PlatformTest {
protected:
    static constexpr size_t kTable = 68 + 9 + 36;  // where the table's own header begins

    static CStringImpl Path(const std::string& path) { return CStringImpl(z48PWString(z48PATextRef(path))); }

    // Each value of each layer, as text.
    std::string Describe() {
        // Default and current value go in one after the other, so a difference in either shows.
        // The string is built with its length, as the bytes may contain zeros.
        z48PBinMem stream;
        for (const CLayer& layer : m_layers.GetLayers()) {
            for (const CLayerItem& item : layer.GetItems()) {
                item.GetDefaultValue().WriteToStream(stream);
                item.GetCurrentValue().WriteToStream(stream);
            }
        }
        return {reinterpret_cast<const char*>(stream.GetData()), static_cast<size_t>(stream.GetSize())};
    }

    // Differs from what the engine comes with.
    void Change() {
        m_layers.SetLayerColor(eRoads, 3, eColor1, 0xFF123456);
        // Default and current colour get different values, so that a mix-up of the two would show.
        // The test with damaged files also searches for these two colours.
        m_layers.SetLayerColor(eRoads, 3, eColor1, 0xFF654321, CLayer::EVersion::Default);
        m_layers.SetLayerIntegerProperty(eCities, 1, eInteger0, 7);
        m_layers.SetLayerFloatProperty(ePois, 7, eFloat0, 0.5f);
        for (CLayer& layer : m_layers.GetLayers()) {
            for (CLayerItem& item : layer.GetItems()) {
                // The last width depends on the key, from 0 to 7, so that values which land at the
                // wrong item are noticed.
                item.GetCurrentValue().SetWidth({1, 2, static_cast<int32_t>(item.GetKey() & 7)});
                item.GetCurrentValue().SetFont({3, 4});
            }
        }
    }

    TempFolder m_folder;
    TestLayerView m_view;
    CLayerMgr m_layers{m_view};
    // Refers into m_layers and so has to be declared after it.
    CColorScheme& m_scheme = m_layers.GetColorScheme();
};

TEST_F(ColorScheme, ReadsBackWhatItWrote) {
    const std::string path = m_folder / "own.lgd";
    const std::string original = Describe();
    Change();
    const std::string changed = Describe();
    ASSERT_NE(changed, original);
    ASSERT_EQ(m_scheme.Save(Path(path), false), KNoError);
    // Without the permission to overwrite, the existing file is refused.
    EXPECT_EQ(m_scheme.Save(Path(path), false), KAlreadyExists);
    m_scheme.ResetToDefaults();
    EXPECT_EQ(Describe(), original);

    m_view.styleChanges = 0;
    ASSERT_EQ(m_scheme.Load(Path(path)), KNoError);
    EXPECT_EQ(Describe(), changed);
    EXPECT_EQ(m_scheme.Load(Path(path)), KNoError);
    // Both loads restyle the map, but only the first brings new labels. The label count is not set
    // back above, so it also shows that saving and resetting have not added to it.
    EXPECT_EQ(m_view.styleChanges, 2);
    EXPECT_EQ(m_view.labelChanges, 1) << "only for another scheme";
    ASSERT_EQ(m_scheme.Save(Path(path), true), KNoError);
    EXPECT_EQ(Describe(), changed);
}

TEST_F(ColorScheme, ReadsWhatOthersWrote) {
    Change();
    const std::string changed = Describe();
    z48PBinMem stream;
    ASSERT_TRUE(CColorScheme::Write(stream, m_layers.GetLayers()));
    const std::span<const uint8_t> bytes = stream.GetBytes();
    const std::vector<uint8_t> written(bytes.begin(), bytes.end());

    // The oldest header has no signature and no reserved nodes.
    std::vector<uint8_t> oldest = written;
    // Makes sure that kTable still points at the signature: five letters and the closing zero.
    ASSERT_EQ(std::memcmp(&oldest[kTable], "ASBT2", 6), 0);
    // Leaves out the 6 bytes of the signature and the 12 bytes from 18 to 29, so that 12 + 16 = 28
    // bytes of header remain. Both copies read from the untouched original, because the places
    // overlap.
    std::copy_n(&written[kTable + 6], 12, &oldest[kTable]);
    std::copy_n(&written[kTable + 30], 16, &oldest[kTable + 12]);
    // The same with larger nodes, and with places that count from the beginning of the file.
    std::vector<uint8_t> moved(written.begin(), written.begin() + 68);
    {
        z48PDbDatabase source, target;
        // The source sees only what follows the first 68 bytes and counts from 0. The target is
        // attached at 68, so its places include those bytes.
        ASSERT_TRUE(source.Attach(std::make_unique<z48PBinMem>(bytes.subspan(68)), 0, true));
        ASSERT_TRUE(target.Attach(std::make_unique<z48PBinMem>(68u), 68, false));
        // A record is two layer values in a row, which are copied without regard to their meaning.
        struct TBytes : z48PDbRecord {
            bool Load(z48PStream& from) override { return first.ReadFromStream(from) && second.ReadFromStream(from); }
            bool Save(z48PStream& to) override { return first.WriteToStream(to) && second.WriteToStream(to); }
            CLayerValue first, second;
        } record;
        z48PDbTable<uint32_t, 15> table;
        z48PDbTable<uint32_t, 33> larger;
        ASSERT_TRUE(table.Open(source, u"Layers_Prop") && larger.Create(target, u"Layers_Prop", {.uniqueKeys = true}));
        for (auto it = table.Begin(); it; it.Next()) {
            ASSERT_TRUE(table.ReadRecord(it, record) && larger.Insert(it.GetKey(), record));
        }
        // The nodes have to be written out before the size is asked for and the bytes are read
        // back.
        ASSERT_TRUE(target.Flush());
        moved.resize(static_cast<size_t>(target.GetEnd()));
        ASSERT_EQ(target.ReadAt(68, std::span(moved).subspan(68)), moved.size() - 68);
    }
    for (const auto& file : {written, oldest, moved}) {
        // Back to the defaults first, so that a file that changes nothing cannot pass on the
        // values of the one before.
        m_scheme.ResetToDefaults();
        EXPECT_EQ(CColorScheme::Read(file, m_layers.GetLayers()), KNoError);
        EXPECT_EQ(Describe(), changed);
    }
}

TEST_F(ColorScheme, StaysWhenAnotherOneCannotBeLoaded) {
    const std::string path = m_folder / "good.lgd", bad = m_folder / "bad.lgd";
    Change();
    ASSERT_EQ(m_scheme.Save(Path(path), false), KNoError);
    ASSERT_EQ(m_scheme.Load(Path(path)), KNoError);
    const std::string before = Describe();
    const std::string good = ReadFile(path);

    // A colour becomes an integer. Its record: two values of 5 bytes.
    std::string otherType = good;
    // The default colour 0xFF654321 comes first, then the current one 0xFF123456, each as a type
    // byte 0 and four bytes with the lowest first. The length is given because the text begins
    // with a zero.
    const size_t record = otherType.find(std::string("\0\x21\x43\x65\xFF\0\x56\x34\x12\xFF", 10));
    ASSERT_NE(record, otherType.npos);
    // Both values of the record change their type, at 0 and at 5, so that they still agree with
    // each other.
    otherType[record] = otherType[record + 5] = 1;
    std::string unknownType = good;
    unknownType[record] = 9;
    std::string checked = good;
    // One flipped bit behind the first 68 bytes, within the database.
    checked[70] ^= 1;

    const struct {
        const char* name;
        std::string bytes;
    } cases[] = {{"empty", ""},           {"short", good.substr(0, 99)}, {"half", good.substr(0, good.size() / 2)},
                 {"check word", checked}, {"unknown type", unknownType}, {"other type", otherType}};
    for (const auto& test : cases) {
        WriteFile(bad, test.bytes);
        EXPECT_LT(m_scheme.Load(Path(bad)), 0) << test.name;
        EXPECT_EQ(Describe(), before) << test.name;
    }
    // Only one of the six files fails by its check word. The two with a changed type are refused
    // for their contents.
    EXPECT_EQ(m_log.Count("CRC check failed"), 1u);
    EXPECT_EQ(m_scheme.Load(Path(m_folder / "none.lgd")), KNotFound);
    EXPECT_EQ(m_scheme.GetCurrentName(), Path(path).Text());
}

TEST_F(ColorScheme, ShowsEditorsTheLayers) {
    EXPECT_EQ(m_scheme.GetGroupsCount(), 7);
    EXPECT_EQ(z48PWString(m_scheme.GetGroupName(3).GetData()), u"AREAS");
    // The same layer is reached by its index in the group and by its key.
    ILayer* const waters = m_scheme.GetGroupItem(eAreas, 7);
    ASSERT_EQ(waters, m_layers.GetLayers().Find(eAreas, eWaterPolyline));
    EXPECT_EQ(waters->GetItem(0)->GetCurrentValue().SetColor(0xFF001122), KNoError);
    // Carries the new colour over to a linked layer, slightly darker: 0x11 becomes 0x10, 0x22
    // becomes 0x20, and the alpha stays.
    m_scheme.ApplyLinks();
    TRgba color = 0;
    EXPECT_TRUE(m_layers.GetLayerColor(eAreas, 9, eColor1, color));
    EXPECT_EQ(color, 0xFF001020u);
    // An index behind the last layer gives null, and so does group 7, as the seven groups count
    // from 0 to 6.
    EXPECT_FALSE(m_scheme.GetGroupItem(eAreas, 14));
    EXPECT_FALSE(m_scheme.GetGroupItem(7, 0));
}

}  // namespace
