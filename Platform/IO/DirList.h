// The files of a folder with their full paths, times and sizes, and its subfolders as lists of their own.
#pragma once

#include <memory>

#include "Platform/Core/Z48Std.h"
#include "Platform/Text/DString.h"
#include "Platform/Time/Time.h"

class z48PDirList : public z48PHeapObject {
public:
    explicit z48PDirList(z48PWTextRef folder);

    const z48PWString& GetFolder() const { return m_folder; }  // ends in '/'
    void Clear();

    // Adds the files of the folder that match the pattern, which may begin with folders of its own.
    void AddFolder(z48PWTextRef pattern, bool clear);
    // The same, and for a folder below one of the two storage folders also from its counterpart below the other. With
    // merge only the newest of the files of one name stays. False when the list is empty.
    bool Scan(z48PWTextRef mask, bool merge, bool clear);
    // The subfolders, then the files that match the mask. With recursive the subfolders are filled, too.
    bool ScanTree(z48PWTextRef mask, bool recursive, z48PWTextRef subfolderMask = u"*");

    // The cursor over the files. At the end the name and the time are null and the size is 0.
    void First() { m_file = 0; }
    void Next() { m_file += m_file < m_files.size(); }
    const char16_t* GetName() const { return GetNameAt(static_cast<int32_t>(m_file)); }
    const z48PTime* GetTime() const { return GetTimeAt(static_cast<int32_t>(m_file)); }
    int64_t GetSize() const { return m_file < m_files.size() ? m_files[m_file].size : 0; }

    // The cursor over the subfolders; null at the end.
    void FirstFolder() { m_subfolder = 0; }
    void NextFolder() { m_subfolder += m_subfolder < m_subfolders.size(); }
    z48PDirList* GetSubfolder() const;

    int32_t Distance() const { return static_cast<int32_t>(m_files.size()); }  // how many files
    const char16_t* GetNameAt(int32_t index) const;                            // the full path; null outside the list
    const z48PTime* GetTimeAt(int32_t index) const;
    void RemoveAt(int32_t index);  // the cursor goes back to the first file

    // These answer an index or -1. Case does not count; a time given must be the file's.
    int32_t FindEntry(z48PWTextRef path, const z48PTime* time = nullptr) const;
    // By the name alone. '*' stands for any text.
    int32_t FindMatch(z48PWTextRef mask, const z48PTime* time = nullptr, int32_t start = 0) const;

    enum class EOrder { Keep, Ascending, Descending };
    enum class EKey { Name, Extension, Time, Title };  // equal titles are ordered by time, equal times by name
    void Sort(EOrder folders, EOrder files, EKey key, bool recursive);

private:
    struct TFile {
        z48PWString name;
        z48PTime time;
        int64_t size = 0;
    };

    void FindFiles(z48PWTextRef folder, z48PWTextRef pattern);
    bool AddSubfolders(z48PWTextRef mask, bool recursive);
    void KeepNewest();

    z48PWString m_folder;
    z48std::vector<std::unique_ptr<z48PDirList>> m_subfolders;
    z48std::vector<TFile> m_files;
    size_t m_subfolder = 0;
    size_t m_file = 0;
};
