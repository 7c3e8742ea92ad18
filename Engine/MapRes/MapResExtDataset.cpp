/*
 * Reads the dataset files of extensions and looks after an extension's list of them. Load finds
 * where the dataset begins, reads its header and has the kind open the database and fill the
 * category index, which is then sorted for lookups. Installing works on whole files: the old
 * dataset is deleted, the new file takes over its path, and a refresh brings the list in line. A
 * dataset leaves the scene's landmark stores before it is destroyed.
 */
#include "Engine/MapRes/MapResExtDataset.h"

#include <algorithm>
#include <array>

#include "Engine/ApiImpl/Values/StoreId.h"
#include "Engine/MapRes/MapResExt.h"
#include "Engine/Utils/ContentHeader.h"
#include "Platform/IO/BufferedFile.h"
#include "Platform/IO/ByteCursor.h"
#include "Platform/IO/FileUtils.h"

namespace {

constexpr uint32_t kWindowSize = 16384;

z48PWString GetFileName(z48PWTextRef path) {
    z48PWString name(path);
    z48PFileUtils::GetFileName(name);
    return name;
}

// Behind the header of the content store, if there is one.
int64_t FindBegin(z48PStream& file) {
    // A file too short for this header counts as one without it, and the dataset then begins at 0.
    std::array<uint8_t, TContentHeader::kSize> bytes;
    TContentHeader header;
    const bool isRead = file.Read(bytes.data(), bytes.size()) == bytes.size();
    return isRead && header.Read(bytes) == TContentHeader::EForm::Valid ? int64_t{TContentHeader::kSize} : 0;
}

}  // namespace

bool TExtDatasetHeader::ReadFromStream(z48PStream& stream) {
    std::array<uint8_t, kSize> bytes;
    if (stream.Read(bytes.data(), kSize) != kSize) return false;
    z48PByteCursor cursor(bytes);
    contentId = cursor.Read<uint32_t>();
    minorVersion = cursor.Read<uint16_t>();
    majorVersion = cursor.Read<uint16_t>();
    contentVersion = cursor.Read<uint32_t>();
    std::array<char16_t, 92> text;
    // 92 UTF-16 units take 184 bytes, which with the 12 bytes read before make up the 196 of
    // kSize.
    static_assert(12 + sizeof text == kSize);
    std::memcpy(text.data(), cursor.Current(), sizeof text);
    name.Text() = z48PWTextRef(text.data(), text.size());
    return true;
}

bool IMapResExtDataset::Load(z48PWTextRef path, const z48PTime* timeStamp) {
    if (!path.IsNull()) m_path = path;
    if (timeStamp) m_timeStamp = *timeStamp;

    z48PBufferedBinFile file;
    if (!file.Open(m_path, z48PBinFile::ReadOnly, kWindowSize)) return false;
    m_begin = FindBegin(file);
    // FindBegin has moved the stream, so it is set back to where the dataset's own header starts.
    if (!file.Seek(m_begin, z48PStream::Begin) || !m_header.ReadFromStream(file)) return false;
    if (!IsVersionSupported(m_header.majorVersion, m_header.minorVersion)) return false;
    // On a reload with the database still open, only the header is read anew. After a failure
    // Close also empties the index, so that no half-filled one stays.
    if (!m_database.is_open() && !LoadDatabase(file)) {
        Close();
        return false;
    }
    std::ranges::sort(m_categoryIndex, {}, &TCategoryCount::categoryId);
    return true;
}

void IMapResExtDataset::Close() {
    m_database.Close();
    m_categoryIndex.clear();
}

// The content version fills the upper 32 bits, the content id joined with the store class the
// lower ones: version 2 with a lower half of 5 gives 0x200000005.
uint64_t IMapResExtDataset::GetContentKey() const {
    const uint32_t id = m_header.contentId | static_cast<uint32_t>(StoreId::Make(GetStoreClass()));
    return uint64_t{m_header.contentVersion} << 32 | id;
}

const IMapResExtDataset::TCategoryCount* IMapResExtDataset::FindIndexEntry(uint32_t categoryId) const {
    // The binary search relies on the order that Load gives the index. For a missing category it
    // stops at the next larger id or at the end, hence both checks.
    const auto found = std::ranges::lower_bound(m_categoryIndex, categoryId, {}, &TCategoryCount::categoryId);
    return found != m_categoryIndex.end() && found->categoryId == categoryId ? &*found : nullptr;
}

uint32_t IMapResExtDataset::GetItemCount(uint32_t categoryId) const {
    const TCategoryCount* entry = m_database.is_open() ? FindIndexEntry(categoryId) : nullptr;
    return entry ? entry->items : 0;
}

bool IMapResExt::InstallDataset(z48PWTextRef path) {
    const z48PWString name = GetFileName(path);
    const auto found = std::ranges::find_if(
        m_datasets, [&](const auto& dataset) { return GetFileName(dataset->GetPath()).CompareNoCase(name) == 0; });
    bool installed = true;
    if (found != m_datasets.end()) {
        // A copy, because DeleteDataset destroys the dataset that owns the path.
        const z48PWString target = (*found)->GetPath();
        DeleteDataset(static_cast<uint32_t>(found - m_datasets.begin()));
        // Otherwise the file has been moved by the user, to where it is now.
        const bool isReplaced = z48PFileUtils::GetFileSize(path) >= 0 && z48PFileUtils::GetFileSize(target) >= 0;
        if (isReplaced) installed = z48PFileUtils::MoveFile(path, target, true);
    }
    // The refresh stands first so that it also runs after a failed move, when the old dataset is
    // already off the list.
    return RefreshDatasets(false) && installed;
}

void IMapResExt::UnregisterDatasets() {
    for (const auto& dataset : m_datasets) dataset->GetExtension().GetScene().UnregisterLandmarkStore(*dataset);
}

IMapResExtDataset* IMapResExt::GetDataset(uint32_t index) const {
    return Z48_ASSERT_AS(index < m_datasets.size(), "nIdx < m_Datasets.size()") ? m_datasets[index].get() : nullptr;
}

IMapResExtDataset* IMapResExt::FindDataset(z48PWTextRef path) const {
    const auto found =
        std::ranges::find_if(m_datasets, [&](const auto& dataset) { return dataset->GetPath() == path; });
    return found == m_datasets.end() ? nullptr : found->get();
}

void IMapResExt::SetCurrentDataset(int32_t index) {
    const bool exists = index >= 0 && static_cast<uint32_t>(index) < m_datasets.size();
    m_current = exists ? m_datasets[index].get() : nullptr;
}

void IMapResExt::DeleteDataset(uint32_t index) {
    IMapResExtDataset* dataset = GetDataset(index);
    if (!dataset) return;
    CMapResExt& extension = dataset->GetExtension();
    // The scene and the extension let go while the dataset still lives. m_current is cleared as
    // well, since it would point to freed memory after the erase.
    extension.GetScene().UnregisterLandmarkStore(*dataset);
    extension.ReleaseItems();
    if (m_current == dataset) m_current = nullptr;
    m_datasets.erase(m_datasets.begin() + index);
}
