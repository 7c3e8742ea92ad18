#include "Engine/ApiImpl/Values/LandmarkCategoryImpl.h"

#include "tests/support/PrintText.h"
#include "tests/support/StreamForm.h"

using namespace z48ApiImpl;

TEST(LandmarkCategory, StreamForm) {
    const TBytes form = {4, 0, 0, 0, 'H', 0, 'o', 0, 'm', 0, 'e', 0, 0, 7, 1, 0, 0};
    EXPECT_EQ(StreamFormOf(CLandmarkCategoryImpl(30, u"Home", 0x107)), form);
    const auto read = FromStreamForm<CLandmarkCategoryImpl>(form);
    EXPECT_EQ(read.GetId(), -1);
    EXPECT_EQ(read.GetName().Text(), u"Home");
    EXPECT_EQ(read.GetIcon()->GetId(), 0x107);

    // The icon of a file.
    const TBytes withFile = {0, 0, 0, 0, 1, 1, 0, 0, 0, 'a', 0};
    EXPECT_EQ(FromStreamForm<CLandmarkCategoryImpl>(withFile).GetIcon()->GetId(), INT32_MIN | 'a');

    TBytes unknown = withFile;
    unknown[4] = 2;
    z48PBinMem stream{std::span<const uint8_t>(unknown)};
    EXPECT_FALSE(CLandmarkCategoryImpl().ReadFromStream(stream));
}

TEST(LandmarkCategory, Copies) {
    CLandmarkCategoryImpl copy;
    copy.Assign(CLandmarkCategoryImpl(3, u"Food", 7));
    const CLandmarkCategoryImpl second = copy;
    EXPECT_EQ(second.GetId(), 3);
    EXPECT_EQ(second.GetIcon()->GetId(), 7);
    copy.Assign(CLandmarkCategoryImpl());
    EXPECT_EQ(copy.GetIcon(), nullptr);
}
