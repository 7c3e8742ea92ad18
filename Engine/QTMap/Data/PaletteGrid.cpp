/*
 * Decodes a grid of palette indexes into one 24-bit colour for each cell. Width, height and a form
 * word come first, then the palette, then the indexes, either as runs of 1 bits or as numbers of
 * one or two bytes. The cell count is checked before memory is taken and each index before it is
 * looked up, so damaged bytes give no grid.
 */
#include "Engine/QTMap/Data/PaletteGrid.h"

namespace {

constexpr size_t kColourBytes = 3;

// So many 1 bits before a 0 bit, from the lowest bit of each byte on.
class CUnaryCodes {
public:
    explicit CUnaryCodes(z48PByteCursor& from) : m_from(from) {}

    // From the byte 0b00001011 come 2, then 1, then three times 0.
    uint32_t Next() {
        uint32_t value = 0;
        while (ReadBit() && m_from.Ok()) ++value;
        return value;
    }

private:
    bool ReadBit() {
        if (m_left == 0) {
            m_byte = m_from.Read<uint8_t>();
            m_left = 8;
        }
        --m_left;
        const bool bit = m_byte & 1;
        m_byte >>= 1;
        return bit;
    }

    z48PByteCursor& m_from;
    uint8_t m_byte = 0;
    int32_t m_left = 0;  // bits of it
};

// A byte, or two when the lowest bit is set.
uint32_t ReadIndex(z48PByteCursor& from) {
    const uint32_t low = from.Read<uint8_t>();
    // The bytes 0x05 0x01 give 0x0105 >> 1 = 130.
    return (low & 1 ? low | uint32_t{from.Read<uint8_t>()} << 8 : low) >> 1;
}

}  // namespace

std::optional<TPaletteGrid> TPaletteGrid::Read(z48PByteCursor from) {
    TPaletteGrid grid;
    grid.width = from.Read<uint16_t>();
    grid.height = from.Read<uint16_t>();
    const auto form = from.Read<uint32_t>();
    const bool isUnary = form & 1;
    const uint32_t colourCount = form >> 4;
    const std::span<const uint8_t> palette = from.ReadBytes(uint64_t{colourCount} * kColourBytes);

    const uint64_t count = uint64_t{grid.width} * grid.height;
    // A cell takes at least one bit or one byte.
    const uint64_t mostCells = uint64_t{from.Remaining()} * (isUnary ? 8 : 1);
    if (!from.Ok() || count > mostCells || !z48std::TryResize(grid.cells, count)) return std::nullopt;
    CUnaryCodes codes(from);
    for (uint32_t& cell : grid.cells) {
        const uint32_t index = isUnary ? codes.Next() : ReadIndex(from);
        if (!from.Ok() || index >= colourCount) return std::nullopt;
        const uint8_t* const colour = &palette[index * kColourBytes];
        cell = colour[0] | uint32_t{colour[1]} << 8 | uint32_t{colour[2]} << 16;
    }
    return grid;
}
