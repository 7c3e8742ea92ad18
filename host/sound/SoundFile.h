// A WAV file that grows with what is played. It is whole after each addition.
#pragma once

#include <cstdint>
#include <cstdio>
#include <memory>
#include <mutex>
#include <span>

class SoundFile {
public:
    // Of the file. What is played at a lower rate, or in one channel, is spread.
    static constexpr uint32_t kRate = 44100;
    static constexpr uint32_t kChannels = 2;

    // The one that the environment names. Null when it names none.
    static SoundFile* Get();

    // Any thread. The samples of the channels stand beside each other.
    void Add(std::span<const int16_t> samples, uint32_t rate, uint32_t channels, double gain);

private:
    explicit SoundFile(const char* path) : m_file(std::fopen(path, "wb"), &std::fclose) {}
    void WriteHeader();

    std::mutex m_lock;
    std::unique_ptr<std::FILE, int (*)(std::FILE*)> m_file;
    uint32_t m_size = 0;  // of the samples, in bytes
};
