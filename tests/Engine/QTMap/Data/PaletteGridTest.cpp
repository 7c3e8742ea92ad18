/*
 * Reads one small grid of palette colours in two codings, whole bytes and runs of bits, and checks
 * that damaged or shortened data yields nothing.
 */
#include "Engine/QTMap/Data/PaletteGrid.h"

#include <gtest/gtest.h>

#include "tests/support/TestPlatform.h"

namespace {

class PaletteGrid : public PlatformTest {
protected:
    static std::vector<uint32_t> Read(const std::vector<uint8_t>& bytes) {
        const std::optional<TPaletteGrid> grid = TPaletteGrid::Read(z48PByteCursor(bytes));
        return grid ? std::vector<uint32_t>(grid->cells.begin(), grid->cells.end()) : std::vector<uint32_t>();
    }
};

TEST_F(PaletteGrid, BothCodingsAndDamage) {
    // Two columns and rows, three colours.
    const std::vector<uint8_t> head = {2, 0, 2, 0, 0x30, 0, 0, 0, 1, 2, 3, 4, 5, 6, 7, 8, 9};
    const std::vector<uint32_t> cells = {0x030201, 0x090807, 0x060504, 0x030201};
    auto bytes = head;
    // Values are doubled, and an odd first byte is followed by another: 4 is colour 2, and 3, 0 is
    // 3 / 2 = 1.
    bytes.insert(bytes.end(), {0, 4, 3, 0, 0});  // the third in two bytes
    EXPECT_EQ(Read(bytes), cells);

    auto unary = head;
    unary[4] |= 1;
    unary.push_back(0b0010110);  // 0, 110, 10, 0 from the lowest bit on
    EXPECT_EQ(Read(unary), cells);

    // 6 / 2 is index 3, past the last of three.
    bytes[18] = 6;  // a fourth colour
    EXPECT_TRUE(Read(bytes).empty());
    for (size_t size = 0; size < unary.size(); ++size) {
        EXPECT_TRUE(Read({unary.begin(), unary.begin() + static_cast<ptrdiff_t>(size)}).empty()) << size;
    }
    // The run of ones passes the last colour without the 0 that ends an index.
    unary.back() = 0xFF;
    EXPECT_TRUE(Read(unary).empty());
}

}  // namespace
