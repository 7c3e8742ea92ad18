#include "Platform/IO/LostSectors.h"

#include <algorithm>
#include <array>

#include "Platform/Core/Log.h"
#include "Platform/Core/Platform.h"
#include "Platform/Core/System.h"
#include "Platform/Core/TryStep.h"
#include "Platform/Core/Z48Std.h"
#include "Platform/IO/FileUtils.h"

namespace {

constexpr uint32_t kSectorSize = 4096;  // the system reads no less
// Each can take the card seconds. Of a file with so many of them nothing is read behind the last.
constexpr size_t kMostLost = 16;

using TNumbers = z48std::vector<int64_t>;

class CSectors {
public:
    explicit CSectors(z48PWTextRef path) {
        if (m_file.Open(path, z48PBinFile::ReadOnly, z48PBinFile::kUnbuffered)) m_size = m_file.GetSize();
    }
    // Of that sector, less than its size at the end of the file and none behind it.
    uint32_t GetByteCount(int64_t number) const {
        return static_cast<uint32_t>(std::clamp<int64_t>(m_size - number * kSectorSize, 0, kSectorSize));
    }
    bool Read(int64_t number) {
        const uint32_t count = GetByteCount(number);
        return m_file.Seek(number * kSectorSize, z48PStream::Begin) && m_file.Read(bytes.data(), count) == count;
    }

    std::array<uint8_t, kSectorSize> bytes;  // of the one that was read last

private:
    z48PBinFile m_file;
    int64_t m_size = 0;
};

TNumbers FindUnreadable(z48PWTextRef path) {
    TNumbers numbers;
    CSectors sectors(path);
    for (int64_t number = 0; sectors.GetByteCount(number) > 0 && numbers.size() < kMostLost; ++number) {
        if (!sectors.Read(number)) numbers.push_back(number);
    }
    return numbers;
}

// Only when these, and no others, still can't be read.
bool ReplaceWithout(z48PWTextRef path, const TNumbers& lost) {
    CSectors sectors(path);
    z48PFileReplacement copy(path);
    if (!copy.IsOpen()) return false;
    for (int64_t number = 0; const uint32_t count = sectors.GetByteCount(number); ++number) {
        const bool isPassedOver = lost.size() == kMostLost && number > lost.back();
        const bool isLost = isPassedOver || std::ranges::binary_search(lost, number);
        if (!isPassedOver && sectors.Read(number) == isLost) return false;
        if (isLost) sectors.bytes.fill(0);
        if (copy.GetFile().Write(sectors.bytes.data(), count) != count) return false;
    }
    return copy.Commit();
}

struct TNote {
    int64_t start = 0;  // of the engine, when they were found
    TNumbers unreadable;
};

TNote ReadNote(z48PWTextRef path) {
    TNote note;
    z48PBinFile file;
    if (z48PFileUtils::GetFileSize(path) < 0 || !file.Open(path, z48PBinFile::ReadOnly)) return note;
    if (!file.Read(note.start)) return note;
    for (int64_t number; note.unreadable.size() < kMostLost && file.Read(number);) note.unreadable.push_back(number);
    return note;
}

bool WriteNote(z48PWTextRef path, const TNote& note) {
    z48PFileReplacement replacement(path);
    z48PBinFile& file = replacement.GetFile();
    return replacement.IsOpen() && file.Write(note.start) &&
           std::ranges::all_of(note.unreadable, [&](int64_t number) { return file.Write(number); }) &&
           replacement.Commit();
}

bool ClearLostSectors(z48PWTextRef path, int64_t start) {
    const z48PWString notePath = z48PFileUtils::GetPathBeside(path, u".unread");
    const TNote before = ReadNote(notePath);
    // Once at each start, which must not wait for the same sectors again and again.
    if (before.start == start || !WriteNote(notePath, {start, before.unreadable})) return false;
    const TNumbers unreadable = FindUnreadable(path);
    const bool isLost = !unreadable.empty() && unreadable == before.unreadable;
    if (!unreadable.empty() && !isLost) WriteNote(notePath, {start, unreadable});
    if (isLost && !ReplaceWithout(path, unreadable)) return false;
    if (isLost || unreadable.empty()) z48PFileUtils::DeleteFile(notePath);
    return isLost;
}

}  // namespace

bool z48PClearLostSectors(z48PWTextRef path) {
    const z48PSystem* const system = z48Platform::GetSystem();
    bool isCleared = false;
    if (system) z48PTryStep([&] { isCleared = ClearLostSectors(path, system->GetStartTime().GetMicroseconds()); });
    if (isCleared) Z48_LOG(Error, "Lost sectors of %s are empty", z48PAString(path).c_str());
    return isCleared;
}
