#include "Engine/StringRes/TextTable.h"

#include "Platform/Core/Log.h"
#include "Platform/IO/StreamBase.h"
#include "Platform/IO/ZLib.h"

namespace {

// What deflate makes of one byte at most.
constexpr uint64_t kMaxExpansion = 1032;

// Fills the buffer with the unpacked rest of the stream, which must have just that size.
bool Unpack(z48PStream& stream, std::span<uint8_t> data) {
    CMemBuffer packed;
    const uint32_t packedSize = static_cast<uint32_t>(stream.GetRemaining());
    uint32_t size = static_cast<uint32_t>(data.size());
    return packed.Resize(packedSize) && stream.Read(packed.GetData(), packedSize) == packedSize &&
           z48PZip::UncompressBuffer(packed.GetData(), packedSize, data.data(), size, false) && size == data.size();
}

}  // namespace

bool CTextTable::Load(z48PStream& stream) {
    Clear();
    uint32_t count = 0, length = 0, secondLength = 0;
    if (!stream.Read(count) || !stream.Read(length) || !stream.Read(secondLength)) return false;
    const uint64_t units = uint64_t(length) + secondLength;
    const uint64_t size = uint64_t{count} * sizeof(uint32_t) + units * sizeof(char16_t);
    const int64_t packedSize = stream.GetRemaining();
    if (packedSize <= 0) return false;

    // The zero behind the data ends a last text that has none itself.
    if (packedSize > INT32_MAX || size > INT32_MAX || size > packedSize * kMaxExpansion ||
        !m_data.Resize(size + sizeof(char16_t)) || !Unpack(stream, {m_data.GetData(), static_cast<size_t>(size)})) {
        Z48_LOG(Error, "while uncompressing data");
        Clear();
        return false;
    }
    m_offsets = {reinterpret_cast<const uint32_t*>(m_data.GetData()), count};
    char16_t* texts = reinterpret_cast<char16_t*>(m_data.GetData() + count * sizeof(uint32_t));
    texts[units] = 0;
    m_texts = {texts, static_cast<size_t>(units)};
    return IsLoaded();
}

void CTextTable::Clear() {
    m_offsets = {};
    m_texts = {};
    m_data = {};
}
