/*
 * Turns bytes into hexadecimal or base64 text and back, and reads integers out of digits. The
 * encoders size the string first and then write into its units; both hexadecimal ones share
 * AppendHex. Bad characters do not stop the decoders. HexStringToBytes answers a string, so
 * decoded bytes behind a zero are lost there, while HexToBytesN and Base64Decode fill a span and
 * answer a count.
 */
#include "Platform/Text/TextCodec.h"

#include <algorithm>
#include <functional>
#include <numeric>

#include "Platform/Core/Numbers.h"
#include "Platform/Text/NumberText.h"

namespace {

constexpr std::string_view kBase64 = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/";

std::span<const uint8_t> BytesOf(z48PATextRef text) {
    return {reinterpret_cast<const uint8_t*>(text.data()), text.size()};
}

// Appends two digits a byte.
void AppendHex(z48PAString& text, std::span<const uint8_t> bytes, const char* digits) {
    const int32_t start = text.GetLength();
    text.Resize(z48Saturate<int32_t>(static_cast<uint64_t>(start) + uint64_t{2} * bytes.size()), digits[0]);
    char* to = text.Units().data() + start;
    for (uint8_t byte : bytes) {
        *to++ = digits[byte >> 4];
        *to++ = digits[byte & 15];
    }
}

uint32_t HexDigitOrZero(char digit) {
    return static_cast<uint32_t>(std::max(z48HexDigit(digit), 0));
}

// A character outside the alphabet yields its own code, 45 for '-'.
uint32_t Base64Value(char character) {
    const size_t value = kBase64.find(character);
    return value == kBase64.npos ? static_cast<uint8_t>(character) : static_cast<uint32_t>(value);
}

}  // namespace

z48PAString BytesToHexString(z48PATextRef bytes) {
    z48PAString text("0x");
    AppendHex(text, BytesOf(bytes), "0123456789abcdef");
    return text;
}

z48PAString HexStringToBytes(z48PATextRef text) {
    const std::string_view view = text.View();
    if (view.size() <= 2 || !(view.starts_with("0x") || view.starts_with("0X"))) return z48PAString(text);
    z48PAString bytes;
    // "0x01ab" gives 6 / 2 - 1 = 2 bytes. An odd last digit is dropped: "0x1ab" decodes "1a"
    // alone.
    const uint32_t size = static_cast<uint32_t>(view.size() / 2 - 1);
    bytes.Resize(static_cast<int32_t>(size), ' ');
    HexToBytesN({reinterpret_cast<uint8_t*>(bytes.Units().data()), size}, view.substr(2, size * 2));
    bytes.ReleaseBuffer(size);  // up to the first zero
    return bytes;
}

z48PAString BytesToHexUpper(std::span<const uint8_t> bytes) {
    z48PAString text;
    AppendHex(text, bytes, "0123456789ABCDEF");
    return text;
}

int32_t HexToBytesN(std::span<uint8_t> to, z48PATextRef digits) {
    // Set before the length is checked, so an odd number of digits leaves an empty text behind.
    if (!to.empty()) to[0] = 0;
    const std::string_view text = digits.View();
    if (text.size() % 2) return -1;
    const size_t size = std::min(text.size() / 2, to.size());
    for (size_t i = 0; i < size; ++i) {
        to[i] = static_cast<uint8_t>(HexDigitOrZero(text[2 * i]) << 4 | HexDigitOrZero(text[2 * i + 1]));
    }
    if (size < to.size()) to[size] = 0;
    return static_cast<int32_t>(size);
}

uint32_t HexStrToUInt(z48PATextRef text) {
    uint32_t value = 0;
    for (char digit : text.View()) value = value * 16 + HexDigitOrZero(digit);
    return value;
}

uint32_t DecStrToUInt(z48PATextRef text) {
    uint32_t value = 0;
    for (char digit : text.View()) {
        // "12a3" gives 123 here, but 1203 in DecStrToInt64, where the letter takes up a place.
        if (z48IsDigit(digit)) value = value * 10 + static_cast<uint32_t>(digit - '0');
    }
    return value;
}

int64_t DecStrToInt64(z48PATextRef text) {
    int64_t value = 0;
    for (char digit : text.View()) value = value * 10 + (z48IsDigit(digit) ? digit - '0' : 0);
    return value;
}

z48PAString Base64Encode(std::span<const uint8_t> bytes) {
    z48PAString text;
    text.Resize(z48Saturate<int32_t>((uint64_t{bytes.size()} + 2) / 3 * 4), '=');
    char* to = text.Units().data();
    while (!bytes.empty()) {
        const size_t count = std::min<size_t>(bytes.size(), 3);
        uint32_t group = 0;
        for (size_t i = 0; i < 3; ++i) group = group << 8 | (i < count ? bytes[i] : 0u);
        // A group of count bytes gives count + 1 characters and the rest is padding: the single
        // byte 0x41 makes the group 0x410000 and so "QQ==".
        for (size_t i = 0; i < 4; ++i) *to++ = i <= count ? kBase64[group >> (18 - 6 * i) & 63] : '=';
        bytes = bytes.subspan(count);
    }
    return text;
}

int32_t Base64Decode(std::span<uint8_t> to, z48PATextRef text) {
    std::string_view rest = text.View();
    for (int i = 0; i < 2 && rest.ends_with('='); ++i) rest.remove_suffix(1);
    // Without its padding "QQ==" has 2 characters, which hold 2 * 3 / 4 = 1 byte; the leftover
    // bits are dropped.
    const size_t size = rest.size() * 3 / 4;
    if (size > to.size()) return -1;
    for (size_t i = 0; i < size; ++i) {
        const size_t first = i * 4 / 3;  // the byte lies in this character and the next
        const size_t bit = i % 3 * 2;
        // bit is 0, 2 or 4. For "QQ", 16 << 2 | 16 >> 4 is 0x41; the cast drops what the shift
        // pushes past 8 bits. As size is rounded down, first + 1 stays inside rest.
        to[i] = static_cast<uint8_t>(Base64Value(rest[first]) << (bit + 2) | Base64Value(rest[first + 1]) >> (4 - bit));
    }
    return static_cast<int32_t>(size);
}

// No words give 0, and equal words cancel in pairs.
uint32_t XorWords32(std::span<const uint32_t> words) {
    return std::accumulate(words.begin(), words.end(), 0u, std::bit_xor<>());
}
