/*
 * Keeps the sorted paths of the scheme files behind a first, empty entry. Reload scans the folder
 * and rebuilds the list, so pointers that Get handed out before must not be used after it.
 */
#include "Engine/ColorSchemeRes/ListInstalledColorSchemes.h"

#include <algorithm>

#include "Platform/Core/Log.h"
#include "Platform/IO/DirList.h"
#include "Platform/IO/FileUtils.h"

using z48ApiImpl::CStringImpl;

CInstalledColorSchemesList::CInstalledColorSchemesList(const IString& folder) : m_folder(folder.GetData()), m_paths(1) {
    z48PFileUtils::AppendPath(m_folder, u"");
}

bool CInstalledColorSchemesList::Reload() {
    // Happens before the checks, so after a failure the default is empty although the list stays.
    m_default.Clear();
    if (z48PFileUtils::GetFileSize(m_folder) < 0) {
        Z48_LOGW(Error, u"Invalid path with installed color scheme='%s'!", m_folder);
        return false;
    }
    z48PDirList files(m_folder);
    if (!files.Scan(u"*.lgd", true, true)) {
        Z48_LOGW(Error, u"No color schemes found in '%s'!", m_folder);
        return false;
    }

    // Old paths go only once the scan has succeeded; the empty entry remains.
    m_paths.resize(1);
    for (; files.GetName(); files.Next()) {
        const z48PWString path = files.GetName();
        // A file that cannot be opened is left out, but Reload still succeeds.
        if (!z48PFileUtils::CanOpen(path, z48PBinFile::ReadOnly)) continue;
        z48PWString name = path;
        z48PFileUtils::GetFileName(name);
        if (name.CompareNoCase(u"Default.lgd") == 0) {
            m_default = path;
        } else {
            m_paths.emplace_back(path);
        }
    }
    // Sorting starts behind the empty entry, which has to keep index 0.
    std::sort(m_paths.begin() + 1, m_paths.end(),
              [](const CStringImpl& a, const CStringImpl& b) { return a.Text().Compare(b.Text()) < 0; });
    return true;
}

const z48Api::IString* CInstalledColorSchemesList::Get(int32_t index) const {
    return index >= 0 && index < GetCount() ? &m_paths[static_cast<size_t>(index)] : &z48ApiImpl::NoText();
}

// A wrong index leaves the path untouched, while the other Get answers it with NoText instead of
// null.
z48Api::EApiResult CInstalledColorSchemesList::Get(IString& path, int32_t index) const {
    return index >= 0 && index < GetCount() ? path.Assign(*Get(index)) : z48Api::KOutOfRange;
}
