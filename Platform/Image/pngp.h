// PNG images into offscreens and back.
//
// A depth of 0 takes what the image has: 8 bits for a palette, 24 for colours and greys, 32 with alpha. Images with
// less than 8 bits a sample are refused. The colour type and the alignment are those of a memory offscreen.
#pragma once

#include <cstdint>

#include "Platform/Image/Offscreen.h"
#include "Platform/Text/TextRef.h"

namespace z48Platform {

// A failure leaves the offscreen empty.
bool PngLoadFromFile(z48PWTextRef path, z48POffscreen& offscreen, z48POffscreen::PTypes kind, int32_t depth,
                     z48POffscreen::PColorTypes type, int32_t alignment);
bool PngLoadFromMemory(const void* data, uint32_t size, z48POffscreen& offscreen, z48POffscreen::PTypes kind,
                       int32_t depth, z48POffscreen::PColorTypes type, int32_t alignment);

bool PngSaveToFile(z48PWTextRef path, const z48POffscreen& offscreen);
// The size is the buffer's and becomes what was written.
bool PngSaveToMemory(void* buffer, uint32_t& size, const z48POffscreen& offscreen);

}  // namespace z48Platform
