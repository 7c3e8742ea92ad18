// The half of z48PZip that reads and writes zip archives.
#include <minizip/unzip.h>
#include <minizip/zip.h>
#include <sys/stat.h>

#include <algorithm>

#include "Platform/IO/DirList.h"
#include "Platform/IO/ZLib.h"
#include "Platform/Text/StrOps.h"

namespace {

constexpr uint32_t kCopySize = 16 * 1024;
// These bits sit in the low byte of an entry's external attributes. AttributesOf and AddFolder set
// them when writing, and GetEntryInfo tests the folder bit when reading.
constexpr uint32_t kReadOnlyAttribute = 0x01;
constexpr uint32_t kHiddenAttribute = 0x02;
constexpr uint32_t kFolderAttribute = 0x10;
constexpr int64_t kLargeFile = 0xFFFFFFFF;  // from here on an entry needs the larger header

z48PStream& Stream(voidpf pointer) {
    return *static_cast<z48PStream*>(pointer);
}

// Lets minizip work on a stream that is open already.
zlib_filefunc64_def StreamFunctions(z48PStream& stream) {
    zlib_filefunc64_def functions = {};
    // minizip copies this table, so the callers can pass a local one, but the stream itself must
    // stay open and in place until the handle is closed.
    functions.opaque = &stream;
    // Whatever the opener returns comes back as the file argument of the other callbacks.
    // Returning opaque hands them the stream, and the path is ignored, which is why the handles
    // are opened with a null one.
    functions.zopen64_file = [](voidpf opaque, const void*, int) -> voidpf { return opaque; };
    functions.zread_file = [](voidpf, voidpf file, void* buffer, uLong size) -> uLong {
        return Stream(file).Read(buffer, static_cast<uint32_t>(size));
    };
    functions.zwrite_file = [](voidpf, voidpf file, const void* buffer, uLong size) -> uLong {
        return Stream(file).Write(buffer, static_cast<uint32_t>(size));
    };
    functions.ztell64_file = [](voidpf, voidpf file) -> ZPOS64_T { return static_cast<ZPOS64_T>(Stream(file).Tell()); };
    functions.zseek64_file = [](voidpf, voidpf file, ZPOS64_T offset, int origin) -> long {
        // minizip expects 0 for success here, the reverse of the bool from Seek.
        return Stream(file).Seek(static_cast<int64_t>(offset), origin) ? 0 : -1;
    };
    // Closing a handle leaves the stream open. Its owner closes or commits it afterwards, once
    // minizip has finished with it.
    functions.zclose_file = [](voidpf, voidpf) { return 0; };
    functions.zerror_file = [](voidpf, voidpf) { return 0; };
    return functions;
}

// Whether the name of an entry stays below the folder it is joined to, whichever separator its maker used.
bool StaysInFolder(std::u16string_view name) {
    // The backslash has to count as a separator because MakePath later turns it into '/'.
    // Otherwise "..\x" would pass as one harmless part and then become "../x".
    constexpr std::u16string_view kSeparators = u"/\\";
    if (name.empty() || kSeparators.find(name[0]) != name.npos || (name.size() > 1 && name[1] == u':')) return false;
    while (!name.empty()) {
        // Walks the name part by part. For "a/../b" the first part is "a", the next is "..", and
        // the name is refused; "a..b/c" passes, since only a whole part counts.
        const size_t end = std::min(name.find_first_of(kSeparators), name.size());
        if (name.substr(0, end) == u"..") return false;
        // The last part has no separator behind it, so end + 1 would reach past the end of the
        // name.
        name.remove_prefix(std::min(end + 1, name.size()));
    }
    return true;
}

z48PWString Joined(z48PWTextRef folder, z48PWTextRef name) {
    z48PWString path;
    z48PZip::MakePath(path, nullptr, folder, name, nullptr);
    return path;
}

uint32_t AttributesOf(z48PWTextRef path) {
    const z48PFileUtils::TFileAttributes attributes = z48PFileUtils::GetFileAttributes(path);
    return (attributes.readOnly ? kReadOnlyAttribute : 0) | (attributes.hidden ? kHiddenAttribute : 0);
}

z48PSystemTime ModificationTime(z48PWTextRef path) {
    struct stat status = {};
    stat(z48PFileUtils::ToSystemPath(path).c_str(), &status);
    // st_mtime counts seconds, while z48PTime is built from units of which kPerSecond make one
    // second.
    return z48PTime(status.st_mtime * z48PTime::kPerSecond).GetSystemTime();
}

}  // namespace

// --- Reading ---

bool z48PZip::OpenArchive(z48PWTextRef archive, z48PWTextRef outputFolder, uint32_t entryOffset) {
    // A reader left open from before must go first, because its handle works on m_readerFile,
    // which is opened anew below.
    CloseArchive();
    if (!m_readerFile.Open(archive, z48PBinFile::ReadOnly)) return false;
    zlib_filefunc64_def functions = StreamFunctions(m_readerFile);
    m_reader = unzOpen2_64(nullptr, &functions);
    // Opening already stands on the first entry, so offset 0 needs no move. Extract relies on this
    // position.
    if (!m_reader || (entryOffset != 0 && unzSetOffset64(m_reader, entryOffset) != UNZ_OK)) {
        CloseArchive();
        return false;
    }
    if (outputFolder.size() > 0) return m_outputFolder.Assign(outputFolder);
    z48PWString drive, folder, name;
    SplitPath(archive, &drive, &folder, &name, nullptr);
    // The extension is left out, so "c:/maps/a.zip" gives the output folder "c:/maps/a".
    MakePath(m_outputFolder, drive, folder, name, nullptr);
    return true;
}

bool z48PZip::CloseArchive() {
    // The handle goes before the file it reads from. The result is false when no archive was open,
    // so OpenArchive does not look at it.
    const bool closed = m_reader && unzClose(m_reader) == UNZ_OK;
    m_reader = nullptr;
    m_readerFile.Close();
    m_outputFolder.Clear();
    return closed;
}

uint32_t z48PZip::GetEntryCount() const {
    unz_global_info64 info = {};
    if (!m_reader || unzGetGlobalInfo64(m_reader, &info) != UNZ_OK) return 0;
    return static_cast<uint32_t>(info.number_entry);
}

bool z48PZip::GetEntryInfo(z48PZipEntryInfo& info) const {
    unz_file_info64 entry = {};
    char name[4 * 1024] = {};
    char comment[sizeof name] = {};
    // One byte less than the buffer is offered, because minizip adds no terminator to a text that
    // fills the space. The last byte keeps its 0 from the initialiser.
    if (!m_reader || unzGetCurrentFileInfo64(m_reader, &entry, name, sizeof name - 1, nullptr, 0, comment,
                                             sizeof comment - 1) != UNZ_OK) {
        return false;
    }
    // A name that was cut would be another one.
    if (entry.size_filename >= sizeof name || !info.name.AssignA(name)) return false;
    // Unlike the name, a comment that was cut does not fail the call.
    info.comment.AssignA(comment);
    info.versionMadeBy = entry.version;
    info.versionNeeded = entry.version_needed;
    info.flags = entry.flag;
    info.method = entry.compression_method;
    info.dosTime = entry.dosDate;
    info.crc = entry.crc;
    info.compressedSize = entry.compressed_size;
    info.size = entry.uncompressed_size;
    info.internalAttributes = entry.internal_fa;
    info.externalAttributes = entry.external_fa;
    // Either sign is enough, as not every archiver sets the folder attribute.
    info.isFolder = (entry.external_fa & kFolderAttribute) != 0 || info.name.View().ends_with(u'/');
    return true;
}

bool z48PZip::GotoFirstEntry(z48PWTextRef extension) {
    return GotoEntry(true, extension);
}

bool z48PZip::GotoNextEntry(z48PWTextRef extension) {
    return GotoEntry(false, extension);
}

bool z48PZip::GotoEntry(bool first, z48PWTextRef extension) {
    if (!m_reader) return false;
    // Only the first step depends on the argument; after that the search moves forward until an
    // entry fits or minizip reports anything but UNZ_OK.
    for (int status = first ? unzGoToFirstFile(m_reader) : unzGoToNextFile(m_reader); status == UNZ_OK;
         status = unzGoToNextFile(m_reader)) {
        // Without an extension the entry is accepted unread, so a name that GetEntryInfo would
        // reject does not stop the move.
        if (extension.size() == 0) return true;
        z48PZipEntryInfo info;
        z48PWString found;
        if (!GetEntryInfo(info)) continue;
        // SplitPath gives the extension without its dot, so callers must pass "txt" and not
        // ".txt".
        SplitPath(info.name, nullptr, nullptr, nullptr, &found);
        if (found.CompareNoCase(extension) == 0) return true;
    }
    return false;
}

bool z48PZip::ExtractEntry(z48PWTextRef folder, bool ignorePaths) {
    z48PZipEntryInfo info;
    const z48PWTextRef target = folder.size() > 0 ? folder : z48PWTextRef(m_outputFolder);
    // The name comes from the archive and is checked before any folder is created.
    if (!GetEntryInfo(info) || !StaysInFolder(info.name) || !CreateFolder(target)) return false;
    if (info.isFolder) return CreateFolder(Joined(target, info.name));

    z48PWString name(info.name);
    if (ignorePaths) {
        // Separators are unified first, so that "a\b\c.txt" is also cut down to "c.txt".
        name.ReplaceChars(u"\\", u'/');
        z48PFileUtils::GetFileName(name);
    }
    const z48PWString path = Joined(target, name);
    // The folder has to exist before ExtractFile opens its output there.
    return CreateFolderOf(path) && ExtractFile(path, info.size);
}

bool z48PZip::ExtractFile(z48PWTextRef path, uint64_t fileSize) {
    if (unzOpenCurrentFile(m_reader) != UNZ_OK) return false;
    z48PFileReplacement file(path);
    uint8_t buffer[kCopySize];
    // A positive count is data, 0 the end, and a negative one an error. A file that did not open
    // or a short write is turned into -1 too, so every failure leaves the loop the same way. An
    // entry of 20000 bytes gives 16384, 3616 and then 0.
    int count = file.IsOpen() ? unzReadCurrentFile(m_reader, buffer, sizeof buffer) : -1;
    while (count > 0) {
        const uint32_t size = static_cast<uint32_t>(count);
        count = file.GetFile().Write(buffer, size) == size ? unzReadCurrentFile(m_reader, buffer, sizeof buffer) : -1;
    }
    // Closing tells whether the checksum was right, but only of an entry that had its full size.
    const bool intact =
        unzCloseCurrentFile(m_reader) == UNZ_OK && static_cast<uint64_t>(file.GetFile().Tell()) == fileSize;
    // The output is committed only when reading reached the end, the checksum matched and the size
    // is the one in the directory.
    return count == 0 && intact && file.CommitUnsynced();
}

bool z48PZip::ExtractAll(z48PWTextRef folder, bool ignorePaths) {
    return GotoFirstEntry() && ExtractRest(folder, nullptr, ignorePaths);
}

bool z48PZip::ExtractMatching(z48PWTextRef folder, z48PWTextRef text, bool ignorePaths) {
    return GotoFirstEntry() && ExtractRest(folder, text, ignorePaths);
}

// From the current entry on; with a text, those whose file name contains it.
bool z48PZip::ExtractRest(z48PWTextRef folder, z48PWTextRef text, bool ignorePaths) {
    int status = UNZ_OK;
    // Starts at the current entry without rewinding; the callers choose where that is.
    for (; status == UNZ_OK; status = unzGoToNextFile(m_reader)) {
        z48PZipEntryInfo info;
        if (!GetEntryInfo(info)) return false;
        const std::u16string_view name = info.name;
        // Without a '/', rfind gives npos, and adding 1 wraps to 0, which takes the whole name. A
        // folder such as "maps/" leaves an empty part: an empty text still matches it, any other
        // text skips it. Case counts here, unlike with extensions.
        if (name.substr(name.rfind(u'/') + 1).find(text.View()) == name.npos) continue;
        if (!ExtractEntry(folder, ignorePaths)) return false;
    }
    // Only running off the end of the directory is success; any other status means that the next
    // entry could not be reached.
    return status == UNZ_END_OF_LIST_OF_FILE;
}

bool z48PZip::Extract(z48PWTextRef archive, z48PWTextRef folder, bool ignorePaths, uint32_t entryOffset) {
    z48PZip zip;
    // Calls ExtractRest directly, because ExtractAll would go back to the first entry and lose the
    // offset.
    return zip.OpenArchive(archive, folder, entryOffset) && zip.ExtractRest(folder, nullptr, ignorePaths);
}

bool z48PZip::ExtractMatching(z48PWTextRef archive, z48PWTextRef folder, z48PWTextRef text, bool ignorePaths) {
    z48PZip zip;
    return zip.OpenArchive(archive, folder) && zip.ExtractMatching(folder, text, ignorePaths);
}

// --- Writing ---

bool z48PZip::CreateArchive(z48PWTextRef archive, z48PWTextRef rootFolder, bool append) {
    // Finishes and commits an archive that is still being written, before m_writerFile is used for
    // the new one.
    CloseWriter();
    if (archive.size() == 0 || !m_writerFile.Open(archive)) return false;
    // Appending to an archive that does not exist becomes creating it.
    append = append && z48PFileUtils::GetFileSize(archive) >= 0;
    if (append) {
        z48PBinFile old(archive, z48PBinFile::ReadOnly);
        // minizip adds entries in place, writing over the old central directory. It therefore
        // works on a copy, and the existing archive stays untouched until the commit.
        if (!old.IsOpen() || !old.CopyTo(m_writerFile.GetFile(), 0, 0, 0)) {
            m_writerFile.Cancel();
            return false;
        }
    }
    zlib_filefunc64_def functions = StreamFunctions(m_writerFile.GetFile());
    m_writer = zipOpen2_64(nullptr, append ? APPEND_STATUS_ADDINZIP : APPEND_STATUS_CREATE, nullptr, &functions);
    if (!m_writer) {
        m_writerFile.Cancel();
        return false;
    }
    m_rootFolder.Assign(rootFolder.size() > 0 ? rootFolder : archive);
    if (rootFolder.size() == 0) z48PFileUtils::GetFolder(m_rootFolder);
    // GetEntryName compares the start of a path with this text. The closing slash keeps
    // "c:/maps2/x" from counting as below "c:/maps".
    if (!m_rootFolder.View().ends_with(u'/')) m_rootFolder.AppendChar(u'/');
    return true;
}

bool z48PZip::CloseWriter() {
    // zipClose writes the central directory, so it must come before the commit, and a failure
    // there skips the commit.
    const bool closed = m_writer && zipClose(m_writer, nullptr) == ZIP_OK && m_writerFile.Commit();
    m_writer = nullptr;
    m_writerFile.Cancel();
    m_rootFolder.Clear();
    // The counters start over here, so they have to be read before closing.
    m_filesAdded = m_foldersAdded = 0;
    m_bytesAdded = 0;
    return closed;
}

// What a file or folder is called in the archive. False for one outside the root folder.
bool z48PZip::GetEntryName(z48PWTextRef path, bool ignorePath, z48PAString& name) const {
    if (ignorePath) {
        z48PWString own(path);
        const bool folder = own.View().ends_with(u'/');
        if (folder) {
            z48PFileUtils::GetLastFolderName(own);
            // The slash marks the entry as a folder: "c:/maps/x/" is named "x/".
            own.AppendChar(u'/');
        } else {
            z48PFileUtils::GetFileName(own);
        }
        name = z48PFileUtils::ToSystemPath(own);
        return !name.IsEmpty();
    }
    const size_t root = m_rootFolder.View().size();
    // A path shorter than the root simply compares unequal, so the cut below stays within range.
    // With the root "c:/maps/", "C:/Maps/x/a.txt" becomes "x/a.txt".
    if (z48CompareNoCase(path.View().substr(0, root), m_rootFolder.View()) != 0) return false;
    const std::u16string_view below = path.View().substr(root);
    // Also refuses the root folder itself, for which nothing is left.
    if (!StaysInFolder(below)) return false;
    name = z48PFileUtils::ToSystemPath(below);
    return !name.IsEmpty();
}

bool z48PZip::AddEntry(const z48PAString& name, const z48PSystemTime& time, uint32_t attributes, bool large) {
    zip_fileinfo info = {};
    // minizip counts months from 0, so January goes from 1 to 0. It uses these fields because
    // dosDate stays 0.
    info.tmz_date = {static_cast<uInt>(time.second), static_cast<uInt>(time.minute),    static_cast<uInt>(time.hour),
                     static_cast<uInt>(time.day),    static_cast<uInt>(time.month - 1), static_cast<uInt>(time.year)};
    info.external_fa = attributes;
    // Leaves the entry open; the caller writes its data, if it has any, and closes it.
    return zipOpenNewFileInZip64(m_writer, name.c_str(), &info, nullptr, 0, nullptr, 0, nullptr, Z_DEFLATED,
                                 Z_DEFAULT_COMPRESSION, large) == ZIP_OK;
}

bool z48PZip::AddFile(z48PWTextRef path, bool ignorePath) {
    z48PAString name;
    if (!m_writer || !GetEntryName(path, ignorePath, name)) return false;
    z48PBinFile file(path, z48PBinFile::ReadOnly);
    if (!file.IsOpen()) return false;
    int64_t left = file.GetSize();
    // The choice of header comes before the data, because the header is written first and must
    // already have room for 64-bit sizes.
    if (!AddEntry(name, ModificationTime(path), AttributesOf(path), left >= kLargeFile)) return false;
    ++m_filesAdded;
    uint8_t buffer[kCopySize];
    // A negative size writes nothing and makes the call fail, but the entry is still closed below.
    bool written = left >= 0;
    while (written && left > 0) {
        // A file of 40000 bytes goes in pieces of 16384, 16384 and 7232.
        const uint32_t count = static_cast<uint32_t>(std::min<int64_t>(left, sizeof buffer));
        // Exactly the size measured at the start is copied; a file that shrank meanwhile gives a
        // short read and fails.
        written = file.Read(buffer, count) == count && zipWriteInFileInZip(m_writer, buffer, count) == ZIP_OK;
        if (written) m_bytesAdded += count;
        left -= count;
    }
    // Closing comes first in the condition, so it also happens after a failed copy.
    return zipCloseFileInZip(m_writer) == ZIP_OK && written;
}

bool z48PZip::AddFolder(z48PWTextRef path, bool ignorePath) {
    z48PWString folder(path);
    // GetEntryName tells folders from files by this slash.
    if (!folder.View().ends_with(u'/')) folder.AppendChar(u'/');
    z48PAString name;
    if (!m_writer || !GetEntryName(folder, ignorePath, name)) return false;
    const z48PSystemTime now = z48PTime::GetCurrentLocalTime().GetSystemTime();
    if (!AddEntry(name, now, AttributesOf(folder) | kFolderAttribute, false)) return false;
    if (zipCloseFileInZip(m_writer) != ZIP_OK) return false;
    ++m_foldersAdded;

    z48PDirList list(folder);
    list.ScanTree(u"*", false);
    bool added = true;
    for (; added && list.GetSubfolder(); list.NextFolder()) {
        // Each subfolder adds its own entry and contents by recursion, before the files of this
        // folder. The first failure ends both loops.
        added = AddFolder(list.GetSubfolder()->GetFolder(), ignorePath);
    }
    for (; added && list.GetName(); list.Next()) added = AddFile(list.GetName(), ignorePath);
    return added;
}

bool z48PZip::ZipFolder(z48PWTextRef folder, bool ignorePaths) {
    z48PWString archive(folder);
    // Without the trim, "a/b/" would become "a/b/.zip".
    archive.TrimRightChar(u'/');
    archive.Append(u".zip");
    z48PZip zip;
    // The root is the archive's own folder, so for "a/b/" the entries begin with "b/". CloseWriter
    // comes last, as it puts the archive in its place.
    return zip.CreateArchive(archive) && zip.AddFolder(folder, ignorePaths) && zip.CloseWriter();
}

bool z48PZip::ZipFile(z48PWTextRef path) {
    z48PWString archive(path);
    z48PFileUtils::RemoveExt(archive);
    archive.Append(u".zip");
    z48PZip zip;
    return zip.CreateArchive(archive) && zip.AddFile(path, false) && zip.CloseWriter();
}

// --- Paths ---

void z48PZip::SplitPath(z48PWTextRef path, z48PWStringBase* drive, z48PWStringBase* folder, z48PWStringBase* name,
                        z48PWStringBase* extension) {
    std::u16string_view rest = path.View();
    // With no separator, npos + 1 wraps to 0 and the whole path is the file name. Backslashes do
    // not separate here.
    const size_t nameAt = rest.find_last_of(u"/:") + 1;
    std::u16string_view file = rest.substr(nameAt);
    // Searched in the file name alone, so "c:/v1.2/readme" has no extension. The last dot decides:
    // "a.tar.gz" is "a.tar" and "gz".
    const size_t dot = file.rfind(u'.');
    // The outputs are filled while the path is still being read, so none of them may be the string
    // that the path refers to.
    if (extension) extension->Assign(dot == file.npos ? std::u16string_view() : file.substr(dot + 1));
    if (name) name->Assign(file.substr(0, dot));
    rest = rest.substr(0, nameAt);
    const size_t folderAt = rest.rfind(u':') + 1;
    if (drive) drive->Assign(rest.substr(0, folderAt));
    if (folder) folder->Assign(rest.substr(folderAt));
}

void z48PZip::MakePath(z48PWStringBase& path, z48PWTextRef drive, z48PWTextRef folder, z48PWTextRef name,
                       z48PWTextRef extension) {
    // This overwrites the target first, so no other argument may refer to its text.
    path.Assign(drive.View());
    if (drive.size() > 0 && !drive.View().ends_with(u':')) path.AppendChar(u':');
    if (folder.size() > 0) {
        const bool rooted = folder.View().starts_with(u'/') || folder.View().starts_with(u'\\');
        // The drive "c" and the folder "maps" give "c:/maps/", while without a drive "maps" stays
        // relative.
        if (!path.IsEmpty() && !rooted) path.AppendChar(u'/');
        path.Append(folder);
        if (!folder.View().ends_with(u'/') && !folder.View().ends_with(u'\\')) path.AppendChar(u'/');
    }
    path.Append(name.View());
    if (extension.size() > 0) {
        if (!extension.View().starts_with(u'.')) path.AppendChar(u'.');
        path.Append(extension);
    }
    path.ReplaceChars(u"\\", u'/');
}

bool z48PZip::CreateFolder(z48PWTextRef path) {
    if (path.size() == 0) return false;
    z48PWString folder(path);
    // z48PFileUtils::CreateFolder is also given file paths by CreateFolderOf, so the last part
    // counts as a folder only with a slash behind it.
    if (!folder.View().ends_with(u'/')) folder.AppendChar(u'/');
    return z48PFileUtils::CreateFolder(folder);
}

bool z48PZip::CreateFolderOf(z48PWTextRef filePath) {
    // A bare file name has no folder to create and gives false.
    return filePath.View().find(u'/') != std::u16string_view::npos && z48PFileUtils::CreateFolder(filePath);
}
