// Which application runs the engine. A few constants and ways of behaving depend on it.
#pragma once

#include <cstdint>

#include "Platform/Core/Platform.h"

namespace z48Platform {

enum class EEdition : uint16_t {
    Unknown = 0,
    Own = 16,       // the maker's applications
    Licensed = 32,  // those of others, who show where the map comes from
    Kvo = 48,
    Any = 255,
};

// The two halves of the application's variant word.
constexpr EEdition EditionOf(uint32_t appVariant) {
    return static_cast<EEdition>(appVariant & 0xFFFF);
}
constexpr uint32_t VariantOf(uint32_t appVariant) {
    return appVariant >> 16;
}

inline EEdition GetEdition() {
    return EditionOf(GetAppVariant());
}
inline uint32_t GetEditionVariant() {
    return VariantOf(GetAppVariant());
}

}  // namespace z48Platform
