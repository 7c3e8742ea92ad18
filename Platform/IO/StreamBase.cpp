/*
 * Builds text reading, counted strings, byte swapping and bulk copying on the virtual Read, Write
 * and Seek of a stream. The public overloads for bytes and for 16-bit units pass to the same
 * templates, which read unit by unit and step back over the unit that ends a run, so the stream
 * has to be able to seek. Copies, comparisons and range moves go block by block through a borrowed
 * or local buffer. They move the stream's position and do not restore it.
 */
#include "Platform/IO/StreamBase.h"

#include <algorithm>
#include <cstring>
#include <utility>

#include "Platform/Core/Platform.h"
#include "Platform/Core/System.h"

namespace {

// Half of the thread's work buffer or, while that is lent, a small buffer of its own.
class CCopyBuffer {
public:
    std::span<uint8_t> Bytes() { return m_lent ? m_lent.Bytes() : std::span<uint8_t>(m_own); }

private:
    z48PWorkBuffer m_lent{z48PWorkBuffer::HalfIfFree};
    uint8_t m_own[4096];
};

// The text operations are the same for bytes and for 16-bit units.

template <class Char>
bool IsAnyOf(Char unit, z48PTextRef<Char> set) {
    return unit == 0 || set.View().find(unit) != set.View().npos;
}

template <class Char>
void StepBack(z48PStream& stream) {
    stream.Seek(-static_cast<int64_t>(sizeof(Char)), z48PStream::Current);
}

// Passes over units while their being in the set is what is asked for. Answers how many, and whether the data ended.
template <class Char>
int32_t SkipWhile(z48PStream& stream, z48PTextRef<Char> set, bool inSet, bool& ended) {
    int32_t count = 0;
    Char unit;
    while (stream.Read(unit)) {
        if (IsAnyOf(unit, set) != inSet) {
            StepBack<Char>(stream);
            ended = false;
            return count;
        }
        ++count;
    }
    ended = true;
    return count;
}

// Appends everything or, when that fails, as much as the capacity holds beside the terminator:
// with a capacity of 16 and 10 units present, 5 more go in.
template <class Char, class String>
void AppendWhatFits(String& text, const Char* units, uint32_t count) {
    if (text.AppendN(units, static_cast<int32_t>(count))) return;
    const uint32_t room = text.GetCapacity() - 1 - static_cast<uint32_t>(text.GetLength());
    text.AppendN(units, static_cast<int32_t>(std::min(count, room)));
}

// Appends to the text without clearing it and leaves the stop unit in the stream. The answer
// counts the units passed over, also those a full string could not take, so it may exceed what the
// text gained.
template <class Char, class String>
int32_t ReadUntil(z48PStream& stream, String& text, z48PTextRef<Char> stopSet) {
    Char units[128];
    uint32_t pending = 0;
    int32_t count = 0;
    while (stream.Read(units[pending])) {
        if (IsAnyOf(units[pending], stopSet)) {
            StepBack<Char>(stream);
            break;
        }
        ++count;
        if (++pending == std::size(units)) {
            AppendWhatFits(text, units, pending);
            pending = 0;
        }
    }
    if (pending > 0) AppendWhatFits(text, units, pending);
    return count;
}

// Skipping line ends first makes a run of them one separator. From "a\r\n\r\nb" the first call
// takes "a" and stops before the first \r, the second passes four units and takes "b", the third
// finds nothing and answers false.
template <class Char, class String>
bool ReadTextLine(z48PStream& stream, String& line) {
    static constexpr Char kLineEnds[] = {'\r', '\n', 0};
    line.Clear();
    stream.SkipAnyOf(kLineEnds);
    return stream.ReadUntilAnyOf(line, kLineEnds) > 0;
}

template <class String>
bool WriteCounted(z48PStream& stream, const String& text) {
    return stream.Write(static_cast<uint32_t>(text.GetLength())) && stream.WriteText(text);
}

template <class Char>
bool WriteUnits(z48PStream& stream, z48PTextRef<Char> text) {
    // The product is formed in 64 bits because two bytes per unit may exceed what Write can take,
    // and narrowing it first would report a truncated text as stored.
    const uint64_t bytes = uint64_t(text.size()) * sizeof(Char);
    return bytes <= UINT32_MAX && stream.Write(text.data(), static_cast<uint32_t>(bytes)) == bytes;
}

}  // namespace

// The text is empty after a failure, since it is cleared first and a short read releases it with
// length 0. A count that was read stays consumed.
template <class String>
bool z48PStream::ReadCounted(String& text) {
    // Shorter texts are simply read: asking a file for its size costs more than the buffer they would waste.
    constexpr uint64_t kTrusted = 4096;
    text.Clear();
    uint32_t count;
    if (!Read(count)) return false;
    if (count == 0) return true;
    const uint64_t bytes = uint64_t(count) * sizeof(*text.c_str());
    // A damaged count is caught before memory is asked for: 3000 units of 16 bits are 6000 bytes,
    // above the limit, so they are compared with what remains. The signed comparison keeps a
    // negative remainder from turning into a huge unsigned number.
    if (bytes > kTrusted && std::cmp_greater(bytes, GetRemaining())) return false;
    auto* units = text.GetBuffer(count);
    if (!units) return false;
    const bool whole = Read(units, static_cast<uint32_t>(bytes)) == bytes;
    text.ReleaseBuffer(whole ? count : 0);
    return whole;
}

bool z48PStream::Read(z48PAStringBase& text) {
    return ReadCounted(text);
}

bool z48PStream::Read(z48PWStringBase& text) {
    return ReadCounted(text);
}

bool z48PStream::Write(const z48PAStringBase& text) {
    return WriteCounted(*this, text);
}

bool z48PStream::Write(const z48PWStringBase& text) {
    return WriteCounted(*this, text);
}

bool z48PStream::WriteText(z48PATextRef text) {
    return WriteUnits(*this, text);
}

bool z48PStream::WriteText(z48PWTextRef text) {
    return WriteUnits(*this, text);
}

int32_t z48PStream::ReadUntilAnyOf(z48PAStringBase& text, z48PATextRef stopSet) {
    return ReadUntil(*this, text, stopSet);
}

int32_t z48PStream::ReadUntilAnyOf(z48PWStringBase& text, z48PWTextRef stopSet) {
    return ReadUntil(*this, text, stopSet);
}

int32_t z48PStream::SkipAnyOf(z48PATextRef set) {
    bool ended;
    return SkipWhile(*this, set, true, ended);
}

int32_t z48PStream::SkipAnyOf(z48PWTextRef set) {
    bool ended;
    return SkipWhile(*this, set, true, ended);
}

bool z48PStream::SkipToAnyOf(z48PATextRef set) {
    bool ended;
    SkipWhile(*this, set, false, ended);
    return !ended;
}

bool z48PStream::SkipToAnyOf(z48PWTextRef set) {
    bool ended;
    SkipWhile(*this, set, false, ended);
    return !ended;
}

bool z48PStream::ReadLine(z48PAStringBase& line) {
    return ReadTextLine<char>(*this, line);
}

bool z48PStream::ReadLine(z48PWStringBase& line) {
    return ReadTextLine<char16_t>(*this, line);
}

uint32_t z48PStream::ReadSwapped(void* buffer, uint32_t count, uint32_t elementSize, int32_t byteOrder) {
    const uint32_t done = Read(buffer, count);
    // A short read leaves the bytes in the order of the stream, since the last element may be
    // incomplete.
    if (done == count && byteOrder != z48PSystem::GetByteOrder()) z48PSwapBytes(buffer, count, elementSize);
    return done;
}

uint32_t z48PStream::WriteSwapped(void* buffer, uint32_t count, uint32_t elementSize, int32_t byteOrder) {
    if (byteOrder != z48PSystem::GetByteOrder()) z48PSwapBytes(buffer, count, elementSize);
    return Write(buffer, count);
}

bool z48PStream::Extend(int64_t count) {
    if (count <= 0) return SeekToEnd();
    return Seek(count - 1, End) && Write(uint8_t(0));
}

bool z48PStream::CopyTo(z48PStream& target, int64_t sourceOffset, int64_t targetOffset, uint32_t size) {
    int64_t left = size > 0 ? size : GetSize() - sourceOffset;
    // Each stream is positioned once and then runs on by itself, so source and target must be
    // different streams. With a size of 0, a source offset behind the end gives a negative
    // remainder and fails here.
    if (left < 0 || !Seek(sourceOffset, Begin) || !target.Seek(targetOffset, Begin)) return false;
    CCopyBuffer buffer;
    const std::span<uint8_t> block = buffer.Bytes();
    while (left > 0) {
        const uint32_t count = static_cast<uint32_t>(std::min<int64_t>(left, static_cast<int64_t>(block.size())));
        if (Read(block.data(), count) != count || target.Write(block.data(), count) != count) return false;
        left -= count;
    }
    return true;
}

// Equal sizes are required before anything is read, and two empty streams are equal. As each keeps
// its running position, a and b must not be the same object.
bool z48PStream::Compare(z48PStream& a, z48PStream& b) {
    int64_t left = a.GetSize();
    if (left != b.GetSize() || !a.SeekToBegin() || !b.SeekToBegin()) return false;
    CCopyBuffer buffer;
    const uint32_t blockSize = static_cast<uint32_t>(buffer.Bytes().size() / 2);
    uint8_t* first = buffer.Bytes().data();
    uint8_t* second = first + blockSize;
    while (left > 0) {
        const uint32_t count = static_cast<uint32_t>(std::min<int64_t>(left, blockSize));
        if (a.Read(first, count) != count || b.Read(second, count) != count) return false;
        if (std::memcmp(first, second, count) != 0) return false;
        left -= count;
    }
    return true;
}

bool z48PStreamFill(z48PStream& stream, int64_t offset, int64_t count, uint8_t value) {
    if (!stream.Seek(offset, z48PStream::Begin)) return false;
    CCopyBuffer buffer;
    const std::span<uint8_t> block = buffer.Bytes();
    std::memset(block.data(), value, block.size());
    while (count > 0) {
        const uint32_t part = static_cast<uint32_t>(std::min<int64_t>(count, static_cast<int64_t>(block.size())));
        if (stream.Write(block.data(), part) != part) return false;
        count -= part;
    }
    return true;
}

bool z48PStreamMoveRange(z48PStream& stream, int64_t targetOffset, int64_t sourceOffset, int64_t size) {
    CCopyBuffer buffer;
    const std::span<uint8_t> block = buffer.Bytes();
    // From the end backwards when the target would overwrite what is still to be read.
    const bool backwards = sourceOffset < targetOffset && targetOffset - sourceOffset < size;
    for (int64_t done = 0; done < size;) {
        const uint32_t count =
            static_cast<uint32_t>(std::min<int64_t>(size - done, static_cast<int64_t>(block.size())));
        // Backwards, the block is taken from the end of what is not yet moved. Ten bytes with a
        // block of four go as offsets 6, 2 and 0 with 4, 4 and 2 bytes; forwards they go as 0, 4
        // and 8.
        const int64_t at = backwards ? size - done - count : done;
        if (!stream.Seek(sourceOffset + at, z48PStream::Begin) || stream.Read(block.data(), count) != count ||
            !stream.Seek(targetOffset + at, z48PStream::Begin) || stream.Write(block.data(), count) != count) {
            return false;
        }
        done += count;
    }
    return true;
}

bool z48PStreamDeleteRange(z48PStream& stream, int64_t offset, int64_t count) {
    const int64_t size = stream.GetSize();
    if (offset < 0 || count < 0 || offset > size || count > size - offset) return false;
    // The tail moves down before the end is cut off: deleting 20 bytes at 30 of 100 moves 50 bytes
    // from 50 to 30 and then sets the size to 80.
    return z48PStreamMoveRange(stream, offset, offset + count, size - offset - count) && stream.SetSize(size - count);
}

bool z48PStreamInsertRange(z48PStream& stream, int64_t offset, int64_t count) {
    const int64_t size = stream.GetSize();
    if (offset < 0 || count < 0 || offset > size) return false;
    // Inserting 20 bytes at 30 of 100 moves 70 bytes from 30 to 50, backwards as the ranges
    // overlap, and these writes make the stream grow to 120.
    return z48PStreamMoveRange(stream, offset + count, offset, size - offset);
}
