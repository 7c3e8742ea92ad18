// The pictures of the sample icons, drawn as icons.tsv and flags.tsv tell.
#pragma once

#include <cstdint>

#include "sample/icons/IconSketch.h"

constexpr int32_t kSampleIcons = 1219;

// On a square of 48 by 48.
IconSketch DrawSampleIcon(int32_t id);
