// Reads little-endian values out of bytes that came from a file, the network or Java.
//
// The cursor knows its end. A read beyond it answers 0, moves to the end and leaves the cursor failed for good, so a
// decoder may read a whole record and ask Ok() once. Counts read this way are still to be compared with Remaining()
// before anything is allocated for them: Fits() does that without overflow.
#pragma once

#include <bit>
#include <cstddef>
#include <cstdint>
#include <cstring>
#include <span>
#include <type_traits>

static_assert(std::endian::native == std::endian::little, "values are copied as they stand");

// One value at an address that need not be aligned.
template <class T>
requires std::is_trivially_copyable_v<T> T z48LoadUnaligned(const void* from) {
    T value;
    std::memcpy(&value, from, sizeof value);
    return value;
}

class z48PByteCursor {
public:
    z48PByteCursor() = default;
    explicit z48PByteCursor(std::span<const uint8_t> bytes)
        : m_begin(bytes.data()), m_at(bytes.data()), m_end(bytes.data() + bytes.size()) {}
    z48PByteCursor(const void* data, size_t size)
        : z48PByteCursor(std::span(static_cast<const uint8_t*>(data), size)) {}

    bool Ok() const { return !m_failed; }
    void Fail() {
        m_failed = true;
        m_at = m_end;
    }

    size_t Position() const { return static_cast<size_t>(m_at - m_begin); }
    size_t Remaining() const { return static_cast<size_t>(m_end - m_at); }
    bool AtEnd() const { return m_at == m_end; }
    const uint8_t* Current() const { return m_at; }  // Remaining() bytes may be looked at there

    // Whether count elements of the given size can still follow.
    bool Fits(uint64_t count, size_t elementSize = 1) const { return count <= Remaining() / elementSize; }

    template <class T>
    requires std::is_arithmetic_v<T> T Read() {
        const uint8_t* from = Take(sizeof(T));
        return from ? z48LoadUnaligned<T>(from) : T(0);
    }

    // The next bytes where they lie, or none when fewer remain.
    std::span<const uint8_t> ReadBytes(uint64_t count) {
        const uint8_t* from = Take(count);
        return from ? std::span(from, static_cast<size_t>(count)) : std::span<const uint8_t>();
    }

    bool Skip(uint64_t count) { return Take(count) != nullptr; }

    bool Seek(uint64_t position) {
        if (m_failed || position > static_cast<size_t>(m_end - m_begin)) {
            Fail();
            return false;
        }
        m_at = m_begin + position;
        return true;
    }

private:
    const uint8_t* Take(uint64_t count) {
        if (m_failed || count > Remaining()) {
            Fail();
            return nullptr;
        }
        const uint8_t* from = m_at;
        m_at += count;
        return from;
    }

    const uint8_t* m_begin = nullptr;
    const uint8_t* m_at = nullptr;
    const uint8_t* m_end = nullptr;
    bool m_failed = false;
};
