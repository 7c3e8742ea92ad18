/*
 * Feeds an instruction for the driver through its setters and reads it back through getters, icon
 * references, a signpost, a landmark and lane lists. Each fixture test starts with a fresh
 * instruction, so what carries over from step to step is what that test has set. Lanes go in as
 * bit masks, come out as three lists of arrows, and are drawn by an icon that the instruction
 * owns. References to turn icons are read after UpdateIconRefs, the traffic one straight after its
 * setter.
 */
#include <gmock/gmock.h>

#include "Engine/ApiImpl/RunningEngine.h"
#include "Engine/Graphics/Renderer.h"
#include "Engine/Navigation/Instruction/NavigationInstruction.h"
#include "Platform/Core/Edition.h"
#include "tests/support/Engine/TestBitmap.h"
#include "tests/support/Engine/TestMap.h"
#include "tests/support/HeapRefusal.h"
#include "tests/support/TestPlatform.h"
#include "tests/support/TestText.h"

namespace {

using EKind = z48Api::ISpecialIconRef::EKind;

// An arrow is one bit, and the number of the bit is the shape that Describe prints: kLeft is bit 3
// and appears as 3, kRight is bit 9 and appears as 9.
constexpr uint16_t kAhead = 1 << 0, kLeft = 1 << 3, kAround = 1 << 6, kRight = 1 << 9;

// Each pair is one lane, counted from the left: first its arrows, then the advice for it. The list
// must fit into the arrays of TEvaluatedLanes, as count simply grows with each pair.
TEvaluatedLanes MakeLanes(const std::vector<std::pair<int, int>>& arrowsAndAdvice, bool leftHandTraffic = false) {
    TEvaluatedLanes lanes;
    lanes.leftHandTraffic = leftHandTraffic;
    for (const auto& [arrows, advice] : arrowsAndAdvice) {
        lanes.lanes[lanes.count] = static_cast<uint16_t>(arrows);
        lanes.advice[lanes.count++] = static_cast<uint16_t>(advice);
    }
    return lanes;
}

// "3 | 0!! 7 | ": the three lists, their lanes behind commas, a mark for each degree of a suggestion.
std::string Describe(const z48Api::Lane::IInfo& info) {
    std::string text;
    for (const auto* list : {&info.GetLeftExtendedLanes(), &info.GetNormalLanes(), &info.GetRightExtendedLanes()}) {
        for (int32_t lane = 0; lane < list->GetCount(); ++lane) {
            for (int32_t i = 0; i < list->Get(lane)->GetCount(); ++i) {
                const z48Api::Lane::TDirection& arrow = *list->Get(lane)->Get(i);
                // The separator is written with an arrow, not with a lane, so a lane without
                // arrows leaves neither text nor comma.
                text += i > 0 ? " " : lane > 0 ? "," : "";
                text += std::to_string(arrow.shape) + std::string(static_cast<size_t>(arrow.suggestion), '!');
            }
        }
        text += "|";
    }
    return text;
}

std::u16string Read(const z48Api::IString& text) {
    return ToText(z48ApiImpl::TextOf(text));
}

class Instruction : public PlatformTest {
protected:
    CNavigationInstruction m_instruction;
};

TEST(TurnIcons, FollowTheKinds) {
    // Each row is kind, exit and icon id. The exit can decide: kind 24 gives 565 for exit 2 but
    // 563 for exit 5. Kinds 20 and 50 have no icon, which is told by -1.
    const int32_t cases[][3] = {{20, 0, -1},   {21, 2, 102}, {22, 0, 104}, {23, 1, 562}, {24, 2, 565}, {24, 5, 563},
                                {25, -1, 566}, {29, 1, 579}, {30, 1, 581}, {33, 0, 584}, {34, 2, 587}, {35, 0, 588},
                                {38, 0, 591},  {39, 0, 594}, {40, 2, 595}, {46, 0, 601}, {49, 1, 604}, {50, 0, -1}};
    for (const auto& [kind, exit, id] : cases)
        EXPECT_EQ(GetTurnIconId(static_cast<EManoeuvre>(kind), exit), id) << kind;

    // The index counts from the start of its set: 565 - 562 = 3 for turns, 103 - 102 = 1 for
    // flags, 680 - 670 = 10 for traffic. 605 is the last turn, so 606 already gives None.
    const std::tuple<int32_t, EKind, int32_t> sets[] = {
        {565, EKind::Turn, 3},     {605, EKind::Turn, 43}, {606, EKind::None, -1}, {103, EKind::WaypointFlag, 1},
        {680, EKind::Traffic, 10}, {697, EKind::None, -1}, {-1, EKind::None, -1}};
    CSpecialIconRef ref;
    for (const auto& [id, kind, index] : sets) {
        // The same reference is used for all rows, so an id without an icon has to clear the kind
        // and index of the row before. The value 7 is kept even then.
        ref.SetFromIconId(id, 7);
        EXPECT_EQ(std::tuple(ref.GetKind(), ref.GetIndex(), ref.GetValue()), std::tuple(kind, index, 7)) << id;
    }
}

TEST_F(Instruction, IsChangedByNewValuesOnly) {
    z48ApiImpl::CPositionImpl position;
    position.isValid = true;
    // Tabs split the fields of a sign. Only the third one, the direction, is filled, and that is
    // enough for a signpost.
    const TSignTexts sign = GetSegmentTexts(u"", u"\t\tNord\t");
    // The lambdas refer to the locals above, which must outlive them. The time 1 << 32 has zeros
    // in its low 32 bits, so a setter that cut it to 32 bits would be left with 0.
    const std::function<void()> setters[] = {
        [&] { m_instruction.SetDistanceToTurn(12.5); },
        [&] { m_instruction.SetTimeToDestination(int64_t{1} << 32); },
        [&] { m_instruction.SetCurrentStreet(u"Seestrasse"); },
        [&] { m_instruction.SetTurnIcon(EManoeuvre::TurnLeft, 0, false); },
        [&] { m_instruction.SetTrafficIcon(672); },
        [&] {
            m_instruction.SetTrafficCoordinates({720000, 4686000});
        },
        [&] { m_instruction.SetPosition(position); },
        [&] { m_instruction.SetSignpost(sign); },
        [&] {
            m_instruction.BuildLaneInfo(MakeLanes({{kAhead, 0}}));
        },
    };
    // The second round shows that Reset really forgets: the same values must count as new again.
    for (int32_t round = 0; round < 2; ++round) {
        for (const auto& set : setters) {
            set();
            EXPECT_TRUE(m_instruction.IsChanged()) << &set - setters;
            m_instruction.ClearChanged();
            set();
            // Setting an equal value must leave the flag alone, also for the compound ones such as
            // the sign and the lanes.
            EXPECT_FALSE(m_instruction.IsChanged()) << &set - setters;
        }
        m_instruction.UpdateIconRefs();
        const auto getAll = [&] {
            return std::array{m_instruction.HasTurnIcon(), m_instruction.HasSignpost(), m_instruction.HasLaneInfo(),
                              m_instruction.HasTrafficEvent(), m_instruction.GetLaneIcon().HasLanes()};
        };
        // HasLanes is asked of the icon, not of the instruction, so this also proves that the icon
        // follows the lane info, both when it is built and after Reset.
        EXPECT_THAT(getAll(), testing::Each(true));
        m_instruction.Reset();
        EXPECT_THAT(getAll(), testing::Each(false));
    }
}

TEST_F(Instruction, TellsEachValueInItsPlace) {
    using T = CNavigationInstruction;
    // Setter and getter are paired by the value they share, as their names can differ: what
    // SetCurrentRoadClass stores is read by GetCurrentRoadFlag.
    const std::pair<void (T::*)(int32_t), int32_t (T::*)() const> numbers[] = {
        {&T::SetStatus, &T::GetStatus},
        {&T::SetPositionStatus, &T::GetPositionStatus},
        {&T::SetCurrentRoadClass, &T::GetCurrentRoadFlag},
        {&T::SetNextRoadClass, &T::GetNextRoadByte},
        {&T::SetLegIndex, &T::GetLegIndex},
        {&T::SetInstructionIndex, &T::GetInstructionIndex},
        {&T::SetSignpostRoadClass, &T::GetSignpostType},
        {&T::SetTripTime, &T::GetTripTime},
        {&T::SetTrafficDelay, &T::GetTrafficDelay},
        {&T::SetTrafficLevel, &T::GetTrafficLevel},
    };
    const std::pair<void (T::*)(double), double (T::*)() const> distances[] = {
        {&T::SetDistanceToTurn, &T::GetDistanceToTurn},
        {&T::SetDistanceToFollowingTurn, &T::GetDistanceToFollowingTurn},
        {&T::SetDistanceToNextWaypoint, &T::GetDistanceToNextWaypoint},
        {&T::SetDistanceToDestination, &T::GetDistanceToDestination},
        {&T::SetTripDistance, &T::GetTripDistance},
        {&T::SetDistanceToTraffic, &T::GetDistanceToTraffic},
        {&T::SetTrafficLength, &T::GetTrafficLength},
    };
    const std::pair<void (T::*)(z48PWTextRef), const z48Api::IString& (T::*)() const> texts[] = {
        {&T::SetCountry, &T::GetCurrentRoad}, {&T::SetCurrentStreet, &T::GetCurrentStreet},
        {&T::SetNextRoad, &T::GetNextRoad},   {&T::SetSignpostText, &T::GetSignpostText},
        {&T::SetLaneText, &T::GetLaneText},   {&T::SetTrafficText, &T::GetTrafficText},
    };
    // Everything is set before anything is read. As each pair has its own number, from 10 upwards,
    // a setter that writes into the place of another one is found, which a check pair by pair
    // would miss.
    const auto check = [this](const auto& values, auto make, auto read) {
        int32_t next = 10;
        for (const auto& [set, get] : values) (m_instruction.*set)(make(next++));
        next = 10;
        for (const auto& [set, get] : values) EXPECT_EQ(read((m_instruction.*get)()), make(next++));
    };
    const auto same = [](auto value) { return value; };
    check(numbers, same, same);
    check(
        distances, [](int32_t number) { return number + 0.5; }, same);
    // The texts are single letters from "k" (u'a' + 10) on. Each string is a temporary that is
    // gone before the reading starts, so the instruction must hold the text itself.
    check(
        texts, [](int32_t number) { return std::u16string(1, static_cast<char16_t>(u'a' + number)); }, Read);
    m_instruction.SetCompassAngle(75);
    m_instruction.SetTrafficColour(0xFF123456);
    EXPECT_EQ(m_instruction.GetCompassAngle(), 75);
    EXPECT_EQ(m_instruction.GetTrafficColour(), 0xFF123456);
}

TEST_F(Instruction, ShowsWaypointsOnTheWayInTheMakersEdition) {
    // The edition is chosen through the app variant, not handed to the instruction, so it is set
    // before the icon. The same manoeuvre then gives 103 or 104.
    for (const auto& [edition, id] : {std::pair(z48Platform::EEdition::Own, 103), {z48Platform::EEdition::Kvo, 104}}) {
        z48Platform::SetAppVariant(static_cast<uint32_t>(edition));
        m_instruction.SetFollowingExitNumber(4);
        m_instruction.SetFollowingTurnIcon(EManoeuvre::Arrival, 0, true);
        m_instruction.UpdateIconRefs();
        EXPECT_EQ(m_instruction.GetFollowingTurnIcon().GetId(), id);
        // Flags count from 102, so the indices are 1 and 2. The value of the reference is the exit
        // number set above.
        EXPECT_EQ(m_instruction.GetFollowingTurnIconRef().GetIndex(), id - 102);
        EXPECT_EQ(m_instruction.GetFollowingTurnIconRef().GetValue(), 4);
    }
}

TEST_F(Instruction, ShortensTheTextOfATurnAndKeepsIt) {
    // A bracket goes together with the space before it, if there is one, so "A (B) C" keeps a
    // single space. A bracket at the very start stays, since nothing would stand before it, and so
    // do brackets in the wrong order.
    const std::pair<const char16_t*, const char16_t*> cases[] = {{u"Main Street (B12)", u"Main Street"},
                                                                 {u"A (B) C", u"A C"},
                                                                 {u"Main(B12)", u"Main"},
                                                                 {u"(B) C", u"(B) C"},
                                                                 {u"A) B (C", u"A) B (C"}};
    for (const auto& [text, shortText] : cases) {
        m_instruction.SetTurnText(text);
        EXPECT_EQ(Read(m_instruction.GetNextStreet(0)), shortText);
        // Index 1 still gives the full text after the short one has been made.
        EXPECT_EQ(Read(m_instruction.GetNextStreet(1)), text);
    }
}

TEST_F(Instruction, GivesEachRoadNumberItsOwnKind) {
    // Each line of the second text is a row of label, road number, direction and kind. The last
    // row has no direction.
    m_instruction.SetSignpost(GetSegmentTexts(u"", u"12\tE45\tNord\t1\n12\tA7\tAu\t2\n12\tA9\t\t2"));
    const z48Api::ISignpostInfo& sign = m_instruction.GetSignpost();
    std::u16string items;
    for (const z48Api::ISignpostItem& item : sign.GetItems())
        items += Read(item.GetText()) + u':' + char16_t(u'0' + item.GetType());
    // The items don't keep the order of the rows: both numbers of kind 2 come before E45 of kind
    // 1, and A7 stays before A9.
    EXPECT_EQ(items, u"A7:2A9:2E45:1");
    EXPECT_EQ(Read(*sign.GetLabels().Get(0)), u"12");
    EXPECT_EQ(Read(*sign.GetDirections().Get(1)), u"Nord");
}

TEST_F(Instruction, HasNoSignpostThatLacksATextForWantOfMemory) {
    const TSignTexts texts = GetSegmentTexts(u"", u"12\tE45\tNord\t1\n12\tA7\tAu\t2\n12\tA9\t\t2");
    // The source for Assign is filled here, outside the refusals, so that only the copying can run
    // short of memory.
    CSignpostInfo sign;
    sign.Fill(texts);
    EXPECT_TRUE(TellsOfEachRefusal([&] { CSignpostInfo().Fill(texts); }));
    EXPECT_TRUE(TellsOfEachRefusal([&] { CSignpostInfo().Assign(sign); }));
}

TEST_F(Instruction, TellsOfTrafficAsAPlace) {
    // The number passed in is not the icon id: 770 becomes icon 675, which has index 675 - 670 = 5
    // in the traffic set.
    m_instruction.SetTrafficIcon(770);
    EXPECT_EQ(m_instruction.GetTrafficIconRef().GetIndex(), 5);
    m_instruction.SetTrafficText(u"Queue");
    m_instruction.SetTrafficMessage(u"2 km");
    // Longitude comes first, in steps of 1/100000 degree, so 4686000 is latitude 46.86.
    m_instruction.SetTrafficCoordinates({720000, 4686000});
    const z48Api::ILandmark& place = m_instruction.GetTrafficLandmark();
    EXPECT_EQ(place.GetId(), 0x09000000);
    EXPECT_EQ(place.GetIcon().GetId(), 675);
    EXPECT_EQ(Read(place.GetDescription()), u"Queue");
    EXPECT_EQ(Read(place.GetAddressInfo().GetField(17)), u"2 km");
    EXPECT_DOUBLE_EQ(place.GetQualifiedCoordinates().GetCoordinates().GetLatitude(), 46.86);

    // An icon of -1 takes back the whole event, although its text and coordinates were set.
    m_instruction.SetTrafficIcon(-1);
    EXPECT_FALSE(m_instruction.HasTrafficEvent());
    EXPECT_EQ(m_instruction.GetTrafficIconRef().GetKind(), EKind::None);
}

TEST_F(Instruction, SortsLanesAndTheirArrows) {
    // The count claims 99 lanes while one has arrows. The result must equal that of a single lane.
    TEvaluatedLanes tooMany = MakeLanes({{kAhead, 0}});
    tooMany.count = 99;
    // Bit 15 of the advice gives two marks and bit 14 gives one. Bits 12 and 13 move a lane to the
    // left or right list, and bit 13 works from the advice too. Arrows run from left to right, so
    // the turn around (6) stands first; in left-hand traffic it becomes shape 12 and stands last.
    const std::tuple<TEvaluatedLanes, const char*, int32_t, int32_t> cases[] = {
        {MakeLanes({}), "|||", 0, 1},
        {MakeLanes({{1 | 1 << 7, 0x8001}}), "|0!! 7||", 2, 1},
        {MakeLanes({{kAround | kAhead | kLeft, 0}}), "|6 3 0||", 3, 1},
        {MakeLanes({{kAround | kAhead, 0}}, true), "|0 12||", 2, 1},
        {MakeLanes({{0, 0x4004}, {0, 4}, {0x4000, 0}, {kAhead, 0}}), "|2!,2,0||", 104, 32},
        {MakeLanes({{0x1002, 0}}), "1|||", 40, 32},
        {MakeLanes({{0x1002, 0}, {kAhead, 0}, {0, 0x2000 | kRight}}), "1|0|9|", 112, 32},
        {tooMany, "|0||", 1, 1},
    };
    for (const auto& [lanes, text, width, height] : cases) {
        m_instruction.BuildLaneInfo(lanes);
        EXPECT_EQ(Describe(m_instruction.GetLaneInfo()), text);
        // A lone normal lane, or none, gives the number of arrows by 1. Otherwise a lane is 32
        // wide, with 4 for a divider and 8 for one beside an extended lane: 3 * 32 + 2 * 4 = 104,
        // and 3 * 32 + 2 * 8 = 112.
        const z48Api::TScreenSize size = m_instruction.GetLaneIcon().GetSize();
        EXPECT_EQ(std::pair(size.width, size.height), std::pair(width, height)) << text;
    }
}

TEST(LaneIcon, PaintsArrowsAndDividers) {
    TestMap map;
    // Held on the heap so that it can be destroyed before its copied icon is drawn.
    auto instruction = std::make_unique<CNavigationInstruction>();
    CSpecialIcon& icon = instruction->GetLaneIcon();
    // 216 by 64 is twice the icon's size of 108 by 32: three lanes of 64, a divider of 8 and a
    // wide one of 16. The fill of 0x55 shows whether the drawing replaces what was there.
    TestBitmap image(216, 64, TestBitmap::EEncoding::Rgba32, 0x55), none(0, 0, TestBitmap::EEncoding::Rgba32);
    // Without lanes there is nothing to draw, which is told before the lanes are built below.
    EXPECT_EQ(icon.Draw(image, false), z48Api::KNotFound);
    EXPECT_EQ(icon.GetIconTexture(*z48GetRenderer()), kNoDeviceObject);

    instruction->BuildLaneInfo(MakeLanes({{kAhead, 0}, {kAhead, 0x8000 | kAhead}, {0x2000 | kRight, 0}}));
    EXPECT_EQ(icon.Draw(none, false), z48Api::KBadArgument);
    ASSERT_TRUE(map.surface.MakeCurrent());
    uint32_t texture = icon.GetIconTexture(*z48GetRenderer());
    EXPECT_NE(texture, kNoDeviceObject);
    // The texture belongs to the caller, who has to free it.
    z48GetRenderer()->FreeTexture(texture);

    // A copy is the same, and lasts.
    const z48Api::CIconContainer copy(icon);
    EXPECT_TRUE(icon.IsEqual(copy));
    EXPECT_FALSE(CSpecialIcon().IsEqual(copy));
    CNavigationInstruction other;
    other.BuildLaneInfo(MakeLanes({{kAhead, 0}}));
    EXPECT_FALSE(other.GetLaneIcon().IsEqual(copy));
    // The icon's owner goes away here, so the copy can draw only from lanes of its own.
    instruction.reset();
    ASSERT_EQ(copy.Draw(image, false), z48Api::KNoError);
    // The middle of the first lane is grey, as it has no advice. The second lane starts at 64 + 8
    // = 72, and its advised arrow is green.
    EXPECT_EQ(image.Get(32, 44), 0xFFD0D0D0);
    EXPECT_EQ(image.Get(72 + 32, 44), 0xFF00D000);
    EXPECT_EQ(image.Get(68, 10), 0xFFD0D0D0) << "the divider";
    EXPECT_EQ(image.Get(68, 22), 0u) << "and a gap in it";
    EXPECT_EQ(image.Get(144, 10), 0xFFD0D0D0) << "a wider one before the lane that opens";
    // The corner has become transparent: the fill of 0x55 is overwritten, not blended with.
    EXPECT_EQ(image.Get(1, 1) >> 24, 0u);
}

}  // namespace
