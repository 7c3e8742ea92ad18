// make_tones FILE: writes a voice that only hums, for tests: one second each in the formats that voices come in.
#include <cmath>
#include <fstream>
#include <numbers>
#include <vector>

#include "sample/speech/OggFile.h"
#include "sample/speech/SpeechFile.h"

namespace {

// The right channel hums an octave higher.
std::string Hum(uint32_t rate, uint32_t channels) {
    constexpr double kPitch = 440, kLoudness = 16000;
    std::vector<int16_t> samples;
    for (size_t i = 0; i < rate * channels; ++i) {
        const double time = static_cast<double>(i / channels) / rate;
        const double pitch = kPitch * static_cast<double>(i % channels + 1);
        samples.push_back(static_cast<int16_t>(kLoudness * std::sin(2 * std::numbers::pi * pitch * time)));
    }
    return EncodeOgg({.samples = samples, .rate = rate, .channels = channels});
}

}  // namespace

int main(int count, char** arguments) {
    if (count != 2) return 2;
    TSpeechFile file;
    file.sounds = {{0, Hum(22050, 1)}, {1, Hum(44100, 2)}, {2, Hum(16000, 1)}};
    std::ofstream to(arguments[1], std::ios::binary);
    to << PackSpeechFile(file);
    return to.flush() ? 0 : 1;
}
