// In place of the phone maker's encoder of log lines: two hexadecimal digits for each byte. That keeps no secret.
#pragma once

#include <cstddef>

namespace Velmor {

size_t encode_length(size_t count);
// Negative when the buffer is too small. No zero follows the digits.
int encode(const char* text, size_t count, char* buffer, size_t capacity);

}  // namespace Velmor
