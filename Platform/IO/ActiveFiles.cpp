#include "Platform/IO/ActiveFiles.h"

#include <algorithm>
#include <cerrno>

#include "Platform/Core/PlatformContext.h"
#include "Platform/Core/ScopeExit.h"
#include "Platform/Core/TryStep.h"
#include "Platform/IO/FileUtils.h"

namespace z48Platform {
namespace {

z48PActiveFileList* GetList() {
    z48PlatformContext* context = GetContext();
    return context ? context->activeFiles.get() : nullptr;
}

bool IsLeft(z48PActiveFileList& list, const z48PBinFile* file) {
    z48PMutexLock lock(list.leftLock);
    return std::ranges::count(list.left, file, &z48PActiveFileList::TLeftFile::stream) > 0;
}

}  // namespace

void RegisterActiveFile(z48PBinFile* file) {
    z48PActiveFileList* list = GetList();
    if (!list) return;
    z48PMutexLock lock(list->lock);
    list->files.push_back(file);
}

bool UnregisterActiveFile(z48PBinFile* file) {
    z48PActiveFileList* list = GetList();
    if (!list) return false;
    ForgetLeftFile(*file);
    z48PMutexLock lock(list->lock);
    const auto found = std::find(list->files.begin(), list->files.end(), file);
    if (found == list->files.end()) return false;
    list->files.erase(found);
    return true;
}

bool SuspendActiveFiles() {
    z48PActiveFileList* list = GetList();
    if (!list) return true;
    z48PMutexLock lock(list->lock);
    bool suspended = true;
    // Several streams may have the same file: each has to know it as the last one leaves it, also one that has been
    // suspended since before another wrote, which this opens.
    for (z48PBinFile* file : list->files) {
        if (file->IsInStorageFolder() && !IsLeft(*list, file)) suspended = file->z48PBinFile::Flush() && suspended;
    }
    for (z48PBinFile* file : list->files) {
        if (!file->IsInStorageFolder() || file->Suspend()) continue;
        suspended = false;
        z48PAString path;
        z48PTryStep([&] { path.AssignW(file->GetPath()); });  // the next ones are suspended all the same
        Z48_LOG(Error, "SuspendActiveFiles - Failed to suspend %s", path.c_str());
    }
    return suspended;
}

void CloseActiveFile(z48PWTextRef path) {
    z48PActiveFileList* list = GetList();
    if (!list) return;
    z48PMutexLock lock(list->lock);
    for (size_t i = 0; i < list->files.size();) {
        // A file that closes leaves the list. Only the file itself is closed: what a stream keeps in memory above it
        // belongs to the thread that uses it.
        if (list->files[i]->HasPath(path)) {
            list->files[i]->z48PBinFile::Close();
        } else {
            ++i;
        }
    }
}

bool RelocateActiveFile(z48PWTextRef source, z48PWTextRef target, bool move) {
    z48PActiveFileList* list = GetList();
    if (!list) return z48PFileUtils::MoveFile(source, target, true);
    z48PMutexLock lock(list->lock);
    z48std::vector<z48PBinFile*> readers;
    z48std::deque<z48PMutexLock> waiting;  // nobody looks for the file while it is on its way
    for (z48PBinFile* file : list->files) {
        if (!file->HasPath(source)) continue;
        readers.push_back(file);
        waiting.emplace_back(file->GetLock());
    }
    // Each reader keeps a copy of the path, and there must be memory for all of them before the file moves: afterwards
    // the old path leads nowhere. So the readers get the new one first, which changes nothing else in a stream that is
    // open. To take the old one back they need no memory.
    bool isMoved = false;
    const z48PScopeExit stay([&] {
        if (isMoved) return;
        for (z48PBinFile* file : readers) file->Resume(source);
    });
    for (z48PBinFile* file : readers) file->Resume(target);
    for (z48PBinFile* file : readers) file->Suspend();
    if (!move) {
        z48PFileUtils::DeleteFile(source);
    } else if (!z48PFileUtils::MoveFile(source, target, true)) {
        Z48_RAISE(excFileAccess, errno);
        return false;
    }
    isMoved = true;
    for (z48PBinFile* file : readers) file->Resume(target);
    return true;
}

// ---- Which card is it?

void LeaveFile(const z48PBinFile& stream, const z48PFileStamp& stamp, bool isOnlyRead) {
    z48PActiveFileList* list = GetList();
    if (!list || !stamp.HasFile()) return;
    ForgetLeftFile(stream);
    z48PMutexLock lock(list->leftLock);
    if (!z48std::TryResize(list->left, list->left.size() + 1)) return;  // it is not known again then
    list->left.back() = {&stream, stamp, isOnlyRead};
}

void ForgetLeftFile(const z48PBinFile& stream) {
    z48PActiveFileList* list = GetList();
    if (!list) return;
    z48PMutexLock lock(list->leftLock);
    std::erase_if(list->left, [&](const auto& file) { return file.stream == &stream; });
}

bool IsLeftFile(const z48PBinFile& stream, const z48PFileStamp& found) {
    z48PActiveFileList* list = GetList();
    if (!list) return true;
    z48PMutexLock lock(list->leftLock);
    const auto left = std::ranges::find(list->left, &stream, &z48PActiveFileList::TLeftFile::stream);
    if (left == list->left.end()) return true;
    const z48PFileStamp stamp = left->stamp;
    if (!stamp.IsSameFile(found)) return left->isOnlyRead && stamp.size == found.size;
    // Others may have it open, too, and would not know it again once this one writes.
    std::erase_if(list->left, [&](const auto& file) { return file.stamp == stamp; });
    return true;
}

bool NoticeOtherCard() {
    z48PActiveFileList* list = GetList();
    if (!list) return false;
    z48PMutexLock lock(list->lock);
    bool isOther = false;
    for (z48PBinFile* file : list->files) {
        if (!file->IsSuspended()) continue;
        const z48PWString path = file->GetPath();
        // At once, since others may write to the file: when the card goes again, each stream has to know how it was.
        if (z48PFileUtils::GetFileSize(path) >= 0 && file->Resume()) continue;
        z48PMutexLock leftLock(list->leftLock);
        const auto left = std::ranges::find(list->left, file, &z48PActiveFileList::TLeftFile::stream);
        if (left == list->left.end()) continue;
        const bool isElsewhere = left->stamp.IsElsewhere(path);
        isOther |= isElsewhere && !left->isElsewhere;
        left->isElsewhere = isElsewhere;
    }
    return isOther;
}

}  // namespace z48Platform
