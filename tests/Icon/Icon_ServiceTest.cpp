#include "Icon/Icon_Service.h"

#include <vector>

#include "Engine/ApiImpl/Values/ApiContext.h"
#include "Icon/Icon_Id.h"
#include "tests/support/Engine/TestBitmap.h"
#include "tests/support/Engine/TestPhone.h"
#include "tests/support/TestPlatform.h"

using namespace z48Api;
using z48ApiImpl::CStringImpl;

namespace {

using EEncoding = IRenderContext::EEncoding;

using Bitmap = TestBitmap;

// Icons whose left half is of one colour and whose right half is transparent. It keeps count.
class HalfLoader : public Icon::Loader {
public:
    EApiResult LoadIcon(z48POffscreen& target, const BaseIconImpl&) override {
        ++loads;
        const z48POffscreen::TInfo& info = target.GetInfo();
        std::fill_n(target.GetBits(), info.GetSize(), uint8_t{0});
        for (int32_t y = 0; y < info.height; ++y) {
            std::fill_n(target.GetRow(y), info.width / 2 * info.depth / 8, uint8_t{0xFF});
        }
        return KNoError;
    }
    EApiResult GetIconSize(TScreenSize& size, const BaseIconImpl&) override {
        size = {3, 4};
        return KNoError;
    }

    int loads = 0;
};

class IconService : public PlatformTest {
protected:
    IconService() { m_icons.SetLoader(Icon::OfHost, &m_loader); }
    static int32_t GetId(uint32_t index) { return Icon::MakeId(Icon::OfHost, 0, index); }

    HalfLoader m_loader;
    Icon::Service m_icons;
};

TEST_F(IconService, KeepsPicturesApartByAllThatTheyDependOn) {
    const struct {
        uint32_t index;
        int32_t width, height, depth;
    } pictures[] = {{1, 32, 32, 16}, {1, 32, 32, 24}, {1, 32, 32, 32},
                    {1, 32, 64, 24}, {1, 64, 32, 16}, {2, 32, 32, 16}};
    for (int round = 0; round < 2; ++round) {
        for (const auto& picture : pictures) {
            const auto depth = z48POffscreen::PColorDepth(picture.depth);
            const z48POffscreen* image =
                m_icons.GetCachedImage(IconImpl(GetId(picture.index)), picture.width, picture.height, depth);
            ASSERT_NE(image, nullptr);
            EXPECT_EQ(image->GetInfo(), (z48POffscreen::TInfo{picture.width, picture.height, depth}));
        }
        EXPECT_EQ(m_loader.loads, 6);
    }
    // The one that was not asked for longest makes room for the 33rd.
    for (uint32_t index = 10; index < 37; ++index) {
        m_icons.GetCachedImage(IconImpl(GetId(index)), 8, 8, z48POffscreen::clrDepthRGB);
    }
    EXPECT_EQ(m_loader.loads, 33);
    m_icons.GetCachedImage(IconImpl(GetId(1)), 32, 32, z48POffscreen::clrDepthRGB);
    EXPECT_EQ(m_loader.loads, 33);
    m_icons.GetCachedImage(IconImpl(GetId(1)), 32, 32, z48POffscreen::clrDepth64k);
    EXPECT_EQ(m_loader.loads, 34);
}

TEST_F(IconService, DrawsIntoBitmapsOfEveryKind) {
    const IconImpl icon(GetId(1));
    for (const EEncoding encoding : {EEncoding::Rgb16, EEncoding::Rgb24, EEncoding::Rgba32}) {
        const uint32_t white = encoding == EEncoding::Rgb16 ? 0xFFFF : 0xFFFFFF;
        Bitmap copied(20, 10, encoding, 0x44);
        ASSERT_EQ(m_icons.DrawIcon(copied, icon, false), KNoError);
        EXPECT_EQ(copied.Get(2, 9) & white, white);
        EXPECT_EQ(copied.Get(17, 9), 0u);

        Bitmap blended(20, 10, encoding, 0x44);
        ASSERT_EQ(m_icons.DrawIcon(blended, icon, true), KNoError);
        EXPECT_NE(blended.Get(2, 9), 0x44444444 & white);
        EXPECT_EQ(blended.Get(17, 9) & white, 0x44444444 & white);

        Bitmap colors(20, 10, encoding), mask(20, 10, encoding, 0x44);
        ASSERT_EQ(m_icons.DrawIconWithMask(colors, mask, icon), KNoError);
        EXPECT_NE(colors.Get(2, 9), 0u);
        EXPECT_EQ(mask.Get(2, 9) & white, 0u);
        EXPECT_EQ(mask.Get(17, 9) & white, white);
    }
    EXPECT_EQ(m_loader.loads, 4);  // of which three with masks

    Bitmap large(256, 256, EEncoding::Rgba32);
    m_icons.DrawIcon(large, icon, true);
    m_icons.DrawIcon(large, icon, true);
    EXPECT_EQ(m_loader.loads, 6) << "large pictures are not kept";
    Bitmap nothing(0, 0, EEncoding::Rgba32);
    EXPECT_EQ(m_icons.DrawIcon(nothing, icon, true), KBadArgument);
}

TEST_F(IconService, NeedsALoaderForTheKindOfIcon) {
    m_icons.SetLoader(Icon::OfHost, nullptr);
    Bitmap bitmap(8, 8, EEncoding::Rgba32);
    TScreenSize size;
    EXPECT_EQ(m_icons.DrawIcon(bitmap, IconImpl(GetId(1)), true), KNotSupported);
    EXPECT_EQ(m_icons.GetIconSize(size, IconImpl(GetId(1))), KNotSupported);
    EXPECT_EQ(m_log.Count("Icon: loader type=1 not supported!"), 2u);
    EXPECT_EQ(m_icons.DrawIcon(bitmap, IconFileImpl(u"missing.png"), true), KNotFound);
    EXPECT_EQ(m_icons.GetIconSize(size, IconFileImpl(u"missing.png")), KNotFound);
}

// Pixels that are not wholly transparent.
int CountVisible(const z48POffscreen& image) {
    int count = 0;
    for (int32_t y = 0; y < image.GetHeight(); ++y) {
        const uint8_t* row = image.GetRow(y);
        for (int32_t x = 0; x < image.GetWidth(); ++x) count += row[4 * x + 3] > 0x40;
    }
    return count;
}

TEST(IconServiceOnAPhone, DrawsEveryIconOfTheCard) {
    TestPhone phone;
    ASSERT_EQ(phone.Start(), KNoError);
    Icon::Service& icons = *z48GetIconService();
    const int32_t count = icons.GetIconCount();
    EXPECT_EQ(count, 1219);
    for (int32_t i = 0; i < count; ++i) {
        IIcon* icon;
        ASSERT_EQ(icons.GetIconAt(icon, i), KNoError);
        ASSERT_EQ(icon->GetId(), i);
        for (const int32_t side : {16, 48}) {
            const z48POffscreen* image = icons.GetCachedImage(*icon, side, side, z48POffscreen::clrDepthRGBA);
            ASSERT_NE(image, nullptr) << i;
            EXPECT_GT(CountVisible(*image), side * side / 12) << i;
        }
        EXPECT_NE(icons.GetCachedImage(*icon, 24, 20, z48POffscreen::clrDepth64k), nullptr) << i;
        EXPECT_NE(icons.GetCachedImage(*icon, 20, 24, z48POffscreen::clrDepthRGB), nullptr) << i;
        icon->Release();
    }
}

TEST(IconServiceOnAPhone, ServesItsHost) {
    TestPhone phone;
    ASSERT_EQ(phone.Start(), KNoError);
    IIconDatabase& icons = *phone.GetEngine().GetIconDatabase();
    IIcon* icon;
    EXPECT_EQ(icons.CreateIcon(icon, -1), KBadArgument);
    EXPECT_EQ(icons.CreateIcon(icon, 5000), KNotFound);
    EXPECT_EQ(icons.GetIconAt(icon, icons.GetIconCount()), KOutOfRange);
    EXPECT_EQ(icons.RemoveIcon(IconImpl(5)), KNotSupported);

    // The engine's own pictures are good enough for icons of the user.
    const CStringImpl picture(z48PWString(z48PATextRef(phone / "own.png")));
    ASSERT_TRUE(z48GetIconService()
                    ->GetCachedImage(IconImpl(2), 40, 30, z48POffscreen::clrDepthRGBA)
                    ->SavePNG(picture.GetData()));
    const int32_t id = icons.AddUserIcon(picture);
    ASSERT_GT(id, 0);
    ASSERT_EQ(icons.CreateIcon(icon, id), KNoError);
    EXPECT_EQ(icons.IsIconValid(*icon), KNoError);
    Bitmap stored(40, 30, EEncoding::Rgba32);
    EXPECT_EQ(icon->Draw(stored, false), KNoError);
    EXPECT_EQ(icons.RemoveIcon(*icon), KNoError);
    EXPECT_EQ(icons.IsIconIdValid(id), KNotFound);
    icon->Release();

    ASSERT_EQ(phone.GetEngine().Produce(icon, picture), KNoError);
    EXPECT_EQ(icon->GetSize(), (TScreenSize{40, 30}));
    Bitmap file(40, 30, EEncoding::Rgba32);
    EXPECT_EQ(icon->Draw(file, false), KNoError);
    EXPECT_EQ(file.Get(20, 15), stored.Get(20, 15));
    icon->Release();
    EXPECT_EQ(phone.GetEngine().Produce(icon, CStringImpl(u"missing.png")), KNotFound);
}

}  // namespace
