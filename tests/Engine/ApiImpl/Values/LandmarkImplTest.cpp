#include "Engine/ApiImpl/Values/LandmarkImpl.h"

#include "Engine/ApiImpl/Values/LandmarkCategoryImpl.h"
#include "tests/support/HeapRefusal.h"
#include "tests/support/PrintText.h"
#include "tests/support/StreamForm.h"

using namespace z48ApiImpl;
using z48Api::IconImpl;

namespace {

CLandmarkImpl MakeLandmark() {
    CLandmarkImpl landmark;
    landmark.SetId(8);
    landmark.SetStoreId(0x1000003);
    landmark.userMark = 2;
    landmark.SetName(CStringImpl(u"Mill"));
    landmark.SetDescription(CStringImpl(u"ö"));
    landmark.SetQualifiedCoordinates(CQualifiedCoordinatesImpl(CCoordinatesImpl(48.5, -11.25, 100)));
    landmark.SetArea(CRectangleGeographicArea(CCoordinatesImpl(49, -12), CCoordinatesImpl(48, -11)));
    landmark.SetIcon(IconImpl(0x102));
    landmark.GetAddressInfo().SetField(u"Lane", CAddressInfoImpl::Street);
    landmark.SetPicturePath(CStringImpl(u"m.png"));
    landmark.SetTimestamp(CTimeImpl(z48PTime::FromFields(2024, 3, 5, 7, 8, 9, 42)));
    landmark.GetContactInfo().Add(CContactInfoImpl::Web, u"v.example", u"");
    CLandmarkImpl::TTexts texts;
    texts.Add(CStringImpl(u"##7"));
    landmark.SetTexts(texts);
    return landmark;
}

}  // namespace

TEST(Landmark, IsEmptyWhenNewOrCleared) {
    CLandmarkImpl cleared = MakeLandmark();
    cleared.Clear();
    for (const CLandmarkImpl& landmark : {CLandmarkImpl(), cleared}) {
        EXPECT_EQ(landmark.GetId(), -1);
        EXPECT_EQ(landmark.GetStoreId(), -1);
        EXPECT_EQ(landmark.userMark, -1);
        EXPECT_EQ(landmark.GetIcon().GetId(), -1);
        EXPECT_EQ(landmark.GetHashNumber(), -1);
        EXPECT_FALSE(landmark.GetQualifiedCoordinates().GetCoordinates().IsValid());
        EXPECT_FALSE(landmark.GetTimestamp().IsSet());
        EXPECT_EQ(StreamFormOf(landmark), StreamFormOf(CLandmarkImpl()));
    }
}

TEST(Landmark, Copies) {
    const CLandmarkImpl original = MakeLandmark();
    CLandmarkImpl copy = original;
    const CLandmarkImpl& same = copy;
    copy = same;
    EXPECT_EQ(copy.GetId(), 8);
    EXPECT_EQ(copy.GetStoreId(), 0x1000003);
    EXPECT_EQ(copy.userMark, 2);
    EXPECT_EQ(StreamFormOf(copy), StreamFormOf(original));

    copy.AssignContent(copy);
    EXPECT_EQ(copy.GetId(), -1);
    EXPECT_EQ(copy.GetStoreId(), -1);
    EXPECT_EQ(StreamFormOf(copy), StreamFormOf(original));
}

TEST(Landmark, HasAPlaceOnTheMap) {
    CLandmarkImpl landmark = MakeLandmark();
    EXPECT_EQ(landmark.GetMapPosition(), vec2i(-1125000, 4850000));
    landmark.GetQualifiedCoordinates().GetCoordinates().Set(-0.000015, 0.000014, 0);
    EXPECT_EQ(landmark.GetMapPosition(), vec2i(1, -2));
    EXPECT_EQ(landmark.GetMapEnvelope(), z48PEnvelopei(1, -2, 1, -2));
}

TEST(Landmark, KeepsNumbersInItsTexts) {
    CLandmarkImpl landmark;
    const auto set = [&](std::initializer_list<const char16_t*> texts) {
        CLandmarkImpl::TTexts list;
        for (const char16_t* text : texts) list.Add(CStringImpl(text));
        landmark.SetTexts(list);
    };
    const auto last = [&] { return landmark.GetTextList().Get(landmark.GetTextList().GetCount() - 1)->GetData(); };

    set({u"a", u"##", u"##12x", u"##7"});
    EXPECT_EQ(landmark.GetHashNumber(), 12);

    set({u"X"});
    EXPECT_EQ(landmark.GetTextHexValue(u"K", u"_A"), -1);
    const struct {
        const char16_t* name;
        int32_t value;
        z48PWTextRef text;
    } steps[] = {{u"_A", 255, u"K_Aff"},        {u"_A", 16, u"K_A10"}, {u"_B", -2, u"K_A10_Bfffffffe"},
                 {u"_A", 0, u"K_Bfffffffe_A0"}, {u"_B", -1, u"K_A0"},  {u"_B", -1, u"K_A0"}};
    for (const auto& step : steps) {
        EXPECT_TRUE(landmark.SetTextHexValue(u"K", step.name, step.value));
        EXPECT_EQ(z48PWString(last()), step.text);
        EXPECT_EQ(landmark.GetTextHexValue(u"K", step.name), step.value);
    }
    set({u"K_A1", u"K_A2", u"X"});
    EXPECT_EQ(landmark.GetTextHexValue(u"K", u"_A"), 2);

    for (int64_t granted = 0; granted < 6; ++granted) {
        CLandmarkImpl poor;
        const HeapRefusal refusal(granted, 1);
        const bool isSet = poor.SetTextHexValue(u"K", u"_A", 7);
        EXPECT_EQ(isSet, poor.GetTextHexValue(u"K", u"_A") == 7) << granted;
    }
}

TEST(Landmark, TellsWhenThereIsNoMemoryForAText) {
    const CStringImpl text(u"a text that takes a block of its own");
    CLandmarkImpl place;
    place.GetContactInfo().Add(CContactInfoImpl::Web, text.Text(), text.Text());
    CLandmarkImpl::TTexts texts;
    for (int32_t i = 0; i < 2; ++i) ASSERT_EQ(texts.Add(text), z48Api::KNoError);
    place.SetTexts(texts);
    EXPECT_TRUE(TellsOfEachRefusal([&] { CLandmarkImpl().SetName(text.Text()); }));
    EXPECT_TRUE(TellsOfEachRefusal([&] { CLandmarkImpl().GetAddressInfo().SetField(text, 5); }));
    EXPECT_TRUE(TellsOfEachRefusal([&] { CLandmarkImpl().SetContactInfo(place.GetContactInfo()); }));
    EXPECT_TRUE(TellsOfEachRefusal([&] { CLandmarkImpl().SetTexts(texts); }));
    EXPECT_TRUE(TellsOfEachRefusal([&] { CLandmarkImpl::TTexts copy = texts; }));
    EXPECT_TRUE(TellsOfEachRefusal([&] {
        CLandmarkImpl::TTexts handedOut;
        place.GetTexts(handedOut);
    }));
    EXPECT_TRUE(TellsOfEachRefusal([&] { CLandmarkCategoryImpl().SetName(text); }));
}

TEST(Landmark, StreamForm) {
    const TBytes form = {4 << 2, 'M', 'i', 'l', 'l', 2 << 2, 0xC3, 0xB6,
                         // 48.5, -11.25 and 100 m, then both accuracies
                         0x40, 0x83, 0xE8, 0x1C, 0xE0, 0x62, 0x4B, 0xF9, 0x00, 0xCA, 0x9A, 0x3B, 0, 0, 0, 0, 0, 0, 0xF0,
                         0xBF, 0, 0, 0, 0, 0, 0, 0xF0, 0xBF,
                         // 49, -12 and 48, -11
                         0x80, 0xCE, 0x34, 0x1D, 0x00, 0xF2, 0xD8, 0xF8, 0, 0, 0, 0, 0x00, 0x38, 0x9C, 0x1C, 0x80, 0x88,
                         0x71, 0xF9, 0, 0, 0, 0, 2, 1, 0, 0,                                             // the icon
                         0, 0, 0, 0, 0, 4 << 2, 'L', 'a', 'n', 'e', 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0,  // the address
                         5 << 2, 'm', '.', 'p', 'n', 'g', 0xD1, 0x0F, 3 << 1, 5 << 1, 7 << 1, 8 << 1, 9 << 1, 42 << 1,
                         1 << 2, 0, 9 << 2, 'v', '.', 'e', 'x', 'a', 'm', 'p', 'l', 'e', 2 << 2, 1 << 1, 3 << 2, '#',
                         '#', '7'};
    EXPECT_EQ(StreamFormOf(MakeLandmark()), form);
    const CLandmarkImpl read = FromStreamForm<CLandmarkImpl>(form);
    EXPECT_EQ(read.GetId(), -1);
    EXPECT_EQ(read.GetMapPosition(), vec2i(-1125000, 4850000));

    EXPECT_EQ(FromStreamForm<CLandmarkImpl>(StreamFormOf(CLandmarkImpl())).GetIcon().GetId(), 105);
}

TEST(IconContainer, HoldsACopy) {
    z48Api::CIconContainer container;
    EXPECT_EQ(container.GetId(), -1);
    EXPECT_EQ(container.GetSize(), z48Api::TScreenSize());
    container.Assign(IconImpl(7));
    container.Assign(container);
    EXPECT_EQ(container.GetId(), 7);
    const z48Api::CIconContainer copy = container;
    container.Attach(nullptr);
    EXPECT_EQ(container.GetId(), -1);
    EXPECT_EQ(copy.GetId(), 7);
    EXPECT_EQ(copy.GetSize().width, 50);
}
