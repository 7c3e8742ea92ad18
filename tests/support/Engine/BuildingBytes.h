// The buildings of a tile, in memory.
#pragma once

#include <algorithm>

#include "Engine/MapRes/Buildings/BuildingModel.h"

// Serves reads from a span it does not own, so the tile's bytes must outlive it. A read at the end
// is cut short: offset 8 of 10 bytes with room for 4 gives 2, and an offset behind the end gives
// 0.
struct BuildingBytes final : IBuildingBytes {
    explicit BuildingBytes(std::span<const uint8_t> ofTile) : bytes(ofTile) {}

    std::optional<size_t> Read(uint64_t offset, std::span<uint8_t> to) const override {
        const auto rest = bytes.subspan(std::min<uint64_t>(offset, bytes.size()));
        const size_t count = std::min(rest.size(), to.size());
        std::copy_n(rest.begin(), count, to.begin());
        return count;
    }

    std::span<const uint8_t> bytes;
};
