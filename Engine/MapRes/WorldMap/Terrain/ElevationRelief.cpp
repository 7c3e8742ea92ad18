/*
 * Turns stored heights into meshes and into shaded pictures. Opening works out the colour of each
 * height once; closing empties that table, which is how RenderSquare knows to refuse. For a
 * picture, each pixel is mapped to a place in the grid, where the height picks the colour and the
 * slopes to four neighbours give the normal that shades it. Loading sizes a tile to the manager's
 * counts, has it filled and moves its arrays into the mesh.
 */
#include "Engine/MapRes/WorldMap/Terrain/ElevationRelief.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <new>

#include "Platform/Core/Log.h"
#include "Platform/Core/System.h"
#include "Platform/Image/Offscreen.h"

namespace {

struct THeightStop {
    int32_t height;
    uint32_t color;
};
// The stops must ascend, and the heights of the ramp, -450 to 8999, must stay below the last one,
// so that each has a stop at or below it and another above.
constexpr THeightStop kHeightStops[] = {
    {-450, 0xFF90541D}, {0, 0xFF90941D},    {100, 0xFF59BC12},  {200, 0xFF11D606},
    {300, 0xFF01F6F2},  {500, 0xFF05E1F9},  {750, 0xFF0EB4EF},  {1250, 0xFF237DDC},
    {1500, 0xFF2D65D0}, {2500, 0xFF28508A}, {3000, 0xFFE0E0E0}, {10000, 0xFFE0E0E0},
};
constexpr int32_t kRampStart = kHeightStops[0].height;
constexpr int32_t kRampSize = 9450;
constexpr uint32_t kSeaColor = 0xFFFF7E00;

uint32_t GetHeightColor(int32_t height) {
    const THeightStop* above = std::find_if(std::begin(kHeightStops), std::end(kHeightStops),
                                            [height](const THeightStop& stop) { return stop.height > height; });
    const THeightStop* below = above - 1;
    uint32_t color = 0xFF000000;
    // Each channel is blended by its distance from the two stops: at height 50 red is (29 * 50 +
    // 18 * 50) / 100 = 23.
    for (const int32_t shift : {0, 8, 16}) {
        const uint32_t sum = (below->color >> shift & 0xFF) * (above->height - height) +
                             (above->color >> shift & 0xFF) * (height - below->height);
        color |= sum / (above->height - below->height) << shift;
    }
    return color;
}

// Places in the grid have 16 bits of fraction.
struct TReliefSampler {
    std::span<const int16_t> heights;
    int32_t size;
    int32_t reach;  // to the neighbours

    int32_t GetHeight(const vec2i& place) const { return heights[(place.y >> 16) * size + (place.x >> 16)]; }

    // From a sample to its neighbour. One beyond the border lies opposite the one on the other side.
    vec3 GetSlope(const vec2i& place, const vec2i& direction) const {
        vec2i other(place.x + direction.x * reach, place.y + direction.y * reach);
        const bool isOutside = std::min(other.x, other.y) < 0 || std::max(other.x, other.y) >> 16 >= size;
        if (isOutside) other = {place.x - direction.x * reach, place.y - direction.y * reach};
        const vec3i slope((other.x >> 16) - (place.x >> 16), GetHeight(other) - GetHeight(place),
                          (other.y >> 16) - (place.y >> 16));
        return vec3(slope) * (isOutside ? -1.0f : 1.0f);
    }

    vec3 GetNormal(const vec2i& place) const {
        // The order is clockwise from the west, so that each slope crossed with the next points up
        // and flat ground gives (0, 1, 0). Reversed, the normal would point down.
        const vec3 around[] = {GetSlope(place, {-1, 0}), GetSlope(place, {0, 1}), GetSlope(place, {1, 0}),
                               GetSlope(place, {0, -1})};
        vec3 sum(0, 0, 0);
        for (size_t i = 0; i < 4; ++i) sum += around[i].Cross(around[(i + 1) % 4]);
        sum.Normalize();
        return sum;
    }
};

uint16_t ShadeRelief(uint32_t color, const vec3& normal) {
    constexpr float kTint = 0.15f;
    // Slopes that face east or north catch the light, as x grows to the east and z with the rows
    // to the north. Flat ground gets none.
    const float light = std::clamp(0.707f * (normal.x + normal.z), 0.0f, 1.0f);
    const auto channel = [color](int32_t shift, float added) {
        return static_cast<uint32_t>(std::clamp(static_cast<float>(color >> shift & 0xFF) + added, 0.0f, 255.0f));
    };
    // Red takes the top five bits, green the next six and blue the last five: the sea colour on
    // flat ground becomes 0x03FF.
    return static_cast<uint16_t>(channel(0, kTint * normal.x + 32 * light) >> 3 << 11 |
                                 channel(8, kTint * normal.y + 16 * light) >> 2 << 5 |
                                 channel(16, kTint * normal.z + 8 * light) >> 3);
}

}  // namespace

void CElevationRelief::Open(z48PWTextRef folder) {
    constexpr size_t kCacheSize = 64 * 1024;
    m_ramp.resize(kRampSize);
    // The ramp is filled before the files are tried, so pictures can be drawn even when some of
    // them fail to open.
    for (int32_t i = 0; i < kRampSize; ++i) m_ramp[i] = GetHeightColor(kRampStart + i);

    z48PWString base(folder);
    base.TrimRightChar(u'/');
    base += u"/";
    base += kBaseName;
    if (!CElvDatabaseSet::Open(base, kCacheSize, true)) Z48_LOG(Warning, "Not all of the terrain could be opened");
}

void CElevationRelief::Open() {
    z48PWString base;
    z48PSystem::GetAppResBasePath(base, z48PSystem::Primary);
    Open(base + u"Data/Res/");
}

void CElevationRelief::Close() {
    z48std::vector<uint32_t>().swap(m_ramp);
    CElvDatabaseSet::Close();
}

bool CElevationRelief::HasSquare(uint64_t id) {
    int16_t highest = 0, lowest = 0;
    return GetTileHeader(id, highest, lowest);
}

bool CElevationRelief::LoadMesh(uint64_t id, const recti& square, z48PElevationMesh& mesh) {
    CElvTile tile;
    if (!tile.SetSize(GetSamplesPerSide(), m_owner.GetErrorCount())) return false;
    GetTile(id, tile);
    return mesh.Init(id, std::move(tile.m_ElvData), square, std::move(tile.m_Errs), tile.level);
}

bool CElevationRelief::RenderSquare(std::span<const int16_t> heights, uint32_t level, z48POffscreen& image) const {
    const int32_t size = m_owner.GetGridSize(), pixels = size - 1;
    // The sampler does not check its index, so too few heights have to be refused here.
    if (m_ramp.empty() || std::ssize(heights) < size * size) return false;
    if (!image.Create(pixels, pixels, z48POffscreen::clrDepth64k, z48POffscreen::clrTypeRGB, 4)) return false;

    constexpr int32_t kHalf = 0x8000;
    // The step is slightly more than one sample, so that the pixels, one fewer than the samples,
    // still span the grid. With 257 samples it is 65792, and pixel 255 falls in column 256.
    const int32_t step = size * 65536 / pixels;
    const TReliefSampler sampler{heights, size, level == 0 ? step : 2 * step};
    for (int32_t y = 0; y < pixels; ++y) {
        for (int32_t x = 0; x < pixels; ++x) {
            const vec2i place(kHalf + x * step, pixels * 65536 + kHalf - y * step);
            const int32_t height = sampler.GetHeight(place);
            // Only a height of exactly 0 counts as sea. Others are held to the ends of the ramp:
            // 9500 takes entry 9449.
            const uint32_t color = height == 0 ? kSeaColor : m_ramp[std::clamp(height - kRampStart, 0, kRampSize - 1)];
            const uint16_t pixel = ShadeRelief(color, sampler.GetNormal(place));
            std::memcpy(image.GetRow(y) + x * sizeof pixel, &pixel, sizeof pixel);
        }
    }
    return true;
}
