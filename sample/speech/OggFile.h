// Sounds as Ogg Vorbis.
#pragma once

#include <cstdint>
#include <span>
#include <string>

struct TSound {
    std::span<const int16_t> samples;  // those of the channels beside each other
    uint32_t rate = 22050;
    uint32_t channels = 1;
    const char* title = nullptr;  // or what is said
};

std::string EncodeOgg(const TSound& sound);
