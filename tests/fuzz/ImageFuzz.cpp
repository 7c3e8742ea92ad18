// Image files of every format but PNG, into every depth that an offscreen can be asked to have.
#include <sys/mman.h>
#include <unistd.h>

#include <string>

#include "Platform/Image/Offscreen.h"
#include "Platform/Text/DString.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    using O = z48POffscreen;
    constexpr decltype(&O::LoadBMP) kFormats[] = {&O::LoadBMP, &O::LoadGIF, &O::LoadTGA, &O::LoadJPEG};
    constexpr int32_t kDepths[] = {0, 1, 4, 8, 16, 24, 32};
    if (size == 0) return 0;
    static const int file = memfd_create("image", 0);
    // The loaders take a path, and this one leads to the file in memory, which is kept for all
    // runs.
    static const z48PWString path("/proc/self/fd/" + std::to_string(file));
    // Emptied first, or the end of a longer input from an earlier run would stay behind the new
    // one.
    if (ftruncate(file, 0) != 0 || pwrite(file, data + 1, size - 1, 0) < 0) __builtin_trap();

    // One byte makes all three choices: 0x86 is 134, so 134 % 4 = 2 is TGA, 33 % 7 = 5 is a depth
    // of 24, and the top bit asks for typeSystem.
    const auto load = kFormats[data[0] % 4];
    const auto depth = O::PColorDepth(kDepths[data[0] / 4 % std::size(kDepths)]);
    const auto kind = data[0] & 0x80 ? O::typeSystem : O::typeMemory;
    O offscreen;
    (offscreen.*load)(path, kind, depth, O::clrTypeRGB, 4);
    return 0;
}
