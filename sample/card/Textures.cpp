// Globe and sky, and the pictures of pins.
#include <algorithm>
#include <array>
#include <cmath>
#include <filesystem>
#include <functional>
#include <vector>

#include "Engine/MapRes/WorldMap/Data/WwmFormat.h"
#include "Engine/MapRes/WorldMap/Data/Z48WwmReader.h"
#include "Platform/Geometry/MapUnits.h"
#include "Platform/Image/pngp.h"
#include "Platform/Text/DString.h"
#include "sample/card/RingCutter.h"
#include "sample/card/SampleCard.h"

namespace {

using TColor = std::array<double, 4>;  // red, green, blue, alpha: 0 to 1
// Of a place in the picture, both from 0 to 1.
using TPicture = std::function<TColor(double x, double y)>;

constexpr TColor kPureWhite = {1, 1, 1, 1};

TColor Mix(const TColor& a, const TColor& b, double share) {
    share = std::clamp(share, 0.0, 1.0);
    TColor color;
    for (size_t i = 0; i < color.size(); ++i) color[i] = a[i] + (b[i] - a[i]) * share;
    return color;
}

int ToByte(double value) {
    return static_cast<int>(std::lround(std::clamp(value, 0.0, 1.0) * 255));
}

bool WritePng(const std::string& path, int width, int height, bool hasAlpha, const TPicture& picture) {
    const auto depth = hasAlpha ? z48POffscreen::clrDepthRGBA : z48POffscreen::clrDepthRGB;
    z48POffscreen image(width, height, depth, z48POffscreen::typeMemory, z48POffscreen::clrTypeRGB, 1);
    for (int y = 0; y < height; ++y) {
        uint8_t* pixel = image.GetRow(y);
        for (int x = 0; x < width; ++x) {
            const TColor color = picture((x + 0.5) / width, (y + 0.5) / height);
            for (int channel = 0; channel < depth / 8; ++channel)
                *pixel++ = static_cast<uint8_t>(ToByte(color[channel]));
        }
    }
    return z48Platform::PngSaveToFile(z48PWString(z48PATextRef(path)), image);
}

// Four by four pixels in the ETC1 format: one colour in 5 bits a channel, and for each pixel how much lighter or darker
// it is.
std::string PackBlock(const std::array<TColor, 16>& pixels) {
    static constexpr int kShades[] = {2, 8, -2, -8};  // the first line of the format's table
    TColor mean = {};
    for (const TColor& pixel : pixels) {
        for (size_t i = 0; i < 3; ++i) mean[i] += pixel[i] / 16;
    }
    std::string block;
    int base = 0;  // the sum of the channels, 0 to 765
    for (size_t i = 0; i < 3; ++i) {
        const int level = static_cast<int>(std::lround(mean[i] * 31));
        block += static_cast<char>(level << 3);
        base += level << 3 | level >> 2;
    }
    block += '\2';  // the second half of the block has the same colour

    uint32_t shades = 0;
    for (size_t i = 0; i < 16; ++i) {
        const double wanted = (ToByte(pixels[i][0]) + ToByte(pixels[i][1]) + ToByte(pixels[i][2]) - base) / 3.0;
        uint32_t best = 0;
        for (uint32_t shade = 1; shade < 4; ++shade) {
            if (std::abs(kShades[shade] - wanted) < std::abs(kShades[best] - wanted)) best = shade;
        }
        shades |= (best >> 1) << (16 + i) | (best & 1) << i;
    }
    for (int shift = 24; shift >= 0; shift -= 8) block += static_cast<char>(shades >> shift);
    return block;
}

// A texture as graphics devices take it, with the header of its file format.
bool WriteCompressed(const std::string& path, uint32_t width, uint32_t height, const TPicture& picture) {
    constexpr uint32_t kHeaderSize = 52;
    constexpr uint32_t kEtc1 = 54;
    constexpr uint32_t kSurfaces = 1;
    const uint32_t header[] = {kHeaderSize, height, width, 0, kEtc1,      width * height / 2, 4,
                               0,           0,      0,     0, 0x21525650, kSurfaces};
    static_assert(sizeof header == kHeaderSize);
    std::string bytes(reinterpret_cast<const char*>(header), sizeof header);
    for (uint32_t y = 0; y < height; y += 4) {
        for (uint32_t x = 0; x < width; x += 4) {
            std::array<TColor, 16> pixels;  // column by column
            for (uint32_t i = 0; i < 16; ++i)
                pixels[i] = picture((x + i / 4 + 0.5) / width, (y + i % 4 + 0.5) / height);
            bytes += PackBlock(pixels);
        }
    }
    return WriteCardFile(path, bytes);
}

// The earth as from far above, after the world map. Longitudes run from the left to the right, north is up.
class Earth {
public:
    static constexpr int kWidth = 1024;
    static constexpr int kHeight = 512;

    bool Read(const std::string& worldMap) {
        constexpr uint32_t kLevel = 1;
        CZ48WwmReader reader;
        if (!reader.Open(z48PWString(z48PATextRef(worldMap)))) return false;
        for (uint32_t square = 0; square < reader.GetHeader().squareCount[kLevel]; ++square) {
            const auto paint = [this](const CZ48WWmInfo::TAreaRecord& land) { Paint(land.points); };
            if (!reader.ReadLands(square, kLevel, CZ48WwmReader::EDatabase::Base, paint)) return false;
        }
        return true;
    }

    TColor GetColor(double x, double y) const {
        constexpr TColor kSea = {0.10, 0.28, 0.52, 1}, kColdSea = {0.06, 0.16, 0.34, 1};
        constexpr TColor kForest = {0.20, 0.38, 0.16, 1}, kDesert = {0.76, 0.66, 0.44, 1},
                         kTundra = {0.55, 0.55, 0.45, 1};
        const double latitude = std::abs(90 - 180 * y);
        if (!m_isLand[static_cast<size_t>(y * kHeight)][static_cast<size_t>(x * kWidth)]) {
            return Mix(kSea, kColdSea, latitude / 90);
        }
        const TColor warm = Mix(kDesert, kForest, std::abs(latitude - 24) / 16);
        return Mix(Mix(warm, kTundra, (latitude - 50) / 15), kPureWhite, (latitude - 66) / 8);
    }

private:
    void Paint(std::span<const vec2i> outline) {
        constexpr double kUnits = 1.0 * kWorldWidth / kWidth;
        for (int row = 0; row < kHeight; ++row) {
            const auto pixel = [&](double x) {
                return m_isLand[row].begin() + std::clamp<int>(std::lround((x - kWorldBox.minX) / kUnits), 0, kWidth);
            };
            const std::vector<double> places = CrossRing(outline, kWorldBox.maxY - (row + 0.5) * kUnits);
            for (size_t i = 1; i < places.size(); i += 2) std::fill(pixel(places[i - 1]), pixel(places[i]), true);
        }
    }

    std::vector<std::vector<bool>> m_isLand{kHeight, std::vector<bool>(kWidth)};
};

// A ring of light around the globe, whose edge lies at 10/13 of the way from the middle to the side.
TColor Atmosphere(double x, double y) {
    constexpr double kEdge = 1 / 1.3;
    const double distance = std::hypot(x - 0.5, y - 0.5) * 2;
    const double width = distance < kEdge ? 0.12 : 1 - kEdge;
    const double light = std::max(0.0, 1 - std::abs(distance - kEdge) / width);
    return {0.55, 0.75, 1, 0.8 * light * light};
}

// Hills and hollows between 0 and 1 that go on across the left and right edge of the picture, so many of them across.
double GetNoise(double x, double y, uint32_t across) {
    const auto at = [across](uint32_t column, uint32_t row) {
        uint32_t hash = (column % across * 73856093u ^ row * 19349663u ^ across) * 2654435761u;
        hash = (hash ^ hash >> 15) * 2246822519u;
        return (hash >> 16) / 65535.0;
    };
    const auto ease = [](double value) {
        const double share = value - std::floor(value);
        return share * share * (3 - 2 * share);
    };
    x *= across;
    y *= across;
    const auto column = static_cast<uint32_t>(x), row = static_cast<uint32_t>(y);
    return std::lerp(std::lerp(at(column, row), at(column + 1, row), ease(x)),
                     std::lerp(at(column, row + 1), at(column + 1, row + 1), ease(x)), ease(y));
}

// How much of the sky they hide. They get flatter toward the horizon, and vanish in its haze.
double GetClouds(double x, double y) {
    const double depth = 0.45 * y + 0.6 * y * y * y;
    double density = 0;
    for (uint32_t across = 4; across <= 32; across *= 2) density += GetNoise(x, depth, across) * 2 / across;
    return std::clamp((density - 0.47) * 4, 0.0, 1.0) * std::min({1.0, 4 * y, 4 * (1 - y)});
}

// At the horizon both have the colour of the engine's haze.
TColor DaySky(double x, double y) {
    return Mix(Mix({0.24, 0.50, 0.92, 1}, {0.41, 0.66, 1, 1}, y), kPureWhite, 0.85 * GetClouds(x, y));
}

TColor NightSky(double x, double y) {
    return Mix(Mix({0.04, 0.07, 0.19, 1}, {0.01, 0.05, 0.08, 1}, y), {0.2, 0.23, 0.32, 1}, 0.6 * GetClouds(x, y));
}

// A white sign on a disc. The sign is where its function is positive, with soft edges.
TPicture PaintBadge(const TColor& color, double (*sign)(double x, double y)) {
    return [=](double x, double y) {
        constexpr double kSharpness = 40;
        TColor badge = Mix(color, kPureWhite, 0.5 + kSharpness * sign(x - 0.5, y - 0.5));
        badge[3] = 0.5 + kSharpness * (0.48 - std::hypot(x - 0.5, y - 0.5));
        return badge;
    };
}

double RingSign(double x, double y) {
    return 0.07 - std::abs(std::hypot(x, y) - 0.22);
}

double DiamondSign(double x, double y) {
    return 0.2 - 0.8 * std::abs(x) - 0.6 * std::abs(y);
}

}  // namespace

// The application brings them for pins and places that have no picture of their own.
bool WritePinPictures(const std::string& folder) {
    constexpr int kSide = 48;
    constexpr TColor kBlue = {0.13, 0.42, 0.85, 1}, kAmber = {0.95, 0.6, 0.05, 1};
    const std::string pictures = folder + "/Data/kvo/";
    std::error_code error;
    std::filesystem::create_directories(pictures, error);
    return WritePng(pictures + "indicator.png", kSide, kSide, true, PaintBadge(kBlue, RingSign)) &&
           WritePng(pictures + "wendmark.png", kSide, kSide, true, PaintBadge(kAmber, DiamondSign));
}

bool WriteTextures(const std::string& folder) {
    const std::string resources = folder + "/Data/Res/";
    Earth earth;
    const auto paintEarth = [&](double x, double y) { return earth.GetColor(x, y); };
    return earth.Read(resources + "WWM.mmd") &&
           WritePng(resources + "earth.stx", Earth::kWidth, Earth::kHeight, false, paintEarth) &&
           WritePng(resources + "atm_128.stx", 128, 128, true, Atmosphere) &&
           WriteCompressed(resources + "horz_d.stx", 1024, 128, DaySky) &&
           WriteCompressed(resources + "horz_n.stx", 1024, 128, NightSky);
}
