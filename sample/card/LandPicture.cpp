/*
 * Turns rings of map points into a square grid of pixels, and the grid into a JPEG. Paint works
 * row by row between the pairs of places that CrossRing finds. It fills only pixels that are still
 * 0, so where areas overlap the order of the calls decides. PackJpeg only reads the grid.
 */
#include "sample/card/LandPicture.h"

#include <algorithm>
#include <cmath>

#include "Platform/Image/Offscreen.h"

namespace {

constexpr uint32_t kSeaColor = 0xFFA9CBEA;
constexpr int32_t kQuality = 85;

}  // namespace

void LandPicture::Paint(const TRing& area, uint32_t colour) {
    for (uint32_t row = 0; row < kSide; ++row) {
        const std::vector<double> places = CrossRing(area, m_corner.y + (kSide - row - 0.5) * m_scale);
        for (size_t i = 0; i + 1 < places.size(); i += 2) {
            const double begin = (places[i] - m_corner.x) / m_scale;
            const double end = std::min((places[i + 1] - m_corner.x) / m_scale, double{kSide});
            // A pixel belongs to the area when its middle does: from 2.4 to 4.6 these are pixels
            // 2, 3 and 4. What reaches beyond the square is cut off on both sides.
            for (auto x = static_cast<uint32_t>(std::max(0.0, std::round(begin))); x + 0.5 < end; ++x) {
                uint32_t& pixel = m_pixels[row * kSide + x];
                if (pixel == 0) pixel = colour;
            }
        }
    }
}

std::string LandPicture::PackJpeg() const {
    z48POffscreen image(kSide, kSide, z48POffscreen::clrDepthRGB, z48POffscreen::typeMemory, z48POffscreen::clrTypeRGB,
                        1);
    for (uint32_t row = 0; row < kSide; ++row) {
        uint8_t* to = image.GetRow(static_cast<int32_t>(row));
        for (uint32_t x = 0; x < kSide; ++x) {
            const uint32_t pixel = m_pixels[row * kSide + x], colour = pixel ? pixel : kSeaColor;
            for (const int shift : {16, 8, 0}) *to++ = static_cast<uint8_t>(colour >> shift);
        }
    }
    std::string jpeg(kSide * kSide * 3, '\0');
    auto size = static_cast<uint32_t>(jpeg.size());
    return image.SaveJPEGToMemory(jpeg.data(), size, kQuality) ? jpeg.substr(0, size) : std::string();
}
