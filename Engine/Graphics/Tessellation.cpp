#include "Engine/Graphics/Tessellation.h"

#include "Platform/Unbuilt.h"

bool CTessellator::Triangulate(std::span<const vec2i>, z48std::vector<uint16_t>&) {
    Z48_UNBUILT(false);
}
