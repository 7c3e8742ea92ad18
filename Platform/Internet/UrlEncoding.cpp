/*
 * Converts between plain and percent-encoded text. The span functions stop where room or valid
 * input ends and say how far they came; the string functions give them a buffer for the worst case
 * and treat an incomplete conversion as failure.
 */
#include "Platform/Internet/UrlEncoding.h"

#include <algorithm>

#include "Platform/Core/Assert.h"
#include "Platform/Text/DString.h"
#include "Platform/Text/NumberText.h"

namespace {

// Copies the bytes that pass the test and escapes the others, as far as there is room.
template <class Test>
z48PUrlProgress Escape(std::span<char> to, std::string_view from, const char* digits, Test passes) {
    z48PUrlProgress progress;
    for (char character : from) {
        // A char above 0x7F may be negative, which would index outside the digits.
        const uint8_t byte = static_cast<uint8_t>(character);
        // The high half comes first: 0xE4 becomes "%E4".
        const char escaped[] = {'%', digits[byte >> 4], digits[byte & 15]};
        const std::string_view output = passes(byte) ? std::string_view(&character, 1) : std::string_view(escaped, 3);
        // An escape is written whole or not at all, so with two bytes left the output ends before
        // it.
        if (to.size() - progress.written < output.size()) break;
        std::copy(output.begin(), output.end(), to.begin() + static_cast<ptrdiff_t>(progress.written));
        progress.written += output.size();
        ++progress.consumed;
    }
    return progress;
}

// The output has at most growth bytes for each of the input.
template <class Conversion>
bool Convert(z48PATextRef from, z48PAString& to, size_t growth, Conversion convert) {
    // The result is built apart from the target, so the source may refer to the target's own text.
    z48PAString result;
    // Encoding "a b" reserves 9 bytes, writes "a%20b" and is cut to 5.
    result.Resize(static_cast<int32_t>(from.size() * growth), ' ');
    const z48PUrlProgress progress = convert(result.Units(), from.View());
    const bool isComplete = progress.consumed == from.size();
    result.ReleaseBuffer(isComplete ? static_cast<uint32_t>(progress.written) : 0);
    to = std::move(result);
    return isComplete;
}

}  // namespace

z48PUrlProgress UrlEncode(std::span<char> to, std::string_view from) {
    // A '+' must be escaped because UrlDecode would turn it into a blank.
    return Escape(to, from, "0123456789ABCDEF",
                  [](uint8_t byte) { return byte > ' ' && byte < 0x7F && byte != '%' && byte != '+'; });
}

z48PUrlProgress UrlDecode(std::span<char> to, std::string_view from) {
    z48PUrlProgress progress;
    while (progress.consumed < from.size() && progress.written < to.size()) {
        const std::string_view rest = from.substr(progress.consumed);
        char character = rest[0] == '+' ? ' ' : rest[0];
        size_t length = 1;
        if (character == '%') {
            // Both digits must be there: a "%4" at the end stops the conversion, with consumed
            // still at the '%'.
            const int high = rest.size() > 2 ? z48HexDigit(rest[1]) : -1,
                      low = rest.size() > 2 ? z48HexDigit(rest[2]) : -1;
            if (!Z48_ASSERT_AS(high >= 0 && low >= 0, "false")) break;
            character = static_cast<char>(high << 4 | low);
            length = 3;
        }
        to[progress.written++] = character;
        progress.consumed += length;
    }
    return progress;
}

bool UrlEncodeString(z48PATextRef from, z48PAString& to) {
    return Convert(from, to, 3, UrlEncode);
}

bool UrlDecodeString(z48PATextRef from, z48PAString& to) {
    return Convert(from, to, 1, UrlDecode);
}

z48PAString UrlEscapeA(z48PATextRef from) {
    z48PAString result;
    // Three bytes of room for each of the input always suffice, so the answer of Convert needs no
    // check.
    Convert(from, result, 3, [](std::span<char> to, std::string_view text) {
        return Escape(to, text, "0123456789abcdef", [](uint8_t byte) {
            // Setting this bit folds capitals onto small letters: 0x41 becomes 0x61.
            const uint8_t letter = byte | 0x20;
            return z48IsDigit(byte) || (letter >= 'a' && letter <= 'z');
        });
    });
    return result;
}
