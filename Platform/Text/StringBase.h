// What the engine's string classes have in common.
//
// Two families: wide strings hold UTF-16 and are what the engine works with; narrow ones hold bytes, as a rule UTF-8,
// and serve its edges. Each family has three classes over the same operations: one that grows on the heap
// (z48PWString), one over an array of the caller (z48PWSString) and one that carries its array (z48PWText<N>).
//
// A string with a fixed array never grows. An operation whose result does not fit reports it, fails and leaves the text
// as it was; only assignment keeps the part that fits. A heap string without memory stays as it was, too, and throws
// std::bad_alloc. Indices and lengths count units: 16-bit words or bytes. A negative start means 0. A text that is
// given to an operation may be part of the string it works on.
//
// Texts never hold a zero unit before their end.
#pragma once

#include <cstdint>
#include <span>
#include <string_view>
#include <type_traits>

#include "Platform/Text/Scan.h"
#include "Platform/Text/TextRef.h"

template <class Char>
class z48PStringBase {
public:
    using TRef = z48PTextRef<Char>;
    using TView = std::basic_string_view<Char>;

    static constexpr uint32_t kMaxCapacity = 0xFFFFFF;

    z48PStringBase(const z48PStringBase&) = delete;
    z48PStringBase& operator=(const z48PStringBase& text) { return *this = TRef(text); }
    z48PStringBase& operator=(TRef text) {
        Assign(text);
        return *this;
    }

    const Char* c_str() const { return m_text; }
    int32_t GetLength() const { return static_cast<int32_t>(m_length); }
    bool IsEmpty() const { return m_length == 0; }
    uint32_t GetCapacity() const { return m_capacity; }  // with the terminator
    TView View() const { return {m_text, m_length}; }
    operator TRef() const { return {typename TRef::TWhole(), m_text, m_length}; }
    operator TView() const { return View(); }
    // The unit at the index, 0 outside the text.
    Char operator[](int32_t index) const { return static_cast<uint32_t>(index) < m_length ? m_text[index] : Char(0); }

    // Room for length units that are read from outside, null when there is none. ReleaseBuffer ends the writing: the
    // text is what stands before the first zero, at most length units.
    Char* GetBuffer(uint32_t length);
    void ReleaseBuffer(uint32_t length);

    // The text, for changing single units in place.
    std::span<Char> Units() { return {m_text, m_length}; }

    bool Assign(TRef text);  // null empties
    // At most count units. The array need not end in a zero behind them.
    bool AssignN(const Char* text, uint32_t count);
    void Clear() { SetEnd(0); }
    bool AppendN(const Char* text, int32_t count = -1);  // a negative count means up to the end

    bool Insert(TRef text, int32_t index);
    int32_t InsertAfterChar(TRef text, Char after);
    int32_t InsertAfterLastChar(TRef text, Char after);
    bool Overwrite(TRef text, int32_t index, int32_t count = 0);
    int32_t OverwriteAfterChar(TRef text, Char after);
    int32_t OverwriteAfterLastChar(TRef text, Char after);
    // The first occurrence at or after start; answers its index or -1. An empty text is never found here.
    int32_t Replace(TRef old, TRef replacement, int32_t start = 0);
    int32_t ReplaceAll(TRef old, TRef replacement, int32_t start = 0);
    // Replaces what stands from start up to the next such unit.
    int32_t ReplaceUpToChar(int32_t start, Char end, TRef replacement);
    void ReplaceChars(TRef set, Char replacement);
    void Delete(int32_t index, int32_t count);
    void DeleteChar(int32_t index) { Delete(index, 1); }
    // Ends the text at the length, or makes room for one of that length.
    bool SetLength(int32_t length);
    // The same, and fills up to the length.
    bool Resize(int32_t length, Char fill);
    // Ends the text at the length and gives back the memory behind it.
    bool Truncate(int32_t length);
    // Every tab becomes width fill units.
    bool ExpandTabs(int32_t width, Char fill);
    // A count of 0 means up to the end, here and in the conversions below.
    void MakeUpper(int32_t index = 0, int32_t count = 0);
    void MakeLower(int32_t index = 0, int32_t count = 0);
    void Reverse();

    // The trims on the right keep the first unit whatever it is; those on the left can empty the text.
    void TrimLeft();
    void TrimRight();
    void Trim() {
        TrimRight();
        TrimLeft();
    }
    void TrimLeftChar(Char unit);
    void TrimRightChar(Char unit);
    void TrimLeftCharSet(TRef set);
    void TrimRightCharSet(TRef set);
    // Removes everything up to and including the last unit that is in the set.
    void TrimLeftToCharSet(TRef set);
    // Ends the text at its first unit that is in the set.
    void CutAtCharSet(TRef set);

    // Searches answer an index or -1.
    int32_t Find(TRef text, int32_t start = 0) const;
    int32_t FindNoCase(TRef text, int32_t start = 0) const;
    int32_t ReverseFind(TRef text, int32_t start = 0) const;
    int32_t ReverseFindNoCase(TRef text, int32_t start = 0) const;
    int32_t FindChar(Char unit, int32_t start = 0) const;
    int32_t FindCharNoCase(Char unit, int32_t start = 0) const;
    int32_t ReverseFindChar(Char unit, int32_t start = 0) const;
    int32_t ReverseFindCharNoCase(Char unit, int32_t start = 0) const;
    int32_t FindOneOf(TRef set, int32_t start = 0) const;

    int32_t Compare(TRef text) const;  // -1, 0 or 1
    int32_t CompareNoCase(TRef text) const;
    bool operator==(TRef text) const { return View() == text.View(); }
    bool operator==(const z48PStringBase& text) const { return View() == text.View(); }
    bool operator<(const z48PStringBase& text) const { return View() < text.View(); }

    int32_t ToInt(int32_t index = 0, int32_t count = 0) const;
    int64_t ToInt64(int32_t index = 0, int32_t count = 0) const;
    double ToDouble(int32_t index = 0, int32_t count = 0) const;
    uint32_t ParseDecimal(int32_t index, int32_t count) const;
    uint32_t HexToInt(int32_t index = 0, int32_t count = 0) const;
    // Reads the fields of a format, see Platform/Text/Scan.h. Answers how many it has stored.
    template <class... Outputs>
    int32_t Scan(TRef format, Outputs*... outputs) const {
        const z48PScanArg<Char> list[] = {outputs..., {}};
        return ScanV(format, {list, sizeof...(outputs)});
    }
    int32_t ScanV(TRef format, std::span<const z48PScanArg<Char>> outputs) const;

    bool IsInteger() const;
    bool IsAlpha() const;
    uint32_t Hash() const;

protected:
    using TOther = std::conditional_t<sizeof(Char) == 1, char16_t, char>;

    enum class EStorage : uint8_t { Heap, Fixed };

    // A heap string without a buffer of its own yet.
    z48PStringBase() : m_text(const_cast<Char*>(&kNoText)), m_length(0), m_capacity(1), m_storage(EStorage::Heap) {}
    // Over an array, with the text that stands in it.
    z48PStringBase(Char* array, uint32_t capacity);
    // Over an array that starts with a zero.
    struct TEmpty {};
    z48PStringBase(TEmpty, Char* array, uint32_t capacity)
        : m_text(array), m_length(0), m_capacity(capacity), m_storage(EStorage::Fixed) {}
    ~z48PStringBase();

    bool AppendText(TRef text);
    // Converts between UTF-16 and UTF-8. A fixed string that is too small becomes empty.
    bool AssignOther(z48PTextRef<TOther> text);
    // Keeps what fits; true when that is not empty.
    bool AssignFormatted(TRef text);

    // Takes the buffer of another heap string and leaves that one empty.
    void TakeFrom(z48PStringBase& other) noexcept;
    // Room for a text of that length; false when the array is too small.
    bool Grow(uint64_t length);
    void SetEnd(uint32_t length);
    // The nearest index in the text or at its end.
    uint32_t Clamp(int64_t index) const;
    // Appends or inserts, replaces or deletes: count units at the index become the text.
    bool Splice(uint32_t index, uint32_t count, TView text);

    Char* m_text;
    uint32_t m_length;
    uint32_t m_capacity;
    EStorage m_storage;

private:
    // Where empty heap strings point. Never written.
    static constexpr Char kNoText = 0;

    bool OwnsBuffer() const { return m_storage == EStorage::Heap && m_capacity > 1; }
    // When the text is part of this string, copies it and lets the view show the copy.
    bool Detach(TView& text, z48PStringBase& copy) const;
    // A count of 0 means up to the end.
    TView Part(int32_t index, int32_t count) const;
};

extern template class z48PStringBase<char16_t>;
extern template class z48PStringBase<char>;
