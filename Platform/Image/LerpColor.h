#pragma once

#include <cstdint>

#include "Platform/Core/Numbers.h"

// The colour at t between a (0) and b (1), each of its four bytes by itself.
constexpr uint32_t LerpColor(uint32_t a, uint32_t b, float t) {
    uint32_t color = 0;
    for (int shift = 0; shift < 32; shift += 8) {
        const auto from = static_cast<float>((a >> shift) & 0xFF), to = static_cast<float>((b >> shift) & 0xFF);
        color |= uint32_t{z48Saturate<uint8_t>(from * (1 - t) + to * t)} << shift;
    }
    return color;
}
