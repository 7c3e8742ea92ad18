/*
 * Decodes one node record from a byte cursor into TNodeAllData. The low bits of the numbers
 * announce which optional fields follow, so each read depends on those before it and their order
 * must stay. Entries of names that the record does not fill end up as UINT32_MAX.
 */
#include "SearchSys/src/Common/NodeRecord.h"

#include "Platform/IO/CompactInt.h"

namespace {

// A correction of the position: its sign stands in the lowest bit.
int32_t ReadOffset(z48PByteCursor& from) {
    // Byte 7 gives -3 and byte 6 gives 3.
    const uint8_t byte = from.Read<uint8_t>();
    return byte & 1 ? -(byte >> 1) : byte >> 1;
}

}  // namespace

TNodeAllData ReadNodeRecord(z48PByteCursor& from, uint8_t type, const vec2i& origin) {
    TNodeAllData node;
    node.type = type;
    const bool isPoi = LocationKind::IsPoi(type);
    const uint32_t x = z48PDecodeCompactInt16(from), y = z48PDecodeCompactInt16(from);
    node.position = origin + vec2i(static_cast<int32_t>(x >> 1), static_cast<int32_t>(y >> 1));
    constexpr uint8_t kUsualCategory = 6;
    if (x & 1) {
        node.category = from.Read<uint8_t>();
        node.tellsCategory = true;
    } else if (isPoi && y & 1) {
        node.category = kUsualCategory;
    }
    if (y & 1) node.subCategory = from.Read<uint8_t>();

    const uint32_t name = DecodeCompactInt(from);
    node.nameCount = static_cast<uint8_t>((name & 3) + 1);
    node.names[0] = name >> 2;
    for (uint32_t i = 1; i < node.nameCount; ++i) {
        // Names beyond the array are still decoded, or the cursor would stand on the wrong field
        // afterwards.
        const uint32_t other = DecodeCompactInt(from);
        if (i < node.names.size()) node.names[i] = other;
    }
    if (type == LocationKind::kNumberedStreet) node.nameCount = 0;
    node.nameCount = std::min<uint8_t>(node.nameCount, static_cast<uint8_t>(node.names.size()));
    for (size_t i = node.nameCount; i < node.names.size(); ++i) node.names[i] = UINT32_MAX;

    const uint32_t value = z48PDecodeCompactInt16(from);
    // For a point of interest, 22 means 5 with a correction (bit 1) and without an extra value
    // (bit 0).
    node.adminPosition = isPoi ? value >> 2 : value;
    if (isPoi && value & 2) {
        node.position.x += ReadOffset(from);
        node.position.y -= ReadOffset(from);  // it leads north
    }
    if (isPoi && value & 1) node.extra = z48PDecodeCompactInt16(from);
    return node;
}
