// The records in which the map server sends routes, searches and traffic, and the engine's own writers of them.
//
// A record begins with a word of flags, which tell fields that need no bytes: those that are as in the record before,
// and those with a usual value. What a record holds is told once, in a function that transfers it either way:
//
//     template <class Record>
//     void TransferThing(Record& record, TThing& thing, const TThing& previous) {
//         record.template Field<int32_t>(thing.length);
//         if (!record.Is(0x01, thing.speed, previous.speed)) record.template Field<uint8_t>(thing.speed);
//     }
//
// A record that ends early leaves the cursor of its reader failed.
#pragma once

#include <algorithm>
#include <cstring>
#include <new>
#include <span>

#include "Platform/Core/Z48Std.h"
#include "Platform/IO/ByteCursor.h"
#include "Platform/Text/DString.h"

// Differences in records wrap.
constexpr int32_t z48AddWrapped(int32_t a, int32_t b) {
    return static_cast<int32_t>(static_cast<uint32_t>(a) + static_cast<uint32_t>(b));
}
constexpr int32_t z48SubtractWrapped(int32_t a, int32_t b) {
    return static_cast<int32_t>(static_cast<uint32_t>(a) - static_cast<uint32_t>(b));
}

// Whether each unit fits into a byte.
inline bool z48IsNarrow(const z48PWString& text) {
    return std::ranges::all_of(text.View(), [](char16_t unit) { return unit < 256; });
}

template <class TFlags>
class TRecordReader {
public:
    explicit TRecordReader(z48PByteCursor& from) : m_from(from), m_flags(from.Read<TFlags>()) {}
    TFlags GetFlags() const { return m_flags; }

    template <class TStored, class T>
    void Field(T& value) {
        value = static_cast<T>(m_from.Read<TStored>());
    }
    // Stored as base + value, or as base - value.
    void Above(int32_t& value, int32_t base) { value = z48AddWrapped(base, m_from.Read<int32_t>()); }
    void Below(int32_t& value, int32_t base) { value = z48SubtractWrapped(base, m_from.Read<int32_t>()); }

    // Whether a flag tells the value.
    template <class T>
    bool Is(TFlags flag, T& value, const T& known) {
        if (!(m_flags & flag)) return false;
        value = known;
        return true;
    }
    // The same for a choice that is not a value of the record.
    bool Choose(TFlags flag, bool) { return m_flags & flag; }

    // Its count, and then its units of one byte or two.
    void Text(z48PWString& text, TFlags narrow) {
        if (!(m_flags & narrow)) return WideText(text);
        Units(text, m_from.Read<uint16_t>(), true);
    }
    void WideText(z48PWString& text) { Units(text, m_from.Read<uint32_t>(), false); }
    // Behind a count that has been transferred already.
    void Units(z48PWString& text, uint32_t count, bool isNarrow) {
        const std::span<const uint8_t> bytes = m_from.ReadBytes(uint64_t{count} * (isNarrow ? 1 : 2));
        text.Clear();
        if (bytes.empty()) return;
        char16_t* const units = text.GetBuffer(count);
        if (!units) throw std::bad_alloc();  // like other fields: a record without its text would pass for whole
        for (uint32_t i = 0; i < count; ++i) {
            units[i] = isNarrow ? bytes[i] : z48LoadUnaligned<char16_t>(&bytes[2 * i]);
        }
        text.ReleaseBuffer(count);
    }

private:
    z48PByteCursor& m_from;
    const TFlags m_flags;
};

// What it writes is complete when it has gone.
template <class TFlags>
class TRecordWriter {
public:
    using TBytes = z48std::vector<uint8_t>;

    explicit TRecordWriter(TBytes& to) : m_to(to), m_begin(to.size()) { Put(m_flags); }
    ~TRecordWriter() { std::memcpy(&m_to[m_begin], &m_flags, sizeof m_flags); }
    TRecordWriter(const TRecordWriter&) = delete;
    TRecordWriter& operator=(const TRecordWriter&) = delete;

    template <class TStored, class T>
    void Field(const T& value) {
        Put(static_cast<TStored>(value));
    }
    void Above(int32_t value, int32_t base) { Put(z48SubtractWrapped(value, base)); }
    void Below(int32_t value, int32_t base) { Put(z48SubtractWrapped(base, value)); }

    template <class T>
    bool Is(TFlags flag, const T& value, const T& known) {
        return Choose(flag, value == known);
    }
    bool Choose(TFlags flag, bool choice) {
        if (choice) m_flags |= flag;
        return choice;
    }

    void Text(const z48PWString& text, TFlags narrow) {
        const auto count = static_cast<uint32_t>(text.GetLength());
        if (!Choose(narrow, count <= UINT16_MAX && z48IsNarrow(text))) return WideText(text);
        Put(static_cast<uint16_t>(count));
        Units(text, count, true);
    }
    void WideText(const z48PWString& text) {
        const auto count = static_cast<uint32_t>(text.GetLength());
        Put(count);
        Units(text, count, false);
    }
    void Units(const z48PWString& text, uint32_t, bool isNarrow) {
        for (const char16_t unit : text.View()) isNarrow ? Put(static_cast<uint8_t>(unit)) : Put(unit);
    }

private:
    template <class T>
    void Put(T value) {
        const auto* bytes = reinterpret_cast<const uint8_t*>(&value);
        m_to.insert(m_to.end(), bytes, bytes + sizeof value);
    }

    TBytes& m_to;
    const size_t m_begin;
    TFlags m_flags = 0;
};
