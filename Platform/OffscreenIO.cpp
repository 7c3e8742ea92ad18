/*
 * Connects the offscreen's load and save methods to the image formats. PNG from a path goes to the
 * platform's loader; the other methods leave their parameters unnamed and consist of
 * Z48_UNBUILT(false) alone.
 */
#include "Platform/Offscreen.h"
#include "Platform/Unbuilt.h"
#include "Platform/pngp.h"

bool z48POffscreen::LoadBMP(z48PWTextRef, PTypes, PColorDepth, PColorTypes, int32_t) {
    Z48_UNBUILT(false);
}
bool z48POffscreen::LoadGIF(z48PWTextRef, PTypes, PColorDepth, PColorTypes, int32_t) {
    Z48_UNBUILT(false);
}
bool z48POffscreen::LoadJPEG(z48PWTextRef, PTypes, PColorDepth, PColorTypes, int32_t) {
    Z48_UNBUILT(false);
}
bool z48POffscreen::LoadPNG(z48PWTextRef path, PTypes kind, PColorDepth depth, PColorTypes type, int32_t alignment) {
    // The offscreen passes itself as the target, and the loader's answer goes back to the caller
    // unchanged.
    return z48Platform::PngLoadFromFile(path, *this, kind, depth, type, alignment);
}
bool z48POffscreen::LoadTGA(z48PWTextRef, PTypes, PColorDepth, PColorTypes, int32_t) {
    Z48_UNBUILT(false);
}
bool z48POffscreen::LoadBMPFromStream(z48PStream&, PTypes, PColorDepth, PColorTypes, int32_t) {
    Z48_UNBUILT(false);
}
bool z48POffscreen::LoadJPEGFromStream(z48PStream&, PTypes, PColorDepth, PColorTypes, int32_t) {
    Z48_UNBUILT(false);
}
bool z48POffscreen::SaveJPEG(z48PWTextRef, int32_t) const {
    Z48_UNBUILT(false);
}
