/*
 * Paints satellite squares and puts them into the tile cache of a card. WriteSampleSatellite loads
 * the picture of the earth and gives WriteSatelliteSquares a function that makes a GroundPainter
 * for a square. The painter first draws the region into its samples and then serves as the colour
 * function that PackSatelliteImage asks once for each pixel. PackSatelliteSquare puts the JPEG
 * behind a short head and pads the record to whole sectors before the cache takes it. Painters
 * refer to the earth picture without owning it, so it must outlive them.
 */
#include "sample/map/SampleSatellite.h"

#include <algorithm>
#include <cmath>
#include <filesystem>

#include "Engine/MapRes/WorldMap/Satellite/SatSquareCache.h"
#include "Platform/Geometry/MapUnits.h"
#include "Platform/Image/Offscreen.h"
#include "sample/card/RingCutter.h"

namespace {

constexpr int32_t kSquarePixels = CSatSquareCache::kImageSize;

// Lets the folder of temporary tiles be opened without a network: connections are refused, tidying
// up by itself is off, and failures are ignored.
class NeverOnline final : public IOnlineMode {
    bool IsConnectionAllowed() const override { return false; }
    int64_t GetTilesMaxBytes() const override { return 0; }
    bool GetTilesAutoCleanup() const override { return false; }
    void EndOnlineMode() override {}
    void NotifyOnlineModeFailed(TFailure) override {}
};

// Each channel is blended by itself and cut to a whole number: 10 and 20 with a share of 0.25 give
// 12. Shares outside 0 to 1 are clamped, and the top byte of the result is 0.
uint32_t BlendColors(uint32_t from, uint32_t to, double share) {
    uint32_t color = 0;
    for (const int shift : {0, 8, 16}) {
        const double value = std::lerp(from >> shift & 0xFF, to >> shift & 0xFF, std::clamp(share, 0.0, 1.0));
        color |= static_cast<uint32_t>(value) << shift;
    }
    return color;
}

// The same number for all places in a cell of a slanting grid.
uint32_t HashCell(const vec2d& place, double side) {
    const auto column = static_cast<uint32_t>(std::llround((place.x + 0.3 * place.y) / side));
    const auto row = static_cast<uint32_t>(std::llround((place.y - 0.2 * place.x) / side));
    const uint32_t hash = (column * 73856093u ^ row * 19349663u) * 2654435761u;
    return (hash ^ hash >> 15) * 2246822519u >> 16;
}

// One square of the region, with several samples to a pixel so that what is narrow still tints it.
class GroundPainter {
public:
    GroundPainter(const z48POffscreen& earth, TSatSquareId square)
        : m_rect(square.GetSquareRect()), m_step(static_cast<double>(m_rect.GetWidth()) / kSamples), m_earth(earth) {}

    // Later strokes cover earlier ones: areas first, then buildings, then roads. A square that is
    // too coarse or away from the region returns before the samples are allocated, and operator()
    // takes empty samples to mean open land throughout.
    void Paint(const SampleRegion& region) {
        constexpr double kLargestStep = 200;
        if (m_step > kLargestStep || !region.area.Intersects(m_rect)) return;
        m_samples.resize(kSamples * kSamples);
        // By SampleArea::EType; 0 leaves the fields.
        constexpr uint32_t kColors[] = {0,        0,        0,        0x707C80, 0x989C9C, 0x789488,
                                        0x24481C, 0x4860A8, 0x688878, 0x584020, 0x584020, 0x404850};
        for (const bool buildings : {false, true}) {
            for (const SampleArea& area : region.areas) {
                // A colour of 0 can't be painted, since 0 in the samples stands for open land.
                if (area.type >= std::size(kColors) || !kColors[area.type]) continue;
                if ((area.type == SampleArea::Building) != buildings) continue;
                area.IsLine() ? Stroke(area.outline, kColors[area.type]) : Fill(area.outline, kColors[area.type]);
            }
        }
        for (const SampleLink& link : region.links) {
            // Roads come last so that areas don't hide them; tunnels are left out, as they can't
            // be seen from above.
            if (link.IsForCars() && !link.tunnel) Stroke(link.points, 0xB0B8B8);
        }
    }

    uint32_t operator()(const vec2d& place) const {
        const uint32_t open = GetOpenLand(place);
        if (m_samples.empty()) return open;
        // The place is the middle of a pixel, so for pixel 7 the quotient is 7.5. Less 0.49 that
        // is 7.01, which gives 7 even with small rounding errors, and the block of samples begins
        // at 21.
        const vec2i corner = vec2i((place - vec2d(m_rect.GetMin())) / (m_step * kFine) - vec2d(0.49, 0.49)) * kFine;
        uint32_t color = open;
        for (int32_t i = 0; i < kFine * kFine; ++i) {
            const uint32_t sample = m_samples[(corner.y + i / kFine) * kSamples + corner.x + i % kFine];
            // A running mean: the shares 1, 1/2, 1/3 and so on let all nine samples count about
            // equally. The first share is 1, so the starting colour drops out.
            color = BlendColors(color, sample ? sample : open, 1.0 / (i + 1));
        }
        return color;
    }

private:
    static constexpr int32_t kFine = 3, kSamples = kFine * kSquarePixels;

    // Each size of pattern fades out where pixels are too large for it.
    uint32_t GetOpenLand(const vec2d& place) const {
        constexpr uint32_t kFields[] = {0x30683C, 0x3C7C58, 0x5094A0, 0x285830, 0x486C80, 0x1C401C};
        // The picture spans the whole world width and half as much in height. Place 0, 0 is its
        // middle, and the top row lies at y = kWorldWidth / 4, where the factor 2 brings the row
        // to 0.
        const auto x = static_cast<int32_t>((place.x / kWorldWidth + 0.5) * m_earth.GetWidth());
        const uint8_t* pixel =
            m_earth.GetRow(static_cast<int32_t>((0.5 - 2 * place.y / kWorldWidth) * m_earth.GetHeight())) + 3 * x;
        uint32_t color = pixel[0] | pixel[1] << 8 | pixel[2] << 16;
        // More blue than green is taken for water and returned as it is, so that no fields are
        // drawn on it.
        if (pixel[2] > pixel[1]) return color;  // the sea
        for (const auto& [side, weight] : {std::pair(40000.0, 0.12), std::pair(3500.0, 0.25), std::pair(330.0, 0.5)}) {
            // A pattern has its full weight while a cell is at least two pixels wide. With m_step
            // at 100 a pixel is 300 units, so cells of 330 get 330 / 600 = 0.55 of their weight.
            const double sharpness = std::min(side / (2 * kFine * m_step), 1.0);
            color = BlendColors(color, kFields[HashCell(place, side) % std::size(kFields)], weight * sharpness);
        }
        return color;
    }

    void Set(const vec2d& place, uint32_t color) {
        const vec2d at = (place - vec2d(m_rect.GetMin())) / m_step;
        // Whatever falls outside the square is dropped here, which is why Stroke needn't clip its
        // lines. The test must come before the casts, as a negative number has no size_t.
        if (std::min(at.x, at.y) < 0 || std::max(at.x, at.y) >= kSamples) return;
        m_samples[static_cast<size_t>(at.y) * kSamples + static_cast<size_t>(at.x)] = color;
    }

    // Fills by scan lines. These, and the points on them, lie half a sample apart, so that no
    // sample inside is skipped. The outline must have at least one point, as the first is added
    // again to close the ring.
    void Fill(const std::vector<vec2i>& outline, uint32_t color) {
        std::vector<vec2i> ring = outline;
        ring.push_back(ring.front());
        const auto [south, north] = std::ranges::minmax(ring, {}, &vec2i::y);
        // Limiting the lines to the square keeps the work bounded, however large the area is.
        for (double y = std::max(south.y, m_rect.minY); y < std::min(north.y, m_rect.maxY); y += m_step / 2) {
            const std::vector<double> ends = CrossRing(ring, y);
            // The crossings are taken in pairs: inside lies between the first and second, the
            // third and fourth, and so on. They must therefore come in ascending order.
            for (size_t i = 1; i < ends.size(); i += 2) {
                const double end = std::min<double>(ends[i], m_rect.maxX);
                for (double x = std::max<double>(ends[i - 1], m_rect.minX); x < end; x += m_step / 2)
                    Set({x, y}, color);
            }
        }
    }

    // Sets a point for each sample width along the line, so a line is about one sample wide on
    // every level. Two equal points in a row have length 0 and skip the inner loop, which keeps
    // the division from meeting a zero.
    void Stroke(const std::vector<vec2i>& line, uint32_t color) {
        for (size_t i = 1; i < line.size(); ++i) {
            const vec2d from(line[i - 1]), way = vec2d(line[i]) - from;
            for (double done = 0; done < way.GetLength(); done += m_step)
                Set(from + way * (done / way.GetLength()), color);
        }
    }

    recti m_rect;
    double m_step;  // map units from sample to sample
    const z48POffscreen& m_earth;
    std::vector<uint32_t> m_samples;  // from the south-west; 0 for open land
};

std::string PackSatelliteImage(const recti& rect, const TGroundColors& colors) {
    constexpr int32_t kQuality = 85;
    z48POffscreen image(kSquarePixels, kSquarePixels, z48POffscreen::clrDepthRGB, z48POffscreen::typeMemory,
                        z48POffscreen::clrTypeRGB, 1);
    const double step = static_cast<double>(rect.GetWidth()) / kSquarePixels;
    for (int32_t row = 0; row < kSquarePixels; ++row) {
        uint8_t* to = image.GetRow(row);
        for (int32_t x = 0; x < kSquarePixels; ++x) {
            // Rows run from north to south while y grows northwards, hence maxY minus the row. The
            // half puts the place in the middle of the pixel, as the painter expects.
            const uint32_t color = colors({rect.minX + (x + 0.5) * step, rect.maxY - (row + 0.5) * step});
            for (const int shift : {0, 8, 16}) *to++ = static_cast<uint8_t>(color >> shift);
        }
    }
    std::string jpeg(kSquarePixels * kSquarePixels * 3, '\0');
    // Goes in as the room in the buffer and is used afterwards as the length of the JPEG.
    auto size = static_cast<uint32_t>(jpeg.size());
    image.SaveJPEGToMemory(jpeg.data(), size, kQuality);
    return jpeg.substr(0, size);
}

}  // namespace

std::string PackSatelliteSquare(TSatSquareId square, const TGroundColors& colors) {
    constexpr size_t kSector = 512;
    const std::string image = colors ? PackSatelliteImage(square.GetSquareRect(), colors) : "";
    std::string record;
    // The head is twelve bytes: both halves of the square's number and the image size, each with
    // its lowest byte first. The size is needed because the padding hides where the image ends.
    for (const uint32_t word : {square.GetLow(), square.GetHigh(), static_cast<uint32_t>(image.size())}) {
        for (const int shift : {0, 8, 16, 24}) record += static_cast<char>(word >> shift);
    }
    record += image;
    // Rounds up to whole sectors: an image of 600 bytes makes 612 with the head and is padded to
    // 1024. A square without an image takes one sector.
    record.resize((record.size() + kSector - 1) / kSector * kSector);
    return record;
}

bool WriteSatelliteSquares(const std::string& card, const vec2i& place, int32_t first, int32_t last, int32_t reach,
                           const std::function<TGroundColors(TSatSquareId)>& getColors) {
    const std::string path = card + "/Data/Temporary/Tiles/";
    std::filesystem::create_directories(path);
    NeverOnline mode;
    CTempTilesFolder folder(mode);
    folder.SetPath(z48PWString(z48PATextRef(path)));
    CSatSquareCache cache;
    if (!cache.Open(folder)) return false;
    for (int32_t level = first; level <= last; ++level) {
        const TSatSquareId middle = TSatSquareId::At(place, level);
        for (int32_t y = middle.GetY() - reach; y <= middle.GetY() + reach; ++y) {
            for (int32_t x = middle.GetX() - reach; x <= middle.GetX() + reach; ++x) {
                // Columns wrap around the world: level 3 has 16 of them, so -1 becomes 15. Rows
                // don't wrap, and those beyond the poles are left to IsValid.
                const TSatSquareId square(x & ((2 << level) - 1), y, level);
                // Wrapping brings up the same square more than once on coarse levels: at level 0,
                // with two columns, -1 and 1 are the same. HasSquare passes over these, and over
                // squares from an earlier run.
                if (!square.IsValid() || cache.HasSquare(square)) continue;
                const std::string record = PackSatelliteSquare(square, getColors(square));
                if (!cache.AddSquareData({square, {reinterpret_cast<const uint8_t*>(record.data()), record.size()}}))
                    return false;
            }
        }
    }
    return true;
}

bool WriteSampleSatellite(const std::string& card) {
    constexpr int32_t kFinest = 12, kReach = 4;
    z48POffscreen earth;
    const z48PWString path{z48PATextRef(card + "/Data/Res/earth.stx")};
    return earth.LoadPNG(path, z48POffscreen::typeMemory, z48POffscreen::clrDepthRGB, z48POffscreen::clrTypeRGB, 1) &&
           WriteSatelliteSquares(card, GetTownPlace({0, 0}), 0, kFinest, kReach, [&](TSatSquareId square) {
               // The painter moves into the returned function together with its samples, so they
               // last just as long as one square is being packed.
               GroundPainter painter(earth, square);
               painter.Paint(GetSampleRegion());
               return painter;
           });
}
