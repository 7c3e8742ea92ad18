/*
 * Reads, writes and searches the weather tile of one cell, and converts between points, cells and
 * keys. Reading and writing must keep the same order of fields, because the stream carries no
 * marks between them. The grid functions share one origin, the world corner, and MakeKey is the
 * only place that packs a key.
 */
#include "Engine/MapRes/WeatherTile.h"

#include <algorithm>
#include <span>

#include "Platform/Geometry/MapUnits.h"

namespace {

constexpr int32_t kCellSize = 140625;
constexpr vec2i kWorldCorner = kWorldBox.GetMax();
constexpr uint32_t kColumns = 256;
constexpr uint32_t kRows = 128;

constexpr uint32_t MakeKey(int32_t column, int32_t row) {
    // The column takes the low 8 bits and the row the 7 above: column 5 in row 3 gives 5 + 3 * 256
    // = 773. Column 256 wraps to 0.
    return (static_cast<uint32_t>(column) % kColumns) | (static_cast<uint32_t>(row) % kRows) << 8;
}

std::span<const int32_t> GetStoredIcons(const TWeatherNode& node) {
    return std::span(node.icons).first(node.changes ? node.icons.size() : 1);
}

bool ReadNode(TWeatherNode& node, z48PStream& stream) {
    uint8_t changes;
    if (!stream.Read(node.stationCode) || !stream.Read(changes)) return false;
    // Must be set before the count is taken, as it decides whether one icon or four follow. Icons
    // that are not stored keep their -1.
    node.changes = changes != 0;
    const size_t count = GetStoredIcons(node).size();
    return std::all_of(node.icons.begin(), node.icons.begin() + count,
                       [&](int32_t& icon) { return stream.Read(icon); });
}

bool WriteNode(const TWeatherNode& node, z48PStream& stream) {
    return stream.Write(node.stationCode) && stream.Write(static_cast<uint8_t>(node.changes)) &&
           std::ranges::all_of(GetStoredIcons(node), [&](int32_t icon) { return stream.Write(icon); });
}

}  // namespace

int32_t TWeatherNode::GetCurrentIcon() const {
    constexpr int64_t kQuarterDay = 6 * 3600 * z48PTime::kPerSecond;
    // At 13:30 the quarter is 2, so the third icon holds. Without changes the first serves all
    // day.
    const int64_t quarter = changes ? z48PTime::GetTimeOfDay(true) / kQuarterDay : 0;
    return icons[std::clamp<int64_t>(quarter, 0, 3)];
}

bool TWeatherTile::IsExpired() const {
    // A tile expires one millisecond after its expiry time, not at it.
    return z48PTime::GetCurrentTime().GetMicroseconds() - z48PTime::kPerMillisecond >= expiry.GetMicroseconds();
}

const TWeatherNode* TWeatherTile::FindNode(int64_t stationCode) const {
    // The binary search needs the nodes in ascending order of code. Reading keeps the order of the
    // file and does not sort.
    const auto found = std::ranges::lower_bound(nodes, stationCode, {}, &TWeatherNode::stationCode);
    return found != nodes.end() && found->stationCode == stationCode ? &*found : nullptr;
}

bool TWeatherTile::ReadFromStream(z48PStream& stream) {
    constexpr int64_t kSmallestNode = 8 + 1 + 4;
    int64_t expires, made;
    uint32_t count;
    if (!stream.Read(key) || !stream.Read(expires) || !stream.Read(made) || !stream.Read(count)) return false;
    expiry = z48PTime(expires);
    stamp = z48PTime(made);
    // The count is checked against the bytes left before memory is taken: with 130 bytes left, at
    // most 10 stations of 13 bytes can follow.
    return count <= stream.GetRemaining() / kSmallestNode && z48std::TryResize(nodes, count) &&
           std::ranges::all_of(nodes, [&](TWeatherNode& node) { return ReadNode(node, stream); });
}

bool TWeatherTile::WriteToStream(z48PStream& stream) const {
    return stream.Write(key) && stream.Write(expiry.GetMicroseconds()) && stream.Write(stamp.GetMicroseconds()) &&
           stream.Write(static_cast<uint32_t>(nodes.size())) &&
           std::ranges::all_of(nodes, [&](const TWeatherNode& node) { return WriteNode(node, stream); });
}

uint32_t WeatherTileKey(const vec2i& point) {
    const vec2i place = point + kWorldCorner;
    return MakeKey(place.x / kCellSize, place.y / kCellSize);
}

z48PEnvelopei WeatherTileRect(uint32_t key) {
    // Reverses MakeKey: 773 gives column 5 and row 3 again.
    const vec2i cell(static_cast<int32_t>(key % kColumns), static_cast<int32_t>((key >> 8) % kRows));
    const vec2i min = vec2i(cell.x * kCellSize, cell.y * kCellSize) - kWorldCorner;
    return {min, min + vec2i(kCellSize, kCellSize)};
}

z48std::vector<uint32_t> WeatherTileKeysInRect(const z48PEnvelopei& area) {
    z48PEnvelopei box = area;
    if (!box.Intersect(kWorldBox)) return {};
    box += kWorldCorner;
    z48std::vector<uint32_t> keys;
    // The upper edge is exclusive: a box from 0 to 281250 covers columns 0 and 1, not 2. The row
    // lies in the higher bits, so going through rows outside and columns inside yields ascending
    // keys.
    for (int32_t row = box.minY / kCellSize; row <= (box.maxY - 1) / kCellSize; ++row) {
        for (int32_t column = box.minX / kCellSize; column <= (box.maxX - 1) / kCellSize; ++column) {
            keys.push_back(MakeKey(column, row));
        }
    }
    return keys;
}
