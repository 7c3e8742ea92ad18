// Writes the file of a voice as the engine reads it, see Sound_BundleFile.h.
#pragma once

#include <array>
#include <cstdint>
#include <map>
#include <string>

struct TSpeechFile {
    int32_t id = 1;  // in the content store
    std::string language = "eng";
    std::string region = "USA";
    // The voice is called by the first two.
    std::array<std::u16string, 4> names = {u"English"};
    std::map<uint16_t, std::string> sounds = {};  // Ogg Vorbis, by number
};

std::string PackSpeechFile(const TSpeechFile& file);
