/*
 * Collects the regular files that match a pattern, with time and size, and keeps subfolders as
 * nested lists. AddFolder, Scan and ScanTree all gather files through FindFiles, which appends to
 * the list and sets the file cursor back to the start. Scan can add the counterpart folder below
 * the other storage root and let KeepNewest drop older files of the same name. ScanTree builds the
 * nested lists through AddSubfolders, which calls it again for each subfolder when recursive.
 * Searches and sorting then work on the collected entries without touching the disk.
 */
#include "Platform/IO/DirList.h"

#include <dirent.h>
#include <fcntl.h>
#include <glob.h>
#include <sys/stat.h>

#include <algorithm>
#include <cerrno>

#include "Platform/Core/Exception.h"
#include "Platform/Core/Platform.h"
#include "Platform/Core/System.h"
#include "Platform/IO/FileUtils.h"

namespace {

// The folder is meant as it stands, whatever its name holds.
z48PAString EscapePattern(z48PWTextRef folder) {
    const z48PAString path = z48PFileUtils::ToSystemPath(folder);
    z48PAString escaped;
    for (char unit : path.View()) {
        // These are the characters glob would interpret: a folder "/a[1]/" is passed as "/a\[1]/".
        // A ']' means nothing once its '[' is escaped.
        if (unit == '\\' || unit == '*' || unit == '?' || unit == '[') escaped.AppendChar('\\');
        escaped.AppendChar(unit);
    }
    return escaped;
}

// '*' stands for any text. Both are in one case.
bool MatchesMask(std::u16string_view name, std::u16string_view mask) {
    constexpr size_t kNone = std::u16string_view::npos;
    size_t at = 0, m = 0;
    size_t star = kNone, resume = 0;  // the last '*' and where the text after it began when it was last tried
    while (at < name.size()) {
        // The '*' is tested before equality, so that one in the name itself is not matched as a
        // plain character. No other wildcard is known here.
        if (m < mask.size() && mask[m] == u'*') {
            star = m++;
            resume = at;
        } else if (m < mask.size() && mask[m] == name[at]) {
            ++m;
            ++at;
        } else if (star != kNone) {
            // Lets the last '*' take one more character and tries again. For "abab" and "*ab" the
            // first "ab" uses up the mask too early, so the search resumes at 1, then at 2, where
            // it reaches the end of both.
            m = star + 1;
            at = ++resume;
        } else {
            return false;
        }
    }
    // The name is used up; what is left of the mask may only be '*', which also stands for
    // nothing.
    return mask.find_first_not_of(u'*', m) == kNone;
}

z48PWString GetPart(const z48PWString& path, void (*cut)(z48PWStringBase&)) {
    // The cut works in place, so it gets a copy and the stored path stays whole.
    z48PWString part(path);
    cut(part);
    return part;
}

int32_t CompareParts(const z48PWString& a, const z48PWString& b, void (*cut)(z48PWStringBase&)) {
    return GetPart(a, cut).CompareNoCase(GetPart(b, cut));
}

// The part of the folder below the root, which must be its beginning; null otherwise.
z48PWTextRef GetRelativePart(const z48PWString& folder, const z48PWString& root) {
    // An empty root would be the beginning of every path. A folder equal to the root gives an
    // empty text, which is not null; the answer points into the folder's own text.
    if (root.IsEmpty() || !folder.View().starts_with(root.View())) return nullptr;
    return folder.c_str() + root.GetLength();
}

}  // namespace

z48PDirList::z48PDirList(z48PWTextRef folder) : m_folder(folder) {
    // FindFiles and AddSubfolders put names straight behind the folder, so it has to bring the '/'
    // itself.
    if (m_folder[m_folder.GetLength() - 1] != u'/') m_folder.AppendChar(u'/');
}

void z48PDirList::Clear() {
    m_subfolders.clear();
    m_files.clear();
    m_subfolder = m_file = 0;
}

z48PDirList* z48PDirList::GetSubfolder() const {
    return m_subfolder < m_subfolders.size() ? m_subfolders[m_subfolder].get() : nullptr;
}

const char16_t* z48PDirList::GetNameAt(int32_t index) const {
    // As an unsigned number a negative index is larger than any list here, so one comparison
    // covers both ends.
    return static_cast<uint32_t>(index) < m_files.size() ? m_files[index].name.c_str() : nullptr;
}

const z48PTime* z48PDirList::GetTimeAt(int32_t index) const {
    return static_cast<uint32_t>(index) < m_files.size() ? &m_files[index].time : nullptr;
}

void z48PDirList::RemoveAt(int32_t index) {
    if (static_cast<uint32_t>(index) < m_files.size()) m_files.erase(m_files.begin() + index);
    // Happens for an index outside the list, too, although nothing is removed then.
    First();
}

void z48PDirList::FindFiles(z48PWTextRef folder, z48PWTextRef pattern) {
    First();
    z48PAString path = EscapePattern(folder);
    // Only the folder was escaped; the wildcards of the pattern stay active.
    path.Append(z48PFileUtils::ToSystemPath(pattern));
    struct TFound : glob_t {
        TFound() : glob_t{} {}
        // Frees the result on every way out, including a failed glob; the zeroed start makes that
        // valid in each case.
        ~TFound() { globfree(this); }
    } found;
    // The C library would sort by the rules of the process locale.
    if (glob(path.c_str(), GLOB_NOSORT, nullptr, &found) != 0) return;
    const std::span names(found.gl_pathv, found.gl_pathc);
    std::sort(names.begin(), names.end(), [](const char* a, const char* b) { return std::string_view(a) < b; });
    for (const char* name : names) {
        struct stat status;
        // stat follows links, so a link to a regular file is listed, while folders and files that
        // have vanished meanwhile are left out.
        if (stat(name, &status) != 0 || !S_ISREG(status.st_mode)) continue;
        m_files.push_back({z48PWString(name), z48PTime(status.st_mtime * z48PTime::kPerSecond), status.st_size});
    }
}

void z48PDirList::AddFolder(z48PWTextRef pattern, bool clear) {
    if (clear) Clear();
    FindFiles(m_folder, pattern);
}

bool z48PDirList::Scan(z48PWTextRef mask, bool merge, bool clear) {
    if (clear) Clear();
    z48PWString pattern(mask);
    // glob would take a backslash as an escape, not as a separator between folders.
    pattern.ReplaceChars(u"\\", u'/');
    FindFiles(m_folder, pattern);

    z48PWString roots[2];
    if (const z48PSystem* system = z48Platform::GetSystem()) {
        system->GetPath(1, roots[0]);
        system->GetPath(3, roots[1]);
    }
    // One storage folder may lie within the other.
    const bool second = roots[1].GetLength() > roots[0].GetLength();
    // The longer root is tried first. With roots "/data/" and "/data/cache/", the folder
    // "/data/cache/x/" has to give "x/", not "cache/x/"; its counterpart is then "/data/x/".
    z48PWTextRef relative = GetRelativePart(m_folder, roots[second]);
    if (relative.IsNull()) relative = GetRelativePart(m_folder, roots[!second]);
    if (!relative.IsNull()) {
        for (z48PWString& root : roots) {
            if (root.IsEmpty()) continue;
            root.Append(relative);
            // One of the two is usually the folder itself, whose files were added above; searching
            // it again would list them twice.
            if (!(root == m_folder)) FindFiles(root, pattern);
        }
    }
    if (merge) KeepNewest();
    return !m_files.empty();
}

void z48PDirList::KeepNewest() {
    // Brings equal names together with the newest in front, because std::unique keeps the first of
    // each run. Between equal times it is open which file stays.
    std::sort(m_files.begin(), m_files.end(), [](const TFile& a, const TFile& b) {
        const int32_t order = CompareParts(a.name, b.name, z48PFileUtils::GetFileName);
        return order != 0 ? order < 0 : a.time > b.time;
    });
    const auto end = std::unique(m_files.begin(), m_files.end(), [](const TFile& a, const TFile& b) {
        return CompareParts(a.name, b.name, z48PFileUtils::GetFileName) == 0;
    });
    m_files.erase(end, m_files.end());
    // The list ends up in descending order of titles, no longer in the order in which the files
    // were found.
    Sort(EOrder::Keep, EOrder::Descending, EKey::Title, false);
}

bool z48PDirList::ScanTree(z48PWTextRef mask, bool recursive, z48PWTextRef subfolderMask) {
    Clear();
    // The subfolder mask applies to the files inside the subfolders, not to folder names. One
    // failure anywhere below empties the whole list, so that no partial tree remains.
    if (!AddSubfolders(subfolderMask, recursive)) {
        Clear();
        return false;
    }
    FindFiles(m_folder, mask);
    return true;
}

bool z48PDirList::AddSubfolders(z48PWTextRef mask, bool recursive) {
    // Closes the folder on every return. It stays open while its subfolders are scanned, so a
    // recursive scan holds one open folder per level.
    const std::unique_ptr<DIR, int (*)(DIR*)> entries(opendir(z48PFileUtils::ToSystemPath(m_folder).c_str()), closedir);
    if (!entries) {
        Z48_RAISE(excFileAccess, errno);
        return false;
    }
    while (const dirent* entry = readdir(entries.get())) {
        const std::string_view name = entry->d_name;
        // Following these entries would lead back to this folder or its parent and never end.
        if (name == "." || name == "..") continue;
        struct stat status;
        // Links are not followed, so a link to a folder is no subfolder and cannot lead the
        // recursion in a circle.
        if (fstatat(dirfd(entries.get()), entry->d_name, &status, AT_SYMLINK_NOFOLLOW) != 0) {
            Z48_RAISE(excFileAccess, errno);
            return false;
        }
        if (!S_ISDIR(status.st_mode)) continue;
        z48PWString path(m_folder);
        path.AppendA(entry->d_name);
        auto list = std::make_unique<z48PDirList>(path);
        if (recursive && !list->ScanTree(mask, true, mask)) return false;
        // Entries come in the order of the file system; call Sort for a defined one. Without
        // recursive the new list knows its folder but has no entries.
        m_subfolders.push_back(std::move(list));
    }
    return true;
}

int32_t z48PDirList::FindEntry(z48PWTextRef path, const z48PTime* time) const {
    for (size_t i = 0; i < m_files.size(); ++i) {
        // Compares full paths and answers the first match; a null time accepts any.
        if (m_files[i].name.CompareNoCase(path) == 0 && (!time || m_files[i].time == *time)) {
            return static_cast<int32_t>(i);
        }
    }
    return -1;
}

int32_t z48PDirList::FindMatch(z48PWTextRef mask, const z48PTime* time, int32_t start) const {
    z48PWString lowerMask(mask);
    lowerMask.MakeLower();
    // A negative start counts as 0. To find the next match, pass the last index plus 1.
    for (size_t i = static_cast<size_t>(std::max(start, 0)); i < m_files.size(); ++i) {
        z48PWString name = GetPart(m_files[i].name, z48PFileUtils::GetFileName);
        name.MakeLower();
        if (MatchesMask(name, lowerMask) && (!time || m_files[i].time == *time)) return static_cast<int32_t>(i);
    }
    return -1;
}

// The cursors keep their positions, which may stand for other entries afterwards; First and
// FirstFolder set them back.
void z48PDirList::Sort(EOrder folders, EOrder files, EKey key, bool recursive) {
    if (folders != EOrder::Keep) {
        std::sort(m_subfolders.begin(), m_subfolders.end(), [folders](const auto& a, const auto& b) {
            const int32_t order = a->m_folder.CompareNoCase(b->m_folder);
            return folders == EOrder::Ascending ? order < 0 : order > 0;
        });
    }
    if (files != EOrder::Keep) {
        const auto less = [key](const TFile& a, const TFile& b) {
            int32_t order = 0;
            switch (key) {
                case EKey::Name:
                    break;
                case EKey::Extension:
                    order = CompareParts(a.name, b.name, z48PFileUtils::GetFileExt);
                    break;
                case EKey::Time:
                    if (a.time != b.time) return a.time < b.time;
                    break;
                case EKey::Title:
                    order = CompareParts(a.name, b.name, z48PFileUtils::GetFileTitle);
                    if (order == 0) return a.time < b.time;
                    break;
            }
            // Name arrives here with order 0, as do equal extensions and times, and the full path
            // decides.
            return (order != 0 ? order : a.name.CompareNoCase(b.name)) < 0;
        };
        std::sort(m_files.begin(), m_files.end(), [files, &less](const TFile& a, const TFile& b) {
            // Descending swaps the arguments instead of negating the result: a negated comparison
            // would be true for equal files, which std::sort does not allow.
            return files == EOrder::Ascending ? less(a, b) : less(b, a);
        });
    }
    if (recursive) {
        for (const auto& list : m_subfolders) list->Sort(folders, files, key, true);
    }
}
