/*
 * Decodes the input as a location message and encodes the result into the same text, which then
 * has to pass both steps once more. An input that is refused at first is fine; a later failure
 * aborts.
 */
#include <cstdlib>
#include <cstring>
#include <string>

#include "Engine/ApiImpl/DmSmsImpl.h"
#include "Engine/ApiImpl/Values/LandmarkImpl.h"
#include "Platform/Core/Platform.h"

// A text message in UTF-16. One that is accepted gives places on the earth, which can be sent on.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    static const bool started = z48Platform::Init();
    if (!started || size < 2) return 0;
    // An odd last byte is dropped: 5 bytes give 2 units.
    std::u16string units(size / 2, 0);
    std::memcpy(units.data(), data, units.size() * 2);

    z48ApiImpl::CDmSmsImpl codec;
    z48ApiImpl::CStringImpl text(units), route, provider, extra;
    // The second round reads what serialize wrote in the first.
    for (const bool isOurs : {false, true}) {
        z48Api::ILandmarkList* places = nullptr;
        const bool isRead = codec.deserialize(places, route, provider, extra, text) == z48Api::KNoError;
        const bool isWritten = isRead && codec.serialize(text, *places, route, provider, extra) == z48Api::KNoError;
        places->Release();
        if (!isRead && !isOurs) break;
        if (!isWritten) std::abort();
    }
    return 0;
}
