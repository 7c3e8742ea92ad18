// Paths, files and folders. Paths are separated by '/'.
//
// What fails on a full volume raises the system object's storage-full flag, which the user interface tells about.
#pragma once

#include <cstdint>

#include "Platform/IO/FileStream.h"
#include "Platform/Text/DString.h"

// Told how far a copy has come; false stops it.
class z48PCopyProgress {
public:
    virtual ~z48PCopyProgress() = default;
    virtual bool NotifyCopied(int64_t copied, int64_t total) = 0;
};

namespace z48PFileUtils {

// The path as the system's calls take it; z48PSystemPath is one that needs no memory.
z48PAString ToSystemPath(z48PWTextRef path);

// Path texts, changed in place. A dot counts only in the last name of the path.
void GetFileName(z48PWStringBase& path);
void GetFileTitle(z48PWStringBase& path);  // the name without its extension
void GetFileExt(z48PWStringBase& path);    // without the dot
void GetFolder(z48PWStringBase& path);     // with the closing '/'; a path without '/' stays
int32_t RemoveExt(z48PWStringBase& path);  // answers where the dot stood, or -1
void GetParentFolder(z48PWStringBase& path);
void GetLastFolderName(z48PWStringBase& path);
void GetDriveRoot(z48PWStringBase& path);
void AppendPath(z48PWStringBase& folder, z48PWTextRef name);
bool IsAbsolutePath(z48PWTextRef path);
// A file beside that one: its path with more behind it.
z48PWString GetPathBeside(z48PWTextRef path, const char16_t* ending);
// Whether a user's text may become the name of a file, on any system: it holds no '/' or other character with a meaning
// in paths, and is neither "." nor "..".
bool IsValidFileName(z48PWTextRef name);
bool GetCurrentFolder(z48PWStringBase& path);

// -1 when nothing is there: the test for existence, of folders too.
int64_t GetFileSize(z48PWTextRef path);
// Its folder is there and has no such file. With the card out, a file is neither there nor missing.
bool IsMissing(z48PWTextRef path);

struct TFileAttributes {
    bool readOnly;
    bool hidden;
};
TFileAttributes GetFileAttributes(z48PWTextRef path);

// Whether an existing file can be opened in that way.
bool CanOpen(z48PWTextRef path, z48PBinFile::EMode mode);
// Whether a file is there or could be made.
bool CanCreateFile(z48PWTextRef path, bool& exists);
// Makes the file at least that long. False when it was so already.
bool EnsureFileSize(z48PWTextRef path, int64_t size);

bool DeleteFile(z48PWTextRef path);
// The target is replaced once the copy is complete.
bool CopyFile(z48PWTextRef source, z48PWTextRef target);
bool CopyFileCheckSpace(z48PWTextRef source, z48PWTextRef target);
// Records the step that failed as the system error: 1 the target exists, 2 opening the target, 3 opening the source,
// 4 reading, 5 writing, 6 stopped by the listener.
bool CopyFileWithProgress(z48PCopyProgress* progress, z48PWTextRef source, z48PWTextRef target, bool overwrite);
// Both paths lie on one volume.
bool RenameFile(z48PWTextRef source, z48PWTextRef target, bool replace);
bool MoveFile(z48PWTextRef source, z48PWTextRef target, bool replace);
// Puts a finished file in the place of another, so that after a crash one of the two is there, whole.
bool ReplaceFile(z48PWTextRef finished, z48PWTextRef target);

// "NAME.damaged" beside it, where such a file is kept.
z48PWString GetDamagedPath(z48PWTextRef path);
// A file of the engine's own that can't be opened for what it holds goes on under that name, and its owner makes it
// anew at once. False, and the file stays, when the failure may pass: this thread was refused memory or a file since
// z48PRetry::CountRefusals has answered that number, or the card is away, full or not to be written.
bool PutAsideDamaged(z48PWTextRef path, uint32_t refusals);

// Call after a failure: raises the storage-full flag when it came from a volume with less free space than needed.
void CheckStorageFull(int32_t systemError, z48PWTextRef path, int64_t needed = 1);

// True when the folder is there afterwards.
bool MakeDir(z48PWTextRef path);
bool CreateDirectory(z48PWTextRef path);
// Every folder along the path; what stands behind the last '/' is a file name.
bool CreateFolder(z48PWTextRef path);
// The folder with all it holds. Links are removed, not followed. A folder that is not there counts as removed.
bool DeleteTree(z48PWTextRef path);

}  // namespace z48PFileUtils

// A new version of a file. It is written beside the old one, which stays as it is until Commit has put the new one,
// safe on the storage, in its place. Whatever ends the work before that (a full card, a killed process) leaves the old
// one.
class z48PFileReplacement {
public:
    z48PFileReplacement() = default;
    explicit z48PFileReplacement(z48PWTextRef path) { Open(path); }
    z48PFileReplacement(const z48PFileReplacement&) = delete;
    z48PFileReplacement& operator=(const z48PFileReplacement&) = delete;
    // Removes a version that was not committed.
    ~z48PFileReplacement() { Cancel(); }

    bool Open(z48PWTextRef path);
    bool IsOpen() const { return m_file.IsOpen(); }
    // Readable and writable.
    z48PBinFile& GetFile() { return m_file; }
    bool Commit();
    // Does not wait for the storage: for many files that can all be made again after a power cut.
    bool CommitUnsynced();
    void Cancel();

private:
    bool End(bool committed);

    z48PBinFile m_file;
    z48PWString m_target;  // empty while nothing is under way
};
