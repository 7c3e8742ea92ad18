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
// Each that fails can take the card seconds, and often many in a row are lost. Behind these ever more are passed over.
constexpr size_t kAllTried = 8;
constexpr size_t kMostNoted = 64;  // no file has so many then

using TNumbers = z48std::vector<int64_t>;

// What can be read of the file goes into the copy, if that is open, with zeros for the sectors that can't. False when
// the copy lacks something.
bool CopyReadable(z48PWTextRef path, z48PBinFile& copy, TNumbers& unreadable) {
    std::array<uint8_t, kSectorSize> bytes;
    z48PBinFile file;
    if (!file.Open(path, z48PBinFile::ReadOnly, z48PBinFile::kUnbuffered)) return false;
    const int64_t size = file.GetSize();
    int64_t next = 0;  // to be tried
    bool isCopied = true;
    for (int64_t number = 0; number * kSectorSize < size; ++number) {
        const int64_t begin = number * kSectorSize;
        const auto count = static_cast<uint32_t>(std::min<int64_t>(kSectorSize, size - begin));
        const bool isTried = number >= next;
        const bool isRead = isTried && file.Seek(begin, z48PStream::Begin) && file.Read(bytes.data(), count) == count;
        if (!isRead) bytes.fill(0);
        if (isTried && !isRead) {
            unreadable.push_back(number);
            next = number + (int64_t{1} << (std::max(unreadable.size(), kAllTried) - kAllTried));
        }
        isCopied = isCopied && copy.Write(bytes.data(), count) == count;
    }
    return isCopied;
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
    for (int64_t number; note.unreadable.size() < kMostNoted && file.Read(number);) note.unreadable.push_back(number);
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
    z48PFileReplacement copy;
    if (!before.unreadable.empty()) copy.Open(path);
    TNumbers unreadable;
    const bool isCopied = CopyReadable(path, copy.GetFile(), unreadable);
    if (!unreadable.empty() && unreadable != before.unreadable) {
        WriteNote(notePath, {start, unreadable});
        return false;
    }
    const bool isCleared = !unreadable.empty() && isCopied && copy.Commit();
    if (isCleared || unreadable.empty()) z48PFileUtils::DeleteFile(notePath);
    return isCleared;
}

}  // namespace

bool z48PClearLostSectors(z48PWTextRef path) {
    const z48PSystem* const system = z48Platform::GetSystem();
    if (!system) return false;
    bool isCleared = false;
    z48PTryStep([&] {
        isCleared = ClearLostSectors(path, system->GetStartTime().GetMicroseconds());
        if (isCleared) Z48_LOG(Error, "Lost sectors of %s are empty", z48PAString(path).c_str());
    });
    return isCleared;
}
