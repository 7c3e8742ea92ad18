#include "Platform/Db/db_database.h"

#include "Platform/Core/Assert.h"
#include "Platform/Core/Exception.h"
#include "Platform/Core/ScopeExit.h"
#include "Platform/Core/System.h"
#include "Platform/Core/TryStep.h"
#include "Platform/Db/db_file.h"
#include "Platform/Db/db_format.h"
#include "Platform/Db/db_table.h"
#include "Platform/IO/FileStream.h"
#include "Platform/IO/FileUtils.h"
#include "Platform/IO/MemStream.h"

namespace {

constexpr char kSignature[5] = {'A', 'S', 'D', 'B', '1'};

// What stands in front of a table's data.
struct TBlockHead {
    static constexpr uint32_t kNameSize = z48PDbDatabase::DB_TABLE_NAME_LEN * sizeof(char16_t);

    char16_t name[z48PDbDatabase::DB_TABLE_NAME_LEN] = {};  // ends in a zero when it is shorter
    int64_t next = 0;                                       // from the database's beginning; no meaning in the last one

    template <class Fields>
    void Describe(Fields& fields) {
        fields.Bytes(name, kNameSize);
        fields.Position(next);
    }
    static int64_t GetSize(uint32_t positionWidth) { return kNameSize + positionWidth; }
};

bool IsFile(const z48PStream& stream) {
    return stream.GetType() == z48PStream::EType::File || stream.GetType() == z48PStream::EType::CachedFile;
}

z48PBinFile& AsFile(z48PStream& stream) {
    return static_cast<z48PBinFile&>(stream);
}

}  // namespace

z48PDbDatabase::~z48PDbDatabase() {
    z48PTryStep([this] { Close(); });
}

bool z48PDbDatabase::Create(z48PWTextRef path) {
    const z48PWString file(path);  // the path may be our own
    Close();
    return Start(std::make_unique<z48PDbFile>(file, z48PBinFile::CreateReadWrite), 0, false, true);
}

bool z48PDbDatabase::Open(z48PWTextRef path, bool readOnly) {
    const z48PWString file(path);
    Close();
    const auto mode = readOnly ? z48PBinFile::ReadOnly : z48PBinFile::ReadWrite;
    return Start(std::make_unique<z48PDbFile>(file, mode), 0, readOnly, false);
}

bool z48PDbDatabase::OpenOrCreate(z48PWTextRef path) {
    return z48PFileUtils::GetFileSize(path) < 0 ? Create(path) : Open(path, false);
}

bool z48PDbDatabase::Attach(std::unique_ptr<z48PStream> stream, int64_t base, bool readOnly) {
    Close();
    const bool isNew = stream && stream->GetSize() == base;
    return Start(std::move(stream), base, readOnly, isNew);
}

bool z48PDbDatabase::Start(std::unique_ptr<z48PStream> stream, int64_t base, bool readOnly, bool isNew) {
    if (!stream) return false;
    m_stream = std::move(stream);
    m_base = base;
    m_readOnly = readOnly;
    m_isFile = IsFile(*m_stream);
    bool started = false;
    const z48PScopeExit closeUnlessStarted([&] {
        if (!started) Reset();
    });
    if (m_isFile) m_fileName = AsFile(*m_stream).GetPath();
    uint32_t tables = 0;
    started = isNew ? !readOnly && WriteHeader() : ReadHeader(tables) && ReadDirectory(tables);
    return started;
}

bool z48PDbDatabase::ReadHeader(uint32_t& tables) {
    char signature[sizeof kSignature];
    return SeekTo(m_base) && m_stream->Read(signature, sizeof signature) == sizeof signature &&
           std::memcmp(signature, kSignature, sizeof signature) == 0 && m_stream->Read(tables) &&
           ReadOwnerHeader(*m_stream);
}

bool z48PDbDatabase::WriteHeader() {
    z48PBinMem header;
    const bool composed = header.Write(kSignature, sizeof kSignature) == sizeof kSignature &&
                          header.Write(static_cast<uint32_t>(m_directory.size())) && WriteOwnerHeader(header);
    const auto size = static_cast<uint32_t>(header.GetSize());
    // Less when the owner's class has gone already: its part stays as it was.
    const bool fits = m_directory.empty() || m_base + size <= m_directory[0].position;
    if (!composed || !Z48_ASSERT(fits)) return false;
    ForgetEnd();
    return m_stream->Seek(m_base, z48PStream::Begin) && m_stream->Write(header.GetData(), size) == size;
}

// The first block follows the headers directly, where the stream stands.
bool z48PDbDatabase::ReadDirectory(uint32_t tables) {
    const int64_t headSize = TBlockHead::GetSize(m_width);
    int64_t position = m_stream->Tell();
    if (position < 0 || tables > (GetEnd() - m_base) / headSize) return false;
    m_directory.reserve(tables);
    while (tables--) {
        uint8_t bytes[TBlockHead::kNameSize + sizeof(int64_t)];
        z48PDbFieldReader fields({bytes, ReadAt(position, {bytes, static_cast<size_t>(headSize)})}, m_width);
        TBlockHead head;
        head.Describe(fields);
        if (!fields.Ok()) return false;
        TEntry& entry = m_directory.emplace_back();
        entry.name.AssignN(head.name, DB_TABLE_NAME_LEN);
        entry.position = position;
        position = m_base + head.next;
    }
    return true;
}

bool z48PDbDatabase::WriteDirectory() {
    for (size_t i = 0; i < m_directory.size(); ++i) {
        const TEntry& entry = m_directory[i];
        TBlockHead head;
        std::memcpy(head.name, entry.name.c_str(), entry.name.View().size() * sizeof(char16_t));
        const bool isLast = i + 1 == m_directory.size();
        if (!isLast) head.next = m_directory[i + 1].position - m_base;
        uint8_t bytes[TBlockHead::kNameSize + sizeof(int64_t)];
        z48PDbFieldWriter fields(bytes, m_width);
        head.Describe(fields);
        const size_t size = isLast ? TBlockHead::kNameSize : fields.GetSize();
        if (!WriteAt(entry.position, {bytes, size})) return false;
    }
    return true;
}

bool z48PDbDatabase::HasTable(z48PWTextRef name) const {
    return std::any_of(m_directory.begin(), m_directory.end(),
                       [&name](const TEntry& entry) { return entry.name == name; });
}

int64_t z48PDbDatabase::AddTableEntry(z48PWTextRef name, z48PDbTableBase* table, bool isNew) {
    if (!is_open() || !Z48_ASSERT_AS(!isNew || !m_readOnly, "!new_table || !_read_only")) return -1;
    Z48_ASSERT_AS(name.size() <= DB_TABLE_NAME_LEN, "tcslen( name ) <= DB_TABLE_NAME_LEN");
    z48PWText<DB_TABLE_NAME_LEN + 1> key;
    key.Assign(name);  // cut when it is longer
    const auto found =
        std::find_if(m_directory.begin(), m_directory.end(), [&key](const TEntry& entry) { return entry.name == key; });
    if (isNew != (found == m_directory.end())) return -1;

    const int64_t headSize = TBlockHead::GetSize(m_width);
    if (!isNew) {
        if (!Z48_ASSERT_AS(!found->table, "it->_table == NULL")) return -1;
        found->table = table;
        return found->position + headSize;
    }
    const int64_t position = AppendZeros(headSize);
    if (position < 0) return -1;
    m_directory.push_back({key, position, table});
    m_modified = true;
    return position + headSize;
}

void z48PDbDatabase::RemoveTable(const z48PDbTableBase* table) {
    for (TEntry& entry : m_directory) {
        if (entry.table == table) entry.table = nullptr;
    }
}

bool z48PDbDatabase::Flush() {
    const bool saved = Save() && (!IsWorkingCopy() || z48PFileUtils::CopyFile(AsFile(*m_stream).GetPath(), m_fileName));
    if (!saved) Z48_RAISE(excFileAccess, 0);
    return saved;
}

bool z48PDbDatabase::Close() {
    if (!m_stream) return true;
    const z48PScopeExit closed([this] {
        DiscardTables();
        Reset();
    });
    const z48PWString workingCopy = IsWorkingCopy() ? AsFile(*m_stream).GetPath() : z48PWString();
    bool saved = Save();
    DiscardTables();
    saved = m_stream->Close() && saved;
    if (saved && !workingCopy.IsEmpty()) {
        saved = z48PFileUtils::ReplaceFile(workingCopy, m_fileName) ||
                // On another volume.
                (z48PFileUtils::CopyFile(workingCopy, m_fileName) && z48PFileUtils::DeleteFile(workingCopy));
    }
    if (!saved) Z48_RAISE(excFileAccess, 0);
    return saved;
}

void z48PDbDatabase::Discard() {
    if (!m_stream) return;
    DiscardTables();
    const z48PWString workingCopy = IsWorkingCopy() ? AsFile(*m_stream).GetPath() : z48PWString();
    Reset();
    if (!workingCopy.IsEmpty()) z48PFileUtils::DeleteFile(workingCopy);
}

// A change lasts as a whole: the file is only flushed when all of it is in there.
bool z48PDbDatabase::Save() {
    if (!is_open()) return false;
    if (m_readOnly) return true;
    bool saved = !m_modified || (WriteHeader() && WriteDirectory());
    for (const TEntry& entry : m_directory) {
        if (entry.table && !entry.table->Flush()) saved = false;
    }
    if (saved && m_isFile) saved = AsFile(*m_stream).Flush();
    if (saved) m_modified = false;
    return saved;
}

void z48PDbDatabase::DiscardTables() {
    for (const TEntry& entry : m_directory) {
        if (entry.table) entry.table->Discard();
    }
}

void z48PDbDatabase::Reset() {
    m_stream.reset();
    m_directory.clear();
    m_modified = false;
    ForgetEnd();
}

bool z48PDbDatabase::IsWorkingCopy() const {
    return m_isFile && !m_readOnly && !(m_fileName == AsFile(*m_stream).GetPath());
}

const z48PWString& z48PDbDatabase::GetFileName() const {
    Z48_ASSERT_AS(!m_stream || m_isFile, "_type != memory_storage");
    return m_fileName;
}

bool z48PDbDatabase::SetStream(std::unique_ptr<z48PStream> stream) {
    if (!is_open() || !stream || !stream->IsOpen() || stream->GetSize() < GetEnd()) return false;
    if (IsFile(*stream)) m_fileName = AsFile(*stream).GetPath();
    m_isFile = IsFile(*stream);
    m_stream = std::move(stream);
    ForgetEnd();
    bool refreshed = true;
    for (const TEntry& entry : m_directory) {
        if (entry.table && !entry.table->RefreshStream()) refreshed = false;
    }
    return refreshed;
}

int64_t z48PDbDatabase::GetEnd() const {
    if (m_end < 0) m_end = m_stream->GetSize();
    return m_end;
}

void z48PDbDatabase::ForgetEnd() {
    m_end = -1;
    m_atEnd = false;
}

bool z48PDbDatabase::SeekTo(int64_t position) {
    if (position < m_base || position > GetEnd()) return false;
    m_atEnd = false;
    return m_stream->Seek(position, z48PStream::Begin);
}

uint32_t z48PDbDatabase::ReadAt(int64_t position, std::span<uint8_t> buffer) {
    return SeekTo(position) ? m_stream->Read(buffer.data(), static_cast<uint32_t>(buffer.size())) : 0;
}

bool z48PDbDatabase::WriteAt(int64_t position, std::span<const uint8_t> bytes) {
    const auto size = static_cast<uint32_t>(bytes.size());
    return position <= GetEnd() - size && SeekTo(position) && m_stream->Write(bytes.data(), size) == size;
}

bool z48PDbDatabase::ReadPosition(int64_t from, int64_t& position) {
    uint8_t bytes[sizeof(int64_t)];
    z48PDbFieldReader fields({bytes, ReadAt(from, {bytes, m_width})}, m_width);
    fields.Position(position);
    return fields.Ok();
}

bool z48PDbDatabase::WritePosition(int64_t to, int64_t position) {
    uint8_t bytes[sizeof(int64_t)];
    z48PDbFieldWriter fields(bytes, m_width);
    fields.Position(position);
    return WriteAt(to, {bytes, m_width});
}

int64_t z48PDbDatabase::Append(std::span<const uint8_t> bytes) {
    const int64_t position = GetEnd();
    const auto size = static_cast<uint32_t>(bytes.size());
    const int64_t limit = m_width == 8 ? INT64_MAX : 0xFFFFFFFE;
    if (position < m_base || size > limit - position) return -1;
    // Seeking would make the C library write out what it has gathered.
    m_atEnd = m_atEnd || m_stream->Seek(position, z48PStream::Begin);
    if (!m_atEnd || m_stream->Write(bytes.data(), size) != size) {
        ForgetEnd();
        return -1;
    }
    m_end = position + size;
    return position;
}

int64_t z48PDbDatabase::AppendZeros(int64_t count) {
    static constexpr uint8_t kZeros[1024] = {};
    const int64_t position = GetEnd();
    for (int64_t left = count; left > 0;) {
        const int64_t size = std::min<int64_t>(left, sizeof kZeros);
        if (Append({kZeros, static_cast<size_t>(size)}) < 0) return -1;
        left -= size;
    }
    return position;
}

bool z48PDbDatabase::HasSpace(int64_t size) const {
    return !m_isFile || size <= 0 || z48PSystem::GetDiskFreeSpace(AsFile(*m_stream).GetPath()) >= size;
}
