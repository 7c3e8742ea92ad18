#include "sample/speech/Voices.h"

#include <espeak-ng/speak_lib.h>

#include <algorithm>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <future>
#include <vector>

#include "sample/SampleTables.h"
#include "sample/speech/OggFile.h"
#include "sample/speech/SpeechFile.h"

namespace {

using TSamples = std::vector<int16_t>;

struct TVoice {
    const char* speaker;  // by the synthesizer's name
    const char* file;
    size_t column;  // of the table
    TSpeechFile names;
};

const TVoice kVoices[] = {
    {"en-us", "English", 1, {.id = 21, .language = "eng", .region = "USA", .names = {u"English", u"US"}}},
    {"de", "German", 2, {.id = 22, .language = "deu", .region = "DEU", .names = {u"Deutsch"}}},
};

int Collect(short* samples, int count, espeak_EVENT* events) {
    auto& spoken = *static_cast<TSamples*>(events->user_data);
    if (samples) spoken.insert(spoken.end(), samples, samples + count);
    return 0;
}

// Without the silence around it, since a message is made of several.
TSamples Speak(const std::string& words) {
    TSamples samples;
    espeak_Synth(words.c_str(), words.size() + 1, 0, POS_CHARACTER, 0, espeakCHARS_UTF8, nullptr, &samples);
    const auto isHeard = [](int16_t sample) { return std::abs(sample) > 200; };
    samples.erase(std::find_if(samples.rbegin(), samples.rend(), isHeard).base(), samples.end());
    samples.erase(samples.begin(), std::ranges::find_if(samples, isHeard));
    return samples;
}

// The synthesizer speaks one sentence at a time; packing them takes longer, and runs beside it.
bool WriteVoice(const std::string& folder, const TVoice& voice, uint32_t rate) {
    if (espeak_SetVoiceByName(voice.speaker) != EE_OK) return false;
    std::vector<std::pair<uint16_t, std::future<std::string>>> sounds;
    for (const std::vector<std::string>& row : ReadSampleTable("speech/sounds.tsv")) {
        sounds.emplace_back(std::stoi(row[0]),
                            std::async(std::launch::async, [rate, words = row.at(voice.column),
                                                            samples = Speak(row.at(voice.column))] {
                                return EncodeOgg({.samples = samples, .rate = rate, .title = words.c_str()});
                            }));
    }
    TSpeechFile file = voice.names;
    for (auto& [id, sound] : sounds) file.sounds[id] = sound.get();
    const std::string place = folder + "/Data/AudioRes/";
    std::filesystem::create_directories(place);
    std::ofstream to(place + voice.file + ".speech", std::ios::binary);
    to << PackSpeechFile(file);
    return static_cast<bool>(to.flush());
}

}  // namespace

bool WriteVoices(const std::string& folder) {
    const int rate = espeak_Initialize(AUDIO_OUTPUT_SYNCHRONOUS, 0, nullptr, 0);
    if (rate <= 0) return false;
    espeak_SetSynthCallback(Collect);
    const bool isWritten = std::ranges::all_of(
        kVoices, [&](const TVoice& voice) { return WriteVoice(folder, voice, static_cast<uint32_t>(rate)); });
    espeak_Terminate();
    return isWritten;
}
