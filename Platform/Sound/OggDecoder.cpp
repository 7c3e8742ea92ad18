/*
 * Feeds a sound source to the Tremor decoder through callbacks and hands out its samples until a
 * time limit is reached. A nonzero channel count marks the stream as open, and both Read and Close
 * go by it. DecodeAll runs the same three steps over one buffer.
 */
#include "Platform/Sound/OggDecoder.h"

#include <algorithm>
#include <cerrno>

namespace {

size_t ReadSource(void* buffer, size_t size, size_t count, void* source) {
    const int32_t done = static_cast<z48Api::ISoundSource*>(source)->Read(buffer, static_cast<uint32_t>(size * count));
    // The library takes 0 bytes with errno set as a read error, and with errno clear as the end.
    errno = done < 0 ? EIO : 0;
    return static_cast<size_t>(std::max(done, 0));
}

// A sound is heard once, from its beginning. A source that can be moved about in would first be searched for its end.
int RefuseSeek(void*, ogg_int64_t, int) {
    return -1;
}

}  // namespace

bool z48POggDecoder::Open(z48Api::ISoundSource& source, uint8_t seconds) {
    Close();
    const ov_callbacks callbacks = {ReadSource, RefuseSeek, nullptr, nullptr};
    if (ov_open_callbacks(&source, &m_stream, nullptr, 0, callbacks) != 0) return false;
    const vorbis_info* info = ov_info(&m_stream, -1);
    constexpr int kMostChannels = 2;
    if (info->channels > kMostChannels || info->rate <= 0) {
        // Close would not clear the stream later, as m_channels is still 0.
        ov_clear(&m_stream);
        return false;
    }
    m_channels = static_cast<uint32_t>(info->channels);
    m_rate = static_cast<uint32_t>(info->rate);
    m_delivered = 0;
    m_limitSeconds = seconds;
    return true;
}

void z48POggDecoder::Close() {
    if (m_channels) ov_clear(&m_stream);
    m_channels = m_rate = 0;
}

int32_t z48POggDecoder::Read(void* buffer, uint32_t size) {
    if (m_channels == 0) return 0;
    int bitstream = 0;
    auto done =
        static_cast<int32_t>(ov_read(&m_stream, static_cast<char*>(buffer), static_cast<int>(size), &bitstream));
    if (done <= 0) return done;
    // At 44100 Hz, two channels and 10 seconds the limit is 1764000 bytes; with 1763000 delivered,
    // a read of 4096 is cut to 1000. The inner min keeps the difference from wrapping when the
    // limit is lowered meanwhile.
    if (const uint64_t limit = uint64_t{m_rate} * m_channels * sizeof(int16_t) * m_limitSeconds) {
        done =
            static_cast<int32_t>(std::min<uint64_t>(static_cast<uint64_t>(done), limit - std::min(limit, m_delivered)));
    }
    m_delivered += static_cast<uint64_t>(done);
    return done;
}

size_t z48POggDecoder::DecodeAll(z48Api::ISoundSource& source, std::span<uint8_t> buffer) {
    if (!Open(source, UINT8_MAX)) return 0;
    size_t count = 0;
    while (count < buffer.size()) {
        const int32_t done = Read(&buffer[count], static_cast<uint32_t>(buffer.size() - count));
        if (done <= 0) break;
        count += static_cast<size_t>(done);
    }
    Close();
    return count;
}
