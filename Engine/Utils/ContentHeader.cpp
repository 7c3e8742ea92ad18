/*
 * Decodes the 64 bytes in front of delivered content: signature, then checksum, then the fields in
 * file order, so that foreign data counts as Unknown and only bytes with the signature can be
 * Damaged.
 */
#include "Engine/Utils/ContentHeader.h"

#include <algorithm>

#include "Platform/IO/ByteCursor.h"

TContentHeader::EForm TContentHeader::Read(std::span<const uint8_t, kSize> bytes) {
    *this = {};
    if (!std::equal(kSignature.begin(), kSignature.end(), bytes.begin())) return EForm::Unknown;
    // The last byte makes it so.
    uint8_t check = 0;
    for (const uint8_t byte : bytes) check ^= byte;
    if (check != 0) return EForm::Damaged;

    z48PByteCursor from(bytes.subspan(kSignature.size()));
    type = from.Read<int32_t>();
    id = from.Read<int32_t>();
    zoneId = from.Read<int32_t>();
    from.Skip(4);
    major = from.Read<uint16_t>();
    minor = from.Read<uint16_t>();
    enciphered = from.Read<uint32_t>() & 1;
    contentSize = from.Read<int64_t>();
    constexpr int64_t kMostContent = int64_t{1} << 40;
    // The upper bound also keeps GetEnd from overflowing when it adds the header.
    return contentSize >= 0 && contentSize <= kMostContent ? EForm::Valid : EForm::Damaged;
}
