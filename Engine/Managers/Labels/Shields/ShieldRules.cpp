/*
 * Turns the country and category of a road number into the text on its shield and the picture
 * behind it. Both steps look up constant tables through FindRow, where the first matching row
 * wins, so the rows for single categories have to stand before a kAll row of the same country. The
 * text is normalized first, then measured, and its box is what ChooseRoadShield fits the picture
 * around. No state is kept between calls.
 */
#include "Engine/Managers/Labels/Shields/ShieldRules.h"

#include <algorithm>

namespace {

// Sets of categories, a bit for each. Whatever is not one from 1 to 6 has the lowest bit.
using TCategories = uint8_t;
constexpr TCategories kAll = 0xFF;

// Sets one bit for each category: Of(2, 3) is 4 + 8 = 12. Categories have to be from 0 to 7, since
// the cast drops higher bits.
template <class... T>
constexpr TCategories Of(T... categories) {
    return static_cast<TCategories>(((1 << categories) | ...));
}

// The first row of a table that is about the number.
template <class Row, size_t N>
const Row* FindRow(const Row (&table)[N], const TRoadNumberClass& number) {
    // Anything outside 1 to 6 becomes bit 0, which also keeps the shift in range. In these tables
    // only rows made from kAll have that bit, so an unknown category never gets a row meant for a
    // certain one.
    const TCategories category = Of(number.category >= 1 && number.category <= 6 ? number.category : 0);
    const Row* const row = std::find_if(table, table + N, [&](const Row& each) {
        return each.country == number.country && (each.categories & category);
    });
    return row != table + N ? row : nullptr;
}

// --- The text

struct TNumberRule {
    // From "A12b" FirstDigits leaves "12", and FromFirstDigit leaves "12b".
    enum EKept : uint8_t { FirstDigits, FromFirstDigit };

    uint8_t country;
    TCategories categories;
    EKept kept = FirstDigits;
};

// A number without a row keeps its text as it is. The row of country 13 leaves out categories 1
// and 5 but does take in those outside 1 to 6.
constexpr TNumberRule kNumberRules[] = {
    {10, Of(2, 3)},     {13, kAll & ~Of(1, 5)},
    {14, Of(4)},        {17, Of(1)},
    {21, Of(4)},        {30, Of(2)},
    {38, kAll},         {43, kAll},
    {56, Of(2)},        {82, Of(2, 3, 5)},
    {97, Of(1)},        {115, Of(1, 2)},
    {125, Of(3, 4)},    {126, Of(1)},
    {139, kAll},        {147, Of(3)},
    {149, Of(5)},       {155, kAll},
    {162, Of(2)},       {163, Of(1, 2)},
    {175, Of(1, 2, 3)}, {177, Of(3, 4, 5), TNumberRule::FromFirstDigit},
    {197, Of(1, 2, 4)}, {207, Of(2)},
    {225, Of(1, 2, 3)}, {227, kAll},
};

// A number that breaks here must not have a row in kNumberRules, because cutting the text would
// make the start of the second line wrong. Country 30 has a row for category 2 only, and country
// 100 has none.
bool BreaksAtHyphen(const TRoadNumberClass& number) {
    return (number.country == 30 && number.category == 1) || number.country == 100;
}

// --- The picture

constexpr int16_t kNeutralShield = 285;

constexpr TRgba kBlack = z48MakeRgba(0, 0, 0);
constexpr TRgba kWhite = z48MakeRgba(255, 255, 255);
constexpr TRgba kYellow = z48MakeRgba(255, 212, 28);
constexpr TRgba kLightYellow = z48MakeRgba(253, 227, 82);
constexpr TRgba kDarkBlue = z48MakeRgba(22, 75, 151);

// How a picture lies around the text's box, in pixels at the scale 1.
struct TShieldPadding {
    int8_t sides = 0;
    int8_t topAndBottom = 0;
    int8_t down = 0;
};

// For two lines it moves down by half a line as well, less some pixels.
struct TTwoLinePadding {
    TShieldPadding padding;
    // Counted in real pixels: unlike the padding, it is not multiplied by the scale.
    int8_t pixelsLess = 0;
};

struct TShieldCell {
    uint8_t country;
    TCategories categories;
    int16_t icon;  // negative for a plain frame
    TRgba textColor = kWhite;
    // Left out, the picture fills the box that the caller has. An empty TPad{} gives it a box of
    // its own, equal to the text's box.
    std::optional<TShieldPadding> padding = {};
    std::optional<TTwoLinePadding> forTwoLines = {};
};

using TPad = TShieldPadding;

// What is not here gets the neutral shield with black digits.
constexpr TShieldCell kShields[] = {
    {2, Of(1), 253},
    {2, Of(3), 252},
    {5, Of(2), 183},
    {5, Of(3), 184},
    {6, Of(1), 355, kBlack},
    {6, Of(2), 356, kBlack},
    {6, Of(3), 357, kBlack},
    {10, Of(1), 319},
    {10, Of(2), 320, kBlack, TPad{0, 2, 2}},
    {10, Of(3), 321},
    {13, Of(1), 435, kBlack, TPad{0, 3, 2}},
    {13, Of(2), 436, kBlack, TPad{0, 3, 2}},
    {13, Of(3), 437, kDarkBlue, TPad{0, 3, 0}},
    {13, Of(4), 438, kWhite, TPad{0, 3, 2}},
    {13, Of(5), 439, kLightYellow},
    {13, Of(6), 440, kWhite, TPad{0, 3, 0}},
    {13, kAll, kNeutralShield, kBlack, TPad{0, 3, 2}},
    {14, Of(1), 185},
    {14, Of(2, 3, 4), 186},
    {17, Of(1), 417, kBlack, TPad{3, 3, 0}},
    {17, kAll, kNeutralShield, kBlack, TPad{}},
    {20, Of(1), 258},
    {20, Of(2), 259},
    {28, Of(1, 2, 3), 360, kYellow},
    {30, Of(1), 322, kBlack, TPad{2, 2, 1}, TTwoLinePadding{{2, 4, 2}}},
    {30, Of(2), 323, kBlack, TPad{2, 2, -2}},
    {33, Of(1, 2), 254},
    {33, Of(3), 255},
    {37, Of(1), 361},
    {37, Of(2), 362},
    {43, Of(1), 324, kWhite, TPad{2, 2, 0}},
    {43, Of(2), 325, kWhite, TPad{2, 2, 0}},
    {43, kAll, kNeutralShield, kBlack, TPad{2, 2, 0}},
    {56, Of(1), 261},
    {56, Of(2), 260},
    {56, Of(3, 4, 6), 262},
    {57, Of(1), 198},
    {57, Of(2), 199, kBlack},
    {57, Of(3), 200, kBlack},
    {100, Of(1), 350, kBlack, TPad{2, 2, 0}, TTwoLinePadding{{2, 2, 0}}},
    {100, Of(2), 351, kBlack, TPad{2, 2, 0}, TTwoLinePadding{{2, 2, 0}}},
    {100, Of(3), 352, kBlack, TPad{2, 2, 0}, TTwoLinePadding{{2, 2, 0}}},
    {100, Of(4), 353, kBlack, TPad{2, 2, 0}, TTwoLinePadding{{2, 2, 0}, 1}},
    {100, Of(5), 354, kBlack},
    {118, Of(1), 281},
    {118, Of(2), 282},
    {118, Of(3), 283},
    {127, Of(1), 289},
    {127, Of(2, 3), 287},
    {178, Of(1), 315},
    {178, Of(2, 3, 4, 5), 316},
    {193, Of(1), 302},
    {193, Of(2), 303},
    {193, Of(3), 304},
    {206, Of(1), 246},
    {206, Of(2, 3), 247},
    {209, Of(1), 333, kBlack, TPad{4, 6, -1}},
    {209, Of(2), 334, kWhite, TPad{4, 4, 2}},
    {209, Of(3), 335, kWhite, TPad{4, 4, 2}},
    {209, Of(4), 336, kBlack},
    {211, Of(1), 400, kBlack},
    {211, Of(2), 401, kBlack},
    {211, Of(3), 402, kBlack},
    {223, Of(1), 403, kBlack},
    {223, Of(2), 404, kBlack},
    {224, Of(1), 309},
    {224, Of(2, 3, 4, 5), 310},
    {244, Of(1), 410},
    {244, Of(2), 411},
};

// The padding applies to both opposite sides, and a negative down moves the picture up: {2, 2, -2}
// at scale 2 grows the box by 4 on each side and lifts it by 4.
recti PadShieldBox(const TShieldText& text, const TShieldPadding& padding) {
    recti box = text.box;
    box.Inflate(padding.sides * text.scale, padding.topAndBottom * text.scale);
    return box + vec2i(0, padding.down * text.scale);
}

}  // namespace

int32_t NormalizeRoadNumber(z48PWString& text, const TRoadNumberClass& number) {
    // The index behind the hyphen, or 0 if there is none: "M-30" gives 2. The blank replaces the
    // hyphen in place, so the length of the text and this index stay right.
    int32_t secondLine = BreaksAtHyphen(number) ? text.FindChar(u'-') + 1 : 0;
    if (secondLine > 0) text.Units()[static_cast<size_t>(secondLine - 1)] = u' ';

    if (const TNumberRule* const rule = FindRow(kNumberRules, number)) {
        constexpr std::u16string_view kDigits = u"0123456789";
        const std::u16string_view all = text.View();
        // Without a digit this is the length of the text, so the deletion below empties it.
        // DrawShieldAt then draws the number only if IsShownWithoutText accepts it.
        const size_t first = std::min(all.find_first_of(kDigits), all.size());
        const size_t end = rule->kept == TNumberRule::FirstDigits ? all.find_first_not_of(kDigits, first) : all.npos;
        // The tail is cut before the head, because end counts from the start of the uncut text.
        // For "A12b" first is 1 and end is 3, which gives "A12" and then "12".
        if (end != all.npos) text.SetLength(static_cast<int32_t>(end));
        if (first > 0) text.Delete(0, static_cast<int32_t>(first));
    }
    return secondLine;
}

std::optional<TRoadShield> ChooseRoadShield(const TRoadNumberClass& number, const TShieldText& text) {
    const TShieldCell* const cell = FindRow(kShields, number);
    if (!cell) return TRoadShield{kNeutralShield, kBlack, {}};
    if (cell->icon < 0) return {};

    TRoadShield shield = {cell->icon, cell->textColor, {}};
    if (text.hasTwoLines && cell->forTwoLines) {
        // Moves the picture to the middle of both lines, as the text's box is centred on the
        // first. For country 30, category 1, at scale 2 and height 24, the box grows by 4 at the
        // sides and 8 at top and bottom, and moves down by 4 + 12 = 16.
        const vec2i halfLine(0, text.height / 2 - cell->forTwoLines->pixelsLess);
        shield.ownBox = PadShieldBox(text, cell->forTwoLines->padding) + halfLine;
    } else if (cell->padding) {
        shield.ownBox = PadShieldBox(text, *cell->padding);
    }
    return shield;
}
