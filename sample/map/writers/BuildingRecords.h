// Buildings as tiles store them. Places are in map units, heights as they are stored.
#pragma once

#include <string>
#include <vector>

#include "Platform/Geometry/Envelope.h"

inline constexpr uint32_t kHouseCategory = 1, kChurchCategory = 2;

std::string WriteShapeRecord(const std::vector<vec2i>& outline, uint32_t height, const vec2i& origin);
// A nave with a gabled roof and, at its western end, a tower with a spire.
std::string WriteChurchRecord(const recti& ground, const vec2i& origin);
