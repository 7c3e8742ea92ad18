/*
 * Checks how icon objects are told apart, how the type of a search result picks an icon, and that
 * a copy doesn't depend on its source. The getters look through a container to the icon it holds
 * and return null for what doesn't fit. Null and an empty container pass without a log line, while
 * a wrong kind or a foreign class logs an error.
 */
#include "Icon/Icon_Impl.h"

#include "Platform/IO/MemStream.h"
#include "tests/support/TestPlatform.h"

using namespace z48Api;

namespace {

using IconObjects = PlatformTest;

// Of the host's own making.
struct ForeignIcon : IIcon {
    uint32_t GetImplementationTag() const override { return 7; }
    int32_t GetId() const override { return 1; }
    void Assign(const IIcon&) override {}
    TScreenSize GetSize() const override { return {}; }
    EApiResult Draw(IBitmap&, bool) const override { return KNoError; }
    EApiResult DrawWithMask(IBitmap&, IBitmap&, uint8_t) const override { return KNoError; }
    IIcon* Clone() const override { return nullptr; }
    // Frees nothing, as the test keeps this object on the stack.
    void Release() override {}
};

TEST_F(IconObjects, TellWhatTheyAre) {
    const IconImpl stored(5);
    const IconFileImpl file(u"a");
    EXPECT_EQ(GetIconDbImpl(&stored), &stored);
    EXPECT_EQ(GetBaseIconImpl(&file), &file);
    // An id made from a path has the top bit set: 'a' is 0x61, so this one is 0x80000061, which is
    // negative as an int32_t.
    EXPECT_EQ(static_cast<uint32_t>(file.GetId()), 0x80000000u | u'a');
    EXPECT_EQ(IconFileImpl().GetId(), IIcon::kNoId);

    const CIconContainer container(file);
    ASSERT_NE(GetIconFileImpl(&container), nullptr);
    EXPECT_EQ(GetIconFileImpl(&container)->GetPath(), u"a");
    EXPECT_EQ(GetIconContainer(&container), &container);
    EXPECT_EQ(GetBaseIconImpl(nullptr), nullptr);
    const CIconContainer empty;
    EXPECT_EQ(GetBaseIconImpl(&empty), nullptr);
    EXPECT_TRUE(m_log.GetLines().empty());

    EXPECT_EQ(GetIconDbImpl(&container), nullptr);
    EXPECT_EQ(m_log.Count("<<ERROR>>IIconBase::GetIconDbImpl() returns NULL"), 1u);
    const ForeignIcon foreign;
    EXPECT_EQ(GetBaseIconImpl(&foreign), nullptr);
    EXPECT_EQ(m_log.Count("<<ERROR>>IIconBase::GetIIconBase() - not a ZORVA 48 implementation"), 1u);
}

TEST_F(IconObjects, FollowTheTypeOfASearchResult) {
    // Types 0 and 7 give 175 plus the type. Types 11, 20 and 65535 take the modifier as the icon,
    // and the other rows ignore it.
    static constexpr struct {
        uint32_t type, modifier;
        int32_t icon;
    } kCases[] = {{0, 9, 175},  {7, 9, 182},   {8, 9, 108},   {11, 9, 9},   {20, 87, 87},
                  {13, 9, 117}, {255, 9, 107}, {65535, 5, 5}, {25, 9, 110}, {116, 9, 104}};
    for (const auto& test : kCases) {
        IconImpl icon;
        icon.SetPoiTypeIcon(test.type, test.modifier);
        EXPECT_EQ(icon.GetId(), test.icon) << test.type;
    }
    EXPECT_TRUE(m_log.GetLines().empty());
    // Modifier 88 still comes back and type 9 gives no icon, but together the two calls log two
    // asserts.
    EXPECT_EQ(GetPoiTypeIconIndex(20, 88), 88);
    EXPECT_EQ(GetPoiTypeIconIndex(9, 0), IIcon::kNoId);
    EXPECT_EQ(m_log.Count("Assert"), 2u);
}

TEST_F(IconObjects, OutliveWhatTheyWereCopiedFrom) {
    CIconContainer copy;
    {
        IIcon* source = new CIconContainer(IconFileImpl(u"picture.png"));
        copy.Assign(*source);
        source->Release();
    }
    z48PBinMem stream;
    IconFileImpl read;
    // Writing leaves the position at the end, so the stream has to go back before it is read.
    ASSERT_TRUE(GetIconFileImpl(&copy)->WriteToStream(stream) && stream.SeekToBegin() && read.ReadFromStream(stream));
    EXPECT_EQ(read.GetStreamSize(), stream.GetSize());
    EXPECT_EQ(read.GetPath(), u"picture.png");
    EXPECT_EQ(read.GetId(), copy.GetId());
    read.Reset();
    EXPECT_EQ(read.GetId(), IIcon::kNoId);
}

}  // namespace
