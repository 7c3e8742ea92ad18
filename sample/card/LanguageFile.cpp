#include "sample/card/LanguageFile.h"

#include <zlib.h>

#include "Engine/StringRes/StringResourceManager.h"

namespace {

template <class T>
void Append(std::string& bytes, const T& value) {
    bytes.append(reinterpret_cast<const char*>(&value), sizeof value);
}

void Append(std::string& bytes, const std::u16string& text) {
    bytes.append(reinterpret_cast<const char*>(text.data()), text.size() * sizeof(char16_t));
}

std::string Deflate(const std::string& bytes) {
    uLongf size = compressBound(bytes.size());
    std::string packed(size, '\0');
    compress(reinterpret_cast<Bytef*>(packed.data()), &size, reinterpret_cast<const Bytef*>(bytes.data()),
             bytes.size());
    packed.resize(size);
    return packed;
}

}  // namespace

std::string PackLanguageFile(const TLanguageFile& file) {
    std::string bytes = "Z48-LANG\1\4";
    Append(bytes, CStringResourceManager::kEngineTexts.count);
    Append(bytes, CStringResourceManager::kEngineTexts.checksum);
    Append(bytes, file.uiCount);
    Append(bytes, file.uiChecksum);
    for (const std::string* part : {&file.language, &file.region, &file.script}) {
        Append(bytes, TLanguageCode::Pack(*part));
    }
    Append(bytes, file.variant);
    Append(bytes, static_cast<int16_t>(file.name.size()));
    Append(bytes, file.name);

    // A text that is missing begins behind all others, where there is nothing.
    std::u16string texts;
    for (const std::u16string& text : file.texts) {
        if (!text.empty()) texts.append(text).push_back(u'\0');
    }
    std::string data;
    uint32_t offset = 0;
    for (const std::u16string& text : file.texts) {
        Append(data, text.empty() ? static_cast<uint32_t>(texts.size()) : offset);
        if (!text.empty()) offset += static_cast<uint32_t>(text.size() + 1);
    }
    Append(data, texts);
    Append(bytes, static_cast<uint32_t>(file.texts.size()));
    Append(bytes, static_cast<uint32_t>(texts.size()));
    Append(bytes, uint32_t(0));
    return bytes + Deflate(data);
}
