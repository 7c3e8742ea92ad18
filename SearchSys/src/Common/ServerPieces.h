// How the engine's writers frame what the map server would send.
//
// Into memory a long answer goes in pieces, each behind its length and a byte of flags that whoever sends them fills
// in. Files get no pieces.
#pragma once

#include <cstdint>
#include <span>

#include "Platform/Core/Z48Std.h"
#include "Platform/IO/StreamBase.h"

// The fields of a record one after the other. False as soon as one fails.
template <class... T>
[[nodiscard]] bool ReadFields(z48PStream& from, T&... values) {
    return (from.Read(values) && ...);
}
template <class... T>
[[nodiscard]] bool WriteFields(z48PStream& to, const T&... values) {
    return (to.Write(values) && ...);
}

struct TServerForm {
    bool compress = false;
    bool gzip = false;

    static constexpr uint8_t kCompressed = 0x01;
    static constexpr uint8_t kGzip = 0x80;
    uint8_t GetFlags() const { return static_cast<uint8_t>((compress ? kCompressed : 0) | (gzip ? kGzip : 0)); }
    // As many bytes of records end a piece.
    size_t GetMostBytes() const { return compress ? 512000 : 204800; }
};

class CServerPieces {
public:
    explicit CServerPieces(z48PStream& to);
    bool AreUsed() const { return m_areUsed; }
    bool Open();
    bool Close();

private:
    z48PStream& m_to;
    const bool m_areUsed;
    int64_t m_begin = 0;
};

// One block.
bool CompressData(std::span<const uint8_t> data, bool gzip, z48std::vector<uint8_t>& compressed);
