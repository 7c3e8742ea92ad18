// Pixels as numbers, for what is done to an offscreen pixel by pixel. The first byte of a pixel is the lowest one.
#pragma once

#include <cstdint>
#include <cstring>

namespace z48PPixels {

constexpr uint32_t kColorBytes = 0xFFFFFF;  // without alpha

template <int Bytes>
uint32_t Load(const uint8_t* at) {
    uint32_t pixel = 0;
    std::memcpy(&pixel, at, Bytes);
    return pixel;
}
template <int Bytes>
void Store(uint8_t* at, uint32_t pixel) {
    std::memcpy(at, &pixel, Bytes);
}

constexpr uint32_t SwapRedBlue(uint32_t pixel) {
    return (pixel & 0xFF00FF00) | (pixel & 0xFF) << 16 | (pixel >> 16 & 0xFF);
}

// 16-bit pixels have 5, 6 and 5 bits. As bytes their low bits are 0.
constexpr uint32_t Widen(uint32_t word) {
    return (word & 0x001F) << 3 | (word & 0x07E0) << 5 | (word & 0xF800) << 8;
}
constexpr uint32_t Narrow(uint32_t pixel) {
    return (pixel >> 3 & 0x001F) | (pixel >> 5 & 0x07E0) | (pixel >> 8 & 0xF800);
}

// Each byte is (a * weightA + b * weightB) / 256. The weights are 256 together, at most.
constexpr uint32_t Mix(uint32_t a, uint32_t weightA, uint32_t b, uint32_t weightB) {
    constexpr uint32_t kEven = 0x00FF00FF;
    const uint32_t even = (a & kEven) * weightA + (b & kEven) * weightB;
    const uint32_t odd = (a >> 8 & kEven) * weightA + (b >> 8 & kEven) * weightB;
    return (even >> 8 & kEven) | (odd & ~kEven);
}
// The weight, up to 256, is that of a.
constexpr uint32_t Mix(uint32_t a, uint32_t b, uint32_t weight) {
    return Mix(a, weight, b, 256 - weight);
}

}  // namespace z48PPixels
