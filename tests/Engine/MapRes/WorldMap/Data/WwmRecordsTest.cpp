/*
 * Tests the decoding of packed numbers and of area records from plain bytes. The first test fixes
 * the value and the length of each number format; the second builds records whose points are such
 * numbers, counted from the south-west corner of their square.
 */
#include "Engine/MapRes/WorldMap/Data/WwmRecords.h"

#include <gtest/gtest.h>

#include "Platform/IO/CompactInt.h"

namespace {

using Bytes = std::vector<uint8_t>;
using Points = std::vector<vec2i>;

constexpr TWwmSquare kSquare = {{1000, 2000}, 100, 6};

}  // namespace

TEST(WwmRecords, NumbersTellTheirLength) {
    // Kind 0 is one plain byte. In kind 1 a set lowest bit means a single byte: 0x05 gives 5 >> 1
    // = 2, while 0x04, 0x01 gives 0x104 >> 1 = 130.
    const auto decode = [](uint32_t kind) {
        return [kind](z48PByteCursor& from) { return DecodePackedUInt(from, kind); };
    };
    // ReadPackedInt has the number of further bytes in bits 0 and 1, the sign in bit 2 and the
    // magnitude above: 0x0C is -1, and 0x04 is a negative zero.
    const struct {
        std::function<int64_t(z48PByteCursor&)> read;
        Bytes bytes;
        int64_t value;
        size_t length;
    } cases[] = {
        {decode(0), {0xFF, 1}, 255, 1},
        {decode(1), {0x05, 1}, 2, 1},
        {decode(1), {0x04, 1}, 130, 2},
        {decode(2), {0x05, 0}, 1, 1},
        {decode(2), {0x04, 0, 0, 1}, 0x400001, 4},
        {DecodeCompactInt, {0x05, 0}, 1, 2},  // the same byte, another length
        {ReadPackedInt, {0x04}, 0, 1},
        {ReadPackedInt, {0x0C}, -1, 1},
        {ReadPackedInt, {0xFF, 0xFF, 0xFF, 0xFF}, -0x1FFFFFFF, 4},
    };
    for (const auto& test : cases) {
        z48PByteCursor from(test.bytes);
        EXPECT_EQ(test.read(from), test.value);
        EXPECT_TRUE(from.Ok() && from.Position() == test.length) << test.value;
        // With one byte too few the cursor must tell the failure, whatever value the read returns.
        z48PByteCursor cut(test.bytes.data(), test.length - 1);
        test.read(cut);
        EXPECT_FALSE(cut.Ok()) << test.value;
    }
}

TEST(WwmRecords, AreasBeginWithCornersOfTheirSquare) {
    const vec2i southWest(1000, 2000), southEast(1100, 2000), northEast(1100, 2100), northWest(1000, 2100);
    const vec2i inside(1007, 2009);  // stored as the numbers 7 and 9
    // The count includes the closing point, which isn't stored, and corners run anticlockwise. In
    // the last case the label comes first, 8 and 12 for 1 and -1, then the first point, then the
    // step (1, 1) to the next.
    const struct {
        uint8_t code;
        uint32_t count;
        Bytes rest;
        Points points;
    } cases[] = {
        {0x00, 0, {}, {southWest, southEast, northEast, northWest, southWest}},
        {0x06, 4, {28, 36}, {southEast, northEast, inside, southEast}},
        {0x05, 3, {28, 36}, {southEast, inside, southEast}},
        {0x0C, 5, {}, {northEast, northWest, southWest, southEast, northEast}},
        {0x10, 5, {}, {southWest, southEast, northEast, northWest, southWest}},
        {0x80, 3, {8, 12, 28, 36, 8, 8}, {inside, inside + vec2i(1, 1), inside}},  // a label and no corner
    };
    CWwmRecords records;
    CZ48WWmInfo::TAreaRecord area;
    for (const auto& test : cases) {
        Bytes bytes = {static_cast<uint8_t>(test.count << 4 | 4), test.code};
        // A count of zero is the whole record and stands for the full square.
        if (test.count == 0) bytes = {0};
        bytes.insert(bytes.end(), test.rest.begin(), test.rest.end());
        z48PByteCursor from(bytes);
        ASSERT_TRUE(records.DecodeArea(from, kSquare, {}, area)) << int{test.code};
        EXPECT_EQ(Points(area.points.begin(), area.points.end()), test.points) << int{test.code};
        EXPECT_TRUE(from.AtEnd());
        EXPECT_EQ(area.label, test.code == 0x80 ? vec2i(1, -1) : vec2i());
    }
}
