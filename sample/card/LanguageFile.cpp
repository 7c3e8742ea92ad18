/*
 * Lays out a language file: a plain head with codes, name and counts, then one deflated block with
 * the offsets of all texts followed by the texts themselves. The head gives the number of texts
 * and the length of their characters as they are before packing.
 */
#include "sample/card/LanguageFile.h"

#include <zlib.h>

#include "Engine/StringRes/StringResourceManager.h"
#include "sample/Bytes.h"

namespace {

std::string Deflate(const std::string& bytes) {
    // The bound is the largest size that packing can need; compress then puts the real size in its
    // place.
    uLongf size = compressBound(bytes.size());
    std::string packed(size, '\0');
    compress(reinterpret_cast<Bytef*>(packed.data()), &size, reinterpret_cast<const Bytef*>(bytes.data()),
             bytes.size());
    packed.resize(size);
    return packed;
}

}  // namespace

std::string PackLanguageFile(const TLanguageFile& file) {
    ByteWriter to;
    to.WriteBytes("Z48-LANG\1\4");
    to.Write<CStringResourceManager::TTexts>(CStringResourceManager::kEngineTexts);
    to.Write<CStringResourceManager::TTexts>({file.uiCount, file.uiChecksum});
    for (const std::string* part : {&file.language, &file.region, &file.script}) {
        to.Write<int32_t>(TLanguageCode::Pack(*part));
    }
    to.Write<int32_t>(file.variant).Write<int16_t>(static_cast<int16_t>(file.name.size())).WriteText(file.name);

    // A text that is missing begins behind all others, where there is nothing.
    std::u16string texts;
    for (const std::u16string& text : file.texts) {
        if (!text.empty()) texts.append(text).push_back(u'\0');
    }
    ByteWriter data;
    // Counts UTF-16 units, with the closing zero of each text, just as the loop above appends
    // them. For "ab", an empty text and "c" the offsets are 0, 5 and 3.
    uint32_t offset = 0;
    for (const std::u16string& text : file.texts) {
        data.Write<uint32_t>(text.empty() ? static_cast<uint32_t>(texts.size()) : offset);
        if (!text.empty()) offset += static_cast<uint32_t>(text.size() + 1);
    }
    data.WriteText(texts);
    to.Write<uint32_t>(static_cast<uint32_t>(file.texts.size())).Write<uint32_t>(static_cast<uint32_t>(texts.size()));
    return to.Write<uint32_t>(0).WriteBytes(Deflate(data.bytes)).bytes;
}
