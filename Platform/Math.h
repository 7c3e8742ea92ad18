// Scalar mathematics over the number types int32_t, float and double.
#pragma once

#include <bit>
#include <cstdint>

template <class T>
class z48PMath {
public:
    // About 1 / sqrt(x), good to five digits. Finite for 0, so that 0 * InvSqrt(0) is 0.
    static constexpr float InvSqrt(float x) {
        const float half = 0.5f * x;
        float y = std::bit_cast<float>(0x5F3759DF - (std::bit_cast<int32_t>(x) >> 1));
        y *= 1.5f - half * y * y;
        y *= 1.5f - half * y * y;
        return y;
    }
};
