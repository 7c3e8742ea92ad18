// Counted texts, lines, compact integers and bits out of any bytes, from memory and through a stream.
#include "Platform/IO/BitStream.h"
#include "Platform/IO/MemStream.h"
#include "Platform/Text/DString.h"

// Uses the first byte as a choice of readers and feeds the rest to a stream and to a cursor over
// the same memory. The stream is read to its end, with one of eight kinds of read in each round.
// The cursor then decodes the bytes as compact integers, and a decoded value must not need more
// bytes than it took.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    if (size == 0) return 0;
    const uint32_t kinds = data[0];
    z48PByteCursor cursor(data + 1, size - 1);
    z48PBinMem stream(data + 1, static_cast<uint32_t>(size - 1));
    uint8_t lent[5];
    // The bit stream gets a buffer of 0 to 5 bytes, so that the input also chooses how much room
    // it has.
    z48PBitStream bits(stream, std::span(lent, kinds % 6));

    z48PAString narrow;
    z48PWString wide;
    while (!stream.IsEOF()) {
        const int64_t before = stream.Tell();
        uint32_t word = 0;
        uint16_t half = 0;
        uint8_t bytes[2];
        // The position is mixed in so that the kind of read changes along the stream. A first byte
        // of 43 gives 5, and at position 3 that becomes 5 ^ 3 = 6.
        switch ((kinds >> 3 ^ static_cast<uint32_t>(before)) % 8) {
            case 0:
                stream.Read(narrow);
                break;
            case 1:
                stream.Read(wide);
                break;
            case 2:
                stream.ReadLine(narrow);
                break;
            case 3:
                ReadCompactInt(stream, word, true);
                break;
            case 4:
                SkipCompactInt16(stream);
                break;
            case 5:
                bits.ReadCompactInt32(word, false);
                break;
            case 6:
                bits.ReadBits(bytes, 11), bits.ReadCompactInt16(half, true);
                break;
            case 7:
                bits.ReadCompactInt32(word, false), bits.Skip(word);
                break;
        }
        // A read may leave the stream where it was; without this step the loop might not end.
        if (stream.Tell() == before) stream.Skip(1);
    }

    // What a cursor decodes is encoded to no more bytes than it was read from.
    while (!cursor.AtEnd()) {
        const size_t before = cursor.Position();
        const uint32_t value = DecodeCompactInt(cursor);
        // The length is compared only after a good read, as a failed one gives no value to judge.
        if (cursor.Ok() && z48PCompactInt32Length(value) > static_cast<int32_t>(cursor.Position() - before)) {
            __builtin_trap();
        }
        z48PDecodeNumber5(cursor);
        z48PDecodeCompactInt24(cursor);
    }
    return 0;
}
