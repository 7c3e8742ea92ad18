// Bytes as text and back, in the forms that the engine's servers use.
#pragma once

#include <cstdint>
#include <span>

#include "Platform/Text/DString.h"

// "0x01ab". Only a text that starts so is decoded; any other comes back as it is.
z48PAString BytesToHexString(z48PATextRef bytes);
z48PAString HexStringToBytes(z48PATextRef text);

// "01AB"
z48PAString BytesToHexUpper(std::span<const uint8_t> bytes);
// Decodes the bytes that fit and answers their number, -1 for an odd number of digits. A zero follows them when there
// is room. What is no digit counts as 0.
int32_t HexToBytesN(std::span<uint8_t> to, z48PATextRef digits);

// Numbers out of identifiers such as "0x1F" or "ASBT2". They wrap.
uint32_t HexStrToUInt(z48PATextRef text);  // what is no digit counts as 0
uint32_t DecStrToUInt(z48PATextRef text);  // what is no digit is passed over
int64_t DecStrToInt64(z48PATextRef text);  // what is no digit counts as 0, so there is no sign

z48PAString Base64Encode(std::span<const uint8_t> bytes);
// Answers the number of bytes, -1 when they do not fit. Characters outside the alphabet are not refused.
int32_t Base64Decode(std::span<uint8_t> to, z48PATextRef text);

uint32_t XorWords32(std::span<const uint32_t> words);
