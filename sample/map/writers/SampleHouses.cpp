/*
 * Packs the house numbers along a link into the shortest of several forms. Each side is first
 * reduced to a start, a length, a direction and a parity, and the pair of parities then picks the
 * form. At least one side must have numbers, since with both empty the right one would still be
 * written.
 */
#include <algorithm>

#include "sample/map/SampleMap.h"

namespace {

// As records hold a side: odd and even numbers halved.
struct Side {
    uint32_t first = 0;
    uint32_t length = 0;
    uint8_t falls = 0;
    uint8_t parity = 3;  // 1 odd, 2 even, 3 mixed

    // Odd 17 down to 5 gives parity 1, first 2, length 6 and falls 1. Mixed numbers are kept
    // unhalved.
    explicit Side(const SampleHouses& houses) {
        const auto [low, high] = std::minmax(houses.first, houses.last);
        if (!houses.mixed) parity = low % 2 == 1 ? 1 : 2;
        first = static_cast<uint32_t>(houses.mixed ? low : low / 2);
        length = static_cast<uint32_t>(houses.mixed ? high - low : (high - low) / 2);
        falls = houses.first > houses.last;
    }
};

std::string WriteOneSide(const Side& side) {
    const auto flags = static_cast<uint8_t>(side.parity << 2 | side.falls << 5);
    return ByteWriter().Write<uint8_t>(flags).WriteCompact(side.first).WriteCompact16(side.length).bytes;
}

}  // namespace

std::string WriteHouses(const SampleLink& link) {
    if (link.left.IsEmpty() || link.right.IsEmpty()) {
        return WriteOneSide(Side(link.left.IsEmpty() ? link.right : link.left));
    }
    const Side left(link.left), right(link.right);
    const bool areSmall = std::max({left.first, right.first, left.length, right.length}) < 16;
    const auto nibbles = [](uint32_t a, uint32_t b) { return static_cast<uint8_t>(a << 4 | b); };
    ByteWriter to;
    // Only 1 and 2 add up to 3 here, since mixed is 3 by itself.
    if (left.parity + right.parity == 3) {
        // One odd and one even.
        to.Write<uint8_t>(static_cast<uint8_t>(1 | (left.parity == 2) << 2 | left.falls << 4 | right.falls << 5 |
                                               (areSmall ? 0xC0 : 0)));
        // With all four values below 16, two bytes do: starts 2 and 3 become 0x23, the left side
        // in the upper half.
        if (areSmall) {
            return to.Write<uint8_t>(nibbles(left.first, right.first))
                .Write<uint8_t>(nibbles(left.length, right.length))
                .bytes;
        }
        to.WriteCompact16(left.first).WriteCompact16(right.first);
        return to.WriteCompact16(left.length).WriteCompact16(right.length).bytes;
    }
    // Same parity on both sides, or a mixed side, takes the wide form with 16 bits a value.
    to.Write<uint8_t>(static_cast<uint8_t>(3 | left.parity << 2 | right.parity << 4));
    to.Write<uint8_t>(static_cast<uint8_t>(left.falls | right.falls << 1 | 1 << 2 | 1 << 4));
    for (const uint32_t value : {left.first, right.first, left.length, right.length}) {
        to.Write<uint16_t>(static_cast<uint16_t>(value));
    }
    return to.bytes;
}
