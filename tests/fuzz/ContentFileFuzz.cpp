// What a file of installed content tells of itself. Its header is put right, so that the rest is read at all.
#include "Engine/Extras/Items/ContentFile.h"
#include "Platform/IO/MemStream.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    z48std::vector<uint8_t> bytes(data, data + size);
    if (bytes.size() >= TContentHeader::kSize) {
        const auto contentSize = static_cast<int64_t>(bytes.size() - TContentHeader::kSize);
        std::copy(TContentHeader::kSignature.begin(), TContentHeader::kSignature.end(), bytes.begin());
        std::memcpy(&bytes[28], &contentSize, sizeof contentSize);
        uint8_t check = 0;
        for (size_t i = 0; i + 1 < TContentHeader::kSize; ++i) check ^= bytes[i];
        bytes[TContentHeader::kSize - 1] = check;
    }
    z48PBinMem stream(bytes.data(), static_cast<uint32_t>(bytes.size()));
    TContentFile file;
    if (file.Read(stream, TLanguageCode::FromString("eng-GBR")) == z48Api::KNoError && !file.IsComplete()) abort();
    return 0;
}
