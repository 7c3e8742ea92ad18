#include "Engine/Extras/Store/LevelFiles.h"

#include <algorithm>

#include "Platform/Core/Retry.h"
#include "Platform/IO/DirList.h"
#include "Platform/Text/StrOps.h"

namespace {

z48PAString PrintNumber(int32_t number) {
    z48PAString text;
    text.Format("%d", number);
    return text;
}

z48PWString GetLevelPath(z48PWTextRef folder, int32_t parentId) {
    z48PWString path;
    path.Format(u"%s%d.cat", folder, parentId);
    return path;
}

int32_t GetParentId(z48PWTextRef path) {
    z48PWString title(path);
    z48PFileUtils::GetFileTitle(title);
    return title.ToInt();
}

z48PAString FindValue(z48PATextRef text, const char* key) {
    z48PStringMap pairs;
    ParseKeyValueText(pairs, text);
    return GetMapValue(pairs, key);
}

// The lines of a file that was read whole.
class CLines {
public:
    explicit CLines(z48PWTextRef path) {
        constexpr int64_t kMostBytes = 64 * 1024 * 1024;
        z48PBinFile file;
        if (!file.Open(path, z48PBinFile::ReadOnly)) return;
        const int64_t size = file.GetSize();
        if (size <= 0 || size > kMostBytes || !z48std::TryResize(m_bytes, static_cast<size_t>(size))) return;
        m_bytes.resize(file.Read(m_bytes.data(), static_cast<uint32_t>(size)));
    }

    // What was cut, or has bytes that no text has, is damaged.
    bool AreWhole() const {
        const auto isForeign = [](char unit) {
            const auto byte = static_cast<uint8_t>(unit);
            return (byte < ' ' && byte != '\n' && byte != '\r' && byte != '\t') || byte >= 0xF8;
        };
        return !m_bytes.empty() && m_bytes.back() == '\n' && std::ranges::none_of(m_bytes, isForeign);
    }
    bool Next(std::string_view& line) {
        if (m_at >= m_bytes.size()) return false;
        const std::string_view rest(m_bytes.data() + m_at, m_bytes.size() - m_at);
        line = rest.substr(0, rest.find('\n'));
        m_at += line.size() + 1;
        return true;
    }

private:
    z48std::vector<char> m_bytes;
    size_t m_at = 0;
};

// The language, the status line, and then nothing but records.
bool ReadLevel(CLines& lines, std::string_view& status, TLevel& level) {
    std::string_view line;
    if (!lines.AreWhole() || !lines.Next(line) || !lines.Next(status)) return false;
    while (lines.Next(line)) {
        if (z48Trimmed(line).empty()) continue;
        std::optional<TStoreRecord> record = TStoreRecord::Parse(line);
        if (!record) return false;
        level.records.push_back(std::move(*record));
    }
    return true;
}

}  // namespace

// --- Writing

CLevelWriter::CLevelWriter(z48PWTextRef folder, int32_t parentId, z48PATextRef language) {
    if (!m_file.Open(GetLevelPath(folder, parentId))) return;
    m_file.GetFile().WriteText(z48PATextRef("language="));
    WriteLevelLine(language);
}

void CLevelWriter::WriteLevelLine(z48PATextRef line) {
    if (!m_file.IsOpen()) return;
    m_file.GetFile().WriteText(line);
    m_file.GetFile().WriteText(z48PATextRef("\n"));
}

// --- Reading

std::unique_ptr<CLevelWriter> CLevelFiles::CreateLevelFile(int32_t parentId) const {
    return std::unique_ptr<CLevelWriter>(new CLevelWriter(m_folder, parentId, m_language));
}

void CLevelFiles::AppendCatalogParams(z48PAString& request) const {
    z48PDirList files(m_folder);
    files.AddFolder(u"*.cat", true);
    if (!files.GetName()) return;
    std::string_view line;
    const uint32_t refusals = z48PRetry::CountRefusals();
    if (CLines(files.GetName()).Next(line) && FindValue(line, "language") == m_language) {
        request.Append(" catalog_shop_ids=");
        for (const char* separator = ""; files.GetName(); files.Next(), separator = ";") {
            request.Append(separator).Append(PrintNumber(GetParentId(files.GetName())));
        }
    } else if (z48PRetry::CountRefusals() == refusals) {
        for (; files.GetName(); files.Next()) z48PFileUtils::DeleteFile(files.GetName());
    }
}

// A damaged level would be shown for as long as the store doesn't change it. One that can't be read now stays.
template <class Accept>
z48std::vector<TLevel> CLevelFiles::LoadWhere(Accept accept) const {
    z48std::vector<TLevel> levels;
    z48PDirList files(m_folder);
    for (files.AddFolder(u"*.cat", true); files.GetName(); files.Next()) {
        const uint32_t refusals = z48PRetry::CountRefusals();
        CLines lines(files.GetName());
        TLevel level;
        level.parentId = GetParentId(files.GetName());
        std::string_view status;
        if (!ReadLevel(lines, status, level)) {
            if (z48PRetry::CountRefusals() == refusals) z48PFileUtils::DeleteFile(files.GetName());
        } else if (accept(level.parentId, status)) {
            levels.push_back(std::move(level));
        }
    }
    return levels;
}

z48std::vector<TLevel> CLevelFiles::LoadAllLevels() const {
    return LoadWhere([](int32_t, z48PATextRef) { return true; });
}

z48std::vector<TLevel> CLevelFiles::LoadCachedLevels(z48PATextRef reply) const {
    z48PStringMap hashes;
    ParseKeyValueText(hashes, FindValue(reply, "crc_hash"), ';', ':');
    if (hashes.empty()) return {};
    return LoadWhere([&](int32_t parentId, z48PATextRef status) {
        const z48PAString hash = FindValue(status, "crc_hash");
        return !hash.IsEmpty() && hash == GetMapValue(hashes, PrintNumber(parentId));
    });
}
