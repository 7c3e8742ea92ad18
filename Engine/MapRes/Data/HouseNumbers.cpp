#include "Engine/MapRes/Data/HouseNumbers.h"

#include "Platform/IO/CompactInt.h"

namespace {

// Two numbers, in the form that suits the larger one.
struct TPair {
    uint32_t first = 0;
    uint32_t second = 0;
};

TPair ReadNibbles(z48PByteCursor& from) {
    const uint8_t byte = from.Read<uint8_t>();
    return {static_cast<uint32_t>(byte >> 4), byte & 0xFu};
}

template <class T>
TPair ReadPair(z48PByteCursor& from) {
    const T first = from.Read<T>();
    return {first, from.Read<T>()};
}

template <auto Decode>
TPair DecodePair(z48PByteCursor& from) {
    const uint32_t first = Decode(from);
    return {first, Decode(from)};
}

TPair ReadSized(z48PByteCursor& from, uint32_t size) {
    switch (size & 3) {
        case 0:
            return DecodePair<DecodeCompactInt>(from);
        case 1:
            return ReadPair<uint16_t>(from);
        case 2:
            return ReadPair<uint8_t>(from);
        default:
            return ReadNibbles(from);
    }
}

// Odd and even numbers are stored halved.
THouseSide MakeSide(uint32_t first, uint32_t length, bool falls, EHouseParity parity, uint32_t pattern) {
    const auto number = [&](uint32_t stored) {
        if (parity == EHouseParity::Mixed) return static_cast<int32_t>(stored);
        return static_cast<int32_t>(2 * stored + (parity == EHouseParity::Odd ? 1 : 0));
    };
    const uint32_t last = first + length;
    return {number(falls ? last : first), number(falls ? first : last), parity, pattern};
}

EHouseParity GetParity(uint32_t code) {
    return code == 1 ? EHouseParity::Odd : code == 2 ? EHouseParity::Even : EHouseParity::Mixed;
}

uint32_t ReadPattern(z48PByteCursor& from, bool isThere) {
    return isThere ? DecodeCompactInt(from) : UINT32_MAX;
}

THouseNumbers ReadOneSide(z48PByteCursor& from, uint8_t flags) {
    const uint32_t pattern = ReadPattern(from, flags & 0x10);
    TPair range;
    if (flags & 0x40) {
        range = ReadNibbles(from);
    } else if (flags & 0x80) {
        range = ReadPair<uint8_t>(from);
    } else {
        range.first = DecodeCompactInt(from);
        range.second = z48PDecodeCompactInt16(from);
    }
    const THouseSide side = MakeSide(range.first, range.second, flags & 0x20, GetParity(flags >> 2 & 3), pattern);
    return flags & 4 ? THouseNumbers{side, {}} : THouseNumbers{{}, side};
}

// One side odd and the other even.
THouseNumbers ReadUsualSides(z48PByteCursor& from, uint8_t flags) {
    const uint32_t leftPattern = ReadPattern(from, flags & 8);
    const uint32_t rightPattern = ReadPattern(from, flags & 8);
    const TPair firsts = flags & 0x40 ? ReadNibbles(from) : DecodePair<z48PDecodeCompactInt16>(from);
    const TPair lengths = flags & 0x80 ? ReadNibbles(from) : DecodePair<z48PDecodeCompactInt16>(from);
    const bool leftEven = flags & 4;
    return {MakeSide(firsts.first, lengths.first, flags & 0x10, leftEven ? EHouseParity::Even : EHouseParity::Odd,
                     leftPattern),
            MakeSide(firsts.second, lengths.second, flags & 0x20, leftEven ? EHouseParity::Odd : EHouseParity::Even,
                     rightPattern)};
}

THouseNumbers ReadAnySides(z48PByteCursor& from, uint8_t flags) {
    const uint8_t more = from.Read<uint8_t>();
    const uint32_t leftPattern = ReadPattern(from, flags & 0x40);
    const uint32_t rightPattern = ReadPattern(from, flags & 0x80);
    const TPair firsts = ReadSized(from, more >> 2);
    if ((more >> 4 & 3) == 0) from.Fail();  // lengths have no such form
    const TPair lengths = ReadSized(from, more >> 4);
    return {MakeSide(firsts.first, lengths.first, more & 1, GetParity(flags >> 2 & 3), leftPattern),
            MakeSide(firsts.second, lengths.second, more & 2, GetParity(flags >> 4 & 3), rightPattern)};
}

}  // namespace

THouseNumbers ReadHouseNumbers(z48PByteCursor& from) {
    const uint8_t flags = from.Read<uint8_t>();
    const THouseNumbers numbers = !(flags & 1)   ? ReadOneSide(from, flags)
                                  : !(flags & 2) ? ReadUsualSides(from, flags)
                                                 : ReadAnySides(from, flags);
    return from.Ok() ? numbers : THouseNumbers();
}
