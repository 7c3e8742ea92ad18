#include "Engine/JSR293/Landmarks/LMX/LmxConverter.h"
#include "Platform/Core/Platform.h"
#include "tests/fuzz/MemoryFile.h"

// A damaged list file: reading it must end, and whatever it gives must be fit for an export.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    static const bool started = z48Platform::Init();
    const MemoryFile file(data, size);
    z48ApiImpl::CLandmarkList landmarks;
    if (!started || CLmxConverter::ReadListFile(landmarks, z48PWString(file.Path().c_str()))) return 0;
    z48ApiImpl::CStringImpl document;
    CLmxConverter(nullptr).ExportToString(document, landmarks);
    return 0;
}
