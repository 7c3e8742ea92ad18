/*
 * Answers FreeType's requests for bytes of a font file out of a block cache. Open has to succeed
 * before the record is handed out, since it fills in the size, the read function and the pointer
 * that leads ReadRecord back to the object.
 */
#include "Platform/Image/FontStream.h"

#include <limits>

namespace {

constexpr uint32_t kBlockSize = 2048;
constexpr uint32_t kBlockCount = 64;
constexpr float kTableLoad = 0.7f;

unsigned long ReadRecord(FT_Stream record, unsigned long offset, unsigned char* buffer, unsigned long count) {
    // Without bytes to read it is asked whether the position can be reached; 0 says yes.
    if (count == 0) return 0;
    // For a request that wants bytes, 0 means failure. The limit on count keeps the cast below
    // from cutting it short.
    if (offset >= record->size || count > std::numeric_limits<uint32_t>::max()) return 0;
    auto& stream = *static_cast<z48PFontStream*>(record->descriptor.pointer);
    return stream.Read(static_cast<int64_t>(offset), buffer, static_cast<uint32_t>(count));
}

}  // namespace

bool z48PFontStream::Open(z48PWTextRef path) {
    m_record = {};
    if (!m_file.Open(path, z48PBinFile::ReadOnly, kBlockSize)) return false;
    if (!m_reader.Open(&m_file, kBlockCount, true, kBlockSize, kTableLoad)) return false;
    m_record.size = static_cast<unsigned long>(m_reader.GetSize());
    // The object must stay at this address as long as a face uses the record.
    m_record.descriptor.pointer = this;
    m_record.read = ReadRecord;
    return true;
}

uint32_t z48PFontStream::Read(int64_t offset, void* buffer, uint32_t count) {
    m_reader.Seek(offset);
    return m_reader.Read(buffer, count);
}
