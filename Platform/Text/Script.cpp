/*
 * Classifies UTF-16 units by ranges that include both ends, and rewrites ASCII digits as those of
 * another script. Tests of one unit go through IsIn, tests of a whole text through HasAny, which
 * stops at the first hit; GetScript searches the ranges of z48PCharTables instead. Surrogates are
 * judged one by one, not as the character they form.
 */
#include "Platform/Text/Script.h"

#include <algorithm>

#include "Platform/Core/Assert.h"
#include "Platform/Text/CharTables.h"
#include "Platform/Text/LanguageCode.h"
#include "Platform/Text/NumberText.h"
#include "Platform/Text/StringBaseW.h"

namespace {

struct TRange {
    char16_t first;
    char16_t last;
};

constexpr TRange kRightToLeft[] = {{0x0590, 0x07FF}, {0xFB1D, 0xFB4F}, {0xFB50, 0xFDFF}, {0xFE70, 0xFEFF}};

constexpr TRange kCombining[] = {
    {0x0591, 0x05BD}, {0x05BF, 0x05BF}, {0x05C1, 0x05C2}, {0x05C4, 0x05C5}, {0x05C7, 0x05C7}, {0x0610, 0x0615},
    {0x064B, 0x065E}, {0x0670, 0x0670}, {0x06D6, 0x06DC}, {0x06DF, 0x06E4}, {0x06E7, 0x06E8}, {0x06EA, 0x06ED},
    {0x07A6, 0x07B0}, {0x0E31, 0x0E31}, {0x0E34, 0x0E3A}, {0x0E47, 0x0E4E}, {0xD80E, 0xD80E}, {0xFB1E, 0xFB1E}};

// The order is free, as IsIn tries the ranges in turn. The surrogates are among them, so a
// character outside the basic plane makes a text complex.
constexpr TRange kComplex[] = {{0x0530, 0x07FF}, {0x0900, 0x0DFF}, {0x0E00, 0x0E7F}, {0x0E80, 0x109F},
                               {0x1780, 0x18AF}, {0x200E, 0x200F}, {0xD800, 0xDFFF}, {0xFB50, 0xFDFF},
                               {0xFE70, 0xFEFF}, {0xFB13, 0xFB4F}};

// Also part of kCJK, so a Hangul unit passes both IsHangulChar and IsCJKChar.
constexpr TRange kHangul[] = {{0xAC00, 0xD7A3}};
constexpr TRange kCJK[] = {{0x4E00, 0x9FFF}, {0x3000, 0x33FF}, {0xAC00, 0xD7A3}, {0xF900, 0xFAD9}};

constexpr struct {
    int32_t script;
    // The digits one to nine follow it in Unicode, so one unit per script is enough.
    char16_t zero;
} kNativeDigits[] = {
    {TLanguageCode::Pack("Arab"), 0x0660}, {TLanguageCode::Pack("Deva"), 0x0966}, {TLanguageCode::Pack("Beng"), 0x09E6},
    {TLanguageCode::Pack("Guru"), 0x0A66}, {TLanguageCode::Pack("Gujr"), 0x0AE6}, {TLanguageCode::Pack("Orya"), 0x0B66},
    {TLanguageCode::Pack("Taml"), 0x0BE6}, {TLanguageCode::Pack("Telu"), 0x0C66}, {TLanguageCode::Pack("Knda"), 0x0CE6},
    {TLanguageCode::Pack("Mlym"), 0x0D66}, {TLanguageCode::Pack("Sinh"), 0x0DE6}, {TLanguageCode::Pack("Thai"), 0x0E50},
    {TLanguageCode::Pack("Laoo"), 0x0ED0}, {TLanguageCode::Pack("Tibt"), 0x0F20}, {TLanguageCode::Pack("Mymr"), 0x1040},
    {TLanguageCode::Pack("Khmr"), 0x17E0}, {TLanguageCode::Pack("Bali"), 0x1B50},
};

template <size_t N>
bool IsIn(const TRange (&ranges)[N], char16_t unit) {
    return std::any_of(std::begin(ranges), std::end(ranges),
                       [unit](const TRange& range) { return range.first <= unit && unit <= range.last; });
}

// Most units are Latin, which no range holds.
template <size_t N>
bool HasAny(const TRange (&ranges)[N], std::u16string_view text) {
    // 0x530 is the lowest start among the tables used here, that of kComplex. A table that starts
    // lower needs a lower bound, or its first units are missed.
    return std::any_of(text.begin(), text.end(), [&](char16_t unit) { return unit >= 0x530 && IsIn(ranges, unit); });
}

}  // namespace

bool IsRTLChar(char16_t unit) {
    return IsIn(kRightToLeft, unit);
}

bool HasRTLChar(z48PWTextRef text) {
    return HasAny(kRightToLeft, text.View());
}

bool IsRTLCombiningChar(char16_t unit) {
    return IsIn(kCombining, unit);
}

bool IsCJKChar(char16_t unit) {
    return IsIn(kCJK, unit);
}

bool IsHangulChar(char16_t unit) {
    return IsIn(kHangul, unit);
}

int32_t StrOps::GetScript(z48PWTextRef text) {
    Z48_ASSERT_AS(!text.IsNull(), "pwszString != NULL");
    const auto& scripts = z48PCharTables::Get().scripts;
    for (char16_t unit : text.View()) {
        // Finds the first range that does not end before the unit, which needs ranges in ascending
        // order without overlap.
        const auto range =
            std::lower_bound(scripts.begin(), scripts.end(), unit,
                             [](const auto& candidate, char16_t wanted) { return candidate.last < wanted; });
        // The unit may lie in the gap before that range, hence the test of its start. Such a unit
        // is passed over, and the first one inside a range decides for the whole text.
        if (range != scripts.end() && range->first <= unit) return range->script;
    }
    // The ISO 15924 code for an undetermined script, also the answer for an empty text.
    return TLanguageCode::Pack("Zyyy");
}

bool StrOps::HasComplexScript(z48PWTextRef text) {
    Z48_ASSERT_AS(!text.IsNull(), "pwszString != NULL");
    return HasAny(kComplex, text.View());
}

// Works in place, unit for unit, so the length stays the same. The script must be the plain packed
// code: a negative one matches no entry and leaves the text as it is.
void StrOps::LocalizeDigits(z48PWStringBase& text, int32_t script) {
    const auto digits = std::find_if(std::begin(kNativeDigits), std::end(kNativeDigits),
                                     [script](const auto& candidate) { return candidate.script == script; });
    if (digits == std::end(kNativeDigits)) return;
    for (char16_t& unit : text.Units()) {
        // With "Arab", '5' becomes 0x0660 + 5 = 0x0665. Digits already converted fail the test, so
        // a second call changes nothing.
        if (z48IsDigit(unit)) unit = static_cast<char16_t>(digits->zero + (unit - u'0'));
    }
}
