// PNG images in every depth that an offscreen can be asked to have.
#include <zlib.h>

#include <algorithm>
#include <cstring>
#include <vector>

#include "Platform/Image/pngp.h"

namespace {

uint32_t ReadBigEndian(const uint8_t* from) {
    return static_cast<uint32_t>(from[0]) << 24 | from[1] << 16 | from[2] << 8 | from[3];
}

// Gives each chunk the checksum that belongs to its bytes, or hardly any input would get beyond the first one.
void RepairChecksums(std::vector<uint8_t>& png) {
    for (size_t at = 8; at + 12 <= png.size();) {
        const size_t length = std::min<size_t>(ReadBigEndian(&png[at]), png.size() - at - 12);
        const uint32_t checksum = __builtin_bswap32(static_cast<uint32_t>(crc32(0, &png[at + 4], length + 4)));
        std::memcpy(&png[at + 8 + length], &checksum, sizeof checksum);
        at += 12 + length;
    }
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    constexpr int32_t kDepths[] = {0, 1, 8, 16, 24, 32};
    if (size == 0) return 0;
    std::vector<uint8_t> png(data + 1, data + size);
    RepairChecksums(png);
    z48POffscreen offscreen;
    const auto kind = data[0] & 1 ? z48POffscreen::typeSystem : z48POffscreen::typeMemory;
    z48Platform::PngLoadFromMemory(png.data(), static_cast<uint32_t>(png.size()), offscreen, kind,
                                   kDepths[data[0] / 2 % std::size(kDepths)], z48POffscreen::clrTypeBGR, 4);
    return 0;
}
