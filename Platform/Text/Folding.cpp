/*
 * Brings names into their matching form, compares them in that form and cuts off their marked
 * part. Normalize rewrites a text by table lookup and then merges letter pairs, while the
 * comparisons fold unit by unit as they read and leave both texts alone. They do not merge pairs,
 * so "ae" equals "a" only in texts that went through Normalize first.
 */
#include "Platform/Text/Folding.h"

#include <algorithm>
#include <span>

#include "Platform/Core/Assert.h"
#include "Platform/Text/CharCase.h"
#include "Platform/Text/CharTables.h"
#include "Platform/Text/StringBaseA.h"
#include "Platform/Text/StringBaseW.h"

namespace {

constexpr char16_t kMarker = 8;

// Small letters are enough, because MergePairs runs on folded text.
constexpr struct {
    char first;
    char second;
    char merged;
} kPairs[] = {{'a', 'e', 'a'}, {'o', 'e', 'o'}, {'u', 'e', 'u'}, {'s', 's', 's'}};

char16_t Fold(char16_t unit) {
    return unit < z48PCharTables::kFoldedUnits ? z48PCharTables::Get().folded[unit] : unit;
}

char16_t Fold(char byte) {
    // By way of uint8_t, since char may be signed: byte 0xE4 would otherwise become 0xFFE4 and
    // miss the table.
    return Fold(static_cast<char16_t>(static_cast<uint8_t>(byte)));
}

char16_t FoldNoCase(char16_t unit) {
    return z48towlower(Fold(unit));
}

// One pair after the other, each from left to right, so that three letters s become two. Answers the new length.
template <class Char>
uint32_t MergePairs(std::span<Char> text) {
    for (const auto& pair : kPairs) {
        size_t length = 0;
        for (size_t at = 0; at < text.size(); ++at) {
            const bool isPair = at + 1 < text.size() && text[at] == pair.first && text[at + 1] == pair.second;
            // Writing in place is possible because length never passes at. "maess" becomes "mass"
            // in the first round and "mas" in the last.
            text[length++] = isPair ? static_cast<Char>(pair.merged) : text[at];
            if (isPair) ++at;
        }
        // The next pair works on the shortened text. A pair that arises from its own merging
        // stays: "aee" ends as "ae".
        text = text.first(length);
    }
    return static_cast<uint32_t>(text.size());
}

template <class String>
void NormalizeText(String& text, bool keepPairs) {
    const auto units = text.Units();
    for (auto& unit : units) unit = static_cast<std::remove_reference_t<decltype(unit)>>(Fold(unit));
    text.ReleaseBuffer(keepPairs ? static_cast<uint32_t>(units.size()) : MergePairs(units));
}

template <class Char, class Key>
int32_t Compare(z48PTextRef<Char> a, z48PTextRef<Char> b, size_t count, Key key) {
    const auto left = a.View().substr(0, count), right = b.View().substr(0, count);
    const size_t common = std::min(left.size(), right.size());
    for (size_t i = 0; i < common; ++i) {
        // The units are promoted to int, so the difference can be negative and does not wrap.
        if (const int difference = key(left[i]) - key(right[i])) return difference < 0 ? -1 : 1;
    }
    // The common part is equal here, so length decides: "ab" against "abc" gives 0 - 1 = -1, but 0
    // when count is 2.
    return (left.size() > common) - (right.size() > common);
}

// Where the marked part ends, or -1 when there is none.
int32_t FindClosingMarker(const z48PWStringBase& text) {
    if (!StrOps::HasMarkedPart(text)) return -1;
    // Starts behind the opening marker, which would otherwise be found again.
    const int32_t index = text.FindChar(kMarker, 1);
    Z48_ASSERT_AS(index > 0, "false");
    return index;
}

}  // namespace

char16_t StrOps::MapChar(char16_t unit) {
    const char16_t folded = Fold(unit);
    return folded == u' ' ? unit : folded;
}

void StrOps::Normalize(z48PWStringBase& text, bool keepPairs) {
    NormalizeText(text, keepPairs);
}

void StrOps::NormalizeA(z48PAStringBase& text, bool keepPairs) {
    NormalizeText(text, keepPairs);
}

int32_t StrOps::CompareMapped(z48PWTextRef a, z48PWTextRef b) {
    return CompareMappedN(a, b, UINT32_MAX);
}

int32_t StrOps::CompareMappedN(z48PWTextRef a, z48PWTextRef b, uint32_t count) {
    return Compare(a, b, count, [](char16_t unit) { return Fold(unit); });
}

int32_t StrOps::CompareMappedNoCase(z48PWTextRef a, z48PWTextRef b) {
    return CompareMappedNoCaseN(a, b, UINT32_MAX);
}

int32_t StrOps::CompareMappedNoCaseN(z48PWTextRef a, z48PWTextRef b, uint32_t count) {
    return Compare(a, b, count, FoldNoCase);
}

int32_t StrOps::CompareMappedA(z48PATextRef a, z48PATextRef b) {
    return CompareMappedAN(a, b, UINT32_MAX);
}

int32_t StrOps::CompareMappedAN(z48PATextRef a, z48PATextRef b, uint32_t count) {
    return Compare(a, b, count, [](char byte) { return Fold(byte); });
}

bool StrOps::HasMarkedPart(z48PWTextRef text) {
    return text.View().starts_with(kMarker);
}

void StrOps::StripMarkers(z48PWStringBase& text) {
    const int32_t end = FindClosingMarker(text);
    if (end < 0) return;
    // Cut at the end first, while the index still holds; deleting the opening marker moves
    // everything down by one.
    text.SetLength(end);
    text.DeleteChar(0);
}

void StrOps::RemoveMarkedPart(z48PWStringBase& text) {
    const int32_t end = FindClosingMarker(text);
    if (end >= 0) text.Delete(0, end + 1);
}
