/*
 * Makes, loads and saves the places as one image: a header, the table and whatever bytes follow
 * it. Read takes in the whole file and replaces m_image only when all of it is accepted; edits
 * then go through GetTable into memory. Flush turns the image back into bytes and replaces the
 * file, for which a load must have gone well, because that is what sets m_file. A table that has
 * outgrown its place goes through FlushGrown.
 */
#include "native/LocalStore/Places/LdbDataFile.h"

#include <cstddef>
#include <new>

#include "native/Log.h"

namespace {

constexpr uint32_t kDefaultCapacity = 1000;
// The size that CreateDefaultFile arrives at, used just in its log: 28 for the header, 17032 for
// the table without its names, 24024 for the names and 44024 for the second pool.
constexpr int kDefaultFileSize = 85108;
// A new file ends with a second pool that nothing uses.
constexpr uint32_t kSparePoolCharacters = 20;

}  // namespace

LdbDataFile::LdbDataFile() {
    BRIDGE_LOG("LdbDataFile::LdbDataFile()");
}

LdbDataFile::~LdbDataFile() {
    BRIDGE_LOG("LdbDataFile::~LdbDataFile()");
}

// Magic and version are taken as they are.
bool LdbDataFile::TImage::ParseFile(std::span<const uint8_t> bytes) {
    z48PByteCursor cursor(bytes);
    // The size in the header has to match the bytes read, so a file that was cut short is refused.
    // Seek tries the offset because subspan below checks nothing itself.
    if (!LdbRead(cursor, header) || header.fileSize != bytes.size() || !cursor.Seek(header.tableOffset)) return false;
    const size_t tableSize = table.Attach(bytes.subspan(header.tableOffset));
    if (tableSize == 0) return false;
    const std::span<const uint8_t> rest = bytes.subspan(header.tableOffset + tableSize);
    furtherBytes.assign(rest.begin(), rest.end());
    return true;
}

TLdbBytes LdbDataFile::TImage::WriteFile() const {
    // Only room for the header, which is filled in last because it needs the final size.
    TLdbBytes bytes(sizeof header);
    table.WriteFile(bytes);
    // A grown table drops the bytes that followed it; otherwise they go back into the file.
    if (!table.HavePrivateBuffer()) LdbAppendArray<uint8_t>(bytes, furtherBytes);
    THeader written = header;
    written.fileSize = static_cast<uint32_t>(bytes.size());
    written.tableOffset = sizeof header;
    std::memcpy(bytes.data(), &written, sizeof written);
    return bytes;
}

ELdbResult LdbDataFile::CreateDefaultFile(const std::string& path) try {
    BRIDGE_LOG("LdbDataFile::CreateDefaultFile(%s)", path.c_str());
    TImage image;
    image.table = LdbDataTable(kDefaultCapacity);
    LdbStringPool(kDefaultCapacity, kSparePoolCharacters).WriteFile(image.furtherBytes);
    const LdbFile::EOutcome outcome = LdbFile(path).Replace(image.WriteFile(), LdbFile::ECommit::Quick);
    if (outcome != LdbFile::EOutcome::Done) {
        BRIDGE_LOG("LdbDataFile::CreateDefaultFile(%s), ERROR: failed to %s file", path.c_str(),
                   outcome == LdbFile::EOutcome::NotOpened ? "open" : "write");
        return ELdbResult::FileError;
    }
    BRIDGE_LOG("LdbDataFile::CreateDefaultFile(%s), end", path.c_str());
    return ELdbResult::Ok;
} catch (const std::bad_alloc&) {
    BRIDGE_LOG("LdbDataFile::CreateDefaultFile(%s), no memory for size %d", path.c_str(), kDefaultFileSize);
    return ELdbResult::OutOfMemory;
}

ELdbResult LdbDataFile::LoadFile(const std::string& path) {
    BRIDGE_LOG("LdbDataFile::LoadFile(%s)", path.c_str());
    // Comes first, so that a failed Read leaves neither old places nor the old file behind.
    Clear();
    const ELdbResult result = Read(path);
    if (result != ELdbResult::Ok) BRIDGE_LOG("LdbDataFile::LoadFile(%s), ERROR: failed to load file", path.c_str());
    return result;
}

ELdbResult LdbDataFile::Read(const std::string& path) try {
    LdbFile file(path);
    TLdbBytes bytes;
    const LdbFile::EOutcome outcome = file.Read(bytes);
    if (outcome == LdbFile::EOutcome::OutOfMemory) return ELdbResult::OutOfMemory;
    if (outcome != LdbFile::EOutcome::Done) return ELdbResult::FileError;
    TImage image;
    // Reached only with the bytes in hand. A file that can't be read leaves the false from Clear,
    // so a later load may still do better.
    m_isBroken = !image.ParseFile(bytes);
    if (m_isBroken) return ELdbResult::FileError;
    m_image = std::move(image);
    m_file = std::move(file);
    return ELdbResult::Ok;
} catch (const std::bad_alloc&) {
    return ELdbResult::OutOfMemory;
}

ELdbResult LdbDataFile::Flush() try {
    BRIDGE_LOG("LdbDataFile::Flush()");
    if (m_image.table.HavePrivateBuffer()) return FlushGrown();
    BRIDGE_LOG("LdbDataFile::Flush(), no private buffer");
    if (!m_file) return ELdbResult::Invalid;
    return m_file->Replace(m_image.WriteFile()) == LdbFile::EOutcome::Done ? ELdbResult::Ok : ELdbResult::FileError;
} catch (const std::bad_alloc&) {
    return ELdbResult::OutOfMemory;
}

// Goes on with the table as the new file has it.
ELdbResult LdbDataFile::FlushGrown() {
    BRIDGE_LOG("LdbDataFile::Flush(), write private buffer");
    const TLdbBytes bytes = m_image.WriteFile();
    TImage written;
    // Parsing may fail or run out of memory, so it comes before the file is touched. After the
    // replacement only a move is left to do.
    if (!m_file || !written.ParseFile(bytes)) return ELdbResult::Invalid;
    const LdbFile::EOutcome outcome = m_file->Replace(bytes);
    if (outcome == LdbFile::EOutcome::NotOpened) {
        BRIDGE_LOG("LdbDataFile::Flush(), ERROR: failed to open file.");
        return ELdbResult::FileError;
    }
    BRIDGE_LOG("LdbDataFile::WriteFile(pFile)");
    if (outcome != LdbFile::EOutcome::Done) {
        BRIDGE_LOG("LdbDataFile::WriteFile(pFile), ERROR: failed to write file");
        return ELdbResult::FileError;
    }
    // The new image has its growth flags cleared and no further bytes. After a failure above, the
    // old image keeps its flags and the next Flush tries again.
    m_image = std::move(written);
    BRIDGE_LOG("LdbDataFile::Flush(), end");
    return ELdbResult::Ok;
}

void LdbDataFile::Clear() {
    m_file.reset();
    m_image = TImage();
    m_isBroken = false;
}

ELdbResult LdbDataFile::ConvertTxt(const std::string& path) const {
    BRIDGE_LOG("LdbDataFile::ConvertTxt()");
    if (LdbFile(path).ReplaceText(m_image.table.ConvertTxt()) != LdbFile::EOutcome::Done) {
        BRIDGE_LOG("LdbDataFile::ConvertTxt(), ERROR: failed to open file.");
        return ELdbResult::FileError;
    }
    BRIDGE_LOG("LdbDataFile::ConvertTxt(), end");
    return ELdbResult::Ok;
}
