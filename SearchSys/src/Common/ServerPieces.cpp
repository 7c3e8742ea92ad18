/*
 * Frames records on a memory stream as pieces that carry their own length, and compresses single
 * blocks. Open reserves the head of a piece, the caller writes its records, and Close returns to
 * fill in the length.
 */
#include "SearchSys/src/Common/ServerPieces.h"

#include "Platform/Core/Log.h"
#include "Platform/IO/StreamBase.h"
#include "Platform/IO/ZLib.h"

CServerPieces::CServerPieces(z48PStream& to) : m_to(to), m_areUsed(to.GetType() == z48PStream::EType::Memory) {}

bool CServerPieces::Open() {
    m_begin = m_to.Tell();
    return !m_areUsed || (m_to.Write(uint32_t{0}) && m_to.Write(uint8_t{0}));
}

bool CServerPieces::Close() {
    if (!m_areUsed) return true;
    const int64_t end = m_to.Tell();
    // The length counts the byte of flags but not itself: 10 bytes of records move the stream by
    // 15, and 11 is stored.
    const auto length = static_cast<uint32_t>(end - m_begin - static_cast<int64_t>(sizeof(uint32_t)));
    return m_to.Seek(m_begin, z48PStream::Begin) && m_to.Write(length) && m_to.Seek(end, z48PStream::Begin);
}

bool CompressData(std::span<const uint8_t> data, bool gzip, z48std::vector<uint8_t>& compressed) {
    constexpr int32_t kQuality = 2;
    constexpr size_t kFrame = 32;  // of gzip, and what data that don't get smaller take
    const uint8_t nothing = 0;
    // Data of an empty span may be null, so the compressor gets the address of a real byte with a
    // size of 0.
    const uint8_t* const source = data.empty() ? &nothing : data.data();
    // Room on the way in, the compressed size on the way out: 1000 bytes get 1000 + 10 + 32 =
    // 1042.
    auto length = static_cast<uint32_t>(data.size() + data.size() / 100 + kFrame);
    const bool isDone =
        z48std::TryResize(compressed, length) &&
        z48PZip::CompressBuffer(source, static_cast<uint32_t>(data.size()), compressed.data(), length, kQuality, gzip);
    if (!Z48_LOG_UNLESS(isDone,
                        "CSearchSys::EndRouteComputing() - Compression of the route path segments buffer "
                        "failed!")) {
        return false;
    }
    compressed.resize(length);
    return true;
}
