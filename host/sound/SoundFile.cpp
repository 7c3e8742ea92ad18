/*
 * Appends played sounds to one WAV file. Add brings a block to the file's rate and two channels
 * before it takes the lock, so threads wait for each other only while writing. m_size counts the
 * sample bytes and goes into the header, which is written again after each block.
 */
#include "host/sound/SoundFile.h"

#include <cmath>
#include <cstdlib>
#include <vector>

SoundFile* SoundFile::Get() {
    // Opened once, at the first call; a file that can't be opened gives null too.
    static const std::unique_ptr<SoundFile> file = [] {
        const char* path = std::getenv("VELMOR_SOUND_FILE");
        std::unique_ptr<SoundFile> opened(path ? new SoundFile(path) : nullptr);
        return opened && opened->m_file ? std::move(opened) : nullptr;
    }();
    return file.get();
}

void SoundFile::Add(std::span<const int16_t> samples, uint32_t rate, uint32_t channels, double gain) {
    // In frames: 100 mono samples at 22050 become 100 / 1 * 44100 / 22050 = 200. Neither rate nor
    // channels may be zero.
    const size_t count = samples.size() / channels * kRate / rate;
    std::vector<int16_t> spread;
    spread.reserve(count * kChannels);
    for (size_t i = 0; i < count; ++i) {
        // Takes the nearest earlier frame without blending: at 22050, frames 2 and 3 both come
        // from frame 1.
        const size_t from = i * rate / kRate * channels;
        for (const size_t channel : {size_t{0}, size_t{channels - 1}}) {
            spread.push_back(static_cast<int16_t>(std::lround(samples[from + channel] * gain)));
        }
    }
    const std::lock_guard lock(m_lock);
    // Fills the first 44 bytes, so that the samples start behind them.
    if (m_size == 0) WriteHeader();
    std::fwrite(spread.data(), sizeof(int16_t), spread.size(), m_file.get());
    m_size += static_cast<uint32_t>(spread.size() * sizeof(int16_t));
    WriteHeader();
}

void SoundFile::WriteHeader() {
    constexpr uint32_t kFrame = kChannels * sizeof(int16_t);
    constexpr uint32_t kHeader = 44;
    const auto letters = [](const char* four) {
        return uint32_t(four[0]) | uint32_t(four[1]) << 8 | uint32_t(four[2]) << 16 | uint32_t(four[3]) << 24;
    };
    const uint32_t words[] = {
        letters("RIFF"), kHeader - 8 + m_size, letters("WAVE"),   letters("fmt "), 16,    1 | kChannels << 16,
        kRate,           kRate * kFrame,       kFrame | 16 << 16, letters("data"), m_size};
    static_assert(sizeof words == kHeader);
    std::fseek(m_file.get(), 0, SEEK_SET);
    std::fwrite(words, sizeof words, 1, m_file.get());
    // The next Add writes from here.
    std::fseek(m_file.get(), 0, SEEK_END);
    std::fflush(m_file.get());
}
