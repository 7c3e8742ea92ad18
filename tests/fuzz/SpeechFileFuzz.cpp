// Voices: the bytes as a file of their own, and as damage to one that hums.
#include <ogg/ogg.h>

#include <cstring>
#include <fstream>
#include <iterator>

#include "Engine/Utils/ContentHeader.h"
#include "Platform/Sound/OggDecoder.h"
#include "Sound/SoundItems.h"
#include "Sound/Sound_BundleFile.h"
#include "tests/fuzz/MemoryFile.h"

namespace {

using z48Api::Sound::Bundle;
using z48Api::Sound::SourceList;

// The decoder passes over pages with a wrong checksum.
void SealPages(std::string& file) {
    // The fixed part of an Ogg page header. Its last byte counts the segments, and a table with
    // one length byte for each follows. Lengths of 255 and 10 make a header of 29 bytes and a body
    // of 265.
    constexpr size_t kHeader = 27;
    for (size_t at = 0; (at = file.find("OggS", at)) != file.npos && at + kHeader <= file.size(); at += kHeader) {
        auto* bytes = reinterpret_cast<unsigned char*>(file.data() + at);
        const size_t segments = bytes[kHeader - 1], left = file.size() - at;
        // The table must lie wholly inside the file before its lengths are added up, and the body
        // before the checksum runs over it. A page that is cut off ends the search.
        if (left < kHeader + segments) return;
        size_t body = 0;
        for (size_t i = 0; i < segments; ++i) body += bytes[kHeader + i];
        if (left < kHeader + segments + body) return;
        ogg_page page = {bytes, static_cast<long>(kHeader + segments), bytes + kHeader + segments,
                         static_cast<long>(body)};
        // The page points into the string, so the checksum is written straight into the file.
        ogg_page_checksum_set(&page);
    }
}

void SealHeader(std::string& file) {
    constexpr size_t kSize = TContentHeader::kSize;
    if (file.size() < kSize) return;
    std::memcpy(file.data(), TContentHeader::kSignature.data(), TContentHeader::kSignature.size());
    // The check byte is the XOR of the bytes before it and is built up in its own place, so it has
    // to start from 0. Bytes 1, 2 and 4 would give 7.
    file[kSize - 1] = 0;
    for (size_t i = 0; i + 1 < kSize; ++i) file[kSize - 1] = static_cast<char>(file[kSize - 1] ^ file[i]);
}

void Hear(z48Api::ISoundSource& source) {
    // Bounds the time for one source: at most 200 reads of 4096 bytes, however long the sound
    // claims to be.
    constexpr int32_t kMostReads = 200;
    z48POggDecoder decoder;
    uint8_t samples[4096];
    if (!decoder.Open(source, 0)) return;
    for (int32_t i = 0; i < kMostReads && decoder.Read(samples, sizeof samples) > 0; ++i) continue;
}

void Use(std::string file) {
    SealHeader(file);
    const MemoryFile memory(reinterpret_cast<const uint8_t*>(file.data()), file.size());
    Bundle voice;
    if (voice.Open(z48PWString(z48PATextRef(memory.Path())))) return;
    z48PWString name;
    // A result other than 0 counts as failure in these calls. Without its info a voice merely goes
    // unnamed, but without its index no prompt can be looked up.
    if (!voice.ReadInfo()) voice.GetDisplayName(name);
    if (voice.ReadIndex()) return;
    for (uint16_t id = 0; id < 3; ++id) {
        CBundleSoundItem prompt;
        prompt.AddSoundIds({&id, 1});
        SourceList sources;
        if (!voice.GetSourceList(sources, prompt)) Hear(*sources.TakeAll()[0]);
    }
}

}  // namespace

// Each four bytes are one change: a place, what is added to the byte there, and where the file ends when it is 0.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    Use({reinterpret_cast<const char*>(data), size});
    static const std::string tones = [] {
        std::ifstream from(TONES_FILE, std::ios::binary);
        return std::string(std::istreambuf_iterator(from), {});
    }();
    // A copy, because the tones are read from disk once and serve every later input undamaged.
    std::string file = tones;
    for (; size >= 4 && !file.empty(); data += 4, size -= 4) {
        // The place is a little-endian number of three bytes, wrapped to the present length: 16,
        // 39, 0 is 10000, which in a file of 4000 bytes is place 2000. A cut at place 0 empties
        // the file, and the loop stops before it would divide by zero.
        const size_t place = (data[0] | data[1] << 8 | data[2] << 16) % file.size();
        if (data[3]) {
            file[place] = static_cast<char>(file[place] + data[3]);
        } else {
            file.resize(place);
        }
    }
    // Has to come after the last change, since each change may break the checksum of its page.
    SealPages(file);
    Use(std::move(file));
    return 0;
}
