/*
 * Implements a string of UTF-16 or byte units, stored either on the engine heap, where it can
 * grow, or in a fixed array of the caller, where it cannot. The length excludes the terminator and
 * the capacity includes it; an empty heap string may point at the shared kNoText with capacity 1.
 * Edits that insert, overwrite, replace or delete work out a range and hand it to Splice, which
 * protects its input with Detach, makes room with Grow and finishes with SetEnd. Grow answers
 * false when a fixed array is too small and throws std::bad_alloc when the heap cannot serve it.
 */
#include "Platform/Text/StringBase.h"

#include <algorithm>
#include <bit>
#include <functional>
#include <new>
#include <utility>

#include "Platform/Core/Assert.h"
#include "Platform/Core/Numbers.h"
#include "Platform/Core/Z48MemMgr.h"
#include "Platform/Text/CharSet.h"
#include "Platform/Text/NumberText.h"
#include "Platform/Text/StrOps.h"

namespace {

// What differs between the two families.
template <class Char>
struct TFamily;

template <>
struct TFamily<char16_t> {
    // The invisible marks of the writing direction count as blanks.
    static constexpr std::u16string_view kBlanks = u"\r \n\t\u200E\u200F";

    static char16_t Lower(char16_t unit) { return z48towlower(unit); }
    static char16_t Upper(char16_t unit) { return z48towupper(unit); }
    static bool IsAlpha(char16_t unit) { return z48iswalpha(unit); }

    // A polynomial in 31 that wraps at 32 bits: "ab" gives 97 * 31 + 98 = 3105. The byte family
    // computes another value for the same letters, so hashes of the two must not be mixed.
    static uint32_t Hash(std::u16string_view text) {
        uint32_t hash = 0;
        for (char16_t unit : text) hash = hash * 31 + unit;
        return hash;
    }
};

template <>
struct TFamily<char> {
    static constexpr std::string_view kBlanks = "\r \n\t";

    static char Lower(char byte) { return z48tolower(byte); }
    static char Upper(char byte) { return z48toupper(byte); }
    static bool IsAlpha(char byte) { return Lower(byte) >= 'a' && Lower(byte) <= 'z'; }

    static uint32_t Hash(std::string_view text) {
        // Starts from the length and rotates left by 5 (right by 27) before each byte: "a" gives
        // 1, then 32, then 32 ^ 97 = 65. The int8_t cast keeps the result independent of the
        // signedness of char.
        uint32_t hash = static_cast<uint32_t>(text.size());
        for (char byte : text) hash = std::rotr(hash, 27) ^ static_cast<uint32_t>(static_cast<int8_t>(byte));
        return hash;
    }
};

// Whether the pattern stands at that place, which has room for it.
template <class Char>
bool MatchesNoCase(const Char* text, std::basic_string_view<Char> pattern) {
    for (Char unit : pattern) {
        const Char other = *text++;
        if (other != unit && TFamily<Char>::Lower(other) != TFamily<Char>::Lower(unit)) return false;
    }
    return true;
}

int32_t ToIndex(size_t found) {
    return found == std::string_view::npos ? -1 : static_cast<int32_t>(found);
}

// These two overloads let AssignOther be written once for both directions.
uint32_t Convert(const char* from, uint32_t count, char16_t* to, uint32_t limit) {
    return z48Utf8ToUtf16(from, count, to, limit);
}

uint32_t Convert(const char16_t* from, uint32_t count, char* to, uint32_t limit) {
    return z48Utf16ToUtf8(from, count, to, limit);
}

}  // namespace

// Says so in the log when a text that is needed is null.
#define CHECK_TEXT(text, condition) Z48_ASSERT_AS(!(text).IsNull(), condition)

// Adopts the text that already stands in the array. The capacity counts the terminator. Fixed is
// set before the early return, so that an object without a usable array refuses to grow onto the
// heap.
template <class Char>
z48PStringBase<Char>::z48PStringBase(Char* array, uint32_t capacity) : z48PStringBase() {
    m_storage = EStorage::Fixed;
    if (!Z48_ASSERT_AS(array != nullptr, "pszStr != NULL") || capacity == 0) return;  // empty for good
    m_text = array;
    m_capacity = capacity;
    ReleaseBuffer(capacity);
}

template <class Char>
z48PStringBase<Char>::~z48PStringBase() {
    // Neither the caller's array nor the shared empty text may reach z48PHeapFree.
    if (OwnsBuffer()) z48PHeapFree(m_text);
}

// Moves the buffer over and leaves the other string empty on the shared kNoText. m_storage is not
// exchanged, so both sides have to be heap strings. Without the self check the string would free
// the buffer it is about to keep.
template <class Char>
void z48PStringBase<Char>::TakeFrom(z48PStringBase& other) noexcept {
    if (this == &other) return;
    if (OwnsBuffer()) z48PHeapFree(m_text);
    m_text = std::exchange(other.m_text, const_cast<Char*>(&kNoText));
    m_length = std::exchange(other.m_length, 0);
    m_capacity = std::exchange(other.m_capacity, 1);
}

// Makes room for length units plus the terminator and keeps the present text. The 64-bit parameter
// lets callers add lengths without wrapping before the limit is checked.
template <class Char>
bool z48PStringBase<Char>::Grow(uint64_t length) {
    if (length < m_capacity) return true;
    if (!Z48_ASSERT_AS(m_storage == EStorage::Heap, "false")) return false;
    if (length >= kMaxCapacity) throw std::bad_alloc();

    // A text that grows piece by piece is moved a few times only.
    constexpr uint64_t kStep = 16 / sizeof(Char);
    // Grows by half at least, then rounds up to 16 bytes. In UTF-16, a first text of 5 units needs
    // 6 and gets 8; a full buffer of 16 that needs 17 gets 24.
    uint64_t capacity = std::max<uint64_t>(length + 1, OwnsBuffer() ? m_capacity + m_capacity / 2 : 0);
    capacity = std::min<uint64_t>((capacity + kStep - 1) / kStep * kStep, kMaxCapacity);
    void* buffer = z48PHeapReallocate(OwnsBuffer() ? m_text : nullptr, capacity * sizeof(Char));
    if (!buffer) throw std::bad_alloc();
    m_text = static_cast<Char*>(buffer);
    m_capacity = static_cast<uint32_t>(capacity);
    // A first buffer arrives without a terminator, since the shared empty text is not copied into
    // it.
    m_text[m_length] = 0;
    return true;
}

// Sets length and terminator together. It does not check: the length must be below m_capacity.
template <class Char>
void z48PStringBase<Char>::SetEnd(uint32_t length) {
    m_length = length;
    if (m_capacity > 1) m_text[length] = 0;  // otherwise the text can only be empty, and may be the shared one
}

// Gives out the buffer for direct writing; ReleaseBuffer must follow to bring the length up to
// date. Running out of memory is answered with null here, not with an exception.
template <class Char>
Char* z48PStringBase<Char>::GetBuffer(uint32_t length) {
    try {
        // At least 1 is asked for, because Grow(0) would be content with the shared empty text,
        // which must not be written.
        return Grow(std::max(length, 1u)) ? m_text : nullptr;
    } catch (const std::bad_alloc&) {
        return nullptr;
    }
}

template <class Char>
void z48PStringBase<Char>::ReleaseBuffer(uint32_t length) {
    // The limit stays one below the capacity to leave the terminator its place, even if the caller
    // passes the full capacity.
    SetEnd(static_cast<uint32_t>(TRef(m_text, std::min(length, m_capacity - 1)).size()));
}

// Brings any index into 0 to m_length. It takes 64 bits so that a sum such as start plus count can
// be passed without overflow.
template <class Char>
uint32_t z48PStringBase<Char>::Clamp(int64_t index) const {
    return static_cast<uint32_t>(std::clamp<int64_t>(index, 0, m_length));
}

// A count of 0 or less means the rest of the text. In "abcdef", Part(2, 0) is "cdef" and Part(4,
// 10) is "ef". The clamped index keeps substr from throwing.
template <class Char>
auto z48PStringBase<Char>::Part(int32_t index, int32_t count) const -> TView {
    return View().substr(Clamp(index), count > 0 ? static_cast<uint32_t>(count) : TView::npos);
}

// Copies a text that lies in this string's own buffer, since growing may free that buffer and
// moving units may overwrite it. The view then points into copy, which must live as long as the
// view is used.
template <class Char>
bool z48PStringBase<Char>::Detach(TView& text, z48PStringBase& copy) const {
    // std::less_equal orders pointers into unrelated arrays, for which the plain operator gives no
    // guarantee.
    const std::less_equal<const Char*> lessEqual;
    if (text.empty() || !lessEqual(m_text, text.data()) || !lessEqual(text.data(), m_text + m_length)) return true;
    if (!copy.Assign(text)) return false;
    text = copy.View();
    return true;
}

// Replaces count units at index by the text; index + count must not exceed m_length. In "abcdef",
// Splice(1, 2, "XYZ") moves "def" from 3 to 4 and gives "aXYZdef". If there is no room, the string
// is unchanged.
template <class Char>
bool z48PStringBase<Char>::Splice(uint32_t index, uint32_t count, TView text) {
    using Traits = std::char_traits<Char>;
    z48PStringBase copy;
    if (!Detach(text, copy)) return false;
    const uint64_t length = uint64_t(m_length) - count + text.size();
    if (!Grow(length)) return false;
    // The tail moves first, or a longer text would overwrite it. The terminator is not moved with
    // it; SetEnd writes a new one.
    Traits::move(m_text + index + text.size(), m_text + index + count, m_length - index - count);
    Traits::copy(m_text + index, text.data(), text.size());
    SetEnd(static_cast<uint32_t>(length));
    return true;
}

// A fixed array takes what fits and answers false if something was cut: with capacity 4, "hello"
// becomes "hel". A part of this string may be assigned without Detach: it fits the present buffer,
// so Grow does not move it, and the copy below allows overlap.
template <class Char>
bool z48PStringBase<Char>::Assign(TRef text) {
    TView fitting = text.View();
    if (m_storage == EStorage::Fixed) {
        fitting = fitting.substr(0, m_capacity - 1);
    } else if (!Grow(fitting.size())) {
        return false;
    }
    std::char_traits<Char>::move(m_text, fitting.data(), fitting.size());
    SetEnd(static_cast<uint32_t>(fitting.size()));
    return fitting.size() == text.size();
}

template <class Char>
bool z48PStringBase<Char>::AssignN(const Char* text, uint32_t count) {
    return Z48_ASSERT_AS(text != nullptr, "pszStr != NULL") && Assign({text, count});
}

template <class Char>
bool z48PStringBase<Char>::AssignOther(z48PTextRef<TOther> text) {
    const uint32_t count = z48Saturate<uint32_t>(text.size());
    // Limit 0 only measures, so that the buffer can be made large enough before the real
    // conversion.
    const uint32_t length = Convert(text.data(), count, static_cast<Char*>(nullptr), 0);
    // Unlike Assign, a fixed array that is too small is emptied, not filled with a part. A result
    // of length 0 counts as success if the source was empty too.
    if (length == 0 || (m_storage == EStorage::Fixed && length >= m_capacity)) {
        Clear();
        return count == 0;
    }
    if (!Grow(length)) return false;
    Convert(text.data(), count, m_text, length);
    ReleaseBuffer(length);
    return true;
}

template <class Char>
bool z48PStringBase<Char>::AssignFormatted(TRef text) {
    // Output cut by a fixed array still counts as success, but an empty result does not.
    return (Assign(text) || m_storage == EStorage::Fixed) && !IsEmpty();
}

// Appends the whole text or nothing; a full fixed array does not take a part, as it would in
// Assign.
template <class Char>
bool z48PStringBase<Char>::AppendText(TRef text) {
    return CHECK_TEXT(text, "pszStr != NULL") && Splice(m_length, 0, text.View());
}

template <class Char>
bool z48PStringBase<Char>::AppendN(const Char* text, int32_t count) {
    // A negative count means the whole text up to its terminator. Null goes the same way, so that
    // AppendText reports it.
    return AppendText(text && count >= 0 ? TRef(text, static_cast<uint32_t>(count)) : TRef(text));
}

template <class Char>
bool z48PStringBase<Char>::Insert(TRef text, int32_t index) {
    // The index is checked, not clamped; an index equal to the length appends.
    if (!CHECK_TEXT(text, "pszStr != NULL") || index < 0 || index > GetLength()) return false;
    return Splice(static_cast<uint32_t>(index), 0, text.View());
}

// Answers where the inserted text begins, or -1 if the unit is absent or the insertion fails: "x"
// after '=' turns "a=b" into "a=xb" and answers 2.
template <class Char>
int32_t z48PStringBase<Char>::InsertAfterChar(TRef text, Char after) {
    const int32_t index = FindChar(after);
    return index >= 0 && Insert(text, index + 1) ? index + 1 : -1;
}

template <class Char>
int32_t z48PStringBase<Char>::InsertAfterLastChar(TRef text, Char after) {
    const int32_t index = ReverseFindChar(after);
    return index >= 0 && Insert(text, index + 1) ? index + 1 : -1;
}

template <class Char>
bool z48PStringBase<Char>::Overwrite(TRef text, int32_t index, int32_t count) {
    if (!CHECK_TEXT(text, "pszStr != NULL") || index < 0 || index > GetLength()) return false;
    const TView part = text.View().substr(0, count > 0 ? static_cast<uint32_t>(count) : TView::npos);
    const uint32_t at = static_cast<uint32_t>(index);
    // Only units that exist are replaced, and the rest extends the string: "XYZ" at 3 in "abcd"
    // replaces one unit and gives "abcXYZ".
    return Splice(at, static_cast<uint32_t>(std::min<size_t>(part.size(), m_length - at)), part);
}

template <class Char>
int32_t z48PStringBase<Char>::OverwriteAfterChar(TRef text, Char after) {
    const int32_t index = FindChar(after);
    return index >= 0 && Overwrite(text, index + 1) ? index + 1 : -1;
}

template <class Char>
int32_t z48PStringBase<Char>::OverwriteAfterLastChar(TRef text, Char after) {
    const int32_t index = ReverseFindChar(after);
    return index >= 0 && Overwrite(text, index + 1) ? index + 1 : -1;
}

template <class Char>
int32_t z48PStringBase<Char>::Replace(TRef old, TRef replacement, int32_t start) {
    if (!Z48_ASSERT_AS(!old.IsNull() && !replacement.IsNull(), "pszOld != NULL && pszNew != NULL")) return -1;
    // An empty text would be found at every place, so it is refused; ReplaceAll relies on this to
    // end.
    if (old.IsEmpty()) return -1;
    const int32_t index = Find(old, start);
    if (index < 0) return -1;
    const uint32_t count = static_cast<uint32_t>(old.size());
    return Splice(static_cast<uint32_t>(index), count, replacement.View()) ? index : -1;
}

template <class Char>
int32_t z48PStringBase<Char>::ReplaceAll(TRef old, TRef replacement, int32_t start) {
    if (!Z48_ASSERT_AS(!old.IsNull() && !replacement.IsNull(), "pszOld != NULL && pszNew != NULL")) return 0;
    z48PStringBase oldCopy, replacementCopy;
    TView from = old.View(), to = replacement.View();
    // Both texts are used again after the first replacement has changed the buffer, so they are
    // detached for the whole loop; the protection in Splice lasts for one call.
    if (!Detach(from, oldCopy) || !Detach(to, replacementCopy)) return 0;

    int32_t replaced = 0;
    int32_t index = Replace(from, to, start);
    // The search goes on behind the inserted text, so replacing "a" by "aa" ends. A failed
    // replacement also stops the loop, and those done before it remain and are counted.
    for (; index >= 0; ++replaced) index = Replace(from, to, index + static_cast<int32_t>(to.size()));
    return replaced;
}

// Replaces from start up to the end unit, which stays. In "key=old;x", start 4, ';' and "new" give
// "key=new;x" and the answer 4.
template <class Char>
int32_t z48PStringBase<Char>::ReplaceUpToChar(int32_t start, Char end, TRef replacement) {
    if (!CHECK_TEXT(replacement, "pszStr != NULL")) return -1;
    const int32_t found = FindChar(end, start);
    if (found < 0) return -1;
    const uint32_t from = Clamp(start);
    return Splice(from, static_cast<uint32_t>(found) - from, replacement.View()) ? static_cast<int32_t>(from) : -1;
}

template <class Char>
void z48PStringBase<Char>::ReplaceChars(TRef set, Char replacement) {
    if (!CHECK_TEXT(set, "pszCharSet != NULL")) return;
    // Zero units inside the text would disagree with m_length, so a zero replacement ends the text
    // at the first member instead.
    if (!replacement) return CutAtCharSet(set);
    const z48PCharSet<Char> members(set.View());
    std::replace_if(
        m_text, m_text + m_length, [&](Char unit) { return members.Has(unit); }, replacement);
}

template <class Char>
void z48PStringBase<Char>::Delete(int32_t index, int32_t count) {
    if (count <= 0) return;
    const uint32_t from = Clamp(index);
    // Removes what is there: Delete(4, 10) on "abcdef" clamps the end from 14 to 6 and takes two
    // units. A negative index counts as 0 without shortening the count.
    Splice(from, Clamp(int64_t(from) + count) - from, {});
}

// Shortens the text or reserves room. A larger length leaves m_length as it is, because the new
// units have no content yet; Resize fills them.
template <class Char>
bool z48PStringBase<Char>::SetLength(int32_t length) {
    if (length < 0 || !Grow(static_cast<uint32_t>(length))) return false;
    SetEnd(Clamp(length));
    return true;
}

template <class Char>
bool z48PStringBase<Char>::Resize(int32_t length, Char fill) {
    const uint32_t old = m_length;
    if (!SetLength(length)) return false;
    const uint32_t wanted = static_cast<uint32_t>(length);
    // Without a fill unit only the room is reserved, as in SetLength.
    if (!fill || wanted <= old) return true;
    std::fill(m_text + old, m_text + wanted, fill);
    SetEnd(wanted);
    return true;
}

// Shortens the text and gives memory back, which SetLength does not do.
template <class Char>
bool z48PStringBase<Char>::Truncate(int32_t length) {
    SetEnd(Clamp(length));
    if (!OwnsBuffer()) return true;
    if (m_length == 0) {
        z48PStringBase empty;
        // The exchange with an empty string frees the buffer and returns to the shared empty text.
        TakeFrom(empty);
    } else if (m_length + 1 < m_capacity / 2) {
        const uint32_t capacity = m_length + 1;
        if (void* buffer = z48PHeapReallocate(m_text, capacity * sizeof(Char))) {
            m_text = static_cast<Char*>(buffer);
            m_capacity = capacity;
        }
    }
    return true;
}

// Puts exactly width units in place of each tab, without regard to columns; width 0 removes the
// tabs. The room asked for still counts the tabs themselves: "a\tb" with width 4 reserves 7 units
// and ends with 6.
template <class Char>
bool z48PStringBase<Char>::ExpandTabs(int32_t width, Char fill) {
    const int64_t tabs = std::count(m_text, m_text + m_length, Char('\t'));
    if (tabs == 0) return true;
    z48PStringBase blanks;
    // The room first, so that it is done to all tabs or none.
    if (width < 0 || !fill || !Grow(m_length + static_cast<uint64_t>(tabs) * static_cast<uint32_t>(width)))
        return false;
    if (!blanks.Resize(width, fill)) return false;
    const Char tab = '\t';
    return ReplaceAll({&tab, 1}, blanks) == tabs;
}

template <class Char>
void z48PStringBase<Char>::MakeUpper(int32_t index, int32_t count) {
    const TView part = Part(index, count);
    // Each unit maps to one unit, so the result can be written over the source and the length
    // stays.
    std::transform(part.begin(), part.end(), m_text + Clamp(index), TFamily<Char>::Upper);
}

template <class Char>
void z48PStringBase<Char>::MakeLower(int32_t index, int32_t count) {
    const TView part = Part(index, count);
    std::transform(part.begin(), part.end(), m_text + Clamp(index), TFamily<Char>::Lower);
}

template <class Char>
void z48PStringBase<Char>::Reverse() {
    std::reverse(m_text, m_text + m_length);
}

template <class Char>
void z48PStringBase<Char>::TrimLeft() {
    TrimLeftCharSet(TFamily<Char>::kBlanks);
}

template <class Char>
void z48PStringBase<Char>::TrimRight() {
    TrimRightCharSet(TFamily<Char>::kBlanks);
}

template <class Char>
void z48PStringBase<Char>::TrimLeftChar(Char unit) {
    TrimLeftCharSet({&unit, 1});
}

template <class Char>
void z48PStringBase<Char>::TrimRightChar(Char unit) {
    TrimRightCharSet({&unit, 1});
}

template <class Char>
void z48PStringBase<Char>::TrimLeftCharSet(TRef set) {
    if (!CHECK_TEXT(set, "pszCharSet != NULL")) return;
    const z48PCharSet<Char> members(set.View());
    uint32_t count = 0;
    while (count < m_length && members.Has(m_text[count])) ++count;
    // The whole run goes in one Splice, so the rest is moved once.
    if (count > 0) Splice(0, count, {});
}

template <class Char>
void z48PStringBase<Char>::TrimRightCharSet(TRef set) {
    if (!CHECK_TEXT(set, "pszCharSet != NULL")) return;
    const z48PCharSet<Char> members(set.View());
    uint32_t length = m_length;
    while (length > 1 && members.Has(m_text[length - 1])) --length;
    SetEnd(length);
}

template <class Char>
void z48PStringBase<Char>::TrimLeftToCharSet(TRef set) {
    if (!CHECK_TEXT(set, "pszCharSet != NULL")) return;
    const size_t last = View().find_last_of(set.View());
    // Removes everything through the last member: "dir/sub/file" with "/" becomes "file". If that
    // member is the first unit, the text is left as it is.
    if (last != TView::npos && last > 0) Splice(0, static_cast<uint32_t>(last) + 1, {});
}

template <class Char>
void z48PStringBase<Char>::CutAtCharSet(TRef set) {
    if (!CHECK_TEXT(set, "pszCharSet != NULL")) return;
    const int32_t index = FindOneOf(set);
    if (index >= 0) SetEnd(static_cast<uint32_t>(index));
}

template <class Char>
int32_t z48PStringBase<Char>::Find(TRef text, int32_t start) const {
    // A start behind the end finds nothing, not even an empty text; a negative start counts as 0.
    if (!CHECK_TEXT(text, "pszStr != NULL") || start > GetLength()) return -1;
    return ToIndex(View().find(text.View(), Clamp(start)));
}

template <class Char>
int32_t z48PStringBase<Char>::FindNoCase(TRef text, int32_t start) const {
    if (!CHECK_TEXT(text, "pszStr != NULL")) return -1;
    // Signed 64 bits, so that a text longer than this string gives a negative last place and the
    // loop does not run.
    const int64_t last = int64_t(m_length) - int64_t(text.size());
    const Char first = text.IsEmpty() ? Char(0) : TFamily<Char>::Lower(*text.data());
    for (int64_t at = std::max(start, 0); at <= last; ++at) {
        // Comparing the first unit, lowered once in advance, spares most calls of MatchesNoCase.
        // An empty text has no first unit and matches at the start.
        if (first && TFamily<Char>::Lower(m_text[at]) != first) continue;
        if (MatchesNoCase(m_text + at, text.View())) return static_cast<int32_t>(at);
    }
    return -1;
}

template <class Char>
int32_t z48PStringBase<Char>::ReverseFind(TRef text, int32_t start) const {
    if (!CHECK_TEXT(text, "pszStr != NULL")) return -1;
    // Looks for the last occurrence in the whole text; start is a lower bound for the answer, not
    // the place where the search begins.
    const int32_t index = ToIndex(View().rfind(text.View()));
    return index >= start ? index : -1;
}

template <class Char>
int32_t z48PStringBase<Char>::ReverseFindNoCase(TRef text, int32_t start) const {
    if (!CHECK_TEXT(text, "pszStr != NULL")) return -1;
    for (int64_t at = int64_t(m_length) - int64_t(text.size()); at >= std::max(start, 0); --at) {
        if (MatchesNoCase(m_text + at, text.View())) return static_cast<int32_t>(at);
    }
    return -1;
}

template <class Char>
int32_t z48PStringBase<Char>::FindChar(Char unit, int32_t start) const {
    return ToIndex(View().find(unit, Clamp(start)));
}

template <class Char>
int32_t z48PStringBase<Char>::FindCharNoCase(Char unit, int32_t start) const {
    const Char both[] = {TFamily<Char>::Lower(unit), TFamily<Char>::Upper(unit)};
    // The view needs its explicit size 2, as the array has no terminator.
    return ToIndex(View().find_first_of(TView(both, 2), Clamp(start)));
}

template <class Char>
int32_t z48PStringBase<Char>::ReverseFindChar(Char unit, int32_t start) const {
    const int32_t index = ToIndex(View().rfind(unit));
    return index >= start ? index : -1;
}

// The unit at the start itself is not looked at.
template <class Char>
int32_t z48PStringBase<Char>::ReverseFindCharNoCase(Char unit, int32_t start) const {
    const Char both[] = {TFamily<Char>::Lower(unit), TFamily<Char>::Upper(unit)};
    const int32_t index = ToIndex(View().find_last_of(TView(both, 2)));
    return index > start ? index : -1;
}

template <class Char>
int32_t z48PStringBase<Char>::FindOneOf(TRef set, int32_t start) const {
    if (!CHECK_TEXT(set, "pszCharSet != NULL")) return -1;
    const z48PCharSet<Char> members(set.View());
    for (uint32_t at = Clamp(start); at < m_length; ++at) {
        if (members.Has(m_text[at])) return static_cast<int32_t>(at);
    }
    return -1;
}

template <class Char>
int32_t z48PStringBase<Char>::Compare(TRef text) const {
    // A null text is reported, but the comparison goes on with its view.
    CHECK_TEXT(text, "pszStr != NULL");
    // Bytes compare as unsigned here, so 0xC3 comes after 'z', while CompareNoCase places it
    // before.
    const int order = View().compare(text.View());
    return (order > 0) - (order < 0);
}

template <class Char>
int32_t z48PStringBase<Char>::CompareNoCase(TRef text) const {
    CHECK_TEXT(text, "pszStr != NULL");
    return z48CompareNoCase(View(), text.View());
}

template <class Char>
int32_t z48PStringBase<Char>::ToInt(int32_t index, int32_t count) const {
    // A plain cast would turn 3000000000 into -1294967296.
    return z48Saturate<int32_t>(ToInt64(index, count));
}

template <class Char>
int64_t z48PStringBase<Char>::ToInt64(int32_t index, int32_t count) const {
    return z48ParseInteger(Part(index, count));
}

template <class Char>
double z48PStringBase<Char>::ToDouble(int32_t index, int32_t count) const {
    return z48ParseDouble(Part(index, count));
}

template <class Char>
uint32_t z48PStringBase<Char>::ParseDecimal(int32_t index, int32_t count) const {
    uint32_t value = 0;
    // Here a count of 0 or less means no digits at all, while Part would take it as the rest of
    // the text.
    if (count <= 0) return value;
    for (Char unit : Part(index, count)) {
        if (!z48IsDigit(unit)) break;
        // Takes no sign or blanks and stops at the first other unit: "12ab" gives 12. Values
        // beyond 32 bits wrap, so "4294967297" gives 1.
        value = value * 10 + static_cast<uint32_t>(unit - '0');
    }
    return value;
}

template <class Char>
uint32_t z48PStringBase<Char>::HexToInt(int32_t index, int32_t count) const {
    return z48ParseHex(Part(index, count));
}

template <class Char>
int32_t z48PStringBase<Char>::ScanV(TRef format, std::span<const z48PScanArg<Char>> outputs) const {
    // The argument types differ between the families, so the scanner that does not fit must not be
    // compiled.
    if constexpr (sizeof(Char) == 1) {
        return z48vsscanf(*this, format, outputs);
    } else {
        return z48vswscanf(*this, format, outputs);
    }
}

template <class Char>
bool z48PStringBase<Char>::IsInteger() const {
    if (IsEmpty() || !(z48IsDigit(m_text[0]) || m_text[0] == '+' || m_text[0] == '-')) return false;
    // A sign may stand only in front: "-12" passes and "1-2" does not. The size of the number is
    // not checked.
    return std::all_of(m_text + 1, m_text + m_length, z48IsDigit<Char>);
}

template <class Char>
bool z48PStringBase<Char>::IsAlpha() const {
    // An empty text counts as alphabetic, since no unit contradicts it.
    return std::all_of(m_text, m_text + m_length, TFamily<Char>::IsAlpha);
}

template <class Char>
uint32_t z48PStringBase<Char>::Hash() const {
    return TFamily<Char>::Hash(View());
}

// The member templates are defined in this source file, so both families are instantiated here for
// the rest of the program. Another unit type would also need its own TFamily and Convert.
template class z48PStringBase<char16_t>;
template class z48PStringBase<char>;
