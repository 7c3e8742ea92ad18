// What the engine's string classes have in common.
//
// Two families: wide strings hold UTF-16 and are what the engine works with; narrow ones hold bytes, as a rule UTF-8,
// and serve its edges. Each family has three classes over the same operations: one that grows on the heap
// (z48PWString), one over an array of the caller (z48PWSString) and one that carries its array (z48PWText<N>).
//
// A string with a fixed array never grows. An operation whose result does not fit reports it, fails and leaves the text
// as it was; only assignment keeps the part that fits. A heap string does the same when memory runs out. Indices and
// lengths count units: 16-bit words or bytes.
//
// Texts never hold a zero unit before their end.
#pragma once

#include <cstdint>
#include <string_view>

#include "Platform/TextRef.h"

template <class Char>
class z48PStringBase {
public:
    using TRef = z48PTextRef<Char>;
    using TView = std::basic_string_view<Char>;

    static constexpr uint32_t kMaxCapacity = 0xFFFFFF;

    z48PStringBase(const z48PStringBase&) = delete;

    const Char* c_str() const { return m_text; }
    int32_t GetLength() const { return static_cast<int32_t>(m_length); }
    bool IsEmpty() const { return m_length == 0; }
    uint32_t GetCapacity() const { return m_capacity; }  // with the terminator
    TView View() const { return {m_text, m_length}; }
    operator TRef() const { return View(); }
    operator TView() const { return View(); }
    // The unit at the index, 0 outside the text.
    Char operator[](int32_t index) const { return static_cast<uint32_t>(index) < m_length ? m_text[index] : Char(0); }

    // Room for writing length units straight into the text, null when there is none. ReleaseBuffer ends the writing:
    // the text is what stands before the first zero, at most length units.
    Char* GetBuffer(uint32_t length);
    void ReleaseBuffer(uint32_t length);

    bool Assign(TRef text);
    bool AssignN(TRef text, uint32_t count);
    void Clear() { SetEnd(0); }
    bool AppendN(TRef text, int32_t count = -1);

    bool Insert(TRef text, int32_t index);
    int32_t InsertAfterChar(TRef text, Char after);
    int32_t InsertAfterLastChar(TRef text, Char after);
    bool Overwrite(TRef text, int32_t index, int32_t count = 0);
    int32_t OverwriteAfterChar(TRef text, Char after);
    int32_t OverwriteAfterLastChar(TRef text, Char after);
    // The first occurrence at or after start; answers its index or -1.
    int32_t Replace(TRef old, TRef replacement, int32_t start = 0);
    int32_t ReplaceAll(TRef old, TRef replacement, int32_t start = 0);
    // Replaces what stands from start up to the next such unit.
    int32_t ReplaceUpToChar(int32_t start, Char end, TRef replacement);
    void ReplaceChars(TRef set, Char replacement);
    void Delete(int32_t index, int32_t count);
    void DeleteChar(int32_t index) { Delete(index, 1); }
    bool SetLength(int32_t length);
    bool Resize(int32_t length, Char fill);
    bool Truncate(int32_t length);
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
    bool IsInteger() const;
    bool IsAlpha() const;
    uint32_t Hash() const;

protected:
    enum class EStorage : uint8_t { Heap, Fixed };

    // A heap string without a buffer of its own yet.
    z48PStringBase();
    // Over an array of the given capacity, whose text may already stand in it.
    z48PStringBase(Char* array, uint32_t capacity, uint32_t length)
        : m_text(array), m_length(length), m_capacity(capacity), m_storage(EStorage::Fixed) {}
    ~z48PStringBase();

    // Takes the buffer of another heap string and leaves that one empty.
    void TakeFrom(z48PStringBase& other) noexcept;
    // Room for a text of that length; false when the array is too small or memory runs out.
    bool Grow(uint64_t length);
    void SetEnd(uint32_t length);

    Char* m_text;
    uint32_t m_length;
    uint32_t m_capacity;
    EStorage m_storage;

private:
    bool OwnsBuffer() const;
    // Replaces count units at the index by the text, which may be part of this string.
    bool Splice(uint32_t index, uint32_t count, TView text);
};

extern template class z48PStringBase<char16_t>;
extern template class z48PStringBase<char>;
