/*
 * Unpacks a chunk through two buffers: the inflater takes packed bytes from ReadInput and reports
 * unpacked ones to OutputBuffFilled, which passes them to the sink. A record that is not whole
 * stays at the front of the output buffer, and new bytes land behind it. The caller's allowance
 * shrinks with the unpacked bytes, so chunks can share it.
 */
#include "SearchSys/src/Common/InflateZip.h"

#include <algorithm>
#include <cstring>

#include "Platform/Core/Log.h"
#include "Platform/IO/StreamBase.h"

bool CInflateZip::Load() {
    constexpr size_t kUsualSize = 51200;
    if (m_output.GetSize() == 0 && !SetBufferSizes(kUsualSize, kUsualSize)) return false;
    // Worked out first, because ReadInput moves the stream and lowers m_left.
    const int64_t end = m_source.Tell() + m_left;
    return z48PZip::InflateStream(*this, false) == 0 && m_carried == 0 && m_source.Seek(end, z48PStream::Begin);
}

bool CInflateZip::ReadInput(bool& last) {
    m_inputSize = std::min(m_left, static_cast<uint32_t>(m_input.GetSize()));
    m_left -= m_inputSize;
    last = m_left == 0;
    return m_source.Read(m_input.GetData(), m_inputSize) == m_inputSize;
}

bool CInflateZip::OutputBuffFilled(uint32_t count) {
    if (!Z48_LOG_UNLESS(count <= m_room, "The map server's answer is too large")) return false;
    m_room -= count;
    const uint32_t total = m_carried + count;
    const auto left = static_cast<uint32_t>(m_owner.PartialLoad({m_output.GetData(), total}));
    if (left == m_output.GetSize()) {
        Z48_LOG(Error, "Could not use the output buffer because it is too small. Provide a larger output buffer!");
        return false;
    }
    // With 300 bytes carried and 1000 new, a sink that answers 200 gets bytes 1100 to 1299 again,
    // from the front.
    std::memmove(m_output.GetData(), m_output.GetData() + (total - left), left);
    m_carried = left;
    return true;
}

bool LoadServerChunk(IRecordSink& owner, z48PStream& source, int32_t length, bool isCompressed, uint32_t& room) {
    if (length < 0 || length > source.GetRemaining()) return false;
    const auto size = static_cast<uint32_t>(length);
    if (isCompressed) return CInflateZip(owner, source, size, room).Load();
    if (size > room) return false;
    room -= size;
    CMemBuffer bytes;
    if (size == 0) return true;
    // Nothing follows these bytes, so a record that is not whole is a failure here.
    return bytes.Resize(size) && source.Read(bytes.GetData(), size) == size &&
           owner.PartialLoad({bytes.GetData(), size}) == 0;
}
