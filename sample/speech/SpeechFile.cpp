#include "sample/speech/SpeechFile.h"

#include "Engine/Utils/ContentHeader.h"
#include "sample/Bytes.h"

namespace {

constexpr size_t kIndexEntries = 112;
constexpr size_t kInfoSize = 128;
constexpr int32_t kHumanVoice = 9;  // the store's type code

std::string PackInfo(const TSpeechFile& file) {
    ByteWriter info;
    for (const std::string& code : {file.language, file.region})
        info.WriteBytes((code + std::string(4, '\0')).substr(0, 4));
    for (const std::u16string& name : file.names) info.WriteText(name).Write<char16_t>(0);
    info.bytes.resize(kInfoSize);
    return info.bytes;
}

std::string PackHeader(int32_t id, size_t contentSize) {
    ByteWriter header;
    for (const uint8_t letter : TContentHeader::kSignature) header.Write<uint8_t>(letter);
    header.Write<int32_t>(kHumanVoice).Write<int32_t>(id).Write<int32_t>(0).Write<uint32_t>(0);
    header.Write<uint16_t>(1).Write<uint16_t>(0).Write<uint32_t>(0).Write<int64_t>(static_cast<int64_t>(contentSize));
    header.bytes.resize(TContentHeader::kSize);
    for (size_t i = 0; i + 1 < header.bytes.size(); ++i) header.bytes.back() ^= header.bytes[i];
    return header.bytes;
}

}  // namespace

std::string PackSpeechFile(const TSpeechFile& file) {
    ByteWriter payload;
    payload.Write<uint16_t>(0);
    size_t at = sizeof(uint16_t) + kIndexEntries * sizeof(uint32_t) + kInfoSize;
    std::string sounds;
    for (uint16_t id = 0; id < kIndexEntries; ++id) {
        payload.Write<uint32_t>(static_cast<uint32_t>(at + sounds.size()));
        if (const auto sound = file.sounds.find(id); sound != file.sounds.end()) sounds += sound->second;
    }
    payload.WriteBytes(PackInfo(file)).WriteBytes(sounds);
    return PackHeader(file.id, payload.bytes.size()) + payload.bytes;
}
