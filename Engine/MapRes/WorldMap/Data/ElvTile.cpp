/*
 * Converts a terrain tile between its sample grid and its stored form: a 32-bit header, a 16-bit
 * length and a bit stream of samples followed by errors. Pack tries the samples by rows and by
 * columns and keeps the shorter result. Unpack reads the header first, because level and order
 * decide how many samples follow and where they belong. Both walk the grid with VisitSamples, so a
 * change to its path changes what stored tiles mean. SetSize has to come before either, except
 * when only the header is read.
 */
#include "Engine/MapRes/WorldMap/Data/ElvTile.h"

#include <algorithm>
#include <cmath>

#include "Engine/MapRes/WorldMap/Data/ElvBaseStats.h"
#include "Engine/MapRes/WorldMap/Data/ElvPacker.h"
#include "Platform/Core/Assert.h"
#include "Platform/Core/Numbers.h"
#include "Platform/IO/BitStream.h"
#include "Platform/IO/MemStream.h"

namespace {

constexpr int32_t kHighestStored = 8191;
constexpr uint8_t kHighestLevel = 7;
constexpr uint32_t kRawHeaderSize = 14;  // what a tile counts for beside its values

// A height in the header: 13 bits of magnitude above the sign.
uint32_t EncodeHeight(int32_t height) {
    // Capped so that a height fills at most 14 bits and cannot spill into the next field of the
    // header: -3 becomes 7, 9000 becomes 8191 << 1 = 16382.
    return static_cast<uint32_t>(std::min(std::abs(height), kHighestStored)) << 1 | (height < 0);
}

int16_t DecodeHeight(uint32_t code) {
    const auto magnitude = static_cast<int16_t>(code >> 1 & kHighestStored);
    return code & 1 ? -magnitude : magnitude;
}

// Calls visit(index) for each stored sample in the order in which they lie in the file: first and last row whole, the
// others from left to right and back in turn. By columns everything is turned over the diagonal.
template <class Visit>
void VisitSamples(uint32_t side, uint32_t level, bool byColumns, Visit visit) {
    const uint32_t alongRow = byColumns ? side : 1, acrossRows = byColumns ? 1 : side;
    for (uint32_t row = 0; row < side; ++row) {
        const bool isBorder = row == 0 || row + 1 == side;
        // With side 5 and level 1, rows 0 and 4 give 5 samples each, row 2 gives 3, rows 1 and 3
        // give their 2 ends: 17 of 25.
        const uint32_t step = isBorder ? 1 : row % (1u << level) == 0 ? 1u << level : side - 1;
        // Going back on odd rows starts an inner row on the side where the one before it ended,
        // which helps to keep the steps between samples small.
        const bool backward = !isBorder && row % 2 == 1;
        for (uint32_t place = 0; place < side; place += step) {
            visit(row * acrossRows + (backward ? side - 1 - place : place) * alongRow);
        }
    }
}

uint32_t GetLevelSampleCount(uint32_t side, uint32_t level) {
    uint32_t count = 0;
    // Counted by the walk itself, so that the number agrees with what PackSamples and Unpack
    // visit. The order doesn't change it, as the tile is square.
    VisitSamples(side, level, false, [&](uint32_t) { ++count; });
    return count;
}

// The data of a tile while it is packed.
struct TPackedData {
    z48PBinMem memory;
    z48PBitStream bits{memory, {}, z48PBitStream::Writing};
};

// What GetLevelForDistance answers at these distances, with straight lines between them.
constexpr struct {
    uint32_t distance, level;
} kLevels[] = {{0, 16},      {5000, 16},    {10000, 24},   {50000, 48},
               {100000, 80}, {200000, 136}, {300000, 184}, {UINT32_MAX, 184}};

}  // namespace

bool CElvTile::SetSize(uint32_t side, uint32_t errorCount) {
    m_side = side;
    return side >= 2 && z48std::TryResize(m_ElvData, size_t{side} * side) && z48std::TryResize(m_Errs, errorCount);
}

uint32_t CElvTile::GetHeader() const {
    // From the lowest bit up: 14 bits of max, 14 of min, 3 of level and 1 for the order.
    return EncodeHeight(max) | EncodeHeight(min) << 14 | uint32_t{level} << 28 | uint32_t{byColumns} << 31;
}

void CElvTile::SetHeader(uint32_t header) {
    max = DecodeHeight(header);
    min = DecodeHeight(header >> 14);
    level = header >> 28 & kHighestLevel;
    byColumns = header >> 31 != 0;
}

bool CElvTile::UpdateMinMax() {
    const auto [lowest, highest] = std::minmax_element(m_ElvData.begin(), m_ElvData.end());
    min = lowest != m_ElvData.end() ? *lowest : 0;
    max = highest != m_ElvData.end() ? *highest : 0;
    return std::find(m_ElvData.begin(), m_ElvData.end(), 0) != m_ElvData.end();
}

bool CElvTile::PackSamples(bool columnsFirst, z48PBitStream& out) const {
    z48std::vector<int16_t> samples;
    if (!z48std::TryResize(samples, GetLevelSampleCount(m_side, level))) return false;
    auto next = samples.begin();
    VisitSamples(m_side, level, columnsFirst, [&](uint32_t index) { *next++ = m_ElvData[index]; });
    // Needs the min of the present samples, which is why Pack calls UpdateMinMax first.
    return CElvPacker(min < 0).PackDeltas(samples, out);
}

bool CElvTile::Pack(z48PStream& out) {
    if (!Z48_ASSERT(level <= kHighestLevel)) return false;
    UpdateMinMax();
    if (statistics) {
        const size_t values = GetLevelSampleCount(m_side, level) + m_Errs.size();
        statistics->BeginTile(out, static_cast<uint32_t>(values * sizeof(int16_t)) + kRawHeaderSize);
    }

    TPackedData byRow, byColumn;
    if (!PackSamples(false, byRow.bits) || !PackSamples(true, byColumn.bits)) return false;
    // The errors are missing from both streams so far: they don't depend on the order and are
    // added only to the shorter one. On a tie the rows win.
    byColumns = byColumn.memory.GetSize() < byRow.memory.GetSize();
    TPackedData& data = byColumns ? byColumn : byRow;
    if (!CElvPacker::PackRLE(m_Errs, data.bits)) return false;

    const std::span<const uint8_t> bytes = data.memory.GetBytes();
    // The size must fit its 16 bits. Nothing has been written to the output yet, so a failure up
    // to here leaves no partial tile in it.
    if (!Z48_ASSERT_AS(bytes.size() < UINT16_MAX, "rWorkingStream.Tell() < Z48USHORT_MAX")) return false;
    const auto size = static_cast<uint16_t>(bytes.size());
    if (!out.Write(GetHeader()) || !out.Write(size) || out.Write(bytes.data(), size) != size) return false;
    if (statistics) statistics->EndTile(out, min == 0 && max == 0);
    return true;
}

bool CElvTile::Unpack(z48PStream& in) {
    uint32_t header;
    if (!in.Read(header)) return false;
    SetHeader(header);
    if (headerOnly) return true;

    // The walk below sets only the stored samples; the others must read as 0, also in a tile that
    // is used again.
    std::fill(m_ElvData.begin(), m_ElvData.end(), int16_t{0});
    std::fill(m_Errs.begin(), m_Errs.end(), int16_t{0});
    // Such a tile is flat at 0 and already complete; the bytes behind its header stay unread.
    if (min == 0 && max == 0) return true;

    uint16_t size;
    z48std::vector<uint8_t> bytes;
    z48std::vector<int16_t> samples;
    if (!in.Read(size) || !z48std::TryResize(bytes, size) || in.Read(bytes.data(), size) != size) return false;
    if (!z48std::TryResize(samples, GetLevelSampleCount(m_side, level))) return false;

    z48PBinMem memory(bytes);
    uint8_t buffer[1024];
    z48PBitStream bits(memory, buffer);
    if (!CElvPacker::UnpackDeltas(samples, bits)) return false;
    auto next = samples.begin();
    VisitSamples(m_side, level, byColumns, [&](uint32_t index) { m_ElvData[index] = *next++; });
    return CElvPacker::UnpackRLE(m_Errs, bits);
}

uint32_t GetLevelForDistance(uint32_t distance, uint32_t* threshold, bool linear) {
    // The distances rise and end at UINT32_MAX, so the search is sure to stop. A distance of 30000
    // lies between 10000 and 50000 and gives 24 + 20000 * 24 / 40000 = 36.
    const auto* to = &kLevels[1];
    while (distance > to->distance) ++to;
    const auto& from = to[-1];
    const uint32_t level =
        from.level + (distance - from.distance) * (to->level - from.level) / (to->distance - from.distance);
    // The level is at least 16, so the divisor cannot be 0. In the linear case level 16 gives 0.5
    // and a threshold of 10000, level 80 gives 2.5 and 2000.
    const double raised = linear ? level * 0.03125 : std::sqrt(level / 16);
    *threshold = z48Saturate<uint32_t>(5000.0 / raised);
    return level;
}
