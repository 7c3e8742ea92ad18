#include "host/LogEncoder.h"

#include <cstdint>

namespace Velmor {

size_t encode_length(size_t count) {
    return 2 * count;
}

int encode(const char* text, size_t count, char* buffer, size_t capacity) {
    static constexpr char kDigits[] = "0123456789abcdef";
    if (capacity < encode_length(count)) return -1;
    for (size_t i = 0; i < count; ++i) {
        const auto byte = static_cast<uint8_t>(text[i]);
        *buffer++ = kDigits[byte >> 4];
        *buffer++ = kDigits[byte & 0xF];
    }
    return 0;
}

}  // namespace Velmor
