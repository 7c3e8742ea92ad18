/*
 * Edits path texts, asks the system about files, and copies, renames, creates and deletes them.
 * New content goes to a file beside the target, which z48PFileReplacement renames over the target
 * at the end, so readers find the old version or the new one. Failures mostly come back as false
 * with the reason in errno; several callers save it at once and pass it to CheckStorageFull, which
 * tells the system when the storage has run out.
 */
#include "Platform/IO/FileUtils.h"

#include <dirent.h>
#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstdio>
#include <memory>

#include "Platform/Core/Exception.h"
#include "Platform/Core/Log.h"
#include "Platform/Core/Platform.h"
#include "Platform/Core/Retry.h"
#include "Platform/Core/System.h"
#include "Platform/IO/SystemPath.h"

namespace {

// Behind the path of a new version. Always the same, so that the next attempt clears up after a killed one, and such
// that no real file ends so.
constexpr char16_t kUnfinished[] = u".~unfinished~";

// Takes off one slash at most. "/" becomes empty, which CreateFolder takes as nothing to create.
bool RemoveClosingSlash(z48PWStringBase& path) {
    const int32_t last = path.GetLength() - 1;
    return path[last] == u'/' && path.SetLength(last);
}

// Up to the last '/'; the whole of a path without one.
z48PWTextRef FolderOf(z48PWTextRef path) {
    const size_t slash = path.View().rfind(u'/');
    return slash == std::u16string_view::npos ? path : z48PWTextRef(path.View().substr(0, slash + 1));
}

// The result is worked out before the call, so while the file is still open. The file is closed
// even if that result is false.
bool CloseAfter(int file, bool result) {
    return close(file) == 0 && result;
}

bool IsFolder(const char* path) {
    struct stat status;
    return stat(path, &status) == 0 && S_ISDIR(status.st_mode);
}

// Compares device and inode, so two spellings of a path or a link and its target count as the
// same. False when either is missing, which lets a copy to a new name go ahead.
bool IsSameFile(z48PWTextRef a, z48PWTextRef b) {
    struct stat first, second;
    return stat(z48PSystemPath(a).c_str(), &first) == 0 && stat(z48PSystemPath(b).c_str(), &second) == 0 &&
           first.st_dev == second.st_dev && first.st_ino == second.st_ino;
}

// An existing target is replaced in one step, without a moment in which the name is gone.
bool Rename(z48PWTextRef source, z48PWTextRef target) {
    return std::rename(z48PSystemPath(source).c_str(), z48PSystemPath(target).c_str()) == 0;
}

// Waits until what stands at the path is safe on the storage.
bool SyncPath(z48PWTextRef path) {
    // Reading is enough for fsync, and it lets a folder be opened here as well.
    const int file = open(z48PSystemPath(path).c_str(), O_RDONLY | O_CLOEXEC);
    return file >= 0 && CloseAfter(file, fsync(file) == 0);
}

// The source is on the storage already, so after a crash the name leads to one of the two files, whole.
bool RenameSafely(z48PWTextRef source, z48PWTextRef target) {
    if (!Rename(source, target)) {
        Z48_RAISE(excFileWrite, errno);
        return false;
    }
    const z48PWTextRef folder = FolderOf(target);
    // The new name is stored in the folder, which needs a sync of its own. The result does not
    // count, as the target has been replaced by now. Equal lengths mean a target without a folder
    // part, hence the current folder.
    SyncPath(folder.size() < target.size() ? folder : u".");
    return true;
}

// Reaches each folder through the handle of its parent and follows no link, so that nothing outside the tree is
// touched.
bool DeleteEntry(int parent, const char* name) {
    // Files and links are done here. A folder refuses and is opened below. What is gone already
    // counts as deleted.
    if (unlinkat(parent, name, 0) == 0 || errno == ENOENT) return true;
    const int folder = openat(parent, name, O_RDONLY | O_DIRECTORY | O_NOFOLLOW | O_CLOEXEC);
    if (folder < 0) return false;
    DIR* entries = fdopendir(folder);
    // Only a successful fdopendir takes over the handle, which closedir then closes. Each level of
    // the tree keeps one handle open meanwhile.
    if (!entries) return CloseAfter(folder, false);
    bool deleted = true;
    while (const dirent* entry = readdir(entries)) {
        const std::string_view entryName = entry->d_name;
        // After a failure the rest is still deleted; only the result remembers it.
        if (entryName != "." && entryName != ".." && !DeleteEntry(folder, entry->d_name)) deleted = false;
    }
    closedir(entries);
    return unlinkat(parent, name, AT_REMOVEDIR) == 0 && deleted;
}

// Whether the storage takes a file beside that one now.
bool CanWriteBeside(z48PWTextRef path) {
    // The trial is never committed, so the file at the path stays as it is. A byte is written and
    // synced because a storage may accept a new file and refuse its data.
    z48PFileReplacement trial(path);
    return trial.IsOpen() && trial.GetFile().Write(uint8_t{0}) && trial.GetFile().Sync();
}

struct THeapFree {
    void operator()(uint8_t* block) const { z48PHeapFree(block); }
};

}  // namespace

namespace z48PFileUtils {

z48PAString ToSystemPath(z48PWTextRef path) {
    return z48PAString(z48PSystemPath(path));
}

void GetFileName(z48PWStringBase& path) {
    // Without a slash the search gives -1, so nothing is deleted.
    path.Delete(0, path.FindLastChar(u'/') + 1);
}

void GetFileTitle(z48PWStringBase& path) {
    // The folder goes first, then the last ending only: "a/b.tar.gz" gives "b.tar".
    GetFileName(path);
    RemoveExt(path);
}

void GetFileExt(z48PWStringBase& path) {
    GetFileName(path);
    const int32_t dot = path.FindLastChar(u'.');
    // "b.tar.gz" leaves "gz"; a name without a dot leaves nothing.
    path.Delete(0, dot < 0 ? path.GetLength() : dot + 1);
}

void GetFolder(z48PWStringBase& path) {
    const int32_t slash = path.FindLastChar(u'/');
    if (slash >= 0) path.SetLength(slash + 1);
}

// Returns the new length, or -1 if there is no ending. In "maps.v2/tile" the dot at 4 lies before
// the slash at 7, so it belongs to a folder and stays.
int32_t RemoveExt(z48PWStringBase& path) {
    const int32_t dot = path.FindLastChar(u'.');
    if (dot < 0 || dot < path.FindLastChar(u'/')) return -1;
    path.SetLength(dot);
    return dot;
}

// The result keeps its closing slash: "/a/b/" gives "/a/". A single relative name gives ".".
void GetParentFolder(z48PWStringBase& path) {
    if (path == u"/") return;
    RemoveClosingSlash(path);
    if (path.FindLastChar(u'/') < 0) path.Assign(u".");
    GetFolder(path);
}

// "/a/b/" gives "b". A single relative name such as "maps/" has no slash left after the first step
// and gives an empty text.
void GetLastFolderName(z48PWStringBase& path) {
    RemoveClosingSlash(path);
    if (path.FindLastChar(u'/') < 0) path.Clear();
    GetFileName(path);
}

void GetDriveRoot(z48PWStringBase& path) {
    if (path[1] == u':' && path.SetLength(2)) path.AppendChar(u'/');
}

void AppendPath(z48PWStringBase& folder, z48PWTextRef name) {
    const char16_t last = folder[folder.GetLength() - 1];
    if (last != 0 && last != u'/' && last != u'\\') folder.AppendChar(u'/');
    folder.Append(name);
    // Converts the folder as well as the name: "a\" and "b\c" give "a/b/c".
    folder.ReplaceChars(u"\\", u'/');
}

bool IsAbsolutePath(z48PWTextRef path) {
    // A drive letter does not count: "C:/maps" is relative here.
    return path.View().starts_with(u'/');
}

z48PWString GetPathBeside(z48PWTextRef path, const char16_t* ending) {
    // An empty path stays empty rather than naming a file by the ending alone; a stream refuses to
    // open it.
    return path.IsEmpty() ? z48PWString() : z48PWString(path) + ending;
}

bool IsValidFileName(z48PWTextRef name) {
    constexpr std::u16string_view kForbidden = u"/\\:*?\"<>|";
    const auto isValid = [kForbidden](char16_t unit) {
        return unit >= ' ' && (unit < 127 || unit > 159) && kForbidden.find(unit) == kForbidden.npos;
    };
    const std::u16string_view text = name.View();
    return text != u"." && text != u".." && std::all_of(text.begin(), text.end(), isValid);
}

bool GetCurrentFolder(z48PWStringBase& path) {
    if (!z48PSystem::GetCurrentDirectory(path)) return false;
    return path[path.GetLength() - 1] == u'/' || path.AppendN(u"/");
}

// Also serves as the test whether something exists, since folders have a size too. After -1, errno
// holds the reason, on which IsMissing relies.
int64_t GetFileSize(z48PWTextRef path) {
    struct stat status;
    return stat(z48PSystemPath(path).c_str(), &status) == 0 ? status.st_size : -1;
}

bool IsMissing(z48PWTextRef path) {
    // ENOENT also comes when the folder itself is gone, as with a card taken out. So the folder
    // must be there before the file counts as missing. errno is read before the second call can
    // change it.
    return GetFileSize(path) < 0 && errno == ENOENT && GetFileSize(FolderOf(path)) >= 0;
}

TFileAttributes GetFileAttributes(z48PWTextRef path) {
    z48PWString name(path);
    // Otherwise the name of "/a/.b/" would be empty and the folder would not count as hidden.
    RemoveClosingSlash(name);
    GetFileName(name);
    // access fails for a path that does not exist too, so that one counts as read-only.
    return {.readOnly = access(z48PSystemPath(path).c_str(), W_OK) != 0,
            .hidden = name[0] == u'.' && !(name == u".") && !(name == u"..")};
}

bool CanOpen(z48PWTextRef path, z48PBinFile::EMode mode) {
    const z48PSystemPath name(path);
    // Nothing is created or emptied, even for the creating modes. The folder test below is needed
    // because a folder can be opened for reading.
    const int file = open(name.c_str(), (mode == z48PBinFile::ReadOnly ? O_RDONLY : O_RDWR) | O_CLOEXEC);
    return file >= 0 && CloseAfter(file, !IsFolder(name.c_str()));
}

bool CanCreateFile(z48PWTextRef path, bool& exists) {
    exists = GetFileSize(path) >= 0;
    if (exists) return true;
    const z48PSystemPath name(path);
    // O_EXCL makes sure that the file deleted below is the one created here, even if another
    // appears under that name meanwhile.
    const int file = open(name.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, 0666);
    return file >= 0 && CloseAfter(file, unlink(name.c_str()) == 0);
}

bool EnsureFileSize(z48PWTextRef path, int64_t size) {
    if (size <= 0 || GetFileSize(path) >= size) return false;
    const int file = open(z48PSystemPath(path).c_str(), O_WRONLY | O_CREAT | O_CLOEXEC, 0666);
    // Writes the zero byte that ends the empty literal as the last byte of the file: for 4096 it
    // goes to offset 4095, and the gap before it reads as zeros. False also means that the file
    // was large enough already.
    return file >= 0 && CloseAfter(file, pwrite(file, "", 1, size - 1) == 1);
}

bool DeleteFile(z48PWTextRef path) {
    return unlink(z48PSystemPath(path).c_str()) == 0;
}

bool CopyFile(z48PWTextRef source, z48PWTextRef target) {
    if (IsSameFile(source, target)) return false;
    z48PBinFile from(source, z48PBinFile::ReadOnly);
    z48PFileReplacement to;
    return from.IsOpen() && to.Open(target) && to.GetFile().CopyFrom(from, 0, 0, 0) && to.Commit();
}

bool CopyFileCheckSpace(z48PWTextRef source, z48PWTextRef target) {
    if (CopyFile(source, target)) return true;
    // Saved first, because asking for the size of the source may change errno.
    const int error = errno;
    CheckStorageFull(error, target, GetFileSize(source));
    return false;
}

bool CopyFileWithProgress(z48PCopyProgress* progress, z48PWTextRef source, z48PWTextRef target, bool overwrite) {
    // Raised in place of a system error, so the code tells which step failed.
    enum EStep { TargetExists = 1, OpenTarget, OpenSource, ReadSource, WriteTarget, Stopped };
    if (!overwrite && GetFileSize(target) >= 0) {
        Z48_RAISE(excFileOpen, TargetExists);
        return false;
    }

    std::unique_ptr<uint8_t, THeapFree> buffer;
    uint32_t bufferSize = 0;
    // Tries the largest block first and makes do with a smaller one when memory is short.
    for (uint32_t size : {2097152, 1048576, 512000, 102400}) {
        buffer.reset(static_cast<uint8_t*>(z48PHeapAllocate(size)));
        bufferSize = size;
        if (buffer) break;
    }
    if (!buffer) {
        Z48_RAISE(excMemory, 0);
        return false;
    }

    z48PFileReplacement to;
    z48PBinFile from;
    if (IsSameFile(source, target) || !to.Open(target)) {
        Z48_RAISE(excFileOpen, OpenTarget);
        return false;
    }
    if (!from.Open(source, z48PBinFile::ReadOnly)) {
        Z48_RAISE(excFileOpen, OpenSource);
        return false;
    }

    const int64_t total = from.GetSize();
    // With the largest buffer 5000000 bytes go in blocks of 2097152, 2097152 and 805696. An empty
    // file skips the loop, reports nothing and is still committed. A source that has shrunk
    // meanwhile ends in a short read and fails.
    for (int64_t copied = 0; copied < total;) {
        const uint32_t count = static_cast<uint32_t>(std::min<int64_t>(total - copied, bufferSize));
        if (from.Read(buffer.get(), count) != count) {
            Z48_RAISE(excFileRead, ReadSource);
            return false;
        }
        if (to.GetFile().Write(buffer.get(), count) != count) {
            Z48_RAISE(excFileWrite, WriteTarget);
            return false;
        }
        copied += count;
        // Asked after the last block too, so a stop at that point still leaves the old target in
        // place.
        if (progress && !progress->NotifyCopied(copied, total)) {
            Z48_RAISE(excFileRead, Stopped);
            return false;
        }
    }
    if (to.Commit()) return true;
    Z48_RAISE(excFileWrite, WriteTarget);
    return false;
}

bool RenameFile(z48PWTextRef source, z48PWTextRef target, bool replace) {
    if (GetFileSize(source) < 0) return false;
    // Comes before the check of the target, which would otherwise find the source itself and
    // refuse when replace is false.
    if (source.View() == target.View()) return true;
    return (replace || GetFileSize(target) < 0) && Rename(source, target);
}

bool MoveFile(z48PWTextRef source, z48PWTextRef target, bool replace) {
    // A rename cannot cross file systems, so a move to another volume fails and the source stays
    // where it is.
    if (RenameFile(source, target, replace)) return true;
    const int error = errno;
    CheckStorageFull(error, target, GetFileSize(source));
    return false;
}

bool ReplaceFile(z48PWTextRef finished, z48PWTextRef target) {
    // The data must be on the storage before the name points to it, or a crash could leave the
    // target incomplete.
    return SyncPath(finished) && RenameSafely(finished, target);
}

z48PWString GetDamagedPath(z48PWTextRef path) {
    return GetPathBeside(path, u".damaged");
}

bool PutAsideDamaged(z48PWTextRef path, uint32_t refusals) {
    // The caller took the count earlier. If it has changed, the storage has refused something
    // since, and the file itself may be sound. The trial is last, as it is the only check that
    // writes.
    if (z48PRetry::CountRefusals() != refusals || GetFileSize(path) < 0 || !CanWriteBeside(path)) return false;
    const z48PWString kept = GetDamagedPath(path);
    // Replaces a damaged file kept from before, so at most one is kept for each path.
    if (!RenameFile(path, kept, true)) return false;
    Z48_LOG(Error, "A file is damaged and goes to %s", z48PAString(kept).c_str());
    return true;
}

void CheckStorageFull(int32_t systemError, z48PWTextRef path, int64_t needed) {
    z48PSystem* system = z48Platform::GetSystem();
    if (!system) return;
    bool full = systemError == ENOSPC || systemError == EDQUOT;
    // A read-only volume is not full, whatever its free space. Otherwise the space decides: 3000
    // free bytes for 5000 needed count as full. A needed size of -1, from a source that is
    // missing, never does.
    if (!full && systemError != EROFS) {
        const int64_t free = z48PSystem::GetDiskFreeSpace(path);
        full = free >= 0 && free < needed;
    }
    if (full) system->SetStorageFull(true);
}

bool MakeDir(z48PWTextRef path) {
    const z48PSystemPath name(path);
    // A folder that exists already is a success; a file of that name is not.
    return mkdir(name.c_str(), 0755) == 0 || IsFolder(name.c_str());
}

bool CreateDirectory(z48PWTextRef path) {
    if (MakeDir(path)) return true;
    CheckStorageFull(errno, path);
    return false;
}

bool CreateFolder(z48PWTextRef path) {
    z48PWString folder(path);
    GetFolder(folder);
    RemoveClosingSlash(folder);
    // Starts at 1 to pass over the root slash. For "/a/b/c.txt" the loop creates "/a" and the last
    // line "/a/b"; the file name was cut off before.
    for (int32_t slash = folder.FindChar(u'/', 1); slash >= 0; slash = folder.FindChar(u'/', slash + 1)) {
        if (!CreateDirectory(folder.Left(slash))) return false;
    }
    return folder.IsEmpty() || CreateDirectory(folder);
}

bool DeleteTree(z48PWTextRef path) {
    z48PWString folder(path);
    // With a closing slash the system would follow a link to a folder, and the files behind it
    // would be deleted.
    RemoveClosingSlash(folder);
    return DeleteEntry(AT_FDCWD, z48PSystemPath(folder).c_str());
}

}  // namespace z48PFileUtils

bool z48PFileReplacement::Open(z48PWTextRef path) {
    // Drops a replacement that is still pending. From here on a target that is not empty means
    // that an unfinished file may have to be deleted.
    Cancel();
    m_target = path;
    if (m_file.Open(z48PFileUtils::GetPathBeside(path, kUnfinished), z48PBinFile::CreateReadWrite)) return true;
    m_target.Clear();
    return false;
}

bool z48PFileReplacement::Commit() {
    // The order matters: each step runs only if the one before succeeded, so the target is
    // replaced only by a file that is complete and on the storage.
    return End(m_file.Sync() && m_file.Close() && RenameSafely(m_file.GetPath(), m_target));
}

bool z48PFileReplacement::CommitUnsynced() {
    // Spares the wait for the storage. Lost writes still prevent the rename, but after a crash the
    // target may be incomplete.
    return End(m_file.Close() && Rename(m_file.GetPath(), m_target));
}

bool z48PFileReplacement::End(bool committed) {
    // Without a target Cancel does nothing. After a failure it still has one, and deletes the
    // unfinished file.
    if (committed) m_target.Clear();
    Cancel();
    return committed;
}

void z48PFileReplacement::Cancel() {
    if (m_target.IsEmpty()) return;
    m_file.Close();
    // Also when there is no memory for a copy of the file's path.
    z48PWText<PATH_MAX> unfinished(m_target);
    // The ending must fit as a whole, or a cut-off path could name another file.
    if (unfinished.AppendN(kUnfinished)) z48PFileUtils::DeleteFile(unfinished);
    m_target.Clear();
}
