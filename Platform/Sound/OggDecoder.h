// Turns the Ogg Vorbis stream of a sound into samples of 16 bits, channel by channel.
//
// One thread at a time; only the limit may be set meanwhile.
#pragma once

#include <tremor/ivorbisfile.h>

#include <atomic>
#include <span>

#include "Platform/Api/SoundSource.h"

class z48POggDecoder {
public:
    z48POggDecoder() = default;
    ~z48POggDecoder() { Close(); }
    z48POggDecoder(const z48POggDecoder&) = delete;
    z48POggDecoder& operator=(const z48POggDecoder&) = delete;

    // False when it is no such stream. The source must stay until Close.
    bool Open(z48Api::ISoundSource& source, uint8_t seconds);
    void Close();
    bool IsOpen() const { return m_channels != 0; }

    // The bytes decoded; 0 or less at the end, or when nothing more can be read.
    int32_t Read(void* buffer, uint32_t size);
    // In one go the first 255 seconds of a sound, or as much of them as fits in. Answers the bytes decoded.
    size_t DecodeAll(z48Api::ISoundSource& source, std::span<uint8_t> buffer);

    // 0 without a stream
    uint32_t GetChannels() const { return m_channels; }
    uint32_t GetRate() const { return m_rate; }

    // The sound ends after so long; 0 plays all of it.
    void SetLimitSeconds(uint8_t seconds) { m_limitSeconds = seconds; }
    uint8_t GetLimitSeconds() const { return m_limitSeconds; }

private:
    OggVorbis_File m_stream{};
    uint32_t m_channels = 0;
    uint32_t m_rate = 0;
    uint64_t m_delivered = 0;  // bytes
    std::atomic<uint8_t> m_limitSeconds = 0;
};
