// The one binary stream of the engine, whatever lies underneath: memory, a file, a cluster chain, a cached file.
//
// Values are little-endian. Operations answer false or a short count when they fail and record the cause in the
// thread's error record. A stream is used by one thread at a time.
#pragma once

#include <cstdint>
#include <type_traits>

#include "Platform/Core/Z48MemMgr.h"
#include "Platform/Text/StringBaseA.h"
#include "Platform/Text/StringBaseW.h"

class z48PStream : public z48PHeapObject {
public:
    enum EOrigin : int32_t { Begin = 0, Current = 1, End = 2 };
    enum class EType : int32_t { File = 0, Memory = 1, Clustered = 3, CachedFile = 5 };

    virtual ~z48PStream() = default;

    virtual bool Close() = 0;
    virtual bool IsOpen() const = 0;
    virtual EType GetType() const = 0;

    virtual int64_t GetSize() const = 0;
    virtual bool SetSize(int64_t size) = 0;
    // Adds zero bytes at the end and moves there.
    virtual bool Extend(int64_t count);

    virtual bool Seek(int64_t offset, int32_t origin) = 0;
    virtual int64_t Tell() const = 0;
    virtual bool IsEOF() const { return Tell() >= GetSize(); }
    // The most that reading could still deliver. Counts that come from outside are compared with it.
    virtual int64_t GetRemaining() const { return GetSize() - Tell(); }
    bool SeekToBegin() { return Seek(0, Begin); }
    bool SeekToEnd() { return Seek(0, End); }
    bool Skip(int64_t delta) { return Seek(delta, Current); }

    // The bytes delivered or stored.
    virtual uint32_t Read(void* buffer, uint32_t count) = 0;
    virtual uint32_t Write(const void* buffer, uint32_t count) = 0;

    // Copies size bytes between two positions counted from the beginning; a size of 0 means up to the end.
    virtual bool CopyTo(z48PStream& target, int64_t sourceOffset, int64_t targetOffset, uint32_t size);
    virtual bool CopyFrom(z48PStream& source, int64_t sourceOffset, int64_t targetOffset, uint32_t size) {
        return source.CopyTo(*this, sourceOffset, targetOffset, size);
    }

    // One value: an integer of any width, a float or a double.
    template <class T>
    requires std::is_arithmetic_v<T> &&(!std::is_same_v<T, bool>)bool Read(T& value) {
        return ReadValue(&value, sizeof value);
    }
    template <class T>
    requires std::is_arithmetic_v<T> &&(!std::is_same_v<T, bool>)bool Write(T value) {
        return Write(&value, sizeof value) == sizeof value;
    }

    // Counted strings: a 32-bit count of units, then the units. A count beyond the end of the data fails. The text is
    // what stands before its first zero.
    bool Read(z48PAStringBase& text);
    bool Read(z48PWStringBase& text);
    bool Write(const z48PAStringBase& text);
    bool Write(const z48PWStringBase& text);
    // The units alone, without count or terminator.
    bool WriteText(z48PATextRef text);
    bool WriteText(z48PWTextRef text);

    // Text is read in units of the string's family. A zero unit counts as a member of every set. A fixed string keeps
    // what fits.
    int32_t ReadUntilAnyOf(z48PAStringBase& text, z48PATextRef stopSet);
    int32_t ReadUntilAnyOf(z48PWStringBase& text, z48PWTextRef stopSet);
    int32_t SkipAnyOf(z48PATextRef set);
    int32_t SkipAnyOf(z48PWTextRef set);
    bool SkipToAnyOf(z48PATextRef set);
    bool SkipToAnyOf(z48PWTextRef set);
    // The next line that is not empty; false when the data is exhausted.
    bool ReadLine(z48PAStringBase& line);
    bool ReadLine(z48PWStringBase& line);

    // Elements in the given byte order: 0 little-endian, 1 big-endian. Writing leaves the caller's buffer reversed.
    uint32_t ReadSwapped(void* buffer, uint32_t count, uint32_t elementSize, int32_t byteOrder);
    uint32_t WriteSwapped(void* buffer, uint32_t count, uint32_t elementSize, int32_t byteOrder);

    static bool Compare(z48PStream& a, z48PStream& b);

protected:
    // One value of up to 8 bytes. Streams that know what remains leave the position where it was when it is too little.
    virtual bool ReadValue(void* value, uint32_t width) { return Read(value, width) == width; }

private:
    template <class String>
    bool ReadCounted(String& text);
};

// Operations on a range of any stream that can seek.
bool z48PStreamFill(z48PStream& stream, int64_t offset, int64_t count, uint8_t value);
// The ranges may overlap.
bool z48PStreamMoveRange(z48PStream& stream, int64_t targetOffset, int64_t sourceOffset, int64_t size);
bool z48PStreamDeleteRange(z48PStream& stream, int64_t offset, int64_t count);
// What the new range holds is what stood there before.
bool z48PStreamInsertRange(z48PStream& stream, int64_t offset, int64_t count);
