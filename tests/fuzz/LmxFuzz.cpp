#include <cstdlib>

#include "Engine/JSR293/Landmarks/LMX/LmxConverter.h"
#include "Platform/Core/Platform.h"
#include "Platform/IO/MemStream.h"

// An exchange document: what can be read of it can be written, and that can be read again.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    static const bool started = z48Platform::Init();
    z48PBinMem stream(data, static_cast<uint32_t>(size));
    CLmxLandmarkList landmarks;
    if (!started || !CLmxConverter::Parse(landmarks, stream, nullptr) || landmarks.GetCount() == 0) return 0;

    CLmxConverter converter(nullptr);
    z48ApiImpl::CStringImpl document;
    z48Api::ILandmarkList* again = nullptr;
    if (converter.ExportToString(document, landmarks) || converter.ImportFromString(again, document) ||
        again->GetCount() != landmarks.GetCount()) {
        std::abort();
    }
    again->Release();
    return 0;
}
