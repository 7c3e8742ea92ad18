// Language files: as they are, and texts that only unpack because they are packed here.
#include "Engine/StringRes/StringResourceManager.h"
#include "Platform/IO/MemStream.h"
#include "Platform/IO/ZLib.h"
#include "Platform/Text/StrOps.h"

namespace {

void FindAllTexts(const CTextTable& texts) {
    for (uint32_t id = 0; id < 1000; ++id) {
        if (const char16_t* text = texts.Find(id)) z48wcslen(text);
    }
}

// The first bytes are how many texts and units there are, the rest what is unpacked.
void LoadPacked(const uint8_t* data, uint32_t size) {
    constexpr uint32_t kHeader = 3 * sizeof(uint32_t);
    if (size < kHeader) return;
    z48std::vector<uint8_t> file(data, data + kHeader);
    uint32_t packed = size + 64;
    file.resize(kHeader + packed);
    if (!z48PZip::CompressBuffer(data + kHeader, size - kHeader, file.data() + kHeader, packed, 0, false)) return;
    z48PBinMem stream(file.data(), kHeader + packed);
    CTextTable texts;
    if (texts.Load(stream)) FindAllTexts(texts);
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    z48PBinMem stream(data, static_cast<uint32_t>(size));
    CStringResourceManager::THeader header;
    CTextTable texts;
    if (CStringResourceManager::VerifyFile(stream, {}, header) && texts.Load(stream)) FindAllTexts(texts);
    LoadPacked(data, static_cast<uint32_t>(size));
    return 0;
}
