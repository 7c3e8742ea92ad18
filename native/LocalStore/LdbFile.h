// A file of the local store, which is read and replaced as a whole. Its owner keeps all of it in memory, and the user
// may change the storage card meanwhile: then nothing is written over the file of the other one.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <type_traits>
#include <vector>

#include "Platform/IO/ByteCursor.h"
#include "Platform/IO/FileStamp.h"
#include "Platform/Text/DString.h"

// clang-format off
enum class [[nodiscard]] ELdbResult : uint32_t {
    Ok = 0,
    Invalid = 0x80000001,  // an argument, or the state
    NotSupported = 0x80000002,
    OutOfMemory = 0x80000003,
    FileError = 0x80000004,
};
// clang-format on

inline constexpr uint32_t kLdbMagic = 0x01020304;
inline constexpr uint32_t kLdbVersion = 0x00010000;

using TLdbBytes = std::vector<uint8_t>;

class LdbFile {
public:
    enum class EOutcome { Done, NotOpened, NotTransferred, OutOfMemory };

    explicit LdbFile(std::string path = {}) : m_path(std::move(path)) {}

    const char* GetPath() const { return m_path.c_str(); }
    z48PWString GetWidePath() const { return z48PWString(z48PATextRef(m_path)); }
    bool FileExist() const;
    // Its folder is there and has no such file. With the card out, a file is neither there nor missing.
    bool IsMissing() const;
    bool DelFile() const;
    // The file that is known here, by a Read, a Replace or Remember, has gone with its card. That there is none can be
    // known, too.
    bool IsElsewhere() const;
    void Remember() const { m_known = z48PFileStamp::Of(GetWidePath()); }

    [[nodiscard]] EOutcome Read(TLdbBytes& bytes) const;
    // Safe waits for the storage. What is written quickly may be lost in a power cut, though not with the process.
    enum class ECommit { Safe, Quick };
    // Whatever goes wrong leaves the file as it was.
    [[nodiscard]] EOutcome Replace(std::span<const uint8_t> bytes, ECommit commit = ECommit::Safe) const;
    [[nodiscard]] EOutcome ReplaceText(const std::string& text) const;

private:
    EOutcome ReadOnce(TLdbBytes& bytes) const;

    std::string m_path;
    mutable std::optional<z48PFileStamp> m_known;
};

// Values as they lie in memory, which is as they lie in the files.
template <class T>
requires std::is_trivially_copyable_v<T>
void LdbAppendArray(TLdbBytes& bytes, std::span<const T> values) {
    const auto* first = reinterpret_cast<const uint8_t*>(values.data());
    bytes.insert(bytes.end(), first, first + values.size_bytes());
}

template <class T>
void LdbAppend(TLdbBytes& bytes, const T& value) {
    LdbAppendArray(bytes, std::span(&value, 1));
}

// These answer false, and fail the cursor, when the bytes end too early.
template <class T>
[[nodiscard]] bool LdbRead(z48PByteCursor& cursor, T& value) {
    const std::span<const uint8_t> bytes = cursor.ReadBytes(sizeof(T));
    if (cursor.Ok()) value = z48LoadUnaligned<T>(bytes.data());
    return cursor.Ok();
}

template <class Array>
[[nodiscard]] bool LdbReadArray(z48PByteCursor& cursor, uint64_t offset, uint32_t count, Array& values) {
    cursor.Seek(offset);
    const std::span<const uint8_t> bytes = cursor.ReadBytes(uint64_t{count} * sizeof values[0]);
    if (!cursor.Ok()) return false;
    values.resize(count);
    if (count > 0) std::memcpy(values.data(), bytes.data(), bytes.size());
    return true;
}

constexpr uint64_t LdbAlign(uint64_t size) {
    return (size + 3) / 4 * 4;
}
