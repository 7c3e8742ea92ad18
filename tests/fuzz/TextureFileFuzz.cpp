// Files of compressed textures. The device reads every byte that it is promised.
#include <numeric>

#include "Engine/Graphics/Hardware/TextureManager.h"
#include "Platform/IO/MemStream.h"

namespace {

// Loads the input as a compressed texture through a device that claims every extension, so that no
// format is turned away for lack of support. Whatever the manager uploads must have positive sides
// and enough bytes for its format, or the device traps.
class TDevice : public ITextureDevice {
public:
    bool IsExtensionSupported(EDeviceExtension) const override { return true; }
    uint32_t LoadTexture(const TTextureParam& param, const void* pixels, uint32_t size) override {
        if (param.width <= 0 || param.height <= 0) __builtin_trap();
        // Compared in bits, since a pixel may take less than a byte: 64 x 64 pixels of 4 bits are
        // 16384 bits and need 2048 bytes. The 64-bit type keeps size * 8 from wrapping.
        if (uint64_t{GetFormatBpp(param.format)} * param.width * param.height > uint64_t{size} * 8) __builtin_trap();
        const auto* bytes = static_cast<const uint8_t*>(pixels);
        // Adding up the bytes touches each one, so a size beyond the buffer becomes a real read
        // outside it.
        return std::accumulate(bytes, bytes + size, 1u);
    }
    uint32_t CreateVBO(EVBOType, const void*, uint32_t) override { return kNoDeviceObject; }
    void SetActiveTexture(uint32_t) override {}
    void BindVBO(EVBOType, uint32_t) override {}
    void DeleteTexture(uint32_t) override {}
    void ReleaseVBO(uint32_t) override {}
};

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    static const bool started = z48Platform::Init();
    if (!started) return 0;
    TDevice device;
    z48PBinMem stream(std::span(data, size));
    CTextureManager(device).LoadCompressedTexture(stream, ETextureOwner::Engine);
    return 0;
}
