/*
 * Reads the house numbers on the two sides of a road from their packed form. The first test gives
 * records as bytes and compares both sides as short texts, the second writes the houses of the
 * sample map and reads them back.
 */
#include "Engine/MapRes/Data/HouseNumbers.h"

#include <gtest/gtest.h>

#include "sample/map/SampleMap.h"

namespace {

// Gives "O7-15" for the odd numbers from 7 to 15, with "#9" behind it if there is a pattern 9.
// UINT32_MAX means no pattern. The letters have to follow the order of the parity values, which
// serve as index.
std::string ToText(const THouseSide& side) {
    static constexpr char kParities[] = {'M', 'O', 'E'};
    if (side.IsEmpty()) return "-";
    std::string text =
        kParities[static_cast<size_t>(side.parity)] + std::to_string(side.first) + "-" + std::to_string(side.last);
    if (side.pattern != UINT32_MAX) text += "#" + std::to_string(side.pattern);
    return text;
}

// In the first case the halves of 0x34 are 3 and 4: 2 * 3 + 1 = 7 is the first number and 7 + 2 *
// 4 = 15 the last. In the second, 30 + 200 = 230. Numbers may also fall, as in E16-10.
TEST(HouseNumbers, ReadsEveryForm) {
    const struct {
        std::vector<uint8_t> record;
        std::string left, right;
    } cases[] = {
        {{0x04 | 0x40, 0x34}, "O7-15", "-"},
        {{0x0C | 0x80, 30, 200}, "M30-230", "-"},
        {{0x08 | 0x20, 5 << 2, 3 << 1}, "-", "E16-10"},
        {{0x08 | 0x40 | 0x10, 9 << 2, 0x11}, "-", "E2-4#9"},
        {{0x01 | 0x40 | 0x80, 0x01, 0x23}, "O1-5", "E2-8"},
        {{0x01 | 0x04 | 0x10 | 0x08, 1 << 2, 2 << 2, 3 << 1, 4 << 1, 4 << 1, 0}, "E14-6#1", "O9-9#2"},
        {{0x03 | 0x0C | 0x20, 0x08 | 0x30 | 0x02, 1, 2, 0x34}, "M1-4", "E12-4"},
        {{0x03 | 0x04 | 0x10 | 0x80, 0x04 | 0x10, 7 << 2, 0xE8, 3, 1, 0, 2, 0, 1, 0}, "O2001-2005", "O3-5#7"},
        {{0x03 | 0x04 | 0x10, 0x0C, 0x12, 4, 8}, "-", "-"},  // lengths in no form
        {{0x08 | 0x80, 30}, "-", "-"},                       // ends early
    };
    for (const auto& [record, left, right] : cases) {
        z48PByteCursor from(record.data(), record.size());
        const THouseNumbers numbers = ReadHouseNumbers(from);
        EXPECT_EQ(ToText(numbers.left), left);
        EXPECT_EQ(ToText(numbers.right), right);
        // Holds for the broken records too: they leave both sides empty and nothing unread.
        EXPECT_TRUE(from.AtEnd());
    }
}

TEST(HouseNumbers, ReadsTheHousesOfTheTown) {
    const auto toText = [](const SampleHouses& houses) {
        // Both returns must be a std::string, or the type of the lambda could not be deduced.
        if (houses.IsEmpty()) return std::string("-");
        const char parity = houses.mixed ? 'M' : houses.first % 2 == 1 ? 'O' : 'E';
        return parity + std::to_string(houses.first) + "-" + std::to_string(houses.last);
    };
    for (const SampleLink& link : GetSampleRegion().links) {
        if (link.left.IsEmpty() && link.right.IsEmpty()) continue;
        const std::string record = WriteHouses(link);
        z48PByteCursor from(record.data(), record.size());
        const THouseNumbers numbers = ReadHouseNumbers(from);
        EXPECT_EQ(ToText(numbers.left), toText(link.left));
        EXPECT_EQ(ToText(numbers.right), toText(link.right));
        EXPECT_TRUE(from.Ok() && from.AtEnd());
    }
}

}  // namespace
