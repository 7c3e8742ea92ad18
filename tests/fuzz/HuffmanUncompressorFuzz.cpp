// Compressed string tables of both widths.
#include "Platform/IO/HuffmanUncompressor.h"
#include "Platform/IO/MemStream.h"
#include "Platform/Text/DString.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    if (size == 0) return 0;
    z48PBinMem file(data, static_cast<uint32_t>(size));
    uint8_t kind;
    file.Read(kind);
    // The lowest bit picks the width; the table starts at the second byte.
    const auto decoder = StringUncompressorBase::Create(kind & 1);
    if (!decoder->Load(file)) return 0;
    z48PWString text;
    // Ten offsets from 0 to 63. Steps of 7 reach each of the eight bit positions within a byte.
    for (uint64_t bit = 0; bit < 64; bit += 7) decoder->GetString(bit, file, text);
    return 0;
}
