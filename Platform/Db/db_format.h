// How the record database turns its structures into bytes and back.
//
// Every stored structure tells its layout once, in a function Describe(fields) that names its members in file order.
// With a z48PDbFieldReader the members are filled, with a z48PDbFieldWriter they are stored. Values are little-endian;
// positions take 4 or 8 bytes, as the database was made.
#pragma once

#include <bit>
#include <cstdint>
#include <cstring>
#include <span>

#include "Platform/IO/ByteCursor.h"
#include "Platform/IO/CompactInt.h"

// Finds out when the links of a damaged chain lead back into it, before it was followed three times.
class z48PDbLoopCheck {
public:
    // Told each link in turn. False when it was there before.
    bool Follow(int64_t link) {
        if (link == m_mark) return false;
        if (std::has_single_bit(++m_count)) m_mark = link;
        return true;
    }

private:
    int64_t m_mark = -1;
    uint64_t m_count = 0;
};

// Reads from bytes that may be damaged: what lies beyond their end reads as 0 and makes Ok() false for good.
class z48PDbFieldReader {
public:
    z48PDbFieldReader(std::span<const uint8_t> bytes, uint32_t positionWidth)
        : m_cursor(bytes), m_positionWidth(positionWidth) {}

    template <class T>
    void Value(T& value) {
        value = m_cursor.Read<T>();
    }
    void Position(int64_t& position) {
        position = m_positionWidth == 8 ? m_cursor.Read<int64_t>() : m_cursor.Read<uint32_t>();
    }
    // A position that may be nowhere, stored as -1.
    void Link(int64_t& position) {
        position = m_positionWidth == 8 ? m_cursor.Read<int64_t>() : m_cursor.Read<int32_t>();
    }
    void Bytes(void* bytes, size_t size) {
        const std::span<const uint8_t> from = m_cursor.ReadBytes(size);
        if (!from.empty()) std::memcpy(bytes, from.data(), size);
    }

    // A value that is stored as its distance from another, in a compact integer.
    void Distance(int64_t& value, int64_t from) { value = from + DecodeCompactInt(m_cursor); }
    void SignedDistance(int64_t& value, int64_t from) { value = from + DecodeCompactIntSigned(m_cursor); }

    bool Ok() const { return m_cursor.Ok(); }
    void Fail() { m_cursor.Fail(); }
    size_t GetSize() const { return m_cursor.Position(); }

private:
    z48PByteCursor m_cursor;
    uint32_t m_positionWidth;
};

// Writes into a buffer that the caller has made large enough; what does not fit makes Ok() false.
class z48PDbFieldWriter {
public:
    z48PDbFieldWriter(std::span<uint8_t> buffer, uint32_t positionWidth)
        : m_buffer(buffer), m_positionWidth(positionWidth) {}

    template <class T>
    void Value(const T& value) {
        Bytes(&value, sizeof value);
    }
    void Position(int64_t position) { Bytes(&position, m_positionWidth); }
    void Link(int64_t position) { Position(position); }
    void Bytes(const void* bytes, size_t size) {
        if (size > m_buffer.size() - m_size) return Fail();
        std::memcpy(m_buffer.data() + m_size, bytes, size);
        m_size += size;
    }
    // A distance that compact integers can't hold makes Ok() false.
    void Distance(int64_t value, int64_t from) {
        uint8_t bytes[4];
        const auto distance = static_cast<uint32_t>(value - from);
        Compact(bytes, distance == value - from ? z48PEncodeCompactInt32(bytes, distance) : -1);
    }
    void SignedDistance(int64_t value, int64_t from) {
        uint8_t bytes[4];
        const auto distance = static_cast<int32_t>(value - from);
        Compact(bytes, distance == value - from ? z48PEncodeCompactInt32Signed(bytes, distance) : -1);
    }

    bool Ok() const { return !m_failed; }
    void Fail() { m_failed = true; }
    size_t GetSize() const { return m_size; }

private:
    void Compact(const uint8_t* bytes, int32_t size) {
        if (size < 0) return Fail();
        Bytes(bytes, static_cast<size_t>(size));
    }

    std::span<uint8_t> m_buffer;
    size_t m_size = 0;
    uint32_t m_positionWidth;
    bool m_failed = false;
};
