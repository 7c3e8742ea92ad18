// Vector icons, alone (first byte even) and out of a collection.
#include "Platform/IO/MemStream.h"
#include "Platform/Image/CVGMgr.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    static const bool started = z48Platform::Init();
    if (!started || size == 0) return 0;
    CCVGMgr icons;
    z48PBinMem stream(std::span(data + 1, size - 1));
    z48POffscreen picture;
    if (data[0] % 2 ? icons.LoadMvgImage(stream, data[0] / 2) : icons.LoadCvgStream(stream)) {
        icons.RenderFitted(picture, z48POffscreen::typeMemory, {24, 24});
    }
    return 0;
}
