/*
 * Paints areas of land into a square of pixels and packs it as a JPEG. Paint may be called for one
 * area after another: the first to reach a pixel keeps it. A pixel that is still 0 becomes sea in
 * PackJpeg, so 0 cannot serve as a colour of land.
 */
#include "tests/support/card/LandPicture.h"

#include <algorithm>
#include <cmath>

#include "Platform/Offscreen.h"

namespace {

constexpr uint32_t kSea = 0xFFA9CBEA;
constexpr int32_t kQuality = 85;

}  // namespace

void LandPicture::Paint(const TRing& area, uint32_t colour) {
    for (uint32_t row = 0; row < kSide; ++row) {
        // Where the border passes the middle of the row. The land lies between the first place and the second, and so
        // on.
        const double y = m_corner.y + (kSide - row - 0.5) * m_scale;
        std::vector<double> crossings;
        for (size_t i = 0; i < area.size(); ++i) {
            const vec2i &a = area[i], &b = area[(i + 1) % area.size()];
            // An end exactly on the line counts as below it, so a corner is not counted twice.
            // Level edges drop out here, before the division by their height.
            if ((a.y > y) == (b.y > y)) continue;
            crossings.push_back((a.x + (y - a.y) * (b.x - a.x) / (b.y - a.y) - m_corner.x) / m_scale);
        }
        std::sort(crossings.begin(), crossings.end());
        for (size_t i = 0; i + 1 < crossings.size(); i += 2) {
            const double end = std::min(crossings[i + 1], double{kSide});
            // A pixel belongs to the land if its middle does: crossings at 2.3 and 5.6 fill pixels
            // 2 to 5, while one at 2.6 would start at 3.
            for (auto x = static_cast<uint32_t>(std::max(0.0, std::round(crossings[i]))); x + 0.5 < end; ++x) {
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
            const uint32_t pixel = m_pixels[row * kSide + x], colour = pixel ? pixel : kSea;
            for (const int shift : {16, 8, 0}) *to++ = static_cast<uint8_t>(colour >> shift);
        }
    }
    std::string jpeg(kSide * kSide * 3, '\0');
    // Goes in as the room in the buffer and comes back as the length of the JPEG.
    auto size = static_cast<uint32_t>(jpeg.size());
    return image.SaveJPEGToMemory(jpeg.data(), size, kQuality) ? jpeg.substr(0, size) : std::string();
}
